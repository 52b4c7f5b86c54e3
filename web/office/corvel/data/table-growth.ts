import { isDate, isPercent } from '../../../../src/common/number-formats/format-kind.ts';
import { edited } from '../../suite/source/origins.ts';
import { copiedFormula } from '../formula/copied-formula.ts';
import { storedText } from '../formula/stored-text.ts';
import { Cell, type Formula } from '../model/cell.ts';
import { contains, intersection, LAST_COLUMN, LAST_ROW, type SheetRange } from '../model/ranges.ts';
import type { ConditionalFormat, Validation } from '../model/rules.ts';
import { type Table, withoutTotals } from '../model/tables.ts';
import type { Sheet } from '../model/workbook.ts';
import { References, sameOr } from '../structure/references.ts';
import { shiftRange } from '../structure/shift-cells.ts';
import { changeTable, columnsFrom } from './tables.ts';

/** A table, and the cells that it has afterwards. */
interface Growth {
  table: Table;
  range: SheetRange;
}

/** Nothing but what was entered stands in the way. */
function isFree(sheet: Sheet, area: SheetRange, entered: SheetRange): boolean {
  const others = [...sheet.merges, ...sheet.tables.map(({ range }) => range)];
  if (others.some((range) => intersection(range, area))) return false;
  let free = true;
  sheet.each(area.r1, area.c1, area.r2, area.c2, ({ v, f }, r, c) => {
    const isEntered = r >= entered.r1 && r <= entered.r2 && c >= entered.c1 && c <= entered.c2;
    free = isEntered || (v === null && !f);
    return free;
  });
  return free;
}

/** The table that takes in what was entered right under it or beside it. */
export function growthBy(sheet: Sheet, entered: SheetRange): Growth | null {
  const { r1, c1, r2, c2 } = entered;
  const cell = sheet.get(r1, c1);
  if (sheet.protection || !cell || (cell.v === null && !cell.f)) return null;
  for (const table of sheet.tables) {
    const { range, totalsRow } = table;
    const isUnder = r1 === range.r2 + 1 && c1 >= range.c1 && c2 <= range.c2 && !totalsRow;
    const isBeside = c1 === range.c2 + 1 && r1 >= range.r1 && r2 <= range.r2;
    if (isUnder && isFree(sheet, { ...range, r1, r2 }, entered)) return { table, range: { ...range, r2 } };
    if (isBeside && isFree(sheet, { ...range, c1, c2 }, entered)) return { table, range: { ...range, c2 } };
  }
  return null;
}

/** Gives a table more rows or columns, as part of a step. What named all of its cells names the new ones too. */
export function growTable(sheet: Sheet, { table, range }: Growth): void {
  const old = table.range;
  const filter = table.filter && edited(table.filter, { range: withoutTotals({ ...table, range }) });
  if (range.c2 > old.c2) {
    const added = columnsFrom(sheet, { ...range, c1: old.c2 + 1 }, table);
    changeTable(sheet, table, { range, filter, columns: [...table.columns, ...added] });
    return;
  }
  stretchReferences(sheet, table, range.r2);
  // The references may have given the table another record.
  const now = sheet.tables.find(({ id }) => id === table.id) ?? table;
  changeTable(sheet, now, { range, filter });
  for (let r = old.r2 + 1; r <= range.r2; r++) continueRow(sheet, now, r);
}

/** The table whose last cell this is, before its totals. */
export const tableEndingAt = (sheet: Sheet, { r, c }: { r: number; c: number }): Table | undefined =>
  sheet.protection
    ? undefined
    : sheet.tables.find(({ range, totalsRow }) => r === range.r2 - Number(totalsRow) && c === range.c2);

/** A new row under the last one, above the totals. */
export function addTableRow(sheet: Sheet, table: Table): void {
  const { range, totalsRow } = table;
  const at = range.r2 + Number(!totalsRow);
  if (at > LAST_ROW) return;
  const place = { ...range, r1: at, r2: at };
  if (totalsRow || !isFree(sheet, place, { r1: -1, c1: -1, r2: -1, c2: -1 })) shiftRange(sheet, place, 'r', true);
  if (!totalsRow) {
    growTable(sheet, { table, range: { ...range, r2: at } });
    return;
  }
  stretchReferences(sheet, { ...table, range: withoutTotals(table) }, at);
  continueRow(sheet, sheet.tables.find(({ id }) => id === table.id) ?? table, at);
}

/** Makes room for a range by moving what is below. Rows that a table gets by this are like its others. */
export function insertDown(sheet: Sheet, range: SheetRange): void {
  shiftRange(sheet, range, 'r', true);
  for (const table of sheet.tables) {
    const list = withoutTotals(table);
    const added = intersection(list, range);
    if (!added) continue;
    const isLast = added.r2 === list.r2;
    if (isLast) stretchReferences(sheet, { ...table, range: { ...list, r2: added.r1 - 1 } }, list.r2);
    // They look like the row above them, unless that has the headings.
    const isFirst = table.headerRow && added.r1 === list.r1 + 1 && !isLast;
    for (let { c1: c } = added; c <= added.c2; c++) {
      const formula = formulaAround(sheet, table, added, c);
      for (let { r1: r } = added; (formula || isFirst) && r <= added.r2; r++) {
        const s = sheet.styleNumber(isFirst ? added.r2 + 1 : r, c);
        sheet.put(r, c, new Cell(null, s, formula && copiedFormula(formula, r, c)));
      }
    }
  }
}

/** The formula that a column has in the rows before and after some new ones. */
function formulaAround(sheet: Sheet, table: Table, { r1, r2 }: SheetRange, c: number): Formula | undefined {
  const first = table.range.r1 + Number(table.headerRow);
  const last = withoutTotals(table).r2;
  const near = [r1 - 1, r2 + 1, r1 - 2, r2 + 2].filter((r) => r >= first && r <= last);
  const formulas = near.flatMap((r) => sheet.get(r, c)?.f ?? []);
  const texts = formulas.map((formula) => storedText(formula, r1, c));
  // One that counts with the row before or after its own may have followed that, and differ from the others by now.
  const shared = formulas.find((_, i) => texts.includes(texts[i] ?? '', i + 1));
  if (table.columns[c - table.range.c1]?.formula !== undefined) return shared ?? formulas[0];
  return formulas.length === near.length ? shared : undefined;
}

/** Whether a cell has the same formula as the one above it. */
function isLikeAbove(sheet: Sheet, r: number, c: number): boolean {
  const [above, own] = [sheet.get(r - 1, c)?.f, sheet.get(r, c)?.f];
  return !!above && !!own && storedText(above, r, c) === storedText(own, r, c);
}

/** Ranges that reached from a column's first cell to its last go on to do so. */
function stretchReferences(sheet: Sheet, { range, headerRow }: Table, r2: number): void {
  const { wb } = sheet;
  const stretched = (old: SheetRange): SheetRange => {
    const isAll =
      old.r2 === range.r2 &&
      old.r1 < old.r2 &&
      (old.r1 === range.r1 || (headerRow && old.r1 === range.r1 + 1)) &&
      old.c1 >= range.c1 &&
      old.c2 <= range.c2;
    return isAll ? { ...old, r2 } : old;
  };
  const references = new References(wb, {
    cells(owner, old, reader) {
      // A running total within the table or beside it ends at its own row.
      const isRunning =
        reader?.sheet === sheet &&
        (contains(range, reader.r, reader.c) || (reader.r === range.r2 && isLikeAbove(sheet, reader.r, reader.c)));
      return { sheet: owner, range: owner === sheet && !isRunning ? stretched(old) : old };
    },
  });
  references.follow();
  for (const owner of wb.sheets) {
    const follow = <T extends ConditionalFormat | Validation>(rule: T): T =>
      references.rule(rule, owner, owner === sheet ? sameOr(rule.ranges, rule.ranges.map(stretched)) : rule.ranges);
    wb.history.set(owner, 'conditional', sameOr(owner.conditional, owner.conditional.map(follow)));
    wb.history.set(owner, 'validations', sameOr(owner.validations, owner.validations.map(follow)));
  }
}

/** The formula that a whole column has, if its last cells say so. */
function columnFormula(sheet: Sheet, { range, columns }: Table, r: number, c: number): Formula | null {
  const above = sheet.get(r - 1, c)?.f;
  if (!above || above.array) return null;
  const isColumn = columns[c - range.c1]?.formula !== undefined;
  return isColumn || isLikeAbove(sheet, r - 1, c) ? above : null;
}

/** Makes a new row like the one above it: its formats, and the formulas of its columns. */
function continueRow(sheet: Sheet, table: Table, r: number): void {
  const { styles } = sheet.wb;
  for (let { c1: c } = table.range; c <= Math.min(table.range.c2, LAST_COLUMN); c++) {
    const [above, cell] = [sheet.styleNumber(r - 1, c), sheet.get(r, c)];
    const [old, own] = [styles.get(above), sheet.styleOf(r, c)];
    const isPlain = sheet.styleNumber(r, c) === styles.changed(0, { code: own.code });
    // A date that was typed under plain numbers goes on to show as one.
    const isAlike =
      own.code === 'General' || (isDate(own.code) === isDate(old.code) && isPercent(own.code) === isPercent(old.code));
    const s = !isPlain ? sheet.styleNumber(r, c) : isAlike ? above : styles.changed(above, { code: own.code });
    const f = cell?.f ?? (cell?.v == null ? columnFormula(sheet, table, r, c) : null);
    if (s !== (cell?.s ?? 0) || f !== (cell?.f ?? null)) sheet.put(r, c, new Cell(cell?.v ?? null, s, f, cell?.rich));
  }
}
