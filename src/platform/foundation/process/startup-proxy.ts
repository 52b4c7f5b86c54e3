const NAMES = ['NODE_USE_ENV_PROXY', 'http_proxy', 'HTTP_PROXY', 'https_proxy', 'HTTPS_PROXY'];

let snapshot: Readonly<NodeJS.ProcessEnv> | undefined;

/** The proxy settings that this process was launched with. The first call takes them, before anything changes them. */
export function startupProxyEnv(): Readonly<NodeJS.ProcessEnv> {
  return (snapshot ??= Object.fromEntries(NAMES.map((name) => [name, process.env[name]])));
}
