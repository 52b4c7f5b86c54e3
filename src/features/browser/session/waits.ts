import type { CdpConnection } from '../cdp/connection.ts';
import { type Cancellable, checkAborted, type EventName, type EventOf, ignore } from '../cdp/protocol.ts';
import type { Tab } from './state.ts';

const EARLY_CHECK_MS = 50;
const QUIET_MS = 500;
const READY_TIMEOUT_MS = 5000;

/** Requests that stay open by design. */
const IDLE_IGNORED_REQUEST_TYPES = new Set(['WebSocket', 'EventSource', 'Ping']);

/** The condition was not met in time, but the document is complete: some pages never fall quiet. */
export interface SoftTimeout {
  soft: true;
  waitUntil: string;
}

export interface Limits extends Cancellable {
  timeoutMs: number;
}

/** One wait on one tab. Its listeners and timers end with it. */
interface Watch<T> {
  on<E extends EventName>(event: E, listener: (params: EventOf<E>) => void): void;
  after(ms: number, work: () => unknown): NodeJS.Timeout | undefined;
  resolve(outcome: T): void;
  reject(error: Error): void;
}

async function watchTab<T>(cdp: CdpConnection, tab: Tab, { signal }: Cancellable, begin: (watch: Watch<T>) => void) {
  checkAborted(signal);
  const { promise, resolve, reject } = Promise.withResolvers<T>();
  const abort = () => reject(new Error('aborted'));
  const releases = [cdp.onClose(() => reject(new Error('CDP connection closed')))];
  let ended = false;
  signal?.addEventListener('abort', abort);
  begin({
    resolve,
    reject,
    on(event, listener) {
      releases.push(
        cdp.on(event, (params) => (params.sessionId ?? tab.sessionId) === tab.sessionId && listener(params)),
      );
    },
    after(ms, work) {
      if (ended) return undefined;
      const timer = setTimeout(work, ms);
      releases.push(() => clearTimeout(timer));
      return timer;
    },
  });
  try {
    return await promise;
  } finally {
    ended = true;
    signal?.removeEventListener('abort', abort);
    for (const release of releases) release();
  }
}

/** Waits for "load", "domcontentloaded" or "networkidle". "commit" does not wait, and anything else runs out. */
export async function loadWait(cdp: CdpConnection, tab: Tab, waitUntil: string, limits: Limits) {
  if (waitUntil === 'commit') return undefined;
  return watchTab<SoftTimeout | undefined>(cdp, tab, limits, (watch) => {
    const isReady = () => documentReady(cdp, tab, limits);
    const done = () => watch.resolve(undefined);

    if (waitUntil === 'networkidle') whenQuiet(watch, done);
    if (waitUntil === 'load' || waitUntil === 'domcontentloaded') watch.on('Page.loadEventFired', done);
    // The load event may have fired before the wait began.
    if (waitUntil === 'load') watch.after(EARLY_CHECK_MS, async () => (await isReady()) && done());

    watch.after(limits.timeoutMs, async () => {
      if (await isReady()) watch.resolve({ soft: true, waitUntil });
      else watch.reject(new Error(`wait ${waitUntil} timeout`));
    });
  });
}

/** Calls `done` once none of the requests that began during the wait has been in flight for a while. */
function whenQuiet(watch: Pick<Watch<never>, 'on' | 'after'>, done: () => void): void {
  /** Each request with the document that made it. */
  const inFlight = new Map<string, string | undefined>();
  let quietTimer: NodeJS.Timeout | undefined;

  function check(): void {
    clearTimeout(quietTimer);
    if (inFlight.size === 0) quietTimer = watch.after(QUIET_MS, done);
  }
  function finished({ requestId }: { requestId: string }): void {
    inFlight.delete(requestId);
    check();
  }

  watch.on('Network.requestWillBeSent', ({ requestId, loaderId, redirectResponse, type = '' }) => {
    if (redirectResponse || IDLE_IGNORED_REQUEST_TYPES.has(type)) return;
    inFlight.set(requestId, loaderId);
    check();
  });
  watch.on('Network.loadingFinished', finished);
  watch.on('Network.loadingFailed', finished);
  watch.on('Page.frameNavigated', ({ frame }) => {
    if (frame.parentId) return;
    // The browser reports no end for the requests of a document that has been replaced.
    for (const [requestId, loaderId] of inFlight) if (loaderId !== frame.loaderId) inFlight.delete(requestId);
    check();
  });
  watch.on('Page.loadEventFired', check);
  watch.after(EARLY_CHECK_MS, check);
}

async function documentReady(cdp: CdpConnection, { sessionId }: Tab, { signal }: Cancellable): Promise<boolean> {
  const query = { expression: 'document.readyState', returnByValue: true };
  const options = { sessionId, signal, timeoutMs: READY_TIMEOUT_MS };
  const answer = await cdp.send('Runtime.evaluate', query, options).catch(ignore);
  return answer?.result.value === 'complete';
}

/** Waits until the tab moves to a matching address, by a navigation or by the page's own history calls. */
export function addressWait(cdp: CdpConnection, tab: Tab, pattern: RegExp, limits: Limits): Promise<string> {
  return watchTab<string>(cdp, tab, limits, (watch) => {
    const test = (url: string) => url.search(pattern) >= 0 && watch.resolve(url);
    watch.on('Page.frameNavigated', ({ frame }) => !frame.parentId && test(frame.url));
    watch.on('Page.navigatedWithinDocument', ({ url }) => test(url));
    watch.after(limits.timeoutMs, () => watch.reject(new Error('wait url timeout')));
  });
}
