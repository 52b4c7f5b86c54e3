/*
 * Turns counted statistics into chart options, one for each kind of chart that has something to
 * show. buildStatCharts takes the answer, the tree or list of bases and the words, and hands them
 * through one small gate that checks for data, builds the option, gives it the colours of the page
 * or the dashboard, and notes where a click leads. Charts without data are left out of the result,
 * so whoever draws them can go by the keys. buildQueueChart does the same for the jobs of the
 * indexer, apart from the rest because the queue changes far more often than the counts.
 */
import type { IndexJobView, IndexPhase } from '../../../src/common/knowledge/base.ts';
import type { TermCount } from '../../../src/common/knowledge/records.ts';
import type { TextKey, Tr } from '../texts/dictionary.ts';
import type { ChartItem } from './chart-item.ts';
import {
  activitySeries,
  buildActivityOption,
  buildCompletenessOption,
  buildCoverageOption,
  buildGrowthOption,
  buildHotOption,
  buildIndexOption,
  buildKbCompareOption,
  buildModalityOption,
  buildQueryTrendOption,
  buildQueueOption,
  buildRecencyOption,
  buildTagsOption,
  completenessRows,
  recencyBuckets,
  recentQueryTerms,
} from './chart-options.ts';
import { DASH_CHART_COLORS, dashChartSkin, readStatTheme, statChartSkin } from './chart-skin.ts';
import { buildTreeOption, treeSunburst } from './folder-ring.ts';
import { kbDistFromStats, type KbRow, type MergedStats, type StatsAnswer } from './merge-stats.ts';
import { indexCoverage, padDays, padMonths } from './series.ts';
import { buildCloudOption } from './word-cloud.ts';

const TOP_TAGS = 10;

export interface StatChart {
  option: object;
  /** Where a click leads. */
  pick?: ((item: ChartItem) => unknown) | undefined;
}

/** Those that have something to show. */
export type StatCharts = { [Key in ChartKey]?: StatChart };

export type ChartKey =
  | 'growth'
  | 'modality'
  | 'tags'
  | 'tree'
  | 'index'
  | 'hot'
  | 'activity'
  | 'completeness'
  | 'recency'
  | 'queryTrend'
  | 'recent'
  | 'cloud'
  | 'coverage'
  | 'kbCompare';

export interface ChartInputs {
  stats: StatsAnswer & Partial<Pick<MergedStats, 'kbs'>>;
  /** The documents on the first two levels. */
  tree: Parameters<typeof treeSunburst>[0] | null;
  /** The bases, when the statistics are about all of them. */
  kbs: readonly KbRow[] | null;
  /** The words of the cloud. */
  terms: readonly TermCount[];
  /** In the colours of the dashboard. */
  dash: boolean;
  tr: Tr;
  go: {
    entry(kb: string, id: string): unknown;
    kb(id: string): unknown;
    search(text: string): unknown;
    tag(name: string): unknown;
    month(month: string): unknown;
    modality(modality: string, label: string): unknown;
    all(): unknown;
    top(): unknown;
  };
}

/** A type of document by its name; one that has none stands for itself. */
export function modalityLabel(tr: Tr, modality: string): string {
  // The translator hands back the key itself when it has no text for it, which is how a type
  // without a name is told. The casts are needed because the key is put together at run time.
  const key = `contentType_${modality}` as TextKey;
  const label = (tr as (key: TextKey) => string)(key);
  return label === key ? modality : label;
}

export function buildStatCharts({ stats, tree, kbs, terms, dash, tr, go }: ChartInputs): StatCharts {
  const { store = {}, index = [], hotQueries = [], query = {} } = stats;
  const { entries = 0, tags = [], byModality = {} } = store;
  // A skin may answer with nothing, and then the plain option is drawn as it is.
  const skin = (option: object): object => (dash ? dashChartSkin(option) : statChartSkin(option)) ?? option;
  const hasAny = (values: readonly unknown[]) => values.some((value) => Number(value) > 0);
  const charts: StatCharts = {};

  // The option is a function so that nothing is built for a chart that is not shown. A builder may
  // still answer null, and its key is then missing just as if there were no data.
  function add(key: ChartKey, isShown: boolean, option: () => object | null, pick?: StatChart['pick']): void {
    const built = isShown ? option() : null;
    if (built) charts[key] = { option: skin(built), pick };
  }
  /** Lists are those of one base. */
  const inBase = (pick: StatChart['pick']) => (kbs ? undefined : pick);
  const findText = ({ name }: ChartItem) => go.search(name);
  // Shared by the growth and activity charts. It relies on the names of their items being months,
  // which go on to the filter as they are.
  const byMonth = inBase(({ name }) => go.month(name));

  // Padding yields a row of months even for an empty base, so the length says nothing and the
  // values have to be looked at.
  const months = padMonths(store.byMonth);
  add('growth', hasAny(months.map(({ value }) => value)), () => buildGrowthOption(months), byMonth);

  const types = Object.entries(byModality).filter(([, count]) => count > 0);
  const labelOf = (modality: string) => modalityLabel(tr, modality);
  add(
    'modality',
    types.length > 0,
    () =>
      buildModalityOption(
        types,
        types.reduce((sum, [, count]) => sum + count, 0),
        labelOf,
      ),
    inBase(({ name }) => go.modality(name, labelOf(name))),
  );

  // Sorted from most to least used, cut to the first ten, then turned round, so the builder gets
  // the most used tag last. Cutting after the turn would keep the wrong end.
  const used = tags.filter(({ count }) => count > 0).toSorted((a, b) => b.count - a.count);
  add(
    'tags',
    used.length > 0,
    () => buildTagsOption(used.slice(0, TOP_TAGS).toReversed()),
    inBase(({ name }) => go.tag(name)),
  );

  // With all bases the ring shows one part for each base, otherwise the folders of the tree. A
  // tree that could not be loaded gives no parts, and so no chart.
  const parts = kbs ? kbDistFromStats(kbs) : tree ? treeSunburst(tree) : [];
  add(
    'tree',
    parts.length > 0,
    () => buildTreeOption(parts, { otherLabel: tr('statOther'), dash }),
    // The slice for all that is small leads nowhere.
    ({ id, path }) => (path ? go.kb(path) : id ? go.entry('', id) : undefined),
  );

  // Used by both the index and the coverage chart, so that the same amounts have the same names in
  // each.
  const amounts = { chunks: tr('statChunks'), pending: tr('statPendingLabel'), stale: tr('statStale') };
  add(
    'index',
    index.some(({ chunks, entries: indexed, pending }) => hasAny([chunks, indexed, pending])),
    () => buildIndexOption(index, { ...amounts, entries: tr('statEntries') }),
  );
  add('hot', hotQueries.length > 0, () => buildHotOption(hotQueries, { small: dash }), findText);

  const activity = activitySeries(store.byMonth, store.byUpdatedMonth);
  add(
    'activity',
    hasAny([...activity.created, ...activity.updated]),
    () => buildActivityOption(activity, { created: tr('statCreated'), updated: tr('statUpdated') }),
    byMonth,
  );

  const fields = {
    tags: tr('statHasTags'),
    summary: tr('statHasSummary'),
    links: tr('statHasLinks'),
    attachments: tr('statHasAttachments'),
  };
  // Drawn as soon as there is one document, even if none has tags or a summary: a row of zeros
  // says something here.
  add(
    'completeness',
    entries > 0,
    () => buildCompletenessOption(completenessRows(store, fields), { small: dash }),
    inBase(go.top),
  );

  const ages = { d7: tr('statBucket7'), d30: tr('statBucket30'), d90: tr('statBucket90'), old: tr('statBucketOld') };
  add('recency', entries > 0, () => buildRecencyOption(recencyBuckets(store, ages)), inBase(go.all));

  const days = padDays(query.byDay);
  add('queryTrend', hasAny(days.map(({ value }) => value)), () =>
    buildQueryTrendOption(days, { count: tr('statQueryCount') }),
  );

  // Outside the dashboard no palette is given at all, which leaves the choice to buildCloudOption.
  const palette = dash ? { palette: DASH_CHART_COLORS } : {};
  const asked = recentQueryTerms(query.recent ?? []);
  // The text for a number of hits is asked for with an empty number, which leaves only its words.
  // They then stand between a query and its count in the tooltip.
  const found = tr('statHitsN', { n: '' }).trim();
  // Queries are shown as they were asked, so words that the cloud of terms would drop as saying
  // little are kept.
  add(
    'recent',
    asked.length > 0,
    () => buildCloudOption(asked, { allowAll: true, countSep: ` · ${found} ` }),
    findText,
  );
  add('cloud', terms.length > 0, () => buildCloudOption(terms, { ...palette, hint: tr('indexCloudHint') }), findText);

  add('coverage', entries > 0, () =>
    buildCoverageOption(indexCoverage(stats), { ...amounts, indexed: tr('statEntries') }),
  );

  // A comparison needs at least two bases. With a single base in view the list is empty.
  const bases = kbs ? kbDistFromStats(kbs) : [];
  add(
    'kbCompare',
    bases.length > 1,
    () => buildKbCompareOption(bases),
    ({ path }) => go.kb(path),
  );
  return charts;
}

/**
 * The satisfies clause makes the compiler demand a text for each phase, so a phase added to
 * IndexPhase has to be named here as well.
 */
const PHASES = {
  extract: 'statQueueExtract',
  index: 'statQueueIndex',
  embed: 'statQueueEmbed',
  reindex: 'statQueueReindex',
  rescan: 'statQueueRescan',
  backfill: 'statQueueBackfill',
  reextract: 'statQueueReextract',
  related: 'statQueueRelated',
} as const satisfies Record<IndexPhase, TextKey>;

/** What the indexer is doing. */
export function buildQueueChart(jobs: readonly IndexJobView[], tr: Tr, go: Pick<ChartInputs['go'], 'entry'>) {
  if (jobs.length === 0) return undefined;
  // The colours are read at the moment of the call. Whoever keeps the result has to build it again
  // when the appearance changes.
  const { warn, accent, accent2 } = readStatTheme();
  const looks = {
    phases: Object.fromEntries(Object.entries(PHASES).map(([phase, key]) => [phase, tr(key)])),
    states: {
      failed: tr('statQueueStateFailed'),
      running: tr('statQueueStateRunning'),
      pending: tr('statQueueStatePending'),
    },
    colors: { failed: warn, running: accent, pending: accent2 },
  };
  const option = buildQueueOption(jobs, looks);
  return {
    option: statChartSkin(option) ?? option,
    // A job may come without the id of a document, and a click on it then does nothing.
    pick: ({ kb, id }: ChartItem) => (id ? go.entry(kb, id) : undefined),
  };
}
