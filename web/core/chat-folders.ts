// The rules for the user's chat folders. The chat app ships this module as its `shared/folders.js`.

import { isPlainObject } from '../../src/common/json.ts';

export interface ChatFolder {
  id: string;
  name: string;
  pinned: boolean;
}

/** What the chat app stores under the key "chatFolders". */
export interface ChatFolderStore {
  custom: ChatFolder[];
  /** Session id to the id of the one folder that holds it. */
  membership: Record<string, string>;
}

/** The derived folder that groups the sessions of market apps. */
export const MIVOS_FOLDER_ID = 'mivos';

export function isMivoSystemFolderId(id: unknown): boolean {
  return String(id) === MIVOS_FOLDER_ID || String(id).startsWith('mivo:');
}

/** A sound folder store from whatever was stored. */
export function normalizeChatFolders(raw: unknown): ChatFolderStore {
  const { custom, membership } = isPlainObject(raw) ? raw : {};

  const folders = new Map<string, ChatFolder>();
  for (const entry of Array.isArray(custom) ? custom.filter(isPlainObject) : []) {
    const id = String(entry.id ?? '').trim();
    const name = String(entry.name ?? '').trim();
    const reserved = id.startsWith('plugin:') || isMivoSystemFolderId(id);
    if (id && name && !reserved && !folders.has(id)) folders.set(id, { id, name, pinned: entry.pinned === true });
  }

  const members = Object.entries(isPlainObject(membership) ? membership : {})
    .map(([sid, folderId]) => [sid, String(folderId ?? '')] as const)
    .filter(([sid, folderId]) => sid && folders.has(folderId));
  return { custom: [...folders.values()], membership: Object.fromEntries(members) };
}

/** The pinned folders first; otherwise the order stays. */
export function orderedChatFolders<Folder extends { pinned?: unknown }>(
  list: readonly (Folder | null | undefined)[] | null | undefined,
): Folder[] {
  const folders = (list ?? []).filter((folder) => !!folder);
  return folders.toSorted((a, b) => Number(b.pinned === true) - Number(a.pinned === true));
}

export function genFolderId(): string {
  return `f_${Date.now().toString(36)}_${Math.random().toString(36).slice(2, 8)}`;
}
