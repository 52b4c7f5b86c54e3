import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { LINUX_SANDBOX_MODES, type LinuxSandboxMode } from '../../common/config.ts';
import { isOneOf } from '../../common/json.ts';

export type BubblewrapProbe = { ok: true } | { ok: false; reason: string };

const BUBBLEWRAP_PATHS = ['/usr/bin/bwrap', '/bin/bwrap', '/usr/local/bin/bwrap'];
const PROBE_ARGS = '--die-with-parent --unshare-pid --ro-bind / / --dev /dev --proc /proc --unshare-net true'.split(
  ' ',
);
const PROBE_TIMEOUT_MS = 5000;

let configuredMode: LinuxSandboxMode = 'container';
const probes = new Map<string, BubblewrapProbe>();

/** Sets the mode of this process from `security.sandbox`; a value that is no mode changes nothing. */
export function setSandboxMode(mode: unknown): void {
  if (isOneOf(LINUX_SANDBOX_MODES, mode)) configuredMode = mode;
}

/** How commands are confined on Linux: as `OSTREL_SANDBOX` says, else as configured. */
export function sandboxMode(env: NodeJS.ProcessEnv = process.env): LinuxSandboxMode {
  const requested = env.OSTREL_SANDBOX?.trim().toLowerCase();
  return isOneOf(LINUX_SANDBOX_MODES, requested) ? requested : configuredMode;
}

export function linuxRequiresBwrap(platform = process.platform, env: NodeJS.ProcessEnv = process.env): boolean {
  return platform === 'linux' && sandboxMode(env) === 'bwrap';
}

/** The path of bubblewrap, or the empty text where there is none. */
export function bubblewrapBin(platform = process.platform, env: NodeJS.ProcessEnv = process.env): string {
  if (platform !== 'linux') return '';
  const searchPath = (env.PATH ?? '').split(delimiter).filter(Boolean);
  return [...BUBBLEWRAP_PATHS, ...searchPath.map((dir) => join(dir, 'bwrap'))].find((path) => existsSync(path)) ?? '';
}

/** Whether bubblewrap may create its namespaces, which containers often forbid. Each executable is tried once. */
export function bubblewrapUsable(platform = process.platform, env: NodeJS.ProcessEnv = process.env): BubblewrapProbe {
  const bin = bubblewrapBin(platform, env);
  if (!bin) return { ok: false, reason: 'bwrap not found' };
  const result = probes.get(bin) ?? probe(bin);
  probes.set(bin, result);
  return result;
}

function probe(bin: string): BubblewrapProbe {
  const run = spawnSync(bin, PROBE_ARGS, { encoding: 'utf8', timeout: PROBE_TIMEOUT_MS });
  if (run.status === 0) return { ok: true };
  // There is no output at all when the program could not be started.
  return { ok: false, reason: run.stderr?.trim() || run.error?.message || `exit ${run.status}` };
}
