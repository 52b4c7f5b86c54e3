import type { ChildProcess } from 'node:child_process';
import { type Cancellable, ignore } from '../cdp/protocol.ts';
import { hasExited, killChrome, killChromeNow, waitChildGone } from '../launch/process.ts';
import type { BrowserOperations } from './connect.ts';
import { followPages } from './page-events.ts';
import { type Browser, type BrowserSettings, createBrowserState, type RequestGuard } from './state.ts';
import { maximizeWindow, setupBrowser } from './targets.ts';

const IDLE_TIMEOUT_MS = 600_000;

/** They apply only to a call that has to start a browser, or attach to one. */
export interface StartOptions extends Cancellable {
  /** The settings that the browser then follows, instead of those of the session set. */
  getSettings?: () => BrowserSettings;
  attachPort?: number;
  headless?: boolean;
}

export type Lifecycle = ReturnType<typeof createLifecycle>;

/** Keeps at most one browser: gets it on demand, and lets it go when it is idle, lost or the program ends. */
export function createLifecycle(
  ownSettings: () => BrowserSettings,
  guard: RequestGuard,
  operations: Partial<BrowserOperations> = {},
) {
  let followed = ownSettings;
  const getSettings = () => followed();
  let current: Browser | undefined;
  let starting: Promise<Browser> | undefined;
  /** The process that was started last. It holds the profile until it has really ended. */
  let lastChild: ChildProcess | undefined;
  let idleTimer: NodeJS.Timeout | undefined;

  /** Counts as use, and so puts off the idle close. */
  function touch(): void {
    clearTimeout(idleTimer);
    const { idleTimeoutMs = IDLE_TIMEOUT_MS } = getSettings();
    if (current && idleTimeoutMs > 0) idleTimer = setTimeout(() => current?.cdp.close(), idleTimeoutMs).unref();
  }

  /** Callers that come during a start share its outcome. */
  async function ensureBrowser(options: StartOptions = {}): Promise<Browser> {
    const browser = current ?? (await (starting ??= start(options).finally(() => (starting = undefined))));
    touch();
    return browser;
  }

  async function start({ signal, attachPort, headless, ...options }: StartOptions): Promise<Browser> {
    if (lastChild) await waitChildGone(lastChild);
    followed = options.getSettings ?? ownSettings;
    const settings = { ...getSettings() };
    settings.attachPort = attachPort || settings.attachPort;
    settings.headless = headless ?? settings.headless;

    const { connectBrowser } = await import('./connect.ts');
    const browser = createBrowserState(await connectBrowser(settings, { signal }, operations));
    wireLifecycle(browser);
    followPages(browser, getSettings, guard);
    try {
      await setupBrowser(browser, getSettings);
    } catch (error) {
      browser.cdp.close();
      throw error;
    }
    if (browser.child && !settings.headless && settings.maximize !== false) await maximizeWindow(browser).catch(ignore);
    if (!browser.cdp.closed) current = browser;
    return browser;
  }

  /** The connection is the browser's lifeline: every ending closes it, and its closing ends everything else. */
  function wireLifecycle(browser: Browser): void {
    const { cdp, child } = browser;
    lastChild = child;
    cdp.onClose(() => {
      if (current === browser) current = undefined;
      clearTimeout(idleTimer);
      if (child && !hasExited(child)) (operations.killChrome ?? killChrome)(child);
    });
    if (!child) return;
    const killAtExit = () => killChromeNow(child);
    process.once('exit', killAtExit);
    child.once('exit', () => {
      process.off('exit', killAtExit);
      cdp.close();
    });
  }

  /** Stops a browser that was started here, without waiting for its end. An attached one is only disconnected. */
  async function closeBrowser(): Promise<void> {
    // Its failure goes to whoever asked for the start, and leaves nothing to close.
    if (starting) await starting.catch(ignore);
    current?.cdp.close();
  }

  /** As `closeBrowser`, but by force and before it returns. */
  function stopAllSync(): void {
    if (current?.child) killChromeNow(current.child);
    current?.cdp.close();
  }

  return { ensureBrowser, closeBrowser, stopAllSync, touch, getSettings, getBrowser: () => current };
}
