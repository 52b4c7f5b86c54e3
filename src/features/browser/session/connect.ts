import { codedError, errorMessage, hasErrorCode } from '../../../common/errors.ts';
import { connectCdp } from '../cdp/connection.ts';
import { type Cancellable, checkAborted } from '../cdp/protocol.ts';
import { type DebugPort, probeDebugPort, tryReadActiveDevToolsPort } from '../launch/debug-port.ts';
import { type BrowserLaunch, resolveBrowserLaunch } from '../launch/plan.ts';
import { killChromeNow, spawnChrome, type SpawnOptions } from '../launch/process.ts';
import type { BrowserSettings, Origin } from './state.ts';

/** Connects to the browser that the settings describe: one that listens already, or else a new one. */
export async function connectBrowser(settings: BrowserSettings, { signal }: Cancellable): Promise<Origin> {
  const { attachPort = 0, headless, maximize, rendererProcessLimit } = settings;
  if (attachPort > 0) {
    const { port, wsUrl } = await probeDebugPort(attachPort, { signal });
    const cdp = await connectCdp(wsUrl, { signal });
    return { port, cdp, executable: '', userDataDir: '', profileMode: 'attach', kind: '', note: 'attachPort' };
  }

  const plan = resolveBrowserLaunch(settings);
  const join = async ({ port, wsUrl }: DebugPort, remark: string): Promise<Origin> => ({
    ...plan,
    port,
    cdp: await connectCdp(wsUrl, { signal }),
    note: [plan.note, remark].filter(Boolean).join('; '),
  });

  const running = await tryReadActiveDevToolsPort(plan.userDataDir);
  if (running) return join(running, 'attached existing DevTools');
  try {
    return { ...plan, ...(await start({ ...plan, headless, maximize, rendererProcessLimit, signal })) };
  } catch (error) {
    checkAborted(signal);
    // Another instance of the program may have won the race for the profile.
    const winner = await tryReadActiveDevToolsPort(plan.userDataDir);
    if (winner) return join(winner, 'attached after profile busy');
    throw hasErrorCode(error, 'PROFILE_BUSY') || plan.profileMode === 'system' ? profileBusy(plan, error) : error;
  }
}

async function start(options: SpawnOptions): Promise<Pick<Origin, 'port' | 'cdp' | 'child'>> {
  const { child, port, wsUrl } = await spawnChrome(options);
  try {
    return { port, child, cdp: await connectCdp(wsUrl, { signal: options.signal }) };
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
