import { computed } from 'vue';
import type { SessionQuery } from '../../../../src/common/protocol/payloads/session.ts';
import type { Shell } from '../../../../web/app-kit/shell.ts';
import { createTimer } from '../../../../web/widgets/lifetime.ts';
import { takePage } from '../list/edits.ts';
import type { QuerySessions } from '../list/query.ts';
import { folderState, REQUERY_MS, SIDE_MEMBER_PAGE, SIDE_PAGE, sideFlat, type SideState } from '../state.ts';
import { describeFolders, type SideFolder } from './descriptors.ts';
import type { FolderStore } from './folder-store.ts';

const MIVO_APP_PAGE = 100;

interface Parts {
  query: QuerySessions;
  store: FolderStore;
  currentSid(): string;
  saveSidePrefs(): void;
}

export type FolderLists = ReturnType<typeof createFolderLists>;

/** Opens folders and loads their sessions. A closed folder costs no query. */
export function createFolderLists(shell: Shell, side: SideState, parts: Parts) {
  const timer = createTimer(REQUERY_MS);
  const folderSeq = new Map<string, number>();
  const sideFolders = computed(() => describeFolders(side, shell));
  const withSessions = () => sideFolders.value.flatMap((folder) => (folder.kind === 'mivos' ? folder.apps : folder));
  const folderById = (id: string) => withSessions().find((folder) => folder.id === id);

  const customFolderSids = (id: string) => Object.keys(side.membership).filter((sid) => side.membership[sid] === id);

  function membersOf(folder: SideFolder): SessionQuery | undefined {
    const filed = Object.keys(side.membership);
    switch (folder.kind) {
      case 'plugin':
        return { roots: true, channels: [folder.channel], excludeIds: filed, limit: SIDE_PAGE };
      case 'mivoApp':
        return { roots: true, appIds: [folder.appId], excludeIds: filed, limit: MIVO_APP_PAGE };
      case 'custom':
        // With `roots` the server would leave out a filed sub-agent, which would then pass for deleted.
        return { roots: false, ids: customFolderSids(folder.id), limit: SIDE_PAGE };
      case 'mivos':
        return undefined;
    }
  }

  /** The first page again, or else the next one. */
  async function loadFolderSessions(folder: SideFolder | undefined, reset: boolean): Promise<void> {
    const members = folder && membersOf(folder);
    if (!members) return;
    const seq = (folderSeq.get(folder.id) ?? 0) + 1;
    folderSeq.set(folder.id, seq);
    const list = folderState(side, folder.id);
    list.loading = true;
    const q = side.q.trim();
    const page = await parts.query({ ...members, q, offset: reset ? 0 : list.items.length });
    if (seq !== folderSeq.get(folder.id)) return;
    // A session was filed or taken out meanwhile, and this answer would undo that on screen.
    if (members.ids && members.ids.join() !== customFolderSids(folder.id).join())
      return loadFolderSessions(folder, true);

    list.loading = false;
    if (!page) {
      if (reset) list.items = [];
      return;
    }
    if (folder.kind === 'plugin') side.channelCounts = page.channelCounts;
    takePage(list, page, reset);
    list.loadedOnce = true;
    // The total, too: a session that moved up between two pages is missing from the rows, and yet exists.
    const complete = !q && !page.hasMore && list.items.length >= page.total;
    if (members.ids && complete) pruneMembership(members.ids, list.items);
  }

  /** Unfiles the sessions that the server was asked for and does not have, save those that it may not list yet. */
  function pruneMembership(asked: readonly string[], found: readonly { id: string }[]): void {
    const aliveIds = new Set([...found.map(({ id }) => id), ...side.stubs.keys(), parts.currentSid()]);
    parts.store.unfile(asked.filter((sid) => !aliveIds.has(sid)));
  }

  /** Corrects the counts of closed folders too. With more than a page of members, each does so when it is loaded. */
  async function reconcileMembership(): Promise<void> {
    const ids = Object.keys(side.membership);
    const page = ids.length > 0 && (await parts.query({ ids, offset: 0, limit: SIDE_MEMBER_PAGE }));
    if (page && !page.hasMore) pruneMembership(ids, page.items);
  }

  function reloadOpenFolders(): void {
    if (sideFlat(side)) return;
    for (const folder of withSessions()) if (side.folderOpen.has(folder.id)) void loadFolderSessions(folder, true);
  }

  function openFolder(id: string): void {
    if (side.folderOpen.has(id)) return;
    side.folderOpen.add(id);
    parts.saveSidePrefs();
    void loadFolderSessions(folderById(id), true);
  }

  function toggleFolder(id: string): void {
    if (side.folderOpen.delete(id)) parts.saveSidePrefs();
    else openFolder(id);
  }

  return {
    sideFolders,
    folderById,
    loadFolderSessions,
    loadFolderMore: (folder: SideFolder) => loadFolderSessions(folder, false),
    reconcileMembership,
    scheduleOpenFolders: () => timer.restart(reloadOpenFolders),
    openFolder,
    toggleFolder,
  };
}
