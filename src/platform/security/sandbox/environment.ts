import { homedir } from 'node:os';
import { join } from 'node:path';
import { ENV_NAME, type ExtraEnv, SECRET_ENV, UNSAFE_ENV } from '../env-names.ts';

const DEFAULT_PATH = '/usr/bin:/bin:/usr/sbin:/sbin:/opt/homebrew/bin:/usr/local/bin';
const DEFAULT_LOCALE = 'en_US.UTF-8';
const FIXED = new Set(['HOME', 'TMPDIR', 'TMPPREFIX', 'PATH']);

/** The whole environment of a sandboxed command. It is built up from nothing, so no key of the host is inherited. */
export function sandboxEnv(
  host: NodeJS.ProcessEnv,
  extra: ExtraEnv,
  { tmp, home, keepSecretExtra = false }: { tmp: string; home?: string; keepSecretExtra?: boolean },
): Record<string, string> {
  const env: Record<string, string> = {
    PATH: host.PATH || DEFAULT_PATH,
    HOME: home || host.HOME || homedir(),
    TMPDIR: tmp,
    // zsh writes here-documents under this prefix, not under TMPDIR.
    TMPPREFIX: join(tmp, 'zsh'),
    LANG: host.LANG || DEFAULT_LOCALE,
    LC_ALL: host.LC_ALL || host.LANG || DEFAULT_LOCALE,
    USER: host.USER ?? '',
    LOGNAME: host.LOGNAME || host.USER || '',
    SHELL: '/bin/zsh',
    TERM: 'dumb',
  };
  for (const [name, value] of Object.entries(extra)) {
    const refused = FIXED.has(name) || UNSAFE_ENV.test(name) || (!keepSecretExtra && SECRET_ENV.test(name));
    if (ENV_NAME.test(name) && !refused && value !== undefined) env[name] = String(value);
  }
  return env;
}
