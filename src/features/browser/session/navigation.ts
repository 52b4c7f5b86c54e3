import { setTimeout as pause } from 'node:timers/promises';
import { errorMessage } from '../../../common/errors.ts';
import { asTexts } from '../../../common/json.ts';
import { mergeAbortSignals } from '../../../platform/foundation/abort-signals.ts';
import type { CdpConnection } from '../cdp/connection.ts';
import { type Cancellable, checkAborted, ignore } from '../cdp/protocol.ts';
import type { Commands } from './commands.ts';
import type { Lifecycle } from './lifecycle.ts';
import type { RequestGuard, Tab } from './state.ts';
import { addressWait, type Limits, loadWait, type SoftTimeout } from './waits.ts';

export const DEFAULT_TIMEOUT_MS = 30_000;
const STOP_TIMEOUT_MS = 2000;
const STOP_RETRY_MS = 50;

export interface WaitOptions extends Cancellable {
  targetId?: string;
  timeoutMs?: number;
}

/** Loading an address in a tab, and waiting for a tab to get somewhere. */
export function createNavigation({ ensureBrowser, touch, getSettings }: Lifecycle, { getTab, evaluate }: Commands) {
  const defaultTimeout = () => getSettings().defaultTimeoutMs ?? DEFAULT_TIMEOUT_MS;

  async function reach({ targetId, signal }: WaitOptions) {
    const { cdp, guards } = await ensureBrowser({ signal });
    return { cdp, guards, tab: await getTab(targetId, { signal }) };
  }

  /** The page's own address and title, which the tab record follows only with a delay. Empty when it does not answer. */
  async function readLocation({ sessionId }: Tab, { signal }: Cancellable): Promise<{ url: string; title: string }> {
    const answer = await evaluate('[location.href, document.title]', { sessionId, signal }).catch(ignore);
    const [url = '', title = ''] = asTexts(answer);
    return { url, title };
  }

  /** From here on `guard` judges the requests of the tab, whoever used it before. */
  async function navigate(
    url: string,
    options: WaitOptions & { waitUntil?: string; guard?: RequestGuard } = {},
  ): Promise<Tab> {
    const { waitUntil = 'load', timeoutMs = defaultTimeout(), signal, guard } = options;
    const { cdp, tab, guards } = await reach(options);
    checkAborted(signal);
    if (guard) guards.set(tab.targetId, guard);
    tab.leavingUntil = Date.now() + timeoutMs;

    try {
      tab.softWait = (await load(cdp, tab, url, waitUntil, { timeoutMs, signal }))?.waitUntil ?? '';
    } catch (error) {
      if (!signal?.aborted && !/aborted/i.test(errorMessage(error))) throw error;
      await stopLoading(cdp, tab);
      throw new Error('aborted', { cause: error });
    }

    // A move within the document keeps its references, but is shown whole like any other.
    tab.document.lastSnapshot = '';
    const arrived = await readLocation(tab, { signal });
    // An error page has an internal address, which says less than the one that was asked for.
    tab.url = arrived.url.startsWith('http') ? arrived.url : url;
    tab.title = arrived.title;
    touch();
    return tab;
  }

  /** Sends no navigation itself, so a "load" wait ends early on a document that is still complete. */
  async function waitForLoad(condition: string, options: WaitOptions = {}): Promise<SoftTimeout | undefined> {
    const { timeoutMs = defaultTimeout(), signal } = options;
    const { cdp, tab } = await reach(options);
    return loadWait(cdp, tab, condition || 'load', { timeoutMs, signal });
  }

  /** Gives the address that matched. */
  async function waitForUrl(pattern: RegExp, options: WaitOptions = {}): Promise<string> {
    const { timeoutMs = DEFAULT_TIMEOUT_MS, signal } = options;
    const { cdp, tab } = await reach(options);
    const url = (await readLocation(tab, { signal })).url || tab.url;
    return url.search(pattern) >= 0 ? url : addressWait(cdp, tab, pattern, { timeoutMs, signal });
  }

  return { navigate, waitForLoad, waitForUrl, readLocation };
}

async function load(cdp: CdpConnection, tab: Tab, url: string, waitUntil: string, { timeoutMs, signal }: Limits) {
  const deadline = Date.now() + timeoutMs;
  const over = new AbortController();
  let answered = false;
  try {
    // The wait begins first, so that it misses none of the new document's events.
    const [{ soft, early }] = await Promise.all([
      loadWait(cdp, tab, waitUntil, { timeoutMs, signal: mergeAbortSignals([signal, over.signal]) }).then((soft) => ({
        soft,
        early: !answered,
      })),
      cdp.send('Page.navigate', { url }, { sessionId: tab.sessionId, timeoutMs, signal }).then(() => (answered = true)),
    ]);
    if (!early || waitUntil === 'commit') return soft;
    // What ended the wait was the document before, such as the start page of a new browser.
    const condition = waitUntil === 'networkidle' ? waitUntil : 'load';
    return await loadWait(cdp, tab, condition, { timeoutMs: Math.max(0, deadline - Date.now()), signal });
  } finally {
    over.abort();
  }
}

/** Never fails. The browser refuses the command for a moment while it swaps one page for the next. */
async function stopLoading(cdp: CdpConnection, { sessionId }: Tab): Promise<void> {
  const deadline = Date.now() + STOP_TIMEOUT_MS;
  for (let timeoutMs = STOP_TIMEOUT_MS; timeoutMs > 0; timeoutMs = deadline - Date.now()) {
    const refusal = await cdp
      .send('Page.stopLoading', undefined, { sessionId, timeoutMs })
      .then(() => '', errorMessage);
    if (!refusal.includes('Not attached to an active page')) return;
    await pause(STOP_RETRY_MS);
  }
}
