import { type Browser, type Download, findTab, type Frame } from './state.ts';

const SHOWN_ENTRIES = 10;
const MAIN_REQUEST_TYPES = new Set(['Document', 'XHR', 'Fetch']);

function statusOf(browser: Browser | undefined) {
  if (!browser) return { running: false as const, tabs: [], port: null, owned: false, pid: null };
  const { port, child, executable, userDataDir, profileMode, kind, note, activeTargetId } = browser;
  const active = findTab(browser);
  return {
    running: true as const,
    port,
    owned: child !== undefined,
    pid: child?.pid ?? null,
    executable,
    userDataDir,
    profileMode,
    kind,
    note,
    activeTargetId,
    tabs: Array.from(browser.tabs.values(), ({ targetId, url, title }) => {
      return { targetId, url, title, active: targetId === activeTargetId };
    }),
    frames: Array.from(browser.frames.values(), ({ targetId, url }) => ({ targetId, url })),
    downloads: Array.from(browser.downloads.values(), ({ ts, ...download }) => download),
    console: active?.consoleLog.slice(-SHOWN_ENTRIES) ?? [],
    networkErrors: active?.networkErrors.slice(-SHOWN_ENTRIES) ?? [],
  };
}

/** Reads what has been recorded. Nothing here starts a browser or counts as use; no target id means the active tab. */
export function createRecords(getBrowser: () => Browser | undefined) {
  const tabOf = (targetId?: string) => findTab(getBrowser(), targetId);

  return {
    status: () => statusOf(getBrowser()),

    /** The entries stay unless `clear` is set. */
    drainErrors({ targetId, clear = false }: { targetId?: string; clear?: boolean } = {}) {
      const tab = tabOf(targetId);
      const take = <T>(ring: T[] = []) => (clear ? ring.splice(0) : [...ring]);
      return { console: take(tab?.consoleLog), network: take(tab?.networkErrors) };
    },
    drainDialogs: (targetId?: string) => tabOf(targetId)?.dialogs.splice(0) ?? [],
    drainNewTargets: () => getBrowser()?.newTargets.splice(0) ?? [],

    /** Documents and data requests; with `all`, images, scripts and the rest as well. */
    listRequests: (targetId?: string, { all = false } = {}) =>
      tabOf(targetId)?.requests.filter(({ type }) => all || MAIN_REQUEST_TYPES.has(type)) ?? [],
    findRequest: (targetId: string | undefined, id: number | undefined) =>
      tabOf(targetId)?.requests.find((request) => request.id === id),

    getDownloads: () => [...(getBrowser()?.downloads.values() ?? [])],
    /** Those that began after the download folder was set. */
    getExpectedDownloads(): Download[] {
      const browser = getBrowser();
      return [...(browser?.downloads.values() ?? [])].slice(browser?.downloadsBefore);
    },
    getDownloadDir: () => getBrowser()?.downloadDir ?? '',
    setDownloadDir(dir: string): void {
      const browser = getBrowser();
      if (browser) Object.assign(browser, { downloadDir: dir, downloadsBefore: browser.downloads.size });
    },

    /** The cross-origin frame at a position, or else the first whose address contains the text. */
    resolveFrameSession(spec: string): Frame {
      const frames = [...(getBrowser()?.frames.values() ?? [])];
      if (frames.length === 0) throw new Error('no cross-origin iframes attached');
      const text = spec.trim();
      const frame = (/^\d+$/.test(text) && frames[Number(text)]) || frames.find(({ url }) => url.includes(text));
      if (frame) return frame;
      const available = frames.map(({ url }, index) => `[${index}] ${url.slice(0, 80)}`);
      throw new Error(`frame not found: ${text}; available: ${available.join(', ')}`);
    },
  };
}
