/*
 * Brings documents, lists and views on screen and keeps tabs, history and reading places in step
 * with them. Requests to show something end in `go`, which first lets a `prepare` step load and
 * then hands over a screen whose `enter` changes the tabs. `loadTab` makes such screens from tabs
 * in two steps, loading and opening, and `place` decides where the tab goes. Opening an entry also
 * settles with the other windows who shows it. Three variables are shared by these paths: the
 * origins of looks, a flag for moves through the history, and the latest showing still under way.
 */
import { normalizeEntry } from '../../../src/common/knowledge/entry.ts';
import type { SearchFilter } from '../../../src/common/knowledge/search.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { OpenDocuments } from '../documents/open-documents.ts';
import type { DocumentTab } from '../documents/document-tab.ts';
import { documentKey, type OpenedDocument } from '../documents/opened-document.ts';
import type { Preparation, Screen, Show } from '../documents/show.ts';
import { isBoard, isFolder } from '../entries/kinds.ts';
import { pendingId } from '../entries/pending-id.ts';
import type { OpenOptions, Passage, ViewOptions } from '../window/browse-port.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';
import type { DocumentPage, PinView, View } from '../window/views.ts';
import { boardAround } from './board-around.ts';
import { isTabUnsaved } from './keepers/unsaved.ts';
import type { OtherWindows } from './keepers/windows.ts';
import type { Passages } from './keepers/passages.ts';
import type { ReadingPlaces } from './keepers/reading-places.ts';
import type { NavSnapshot, NavStack } from './rules/nav-stack.ts';
import { entryTab, filterTab, folderTab, isListTab, isPinTab, isPinView, newBoardTab, pinTab } from './rules/tabs.ts';
import type { EntryList } from './stores/entry-list.ts';
import type { Metas } from './stores/metas.ts';
import type { Tabs } from './stores/tabs.ts';

export type Opening = ReturnType<typeof createOpening>;

interface Context {
  state: Pick<WindowState, 'kbId' | 'view' | 'parentId' | 'rootListed' | 'sel' | 'tab' | 'selKeys'>;
  api: Pick<KnowledgeApi, 'getEntry'>;
  documents: OpenDocuments;
  show: Show;
  run: Running['run'];
  tabs: Tabs;
  list: EntryList;
  metas: Metas;
  places: ReadingPlaces;
  passages: Passages;
  history: NavStack;
  windows: Pick<OtherWindows, 'yieldTo' | 'isElsewhere' | 'whileOpening'>;
  titleOf(id: string): string | undefined;
}

/**
 * Exists in memory alone. `loadTab` builds it anew for a tab with a `draftId`, from the id and
 * title the tab has kept.
 */
const newBoard = (id: string, title: string, parentId = '') =>
  normalizeEntry({ id, title, parentId, modality: 'canvas' });

/** Views that lie over the document for a look. Asked for again, they give it back. */
const LOOKS: readonly View[] = ['stats', 'planet'];

/** Shows documents, lists and views, each in its tab. */
export function createOpening(context: Context) {
  const { state, api, documents, show, run, tabs, list, metas, places, passages, history, windows } = context;
  const { kbId, view, parentId, sel, tab: page } = state;
  /** Where the looks were taken from. */
  let cameFrom: string[] = [];
  // Set while a snapshot is being restored, so that the showing this causes does not add a new
  // step to the history.
  let isMovingInHistory = false;
  // The latest showing that was started, finished or not. `arrived` waits for it.
  let journey: Promise<unknown> = Promise.resolve();

  /** Documents live as long as their tabs. Their unsaved work is stored. */
  function closeUntabbed(): void {
    // The selected document is spared even without a tab. That is a comparison by identity, so an
    // equal copy of the entry would not protect it. The closing is not awaited.
    for (const document of documents.all()) {
      if (!tabs.of(document.kb, document.id) && document.entry !== sel.value) void documents.close(document);
    }
  }

  // Read after a showing has finished, so it describes the place that was reached. An empty
  // `selId` means that a list is to be restored.
  const currentSnap = (): NavSnapshot => ({
    view: view.value,
    parent: parentId.value,
    selId: sel.value?.id ?? '',
    tab: page.value,
  });

  function pushNav(): void {
    if (!isMovingInHistory) history.push(currentSnap());
  }

  /**
   * Everything that is shown comes this way. `place` puts the tab in its place in the same moment. What only fills the
   * room of a closed tab is no step of the user's, and skips the history.
   */
  async function go(
    prepare: (preparation: Preparation) => Promise<Screen | null>,
    { atPassage = false, skipNav = false } = {},
  ): Promise<boolean> {
    // Must come before the showing starts, while the screen that is about to be left is still
    // there.
    places.note();
    const showing = run(() =>
      show(async (preparation) => {
        const screen = await prepare(preparation);
        // The order matters. `rootListed` is reset first, so that the root list can set it again
        // in its own `enter`. Untabbed documents are closed last, when the new tab is in place;
        // earlier, the document about to be shown would still count as having none.
        const enter = () => {
          state.rootListed.value = false;
          screen?.enter?.();
          closeUntabbed();
        };
        // Null passes through when there is nothing to show. Then neither the tabs nor
        // `rootListed` change.
        return screen && { ...screen, enter };
      }),
    );
    // Stored before the wait, so that `arrived` can already see it.
    journey = showing;
    if (!(await showing)) return false;
    // A step that skips the history goes to `fallBack` instead of being pushed.
    if (skipNav) history.fallBack(currentSnap());
    else pushNav();
    // Restoring the old reading place would move the reader away from the passage that was asked
    // for.
    if (!atPassage) places.restore();
    return true;
  }

  /** Makes a tab the active one. A new document takes the place of the last one, unless that is unsaved. */
  function place(tab: DocumentTab, { newTab = false }: { newTab?: boolean | undefined } = {}): void {
    const { value: open } = tabs.openTabs;
    const { value: active } = tabs.active;
    const known = tabs.at(tab.key);
    // A tab that is there already stays where it is, and `newTab` has no effect. Title and path
    // are overwritten only by values that are not empty, whereas `draftId` is always taken over,
    // even when undefined, so a board that has been saved loses it. `unsaved` can be cleared
    // because a loaded document answers for itself.
    if (known) {
      const { title, path, draftId } = tab;
      const fresh = { ...known, ...(title && { title }), ...(path && { path }), draftId, unsaved: false };
      tabs.put(
        open.map((other) => (other === known ? fresh : other)),
        tab.key,
      );
      return;
    }
    // With tabs A, B and C and B active, opening D gives A, D, C. It gives A, B, C, D when
    // `newTab` is set, when B is unsaved, or when either of the two is a view or a list.
    const isReplaced =
      !newTab &&
      !isPinTab(tab) &&
      !isListTab(tab) &&
      active &&
      !isPinTab(active) &&
      !isListTab(active) &&
      !isTabUnsaved(documents, active);
    tabs.put(isReplaced ? open.map((other) => (other === active ? tab : other)) : [...open, tab], tab.key);
  }

  function listScreen(tab: DocumentTab): Screen {
    // The tab is made active before the list is filled with its filter.
    const enter = () => {
      place(tab);
      list.enter(tab.filter);
    };
    return { kb: tab.kbId, folder: tab.folderId ?? '', enter };
  }

  /**
   * Reads what a tab shows. Calling the answer opens it, which is the last thing to do before it is on screen. Null
   * when the document is gone.
   */
  async function loadTab(
    tab: DocumentTab,
    { load }: Preparation,
    { newTab, track }: Pick<OpenOptions, 'newTab'> & { track?: 'view' | 'search' } = {},
  ): Promise<(() => Screen) | null> {
    const { kbId: kb, id, kind, draftId } = tab;
    // Views and lists need no reading here, so their answer is ready at once.
    if (isPinTab(tab)) return () => ({ kb, view: kind as PinView, enter: () => place(tab) });
    if (isListTab(tab)) return () => listScreen(tab);
    // A draft has no stored entry to read, so a new board is built from the tab. A tab with
    // neither draft nor id leaves an empty string here, which ends as null below.
    const open = draftId
      ? await load(documents.loadNew(kb, newBoard(id, tab.title)))
      : id && (await load(documents.load(kb, id, track)));
    return open ? () => documentScreen(tab, open(), { newTab }) : null;
  }

  function documentScreen(tab: DocumentTab, document: OpenedDocument, options: Pick<OpenOptions, 'newTab'>): Screen {
    const { entry, isNew, kb, id } = document;
    const { title, path } = entry;
    // That an entry is a folder shows only after it was read. It then appears as a list in a
    // folder tab, and the tab that was asked for is dropped.
    if (isFolder(entry)) return listScreen(folderTab(kb, id, title));
    // For a saved board `draftId` is set to undefined on purpose, which removes an old one from
    // the tab when `place` merges them.
    const board = isBoard(entry) && ({ kind: 'canvas', draftId: isNew ? id : undefined } as const);
    return { document, enter: () => place({ ...tab, title, path, ...board }, options) };
  }

  /** A board that gets its entry when it is first saved. */
  async function openNewBoard(title: string, parent = ''): Promise<boolean> {
    const { value: kb } = kbId;
    const id = pendingId();
    return go(async () => {
      const open = await documents.loadNew(kb, newBoard(id, title, parent));
      // Opened as a new tab, so it never takes the place of the active document.
      return documentScreen(newBoardTab(kb, id), open(), { newTab: true });
    });
  }

  /** The first of the tabs that can be shown, or else the empty list. */
  async function loadFirst(candidates: readonly DocumentTab[], preparation: Preparation): Promise<() => Screen> {
    // A read that fails becomes null, which `loadTab` reports like a missing document. The loop
    // then goes on to the next tab.
    const calm: Preparation = { load: (reading) => preparation.load(reading.catch(() => null as never)) };
    for (const tab of candidates) {
      const open = await loadTab(tab, calm);
      if (open) return open;
    }
    return () => rootScreen();
  }

  function rootScreen(): Screen {
    const enter = () => {
      // The empty key leaves all tabs open with none of them active.
      tabs.put(tabs.openTabs.value, '');
      list.enter(undefined);
    };
    return { kb: kbId.value, enter };
  }

  async function showTab(tab: DocumentTab): Promise<boolean> {
    return go(async (preparation) => (await loadTab(tab, preparation))?.() ?? null);
  }

  async function openFolderTab(id: string, { title = context.titleOf(id) ?? '' } = {}): Promise<boolean> {
    // This and `showList` hand over to each other, but only for the opposite case: an empty id
    // goes there, a parent comes here. So neither can go round in circles.
    return id ? showTab(folderTab(kbId.value, id, title)) : showList('');
  }

  async function showList(parent: string, { keepSel = false } = {}): Promise<boolean> {
    if (parent) return openFolderTab(parent);
    if (!keepSel) state.selKeys.value = [];
    return go(async () => {
      const screen = rootScreen();
      // Runs inside the `enter` of `go`, after that has set the flag to false.
      return { ...screen, enter: () => (screen.enter?.(), (state.rootListed.value = true)) };
    });
  }

  async function openEntry(id: string, passage: Passage | null = null, options: OpenOptions = {}): Promise<boolean> {
    const { value: kb } = kbId;
    // False also means that another window has come forward with the document.
    if (!kb || !id || (await windows.yieldTo(kb, id, passage))) return false;
    // Read before anything is shown, as the view may be another one afterwards.
    const track = view.value === 'search' ? 'search' : 'view';
    const open = () =>
      go(
        async (preparation) => {
          const opened = await loadTab(entryTab(kb, id), preparation, { ...options, track });
          // Loading takes time, in which another window may have shown the document. This second
          // check keeps it from being open twice.
          if (!opened || windows.isElsewhere(kb, id)) return null;
          const screen = opened();
          const { document } = screen;
          const around = options.document || !document ? null : await boardAround(api, kb, document.entry);
          // Loaded without `track`, so just the requested entry is tracked. If the board can't be
          // loaded, the document is shown by itself.
          const opensBoard = around && (await loadTab(entryTab(kb, around.id), preparation, options));
          if (opensBoard) {
            const board = opensBoard();
            if (board.document) passages.open(board.document, around);
            return board;
          }
          if (document) passages.open(document, passage);
          return screen;
        },
        { atPassage: passage !== null && !passage.whole, skipNav: options.skipNav },
      );
    const shown = await windows.whileOpening(kb, id, open);
    // A board may have been shown in place of the entry, in which case the ids differ and nothing
    // is noted.
    if (shown && sel.value?.id === id) metas.noteOpened(id);
    return shown;
  }

  /** Closes a look, and shows what lay below it. */
  async function closeLook(key: string): Promise<boolean> {
    const from = tabs.at(cameFrom.pop() ?? '');
    const others = tabs.openTabs.value.filter((tab) => tab.key !== key);
    // The tab the look was taken from comes first, then the others with an id, from right to left.
    // With A, B and a look taken from A, the order is A, B, A; the repetition matters only if both
    // have failed. An origin that was closed meanwhile is passed over.
    const candidates = [...(from ? [from] : []), ...others.filter(({ id }) => id).reverse()];
    return go(
      async (preparation) => {
        const open = await loadFirst(candidates, preparation);
        const screen = open();
        // The look's tab is removed first, so that the screen below places its tab among those
        // that remain.
        return { ...screen, enter: () => (tabs.remove(new Set([key])), screen.enter?.()) };
      },
      { skipNav: true },
    );
  }

  async function setView(next: View | 'ask', { fromHistory = false, list: asList = false }: ViewOptions = {}) {
    if (next === 'ask') return false;
    if (isPinView(next)) {
      const tab = pinTab(kbId.value, next);
      const isLook = LOOKS.includes(next);
      // When the history leads to a look it must be shown, even if it is the current view, and not
      // closed.
      if (isLook && !fromHistory && view.value === next) return closeLook(tab.key);
      // Keeps the last 20 origins; a twenty-first pushes out the oldest.
      if (isLook && !fromHistory) cameFrom = [...cameFrom, tabs.activeTabKey.value].slice(-20);
      // The document stays below a look, and its editor with it.
      const { value: below } = sel;
      const document = isLook && below ? documents.at(documentKey(kbId.value, below.id)) : undefined;
      const enter = () => place(tab);
      return go(async () => (document ? { document, view: next, enter } : { kb: kbId.value, view: next, enter }));
    }
    const { value: active } = tabs.active;
    // The active tab if it has an id, or else the rightmost one that does. If there is none, the
    // root list is shown.
    const lastDocument = active?.id ? active : tabs.openTabs.value.findLast(({ id }) => id);
    return asList || !lastDocument ? showList('') : showTab(lastDocument);
  }

  return {
    go,

    /** Waits until the window is where the user has asked to go. */
    async arrived(): Promise<void> {
      // Another showing may start during the wait. The loop ends once the one it has waited for is
      // still the latest.
      for (let last; last !== journey;) await (last = journey);
    },

    loadTab,
    loadFirst,
    showTab,
    showList,
    openFolderTab,
    openEntry,
    openNewBoard,
    setView,
    closeUntabbed,

    async activateTab(key: string): Promise<boolean> {
      const tab = tabs.at(key);
      // The active tab is not loaded again; the answer is then false, as for an unknown key.
      return tab && key !== tabs.activeTabKey.value ? showTab(tab) : false;
    },

    async openFilterList(filter: SearchFilter, title = ''): Promise<boolean> {
      const { tags = [], modality, month } = filter;
      // A single tag can serve as the name. Two tags without a title give an empty name, and then
      // no list is opened.
      const name = title || (tags.length === 1 ? (tags[0] ?? '') : '');
      const wanted = { recursive: true, tags, ...(modality && { modality }), ...(month && { month }) } as const;
      return name !== '' && showTab(filterTab(kbId.value, wanted, name));
    },

    /** Turns to another page of the open document, and back when it is there already. */
    async applyNav(snapshot: NavSnapshot | null, openPage: (page: DocumentPage) => Promise<unknown>): Promise<void> {
      if (!snapshot) return;
      const { parent = '', selId = '', tab = 'content' } = snapshot;
      isMovingInHistory = true;
      try {
        if (snapshot.view !== 'browse') await setView(snapshot.view, { fromHistory: true });
        else if (!selId) await openFolderTab(parent);
        else if ((await openEntry(selId)) && tab !== page.value) await openPage(tab);
      } finally {
        // Reset even after a failure, or no later step would be recorded.
        isMovingInHistory = false;
      }
    },
    pushNav,
  };
}
