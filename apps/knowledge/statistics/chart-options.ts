// The statistics as options of the chart library, without colours: a skin adds them. What a click is to find is on the items.

import { escapeHtml } from '../../../src/common/escape-html.ts';
import type { IndexJobView } from '../../../src/common/knowledge/base.ts';
import type { QueryStats, TermCount } from '../../../src/common/knowledge/records.ts';
import type { KbStats, RetrieverStats } from '../../../src/common/knowledge/statistics.ts';
import { clipLabel } from '../links/related-chart.ts';
import { padMonths, type indexCoverage, type padDays } from './series.ts';

const MAX_HOT = 8;
const MAX_JOBS = 20;
/**
 * The largest are kept, see the sorting in `buildKbCompareOption`.
 */
const MAX_BASES = 10;
/** More months than these can be zoomed. */
const MONTHS_SHOWN = 12;

export type MonthPoint = ReturnType<typeof padMonths>[number];
type Store = Partial<KbStats['store']>;

/** One line each, without those that are empty. The chart library reads a tooltip as HTML. */
const lines = (...texts: (string | false | undefined)[]) =>
  texts.flatMap((text) => (text ? escapeHtml(text) : [])).join('<br/>');

/**
 * Counts are whole numbers; `minInterval` keeps the library from putting ticks such as 0.5 on a
 * short axis.
 */
const counts = { type: 'value', minInterval: 1, axisLabel: { hideOverlap: true } } as const;
const atEnd = { show: true, position: 'right' } as const;
/**
 * Keeps the tooltip inside the chart, so that a narrow panel doesn't cut it off.
 */
const tooltip = { confine: true } as const;
/**
 * Shared by the builders, which spread it and override single sides. Changing it in place would
 * move the other charts too.
 */
const grid = { left: 8, right: 16, top: 16, bottom: 8 };

/** The ticks of an axis that reaches `largest`, in thousands or millions where that makes them short. */
export function valueAxisScale(largest: number) {
  // A negative number counts as 0. For 2500 the divisor is 1000 and `scaled` is 2.5; a third of
  // that is 0.83, which is rounded up to a step of 1. The axis ends at 3.
  const n = Math.max(0, largest);
  const div = n >= 1_000_000 ? 1_000_000 : n >= 1000 ? 1000 : 1;
  const scaled = n / div;
  // Aims at about three steps. The lower bound of 1 keeps `Math.log10` away from 0, where it would
  // give minus infinity.
  const rough = Math.max(scaled, 1) / 3;
  const power = 10 ** Math.floor(Math.log10(rough));
  // The step is rounded up to 1, 2, 5 or 10 times a power of ten. For 7 the rough step is 2.33,
  // which becomes 5, so the ticks are 0, 5 and 10.
  const factor = [1, 2, 5].find((step) => rough / power <= step) ?? 10;
  const step = factor * power;
  // The tiny amount taken off keeps a rounding error from adding a step when the largest value
  // falls exactly on a tick. At least one step remains, so an axis without values still has a
  // length.
  const top = Math.max(1, Math.ceil((scaled - 1e-9) / step)) * step;
  const ticks = Array.from({ length: Math.round(top / step) + 1 }, (_, at) => Number((at * step).toFixed(6)));
  // `step` and `top` are in the original numbers, `ticks` in the divided ones. For 2500 that is a
  // step of 1000 up to 3000, with ticks 0, 1, 2 and 3.
  return { div, unit: div === 1 ? '' : `×${formatExactCount(div)}`, step: step * div, top: top * div, ticks };
}

/**
 * At most three decimals, and converting back to a number drops zeros at the end: 2.500 becomes
 * 2.5.
 */
export const formatAxisTick = (value: number) => (Number.isFinite(value) ? String(Number(value.toFixed(3))) : '0');
/**
 * NaN becomes 0 and decimals are cut off, not rounded: 1234.9 gives 1,234. The grouping is the
 * same in every language of the app.
 */
export const formatExactCount = (value: number) => Math.trunc(value || 0).toLocaleString('en-US');

/**
 * Up to twelve months need only the plain grid. With more, the view opens on the latest twelve: 24
 * months start at 50 percent. Both zooms get the same start so that they agree, and the grid
 * leaves room below for the slider.
 */
function monthZoom(months: number) {
  if (months <= MONTHS_SHOWN) return { grid };
  const start = Math.round(100 - (100 * MONTHS_SHOWN) / months);
  return {
    grid: { ...grid, bottom: 36 },
    dataZoom: [
      { type: 'inside', start },
      { type: 'slider', start, height: 16, bottom: 8 },
    ],
  };
}

/**
 * The grid comes with `monthZoom`, which returns one in either case. A `grid` written after it
 * here would take away the room for the slider.
 */
export function buildGrowthOption(months: readonly MonthPoint[]) {
  return {
    tooltip: { ...tooltip, trigger: 'axis' },
    ...monthZoom(months.length),
    xAxis: { type: 'category', boundaryGap: false, data: months.map(({ month }) => month) },
    yAxis: counts,
    series: [
      {
        type: 'line',
        smooth: true,
        smoothMonotone: 'x',
        symbol: 'circle',
        symbolSize: 6,
        areaStyle: { opacity: 0.18 },
        data: months.map(({ value }) => value),
      },
    ],
  };
}

/** `labelOf` gives a type its name; the item keeps the type itself for a click. */
export function buildModalityOption(
  pairs: readonly (readonly [modality: string, count: number])[],
  total: number,
  labelOf = (modality: string) => modality,
) {
  // `total` is given by the caller and not added up from the pairs, while the percentages come
  // from the library and refer to the pairs alone.
  return {
    tooltip: {
      ...tooltip,
      formatter: ({ name = '', value = 0, percent = 0 }) => lines(`${labelOf(name)}: ${value} (${percent}%)`),
    },
    title: {
      text: String(total),
      left: 'center',
      top: '54%',
      textVerticalAlign: 'middle',
      textStyle: { fontSize: 20, fontWeight: 'bold' },
    },
    series: [
      {
        type: 'pie',
        radius: ['48%', '72%'],
        center: ['50%', '54%'],
        // The name of a type that most documents have stands in a corner, where there is room, not below the ring.
        startAngle: 45,
        avoidLabelOverlap: true,
        label: { formatter: ({ name = '' }) => labelOf(name) },
        labelLine: { length: 8, length2: 4 },
        data: pairs.map(([name, value]) => ({ name, value })),
      },
    ],
  };
}

export function buildTagsOption(tags: readonly { name: string; count: number }[]) {
  // The leading 0 covers an empty list, for which `Math.max` would give minus infinity. The axis
  // gets its limits in original numbers and only its labels are divided: with a largest count of
  // 2500 they read 0 to 3 beside ×1,000, while the bars show the exact count.
  const { div, unit, step, top } = valueAxisScale(Math.max(0, ...tags.map(({ count }) => count)));
  return {
    tooltip,
    grid: { ...grid, right: unit ? 64 : 40 },
    xAxis: {
      type: 'value',
      min: 0,
      max: top,
      interval: step,
      axisLabel: { formatter: (value: number) => formatAxisTick(value / div) },
      name: unit,
      nameLocation: 'end',
      nameGap: 4,
      nameTextStyle: { align: 'left', verticalAlign: 'top', padding: [14, 0, 0, 0] },
    },
    yAxis: { type: 'category', data: tags.map(({ name }) => name), axisLabel: { width: 90, overflow: 'truncate' } },
    series: [
      {
        type: 'bar',
        barMaxWidth: 18,
        label: { ...atEnd, formatter: ({ value = 0 }) => formatExactCount(value) },
        data: tags.map(({ count }) => count),
      },
    ],
  };
}

export type IndexLabels = Record<'chunks' | 'entries' | 'pending' | 'stale', string>;

export function buildIndexOption(index: readonly RetrieverStats[], labels: IndexLabels) {
  // Field of the retriever and key of its label. The order matters: the first two are always
  // shown, which the filters below decide by position.
  const fields = [
    ['chunks', 'chunks'],
    ['entries', 'entries'],
    ['pending', 'pending'],
    ['staleSegments', 'stale'],
  ] as const;
  // Pending and stale get bars only if some retriever has more than 0 of them; otherwise they
  // would take up room and a place in the legend for nothing.
  const shown = fields.filter(([field], at) => at < 2 || index.some((retriever) => (retriever[field] ?? 0) > 0));
  return {
    tooltip: {
      ...tooltip,
      trigger: 'axis',
      axisPointer: { type: 'shadow' },
      // With the trigger `axis` the library hands over a list with one item for each series. All
      // of them point to the same retriever, so the first is enough.
      formatter([hovered]: { dataIndex: number }[]): string {
        const { type, model, dims, ...own } = index[hovered?.dataIndex ?? 0] ?? { type: '' };
        // Other than for the bars, a pending or stale count of 0 is told here, as long as the
        // retriever reports the field at all.
        const told = fields.filter(([field], at) => at < 2 || own[field] !== undefined);
        return lines(
          type || '?',
          ...told.map(([field, label]) => `${labels[label]}: ${own[field] ?? 0}`),
          model,
          dims ? `${dims}d` : '',
        );
      },
    },
    legend: { top: 0 },
    grid: { ...grid, top: 36 },
    xAxis: { type: 'category', data: index.map(({ type }) => type || '?') },
    yAxis: counts,
    series: shown.map(([field, label]) => ({
      type: 'bar',
      name: labels[label],
      barMaxWidth: 36,
      data: index.map((retriever) => retriever[field] ?? 0),
    })),
  };
}

export function buildHotOption(queries: QueryStats['hot'], { small = false } = {}) {
  // Nothing is sorted here: the caller has to pass the most frequent queries first. The inverted
  // axis then puts the first one at the top.
  const shown = queries.slice(0, MAX_HOT);
  return {
    tooltip,
    grid: { ...grid, right: small ? 24 : 40 },
    xAxis: { ...counts, show: !small },
    yAxis: {
      type: 'category',
      inverse: true,
      data: shown.map(({ query }) => query),
      axisLabel: {
        width: small ? 64 : 90,
        overflow: 'truncate',
        // What was pasted may have several lines.
        formatter: (query: string) => query.replace(/\s+/g, ' '),
      },
    },
    series: [{ type: 'bar', barMaxWidth: 18, label: atEnd, data: shown.map(({ count }) => count) }],
  };
}

/**
 * A phase may lack a name and is then shown as it is. States and colours have to be complete,
 * since there is no fallback for them.
 */
export interface QueueLooks {
  phases: Readonly<Partial<Record<string, string>>>;
  states: Readonly<Record<IndexJobView['state'], string>>;
  colors: Readonly<Record<IndexJobView['state'], string>>;
}

function progressOf({ done = 0, total = 0 }: Partial<IndexJobView>) {
  // Written this way the test also catches NaN. Null means that the amount is unknown, which is
  // not the same as 0 percent.
  if (!(total > 0)) return null;
  // Kept between 0 and 1, so a job that reports 120 of 100 fills its bar and no more.
  const share = Math.min(Math.max(0, done), total) / total;
  const percent = share * 100;
  // Small shares don't look like a standstill: 1 of 200 gives 0.5%, 1 of 2000 gives <0.1%, and
  // only a true zero gives 0%.
  const few = percent >= 0.1 ? percent.toFixed(1) : '<0.1';
  const text = percent >= 1 ? String(Math.min(100, Math.round(percent))) : percent > 0 ? few : '0';
  // Multiplying the share by the total gives back the limited amount, so 120 of 100 reads 100 /
  // 100.
  return { share, text: `${text}%`, detail: `${Math.round(share * total)} / ${total}` };
}

export function buildQueueOption(jobs: readonly IndexJobView[], { phases, states, colors }: QueueLooks) {
  // `amount` collects the remaining fields, from which `progressOf` takes `done` and `total`.
  const bars = jobs.slice(0, MAX_JOBS).map(({ kb, id, title, phase, state, error, ...amount }) => {
    const phaseName = phases[phase] ?? phase;
    // A job without a title goes by the name of its phase.
    const name = title.trim() || phaseName;
    const done = progressOf(amount);
    // The phase isn't told twice. With the phase name Reading, a job with a title says Reading
    // 40%, and one that is itself called Reading says just 40%. Without a known amount the text is
    // empty and the bar is drawn at full length.
    const progress = done ? (name === phaseName ? done.text : `${phaseName} ${done.text}`) : '';
    return {
      name,
      value: done?.share ?? 1,
      // A job for a whole base leads to no entry.
      id: id.trim() === '*' ? '' : id.trim(),
      kb,
      phase,
      state,
      error,
      progress,
      detail: done?.detail ?? '',
      itemStyle: { color: colors[state], borderRadius: [0, 6, 6, 0] },
    };
  });
  // The library passes the item of a bar back to the formatters, so the extra fields on it can be
  // read there.
  type Bar = (typeof bars)[number];
  return {
    tooltip: {
      ...tooltip,
      formatter: ({ data }: { data: Bar }) =>
        lines(data.name, data.progress, data.detail, states[data.state], data.error),
    },
    grid: { ...grid, right: 96 },
    xAxis: { type: 'value', min: 0, max: 1, show: false },
    yAxis: {
      type: 'category',
      inverse: true,
      data: bars.map(({ name }) => clipLabel(name, 18)),
      axisTick: { show: false },
      axisLine: { show: false },
    },
    series: [
      {
        type: 'bar',
        barMaxWidth: 18,
        showBackground: true,
        backgroundStyle: { color: 'rgba(128,128,128,.12)', borderRadius: [0, 6, 6, 0] },
        label: { ...atEnd, formatter: ({ data }: { data: Bar }) => data.progress },
        data: bars,
      },
    ],
  };
}

/** The months of both, with a value of each. */
export function activitySeries(
  byMonth: Store['byMonth'] = {},
  byUpdatedMonth: Store['byUpdatedMonth'] = {},
  now = new Date(),
) {
  // The two maps are merged for their months only. Where both have the same month one value
  // overwrites the other, which does no harm because `valuesOf` reads each map again.
  const months = padMonths({ ...byMonth, ...byUpdatedMonth }, MONTHS_SHOWN, now).map(({ month }) => month);
  // A month that is missing from a map, or whose value isn't a number, counts as 0. Both lists
  // therefore match `months` in length and order.
  const valuesOf = (map: Readonly<Record<string, number>>) => months.map((month) => Number(map[month]) || 0);
  return { months, created: valuesOf(byMonth), updated: valuesOf(byUpdatedMonth) };
}

export function buildActivityOption(
  { months, created, updated }: ReturnType<typeof activitySeries>,
  labels: Record<'created' | 'updated', string>,
) {
  const line = { type: 'line', smooth: true, smoothMonotone: 'x', symbolSize: 7 };
  // Kept apart because the grid is needed twice: spread again after `zoom`, it gets its top for
  // the legend without losing the bottom for the slider.
  const zoom = monthZoom(months.length);
  return {
    animationDuration: 900,
    tooltip: { ...tooltip, trigger: 'axis' },
    legend: { top: 0 },
    ...zoom,
    grid: { ...zoom.grid, top: 36 },
    xAxis: { type: 'category', boundaryGap: false, data: months },
    yAxis: counts,
    series: [
      { ...line, name: labels.created, symbol: 'circle', areaStyle: { opacity: 0.08 }, data: created },
      { ...line, name: labels.updated, symbol: 'diamond', lineStyle: { type: 'dashed' }, data: updated },
    ],
  };
}

export function completenessRows(
  { entries = 0, tagged = 0, withSummary = 0, withLinks = 0, withAttachments = 0 }: Store,
  labels: Record<'tags' | 'summary' | 'links' | 'attachments', string>,
) {
  // The keys have to be those of `labels`, since the names are looked up by them.
  const amounts = { tags: tagged, summary: withSummary, links: withLinks, attachments: withAttachments };
  // Whole percentages of all entries: 3 of 8 is 37.5 and becomes 38. Without entries it is 0
  // instead of a division by zero.
  return Object.entries(amounts).map(([key, count]) => ({
    key,
    name: labels[key as keyof typeof labels],
    count,
    pct: entries > 0 ? Math.round((count * 100) / entries) : 0,
  }));
}

/** In a small panel the names stand at its corners, where there is room for them. */
export function buildCompletenessOption(rows: ReturnType<typeof completenessRows>, { small = false } = {}) {
  // Each axis runs from 0 to 100, so the shape shows true shares and isn't stretched to the
  // largest of them.
  const indicator = rows.map(({ name }) => ({ name, min: 0, max: 100 }));
  const place = small ? { radius: '48%', startAngle: 45, axisNameGap: 4 } : { radius: '62%' };
  return {
    tooltip: {
      ...tooltip,
      // The radar has a single item that holds all the values, so the tooltip lists every row,
      // whatever corner is hovered.
      formatter: () => lines(...rows.map(({ name, count, pct }) => `${name}: ${count} (${pct}%)`)),
    },
    radar: { ...place, splitNumber: 4, splitArea: { show: false }, indicator },
    series: [{ type: 'radar', data: [{ name: '%', value: rows.map(({ pct }) => pct), areaStyle: { opacity: 0.25 } }] }],
  };
}

/** When documents were last changed. */
export function recencyBuckets(
  { entries = 0, recent7 = 0, recent30 = 0, stale90 = 0 }: Store,
  labels: Record<'d7' | 'd30' | 'd90' | 'old', string>,
) {
  // `recent30` includes the last seven days, which are taken off so that no entry counts twice.
  const d30 = Math.max(0, recent30 - recent7);
  // The third group is what remains. With 20 entries, 3 in seven days, 8 in thirty and 5 stale,
  // the groups are 3, 5, 7 and 5, again 20 in all. Figures that don't fit together give 0, not a
  // negative bar.
  const amounts = { d7: recent7, d30, d90: Math.max(0, entries - recent7 - d30 - stale90), old: stale90 };
  return Object.entries(amounts).map(([key, value]) => ({ key, name: labels[key as keyof typeof labels], value }));
}

export function buildRecencyOption(buckets: ReturnType<typeof recencyBuckets>) {
  return {
    tooltip,
    grid: { ...grid, top: 28 },
    xAxis: {
      type: 'category',
      data: buckets.map(({ name }) => name),
      // Each has its name, if need be in two lines.
      axisLabel: { interval: 0, width: 68, overflow: 'break' },
    },
    yAxis: counts,
    series: [
      {
        type: 'bar',
        barMaxWidth: 42,
        label: { show: true, position: 'top' },
        data: buckets.map(({ value }) => value),
      },
    ],
  };
}

/** One value a day, such as searches or views. */
export function buildQueryTrendOption(days: ReturnType<typeof padDays>, { count }: { count: string }) {
  // Labels stand at every fifth day and leave out the year: 2026-09-15 reads 09-15.
  return {
    tooltip: { ...tooltip, trigger: 'axis' },
    grid,
    xAxis: {
      type: 'category',
      boundaryGap: false,
      data: days.map(({ day }) => day),
      axisLabel: { interval: 4, formatter: (day: string) => day.slice(5) },
    },
    yAxis: counts,
    series: [
      {
        type: 'line',
        name: count,
        smooth: true,
        smoothMonotone: 'x',
        showSymbol: false,
        lineStyle: { width: 2 },
        areaStyle: { opacity: 0.22 },
        data: days.map(({ value }) => value),
      },
    ],
  };
}

/** Queries as words of a cloud, each once in its newest form. */
export function recentQueryTerms(rows: readonly { query: string; hits?: number }[]): TermCount[] {
  // The first row of a term wins, so the rows have to come newest first. The map keeps that order
  // for the result.
  const terms = new Map<string, TermCount>();
  for (const { query, hits = 0 } of rows) {
    const term = query.replace(/\s+/g, ' ').trim();
    // Case and spacing don't make a new term, but the spelling of the first row is what gets
    // shown.
    const key = term.toLowerCase();
    // The count is the number of hits of that one row, not how often it was asked. It is at least
    // 1, so that a query without hits still has a weight in the cloud.
    if (term && !terms.has(key)) terms.set(key, { term, count: Math.max(1, hits) });
  }
  return [...terms.values()];
}

export function buildCoverageOption(
  { ratio, indexed, total, pending, stale, model }: ReturnType<typeof indexCoverage>,
  labels: Record<'indexed' | 'pending' | 'stale', string>,
) {
  // Put together once, as the text doesn't depend on what is hovered. Pending and stale are told
  // only when there are some.
  const told = lines(
    `${labels.indexed}: ${indexed} / ${total}`,
    pending > 0 && `${labels.pending}: ${pending}`,
    stale > 0 && `${labels.stale}: ${stale}`,
    model,
  );
  // Two waves: the second lies 0.08 lower, but not below 0, so a ratio of 0.75 gives 0.75 and
  // 0.67. The label shows the first, as 75%.
  return {
    tooltip: { ...tooltip, formatter: () => told },
    series: [
      {
        type: 'custom',
        renderItem: 'liquidFill',
        coordinateSystem: 'none',
        itemPayload: {
          radius: '78%',
          amplitude: 6,
          waveLength: '70%',
          outline: { borderDistance: 3, itemStyle: { borderWidth: 2 } },
          backgroundStyle: { color: 'transparent' },
          label: { formatter: `${Math.round(ratio * 100)}%`, fontSize: 26, fontWeight: 'bold' },
        },
        data: [ratio, Math.max(0, ratio - 0.08)],
      },
    ],
  };
}

export function buildKbCompareOption(rows: readonly { name: string; path: string; value: number }[]) {
  // Sorted from small to large and cut from the end, which keeps the largest ten. A category axis
  // starts at the bottom, so the largest stands at the top. `toSorted` leaves the caller's list as
  // it was, and the rows stay whole, with the `path` that a click needs.
  const shown = rows.toSorted((a, b) => a.value - b.value).slice(-MAX_BASES);
  return {
    tooltip,
    grid: { ...grid, right: 48 },
    xAxis: counts,
    yAxis: { type: 'category', data: shown.map(({ name }) => clipLabel(name, 14)) },
    series: [{ type: 'bar', barMaxWidth: 22, label: atEnd, data: shown }],
  };
}
