/*
 * Keeps a chart record consistent when its kind, data or switches change, and supplies the record
 * of a new chart. `syncV2` is the way in: it changes the record in place and returns it, rebuilds
 * the groups when told of a different previous kind, then repairs group membership, x values,
 * bubble sizes, gridlines and labels. Callers change the record first and call it afterwards;
 * calling it again keeps what is already filled in.
 */
import type { Theme } from '../drawing/model.ts';
import { t } from '../page/i18n.ts';
import { autoColor } from './colors.ts';
import type { ChartGroup, ChartRecord } from './model.ts';

/** The group of a chart that has just become one of this kind. It takes over what suits it from the one before. */
export function groupForKind(kind: string, previous?: ChartGroup): ChartGroup {
  const si: number[] = [];
  const grouping = kind.endsWith('Pct') ? 'percentStacked' : kind.endsWith('Stacked') ? 'stacked' : null;
  if (/^(?:col|bar)/.test(kind)) {
    const bars = previous?.type === 'bar' ? previous : null;
    // Stacked bars overlap by 100, which would hide clustered ones behind each other, so that
    // value is not carried over. From "colStacked" to "col" the overlap falls to 0, while the gap
    // stays.
    const overlap = bars && !/stacked/i.test(bars.grouping ?? '') ? (bars.overlap ?? 0) : 0;
    return {
      si,
      type: 'bar',
      dir: kind.startsWith('bar') ? 'bar' : 'col',
      grouping: grouping ?? 'clustered',
      gap: bars?.gap ?? 150,
      overlap: grouping ? 100 : overlap,
    };
  }
  if (kind.startsWith('line')) return { si, type: 'line', grouping: 'standard', marker: kind === 'lineMarkers' };
  if (kind.startsWith('area')) return { si, type: 'area', grouping: grouping ?? 'standard' };
  if (kind === 'pie' || kind === 'doughnut') {
    // With `||` a hole of 0, as a pie has, also becomes 50; otherwise a doughnut made from a pie
    // would have no hole.
    const hole = kind === 'pie' ? 0 : previous?.hole || 50;
    return { si, type: kind, vary: true, firstAng: previous?.firstAng ?? 0, hole };
  }
  if (kind.startsWith('radar')) return { si, type: 'radar', radarStyle: kind === 'radarFilled' ? 'filled' : 'marker' };
  if (kind === 'bubble') return { si, type: 'bubble', bubbleScale: 100 };
  return { si, type: 'scatter', scatterStyle: 'lineMarker' };
}

const isRound = (kind: string) => kind === 'pie' || kind === 'doughnut';

function changeKind(chart: ChartRecord, theme?: Theme): void {
  const { kind, series, cats, style } = chart;
  // The first group has to be read before the list is replaced, as it hands on its gap, overlap,
  // angle or hole. Combined charts lose their other groups.
  const group = groupForKind(kind, chart.groups?.[0]);
  group.si = series.map((_, i) => i);
  chart.groups = [group];
  for (const one of series) {
    one.g = 0;
    delete one.overlay;
    if (kind === 'line') one.marker = { ...one.marker, sym: 'none' };
    if (kind === 'lineMarkers' && one.marker?.sym === 'none') {
      // Takes away just the symbol "none", so that the marker's size and colours survive a change
      // from "line" to "lineMarkers".
      const { sym, ...rest } = one.marker;
      one.marker = rest;
    }
  }
  // A single group is left and it uses the first axes, so the second pair has nothing to show.
  delete chart.ax?.v2;
  delete chart.ax?.c2;
  if (isRound(kind)) chart.pieColors = cats.map((_, i) => autoColor(i, cats.length, style, theme));
}

/** The x value that a category stands for; null for a word. */
function categoryNumber(cat: string): number | null {
  // `Number('')` is 0, so an empty category has to be caught first.
  const number = cat.trim() === '' ? NaN : Number(cat);
  return Number.isFinite(number) ? number : null;
}

/** Names a category anew. Points that stand at its number go along, and those with another x value stay. */
export function setCategory({ cats, series }: ChartRecord, i: number, text: string): void {
  const before = categoryNumber(cats[i] ?? '');
  // A point without an x value counts as standing at its category. Renaming "2" to "2.5" moves an
  // x of 2 and leaves one of 20; a word as the new name turns the x value into null.
  for (const { xs } of series) if (xs && (xs[i] ?? before) === before) xs[i] = categoryNumber(text);
  cats[i] = text;
}

/** Makes everything in a record agree again after a change. */
export function syncV2(chart: ChartRecord, previousKind?: string, theme?: Theme): ChartRecord {
  if (chart.v !== 2) return chart;
  const { kind, series, cats } = chart;
  if (previousKind !== undefined && previousKind !== kind) changeKind(chart, theme);
  const groups = (chart.groups ??= [groupForKind(kind)]);
  // Places beyond the end go first, so that the next step can tell which series are in no group
  // and add them to the first one.
  for (const group of groups) group.si = group.si.filter((i) => i < series.length);
  series.forEach((one, i) => {
    if (groups.some(({ si }) => si.includes(i))) return;
    one.g = 0;
    one.idx ??= i;
    groups[0]?.si.push(i);
  });

  if (kind === 'scatter' || kind === 'bubble') {
    const numbers = cats.map(categoryNumber);
    // Each series may have x values of its own, of which the categories are only the longest list.
    if (numbers.every((number) => number !== null)) for (const one of series) one.xs ??= [...numbers];
    if (kind === 'bubble') for (const one of series) one.sizes ??= one.vals.map(() => 1);
  }
  // Values may have been added since the sizes were set; the new points get size 1.
  for (const { vals, sizes } of series) while (sizes && sizes.length < vals.length) sizes.push(1);

  const ax = (chart.ax ??= {});
  if (chart.gridY === false) delete ax.v?.grid;
  else if (ax.v) ax.v.grid ??= {};
  else if (chart.gridY) ax.v = { grid: {} };

  for (const one of series) {
    // Switching labels off discards their settings, so switching them on again starts from the
    // default: percentages for pies and doughnuts, values elsewhere.
    if (!chart.labels) delete one.lbl;
    else one.lbl ??= isRound(kind) ? { showPercent: true } : { showVal: true };
  }
  if (!chart.title) delete chart.titleTx;
  return chart;
}

/** The theme's colour for text, so much of it. */
const shaded = (c: string, share: number) => ({
  c,
  ref: {
    scheme: 'tx1',
    mods: [
      { name: 'lumMod', val: share },
      { name: 'lumOff', val: 100_000 - share },
    ],
  },
});

/** What a new chart shows. */
export function sample(): ChartRecord {
  // A row is a series and a column a category, so the third series ends with 5 at the fourth
  // category.
  const values = [
    [4.3, 2.5, 3.5, 4.5],
    [2.4, 4.4, 1.8, 2.8],
    [2, 2, 3, 5],
  ];
  const series = values.map((vals, i) => ({ name: t('Series {0}', i + 1), vals }));
  const cats = [1, 2, 3, 4].map((n) => t('Category {0}', n));
  // No previous kind is given: `syncV2` finds no groups, makes a clustered column group and puts
  // places 0, 1 and 2 in it.
  return syncV2({
    v: 2,
    kind: 'col',
    title: '',
    titleFont: { sz: 14, b: false },
    legend: 'b',
    gridY: true,
    labels: false,
    cats,
    series,
    fsz: 10,
    font: { fill: { t: 'solid', a: 1, ...shaded('#595959', 65_000) } },
    ax: {
      c: { tick: 'none' },
      v: {
        grid: { line: { w: 0.75, dash: 'solid', ...shaded('#D9D9D9', 15_000) } },
        line: { t: 'none', w: 0 },
        tick: 'none',
      },
    },
  });
}
