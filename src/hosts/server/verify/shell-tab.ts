import { pageScript } from '../../../features/browser/page-script.ts';
import type { BrowserSessions } from '../../../features/browser/sessions.ts';
import type { ServerAddress } from '../endpoint.ts';

export const BOOT_TIMEOUT_MS = 20_000;
export const NAV_TIMEOUT_MS = 20_000;
const HOOK_TIMEOUT_MS = 5000;

/** Larger than the largest app window, so that no result depends on the user's screen. */
const VIEWPORT = { width: 1440, height: 900, deviceScaleFactor: 1, mobile: false };

const LOOPBACK = new Map([
  ['0.0.0.0', '127.0.0.1'],
  ['[::]', '[::1]'],
]);

type Hook = '__ostrelVerify' | '__ostrelVerifyExternalWarning' | '__ostrelVerifyClose';

/** The tab of the verifier's browser that shows the shell. */
export interface ShellTab {
  sessions: BrowserSessions;
  targetId: string;
  origin: string;
}

export function verifyPageUrl(address: ServerAddress): URL {
  if (!address.port) throw new Error('web server address unavailable');
  const url = new URL(address.url);
  url.hostname = LOOPBACK.get(url.hostname) ?? url.hostname;
  url.searchParams.set('verify', '1');
  return url;
}

export function callHook({ sessions, targetId }: ShellTab, hook: Hook, args: unknown[], timeoutMs = HOOK_TIMEOUT_MS) {
  return sessions.evaluate(`globalThis.${hook}(...${JSON.stringify(args)})`, { targetId, timeoutMs });
}

export async function isBooted({ sessions, targetId }: ShellTab): Promise<boolean> {
  const test = "typeof globalThis.__ostrelVerify === 'function' && globalThis.__ostrelBooted === true";
  return (await sessions.evaluate(test, { targetId, timeoutMs: HOOK_TIMEOUT_MS }).catch(() => false)) === true;
}

export async function waitUntilReady({ sessions, targetId }: ShellTab, app: string): Promise<boolean> {
  const script = pageScript('hosts/server/verify/assets/wait-until-ready.js', { app, timeoutMs: BOOT_TIMEOUT_MS });
  return (await sessions.evaluate(script, { targetId, timeoutMs: BOOT_TIMEOUT_MS + HOOK_TIMEOUT_MS })) === true;
}

/** Loads the shell in the tab, and answers as {@link waitUntilReady}. */
export async function bootShell(tab: ShellTab, address: ServerAddress, app: string): Promise<boolean> {
  const { sessions, targetId, origin } = tab;
  const url = verifyPageUrl(address);
  async function load(): Promise<boolean> {
    // First, so that the page is laid out once. A browser that refuses verifies at its own size.
    await sessions.sendToTab('Emulation.setDeviceMetricsOverride', VIEWPORT, { targetId }).catch(() => {});
    // The profile may hold the token of an earlier run, which the shell replaces only when a person agrees.
    await sessions.sendToTab('Storage.clearDataForOrigin', { origin, storageTypes: 'local_storage' }, { targetId });
    // The shell keeps its socket open, so the network never falls idle.
    await sessions.navigate(url.href, { targetId, waitUntil: 'load', timeoutMs: NAV_TIMEOUT_MS });
    return waitUntilReady(tab, app);
  }
  return url.searchParams.has('token') ? load() : withBearer(tab, address.token, load);
}

/**
 * The desktop host takes its token as a header only, and nobody else may get it. The request guard can add it to the
 * server's own requests, but never sees a WebSocket's handshake. So while the shell boots, which runs no app, the tab
 * sends the header with everything and may reach nothing but the server.
 */
async function withBearer<T>({ sessions, targetId, origin }: ShellTab, token: string, boot: () => Promise<T>) {
  const headers = { Authorization: `Bearer ${token}` };
  const isOwn = (url: string) => URL.parse(url)?.origin === origin;
  sessions.setRequestGuard(isOwn);
  await sessions.sendToTab('Network.setExtraHTTPHeaders', { headers }, { targetId });
  try {
    return await boot();
  } finally {
    await sessions.sendToTab('Network.setExtraHTTPHeaders', { headers: {} }, { targetId });
    sessions.setRequestGuard((url) => !isOwn(url) || { headers });
  }
}
