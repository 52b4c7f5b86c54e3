/*
 * Builds the browsing controller of a window: it creates the stores for tabs, tree, lists and
 * selection, then the actions that work on them, and wires them to each other through shared state
 * and callbacks. The order of creation matters, as most parts take earlier ones as arguments. A
 * request to go to an entry first finds the base that holds it, then opens it there, and last
 * brings the selection and the tree in line. A few watchers keep tabs, storage and the window's
 * state in step with what is open.
 */
import { computed, type InjectionKey, type ShallowRef, shallowRef, watch, watchEffect } from 'vue';
import type { ListedEntry } from '../../../src/common/knowledge/records.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { storeKey } from '../data/storage-keys.ts';
import type { DocumentTab } from '../documents/document-tab.ts';
import type { EditorApi } from '../documents/editor-api.ts';
import type { OpenDocuments } from '../documents/open-documents.ts';
import { documentKey } from '../documents/opened-document.ts';
import type { Show } from '../documents/show.ts';
import type { DraftStore } from '../drafts/draft-store.ts';
import type { OfficeKeeper } from '../drafts/office-keeper.ts';
import { isBoard } from '../entries/kinds.ts';
import { entryShownName } from '../entries/names.ts';
import { titlesAlong, titlesByPath, treeAncestors } from '../tree/loaded-tree.ts';
import { selKey } from '../tree/selection.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { BrowsePort, OpenOptions, Passage, ViewOptions } from '../window/browse-port.ts';
import type { Dispose } from '../window/dispose.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';
import type { View } from '../window/views.ts';
import { createAdministration } from '../bases/administration.ts';
import { createBases } from './bases.ts';
import { createClosing } from './closing.ts';
import { createCreating } from './creating.ts';
import { createPassages } from './keepers/passages.ts';
import { createReadingPlaces } from './keepers/reading-places.ts';
import { createOtherWindows } from './keepers/windows.ts';
import { createDeleting } from './deleting.ts';
import { createMoving } from './moving.ts';
import { createOpening } from './opening.ts';
import { createRefreshing } from './refreshing.ts';
import { createDraftReview } from './reviewing.ts';
import { createNavStack } from './rules/nav-stack.ts';
import { isListTab, isPinTab, isPinView, PIN_LABEL } from './rules/tabs.ts';
import { createCrumbs } from './stores/crumbs.ts';
import { createEntryList } from './stores/entry-list.ts';
import { createMetas } from './stores/metas.ts';
import { createSelection } from './stores/selection.ts';
import { createSummaries } from './stores/summaries.ts';
import { createTabs } from './stores/tabs.ts';
import { createTreeView } from './stores/tree-view.ts';
import { createTreeActions } from './tree-actions.ts';
import { createTreeRename } from './tree-rename.ts';
import { createWorkScope } from './work-scope.ts';

export type BrowseApi = ReturnType<typeof createBrowseApi>;
export const BROWSE: InjectionKey<BrowseApi> = Symbol('browse controller');

/**
 * What the controller needs from the rest of the window. `editor` and `officeKeeper` are narrowed
 * to the few methods that browsing passes on or calls.
 */
interface Context {
  shell: Shell;
  tr: Tr;
  state: WindowState;
  api: KnowledgeApi;
  documents: OpenDocuments;
  drafts: DraftStore;
  officeKeeper: Pick<OfficeKeeper, 'adopt'>;
  show: Show;
  run: Running['run'];
  editor: Pick<EditorApi, 'settleUnsaved' | 'dropUnsaved' | 'renameEntry' | 'openPage' | 'write' | 'begin'>;
  dispose: Dispose;
  /** The main area can show it. */
  hasScreen(view: View): boolean;
}

/** Finding one's way: the bases, the tree and the lists of the current one, and a tab for all that is open. */
export function createBrowseApi(context: Context) {
  const { shell, tr, state, api, documents, drafts, officeKeeper, show, run, editor, dispose, hasScreen } = context;
  const { os, win } = shell;
  const { storage } = os;
  const { kbId, view, sel, parentId, tab: page } = state;
  const treeEl: ShallowRef<HTMLElement | null> = shallowRef(null);

  // The callbacks use `tabs` and `opening`, which are declared further down. That works as long as
  // they are called only after both have been created; a call during `createOtherWindows` would
  // throw.
  const windows = createOtherWindows({
    win,
    os,
    hasDoc: (kb, id) => tabs.of(kb, id) !== undefined,
    activate: async (kb, id, passage) => {
      // A passage needs the entry opened again even if its tab is active. Without one, an active
      // tab counts as shown already. The answer is false when the document has no tab here.
      const tab = tabs.of(kb, id);
      if (tab && passage) return opening.openEntry(id, passage);
      return !!tab && (tab.key === tabs.activeTabKey.value || opening.showTab(tab));
    },
  });
  const tabs = createTabs({ storage, isStored: windows.isPrimary });
  const summaries = createSummaries({ state, api, storage });
  const metas = createMetas({ state, storage, api });
  const tree = createTreeView({ state, api, storage });
  const list = createEntryList({ state, api });
  // With neither a folder, a tag nor the list of all documents on show, the chat has the room.
  const hasList = () => parentId.value !== '' || state.rootListed.value || isListTab(tabs.active.value);
  // An open document hides the list, and so does any view other than `browse`.
  const isListShown = computed(() => !sel.value && view.value === 'browse' && hasList());
  // What can be selected at the moment: the rows of the tree, and those of the list while it is on
  // show. An entry that stands in both has the same key and counts once.
  const shown = computed(() => {
    const listed = isListShown.value ? state.list.value : [];
    return new Set([...tree.flatTree.value.map(selKey), ...listed.map(({ id }) => selKey({ id }))]);
  });
  const selection = createSelection({ state, shown });
  const history = createNavStack();
  const places = createReadingPlaces({ tabs, appEl: state.appEl });
  const passages = createPassages();
  const scope = createWorkScope({ state, api, storage, summaries });

  type Found = Pick<ListedEntry, 'id' | 'title'> & Partial<ListedEntry>;
  /** What the window knows of an entry. */
  const findMeta = (id: string): Found | undefined =>
    documents.at(documentKey(kbId.value, id))?.entry ??
    state.list.value.find((entry) => entry.id === id) ??
    (tree.index.value.get(id) as Found | undefined) ??
    metas.find(id) ??
    // Found by its name or tag, below documents that are folded.
    (tree.flatTree.value.find((row) => row.kind === 'entry' && row.id === id) as Found | undefined);

  const titleOf = (id: string) => findMeta(id)?.title;
  // The parts that opening, refreshing and bases have in common. They get the same instances, so a
  // change made by one is seen by the others.
  const shared = { state, api, storage, documents, tabs, tree, list, metas, summaries, history, windows, run };
  const opening = createOpening({
    ...shared,
    show,
    places,
    passages,
    titleOf,
  });
  const closing = createClosing({
    tabs,
    documents,
    opening,
    officeKeeper,
    // Asked anew at each call, so that a changed setting takes effect without a new controller.
    isInTitle: () => os.titleTabsOn(),
    settle: editor.settleUnsaved,
  });
  const { applyKnowledgeChange, refreshAll, refreshTree } = createRefreshing({
    ...shared,
    closing,
    forgetStats: scope.forgetStats,
  });
  const reviewDrafts = createDraftReview({ state, api, drafts, tabs, windows, os, tr });
  const bases = createBases({
    ...shared,
    opening,
    closing,
    refreshBase: refreshTree,
    reviewDrafts,
  });
  const administration = createAdministration({ os, tr, state, api, run, summaries, bases, editor });
  const deleteSelection = createDeleting({ state, api, os, tr, run, tree, selection, metas, titleOf, refreshAll });
  const actions = createTreeActions({ state, tree, selection, opening, treeEl, deleteSelection });
  const moving = createMoving({ state, api, run, tree, refreshAll });
  const readonly = computed(() => state.kbMeta.value?.visibility === 'readonly');
  const rename = createTreeRename({
    os,
    tr,
    run,
    tree,
    treeEl,
    isReadonly: () => readonly.value,
    reveal: actions.focusTreeEntry,
    // The base is read when the renaming happens, not when the controller is made, as the window
    // may have changed bases since.
    rename: (id, title) => editor.renameEntry(kbId.value, id, title),
    write: editor.write,
  });
  const creating = createCreating({
    os,
    state,
    api,
    tr,
    run,
    tree,
    opening,
    rename,
    begin: editor.begin,
    refreshTree,
    reveal: actions.revealEntry,
  });

  // A new board was saved.
  watchEffect(() =>
    tabs.patch(({ draftId, key }) => !!draftId && documents.at(key)?.isNew === false && { draftId: undefined }),
  );
  // The pages of a document are places to come back to as well.
  watch(page, opening.pushNav);
  // Runs synchronously, so that code which has just changed the tree finds the new one in
  // `state.tree` at once. It isn't run at the start: the first copy comes with the first change.
  watch(tree.tree, (root) => (state.tree.value = root), { flush: 'sync' });
  dispose.add(places.dispose);
  dispose.add(windows.dispose);

  async function openEntry(id: string, passage?: Passage | null, options?: OpenOptions): Promise<boolean> {
    return opening.openEntry(id, passage, options);
  }

  /** Shows the board that was open last, or else a new one. */
  async function openBoard({ fresh = false }: ViewOptions = {}): Promise<boolean> {
    // A storage that can't be read counts as no last board.
    const last = fresh ? '' : await storage.get(storeKey(kbId.value, 'canvas'), '').catch(() => '');
    // The stored value could be of any type, hence the check. A new board also follows when the
    // last one can't be opened.
    return (typeof last === 'string' && (await openEntry(last))) || opening.openNewBoard(tr('canvasTitle'));
  }
  /** The key of the board on screen, once it has an entry. */
  const storedBoard = () => {
    const key = documentKey(kbId.value, sel.value?.id ?? '');
    // A board without a loaded document counts as stored. For a new one the key stays empty until
    // it is saved; the change of the key then triggers the watcher below, which remembers the
    // board.
    return isBoard(sel.value) && !documents.at(key)?.isNew ? key : '';
  };
  watch(storedBoard, (key) => {
    // Only where the next look begins depends on it.
    if (key) storage.set(storeKey(kbId.value, 'canvas'), sel.value?.id).catch(() => {});
  });

  /** The base in which an entry is. A link may name another, from which it has moved. */
  async function locate(kb: string, id: string): Promise<string> {
    // Saves a request when the window knows the entry in the current base.
    if (kb === kbId.value && findMeta(id)) return kb;
    let failure: unknown = new Error(tr('entryGone'));
    // The named base is asked first, then the current one, then the rest; the set drops repeats.
    // With a link to `b`, `a` on screen and the bases `a`, `b` and `c`, the order is `b`, `a`,
    // `c`.
    for (const candidate of new Set([kb, kbId.value, ...state.kbs.value.map((base) => base.id)].filter(Boolean))) {
      try {
        if ((await api.entryMetas(candidate, [id])).length > 0) return candidate;
      } catch (error) {
        // One base that can't be asked doesn't end the search. Its error is kept, so that the
        // entry isn't reported as gone when that isn't certain.
        failure = error;
      }
    }
    throw failure;
  }

  // Goes to an entry wherever it lies, changing bases if need be, and then selects it in the tree.
  // True once it is shown, even if the tree can't follow.
  async function jumpTo(
    kb: string,
    id: string,
    passage?: Passage | null,
    options?: Pick<OpenOptions, 'document'>,
  ): Promise<boolean> {
    const home = id && (await run(() => locate(kb, id)));
    if (!home) return false;
    // The passage must name the base where the entry was found, which may differ from the one in
    // the link.
    const cited = passage && { ...passage, kb: home };
    // In another base, `openIn` shows the document but hands the passage on only to another
    // window. So the entry is opened a second time here when there is a passage. `options` count
    // only within the current base.
    const shown =
      home === kbId.value
        ? await openEntry(id, cited, options)
        : (await bases.openIn(home, id, cited)) && (!cited || (await openEntry(id, cited)));
    // Something else may be on screen by now, in which case the selection and the tree are left
    // alone.
    if (!shown || sel.value?.id !== id) return shown;
    selection.setSel([selKey({ id })], selKey({ id }));
    // Only the tree is behind when that fails.
    await actions.revealEntry(id).catch(() => {});
    return shown;
  }

  async function setView(next: View | 'ask', options?: ViewOptions): Promise<boolean> {
    // Asking for the chat also opens its picker; the view is then changed like any other.
    if (next === 'ask') win.pickChatOpen = true;
    const shown = await (next === 'canvas' ? openBoard(options) : opening.setView(next, options));
    if (shown && next === 'favorites') await run(metas.load);
    return shown;
  }

  /** Closes the document here first: while it has a tab here, the new window would hand it back. */
  async function openInNewWindow(id: string): Promise<void> {
    // Held from the start, as the window may go over to another base during the waits below.
    const kb = kbId.value;
    if (!id || (await windows.yieldTo(kb, id))) return;
    const tab = tabs.of(kb, id);
    // A document without a tab here needs no closing. If the tab can't be closed, no window is
    // opened.
    if (!tab || (await closing.closeTab(tab.key))) windows.open(kb, id);
  }

  // Worked out once per state of the tree and shared by the lookups of titles below.
  const titles = computed(() => titlesByPath(tree.tree.value));

  const port = {
    jumpTo,
    showList: (parent, { keepSel = false } = {}) => opening.showList(parent, { keepSel }),
    openTagList: (name) => opening.openFilterList({ tags: [name] }, `${tr('filterTags')}: ${name}`),
    refreshTree: () => run(refreshTree),
    findMeta,
    patchTreeEntry(id, patch) {
      // A folder's tab is matched by `folderId`, as it has no `id`. The callback gives false for
      // other tabs, for a patch without a title and for a title that is already there.
      tabs.patch((tab) => (tab.id || tab.folderId) === id && !!patch.title && tab.title !== patch.title && patch);
      // The answer tells only whether the tree had the entry loaded; tabs are updated in either
      // case.
      return tree.patch(id, patch);
    },
  } satisfies BrowsePort;

  return {
    ...port,
    openEntry,
    setView,
    selectKb: bases.selectKb,
    openFilterList: opening.openFilterList,
    deleteSelection,
    confirmCloseDocs: () => closing.confirmCloseDocs(),
    isFav: metas.isFav,
    toggleFav: metas.toggleFav,
    tabs,
    tree,
    list,
    metas,
    selection,
    scope,
    closing,
    rename,
    actions,
    treeEl,
    hasScreen,
    moving,
    administration,
    ...creating,
    openInNewWindow,
    passages,
    /** The window is still finding out what to show. */
    booting: state.booting,
    kb: state.kbMeta,
    kbs: state.kbs,
    readonly,
    openId: computed(() => sel.value?.id),
    activateTab: opening.activateTab,
    openFolderTab: opening.openFolderTab,
    refreshAll: () => run(refreshAll),
    refreshKbs: summaries.refreshKbs,
    startBase: summaries.startBase,
    applyKnowledgeChange,
    restoreScope: scope.restore,

    entries: state.list,
    parentId: state.parentId,
    ancestors: createCrumbs({ state, api, tree }),
    /** The folder whose list is on show. */
    openFolderId: computed(() => (isListShown.value ? parentId.value : '')),
    /** The list of all documents is on show. */
    rootListed: state.rootListed,

    /** From the top down; the open document itself is left out. */
    ancestorsOf: (id: string) => treeAncestors(tree.index.value, id),

    /** The titles of the documents above an entry, from the top down. */
    titlesAbove: (path = '') => titlesAlong(titles.value, path).slice(0, -1),
    /** The title of the document at the top of the tree that an entry belongs to. */
    topTitle: (path: string) => titlesAlong(titles.value, path)[0] ?? '',

    /** Finds the open document in the tree. */
    revealInTree: async (): Promise<void> => (sel.value ? actions.focusTreeEntry(sel.value.id) : undefined),

    /** The text on a tab. */
    tabLabel(tab: DocumentTab): string {
      // Pinned tabs get their label from the dictionary, so it follows the language and not the
      // title stored with the tab.
      if (isPinTab(tab) && isPinView(tab.kind)) return tr(PIN_LABEL[tab.kind]);
      // The loaded document has the current name. The tab's own title serves while the document
      // isn't loaded or has no name.
      const title = entryShownName(documents.at(tab.key)?.entry) || tab.title;
      return title || tr('untitledDoc');
    },

    async setWorkScope(next: 'current' | 'all'): Promise<void> {
      await scope.setWorkScope(next);
    },

    canBack: history.canBack,
    canForward: history.canForward,
    navBack: () => opening.applyNav(history.back(), editor.openPage),
    navForward: () => opening.applyNav(history.forward(), editor.openPage),
    view,
    page,
  };
}
