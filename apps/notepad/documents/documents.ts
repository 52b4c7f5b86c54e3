// Opening, saving and closing.

import { computed, onScopeDispose, ref } from 'vue';
import { pathAfterMove } from '../../../src/common/browser-path.ts';
import { errorMessage } from '../../../src/common/errors.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { createTextFile } from '../../../web/app-kit/text-file.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import type { Text } from '../texts/texts.ts';
import type { Drafts } from './drafts.ts';
import { basename, isPreviewable, TEXT_ACCEPT, tabPathKey } from './paths.ts';
import type { Preferences } from './preferences.ts';
import { makeTab, type Tab, type Tabs } from './tabs.ts';

const SAVED_FLASH_MS = 2000;

/**
 * Registers its listeners with onScopeDispose, so it has to be called while a Vue scope is active,
 * and they end with that scope.
 */
export function createDocuments(shell: Shell, t: Text, editor: Tabs, drafts: Drafts, { rememberRecent }: Preferences) {
  const { os } = shell;
  const { list, active, activeId, add, textOf, versionOf } = editor;
  // A count and not a flag, because saves of different tabs can overlap, and the first to finish
  // must not end the saving state.
  const savingCount = ref(0);
  const savedFlash = ref(false);
  const flash = createTimer(SAVED_FLASH_MS);
  const saving = computed(() => savingCount.value > 0);
  let opening: Promise<void> = Promise.resolve();

  const tabById = (id: string) => list.value.find((tab) => tab.id === id);
  const tell = (type: 'info' | 'warning', title: string, body: string) =>
    os.notify(title, body, { type, category: 'app', channel: 'toast' });

  function activate(tab: Tab): void {
    // The id has to change first, as show() brings in whichever tab is active by then.
    activeId.value = tab.id;
    editor.show();
    editor.focus();
  }

  function newDoc(): void {
    const tab = makeTab();
    add(tab);
    activate(tab);
  }

  /** Files open one after the other, so that none opens twice. */
  function inTurn(work: () => Promise<void>): Promise<void> {
    // The new work becomes the end of the queue at once. A second call for the same path therefore
    // waits, and then finds the tab that the first one made.
    opening = opening.then(work);
    return opening;
  }

  async function open(path: string): Promise<void> {
    const open = editor.byPath(path);
    // A file that has a tab is only shown. It isn't read again, so edits in that tab stay.
    if (open) return activate(open);

    const file = createTextFile(os, path);
    const { path: titled, dirty } = active.value;
    // Only a tab with no path, no unsaved edit and nothing but blanks may be taken over. In any
    // other case newDoc makes one, and the target is that new active tab.
    const reuse = !titled && !dirty && !textOf(active.value).trim() ? active.value : null;
    if (!reuse) newDoc();
    const target = active.value;
    try {
      const text = await file.read();
      // The user may have begun to write here meanwhile.
      const tab = textOf(target).trim() || !list.value.includes(target) ? makeTab() : target;
      if (tab !== target) add(tab);
      // Only a writable file gives the tab its path and file. The text of any other becomes an
      // untitled document, so that saving asks for a place.
      if (file.writable()) {
        Object.assign(tab, { path, file, draftAt: 0 });
        rememberRecent(path);
      } else {
        tell('info', t('untitled'), t('foreignCopy', { name: basename(path) }));
      }
      // Comes after the path is set, because begin chooses the editor's mode by it.
      editor.begin(tab, text);
      if (tab !== target) activate(tab);
    } catch (error) {
      os.notify(t('loadFailed'), `${basename(path)}: ${errorMessage(error)}`, { type: 'error' });
      return;
    }
    // The set of drafts may have changed: a tab that got a file leaves the record, and a foreign
    // copy enters it.
    await drafts.flushDraft({ force: true });
    editor.focus();
  }

  const openPath = async (path: string) => {
    // A name may end in a blank, and without it be another file's.
    if (path.trim()) await inTurn(() => open(path));
  };

  /** Asks before a tab goes whose text would be lost with it. */
  async function confirmDiscardTab(tab: Tab): Promise<boolean> {
    // A draft counts as lost even when it is stored, because closing its tab also takes it out of
    // the stored record.
    const loses = tab.path ? tab.dirty : textOf(tab).trim() !== '';
    return !loses || os.confirm(t('dirtyDiscard'), t('appTitle'));
  }

  async function confirmDiscard(going: readonly Tab[]): Promise<boolean> {
    // One refusal ends the questions and keeps all the tabs, since nothing is closed before every
    // answer is in.
    for (const tab of going) if (!(await confirmDiscardTab(tab))) return false;
    return true;
  }

  /** Takes tabs away. The nearest one that stays becomes active in place of one that goes. */
  async function close(going: readonly Tab[], next = active.value): Promise<void> {
    const gone = new Set(going.map(({ id }) => id));
    // The position is taken before the list shrinks, as it then points to the right-hand
    // neighbour. Of A, B, C with B closed, position 1 is now C. With C closed, position 2 is empty
    // and the last tab, B, is taken.
    const at = list.value.findIndex(({ id }) => id === next.id);
    list.value = list.value.filter(({ id }) => !gone.has(id));
    // The list must not become empty, as the active tab is looked up in it. The blank tab takes
    // over the id of next, so activeId still finds a tab.
    if (list.value.length === 0) add(Object.assign(makeTab(), { id: next.id }));
    const stays = gone.has(next.id) ? (list.value[at] ?? list.value.at(-1)!) : next;
    activate(tabById(stays.id) ?? list.value[0]!);
    // Writes the record without the drafts that were closed, or they would come back with the next
    // window.
    await drafts.flushDraft({ force: true });
  }

  async function closeTab(id: string, { force = false } = {}): Promise<void> {
    const tab = tabById(id);
    // The tab is looked up a second time because it may have been closed while the question was
    // open.
    if (tab && (force || (await confirmDiscardTab(tab))) && tabById(id)) await close([tab]);
  }

  async function closeAllBut(id: string, isGoing: (at: number, kept: number) => boolean): Promise<void> {
    // An id that isn't in the list gives -1, and then no tab goes.
    const kept = list.value.findIndex((tab) => tab.id === id);
    const going = list.value.filter((_, at) => kept >= 0 && isGoing(at, kept));
    if (going.length === 0 || !(await confirmDiscard(going))) return;
    // The kept tab becomes active only if the active one goes. Should it have vanished during the
    // questions, tabById gives undefined and close falls back to the active tab.
    await close(going, going.includes(active.value) ? tabById(id) : active.value);
  }

  /** Writes a tab to a file. False when that was refused; a failure has been told of before it rejects. */
  async function writeTo(path: string, tab = active.value): Promise<boolean> {
    if (!path.trim()) return false;
    const other = editor.byPath(path);
    // Two tabs on one file would overwrite each other's text. The tab's own path is no conflict.
    if (other && other !== tab) {
      tell('warning', t('saveFailed'), t('pathInUse'));
      return false;
    }
    // The same file keeps its file object, also when the path is spelled differently, as "./a.txt"
    // for "a.txt". Another path gets a new object, which is handed the old one.
    const sameFile = tab.file && tabPathKey(tab.path) === tabPathKey(path);
    const file = sameFile ? tab.file! : createTextFile(os, path, tab.file ?? undefined);
    // Taken before the save, since the user can go on typing during it. If the document is another
    // one afterwards, the tab stays dirty although the write succeeded.
    const version = versionOf(tab);
    savingCount.value++;
    try {
      const outcome = await file.save(textOf(tab));
      // Here the file's text replaces the tab's. Nothing was written, so the result is still
      // false.
      if (outcome === 'load') takeFileText(tab, await file.read());
      if (outcome !== 'saved') return false;
      // Path and file change only after a successful write. A refused or failed "save as" leaves
      // the tab with the file it had.
      Object.assign(tab, { path, file, draftAt: 0, dirty: versionOf(tab) !== version });
    } catch (error) {
      os.notify(t('saveFailed'), errorMessage(error), { type: 'error' });
      // Callers must catch this. quietly() and doPreview do so without a second message.
      throw error;
    } finally {
      savingCount.value--;
    }
    editor.renewMode(tab);
    rememberRecent(path);
    savedFlash.value = true;
    flash.restart(() => (savedFlash.value = false));
    // A draft that has just got a path is no longer one, and leaves the stored record here.
    await drafts.flushDraft({ force: true });
    return true;
  }

  // The text goes in as an edit, so undo can bring back the former one. The mark is cleared
  // because tab and file now agree.
  function takeFileText(tab: Tab, text: string): void {
    editor.replaceText(tab, text);
    tab.dirty = false;
  }

  /** A tab that nobody has edited goes with its file. */
  async function followFiles(): Promise<void> {
    for (const tab of list.value) {
      try {
        // Tabs with unsaved edits are left alone. The callback lets the file object look at the
        // mark as it is then, and not as it was before the wait. A draft has no file and gives
        // undefined.
        const text = tab.dirty ? undefined : await tab.file?.newer(() => !tab.dirty);
        if (text !== undefined) takeFileText(tab, text);
      } catch {
        // The next save compares again.
      }
    }
  }
  onScopeDispose(os.bus.on('ev:turn_end', () => void followFiles()));

  /** A file that the user renames or moves keeps its tab, or the next save would bring the old name back. */
  onScopeDispose(
    os.bus.on('files:moved', (move) => {
      for (const tab of list.value) {
        const path = pathAfterMove(tab.path, move);
        // Drafts have no file to follow, and an unchanged path means that the move was about
        // something else.
        if (!tab.file || path === tab.path) continue;
        // The file object and the tab have to change together, because writeTo compares the tab's
        // path to decide whether it can keep the object. Unsaved edits stay marked.
        tab.file.moveTo(path);
        tab.path = path;
        editor.renewMode(tab);
      }
    }),
  );

  async function doSaveAs(): Promise<void> {
    // Held from here on, as another tab may be active when the dialog ends.
    const tab = active.value;
    // An empty string means that the path may be used. The tab's own path is allowed. writeTo
    // checks again after the dialog.
    const inUse = (path: string) => {
      const other = editor.byPath(path);
      return other && other !== tab ? t('pathInUse') : '';
    };
    const picked = await os.pickSave({
      path: tab.path || '.',
      suggestedName: tab.path ? basename(tab.path) : 'untitled.txt',
      accept: TEXT_ACCEPT,
      validate: inUse,
      validationTitle: t('saveFailed'),
    });
    if (picked?.path) await writeTo(picked.path, tab);
  }

  const canPreview = () => isPreviewable(active.value.path) && !saving.value;
  /** A failure has been told of by then. */
  const quietly = (work: () => Promise<unknown>) => () => void work().catch(() => {});

  return {
    saving,
    savedFlash,
    newDoc,
    inTurn,
    openPath,
    writeTo,
    doSaveAs,
    closeTab,
    canPreview,
    closeOtherTabs: (id: string) => closeAllBut(id, (at, kept) => at !== kept),
    // With the second of four tabs kept, kept is 1 and the tabs at 2 and 3 go.
    closeTabsToRight: (id: string) => closeAllBut(id, (at, kept) => at > kept),
    saveAs: quietly(doSaveAs),
    doSave: quietly(() => (active.value.path ? writeTo(active.value.path) : doSaveAs())),

    selectTab(id: string): void {
      const tab = tabById(id);
      if (tab) activate(tab);
    },

    async doOpen(): Promise<void> {
      const picked = await os.pickOpen({ path: '.', accept: TEXT_ACCEPT });
      if (picked && 'path' in picked && picked.path) await openPath(picked.path);
    },

    async doPreview(): Promise<void> {
      const tab = active.value;
      // Path and tab are held before the save, so the preview shows this document even if the user
      // changes tabs meanwhile.
      const { path, dirty } = tab;
      if (!isPreviewable(path)) return void tell('info', t('preview'), t('previewNeedSave'));
      // The preview reads the file.
      if (dirty && !(await writeTo(path, tab).catch(() => false))) return;
      os.open('preview', { path, name: basename(path), dedupe: path });
    },

    async copyTabPath({ path }: Tab): Promise<void> {
      if (path) await shell.copy(path, t('pathCopied'));
    },

    showTabInFiles({ path }: Tab): void {
      if (path) os.open('files', { reveal: path });
    },

    /** Asks about everything that would go with the window. */
    async mayClose(): Promise<boolean> {
      // Flushing first clears the mark of every draft that could be stored. What is still dirty
      // after it is an edited file, or a draft whose storing failed or that was typed in
      // meanwhile.
      await drafts.flushDraft();
      // A blank draft is no loss, but a file's tab counts even if its text was emptied.
      const lost = list.value.some((tab) => tab.dirty && (tab.path || textOf(tab).trim()));
      return !lost || os.confirm(t('dirtyDiscard'), t('appTitle'));
    },
  };
}
