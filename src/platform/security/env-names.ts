/** The form of a variable name that every shell accepts. */
export const ENV_NAME = /^[A-Za-z_]\w*$/;

/** Names that are likely to hold a credential. */
export const SECRET_ENV = /key|token|secret|password|authorization|credential/i;

/** An environment without what looks like a credential, for a command that was written by a model. */
export function withoutSecrets(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return Object.fromEntries(Object.entries(env).filter(([name]) => !SECRET_ENV.test(name)));
}

/** Names that make a program load other code or send its traffic elsewhere. */
export const UNSAFE_ENV =
  /^(?:NODE_(?:OPTIONS|PATH)|(?:DYLD_|LD_|GIT_CONFIG|GIT_SSH).*|BASH_ENV|ENV|ZDOTDIR|SHELLOPTS|BASHOPTS|SSH_AUTH_SOCK|GIT_PROXY_COMMAND|PYTHON(?:PATH|HOME)|PERL5(?:OPT|LIB)|RUBY(?:OPT|LIB)|(?:HTTPS?|ALL|NO)_PROXY)$/i;

/** Variables that a caller would like a sandboxed command to see; each sandbox filters them. */
export type ExtraEnv = Readonly<Record<string, string | number | boolean | null | undefined>>;
