import { chartIn } from '../../suite/charts/document-charts.ts';
import type { ChartRecord, ChartSeries } from '../../suite/charts/model.ts';
import { render } from '../../suite/charts/paint/chart.ts';
import { isXy } from '../../suite/charts/write/data-workbook.ts';
import { changeCharts } from '../../suite/drawing/edit/records.ts';
import type { ChartObject, DrawingObject } from '../../suite/drawing/model.ts';
import type { CellValue } from '../model/cell.ts';
import { shownText } from '../model/shown-text.ts';
import type { Sheet, Workbook } from '../model/workbook.ts';
import { currentText } from '../structure/kept-references.ts';

interface Listed {
  sheet: Sheet;
  r: number;
  c: number;
  v: CellValue;
}

/** No chart shows more points of a series. */
const MOST_POINTS = 32_000;
/** More than these can't be told apart, and take long to draw. */
const MOST_DRAWN = 6000;

/** The cells that a reference names, in order. Hidden rows and columns are left out, as charts do. */
function cellsOf(wb: Workbook, text: string): Listed[] | null {
  const place = { sheet: wb.activeSheet, r: 0, c: 0 };
  const areas = wb.calculator?.ranges(text, place) ?? [];
  if (areas.length === 0) return null;
  const listed: Listed[] = [];
  for (const { sheet, range } of areas) {
    const [r2, c2] = [
      Math.min(range.r2, Math.max(range.r1, sheet.rows.length - 1)),
      Math.min(range.c2, range.c1 + MOST_POINTS),
    ];
    for (let { r1: r } = range; r <= r2 && listed.length < MOST_POINTS; r++) {
      if (sheet.rows[r]?.hidden || sheet.rows[r]?.filtered) continue;
      for (let { c1: c } = range; c <= c2; c++) {
        if (!sheet.column(c)?.hidden) listed.push({ sheet, r, c, v: sheet.get(r, c)?.v ?? null });
      }
    }
  }
  return listed;
}

const textOf = ({ sheet, r, c }: Listed): string => shownText(sheet, r, c);

const numbers = (cells: readonly Listed[]): (number | null)[] =>
  cells.map(({ v }) => (typeof v === 'number' ? v : v === null || typeof v === 'object' ? null : 0));

/** A chart as it is drawn: of very many points, as many as can be seen. */
export function drawnChart(chart: ChartRecord): ChartRecord {
  const step = Math.ceil((chart.series.length * chart.cats.length) / MOST_DRAWN);
  if (step <= 1) return chart;
  const thin = <T>(list: readonly T[]): T[] => list.filter((_, i) => i % step === 0);
  const series = chart.series.map((one) => ({
    ...one,
    vals: thin(one.vals),
    ...(one.xs && { xs: thin(one.xs) }),
    ...(one.sizes && { sizes: thin(one.sizes) }),
  }));
  return { ...chart, cats: thin(chart.cats), series };
}

/** The chart of an object with what its cells hold now, and with the references as they are by now. */
export function liveChart(wb: Workbook, object: ChartObject): ChartRecord | null {
  const own = object.chart as ChartRecord | undefined;
  const chart = own ?? (wb.pkg && object.part ? chartIn(wb.pkg, object.part, wb.theme ?? undefined) : null);
  if (!chart) return null;
  const refsOf = ({ refs = {} }: ChartSeries): NonNullable<ChartSeries['refs']> =>
    own
      ? refs
      : Object.fromEntries(Object.entries(refs).map(([key, text]) => [key, currentText(wb, object.part, text)]));
  let cats: readonly Listed[] | null = null;
  // All series have the same names for their points.
  const known = new Map<string, Listed[] | null>();
  const listed = (text: string | undefined): Listed[] | null => {
    if (text === undefined) return null;
    const cells = known.get(text) ?? cellsOf(wb, text);
    known.set(text, cells);
    return cells;
  };
  const series = chart.series.map((one): ChartSeries => {
    const refs = refsOf(one);
    const [name, vals, labels, sizes] = [refs.name, refs.vals, refs.cats, refs.sizes].map(listed);
    cats ??= labels ?? null;
    return {
      ...one,
      refs,
      ...(name && { name: name.map(textOf).join(' ') }),
      ...(vals && { vals: numbers(vals) }),
      ...(sizes && { sizes: numbers(sizes) }),
      ...(labels && isXy(chart, one) && { xs: pointsOf(labels) }),
    };
  });
  const found = cats as readonly Listed[] | null;
  const most = Math.max(0, ...series.map(({ vals }) => vals.length));
  const format = found && numberFormat(found);
  const names = found?.map(format ? ({ v }) => String(v ?? '') : textOf) ?? [...chart.cats];
  // Without names, the points are counted.
  while (names.length < most) names.push(String(names.length + 1));
  const isSame = !found && names.length === chart.cats.length;
  return { ...chart, series, cats: isSame ? chart.cats : names, ...(format && { catFormat: format }) };
}

/** What a chart shows now, on the screen and on paper. */
export function paintChart(wb: Workbook, object: ChartObject): Element | null {
  const chart = liveChart(wb, object);
  return chart && render(drawnChart(chart), object.w, object.h, wb.theme ?? undefined);
}

/** How names that are all numbers are shown. An axis may show them in its own way, and keeps dates apart by their days. */
function numberFormat(cells: readonly Listed[]): string | undefined {
  const first = cells.find(({ v }) => v !== null);
  if (!first || cells.some(({ v }) => v !== null && typeof v !== 'number')) return undefined;
  return first.sheet.styleOf(first.r, first.c).code;
}

/** Points stand one after the other when any of their x values is a word. */
function pointsOf(labels: readonly Listed[]): (number | null)[] {
  const isCounted = labels.some(({ v }) => typeof v === 'string') || !labels.some(({ v }) => typeof v === 'number');
  return isCounted ? labels.map((_, i) => i + 1) : numbers(labels);
}

/** A copy whose charts are no longer those of the file: no two objects may show the same part. */
export function withOwnCharts(wb: Workbook, object: DrawingObject): DrawingObject {
  return changeCharts(object, (one) => {
    const chart = liveChart(wb, one);
    return chart ? { ...one, chart } : one;
  });
}

/** An object from another document, whose charts keep their values: the cells that they named are not here. */
export function withoutCells(object: DrawingObject): DrawingObject {
  if (object.kind === 'group') return { ...object, items: object.items.map(withoutCells) };
  const chart = object.kind === 'chart' ? (object.chart as ChartRecord | undefined) : undefined;
  if (!chart) return object;
  const series = chart.series.map(({ refs: _, ...one }) => one);
  return { ...(object as ChartObject), chart: { ...chart, series } };
}
