import { asRecord } from '../../../src/common/json.ts';
import type { IndexQueueNotice, KnowledgeChange } from '../../../src/common/knowledge/base.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { OpenDocuments } from '../documents/open-documents.ts';
import { documentKey } from '../documents/opened-document.ts';
import { refreshDocument } from '../documents/saving.ts';
import { indexQueueActive, indexQueueForView } from '../statistics/index-queue.ts';
import type { WindowState } from '../window/state.ts';
import type { Closing } from './closing.ts';
import { type ChangeEvent, knowledgeChangePlan, type RefreshPlan, strongerPlan } from './rules/change-plan.ts';
import type { NavStack } from './rules/nav-stack.ts';
import type { EntryList } from './stores/entry-list.ts';
import type { Metas } from './stores/metas.ts';
import type { Summaries } from './stores/summaries.ts';
import type { Tabs } from './stores/tabs.ts';
import type { TreeView } from './stores/tree-view.ts';

/** A burst of changes makes one refresh. */
const REFRESH_AFTER_MS = 400;
/** An import goes on for minutes, and what has come so far is to be seen. */
const REFRESH_EVERY_MS = 3000;

interface Context {
  state: WindowState;
  api: KnowledgeApi;
  documents: OpenDocuments;
  tabs: Tabs;
  tree: TreeView;
  list: EntryList;
  metas: Metas;
  history: Pick<NavStack, 'forget'>;
  summaries: Summaries;
  closing: Pick<Closing, 'closeTabs' | 'tabUnsaved'>;
  /** Statistics are counted anew. */
  forgetStats(): void;
}

/** Keeps up with what others change in the bases: agents, other windows, imports and the indexer. */
export function createRefreshing(context: Context) {
  const { state, api, documents, tabs, tree, list, metas } = context;
  let waiting: RefreshPlan = 'none';
  let waitingSince = 0;
  const timer = createTimer(REFRESH_AFTER_MS);

  const refreshDocuments = () => Promise.allSettled(documents.all().map((document) => refreshDocument(document, api)));

  /** Tabs of deleted entries close, unless something in them is unsaved. A failed look-up says nothing. */
  async function dropGone(): Promise<void> {
    const kb = state.kbId.value;
    const ids = tabs.openTabs.value.flatMap(({ id, folderId, draftId }) => (draftId ? [] : id || folderId || []));
    if (ids.length === 0) return;
    const there = new Set((await api.entryMetas(kb, ids)).map(({ id }) => id));
    if (kb !== state.kbId.value) return;
    const gone = new Set(ids.filter((id) => !there.has(id)));
    for (const id of ids) {
      const document = documents.at(documentKey(kb, id));
      // It may have come back from the trash.
      if (document) document.isGone = gone.has(id);
    }
    metas.forget(gone);
    const closable = tabs.openTabs.value.filter(
      (tab) => gone.has(tab.id || tab.folderId || '') && !context.closing.tabUnsaved(tab),
    );
    if (closable.length > 0) await context.closing.closeTabs(closable.map(({ key }) => key));
    context.history.forget(gone);
  }

  async function refreshTree(): Promise<void> {
    const kb = state.kbId.value;
    const readTags = api.tags(kb).catch(() => []);
    // A list that isn't on show is read when it comes back.
    const isListed = !state.sel.value && state.view.value === 'browse';
    await Promise.all([kb && tree.refreshRows(), isListed && list.reloadList(), kb && metas.load().catch(() => {})]);
    const tags = await readTags;
    if (kb === state.kbId.value) state.tagList.value = tags;
  }

  async function refreshAll(): Promise<void> {
    await context.summaries.refreshCurrentKb();
    // The base itself may be gone, and then the window goes on to another.
    if (!state.kbs.value.some(({ id }) => id === state.kbId.value)) return;
    await Promise.all([refreshTree(), refreshDocuments().then(dropGone)]);
  }

  async function apply(plan: RefreshPlan): Promise<void> {
    context.forgetStats();
    if (plan === 'all' || plan === 'tree') await refreshAll();
    else if (plan === 'list') await Promise.all([list.reloadList(), refreshDocuments()]);
    else if (plan === 'index') await refreshDocuments();
    else if (plan === 'kbs' && state.view.value === 'sources') await context.summaries.refreshCurrentKb();
  }

  function applyQueue(queue: IndexQueueNotice): void {
    const wasActive = indexQueueActive(state.indexQueue.value);
    state.indexQueue.value = indexQueueForView(queue, {
      kbId: state.kbId.value,
      all: state.workScope.value === 'all',
    });
    // What the indexer has extracted shows in the open documents.
    if (wasActive && !indexQueueActive(state.indexQueue.value)) void refreshDocuments().then(context.forgetStats);
  }

  return {
    refreshTree,
    refreshAll,

    /** Takes an event of the server, or none when the connection is back. */
    applyKnowledgeChange(event?: ChangeEvent & Pick<KnowledgeChange, 'indexQueue'>): void {
      if (event?.indexQueue) return applyQueue(event.indexQueue);
      const { kbId, view } = state;
      // Another base is new, has other settings or is gone. The others need not be listed again for that.
      if (event?.kind === 'kb' && event.kb && event.kb !== kbId.value) {
        // The list is read again when the user opens it.
        context.summaries.refreshKb(event.kb).catch(() => {});
      }
      // The tree stands beside the settings of its base, too.
      const isInTree = event?.kind === 'entry' && event.kb === kbId.value;
      const plan = isInTree ? 'tree' : knowledgeChangePlan(asRecord(event), { kbId: kbId.value, view: view.value });
      if (waiting === 'none') waitingSince = performance.now();
      waiting = strongerPlan(waiting, plan);
      if (performance.now() - waitingSince < REFRESH_EVERY_MS) timer.cancel();
      timer.start(() => {
        const next = waiting;
        waiting = 'none';
        // A base that can't be reached is told by the shell, and read again when the connection is back.
        void apply(next).catch(() => {});
      });
    },
  };
}
