/*
 * Reorders the rows or columns of a range by one or more keys, and guesses whether a range starts
 * with headings. The range is first cut to the used cells and checked. The visible lines are then
 * put in order by comparing their key cells, and all contents are read before the first write,
 * because the old places are overwritten. Links and comments follow through the same map from old
 * to new lines. Changes go through the workbook's history, so sorting belongs to a step that the
 * caller has begun.
 */
import { edited } from '../../suite/source/origins.ts';
import { copiedFormula } from '../formula/copied-formula.ts';
import { Cell, type CellValue } from '../model/cell.ts';
import { hexOf } from '../model/colors.ts';
import { contains, intersection, isOneCell, type SheetRange } from '../model/ranges.ts';
import { Refusal } from '../model/refusal.ts';
import type { SortKey } from '../model/tables.ts';
import type { Sheet } from '../model/workbook.ts';
import { moveComments } from '../structure/kept-references.ts';

/**
 * Both default to false in sortCells: case is ignored and rows are what moves.
 */
export interface SortOptions {
  matchCase?: boolean;
  /** Orders columns by rows instead of rows by columns. */
  across?: boolean;
}

/** Numbers come first, then texts, truth values and errors. */
function rank(value: CellValue): number {
  if (typeof value === 'number') return 0;
  // The typeof of null is 'object', so a blank would count as an error here. The comparison deals
  // with blanks before it asks for a rank.
  return typeof value === 'string' ? 1 : typeof value === 'boolean' ? 2 : 3;
}

/**
 * Undefined stands for a place without a cell; a negative result puts the first one earlier.
 */
type Compare = (a: Cell | undefined, b: Cell | undefined) => number;

function comparison(sheet: Sheet, key: SortKey, matchCase: boolean): Compare {
  // With 'accent', "a" equals "A" but not "á"; with 'variant' case counts too, and the small
  // letter comes first. The locale is the one of the running environment, so the order of texts
  // can differ between machines.
  const collator = new Intl.Collator(undefined, { sensitivity: matchCase ? 'variant' : 'accent', caseFirst: 'lower' });
  const way = key.descending ? -1 : 1;
  if (key.by === 'fill' || key.by === 'font') {
    const wanted = hexOf(sheet.wb, key.color);
    // A colour key looks at the style alone, so blanks are not put last here: an empty cell with
    // the wanted fill comes first with the others. A fill without a pattern counts as having no
    // colour.
    const isWanted = (cell: Cell | undefined): boolean => {
      const { fill, font } = sheet.wb.styles.get(cell?.s);
      const color = key.by === 'font' ? font.color : 'pattern' in fill ? fill.fg : undefined;
      return hexOf(sheet.wb, color) === wanted;
    };
    // The chosen colour comes first, or last.
    return (a, b) => (Number(isWanted(b)) - Number(isWanted(a))) * way;
  }
  // A key may bring its own order as a list with commas. With "low,mid,high", "Mid" gets place 1
  // and "other" gets 3, behind them all; descending turns this round, so values that are not
  // listed come first. Two with the same place go on to the ordinary comparison.
  const list = key.list?.split(',').map((entry) => entry.trim().toLowerCase());
  return (a, b) => {
    const [left, right] = [a?.v ?? null, b?.v ?? null];
    // Blanks are last whichever way the others go.
    if (left === null || right === null) return Number(left === null) - Number(right === null);
    if (list) {
      const [i, j] = [left, right].map((value) => {
        const place = list.indexOf(String(value).toLowerCase());
        return place < 0 ? list.length : place;
      }) as [number, number];
      if (i !== j) return (i - j) * way;
    }
    // Descending turns the kinds round as well: errors, truth values, texts, numbers.
    if (rank(left) !== rank(right)) return (rank(left) - rank(right)) * way;
    if (typeof left === 'string' && typeof right === 'string') return collator.compare(left, right) * way;
    // Errors are equal among themselves, so the next key decides. False counts as 0 and true as 1.
    return typeof left === 'object' ? 0 : (Number(left) - Number(right)) * way;
  };
}

/** Puts the rows of a range in order, as part of a step. Rows that a filter hides stay where they are. */
export function sortCells(
  sheet: Sheet,
  range: SheetRange,
  keys: readonly SortKey[],
  { matchCase = false, across = false }: SortOptions = {},
): void {
  // Cutting to the used cells keeps a selection of whole columns from being walked to the end of
  // the sheet. An empty sheet has nothing to sort.
  const used = sheet.used();
  const area = used && intersection(range, used);
  if (!area) return;
  check(sheet, area, across);
  const compares = keys.map((key) => ({ key, compare: comparison(sheet, key, matchCase) }));
  const lines: number[] = [];
  if (across) for (let { c1: c } = area; c <= area.c2; c++) lines.push(c);
  else {
    for (let { r1: r } = area; r <= area.r2; r++) {
      // Rows hidden by hand stay in place like filtered ones. A row without a record counts as
      // visible and takes part as a blank one.
      const row = sheet.rows[r];
      if (!row?.filtered && !row?.hidden) lines.push(r);
    }
  }
  // A key names its column, or its row when sorting across, by the first one of its range.
  const cellOf = (line: number, key: SortKey) =>
    across ? sheet.get(key.range.r1, line) : sheet.get(line, key.range.c1);
  // The place i in the order tells which old line moves to lines[i]. If row 4 is hidden, the lines
  // are [2, 3, 5]; an order of [5, 2, 3] puts the contents of row 5 into row 2, of 2 into 3 and of
  // 3 into 5. Lines that are equal by every key keep their sequence.
  const order = lines.toSorted((a, b) => {
    for (const { key, compare } of compares) {
      const result = compare(cellOf(a, key), cellOf(b, key));
      if (result !== 0) return result;
    }
    return a - b;
  });
  const places = new Map(order.map((line, i) => [line, lines[i] ?? line]));
  const contents = order.map((line) =>
    across
      ? Array.from({ length: area.r2 - area.r1 + 1 }, (_, i) => sheet.get(area.r1 + i, line))
      : Array.from({ length: area.c2 - area.c1 + 1 }, (_, i) => sheet.get(line, area.c1 + i)),
  );
  for (const [i, line] of lines.entries()) {
    if (order[i] === line) continue;
    const content = contents[i] ?? [];
    if (across) {
      for (const [j, cell] of content.entries()) sheet.put(area.r1 + j, line, movedCell(cell, area.r1 + j, line));
      continue;
    }
    // The row gets a new array of cells in one change, with the cells outside the area carried
    // over. The old array is not altered.
    const row = sheet.row(line);
    const cells = row.cells.slice();
    for (const [j, cell] of content.entries()) cells[area.c1 + j] = movedCell(cell, line, area.c1 + j);
    sheet.wb.history.set(row, 'cells', cells);
    row.stale = true;
  }
  if (lines.some((line, i) => line !== order[i])) sheet.wb.history.touchStructure();
  // Hidden rows have no entry in the map and cells outside the area are passed back unchanged, so
  // what belongs to them stays.
  const move = ({ r, c }: { r: number; c: number }) => {
    if (!contains(area, r, c)) return { r, c };
    return across ? { r, c: places.get(c) ?? c } : { r: places.get(r) ?? r, c };
  };
  // A link over several cells stays where it is, as its cells may part. One that does not move is
  // returned as the same object, which the test below relies on to see whether anything changed.
  const links = sheet.links.map((link) => {
    const to = move({ r: link.range.r1, c: link.range.c1 });
    if (!isOneCell(link.range) || (to.r === link.range.r1 && to.c === link.range.c1)) return link;
    return edited(link, { range: { r1: to.r, c1: to.c, r2: to.r, c2: to.c } });
  });
  if (links.some((link, i) => link !== sheet.links[i])) sheet.wb.history.set(sheet, 'links', links);
  moveComments(sheet, move);
}

/** A formula goes on to mean the cells beside it, as when it is copied. */
function movedCell(cell: Cell | undefined, r: number, c: number): Cell | undefined {
  const { array } = cell?.f ?? {};
  // Results that fill the whole list are worked out anew where they are.
  const formula = array && !isOneCell(array) ? cell?.f : copiedFormula(cell?.f, r, c);
  return cell?.f && formula !== cell.f ? new Cell(cell.v, cell.s, formula, cell.rich) : cell;
}

/**
 * Runs before anything is written, so a refusal leaves the sheet as it was.
 */
function check(sheet: Sheet, area: SheetRange, across: boolean): void {
  if (sheet.merges.some((merge) => intersection(merge, area)))
    throw new Refusal('Merged cells cannot be sorted. Unmerge them first.');
  // The heads of a table are the names of its columns.
  if (sheet.tables.some(({ range, headerRow }) => headerRow && intersection({ ...range, r2: range.r1 }, area)))
    throw new Refusal('This would change a part of a table. Select whole rows of it.');
  // An array over several cells may stay if it spills and covers the sorted lines exactly. For
  // rows 2 to 9, one that spills over rows 2 to 9 passes, but one over rows 2 to 5 is refused.
  sheet.each(area.r1, area.c1, area.r2, area.c2, ({ f }) => {
    if (!f?.array || isOneCell(f.array)) return;
    const { r1, c1, r2, c2 } = f.array;
    const fills = across ? c1 === area.c1 && c2 === area.c2 : r1 === area.r1 && r2 === area.r2;
    if (!f.spills || !fills) throw new Refusal('You cannot change part of an array.');
  });
}

/** Whether the first row names the columns: it has texts alone, and something else stands below some of them. */
export function hasHeads(sheet: Sheet, { r1, c1, r2, c2 }: SheetRange): boolean {
  // Compares the first two rows and nothing further down. "Name", "Age" above "Ann", 30 has heads,
  // because 30 is no text; "Ann", "Bob" above "Cid", "Dan" has them only if a top cell is bold and
  // the one under it is not. A blank in the top row rules heads out.
  if (r2 <= r1) return false;
  let [texts, differs] = [true, false];
  for (let c = c1; c <= c2; c++) {
    const [head, below] = [sheet.get(r1, c), sheet.get(r1 + 1, c)];
    texts &&= typeof head?.v === 'string';
    const isBold = Boolean(sheet.styleOf(r1, c).font.b) && !sheet.styleOf(r1 + 1, c).font.b;
    differs ||= isBold || (below?.v !== undefined && typeof below.v !== 'string');
  }
  return texts && differs;
}
