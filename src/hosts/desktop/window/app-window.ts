import { once } from 'node:events';
import type { BrowserConfig } from '../../../common/config.ts';
import { stringsIn } from '../../../common/json.ts';
import { type CdpConnection, startOwnBrowser } from '../../../features/browser/own-browser.ts';
import { pageScript } from '../../../features/browser/page-script.ts';
import { killTree } from '../../../platform/foundation/kill-tree.ts';
import { waitAtMost } from '../../../platform/foundation/waiting.ts';
import { evaluate } from './evaluate.ts';
import { type Extension, loadExtension } from './extension.ts';
import { guardPages } from './guard.ts';

export const MAIN_WINDOW = { title: 'VovazoRE', width: 1280, height: 800 };

const SWITCHES = [
  `--window-size=${MAIN_WINDOW.width},${MAIN_WINDOW.height}`,
  `--class=${MAIN_WINDOW.title}`,
  '--enable-unsafe-extension-debugging',
  '--auto-accept-this-tab-capture',
  '--ozone-platform-hint=auto',
  // Each of these keeps the browser from asking for something, or calling somebody, by itself.
  '--password-store=basic',
  '--use-mock-keychain',
  '--hide-crash-restore-bubble',
  '--disable-sync',
  '--disable-background-networking',
  '--disable-default-apps',
  '--disable-features=Translate',
];

/** The browser shows nothing but the program's own page, so it has nothing to save, fill in or translate. */
const PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  search: { suggest_enabled: false },
};

const OPEN_TIMEOUT_MS = 30_000;
const LOAD_TIMEOUT_MS = 60_000;
const CLOSE_TIMEOUT_MS = 3000;
/** Of what the browser has printed, when it fails to start. */
const REPORTED_LINES = 3;

type Listener = () => void;

/** The program's one window: a browser of its own that shows the loader page, and then the shell. */
export interface AppWindow extends Extension {
  /** The languages that the browser speaks, the preferred first. */
  readonly languages: readonly string[];
  /** The browser's name and version. */
  readonly product: string;
  /** Leads the window to an address, and from then on keeps it there. */
  load(url: string): Promise<void>;
  /** Puts a status, and an error if there is one, on the loader page. The shell takes no notice of it. */
  say(message: string, error?: string): Promise<void>;
  /** The outcome of a script in the page. */
  run(script: string): Promise<unknown>;
  /** Restores the window and brings it to the front. */
  focus(): Promise<void>;
  /** Called when the page begins to leave, crashes or closes. Gives the function that removes the listener again. */
  onPageLeft(listener: Listener): Listener;
  onClose(listener: Listener): void;
  close(): Promise<void>;
}

interface WindowOptions {
  browser: BrowserConfig;
  userDataDir: string;
  /** The address of the loader page, where the shell follows. */
  url: string;
}

/** Opens the window on the loader page. */
export async function openAppWindow({ browser, userDataDir, url }: WindowOptions): Promise<AppWindow> {
  const args = [...SWITCHES, `--app=${url}/`];
  const { child, cdp, stderr } = startOwnBrowser(browser, { userDataDir, preferences: PREFERENCES, args });
  const ended = new Promise((resolve) => child.once('exit', resolve));

  /** Asks the browser to end, so that it can save its profile, and insists a little later. */
  async function close(): Promise<void> {
    await waitAtMost(
      cdp.send('Browser.close').then(
        () => ended,
        () => {},
      ),
      CLOSE_TIMEOUT_MS,
    );
    killTree(child, process.platform !== 'win32', 'SIGKILL');
  }

  const tooLate = AbortSignal.timeout(OPEN_TIMEOUT_MS);
  const failed = Promise.race([ended, once(tooLate, 'abort')]).then(() => {
    throw new Error(stderr().trim().split('\n').slice(-REPORTED_LINES).join('\n') || 'the browser gave no window');
  });
  try {
    return await Promise.race([openOn(cdp, url, close), failed]);
  } catch (error) {
    await close();
    throw error;
  } finally {
    failed.catch(() => {});
  }
}

async function openOn(cdp: CdpConnection, loaderUrl: string, close: () => Promise<void>): Promise<AppWindow> {
  const leaveListeners = new Set<Listener>();
  const closeListeners = new Set<Listener>();
  let home = loaderUrl;
  let showsLoader = true;
  /** What stands on the loader page, and is to stand there again when the user reloads it. */
  let said: { message: string; error: string } | undefined;
  /** What to do if the page holds unsaved work, while the program leads it elsewhere. */
  let onUnsaved: Listener | undefined;
  let closed = false;

  const [page, extension] = await Promise.all([
    guardPages(cdp, { home: () => home, goHome: () => void load(home).catch(() => {}) }),
    loadExtension(cdp),
  ]);
  const { targetId, sessionId } = page;
  const own = { sessionId };
  const run = (script: string) => evaluate(cdp, sessionId, script);

  function pageLeft(): void {
    for (const listener of leaveListeners) listener();
  }

  function markClosed(): void {
    if (closed) return;
    closed = true;
    pageLeft();
    for (const listener of closeListeners) listener();
  }

  async function load(url: string): Promise<void> {
    const asked = Promise.withResolvers<undefined>();
    // At the same address the work can stay open, for the page finds a new server by itself: the browser asks the user.
    // Otherwise it belongs to another account, whose page must not outlive its server.
    onUnsaved = URL.parse(url)?.origin === URL.parse(home)?.origin ? () => asked.resolve(undefined) : leavePage;
    home = url;
    said = undefined;
    const unmask = showsLoader ? await maskShell() : undefined;
    showsLoader = false;
    try {
      const navigated = cdp.send('Page.navigate', { url }, { ...own, timeoutMs: LOAD_TIMEOUT_MS });
      const outcome = await Promise.race([navigated, asked.promise]);
      if (outcome?.errorText) throw new Error(outcome.errorText);
    } finally {
      onUnsaved = undefined;
      await unmask?.();
    }
  }

  const showSaid = () => run(pageScript('hosts/desktop/assets/say.js', said));

  function leavePage(): void {
    cdp.send('Page.handleJavaScriptDialog', { accept: true }, own).catch(() => {});
  }

  /** Has the next page begin in the loader's colours, so that the one turns into the other. */
  async function maskShell(): Promise<() => Promise<unknown>> {
    const source = pageScript('hosts/desktop/assets/dark-mask.js');
    const { identifier } = await cdp.send('Page.addScriptToEvaluateOnNewDocument', { source }, own);
    return () => cdp.send('Page.removeScriptToEvaluateOnNewDocument', { identifier }, own);
  }

  cdp.onClose(markClosed);
  cdp.on('Target.detachedFromTarget', (gone) => gone.sessionId === sessionId && markClosed());
  cdp.on('Inspector.targetCrashed', pageLeft);
  cdp.on('Page.frameStartedNavigating', ({ frameId }) => frameId === targetId && pageLeft());
  cdp.on('Page.loadEventFired', () => {
    // Going back would lead to a page of before, such as the loader.
    cdp.send('Page.resetNavigationHistory', undefined, own).catch(() => {});
    if (said) showSaid().catch(() => {});
  });
  cdp.on('Page.javascriptDialogOpening', ({ type }) => type === 'beforeunload' && onUnsaved?.());
  await cdp.send('Inspector.enable', undefined, own);
  await cdp.send('Page.enable', undefined, own);

  return {
    ...extension,
    languages: stringsIn(await run('navigator.languages')),
    product: (await cdp.send('Browser.getVersion')).product,
    load,
    run,
    close,
    async say(message, error = '') {
      said = { message, error };
      showsLoader = (await showSaid()) === true;
    },
    async focus() {
      const { windowId, bounds } = await cdp.send('Browser.getWindowForTarget', { targetId });
      // A window that is maximised stays so.
      if (bounds.windowState === 'minimized') {
        await cdp.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
      }
      await cdp.send('Page.bringToFront', undefined, own);
    },
    onPageLeft(listener) {
      leaveListeners.add(listener);
      return () => void leaveListeners.delete(listener);
    },
    onClose(listener) {
      if (closed) listener();
      else closeListeners.add(listener);
    },
  };
}
