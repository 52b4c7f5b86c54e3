// The whole sidebar as one flat list, so that the view draws it in a single pass.

import { type DayBucket, groupSessionsByDay } from '../../../../web/chat/history/day-groups.ts';
import type { SideFolder } from '../folders/descriptors.ts';
import { itemFolderId, sideFlat, type SideItem, sideSearching, type SideState } from '../state.ts';
import { newestFirst } from './edits.ts';

interface Place {
  depth: number;
  /** The folder that a session dropped on the row is meant for; empty for the root list. */
  folderId: string;
}

/**
 * An item's key is the bare session id, which can appear once per build; the other kinds add a
 * prefix or suffix, as in folder:b or b:more, to stay apart from it.
 */
export type SideRow = Place & { key: string } & (
    | { type: 'item'; item: SideItem; open: boolean }
    | { type: 'folder'; folder: SideFolder; open: boolean }
    | { type: 'more'; folder: SideFolder }
    | { type: 'hint'; text: 'sidebarLoading' | 'sidebarFolderEmpty' }
    | { type: 'day'; day: DayBucket }
  );

const ROOT: Place = { depth: 0, folderId: '' };

export function buildSideRows(side: SideState, folders: readonly SideFolder[]): SideRow[] {
  const rows: SideRow[] = [];
  /** A session may qualify for two places, such as a folder and under its parent. The first wins. */
  const emitted = new Set<string>();

  function addLoading(ownerId: string, place: Place): void {
    rows.push({ type: 'hint', key: `${ownerId}:loading`, text: 'sidebarLoading', ...place });
  }

  // Draws a session and, if it is unfolded, its sub-agents below it by recursion. The id is marked
  // before the descent, so sessions that name each other as children cannot loop.
  function addItem(item: SideItem, place: Place): void {
    if (emitted.has(item.id)) return;
    emitted.add(item.id);
    const children = side.subs.get(item.id);
    rows.push({ type: 'item', key: item.id, item, open: !!children?.open, ...place });
    if (!children?.open) return;
    // Only the depth changes. A sub-agent's row keeps the folderId, so a drop on it lands in the
    // same folder as a drop on its parent.
    const below = { ...place, depth: place.depth + 1 };
    if (children.loading && children.items.length === 0) addLoading(item.id, below);
    for (const child of children.items) addItem(child, below);
  }

  function addFolder(folder: SideFolder, depth: number): void {
    const { id } = folder;
    const open = side.folderOpen.has(id);
    rows.push({ type: 'folder', key: `folder:${id}`, folder, open, depth, folderId: id });
    if (!open) return;
    // This kind holds folders of apps instead of sessions, so its apps are drawn one level deeper,
    // each with its own open state.
    if (folder.kind === 'mivos') for (const app of folder.apps) addFolder(app, depth + 1);
    else addFolderSessions(folder, { depth: depth + 1, folderId: id });
  }

  function addFolderSessions(folder: SideFolder, place: Place): void {
    const list = side.folderData.get(folder.id);
    if (list?.loading && list.items.length === 0) return addLoading(folder.id, place);
    // Stubs join before the test for emptiness, so a folder whose one session is still a stub
    // shows that row and not the hint.
    const items = withStubs(side, list?.items ?? [], folder.id);
    if (items.length === 0)
      rows.push({ type: 'hint', key: `${folder.id}:empty`, text: 'sidebarFolderEmpty', ...place });
    for (const item of items) addItem(item, place);
    if (list?.hasMore) rows.push({ type: 'more', key: `${folder.id}:more`, folder, ...place });
  }

  // Matches keep the order of the server's answer, without day headings.
  if (sideSearching(side)) {
    for (const item of side.items) addItem(item, ROOT);
    return rows;
  }

  const flat = sideFlat(side);
  // Folders go first, so a session drawn in an open folder is skipped when the day groups come to
  // it.
  if (!flat) for (const folder of folders) addFolder(folder, 0);
  for (const { key: day, items } of groupSessionsByDay(flat ? side.items : withStubs(side, side.items, ''))) {
    rows.push({ type: 'day', key: `day:${day}`, day, ...ROOT });
    for (const item of items) addItem(item, ROOT);
  }
  return rows;
}

/**
 * Adds the stubs that belong in this place. A loaded row wins over a stub with the same id, and
 * without a stub to add the list comes back as it is, unsorted.
 */
function withStubs(side: SideState, items: SideItem[], folderId: string): SideItem[] {
  const held = new Set(items.map(({ id }) => id));
  const stubs = [...side.stubs.values()].filter((stub) => !held.has(stub.id) && itemFolderId(side, stub) === folderId);
  return stubs.length > 0 ? [...items, ...stubs].sort(newestFirst) : items;
}
