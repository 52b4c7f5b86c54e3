import type { ChildProcess } from 'node:child_process';
import type { BrowserConfig } from '../../../common/config.ts';
import type { CdpConnection } from '../cdp/connection.ts';
import { createRefState, type RefMap, type RefState } from '../snapshot.ts';

/** What a session set reads of its configuration. It asks at every use, so a change applies at once. */
export interface BrowserSettings extends Partial<BrowserConfig> {
  /** "accept" accepts every dialog. Otherwise only alerts are accepted. */
  dialogs?: string;
}

/** Whether a request may be sent, and if so with which further headers. */
type RequestVerdict = boolean | { headers: Record<string, string> };

/** Judges each request that a page is about to send. The page waits meanwhile, so it has to be quick. */
export type RequestGuard = (url: string) => RequestVerdict | Promise<RequestVerdict>;

interface Timed {
  ts: number;
}

export interface ConsoleEntry extends Timed {
  type: string;
  text: string;
}

export interface NetworkError extends Timed {
  url: string;
  error: string;
}

export interface RequestRecord extends Timed {
  /** Counts from 1 within the tab. */
  id: number;
  /** The browser's own, which the hops of a redirect share. */
  requestId: string;
  method: string;
  url: string;
  type: string;
  status?: number;
  mimeType?: string;
  size?: number;
}

export interface DialogRecord extends Timed {
  type: string;
  message: string;
  accept: boolean;
}

export interface Popup extends Timed {
  targetId: string;
  url: string;
  openerId: string;
}

export interface Download extends Timed {
  guid: string;
  url: string;
  suggestedFilename: string;
  state: string;
  receivedBytes: number;
  totalBytes: number;
}

/** A cross-origin frame, which runs in a process of its own and so has a session of its own. */
export interface Frame {
  targetId: string;
  sessionId: string;
  url: string;
  /** The tab or frame that holds it. */
  parentId?: string;
}

/** What the snapshots of one document share. It is replaced as a whole when the tab shows another. */
interface DocumentState {
  refState: RefState;
  refMap: RefMap;
  lastSnapshot: string;
}

export interface Tab {
  targetId: string;
  sessionId: string;
  url: string;
  title: string;
  /** The condition that the last navigation did not meet although its document was complete; empty otherwise. */
  softWait: string;
  consoleLog: ConsoleEntry[];
  networkErrors: NetworkError[];
  dialogs: DialogRecord[];
  requests: RequestRecord[];
  reqSeq: number;
  document: DocumentState;
  /** Until this time the tab is being sent elsewhere, and a page that asks whether to stay is left all the same. */
  leavingUntil: number;
  /** The address and title that the model was last told. */
  reported?: { url: string; title: string };
}

/** How a browser was come by. The texts are empty where that is not known. */
export interface Origin {
  port: number;
  cdp: CdpConnection;
  /** Only of a browser that the set started itself, and may therefore stop. */
  child?: ChildProcess;
  executable: string;
  userDataDir: string;
  profileMode: string;
  kind: string;
  note: string;
}

export interface Browser extends Origin {
  tabs: Map<string, Tab>;
  /** The attachments under way, by target id. */
  attaching: Map<string, Promise<Tab>>;
  activeTargetId: string | null;
  frames: Map<string, Frame>;
  /** By target id, the guard of whoever uses a tab. A pop-up begins with that of the tab it came from. */
  guards: Map<string, RequestGuard>;
  downloads: Map<string, Download>;
  downloadDir: string;
  /** How many downloads had begun when that folder was prepared. */
  downloadsBefore: number;
  /** Pop-ups that nobody has been told of yet. */
  newTargets: Popup[];
  requestIdToUrl: Map<string, string>;
}

export function createBrowserState(origin: Origin): Browser {
  return {
    ...origin,
    tabs: new Map(),
    attaching: new Map(),
    activeTargetId: null,
    frames: new Map(),
    guards: new Map(),
    downloads: new Map(),
    downloadDir: '',
    downloadsBefore: 0,
    newTargets: [],
    requestIdToUrl: new Map(),
  };
}

export function makeTab(targetId: string, sessionId: string): Tab {
  return {
    targetId,
    sessionId,
    url: 'about:blank',
    title: '',
    softWait: '',
    consoleLog: [],
    networkErrors: [],
    dialogs: [],
    requests: [],
    reqSeq: 0,
    document: freshDocument(),
    leavingUntil: 0,
  };
}

export function freshDocument(): DocumentState {
  return { refState: createRefState(), refMap: new Map(), lastSnapshot: '' };
}

/** The tab of that id, or without one the active tab. */
export function findTab(browser: Browser | undefined, targetId?: string): Tab | undefined {
  return browser?.tabs.get(targetId || browser.activeTargetId || '');
}

/** Appends an entry and drops the oldest beyond `bound`. */
export function pushRing<T>(ring: T[], entry: T, bound: number): void {
  ring.push(entry);
  if (ring.length > bound) ring.splice(0, ring.length - bound);
}
