import { Cell, type CellValue, type Formula } from '../model/cell.ts';
import { contains, intersection, isOneCell, LAST_COLUMN, LAST_ROW, type SheetRange } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';
import { isGrid, SPILL, type Value } from './values.ts';

interface Results {
  at: (value: Value, r: number, c: number) => CellValue;
  store: (r: number, cell: Cell, value: CellValue) => void;
}

/** A formula's record changes with the size of its results. */
const isSame = (a: Formula | null | undefined, b: Formula) => a?.spills === true && a.r === b.r && a.c === b.c;

function eachPlace({ r1, c1, r2, c2 }: SheetRange, visit: (r: number, c: number) => void): void {
  for (let r = r1; r <= r2; r++) for (let c = c1; c <= c2; c++) visit(r, c);
}

/** Something else stands where the results would go. */
function isBlocked(sheet: Sheet, formula: Formula, range: SheetRange): boolean {
  if (range.r2 > LAST_ROW || range.c2 > LAST_COLUMN) return true;
  if (!isOneCell(range) && sheet.merges.some((merge) => intersection(merge, range))) return true;
  let blocked = false;
  sheet.each(range.r1, range.c1, range.r2, range.c2, (cell) => {
    blocked = !isSame(cell.f, formula) && (cell.v !== null || cell.f !== null);
    return !blocked;
  });
  return blocked;
}

/** Undoing brings back the first cell without the others. */
function hasCells(sheet: Sheet, formula: Formula, range: SheetRange): boolean {
  let all = true;
  eachPlace(range, (r, c) => {
    all &&= isSame(sheet.get(r, c)?.f, formula);
  });
  return all;
}

/** Puts all results of a formula into as many cells. They are no step that could be undone: they follow from others. */
export function spill(sheet: Sheet, formula: Formula, value: Value, { at, store }: Results): Formula {
  const { array } = formula;
  if (!array) return formula;
  const { r1, c1 } = array;
  const [height, width] = isGrid(value) ? [value.height, value.width] : [1, 1];
  const wanted = { r1, c1, r2: r1 + height - 1, c2: c1 + width - 1 };
  const blocked = isBlocked(sheet, formula, wanted);
  const range = blocked ? { r1, c1, r2: r1, c2: c1 } : wanted;
  const same = range.r2 === array.r2 && range.c2 === array.c2 && hasCells(sheet, formula, range);
  const record = same ? formula : { ...formula, array: range };
  if (!same) {
    clear(sheet, formula, array, range);
    eachPlace(range, (r, c) => {
      const row = sheet.row(r);
      const old = row.cells[c];
      row.cells[c] = new Cell(old?.v ?? null, old?.s ?? sheet.styleNumber(r, c), record);
      row.stale = true;
    });
  }
  eachPlace(range, (r, c) => {
    const cell = sheet.get(r, c);
    if (cell && isSame(cell.f, formula)) store(r, cell, blocked ? SPILL : at(value, r - r1, c - c1));
  });
  return record;
}

function clear(sheet: Sheet, formula: Formula, range: SheetRange, but: SheetRange | null): void {
  eachPlace(range, (r, c) => {
    const row = sheet.rows[r];
    const cell = row?.cells[c];
    if (!row || !cell || !isSame(cell.f, formula) || (but && contains(but, r, c))) return;
    row.cells[c] = cell.s === 0 ? undefined : new Cell(null, cell.s);
    row.stale = true;
  });
}

/** Empties the cells that a formula had filled, which is there no more. */
export function takeBackSpill(sheet: Sheet, formula: Formula): void {
  const { array } = formula;
  if (array) clear(sheet, formula, array, { r1: array.r1, c1: array.c1, r2: array.r1, c2: array.c1 });
}

/** Where cells were moved and that was undone, results may be left whose formula is elsewhere again. True when this was one. */
export function dropLeftover(sheet: Sheet, r: number, c: number, formula: Formula): boolean {
  if (!formula.spills || isSame(sheet.get(formula.r, formula.c)?.f, formula)) return false;
  clear(sheet, formula, { r1: r, c1: c, r2: r, c2: c }, null);
  return true;
}
