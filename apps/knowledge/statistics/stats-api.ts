/*
 * Holds the state of the statistics view and keeps it in step with the chosen base, the scope and
 * the queue of the indexer. loadStats fetches counts and tree together and replaces what is drawn
 * only when its key has changed, while the queue is kept apart and polled for as long as it is
 * busy. The charts, the headline and the scope are computed from that state, so a change of it is
 * enough to bring them up to date. Counter and comparisons of what was asked for guard against
 * answers that arrive too late. It has to be created within an effect scope, whose end removes the
 * listener on the bus.
 */
import { computed, type InjectionKey, onScopeDispose, shallowRef, watch } from 'vue';
import type { StatsScope } from '../../../src/common/knowledge/statistics.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import type { BrowseApi } from '../browsing/browse-api.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { createQueue } from '../data/queue.ts';
import type { SearchApi } from '../search/search-api.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { WindowState } from '../window/state.ts';
import { useAppearance } from './appearance.ts';
import { statChartsKey } from './charts-key.ts';
import { createCloudFilter } from './cloud-filter.ts';
import { buildStatHero } from './hero.ts';
import { indexQueueActive } from './index-queue.ts';
import type { StatsAnswer } from './merge-stats.ts';
import { statScopeKey, statScopeOf } from './scope.ts';
import { indexTermsFromStats } from './word-cloud.ts';
import { buildQueueChart, buildStatCharts, type ChartInputs } from './stat-charts.ts';

const POLL_MS = 4000;
/** A burst of changes is counted once. */
const RELOAD_AFTER_MS = 1500;

export type StatsApi = ReturnType<typeof createStatsApi>;
export const STATS: InjectionKey<StatsApi> = Symbol('statistics controller');

interface Context {
  shell: Shell;
  tr: Tr;
  state: WindowState;
  api: KnowledgeApi;
  browse: Pick<
    BrowseApi,
    'scope' | 'setView' | 'setWorkScope' | 'selectKb' | 'showList' | 'openFilterList' | 'openTagList' | 'jumpTo'
  >;
  search: Pick<SearchApi, 'searchFor'>;
  /** Shows the documents that lack tags, a summary or links. */
  openGaps(): unknown;
}

/** One document of a base, alone or with all below it. */
type ChosenScope = StatsScope & { kb: string; title: string };

/** Counts what there is in a base, below a document or in all bases. */
export function createStatsApi({ shell, tr, state, api, browse, search, openGaps }: Context) {
  const { os } = shell;
  const { kbId, view, kbs, indexQueue, reindexBusy } = state;
  const { scopeAll, loadScopeStats } = browse.scope;
  // Called within the computed charts, so that they are built again when the appearance changes:
  // colours are read from the page and are not reactive themselves.
  const followAppearance = useAppearance(os);

  const stats = shallowRef<StatsAnswer | null>(null);
  const failed = shallowRef(false);
  const loading = shallowRef(false);
  const chosen = shallowRef<ChosenScope | null>(null);
  const dashOn = shallowRef(false);
  /** What the charts show. They are drawn anew only when it is another. */
  const drawn = shallowRef<Pick<ChartInputs, 'stats' | 'tree'> | null>(null);
  // Neither this nor the counter below is reactive. They only serve to compare, and nothing should
  // be computed anew because of them.
  let drawnKey = '';
  let latest = 0;

  const cloud = createCloudFilter({ os, tr, stats: computed(() => drawn.value?.stats ?? null) });

  /** What a scope means while another base is shown. */
  const statScope = computed(() => (chosen.value?.kb === kbId.value && !scopeAll.value ? chosen.value : null));

  // The parent is left out of the call when it is empty, which asks for the tree of the whole
  // base. Below a document, the answer is wrapped in a root of its own, so that the document
  // becomes a part of the ring instead of its unseen middle.
  async function loadTree(kb: string, parent: string): Promise<ChartInputs['tree']> {
    const fields = ['id', 'title', 'descendants'];
    const call = { action: 'list', target: 'entry', kb, depth: 2, fields, ...(parent && { parent }) } as const;
    const answer = await api.inv(call, { reportError: false });
    // The document itself is a part, too.
    if (!answer.tree) return null;
    return parent ? { children: [answer.tree] } : answer.tree;
  }

  async function loadStats({ fresh = false } = {}): Promise<void> {
    // Base and scope are noted before the first wait, since both may change until the answers are
    // there. The counter gives this load a number of its own.
    const [load, kb, all] = [++latest, kbId.value, scopeAll.value];
    if (!kb && !all) return;
    loading.value = true;
    const { under, entryId } = statScope.value ?? {};
    const scope = under ? { under } : entryId ? { entryId } : null;
    // Each request turns its own failure into null. A missing tree therefore costs only its chart,
    // while missing counts make the whole load fail. The tree is not asked for when all bases are
    // counted.
    const [counted, tree] = await Promise.all([
      loadScopeStats(scope, { fresh }).catch(() => null),
      all ? null : loadTree(kb, under ?? entryId ?? '').catch(() => null),
      cloud.ready,
    ]);
    // A newer load or a change of base has raised the counter, so this answer belongs to something
    // no longer shown and must not touch the state.
    if (load !== latest) return;
    loading.value = false;
    failed.value = !counted;
    // The former numbers stay in view beside the sign of failure.
    if (!counted) return;
    stats.value = counted;
    // The zeros come first so that the answer overrides them, and fields it lacks still have a
    // value.
    if (counted.indexQueue) indexQueue.value = { pending: 0, running: 0, failed: 0, items: [], ...counted.indexQueue };
    // The queue is kept out of the key. It moves with every finished job and would otherwise have
    // all charts drawn again.
    const { indexQueue: _queue, ...lasting } = counted;
    const key = statChartsKey({ kb, all, stats: lasting, tree: tree ?? null });
    // A new object makes the computed charts run, so it is assigned only when the key differs.
    // Equal numbers after a reload leave the charts alone.
    if (key !== drawnKey) drawn.value = { stats: counted, tree: tree ?? null };
    drawnKey = key;
    void cloud.tagCloudPos();
  }

  // Puts the live queue in place of the one that came with the counts, so the headline follows the
  // indexer between two loads.
  const current = computed<StatsAnswer | null>(
    () => stats.value && { ...stats.value, indexQueue: indexQueue.value ?? {} },
  );
  const statHero = computed(() =>
    buildStatHero(current.value, {
      tagsN: (vars) => tr('heroTagsN', vars),
      ready: () => tr('heroReady'),
      pendingN: (vars) => tr('heroPendingN', vars),
      failedN: (vars) => tr('heroFailedN', vars),
      tidySub: (vars) => tr('heroTidySub', vars),
      zeroSub: (vars) => tr('heroZeroSub', vars),
    }),
  );

  async function openKbFromStats(kb: string): Promise<void> {
    if (!kb) return;
    await browse.setWorkScope('current');
    // The list is shown only if the base is the current one already or could be selected.
    if (kb === kbId.value || (await browse.selectKb(kb))) await browse.showList('');
  }

  // The ring of folders gives no base with its documents, which then means the current one.
  const openDocument = (kb: string, id: string) => browse.jumpTo(kb || kbId.value, id);
  const openAll = () => browse.openFilterList({}, tr('root'));
  const openTop = () => browse.showList('');
  const searchFromStats = (text: string) => (text.trim() ? search.searchFor(text) : undefined);

  function chartsOf(dash: boolean) {
    return computed(() => {
      followAppearance();
      // While the dashboard is closed its charts are empty, which saves building everything twice.
      if (!drawn.value || (dash && !dashOn.value)) return {};
      return buildStatCharts({
        ...drawn.value,
        tr,
        dash,
        kbs: scopeAll.value ? (drawn.value.stats.kbs ?? kbs.value) : null,
        terms: cloud.statCloudTerms.value,
        go: {
          entry: openDocument,
          kb: openKbFromStats,
          search: searchFromStats,
          tag: browse.openTagList,
          month: (month) => browse.openFilterList({ month }, tr('filterMonth', { month })),
          modality: (modality, label) => browse.openFilterList({ modality }, label),
          all: openAll,
          top: openTop,
        },
      });
    });
  }

  /** Asked for while the queue is busy, should nobody tell of it. */
  const poll = createTimer(POLL_MS);
  // Asks for the queue alone. A new value sets off the watcher below, which plans the next round.
  // After a failure the value stays the same and the watcher keeps still, so the next try has to
  // be planned here.
  async function refreshIndexQueue(): Promise<void> {
    const [kb, all, known] = [kbId.value, scopeAll.value, indexQueue.value];
    if (!kb && !all) return;
    const answer = await loadScopeStats(null, { queueOnly: true }).catch(() => null);
    // The queue is compared by identity: if somebody else has set it in the meantime, that one is
    // newer than this answer.
    const isStale = kb !== kbId.value || all !== scopeAll.value || known !== indexQueue.value;
    if (answer && !isStale) indexQueue.value = { pending: 0, running: 0, failed: 0, items: [], ...answer.indexQueue };
    else if (!isStale) poll.restart(refreshIndexQueue);
  }
  // Each new value starts the wait afresh, so news from elsewhere puts off the next question, and
  // an idle queue ends the polling.
  watch(indexQueue, (queue) => {
    poll.cancel();
    if (indexQueueActive(queue)) poll.restart(() => void refreshIndexQueue());
  });
  // It has something to do now.
  watch(reindexBusy, (busy) => busy && void refreshIndexQueue());

  const reload = createTimer(RELOAD_AFTER_MS);
  // Each change restarts the timer. Three changes one second apart lead to a single load, 1.5
  // seconds after the last.
  const reloadIfShown = () => view.value === 'stats' && reload.restart(() => void loadStats());
  // An event that brings a queue tells of the progress of the indexer, for which the documents
  // need not be counted again.
  onScopeDispose(os.bus.on('ev:knowledge_changed', ({ indexQueue: queue }) => !queue && reloadIfShown()));
  // What another base or scope has would be misread as that of this one.
  watch([kbId, scopeAll], () => {
    // Makes loads that are still on their way outdated, or they would fill in the numbers of the
    // former base after the reset.
    latest++;
    stats.value = null;
    drawn.value = null;
    drawnKey = '';
    failed.value = false;
    if (view.value === 'stats') void loadStats();
    else void refreshIndexQueue();
  });
  watch(view, (shown) => {
    if (shown !== 'stats') dashOn.value = false;
  });

  // The scope is stored together with its base, because it holds for that one alone. It is set
  // before the view is opened or loaded, since loadStats reads it from there.
  async function openStatsFor(scope: StatsScope | null, title = ''): Promise<void> {
    const id = scope?.under || scope?.entryId || '';
    // Only documents on the first level are looked up. For a deeper one without a given title, its
    // id is shown.
    const top = state.tree.value?.children.find((entry) => entry.id === id);
    chosen.value = id ? { ...scope, kb: kbId.value, title: title || top?.title || id } : null;
    if (view.value === 'stats') await loadStats();
    else await browse.setView('stats');
  }

  // What the cloud brings is spread first, so a field of the same name below takes precedence.
  return {
    ...cloud,
    stats: current,
    failed,
    loading,
    loadStats,
    statHero,
    pageCharts: chartsOf(false),
    dashCharts: chartsOf(true),
    queueChart: computed(() => {
      followAppearance();
      return buildQueueChart(indexQueue.value?.items ?? [], tr, { entry: openDocument });
    }),
    /** Charts are drawn one after another, with a pause for the page between two. */
    turn: withPauses(),
    indexQueue,
    statScope,
    statScopeValue: computed(() => statScopeKey(statScope.value)),
    statScopeDocs: computed(
      () => state.tree.value?.children.map(({ id, title }) => ({ id, title: title || id })) ?? [],
    ),
    openStatsFor,
    setStatScope: (value: string, title?: string) => openStatsFor(statScopeOf(value), title),
    openAll,
    openTop,
    openGaps,
    searchFromStats,
    hasCloudTerms: computed(() => indexTermsFromStats(stats.value, 1).length > 0),
    dashOn,

    // The view comes first, since the dashboard belongs to it and is closed whenever another view
    // is shown.
    async openDash(): Promise<void> {
      if (view.value !== 'stats') await browse.setView('stats');
      dashOn.value = true;
    },
    closeDash(): void {
      dashOn.value = false;
    },
  };
}

function withPauses(): ReturnType<typeof createQueue> {
  const enqueue = createQueue();
  return (work) =>
    enqueue(async () => {
      // A timeout, unlike a resolved promise, lets the browser handle input and paint before the
      // next chart is drawn.
      await new Promise((resolve) => setTimeout(resolve));
      return work();
    });
}
