import type { SendOptions } from '../cdp/connection.ts';
import { type Cancellable, type Command, CommandTimeout, ignore, pageError, type Params } from '../cdp/protocol.ts';
import type { Lifecycle, StartOptions } from './lifecycle.ts';
import type { RequestGuard, Tab } from './state.ts';
import { activateTab, attachTarget, forgetTab, openTab, tabLimit } from './targets.ts';

/** Names the tab to work on, the active one by default; a `sessionId` names a frame instead. */
export interface TabOptions extends SendOptions {
  targetId?: string;
  /** Judges the requests of a tab that nobody has used before. */
  guard?: RequestGuard;
}

/** How long a tab may take to notice that its script is ended. */
const END_SCRIPT_MS = 5000;

export type Commands = ReturnType<typeof createCommands>;

/** Protocol commands and tab operations. Each starts the browser when none runs. */
export function createCommands({ ensureBrowser, touch, getSettings }: Lifecycle) {
  /** A page that has no tab yet is attached on the spot, whatever the tab limit. */
  async function getTab(
    targetId?: string,
    { guard, ...options }: StartOptions & Pick<TabOptions, 'guard'> = {},
  ): Promise<Tab> {
    const browser = await ensureBrowser(options);
    const id = targetId || browser.activeTargetId;
    if (!id) throw new Error('no active tab');
    if (guard && !browser.guards.has(id)) browser.guards.set(id, guard);
    return attachTarget(browser, id);
  }

  async function sendBrowser<C extends Command>(method: C, params?: Params<C>, options: SendOptions = {}) {
    const { cdp } = await ensureBrowser({ signal: options.signal });
    return cdp.send(method, params, options);
  }

  async function sendToTab<C extends Command>(method: C, params?: Params<C>, options: TabOptions = {}) {
    const { targetId, signal, timeoutMs, guard } = options;
    const sessionId = options.sessionId ?? (await getTab(targetId, { signal, guard })).sessionId;
    return sendBrowser(method, params, { sessionId, signal, timeoutMs });
  }

  /** An endless script would hold the tab for good: it could neither be read nor leave its page. */
  async function endScript({ targetId, sessionId }: TabOptions): Promise<void> {
    const brief = { targetId, sessionId, timeoutMs: END_SCRIPT_MS };
    await sendToTab('Runtime.terminateExecution', undefined, brief).catch(ignore);
    // When no script was running, the next to run is ended: this one.
    await sendToTab('Runtime.evaluate', { expression: '0' }, brief).catch(ignore);
  }

  /** The value of an expression in the page, as plain data. It runs as a user's gesture, whatever the page's policy. */
  async function evaluate(expression: string, options: TabOptions & { awaitPromise?: boolean } = {}): Promise<unknown> {
    const { awaitPromise = true } = options;
    const { result, exceptionDetails } = await sendToTab(
      'Runtime.evaluate',
      { expression, awaitPromise, returnByValue: true, userGesture: true, allowUnsafeEvalBlockedByCSP: true },
      options,
    ).catch(async (error: unknown) => {
      if (error instanceof CommandTimeout) await endScript(options);
      throw error;
    });
    if (exceptionDetails) throw pageError(exceptionDetails, 'evaluate failed');
    return result.value;
  }

  /** The new tab becomes the active one. It does not wait for the address to load. */
  async function newTab(url = 'about:blank', { signal }: Cancellable = {}): Promise<Tab> {
    const browser = await ensureBrowser({ signal });
    const limit = tabLimit(getSettings());
    if (browser.tabs.size >= limit) throw new Error(`max tabs reached (${limit})`);
    return openTab(browser, url).finally(touch);
  }

  async function switchTab(targetId: string, { signal }: Cancellable = {}): Promise<Tab> {
    return activateTab(await ensureBrowser({ signal }), targetId, { signal }).finally(touch);
  }

  /** A blank tab takes the place of the last one. The signal cancels only a start, so an aborted caller can tidy up. */
  async function closeTab(targetId?: string, { signal }: Cancellable = {}): Promise<boolean> {
    const browser = await ensureBrowser({ signal });
    const id = targetId || browser.activeTargetId;
    if (!id) return false;
    // The replacement comes first: a browser with a window ends with its last tab.
    if (browser.tabs.size === 1 && browser.tabs.has(id)) await openTab(browser, 'about:blank');
    await browser.cdp.send('Target.closeTarget', { targetId: id });
    forgetTab(browser, id);
    touch();
    return true;
  }

  return { getTab, sendBrowser, sendToTab, evaluate, newTab, switchTab, closeTab };
}
