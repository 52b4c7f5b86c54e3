import { isRecord } from '../../../../../src/common/json.ts';
import type { AppId } from '../../contract.ts';
import { attachedApp } from '../attached.ts';
import { host } from '../host.ts';
import { inStore } from './database.ts';

/** Larger files are neither listed nor kept as drafts. */
export const LARGEST = 50 * 1024 * 1024;
const MOST = 30;
const REFRESH_MS = 30;

export interface Draft {
  file: Blob;
  name: string;
  time: number;
  /** What the file's format would lose of the document. */
  lossState?: unknown;
}

export interface RecentEntry {
  /** The app and the file's name, or a made-up name after "~" for a document that was never saved. */
  key: string;
  app: AppId;
  name: string;
  size: number;
  time: number;
  file: Blob | null;
  thumb: Blob | null;
  draft: Draft | null;
  /** Told of each listed entry, not stored. */
  saved?: boolean;
  /** A desktop program says where the document is open. */
  here?: boolean;
  open?: boolean;
  preview?: boolean;
}

type Listener = () => void;

const changeListeners = new Set<Listener>();
const cacheListeners = new Set<Listener>();
const channel = host.desktop || !('BroadcastChannel' in globalThis) ? null : new BroadcastChannel('mellori');
let refreshTimer: ReturnType<typeof setTimeout> | undefined;
let askedForPersistence = false;

// A channel that nobody closes would keep a test process alive; in a page it lives as long as the page.
(channel as { unref?: () => void } | null)?.unref?.();
channel?.addEventListener('message', ({ data }) => {
  if (data === 'recent') notify();
});

/** Tells this window and all others that the list has changed. */
function announce(): void {
  channel?.postMessage('recent');
  notify();
}

export function notify(): void {
  recent.refresh();
  for (const listener of changeListeners) listener();
}

const newestFirst = (a: RecentEntry, b: RecentEntry) => b.time - a.time;

async function write(entry: RecentEntry): Promise<void> {
  const { saved: _, ...stored } = entry;
  await inStore('recent', 'readwrite', (store) => store.put(stored));
}

async function prune(): Promise<void> {
  const old = (await recent.list()).filter((entry) => !entry.draft).slice(MOST);
  for (const { key } of old) await inStore('recent', 'readwrite', (store) => store.delete(key));
}

async function keepStorage(): Promise<void> {
  if (askedForPersistence) return;
  askedForPersistence = true;
  try {
    if (!(await navigator.storage.persisted())) await navigator.storage.persist();
  } catch {
    // Drafts are then as safe as the browser's other data.
  }
}

/** The files that were opened and saved lately, with the unsaved versions that are kept for a crash. */
export const recent = {
  /** What the last refresh read. */
  cache: [] as RecentEntry[],

  async list(): Promise<RecentEntry[]> {
    const entries = host.desktop
      ? ((await host.desktop.recent()).filter(isRecord) as unknown as RecentEntry[])
      : await inStore<RecentEntry[]>('recent', 'readonly', (store) => store.getAll());
    return entries.map((entry) => ({ ...entry, saved: entry.saved ?? Boolean(entry.file) })).sort(newestFirst);
  },

  get: (key: string): Promise<RecentEntry | undefined> => inStore('recent', 'readonly', (store) => store.get(key)),

  async preview(entry: RecentEntry): Promise<Blob | null> {
    if (!host.desktop) return entry.thumb;
    const bytes = entry.preview ? await host.desktop.recentPreview(entry.key) : null;
    return bytes && new Blob([new Uint8Array(bytes)], { type: 'image/jpeg' });
  },

  refresh(): void {
    clearTimeout(refreshTimer);
    refreshTimer = setTimeout(() => {
      void recent.list().then(
        (entries) => {
          recent.cache = entries;
          for (const listener of cacheListeners) listener();
        },
        () => {
          // The list shown last stays; the next change reads again.
        },
      );
    }, REFRESH_MS);
  },

  forApp: (app = attachedApp()?.app): RecentEntry[] => recent.cache.filter((entry) => entry.app === app),

  /** Gives the entry's key, or null for a file that is too large to keep. */
  async put(app: AppId, name: string, file: Blob, keepDraft: boolean): Promise<string | null> {
    if (!app || !file || file.size > LARGEST) return null;
    const key = `${app}:${name}`;
    const before = await recent.get(key);
    // In the shell the user's files are where they belong, and a copy of each would only fill the disk.
    const copy = document.documentElement.dataset.look === 'ostrel' ? null : file;
    if (!copy) {
      if (before && !keepDraft) await recent.discardDraft(key);
      return key;
    }
    await write({
      key,
      app,
      name,
      size: copy.size,
      time: Date.now(),
      file: copy,
      thumb: before?.thumb ?? null,
      draft: keepDraft ? (before?.draft ?? null) : null,
    });
    await prune();
    announce();
    return key;
  },

  async setDraft(
    key: string,
    app: AppId,
    { name, draftName, lossState }: { name: string; draftName?: string; lossState?: unknown },
    file: Blob,
  ): Promise<void> {
    const entry = (await recent.get(key)) ?? { key, app, name, size: 0, time: 0, file: null, thumb: null, draft: null };
    const time = Date.now();
    await write({
      ...entry,
      name: entry.file ? entry.name : name,
      time,
      draft: { file, name: draftName || name, time, lossState },
    });
    announce();
    void keepStorage();
  },

  async discardDraft(key: string): Promise<void> {
    if (host.desktop) {
      await host.desktop.send('host_discard_draft', { key });
      return;
    }
    const entry = await recent.get(key);
    if (!entry) return;
    if (entry.file) await write({ ...entry, draft: null });
    else await inStore('recent', 'readwrite', (store) => store.delete(key));
    announce();
  },

  async setThumb(key: string, thumb: Blob): Promise<void> {
    const entry = await recent.get(key);
    if (!entry) return;
    await write({ ...entry, thumb });
    announce();
  },

  async remove(key: string): Promise<void> {
    if (host.desktop) await host.desktop.send('host_recent_remove', { key });
    else await inStore('recent', 'readwrite', (store) => store.delete(key));
    announce();
  },

  async clear(): Promise<void> {
    if (host.desktop) await host.desktop.send('host_recent_clear');
    else await inStore('recent', 'readwrite', (store) => store.clear());
    announce();
  },
};

/** Hears of every change at once; with `cacheOnly`, after the list has been read anew. Gives the function that ends it. */
export function onRecentChange(listener: Listener, { cacheOnly = false } = {}): () => void {
  const listeners = cacheOnly ? cacheListeners : changeListeners;
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}
