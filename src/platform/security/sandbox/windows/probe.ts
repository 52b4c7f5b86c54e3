import { spawnSync, type SpawnSyncOptionsWithStringEncoding } from 'node:child_process';
import { dirname } from 'node:path';
import { toError } from '../../../../common/errors.ts';
import { asRecord, type JsonObject, parseJson } from '../../../../common/json.ts';
import { MXC_DIR, type MxcLocation, verifyMxcAsset } from './asset.ts';
import { envValue, type MxcEnv, mxcHostEnv } from './environment.ts';
import { mxcError } from './errors.ts';

export interface MxcPlatform {
  binary: string;
  hostEnv: MxcEnv;
  /** Names this executable in this logon session. */
  key: string;
  probe: JsonObject;
}

type Launcher = (
  file: string,
  args: string[],
  options: SpawnSyncOptionsWithStringEncoding,
) => { status: number | null; stdout: string; error?: Error };

const UI_CAPABILITIES = ['canBlockClipboardRead', 'canBlockClipboardWrite', 'canBlockInputInjection'];

/** Failures are kept too, or every status query would hash twelve megabytes and start a process. */
const outcomes = new Map<string, MxcPlatform | Error>();

/** The probe's report, if it promises all that the policy relies on. */
export function validateMxcProbe(raw: string | JsonObject): JsonObject {
  const parsed = typeof raw === 'string' ? parseJson(raw.replace(/^\ufeff/, '')) : raw;
  if (parsed === undefined) throw mxcError('mxcProbe');
  const report = asRecord(parsed);
  const { baseContainerSupportsDenyPaths, uiCapabilities } = asRecord(report.probes);
  const capable =
    report.tier === 'base-container' &&
    report.needsDaclAugmentation === false &&
    baseContainerSupportsDenyPaths === true &&
    UI_CAPABILITIES.every((name) => asRecord(uiCapabilities)[name] === true);
  if (!capable) throw mxcError('mxcUnsupported');
  return report;
}

/** Verifies and probes the container executable, once for each process. With a `run` of its own, nothing is kept. */
export function probeWindowsMxc(options: MxcLocation & { env?: NodeJS.ProcessEnv; run?: Launcher } = {}): MxcPlatform {
  const { env = process.env, dir = MXC_DIR, arch = process.arch, run } = options;
  const key = [dir, arch, envValue(env, 'SystemRoot'), envValue(env, 'SESSIONNAME')].join('|');
  const probe = (): MxcPlatform => {
    const container = { binary: verifyMxcAsset({ dir, arch }), hostEnv: mxcHostEnv(env) };
    const report = runContainer(container, '--probe', 512 * 1024, run);
    if (report === undefined) throw mxcError('mxcProbe');
    return { ...container, key, probe: validateMxcProbe(report) };
  };
  if (run) return probe();
  const outcome = outcomes.get(key) ?? settle(probe);
  outcomes.set(key, outcome);
  if (outcome instanceof Error) throw outcome;
  return outcome;
}

export function windowsMxcAvailable(platform = process.platform, env = process.env): boolean {
  return platform === 'win32' && !(settle(() => probeWindowsMxc({ env })) instanceof Error);
}

/** Runs the executable to its end and answers its output; nothing if it failed. */
export function runContainer(
  { binary, hostEnv }: Pick<MxcPlatform, 'binary' | 'hostEnv'>,
  argument: string,
  maxBuffer: number,
  run: Launcher = spawnSync,
): string | undefined {
  const options = { cwd: dirname(binary), env: hostEnv, timeout: 10_000, maxBuffer, windowsHide: true };
  const { error, status, stdout } = run(binary, [argument], { ...options, encoding: 'utf8' });
  return error || status !== 0 ? undefined : stdout;
}

function settle(probe: () => MxcPlatform): MxcPlatform | Error {
  try {
    return probe();
  } catch (error) {
    return toError(error);
  }
}
