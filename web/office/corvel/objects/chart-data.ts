/*
 * Turns a range of cells into chart series, and series back into a range. arrangementOf guesses
 * from the outer cells whether series run down or across and where names stand; seriesOf takes
 * such an arrangement and writes absolute references for values, names and points. Going back,
 * sourceOf joins the references of a chart into one range and accepts it only if seriesOf would
 * build the same places again, so a change to one of them affects the other.
 */
import type { ChartSeries } from '../../suite/charts/model.ts';
import { isDate } from '../../../../src/common/number-formats/format-kind.ts';
import type { SheetRange } from '../model/ranges.ts';
import type { Sheet, Workbook } from '../model/workbook.ts';
import { t } from '../../suite/page/i18n.ts';
import { absoluteName } from '../formula/absolute-name.ts';

const MOST_SERIES = 255;

export interface ChartSource {
  sheet: Sheet;
  range: SheetRange;
}

export interface Arrangement {
  /** Each column is a series; otherwise each row. */
  columns: boolean;
  /** The first row, or column, names the series. */
  names: boolean;
  /** The first column, or row, names the points. */
  cats: boolean;
}

/** The cells that a text like "Sheet1!$A$1:$C$5" names. */
export function sourceFrom(wb: Workbook, text: string): ChartSource | null {
  // Just the first area counts when the text names several.
  const [found] = wb.calculator?.ranges(text.trim().replace(/^=/, ''), { sheet: wb.activeSheet, r: 0, c: 0 }) ?? [];
  return found ?? null;
}

/** How the cells of a range are most likely meant. */
export function arrangementOf({ sheet, range }: ChartSource): Arrangement {
  const { r1, c1, r2, c2 } = range;
  // A date is stored as a number, so the cell's format tells it from data.
  const isLabel = (r: number, c: number) => {
    const cell = sheet.get(r, c);
    return typeof cell?.v === 'string' || (typeof cell?.v === 'number' && isDate(sheet.styleOf(r, c, cell).code));
  };
  // An empty corner turns on both names and points. A filled one could head either, so the far end
  // of the row or column decides.
  const isCornerFree = (sheet.get(r1, c1)?.v ?? null) === null;
  const firstRow = c2 > c1 && r2 > r1 && (isCornerFree || isLabel(r1, c2));
  const firstColumn = r2 > r1 && c2 > c1 && (isCornerFree || isLabel(r2, c1));
  // A1:C5 with an empty corner leaves 4 rows and 2 columns of data: two series of four points. A
  // tie goes to columns.
  const [rows, columns] = [r2 - r1 + 1 - Number(firstRow), c2 - c1 + 1 - Number(firstColumn)];
  const inColumns = rows >= columns;
  // A single column fails both tests above, yet a label on top still names its one series.
  const isAlone = r2 > r1 && c1 === c2 && isLabel(r1, c1);
  return {
    columns: inColumns,
    names: inColumns ? firstRow || isAlone : firstColumn,
    cats: inColumns ? firstColumn : firstRow,
  };
}

/** The series of a range, which keep the looks of those before them. */
export function seriesOf(
  { sheet, range }: ChartSource,
  arrangement: Arrangement,
  old: readonly ChartSeries[] = [],
): ChartSeries[] {
  const { columns, names, cats } = arrangement;
  const { r1, c1, r2, c2 } = range;
  // A1:C5 in columns, with names and points, starts at column B and row 2: the first series has
  // values B2:B5, name B1 and points A2:A5.
  const first = columns ? c1 + Number(cats) : r1 + Number(cats);
  const last = Math.min(columns ? c2 : r2, first + MOST_SERIES - 1);
  const [from, to] = columns ? [r1 + Number(names), r2] : [c1 + Number(names), c2];
  const line = (at: number, start: number, end: number) =>
    absoluteName(sheet, columns ? { r1: start, r2: end, c1: at, c2: at } : { r1: at, r2: at, c1: start, c2: end });
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => {
    const at = first + i;
    const { was: _was, ...look } = old[i] ?? { name: t('Series {0}', i + 1), vals: [] };
    // The new refs replace the old ones whole, so a name reference that the arrangement no longer
    // has goes away.
    return {
      ...look,
      ...(old[i]?.was !== undefined && { was: old[i].was }),
      refs: {
        vals: line(at, from, to),
        ...(names && { name: line(at, from - 1, from - 1) }),
        ...(cats && { cats: line(first - 1, from, to) }),
      },
    };
  });
}

/** The one range that all series of a chart come from; null when they were chosen one by one. */
export function sourceOf(
  wb: Workbook,
  series: readonly ChartSeries[],
): { source: ChartSource; arrangement: Arrangement } | null {
  const texts = series.flatMap(({ refs = {} }) => Object.values(refs));
  const found = texts.flatMap((text) => sourceFrom(wb, text) ?? []);
  const [first] = found;
  if (!first || found.length < texts.length || found.some(({ sheet }) => sheet !== first.sheet)) return null;
  // The box may cover cells that no series uses. Values in B and D alone give B:D, which makes
  // three series instead of two, and the comparison below turns it down.
  const range = found.reduce(
    (sum, { range: { r1, c1, r2, c2 } }) => ({
      r1: Math.min(sum.r1, r1),
      c1: Math.min(sum.c1, c1),
      r2: Math.max(sum.r2, r2),
      c2: Math.max(sum.c2, c2),
    }),
    first.range,
  );
  const source = { sheet: first.sheet, range };
  const refs = series[0]?.refs ?? {};
  const vals = refs.vals === undefined ? null : sourceFrom(wb, refs.vals)?.range;
  if (!vals) return null;
  // Values of one cell each don't show a direction: several series are read as columns, a lone one
  // as a row.
  const columns = vals.c1 === vals.c2 && (vals.r2 > vals.r1 || series.length > 1);
  const arrangement = { columns, names: refs.name !== undefined, cats: refs.cats !== undefined };
  // Compares ranges, not texts, so two spellings of the same cells are equal.
  const places = (list: readonly ChartSeries[]) =>
    JSON.stringify(
      list.map(({ refs: own = {} }) =>
        ['name', 'vals', 'cats'].map((key) => sourceFrom(wb, own[key as 'vals'] ?? '')?.range ?? null),
      ),
    );
  return places(seriesOf(source, arrangement)) === places(series) ? { source, arrangement } : null;
}
