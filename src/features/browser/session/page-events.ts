import type { Protocol } from 'devtools-protocol';
import { asText } from '../../../common/json.ts';
import { type EventOf, ignore } from '../cdp/protocol.ts';
import {
  type Browser,
  type BrowserSettings,
  findTab,
  freshDocument,
  pushRing,
  type RequestGuard,
  type Tab,
} from './state.ts';

const RING = 50;
const REQ_RING = 200;
const DIALOG_RING = 10;

/**
 * Answers what pages wait for, and records what they report. It has to be in place before the first tab is attached.
 * `guard` judges the requests of pages that nobody uses.
 */
export function followPages(browser: Browser, getSettings: () => BrowserSettings, guard: RequestGuard): void {
  const { cdp } = browser;
  // The only failure left is a request that the page has given up meanwhile.
  cdp.on('Fetch.requestPaused', (event) => void answerRequest(browser, event, guard).catch(ignore));

  cdp.on('Page.javascriptDialogOpening', (event) => {
    const { type, message } = event;
    const tab = tabOf(browser, event);
    const isLeaving = type === 'beforeunload' && Date.now() < (tab?.leavingUntil ?? 0);
    const accept = type === 'alert' || isLeaving || getSettings().dialogs === 'accept';
    if (tab) pushRing(tab.dialogs, { type, message: message.slice(0, 300), accept, ts: Date.now() }, DIALOG_RING);
    const sessionId = event.sessionId ?? tab?.sessionId;
    if (sessionId) cdp.send('Page.handleJavaScriptDialog', { accept }, { sessionId }).catch(ignore);
  });

  cdp.on('Runtime.consoleAPICalled', (event) => {
    const { type, args } = event;
    const tab = tabOf(browser, event);
    if (!tab || (type !== 'error' && type !== 'warning')) return;
    const text = args.map(({ value, description }) => asText(value ?? description)).join(' ');
    pushRing(tab.consoleLog, { type, text: text.slice(0, 500), ts: Date.now() }, RING);
  });

  cdp.on('Page.frameNavigated', (event) => {
    const { parentId, url } = event.frame;
    const tab = event.sessionId && tabOf(browser, event);
    if (!tab || parentId || !url) return;
    tab.url = url;
    tab.document = freshDocument();
    tab.leavingUntil = 0;
  });

  followNetwork(browser);
  followDownloads(browser);
}

/** The events of a frame's session belong to no tab. */
function tabOf(browser: Browser, { sessionId }: { sessionId?: string }): Tab | undefined {
  return sessionId ? browser.tabs.values().find((tab) => tab.sessionId === sessionId) : findTab(browser);
}

async function answerRequest(browser: Browser, event: EventOf<'Fetch.requestPaused'>, guard: RequestGuard) {
  const { cdp } = browser;
  const { requestId, request, sessionId } = event;
  const verdict = await Promise.try(guardOf(browser, event) ?? guard, request.url).catch(() => false);
  if (!verdict) return cdp.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' }, { sessionId });
  const headers =
    verdict === true
      ? undefined
      : Object.entries({ ...request.headers, ...verdict.headers }).map(([name, value]) => ({ name, value }));
  return cdp.send('Fetch.continueRequest', { requestId, headers }, { sessionId });
}

/** The guard of the tab that a request comes from, be it through a frame in it. */
function guardOf(browser: Browser, { sessionId, frameId }: EventOf<'Fetch.requestPaused'>): RequestGuard | undefined {
  const { tabs, frames, guards } = browser;
  const isSource = (target: { sessionId: string }) => target.sessionId === sessionId;
  // Without a session it is a pop-up that loads its first document, and whose main frame has the id of its target.
  let id = (tabs.values().find(isSource) ?? frames.values().find(isSource))?.targetId ?? frameId;
  for (let frame = frames.get(id); frame?.parentId; frame = frames.get(id)) id = frame.parentId;
  return guards.get(id) ?? strictest(guards);
}

/** For a page whose origin is unknown: only what everybody was allowed. */
function strictest(guards: Browser['guards']): RequestGuard | undefined {
  if (guards.size === 0) return undefined;
  return async (url) =>
    (await Promise.all([...new Set(guards.values())].map(async (guard) => guard(url)))).every(Boolean);
}

function followNetwork(browser: Browser): void {
  const { cdp, requestIdToUrl } = browser;
  const recordOf = (event: { requestId: string; sessionId?: string }) =>
    tabOf(browser, event)?.requests.find(({ requestId }) => requestId === event.requestId);
  const noteError = (tab: Tab | undefined, url: string, error: string) => {
    if (tab) pushRing(tab.networkErrors, { url: url.slice(0, 300), error: error.slice(0, 200), ts: Date.now() }, RING);
  };

  cdp.on('Network.requestWillBeSent', (event) => {
    const { requestId, request, type = '' } = event;
    requestIdToUrl.set(requestId, request.url);
    const tab = tabOf(browser, event);
    if (!tab) return;
    const url = request.url.slice(0, 500);
    pushRing(
      tab.requests,
      { id: ++tab.reqSeq, requestId, method: request.method, url, type, ts: Date.now() },
      REQ_RING,
    );
  });
  cdp.on('Network.responseReceived', (event) => {
    const { status, mimeType, url } = event.response;
    const record = recordOf(event);
    if (record) Object.assign(record, { status, mimeType });
    if (status >= 400) noteError(tabOf(browser, event), url, `HTTP ${status}`);
  });
  cdp.on('Network.loadingFinished', (event) => {
    const record = recordOf(event);
    if (record) record.size = Math.round(event.encodedDataLength);
  });
  cdp.on('Network.loadingFailed', (event) => {
    noteError(tabOf(browser, event), requestIdToUrl.get(event.requestId) ?? '', event.errorText || 'failed');
  });
}

function followDownloads({ cdp, downloads }: Browser): void {
  function begin({ guid, url, suggestedFilename }: Protocol.Browser.DownloadWillBeginEvent): void {
    downloads.set(guid, {
      guid,
      url: url.slice(0, 300),
      suggestedFilename: suggestedFilename.slice(0, 200),
      state: 'inProgress',
      receivedBytes: 0,
      totalBytes: 0,
      ts: Date.now(),
    });
  }
  function progress({ guid, state, receivedBytes, totalBytes }: Protocol.Browser.DownloadProgressEvent): void {
    const download = downloads.get(guid);
    if (download) Object.assign(download, { state, receivedBytes, totalBytes });
  }
  for (const domain of ['Browser', 'Page'] as const) {
    cdp.on(`${domain}.downloadWillBegin`, begin);
    cdp.on(`${domain}.downloadProgress`, progress);
  }
}
