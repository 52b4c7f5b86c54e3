// Which folder is on show, and the ways from one to the next.

import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue';
import {
  basenameBrowserPath,
  isAbsBrowserPath,
  isWithin,
  joinBrowserPath,
  normPath,
  parentBrowserPath,
} from '../../../src/common/browser-path.ts';
import { COMPUTER_ROOT, DATA_ROOT, type FileListing } from '../../../src/common/file-api.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { type FilesApi, isRefusal } from '../files-api.ts';
import type { Row } from '../list/kinds.ts';
import type { Text } from '../texts/texts.ts';
import { createPlaces, QUICK_OSTREL_DIRS, TRASH_ROOT } from './places.ts';
import { createSearch, type SearchSnapshot } from './search.ts';

const NAV_STACK_MAX = 100;

interface HistorySnapshot extends SearchSnapshot {
  cwd: string;
}

/** A folder as it was last read. */
interface Folder {
  path: string;
  rows: readonly Row[];
  /** It was reached through a link that leaves its root, so nothing in it can be changed. */
  linked: boolean;
}

/** Browsing reaches the whole computer, while changes stay within the workspace and the data area. */
export const isComputerCwd = (path: string) => path === COMPUTER_ROOT || isAbsBrowserPath(path);
export const isTrashPath = (path: string) => isWithin(path, TRASH_ROOT);

export function cwdLabel(path: string, t: Text): string {
  if (path === '.') return t('root');
  if (path === COMPUTER_ROOT) return t('computer');
  return isAbsBrowserPath(path) ? basenameBrowserPath(path) : path;
}

export type Browser = ReturnType<typeof createBrowser>;

export function createBrowser(shell: Shell, files: FilesApi, t: Text) {
  const { os, notifyFailure } = shell;
  const folder = shallowRef<Folder>({ path: '.', rows: [], linked: false });
  const cwd = computed(() => folder.value.path);
  const places = createPlaces(shell);
  const search = createSearch(shell, () => folder.value.path);
  const nav = shallowRef<{ stack: readonly HistorySnapshot[]; index: number }>({ stack: [], index: -1 });
  const loading = ref(false);
  const loaded = ref(false);
  /** Counts the navigations and refreshes; an answer counts only when none has begun since. */
  let latest = 0;
  let navigating = false;
  /** Something changed while a navigation was on its way, which may have read the folder before that. */
  let outdated = false;

  const captureNavSnapshot = (): HistorySnapshot => ({ cwd: cwd.value, ...search.capture() });

  /** The trash and the frequent folders come into being when they are first asked for. */
  async function read(path: string): Promise<FileListing> {
    try {
      return await files.list(path);
    } catch (error) {
      if (!isRefusal(error, 404) || ![TRASH_ROOT, ...QUICK_OSTREL_DIRS].includes(path)) throw error;
      await files.makeFolder(path).catch(() => {
        throw error;
      });
      return files.list(path);
    }
  }

  function show({ path, entries, viaSymlink }: FileListing): void {
    const rows = entries.map((entry) => ({ ...entry, path: joinBrowserPath(path, entry.name), label: entry.name }));
    folder.value = { path, rows, linked: viaSymlink === true };
    loaded.value = true;
  }

  /** Reads a folder for a navigation, of which the last one wins. False when it failed or another has begun since. */
  async function go(path: string, arrive: () => void): Promise<boolean> {
    const current = ++latest;
    navigating = true;
    loading.value = true;
    try {
      const listing = await read(path);
      if (current !== latest) return false;
      const from = cwd.value;
      const before = captureNavSnapshot();
      show(listing);
      if (nav.value.index >= 0) replaceSnapshot(before);
      if (from !== cwd.value) search.clear();
      arrive();
      places.remember(cwd.value);
      return true;
    } catch (error) {
      if (current === latest) notifyFailure(error);
      return false;
    } finally {
      if (current === latest) endNavigation();
    }
  }

  function endNavigation(): void {
    navigating = false;
    loading.value = false;
    if (outdated) void refresh();
  }

  function replaceSnapshot(snapshot: HistorySnapshot): void {
    const { stack, index } = nav.value;
    nav.value = { stack: stack.with(index, snapshot), index };
  }

  function load(path: string): Promise<boolean> {
    const before = cwd.value;
    return go(normPath(path), () => {
      const { stack, index } = nav.value;
      if (index >= 0 && before === cwd.value) return;
      const kept = [...stack.slice(0, index + 1), captureNavSnapshot()].slice(-NAV_STACK_MAX);
      nav.value = { stack: kept, index: kept.length - 1 };
    });
  }

  async function step(by: 1 | -1): Promise<void> {
    const { stack, index } = nav.value;
    const snapshot = stack[index + by];
    if (!snapshot) return;
    await go(snapshot.cwd, () => {
      nav.value = { stack: nav.value.stack, index: index + by };
      search.restore(snapshot);
    });
  }

  /** Reads the folder again. One that has gone gives way to the nearest that is left above it. */
  async function refresh({ byUser = false } = {}): Promise<void> {
    outdated = navigating;
    if (navigating) return;
    const current = ++latest;
    const isLatest = () => current === latest;
    loading.value = true;
    try {
      const listing = await read(cwd.value);
      if (isLatest()) show(listing);
    } catch (error) {
      if (!isLatest()) return;
      if (isRefusal(error, 404)) await leaveGoneFolder();
      else if (byUser) notifyFailure(error);
    } finally {
      if (isLatest()) loading.value = false;
    }
  }

  async function leaveGoneFolder(): Promise<void> {
    for (let path = parentBrowserPath(cwd.value); path !== null; path = parentBrowserPath(path)) {
      if (path === '.' || path === DATA_ROOT || (await files.exists(path).catch(() => false))) return void load(path);
    }
  }

  watch([cwd, () => os.lang], () => os.setSub(cwdLabel(cwd.value, t)), { immediate: true });
  onScopeDispose(os.bus.on('ev:turn_end', () => void refresh()));
  onScopeDispose(os.bus.on('files:changed', () => void refresh()));
  // Changes may have gone unseen while the connection was lost.
  onScopeDispose(os.bus.on('ws:open', () => void refresh()));

  return {
    folder,
    cwd,
    loading,
    loaded,
    places,
    search,
    isReadOnly: computed(() => isComputerCwd(cwd.value) || folder.value.linked),
    isTrashCwd: computed(() => isTrashPath(cwd.value)),
    atRoot: computed(() => parentBrowserPath(cwd.value) === null),
    canGoBack: computed(() => nav.value.index > 0),
    canGoForward: computed(() => nav.value.index < nav.value.stack.length - 1),
    load,
    refresh,
    navBack: () => step(-1),
    navForward: () => step(1),
    async up(): Promise<void> {
      const parent = parentBrowserPath(cwd.value);
      if (parent !== null) await load(parent);
    },
  };
}
