/*
 * Inserts and deletes cells, either whole rows and columns or just a range whose neighbours move
 * up, down or sideways. The exported entry points describe the change as a Shift, in which a
 * negative count deletes, and hand it to shiftCells. That first refuses what would lose contents
 * or tear merges, tables and arrays apart, then rewrites references and rules while everything is
 * still in its old place, and only then moves the cells and the lists that belong to them. Helpers
 * return the same record for what doesn't change, so that identity shows whether there is anything
 * to store.
 */
import { edited, editedFrom } from '../../suite/source/origins.ts';
import { applyFilters, changeFilter, type FilterPlace, filtersOf } from '../data/filter.ts';
import { Cell, Row } from '../model/cell.ts';
import type { Anchor, AnchorPoint } from '../model/drawings.ts';
import { contains, intersection, isOneCell, LAST_COLUMN, LAST_ROW, type SheetRange } from '../model/ranges.ts';
import { Refusal } from '../model/refusal.ts';
import type { Comment } from '../model/rules.ts';
import { type AutoFilter, type Table, type TableColumn, withoutTotals } from '../model/tables.ts';
import type { Column, Sheet } from '../model/workbook.ts';
import { References, type Relocation, sameOr } from './references.ts';
import {
  areaOf,
  columnShift,
  followed,
  isCovered,
  isWhole,
  rowShift,
  type Shift,
  shifted,
  shiftedPieces,
  shiftedSpan,
} from './shift.ts';

export const insertRows = (sheet: Sheet, at: number, count: number): void => shiftCells(sheet, rowShift(at, count));
export const deleteRows = (sheet: Sheet, at: number, count: number): void => shiftCells(sheet, rowShift(at, -count));
export const insertColumns = (sheet: Sheet, at: number, count: number): void =>
  shiftCells(sheet, columnShift(at, count));
export const deleteColumns = (sheet: Sheet, at: number, count: number): void =>
  shiftCells(sheet, columnShift(at, -count));

/** Makes room for a range, or takes it out, and moves the cells below or right of it. */
export function shiftRange(sheet: Sheet, range: SheetRange, axis: 'r' | 'c', inserts: boolean): void {
  const { r1, c1, r2, c2 } = range;
  // For B2:C4 along 'r' this gives three rows at index 1, limited to columns 1 to 2; along 'c' it
  // gives two columns at index 1, limited to rows 1 to 3.
  const count = (axis === 'r' ? r2 - r1 : c2 - c1) + 1;
  const [at, from, to] = axis === 'r' ? [r1, c1, c2] : [c1, r1, r2];
  shiftCells(sheet, { axis, at, count: inserts ? count : -count, from, to });
}

/** Inserts or deletes cells as part of a step, and lets everything follow that belongs or refers to them. */
export function shiftCells(sheet: Sheet, shift: Shift): void {
  const { wb } = sheet;
  // Both checks throw before anything has changed. Spills are cut only after them, and need no
  // refusal because their results can be worked out again.
  checkRoom(sheet, shift);
  checkWholes(sheet, shift);
  cutSpills(sheet, (array) => isCutBy(array, shift));
  const { filter } = sheet;
  // Without its head, nobody could show the rows again that a filter hides.
  if (filter && !followed({ ...filter.range, r2: filter.range.r1 }, shift))
    changeFilter(sheet, { filter, table: null }, null);
  // Taken before the move, to be compared with the state after it. The overlaps are counted so
  // that a sheet which already has some isn't refused for them.
  const [filters, overlaps] = [filtersOf(sheet), overlapsIn(sheet)];
  const references = new References(wb, {
    // Cells of other sheets stay, which the unchanged range tells. On this sheet, null from
    // followed() means that the cells are deleted.
    cells: (owner, range) => {
      if (owner !== sheet) return { sheet: owner, range };
      const next = followed(range, shift);
      return next && { sheet, range: next };
    },
    ...lostNames(sheet, shift),
  });
  // References and rules go first, because they are resolved against the tables, names and cells
  // as they were before the move.
  references.follow();
  for (const owner of wb.sheets) followRules(owner, references, owner === sheet ? shift : null);
  if (shift.axis === 'r') moveRows(sheet, shift);
  else moveColumns(sheet, shift);
  moveLists(sheet, shift);
  // Whether tables collide is known only once they have moved, so this refusal, unlike those
  // above, comes after changes were made.
  if (overlapsIn(sheet) > overlaps) throw new Refusal('A table cannot overlap another table.');
  const now = filtersOf(sheet);
  // Whole rows take their hidden state along. When only cells move, the rows stay where they are
  // while the list leaves them, so what the filters hide has to be worked out again.
  const isMoved = !isWhole(shift) && filters.some(({ filter: old }, i) => old.range !== now[i]?.filter.range);
  // The same goes for a column by which rows were chosen, and for a list that leaves its rows.
  if (isMoved || choicesIn(now) < choicesIn(filters)) applyFilters(sheet, filters);
  wb.history.touchStructure();
}

/** How often a table lies over another one, or over what the sheet's filter covers: other programs take that for damage. */
export function overlapsIn({ tables, filter }: Sheet): number {
  const lists = [...tables.map(({ range }) => range), ...(filter ? [filter.range] : [])];
  // Each pair is counted once, since a list is compared only with those after it. Three lists that
  // all lie over each other count as three.
  return lists.flatMap((list, i) => lists.slice(i + 1).filter((other) => intersection(list, other))).length;
}

/**
 * The number of columns with a choice, over all filters. It falls when a deleted column takes its
 * choice along, and shiftCells then applies the filters again.
 */
const choicesIn = (places: readonly FilterPlace[]): number =>
  places.reduce((sum, { filter }) => sum + filter.columns.size, 0);

/** What formulas name by a table or its column that goes along with the cells. */
function lostNames({ tables }: Sheet, shift: Shift): Pick<Relocation, 'name' | 'column'> {
  // An insertion takes no table or column away, so the relocation gets no mapping for names at
  // all.
  if (shift.count > 0 || tables.length === 0) return {};
  const gone = new Set(tables.filter(({ range }) => !followed(range, shift)).map(({ name }) => name.toLowerCase()));
  const isColumnGone = (table: string, column: string) => {
    // A table that isn't on this sheet, or a column it doesn't have, leaves `at` at -1, and the
    // name stays as it is.
    const owner = tables.find(({ name }) => name.toLowerCase() === table.toLowerCase());
    const at = owner?.columns.findIndex(({ name }) => name.toLowerCase() === column.toLowerCase()) ?? -1;
    const c = (owner?.range.c1 ?? 0) + at;
    return shift.axis === 'c' && at >= 0 && shiftedSpan(c, c, shift) === null;
  };
  return {
    name: (name, kind) => (kind === 'table' && gone.has(name.toLowerCase()) ? null : name),
    column: (table, column) => (isColumnGone(table, column) ? null : column),
  };
}

/* ---------------------------------------------------------------- what can't be */

function checkRoom(sheet: Sheet, shift: Shift): void {
  const { axis, count } = shift;
  if (count < 0) return;
  const area = areaOf(shift);
  // Only the last `count` lines of the affected area would leave the sheet: for three rows,
  // LAST_ROW - 2 to LAST_ROW. Cells there that have only a style don't stand in the way.
  const end = axis === 'r' ? { ...area, r1: LAST_ROW - count + 1 } : { ...area, c1: LAST_COLUMN - count + 1 };
  sheet.each(end.r1, end.c1, end.r2, end.c2, (cell) => {
    if (cell.v !== null || cell.f)
      throw new Refusal('Cells with contents would be pushed off the sheet. Clear or move them first.');
  });
}

function checkWholes(sheet: Sheet, shift: Shift): void {
  const area = areaOf(shift);
  // Touched by the shift, but reaching beyond it sideways, so that one part would move and the
  // other stay.
  const isCut = (range: SheetRange) => intersection(range, area) !== null && !isCovered(range, shift);
  if (sheet.merges.some(isCut)) throw new Refusal('We cannot do that to a merged cell.');
  const { axis, at, count } = shift;
  for (const { range, headerRow, totalsRow } of sheet.tables) {
    const next = shifted(range, shift);
    // The totals row counts towards the least height only if it isn't deleted itself.
    const keepsTotals = totalsRow && (axis === 'c' || shiftedSpan(range.r2, range.r2, shift) !== null);
    // A table without its head would name columns that nobody sees.
    const losesHead = axis === 'r' && count < 0 && headerRow && at <= range.r1 && at - count > range.r1 && next;
    if (isCut(range) || losesHead) throw new Refusal('This would change a part of a table. Select whole rows of it.');
    // One that a file brings without rows hinders nothing that happens around it.
    const shrinks = next && next.r2 - next.r1 < range.r2 - range.r1;
    // A table with a head, two rows and totals may lose one row, as 3 lines are more than the 2
    // for head and totals. Losing both leaves 2 and is refused.
    if (shrinks && next.r2 - next.r1 + 1 <= Number(headerRow) + Number(keepsTotals))
      throw new Refusal('A table keeps at least one row. Clear its cells instead.');
  }
  sheet.each(0, 0, Infinity, Infinity, (cell, r, c) => {
    const array = cell.f?.array;
    // Each array is looked at once, from its first cell. Spilling ones are left to cutSpills.
    if (!array || cell.f?.spills || isOneCell(array) || r !== array.r1 || c !== array.c1) return;
    if (isCutBy(array, shift)) throw new Refusal('You cannot change part of an array.');
  });
}

/** The cells would no longer lie together as they do. */
function isCutBy(array: SheetRange, shift: Shift): boolean {
  // An array that isn't touched, moves as a whole or is deleted as a whole is not cut. One in rows
  // 2 to 4 is cut by a row inserted at 3, because it would then span 2 to 5.
  if (!intersection(array, areaOf(shift))) return false;
  if (!isCovered(array, shift)) return true;
  const next = shifted(array, shift);
  if (!next) return false;
  return next.r2 - next.r1 !== array.r2 - array.r1 || next.c2 - next.c1 !== array.c2 - array.c1;
}

/** Results that take as many cells as they need are worked out anew around the place. */
export function cutSpills(sheet: Sheet, isCut: (array: SheetRange) => boolean): void {
  const { history } = sheet.wb;
  sheet.each(0, 0, Infinity, Infinity, (cell, r, c) => {
    const { f } = cell;
    // Only the cell that holds the formula acts for its array. A result of a single cell has
    // nothing to take back.
    if (!f?.spills || !f.array || f.r !== r || f.c !== c || isOneCell(f.array) || !isCut(f.array)) return;
    const record = { ...f, array: { r1: r, c1: c, r2: r, c2: c } };
    sheet.each(f.array.r1, f.array.c1, f.array.r2, f.array.c2, (part, row, column) => {
      // Cells belong to the result if they share its very record; others within the area are left
      // alone.
      if (part.f !== f) return;
      const isHome = row === r && column === c;
      const own = sheet.row(row);
      // The first cell keeps its value, with a record shrunk to that cell. The others are emptied
      // down to their style, so no stale results move along with the shift.
      history.set(own.cells, column, isHome ? new Cell(cell.v, cell.s, record) : new Cell(null, part.s));
      own.stale = true;
    });
  });
}

/* ----------------------------------------------------------------------- cells */

/** New cells look like those before them. */
const lookAlike = (cell: Cell | undefined): Cell | undefined => (cell?.s ? new Cell(null, cell.s) : undefined);

function moveRows(sheet: Sheet, shift: Shift): void {
  const { at, count } = shift;
  if (!isWhole(shift)) {
    moveWithin(sheet, shift);
    return;
  }
  const rows = sheet.rows.slice(0, at);
  // The first row that stays behind the change. Deleting three rows at 2 makes it 5, and row 5
  // goes to 2; for an insertion it is `at` itself.
  const next = count < 0 ? at - count : at;
  sheet.rows.forEach((row, r) => {
    // Rows pushed past the last one are dropped; checkRoom has made sure that they hold no
    // contents.
    if (r >= next && r + count <= LAST_ROW) rows[r + count] = row;
  });
  const before = sheet.rows[at - 1];
  // Runs only for insertions, and not at the top, where no row comes before. Hidden and filtered
  // are not copied, so the new rows can be seen.
  for (let r = at; r < at + count && before; r++) {
    const row = new Row();
    const { s, height, customHeight, outline } = before;
    Object.assign(row, { s, height, customHeight, outline });
    before.cells.forEach((cell, c) => {
      const alike = lookAlike(cell);
      if (alike) row.cells[c] = alike;
    });
    rows[r] = row;
  }
  sheet.wb.history.set(sheet, 'rows', rows);
}

function moveColumns(sheet: Sheet, shift: Shift): void {
  const { at, count } = shift;
  if (!isWhole(shift)) {
    moveWithin(sheet, shift);
    return;
  }
  const { history } = sheet.wb;
  for (const row of sheet.rows) {
    // A row that ends before the change has nothing to move. It matters only if its last cell lies
    // right before the change and has a style for new cells to take on.
    if (!row || (row.cells.length <= at && !row.cells[at - 1]?.s)) continue;
    const cells = row.cells.slice(0, at);
    // Assigning even undefined lengthens the array, so the cells pushed next land exactly at at +
    // count. For a deletion the loop doesn't run.
    for (let c = at; c < at + count; c++) cells[c] = lookAlike(row.cells[at - 1]);
    cells.push(...row.cells.slice(count < 0 ? at - count : at));
    history.set(row, 'cells', cells);
    row.stale = true;
  }
  const columns = sheet.columns.flatMap((column): Column[] => {
    // What comes in right behind a column looks like it, but is to be seen.
    const isBefore = count > 0 && column.c2 === at - 1 && !column.hidden;
    // With a record for columns 1 to 3, two columns inserted at 4 extend it to 1 to 5.
    const span = isBefore ? ([column.c1, at + count - 1] as const) : shiftedSpan(column.c1, column.c2, shift);
    if (!span) return [];
    const [c1, c2] = span;
    return c1 === column.c1 && c2 === column.c2 ? [column] : [edited(column, { c1, c2 })];
  });
  history.set(sheet, 'columns', sameOr(sheet.columns, columns));
}

/** Moves single cells, whose rows and columns stay. */
function moveWithin(sheet: Sheet, shift: Shift): void {
  const { axis, at, count, from, to } = shift;
  const used = sheet.used();
  if (!used) return;
  const isRows = axis === 'r';
  const last = isRows ? used.r2 : used.c2;
  // Lines beyond the used area have neither cells to move nor a style to pass on.
  const other = Math.min(to, isRows ? used.c2 : used.r2);
  const cellAt = (along: number, across: number) => (isRows ? sheet.get(along, across) : sheet.get(across, along));
  for (let across = from; across <= other; across++) {
    const line = Array.from({ length: Math.max(0, last - at + 1) }, (_, i) => cellAt(at + i, across));
    const alike = at > 0 ? lookAlike(cellAt(at - 1, across)) : undefined;
    // A negative count drops the first cells of the line: with -2, a, b, c becomes just c.
    const moved = count > 0 ? [...Array.from({ length: count }, () => alike), ...line] : line.slice(-count);
    // Going up to the longer of the two lists also clears the places at the end that a deletion
    // leaves behind, where moved[i] is undefined.
    for (let i = 0; i < Math.max(line.length, moved.length); i++) {
      const [r, c] = isRows ? [at + i, across] : [across, at + i];
      if (sheet.get(r, c) !== moved[i]) sheet.put(r, c, moved[i]);
    }
  }
}

/* ------------------------------------------------------- what belongs to the cells */

/** Rules of all sheets: their formulas may name cells that move, and their own cells may be among those. */
function followRules(sheet: Sheet, references: References, shift: Shift | null): void {
  const { history } = sheet.wb;
  // On other sheets the ranges stay the same list. On this one a range may fall into several
  // pieces, and sameOr restores the old list if none changed, so that rule() can tell.
  const rangesOf = (ranges: readonly SheetRange[]) =>
    shift
      ? sameOr(
          ranges,
          ranges.flatMap((range) => shiftedPieces(range, shift)),
        )
      : ranges;
  const conditional = sheet.conditional.flatMap((format) => {
    const ranges = rangesOf(format.ranges);
    // A rule whose cells are all deleted goes with them.
    return ranges.length > 0 ? [references.rule(format, sheet, ranges)] : [];
  });
  const validations = sheet.validations.flatMap((validation) => {
    const ranges = rangesOf(validation.ranges);
    return ranges.length > 0 ? [references.rule(validation, sheet, ranges)] : [];
  });
  history.set(sheet, 'conditional', sameOr(sheet.conditional, conditional));
  history.set(sheet, 'validations', sameOr(sheet.validations, validations));
}

function moveLists(sheet: Sheet, shift: Shift): void {
  const { history } = sheet.wb;
  const merges = sheet.merges.flatMap((range) => {
    const next = followed(range, shift);
    // A merge that shrinks to one cell is no longer a merge.
    return next && !isOneCell(next) ? [next] : [];
  });
  history.set(sheet, 'merges', sameOr(sheet.merges, merges));

  const links = sheet.links.flatMap((link) => {
    // A link whose cells are only partly moved is split, with one record for each piece.
    const pieces = shiftedPieces(link.range, shift);
    if (pieces.length === 1 && pieces[0] === link.range) return [link];
    return pieces.map((range) => edited(link, { range }));
  });
  history.set(sheet, 'links', sameOr(sheet.links, links));

  const comments = sheet.comments.flatMap((comment): Comment[] => {
    const { r, c } = comment;
    const next = followed({ r1: r, c1: c, r2: r, c2: c }, shift);
    if (!next) return [];
    return next.r1 === r && next.c1 === c ? [comment] : [edited(comment, { r: next.r1, c: next.c1 })];
  });
  history.set(sheet, 'comments', sameOr(sheet.comments, comments));

  const tables = sheet.tables.flatMap((table) => movedTable(sheet, table, shift) ?? []);
  history.set(sheet, 'tables', sameOr(sheet.tables, tables));
  history.set(sheet, 'filter', sheet.filter && movedFilter(sheet.filter, shift));

  // Drawings and page breaks are placed by whole rows and columns, so they stay when only some
  // cells move.
  if (!isWhole(shift)) return;
  const isRows = shift.axis === 'r';
  const drawing = sheet.drawing.flatMap((anchored) => {
    const anchor = movedAnchor(anchored.anchor, shift);
    if (!anchor) return [];
    return anchor === anchored.anchor ? [anchored] : [edited(anchored, { anchor })];
  });
  history.set(sheet, 'drawing', sameOr(sheet.drawing, drawing));

  const key = isRows ? 'rowBreaks' : 'columnBreaks';
  // A break at a deleted row or column goes with it.
  const breaks = sheet.page[key].flatMap((at) => shiftedSpan(at, at, shift)?.[0] ?? []);
  if (sameOr(sheet.page[key], breaks) !== sheet.page[key])
    history.set(sheet, 'page', edited(sheet.page, { [key]: breaks }));
}

function movedFilter(filter: AutoFilter, shift: Shift): AutoFilter | null {
  const range = followed(filter.range, shift);
  if (!range) return null;
  const { axis } = shift;
  const columns = new Map(
    Array.from(filter.columns).flatMap(([i, column]) => {
      // Choices are keyed by their distance from the filter's first column. With the filter
      // starting at 2 and a choice at 3, which is column 5, inserting a column at 4 gives 6 - 2 =
      // 4. Inserting at 0 moves both ends, and 6 - 3 keeps the key at 3. A deleted column loses
      // its choice.
      const c = filter.range.c1 + i;
      const span = axis === 'c' && isCovered(filter.range, shift) ? shiftedSpan(c, c, shift) : ([c, c] as const);
      return span ? [[span[0] - (axis === 'c' ? range.c1 : filter.range.c1), column] as const] : [];
    }),
  );
  const sorted = filter.sorted && {
    ...filter.sorted,
    range: followed(filter.sorted.range, shift) ?? range,
    keys: filter.sorted.keys.flatMap((key) => {
      const next = followed(key.range, shift);
      return next ? [next === key.range ? key : { ...key, range: next }] : [];
    }),
  };
  const isSame =
    range === filter.range &&
    (!sorted ||
      (sorted.range === filter.sorted?.range && sorted.keys.every((key, i) => key === filter.sorted?.keys[i])));
  // The old sort is taken out before spreading, so that it doesn't come back when all of its keys
  // were deleted.
  const { sorted: _, ...rest } = filter;
  return isSame ? filter : editedFrom({ ...rest, range, columns, ...(sorted?.keys.length && { sorted }) }, filter);
}

/** A table grows and shrinks with its columns, whose heads name them. */
function movedTable(sheet: Sheet, table: Table, shift: Shift): Table | null {
  const range = followed(table.range, shift);
  // Gives null for a table that is deleted and the same record for one that stays.
  if (!range || range === table.range) return range && table;
  const { axis, at, count } = shift;
  let { columns } = table;
  // An insertion at the table's first column moves it instead of widening it. Further in, columns
  // 2 to 4 become 2 to 5 by one inserted at 3, which is more than the three column records.
  if (axis === 'c' && at > table.range.c1 && count > 0 && range.c2 - range.c1 >= columns.length) {
    columns = withNewColumns(sheet, table, range, at, count);
  } else if (axis === 'c' && range.c2 - range.c1 + 1 < columns.length) {
    columns = columns.filter((_, i) => shiftedSpan(table.range.c1 + i, table.range.c1 + i, shift) !== null);
  }
  // Null when the totals row is among the deleted rows, and the table then goes on without one.
  const last = axis === 'r' ? shiftedSpan(table.range.r2, table.range.r2, shift) : range;
  const totalsRow = table.totalsRow && last !== null;
  const moved = table.filter && movedFilter(table.filter, shift);
  // With totals in row 4 and the filter over rows 0 to 3, a row inserted at 4 puts the totals in
  // row 5, and the filter is extended to end at 4.
  const { r2 } = withoutTotals({ range, totalsRow });
  // A row that comes in above the totals is one of the list.
  const filter = moved && moved.range.r2 !== r2 ? edited(moved, { range: { ...moved.range, r2 } }) : moved;
  return edited(table, { range, columns, filter, totalsRow });
}

function withNewColumns(sheet: Sheet, table: Table, range: SheetRange, at: number, count: number): TableColumn[] {
  const columns = [...table.columns];
  const names = new Set(columns.map(({ name }) => name.toLowerCase()));
  let id = Math.max(...columns.map((column) => column.id));
  for (let i = 0; i < count; i++) {
    let number = 1;
    // Names are compared in lower case, and each new one joins the set, so several columns
    // inserted at once get different numbers.
    while (names.has(`column${number}`)) number++;
    const name = `Column${number}`;
    names.add(name.toLowerCase());
    columns.splice(at - table.range.c1 + i, 0, { id: ++id, name });
    // The cells have already moved by now, so this fills the new, empty head cells with the names
    // of their columns and keeps the style they took over.
    if (table.headerRow) sheet.put(range.r1, at + i, new Cell(name, sheet.styleNumber(range.r1, at + i)));
  }
  return columns;
}

/** An object moves with the cells under it, and grows or shrinks with them where it is fixed to both ends. */
function movedAnchor(anchor: Anchor, shift: Shift): Anchor | null {
  if (anchor.type === 'sheet' || (anchor.type === 'cells' && anchor.keep === 'place')) return anchor;
  const { axis } = shift;
  const offset = axis === 'r' ? 'y' : 'x';
  const point = (old: AnchorPoint): AnchorPoint => {
    const span = shiftedSpan(old[axis], old[axis], shift);
    if (span) return span[0] === old[axis] ? old : { ...old, [axis]: span[0] };
    // An end on a deleted line moves to the start of what follows the gap, without an offset into
    // it.
    return { ...old, [axis]: shift.at, [offset]: 0 };
  };
  const from = point(anchor.from);
  if (anchor.type === 'cell') return from === anchor.from ? anchor : { ...anchor, from };
  if (anchor.keep === 'size') {
    // The far end moves by as much as the near one, so the object keeps its extent even when lines
    // under it are inserted or deleted.
    const by = from[axis] - anchor.from[axis];
    return by === 0 ? anchor : { ...anchor, from, to: { ...anchor.to, [axis]: anchor.to[axis] + by } };
  }
  const to = point(anchor.to);
  if (from === anchor.from && to === anchor.to) return anchor;
  const isGone =
    from[axis] === to[axis] && shift.count < 0 && contains(deletedArea(shift), anchor.from.r, anchor.from.c);
  // Deleting rows 3 to 6 removes an object from row 4 to 5, since both ends lay within them and
  // meet at 3. One from row 2 to 5 shrinks to end at 3.
  return isGone && contains(deletedArea(shift), anchor.to.r, anchor.to.c) ? null : { ...anchor, from, to };
}

function deletedArea(shift: Shift): SheetRange {
  const { axis, at, count } = shift;
  const area = areaOf(shift);
  // Meant for negative counts only: at 3 with -4, the last deleted index is 3 + 4 - 1 = 6.
  return axis === 'r' ? { ...area, r2: at - count - 1 } : { ...area, c2: at - count - 1 };
}
