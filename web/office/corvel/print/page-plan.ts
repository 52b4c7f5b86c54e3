import { PX_PER_PT } from '../../suite/core/units.ts';
import { placedObject } from '../grid/sheet-drawing.ts';
import { roughWidth } from '../grid/fonts.ts';
import { cssOf, type Looks } from '../grid/looks.ts';
import type { Lengths, SheetMetrics } from '../grid/metrics.ts';
import type { SheetRange } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';
import { paperSize } from './paper.ts';

/** A page of paper: which cells are on it, and how large. */
export interface PagePlan {
  range: SheetRange;
  /** Rows and columns that every page repeats. */
  titles: { rows: readonly [number, number] | null; columns: readonly [number, number] | null };
  /** Of the cells; 1 is 100 %. */
  scale: number;
  /** Points. */
  width: number;
  height: number;
}

const INCH = 72;
/** What the names of rows and columns take, in pixels of the sheet. */
export const HEADING = { width: 32, height: 20 };

function namedRanges(sheet: Sheet, name: string): SheetRange[] {
  const { wb } = sheet;
  const found = wb.names.find((entry) => entry.sheet === sheet && entry.name.toLowerCase() === `_xlnm.${name}`);
  if (!found) return [];
  return (wb.calculator?.ranges(found.text, { sheet, r: 0, c: 0 }) ?? []).map(({ range }) => range);
}

/** The last column into which a text reaches that is longer than its cell. */
function textReach(sheet: Sheet, { columns }: SheetMetrics, looks: Looks): number {
  let reach = 0;
  sheet.rows.forEach((row) => {
    const c = row?.cells.findLastIndex((other) => other && other.v !== null) ?? -1;
    const cell = row?.cells[c];
    if (!cell || typeof cell.v !== 'string' || row?.hidden || row?.filtered) return;
    const look = looks.of(cell.s);
    const { wrap, h = 'left' } = look.style.align;
    const width = columns.start(c) + roughWidth(cssOf(look, 1), cell.v) + 6;
    if (!wrap && h === 'left' && width > columns.start(reach + 1)) reach = Math.max(reach, columns.at(width));
  });
  return reach;
}

/** What is printed when nobody has said so: all that is filled, and what lies over it. */
function contents(sheet: Sheet, metrics: SheetMetrics, looks: Looks): SheetRange | null {
  const filled = sheet.used();
  const used = filled && { ...filled, c2: Math.max(filled.c2, textReach(sheet, metrics, looks)) };
  return sheet.drawing.reduce<SheetRange | null>((range, anchored) => {
    const { x, y, w, h } = placedObject(metrics, anchored);
    const [r, c] = [metrics.rows.at((y + h) * PX_PER_PT - 1), metrics.columns.at((x + w) * PX_PER_PT - 1)];
    return { r1: 0, c1: 0, r2: Math.max(range?.r2 ?? 0, r), c2: Math.max(range?.c2 ?? 0, c) };
  }, used);
}

/** Cuts a stretch of rows or columns into pages that have so much room, which they share with the titles behind these. */
function pieces(
  lengths: Lengths,
  [first, last]: readonly [number, number],
  room: number,
  titles: readonly [number, number] | null,
  breaks: readonly number[],
): [number, number][] {
  const cuts = new Set(breaks);
  const titled = titles ? lengths.start(titles[1] + 1) - lengths.start(titles[0]) : 0;
  const found: [number, number][] = [];
  let [start, used] = [first, 0];
  for (let place = first; place <= last; place++) {
    const length = lengths.length(place);
    const free = titles && start > titles[1] ? room - titled : room;
    const isFull = used > 0 && used + length > free + 0.5;
    if (place > start && (isFull || cuts.has(place))) {
      found.push([start, place - 1]);
      [start, used] = [place, 0];
    }
    used += length;
  }
  found.push([start, last]);
  return found;
}

/** The pages of a sheet in the order in which they come out. */
export function pagesOf(sheet: Sheet, metrics: SheetMetrics, looks: Looks): PagePlan[] {
  const { page } = sheet;
  const { width, height } = paperSize(page.paper, page.landscape);
  const { left, right, top, bottom } = page.margins;
  const room = {
    w: (width - (left + right) * INCH) * PX_PER_PT,
    h: (height - (top + bottom) * INCH) * PX_PER_PT,
  };
  if (sheet.kind === 'chart') {
    // A chart with a sheet to itself has a page to itself.
    const range = contents(sheet, metrics, looks);
    const { w, h } = metrics.box(range ?? { r1: 0, c1: 0, r2: 0, c2: 0 });
    const scale = Math.min(room.w / w, room.h / h);
    return range ? [{ range, titles: { rows: null, columns: null }, scale, width, height }] : [];
  }
  const titled = namedRanges(sheet, 'print_titles');
  const rows = titled.find(({ c1, c2 }) => c2 - c1 > 16_000);
  const columns = titled.find(({ r1, r2 }) => r2 - r1 > 1_000_000);
  const titles: PagePlan['titles'] = {
    rows: rows ? [rows.r1, rows.r2] : null,
    columns: columns ? [columns.c1, columns.c2] : null,
  };
  const areas = namedRanges(sheet, 'print_area');
  const all = contents(sheet, metrics, looks);
  const ranges = areas.length > 0 ? areas : all ? [all] : [];

  function cut(range: SheetRange, scale: number): { across: [number, number][]; down: [number, number][] } {
    const heading = page.headings ? HEADING : { width: 0, height: 0 };
    const breaks = page.fit ? { rows: [], columns: [] } : { rows: page.rowBreaks, columns: page.columnBreaks };
    return {
      across: pieces(
        metrics.columns,
        [range.c1, range.c2],
        room.w / scale - heading.width,
        titles.columns,
        breaks.columns,
      ),
      down: pieces(metrics.rows, [range.r1, range.r2], room.h / scale - heading.height, titles.rows, breaks.rows),
    };
  }

  /** The largest scale at which the range takes no more pages than it may. */
  function fitting(range: SheetRange): number {
    const { fit } = page;
    if (!fit) return page.scale / 100;
    for (let percent = 100; percent > 10; percent--) {
      const { across, down } = cut(range, percent / 100);
      if ((!fit.width || across.length <= fit.width) && (!fit.height || down.length <= fit.height))
        return percent / 100;
    }
    return 0.1;
  }

  return ranges.flatMap((range) => {
    const scale = fitting(range);
    const { across, down } = cut(range, scale);
    const plan = ([r1, r2]: [number, number], [c1, c2]: [number, number]): PagePlan => ({
      range: { r1, c1, r2, c2 },
      titles: {
        rows: titles.rows && r1 > titles.rows[1] ? titles.rows : null,
        columns: titles.columns && c1 > titles.columns[1] ? titles.columns : null,
      },
      scale,
      width,
      height,
    });
    return page.overThenDown
      ? down.flatMap((rowRange) => across.map((columnRange) => plan(rowRange, columnRange)))
      : across.flatMap((columnRange) => down.map((rowRange) => plan(rowRange, columnRange)));
  });
}
