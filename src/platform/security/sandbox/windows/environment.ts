/*
 * Builds two environments for the Windows container: one for its executable and one for the
 * command that runs inside. The second starts from the first, has its private folders pointed at
 * the run's own directories, and then takes in the extra variables that pass the filters. Both
 * need a `SystemRoot` on a drive, and throw without one.
 */
import { win32 } from 'node:path';
import { ENV_NAME, type ExtraEnv, SECRET_ENV } from '../../env-names.ts';
import { mxcError } from './errors.ts';
import { isDrivePath } from './paths.ts';

const HOST_NAMES = [
  'SystemRoot',
  'SystemDrive',
  'windir',
  'ProgramFiles',
  'ProgramFiles(x86)',
  'ProgramW6432',
  'ProgramData',
  'ALLUSERSPROFILE',
  'USERPROFILE',
  'LOCALAPPDATA',
  'APPDATA',
  'TEMP',
  'TMP',
  'PATH',
  'PATHEXT',
  'USERNAME',
  'USERDOMAIN',
  'SESSIONNAME',
];
const PRIVATE_DIRS = ['USERPROFILE', 'HOME', 'TEMP', 'TMP', 'TMPDIR', 'APPDATA', 'LOCALAPPDATA'];
/**
 * Matches in any letter case, by beginning, by ending or as a whole name: `node_options`,
 * `HTTPS_PROXY` and `env` are refused, `ENVIRONMENT` is not.
 */
const UNSAFE_NAME =
  /^(?:NODE_|LD_|DYLD_|PYTHON|PERL|RUBY|GIT_|BASH_|SSH_|MXC_|OSTREL_)|_PROXY$|^(?:ENV|ZDOTDIR|SHELLOPTS|BASHOPTS)$/i;

export type MxcEnv = Record<string, string> & { SystemRoot: string; ComSpec: string };

/** Windows does not mind the letter case of a variable's name. */
export function envValue(env: NodeJS.ProcessEnv, name: string): string {
  // The first match wins, and a missing variable gives an empty string.
  return Object.entries(env).find(([key]) => key.toLowerCase() === name.toLowerCase())?.[1] ?? '';
}

/** The little of the host's environment that the container executable is given. */
export function mxcHostEnv(env: NodeJS.ProcessEnv): MxcEnv {
  const SystemRoot = envValue(env, 'SystemRoot');
  if (!isDrivePath(SystemRoot)) throw mxcError('mxcEnvironment');
  // Unset and empty variables are both left out.
  const known = HOST_NAMES.map((name) => [name, envValue(env, name)] as const).filter(([, value]) => value);
  return { ...Object.fromEntries(known), SystemRoot, ComSpec: win32.join(SystemRoot, 'System32', 'cmd.exe') };
}

/** What the command sees. `extra` adds names but replaces none, so `PATH` always comes from the host. */
export function mxcCommandEnv(
  env: NodeJS.ProcessEnv,
  extra: ExtraEnv,
  { workspace, tmp }: { workspace: string; tmp: string },
): MxcEnv {
  const result = mxcHostEnv(env);
  for (const name of PRIVATE_DIRS) result[name] = tmp;
  // Has to follow the loop, which has just set `HOME` to `tmp`.
  result.HOME = workspace;
  for (const [name, value] of Object.entries(extra)) {
    // Checked against the growing result, so once `Foo` is accepted, a later `FOO` is dropped.
    const taken = Object.keys(result).some((key) => key.toLowerCase() === name.toLowerCase());
    const refused = taken || SECRET_ENV.test(name) || UNSAFE_NAME.test(name);
    if (ENV_NAME.test(name) && !refused && value !== undefined) result[name] = String(value);
  }
  return result;
}
