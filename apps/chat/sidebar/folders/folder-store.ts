import { onScopeDispose } from 'vue';
import type { Shell } from '../../../../web/app-kit/shell.ts';
import { type ChatFolderStore, normalizeChatFolders, orderedChatFolders } from '../../../../web/core/chat-folders.ts';
import type { SideState } from '../state.ts';

const FOLDERS_KEY = 'chatFolders';

/** Edits the record in place. It runs once on the window's copy and again on the stored one. */
type FolderChange = (folders: ChatFolderStore) => void;

export type FolderStore = ReturnType<typeof createFolderStore>;

/**
 * The user's folders, which every chat window and every window's chat pane may change. So a window never writes its
 * own copy back: it repeats its changes on what is stored at that moment, and then tells the others.
 */
export function createFolderStore({ os, win }: Shell, side: SideState, onChangedElsewhere: () => void) {
  const unsaved: FolderChange[] = [];
  let queue = Promise.resolve();

  const ownCopy = () => normalizeChatFolders({ custom: side.customFolders, membership: side.membership });

  function changed(folders: ChatFolderStore, changes: readonly FolderChange[]): ChatFolderStore {
    for (const change of changes) change(folders);
    return normalizeChatFolders({ ...folders, custom: orderedChatFolders(folders.custom) });
  }

  function show({ custom, membership }: ChatFolderStore): void {
    side.customFolders = custom;
    side.membership = membership;
  }

  async function exchange(): Promise<void> {
    const stored = await os.storage.get(FOLDERS_KEY);
    const saving = [...unsaved];
    const merged = stored ? changed(normalizeChatFolders(stored), saving) : ownCopy();
    if (saving.length > 0) {
      await os.storage.set(FOLDERS_KEY, merged);
      unsaved.splice(0, saving.length);
      os.bus.emit('chat:foldersSaved', { winId: win.id });
    }
    show(changed(merged, unsaved));
  }

  /** Saves what is unsaved and takes over what others have saved. */
  function syncChatFolders(): Promise<void> {
    // After a failure the changes stay on screen, and go out with the next one.
    return (queue = queue.then(exchange).catch(() => {}));
  }

  function changeChatFolders(change: FolderChange): void {
    show(changed(ownCopy(), [change]));
    unsaved.push(change);
    void syncChatFolders();
  }

  /** Takes those of the sessions that are filed out of their folders. */
  function unfile(sids: readonly string[]): void {
    if (!sids.some((sid) => side.membership[sid])) return;
    changeChatFolders(({ membership }) => sids.forEach((sid) => delete membership[sid]));
  }

  onScopeDispose(
    os.bus.on('chat:foldersSaved', ({ winId }) => {
      if (winId !== win.id) void syncChatFolders().then(onChangedElsewhere);
    }),
  );
  return { syncChatFolders, changeChatFolders, unfile };
}
