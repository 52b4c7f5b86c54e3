/*
 * Decides once, when the module loads, whether a desktop program surrounds the page, and exports
 * the matching `host`. The other modules call `host` alike in both cases: the web version uses
 * browser calls or harmless answers such as an empty list, the desktop version turns each request
 * into a named command over the bridge. What only a desktop program can do sits under
 * `host.desktop`, so callers test that for null first. The UI size isn't a command but lives in
 * the settings store shared through head.ts.
 */
import { asRecord, asText } from '../../../../src/common/json.ts';
import { t } from './i18n.ts';
import { type DesktopBridge, type DesktopInfo, desktopOf } from './desktop-bridge.ts';
import { settingsOf } from './head.ts';

const SCALE = 'mellori.uiScale';

/**
 * Both hosts start with an unbound, nameless file.
 */
export interface BoundFile {
  bound: boolean;
  readOnly: boolean;
  name: string;
}

export interface HostWindow {
  id: string;
  title: string;
  /**
   * For the row marked so, the window menu shows the live `document.title` instead of `title`.
   */
  current?: boolean;
}

export interface HostDocument {
  info: Record<string, unknown>;
  file: File;
}

export interface SaveChoice {
  name: string;
  type: string;
}

export interface ChooseRequest {
  purpose: string;
  types: { id: string; label: string }[];
  type: string;
  name: string;
  title: string;
}

export interface KeptVersion {
  id: string;
  time: number;
  size: number;
}

/** What a program around the pages does for them. In a browser there is none, and `desktop` is null. */
export interface HostBridge {
  readonly kind: 'web' | 'desktop';
  readonly platform: string;
  /**
   * It is 0 in a browser, and also when the desktop program tells no version.
   */
  readonly version: number;
  readonly updates: boolean;
  readonly sandboxed: boolean;
  /** The file on disk that the page's document is bound to. */
  file: BoundFile;
  openUrl: (url: string) => Promise<void>;
  /** True when a window opened. */
  newWindow: (url: string) => Promise<boolean>;
  /**
   * False tells the caller that the window is still there, as it is in a browser, so that `exit`
   * goes on by its own means.
   */
  closeWindow: () => Promise<boolean>;
  windows: () => Promise<HostWindow[]>;
  /**
   * Null in a browser, where no size is kept; on the desktop a number, 1 when none is stored.
   */
  uiScale: () => number | null;
  setUiScale: (scale: number) => Promise<void>;
  /** Files that the installed web app was opened with. */
  onFiles: (fn: (files: File[]) => void) => void;
  readonly desktop: DesktopHost | null;
}

export interface DesktopHost {
  /**
   * Only an answer with `here` set makes `openDialog` go on to `reopen`; null or anything else
   * leaves this window as it is.
   */
  open: () => Promise<{ here?: boolean } | null>;
  /** Whether the window may take the file that was chosen. */
  reopen: (go: boolean) => Promise<unknown>;
  openRecent: (key: string, draft: boolean) => Promise<unknown>;
  showRecent: () => Promise<unknown>;
  newDocument: (file: Blob, name: string, made?: boolean) => Promise<unknown>;
  document: () => Promise<HostDocument | null>;
  focus: (id: string) => Promise<unknown>;
  save: (payload: Uint8Array, replace: boolean) => Promise<unknown>;
  choose: (request: ChooseRequest) => Promise<SaveChoice | null>;
  writeChosen: (payload: Uint8Array) => Promise<{ bound: boolean; name: string }>;
  cancelChoice: () => Promise<unknown>;
  allowAccess: (how: string, text: string) => Promise<unknown>;
  versions: () => Promise<KeptVersion[]>;
  openVersion: (id: string) => Promise<unknown>;
  recent: () => Promise<unknown[]>;
  recentPreview: (key: string) => Promise<Uint8Array | null>;
  send: DesktopBridge['invoke'];
}

interface LaunchQueue {
  /**
   * Optional, as not every browser has a launch queue.
   */
  launchQueue?: { setConsumer: (fn: (launch: { files?: { getFile: () => Promise<File> }[] }) => void) => void };
}

export function createWebHost(): HostBridge {
  const open = (url: string) => window.open(url, '_blank', 'noopener') !== null;
  return {
    kind: 'web',
    platform: 'web',
    version: 0,
    updates: true,
    sandboxed: false,
    file: { bound: false, readOnly: false, name: '' },
    openUrl: async (url) => {
      open(url);
    },
    // Without an opener the browser tells nothing of the new window, so the answer is that it was asked for.
    newWindow: async (url) => {
      // With `noopener` the call would give null even on success, so the link back is cut by hand
      // afterwards. A blocked window gives null and so false, upon which `go` loads the address in
      // the present window.
      const opened = window.open(url, '_blank');
      if (opened) opened.opener = null;
      return opened !== null;
    },
    closeWindow: async () => false,
    windows: async () => [],
    uiScale: () => null,
    setUiScale: async () => {},
    onFiles: (fn) => {
      (globalThis as LaunchQueue).launchQueue?.setConsumer(({ files = [] }) => {
        // A launch without files is ignored. `fn` gets the files together once all are read, in
        // the order of the handles; if one can't be read, it isn't called.
        if (files.length > 0) void Promise.all(files.map((handle) => handle.getFile())).then(fn);
      });
    },
    desktop: null,
  };
}

export function createDesktopHost({ info, bridge }: { info: DesktopInfo; bridge: DesktopBridge }): HostBridge {
  // The answer's type is only asserted, not checked, so `T` must match what the command really
  // gives.
  const ask = <T>(command: string, payload?: unknown, headers?: Record<string, string>): Promise<T> =>
    bridge.invoke(command, payload, headers && { headers }) as Promise<T>;

  const desktop: DesktopHost = {
    open: () =>
      ask('host_open', {
        labels: {
          title: t('Open'),
          all: t('All files Mellori opens'),
          wrennal: t('Documents'),
          corvel: t('Spreadsheets'),
          dovrin: t('Presentations'),
        },
      }),
    reopen: (go) => ask('host_reopen', { go }),
    openRecent: (key, draft) => ask('host_open_recent', { key, draft }),
    showRecent: () => ask('host_show_recent'),
    // The payload is the file's bare bytes, so the name has to travel in a header. It is
    // percent-encoded because a header can't carry every character: "é.txt" goes as "%C3%A9.txt".
    newDocument: async (file, name, made) =>
      ask('host_new_document', new Uint8Array(await file.arrayBuffer()), {
        'X-Name': encodeURIComponent(name),
        ...(made && { 'X-Made': '1' }),
      }),
    document: async () => {
      const about = { t: new URLSearchParams(location.search).get('t') };
      const answer = await ask<unknown>('host_document', about);
      // Without a document the second command, for the bytes, isn't sent. Both carry the same `t`
      // from the page's address.
      if (!answer) return null;
      const record = asRecord(answer);
      const bytes = await ask<Uint8Array<ArrayBuffer>>('host_document_bytes', about);
      return { info: record, file: new File([bytes], asText(record.fileName)) };
    },
    focus: (id) => ask('host_focus', { id }),
    save: (payload, replace) => ask('host_save', payload, replace ? { 'X-Replace': '1' } : undefined),
    choose: (request) => ask('host_choose', request),
    writeChosen: (payload) => ask('host_write_chosen', payload),
    cancelChoice: () => ask('host_cancel_choice'),
    allowAccess: (how, text) => ask('host_allow_access', { how, text }),
    versions: () => ask('host_versions'),
    openVersion: (id) => ask('host_open_version', { id }),
    recent: () => ask('host_recent'),
    recentPreview: (key) => ask('host_recent_preview', { key }),
    send: (command, payload, options) => bridge.invoke(command, payload, options),
  };

  return {
    kind: 'desktop',
    platform: info.platform ?? '',
    version: info.version ?? 0,
    updates: info.edition !== 'appstore',
    sandboxed: info.sandboxed === true,
    file: { bound: false, readOnly: false, name: '' },
    openUrl: async (url) => {
      await ask('host_open_url', { url });
    },
    newWindow: async (url) => {
      // A recent document has a command of its own, so a `recent` parameter wins over the page's
      // name. A failing command rejects instead of giving false.
      const { page, start } = windowRequest(url);
      if ('recent' in start) await desktop.openRecent(String(start.recent), start.draft === true);
      else await ask('host_new_window', { page, start });
      return true;
    },
    closeWindow: async () => {
      await ask('host_close_window');
      return true;
    },
    windows: () => ask('host_windows'),
    // A missing or unreadable value becomes NaN, and NaN as well as 0 falls back to 1.
    uiScale: () => Number(settingsOf(window).get(SCALE)) || 1,
    setUiScale: async (scale) => {
      // Written as a negated range so that NaN, which fails both comparisons, is refused too.
      if (!(scale >= 0.5 && scale <= 4)) throw new RangeError('the UI size is from 0.5 to 4');
      settingsOf(window).set(SCALE, scale);
      // The promise settles only after the store's `kept()` has, so a caller can wait for it.
      await settingsOf(window).kept();
    },
    onFiles: () => {},
    desktop,
  };
}

/** A desktop program opens its windows by the page's name and its start parameters, not by an address. */
function windowRequest(url: string): { page: string; start: Record<string, string | true> } {
  const target = new URL(url, document.baseURI);
  const base = new URL('../', document.baseURI).pathname;
  // From a page at "/suite/writer/", the base is "/suite/", and "../calc/index.html?new=1&n=2"
  // gives the page "calc" with the start `{ new: true, n: '2' }`. The suite's own start page gives
  // an empty name. The cut goes by length alone, so the address must lie below the base.
  const name = target.pathname.slice(base.length).replace(/(^|\/)(?:index(?:\.html)?)?$/, '');
  const start = [...target.searchParams].map(([key, value]): [string, string | true] => [
    key,
    key === 'new' || key === 'draft' ? true : value,
  ]);
  // If a parameter is repeated, its last value stays.
  return { page: name.startsWith('oss-licenses') ? 'licenses' : name, start: Object.fromEntries(start) };
}

const found = desktopOf(globalThis);

export const host: HostBridge = found ? createDesktopHost(found) : createWebHost();
