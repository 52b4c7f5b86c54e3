import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { sleep } from '../../../common/time.ts';
import { getBrowserWsUrl } from '../cdp/endpoints.ts';
import { type Cancellable, checkAborted } from '../cdp/protocol.ts';

const POLL_MS = 100;

/** A debugging port on which a browser has just answered. */
export interface DebugPort {
  port: number;
  wsUrl: string;
}

export async function probeDebugPort(port: number, { signal }: Cancellable = {}): Promise<DebugPort> {
  if (!Number.isInteger(port) || port < 1 || port > 65_535) throw new Error(`invalid debug port: ${port}`);
  return { port, wsUrl: await getBrowserWsUrl(port, { signal }) };
}

/** The port of the browser that runs with remote debugging on a profile, if one does. */
export async function tryReadActiveDevToolsPort(userDataDir: string): Promise<DebugPort | null> {
  try {
    const text = await readFile(join(userDataDir, 'DevToolsActivePort'), 'utf8');
    const [port, browserWsPath = ''] = text.trim().split(/\s+/);
    const probe = await probeDebugPort(Number(port));
    // The path is unique to one run. By now the port of an old file may belong to somebody else's browser.
    return probe.wsUrl.endsWith(browserWsPath) ? probe : null;
  } catch {
    // The file is missing, half written, or left over from an earlier run.
    return null;
  }
}

/** Waits for a starting browser to open its port. */
export async function readDevToolsPort(
  userDataDir: string,
  { timeoutMs = 15_000, signal }: Cancellable & { timeoutMs?: number } = {},
): Promise<DebugPort> {
  for (const deadline = Date.now() + timeoutMs; Date.now() < deadline; await sleep(POLL_MS)) {
    const port = await tryReadActiveDevToolsPort(userDataDir);
    checkAborted(signal);
    if (port) return port;
  }
  throw new Error('Chrome DevToolsActivePort not ready');
}
