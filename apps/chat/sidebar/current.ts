/*
 * Relates the window's session to its row and folder in the sidebar, and switches from it to
 * others. The session and the sidebar state are shared and read afresh on each call. A new chat
 * started from a custom folder has no row to file yet, so the folder is noted in
 * `side.pendingFolder` and applied once the conversation begins.
 */
import { computed, watch } from 'vue';
import { isMivoSystemFolderId, MIVOS_FOLDER_ID } from '../../../web/core/chat-folders.ts';
import type { SidebarHost } from '../window/sidebar-port.ts';
import { customFolder, type Filing } from './folders/filing.ts';
import type { FolderLists } from './folders/folder-lists.ts';
import { sideParentSid } from './list/edits.ts';
import { sideReadonly } from './list/labels.ts';
import type { RootList } from './list/root-list.ts';
import { blankItem, findSideItem, itemFolderId, sideFlat, type SideItem, type SideState } from './state.ts';

interface Parts {
  root: RootList;
  lists: FolderLists;
  filing: Filing;
}

/** Where the window's own session stands in the sidebar, and going from it to another. */
export function trackCurrent(host: SidebarHost, side: SideState, { root, lists, filing }: Parts) {
  const { session } = host;

  // A session without a row gets a blank item built from its own fields, so callers need no check
  // for null.
  function currentItem(): SideItem {
    const { sid, sessionChannel, sessionAppId: appId, sessionAppTitle: appTitle } = session;
    return findSideItem(side, sid) ?? blankItem(sid, { channel: sessionChannel || 'web', appId, appTitle });
  }

  // The note counts only for the session it was made for; after a switch to another it reads as
  // empty.
  const pendingFolderId = () => (side.pendingFolder?.sid === session.sid ? side.pendingFolder.folderId : '');

  const activeFolderId = computed(() => {
    if (sideFlat(side) || !session.sid) return '';
    return customFolder(side, pendingFolderId())?.id ?? itemFolderId(side, currentItem());
  });

  /** A blank session has no row; the new-chat button stands for it. */
  const sideNewOn = computed(() => !session.readonly && !host.hasConversation());
  const newChatFolderName = computed(() => customFolder(side, activeFolderId.value)?.name ?? '');

  function revealActive(): void {
    if (!side.open || !session.sid) return;
    const item = currentItem();
    const parentSid = sideParentSid(item);
    // The call toggles, so it must be skipped for a parent that is already open, or it would close
    // it.
    if (parentSid && !side.subs.get(parentSid)?.open) root.toggleSubs(parentSid);

    const folderId = sideFlat(side) ? '' : itemFolderId(side, item);
    if (isMivoSystemFolderId(folderId)) side.folderOpen.add(MIVOS_FOLDER_ID);
    if (folderId) lists.openFolder(folderId);
  }

  /** The overlay makes way for the chat, which says nothing about what the user prefers in a wide window. */
  function leaveOverlay(): void {
    if (host.narrow()) side.open = false;
  }

  function openSideItem(item: SideItem): Promise<void> {
    leaveOverlay();
    return host.switchSession(item.id, { readonly: sideReadonly(item) });
  }

  async function newSideChat(): Promise<void> {
    leaveOverlay();
    if (sideNewOn.value) return host.focusInputEnd();
    // Read before the switch, because the active folder follows from `session.sid`, which the
    // switch replaces.
    const folder = customFolder(side, activeFolderId.value);
    await host.switchSession('');
    if (!folder || !session.sid) return;
    side.pendingFolder = { sid: session.sid, folderId: folder.id };
    lists.openFolder(folder.id);
  }

  function commitPendingFolder(): void {
    const folderId = pendingFolderId();
    if (!folderId) return;
    // Cleared before the move, so that a second call finds nothing pending and does not file the
    // session again.
    side.pendingFolder = null;
    filing.moveSessionToFolder(currentItem(), folderId);
  }

  watch(
    () => host.hasConversation(),
    (begun) => begun && commitPendingFolder(),
  );

  return {
    activeFolderId,
    sideNewOn,
    newChatFolderName,
    revealActive,
    openSideItem,
    newSideChat,
    isCurrent: ({ id }: SideItem) => id === session.sid,
    /** Sending marks the row at once, before the server has said anything. */
    sideRowBusy: ({ id, busy }: SideItem) => busy || (id === session.sid && session.busy),
    // An entry in `sideAwaiting` wins even when it is an empty string, since `??` passes over only
    // null and undefined.
    sideRowAwaiting: ({ id, awaiting }: SideItem) =>
      side.sideAwaiting.get(id) ?? (awaiting || (id === session.sid ? host.openCard() : '')),
  };
}
