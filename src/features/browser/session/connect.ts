import type { ChildProcess } from 'node:child_process';
import { codedError, errorMessage, hasErrorCode } from '../../../common/errors.ts';
import { connectCdp } from '../cdp/connection.ts';
import { getBrowserWsUrl } from '../cdp/endpoints.ts';
import { type Cancellable, checkAborted } from '../cdp/protocol.ts';
import { type DebugPort, probeDebugPort, tryReadActiveDevToolsPort } from '../launch/debug-port.ts';
import { type BrowserLaunch, resolveBrowserLaunch } from '../launch/plan.ts';
import { killChromeNow, spawnChrome, type SpawnedBrowser, type SpawnOptions } from '../launch/process.ts';
import type { BrowserSettings, Origin } from './state.ts';

/** What finds, starts, reaches and ends a browser. A session set can be given others in their place. */
export interface BrowserOperations {
  tryReadActiveDevToolsPort(userDataDir: string): Promise<Pick<DebugPort, 'port'> | null>;
  probeDebugPort: typeof probeDebugPort;
  spawnChrome(options: SpawnOptions): Promise<Pick<SpawnedBrowser, 'child' | 'port'>>;
  getBrowserWsUrl: typeof getBrowserWsUrl;
  connectCdp: typeof connectCdp;
  killChrome(child: ChildProcess): void;
}

type Connecting = Omit<BrowserOperations, 'killChrome'>;

const OWN: Connecting = { tryReadActiveDevToolsPort, probeDebugPort, spawnChrome, getBrowserWsUrl, connectCdp };

/** Connects to the browser that the settings describe: one that listens already, or else a new one. */
export async function connectBrowser(
  settings: BrowserSettings,
  { signal }: Cancellable,
  given: Partial<Connecting> = {},
): Promise<Origin> {
  const operations = { ...OWN, ...given };
  const attach = async (debugPort: number) => {
    const { port, wsUrl } = await operations.probeDebugPort(debugPort, { signal });
    return { port, cdp: await operations.connectCdp(wsUrl, { signal }) };
  };
  const { attachPort = 0, headless, maximize, rendererProcessLimit } = settings;
  if (attachPort > 0) {
    const reached = await attach(attachPort);
    return { ...reached, executable: '', userDataDir: '', profileMode: 'attach', kind: '', note: 'attachPort' };
  }

  const plan = resolveBrowserLaunch(settings);
  const { executable: executablePath, userDataDir, profileDirectory } = plan;
  const join = async ({ port }: Pick<DebugPort, 'port'>, remark: string): Promise<Origin> => ({
    ...plan,
    ...(await attach(port)),
    note: [plan.note, remark].filter(Boolean).join('; '),
  });

  const running = await operations.tryReadActiveDevToolsPort(userDataDir);
  if (running) return join(running, 'attached existing DevTools');
  try {
    const profile = { executablePath, userDataDir, profileDirectory };
    const options = { ...profile, headless, maximize, rendererProcessLimit, activate: !headless, signal };
    return { ...plan, ...(await start(options, operations)) };
  } catch (error) {
    checkAborted(signal);
    // Another instance of the program may have won the race for the profile.
    const winner = await operations.tryReadActiveDevToolsPort(userDataDir);
    if (winner) return join(winner, 'attached after profile busy');
    throw hasErrorCode(error, 'PROFILE_BUSY') || plan.profileMode === 'system' ? profileBusy(plan, error) : error;
  }
}

async function start(options: SpawnOptions, operations: Connecting): Promise<Pick<Origin, 'port' | 'cdp' | 'child'>> {
  const { signal } = options;
  const { child, port } = await operations.spawnChrome(options);
  try {
    const wsUrl = await operations.getBrowserWsUrl(port, { signal });
    return { port, child, cdp: await operations.connectCdp(wsUrl, { signal }) };
  } catch (error) {
    killChromeNow(child);
    throw error;
  }
}

function profileBusy({ userDataDir }: BrowserLaunch, cause: unknown): Error {
  const message =
    `Browser profile is in use or has no remote debugging port (${userDataDir}). Close the browser and retry, ` +
    'start it with --remote-debugging-port, or set browser.profile to "ostrel" for an isolated profile. ' +
    `(${errorMessage(cause)})`;
  return codedError('PROFILE_BUSY', message, { cause });
}
