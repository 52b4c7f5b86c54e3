import type { Shell } from '../../../../web/app-kit/shell.ts';
import { type ChatFolder, genFolderId } from '../../../../web/core/chat-folders.ts';
import { bumpCounts, insertItems, spliceSideLists } from '../list/edits.ts';
import { folderState, itemFolderId, sideFlat, type SideItem, type SideState } from '../state.ts';
import type { FolderLists } from './folder-lists.ts';
import type { FolderStore } from './folder-store.ts';

export type DropPlace = 'before' | 'after';

interface Parts {
  store: FolderStore;
  lists: FolderLists;
  saveSidePrefs(): void;
  requery(): void;
}

export type Filing = ReturnType<typeof createFiling>;

export const customFolder = (side: SideState, id: string) => side.customFolders.find((folder) => folder.id === id);

/** The dragged folder takes on the target's pin, so that it lands where the insertion line stood. */
function reorderChatFolders(
  list: readonly ChatFolder[],
  dragId: string,
  targetId: string,
  place: DropPlace = 'before',
): ChatFolder[] {
  const dragged = list.find(({ id }) => id === dragId);
  const others = list.filter((folder) => folder !== dragged);
  const at = others.findIndex(({ id }) => id === targetId);
  const target = others[at];
  if (!dragged || !target) return [...list];
  return others.toSpliced(place === 'before' ? at : at + 1, 0, { ...dragged, pinned: target.pinned });
}

/** What the user does with their own folders. */
export function createFiling({ os, t }: Shell, side: SideState, parts: Parts) {
  const { lists } = parts;
  const { changeChatFolders } = parts.store;
  const askName = async (proposal: string) => (await os.prompt(t('folderNamePrompt'), proposal))?.trim();

  /** An empty `folderId` takes the session out of its folder. */
  function moveSessionToFolder(item: SideItem, folderId: string): void {
    const from = side.membership[item.id] ?? '';
    if (from === folderId || (folderId && !customFolder(side, folderId))) return;
    if (folderId) changeChatFolders(({ membership }) => (membership[item.id] = folderId));
    else parts.store.unfile([item.id]);
    // Results do not depend on folders, and leaving them loads everything afresh.
    if (sideFlat(side)) return;

    spliceSideLists(side, item.id);
    if (!from || !folderId) bumpCounts(side, item, folderId ? -1 : 1);
    const place = itemFolderId(side, item);
    insertItems(place ? folderState(side, place) : side, [item]);
    if (!place) return;
    if (!side.folderOpen.has(place)) lists.openFolder(place);
    // Only the server's query can say what a plugin's or an app's folder holds.
    else if (!folderId) void lists.loadFolderSessions(lists.folderById(place), true);
  }

  async function createSideFolder(firstMember?: SideItem): Promise<void> {
    const name = await askName(t('folderDefault'));
    if (!name) return;
    const id = genFolderId();
    changeChatFolders(({ custom }) => custom.push({ id, name, pinned: false }));
    side.folderOpen.add(id);
    parts.saveSidePrefs();
    if (firstMember) moveSessionToFolder(firstMember, id);
  }

  async function renameSideFolder({ id, name: current }: ChatFolder): Promise<void> {
    const name = await askName(current);
    if (name) changeList((list) => list.map((folder) => (folder.id === id ? { ...folder, name } : folder)));
  }

  async function deleteSideFolder({ id, name }: ChatFolder): Promise<void> {
    if (!(await os.confirm(t('sidebarDeleteFolderConfirm', { name })))) return;
    changeList((list) => list.filter((folder) => folder.id !== id));
    side.folderData.delete(id);
    side.folderOpen.delete(id);
    parts.saveSidePrefs();
    parts.requery();
  }

  /** Either way the folder becomes the first of its new group. */
  function togglePinFolder({ id, pinned }: ChatFolder): void {
    changeList((list) => [
      ...list.filter((folder) => folder.id === id).map((folder) => ({ ...folder, pinned: !pinned })),
      ...list.filter((folder) => folder.id !== id),
    ]);
  }

  function moveFolder(dragId: string, targetId: string, place: DropPlace): void {
    changeList((list) => reorderChatFolders(list, dragId, targetId, place));
  }

  /** The store then puts the pinned folders first, and frees the members of a folder that is gone. */
  function changeList(change: (list: ChatFolder[]) => ChatFolder[]): void {
    changeChatFolders((folders) => (folders.custom = change(folders.custom)));
  }

  return { moveSessionToFolder, createSideFolder, renameSideFolder, deleteSideFolder, togglePinFolder, moveFolder };
}
