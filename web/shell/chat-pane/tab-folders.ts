// Filing a tab's session in one of the chat app's folders.

import { chatFoldersApi } from '../../core/apps/loader.ts';
import { bus } from '../../core/bus.ts';
import type { ChatFolder, ChatFolderStore } from '../../core/chat-folders.ts';
import { t } from '../../core/i18n/translate.ts';
import type { MenuItem } from '../../core/records/menu.ts';
import { osPrompt } from '../../services/dialogs/dialogs.ts';
import { notifyError } from '../../services/notices/notify-error.ts';
import { readAppData, storageFor } from '../../services/storage.ts';

const FOLDERS_KEY = 'chatFolders';

/** Null when the chat app, whose rules these are, is not installed. */
async function readChatFolders() {
  const rules = await chatFoldersApi();
  return rules && { rules, ...rules.normalizeChatFolders(await readAppData('chat', FOLDERS_KEY)) };
}

/** Moves the session into a folder, which may be a new one, or out of its own. */
export async function movePickToFolder(sid: string, folderId: string, newFolder?: ChatFolder): Promise<void> {
  // Read afresh: what the menu showed may be stale, or empty because it could not be read.
  const stored = await readChatFolders();
  if (!stored) return;
  const { [sid]: _, ...others } = stored.membership;
  const next: ChatFolderStore = {
    custom: newFolder ? [...stored.custom, newFolder] : stored.custom,
    membership: folderId ? { ...others, [sid]: folderId } : others,
  };
  await storageFor('chat').set(FOLDERS_KEY, next);
  bus.emit('chat:foldersSaved', { winId: '' });
}

async function createPickFolder(sid: string): Promise<void> {
  const name = (await osPrompt(t('folderNamePrompt'), t('folderDefault')))?.trim();
  const id = name && (await chatFoldersApi())?.genFolderId();
  if (id) await movePickToFolder(sid, id, { id, name, pinned: false });
}

export async function folderMenu(sid: string): Promise<MenuItem[]> {
  // Without the list, the menu still offers a new folder.
  const stored = await readChatFolders().catch(() => null);
  const current = stored?.membership[sid];
  const moveTo = (folderId: string) => () => movePickToFolder(sid, folderId).catch(notifyError);
  return [
    !!current && { icon: 'folderMinus', label: t('sidebarRemoveFromFolder'), fn: moveTo('') },
    ...(stored?.rules.orderedChatFolders(stored.custom) ?? []).map(({ id, name }) => ({
      icon: 'folder',
      label: name,
      disabled: id === current,
      fn: moveTo(id),
    })),
    { icon: 'folderPlus', label: t('sidebarNewFolder'), fn: () => createPickFolder(sid).catch(notifyError) },
  ];
}
