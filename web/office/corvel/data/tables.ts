import { editedFrom } from '../../suite/source/origins.ts';
import { Cell } from '../model/cell.ts';
import { intersection, type SheetRange } from '../model/ranges.ts';
import { Refusal } from '../model/refusal.ts';
import { shownText } from '../model/shown-text.ts';
import type { Table } from '../model/tables.ts';
import type { Sheet, Workbook } from '../model/workbook.ts';
import { References } from '../structure/references.ts';
import { insertRows } from '../structure/shift-cells.ts';
import { applyFilters, filtersOf } from './filter.ts';

const STYLE = 'TableStyleMedium2';

/** A name that nothing else in the workbook has, as "Table3". */
export function freeName(wb: Workbook, stem = 'Table'): string {
  const taken = new Set([
    ...wb.names.map(({ name }) => name.toLowerCase()),
    ...wb.sheets.flatMap(({ tables }) => tables.map(({ name }) => name.toLowerCase())),
  ]);
  let number = 1;
  while (taken.has(`${stem}${number}`.toLowerCase())) number++;
  return stem + String(number);
}

/** Makes cells a table, whose head row names its columns, as part of a step. */
export function addTable(sheet: Sheet, range: SheetRange, hasHeads: boolean): void {
  const { wb } = sheet;
  const { history } = wb;
  const others = [...sheet.tables.map((table) => table.range), ...(sheet.filter ? [sheet.filter.range] : [])];
  if (others.some((other) => intersection(other, range))) throw new Refusal('A table cannot overlap another table.');
  if (sheet.merges.some((merge) => intersection(merge, range))) throw new Refusal('A table cannot have merged cells.');
  if (!hasHeads) insertRows(sheet, range.r1, 1);
  const whole = { ...range, r2: Math.max(range.r2 + (hasHeads ? 0 : 1), range.r1 + 1) };
  const names = new Set<string>();
  const columns = Array.from({ length: whole.c2 - whole.c1 + 1 }, (_, i) => {
    const c = whole.c1 + i;
    const own = shownText(sheet, whole.r1, c).trim();
    let name = own || `Column${i + 1}`;
    for (let number = 2; names.has(name.toLowerCase()); number++) name = `${own || 'Column'}${number}`;
    names.add(name.toLowerCase());
    // The head has to say the column's name as a text.
    if (sheet.get(whole.r1, c)?.v !== name) sheet.put(whole.r1, c, new Cell(name, sheet.styleNumber(whole.r1, c)));
    return { id: i + 1, name };
  });
  const table: Table = {
    id: Math.max(0, ...wb.sheets.flatMap(({ tables }) => tables.map(({ id }) => id))) + 1,
    name: freeName(wb),
    range: whole,
    headerRow: true,
    totalsRow: false,
    columns,
    filter: { range: whole, columns: new Map() },
    style: { name: STYLE, firstColumn: false, lastColumn: false, rowStripes: true, columnStripes: false },
  };
  history.set(sheet, 'tables', [...sheet.tables, table]);
  history.touchStructure();
}

export function changeTable(sheet: Sheet, table: Table, change: Partial<Table>): void {
  const tables = sheet.tables.map((one) => (one === table ? editedFrom({ ...one, ...change }, one) : one));
  sheet.wb.history.set(sheet, 'tables', tables);
  sheet.wb.history.touchStructure();
}

export function renameTable(sheet: Sheet, table: Table, name: string): void {
  const { wb } = sheet;
  const old = table.name.toLowerCase();
  new References(wb, {
    name: (one, kind) => (kind === 'table' && one.toLowerCase() === old ? name : one),
  }).follow();
  const now = sheet.tables.find((one) => one.id === table.id);
  if (now) changeTable(sheet, now, { name });
}

/** Leaves the cells of a table as they are; formulas that name it name its cells from now on. */
export function dissolveTable(sheet: Sheet, table: Table): void {
  const { wb } = sheet;
  const old = filtersOf(sheet);
  new References(wb, { dissolved: table }).follow();
  wb.history.set(
    sheet,
    'tables',
    sheet.tables.filter(({ id }) => id !== table.id),
  );
  applyFilters(sheet, old);
  wb.history.touchStructure();
}

/** Shows or takes away the row of totals under a table. */
export function toggleTotals(sheet: Sheet, table: Table): void {
  const { range, columns } = table;
  if (table.totalsRow) {
    for (let { c1: c } = range; c <= range.c2; c++) sheet.put(range.r2, c, undefined);
    changeTable(sheet, table, { range: { ...range, r2: range.r2 - 1 }, totalsRow: false });
    return;
  }
  const r = range.r2 + 1;
  let isFree = true;
  sheet.each(r, range.c1, r, range.c2, ({ v }) => {
    isFree = v === null;
    return isFree;
  });
  if (!isFree) insertRows(sheet, r, 1);
  const last = columns.length - 1;
  const isNumber = typeof sheet.get(range.r2, range.c2)?.v === 'number';
  const name = columns[last]?.name ?? '';
  const fn = isNumber ? 'sum' : 'count';
  const quoted = name.replace(/['#@[\]]/g, "'$&");
  const formula = { text: `SUBTOTAL(${isNumber ? 109 : 103},${table.name}[${quoted}])`, r, c: range.c2 };
  sheet.put(r, range.c1, new Cell('Total', sheet.styleNumber(r, range.c1)));
  sheet.put(r, range.c2, new Cell(null, sheet.styleNumber(range.r2, range.c2), formula));
  const totals = columns.map((column, i) => {
    if (i === last) return editedFrom({ ...column, total: { fn } }, column);
    return i === 0 ? editedFrom({ ...column, total: { label: 'Total' } }, column) : column;
  });
  const now = sheet.tables.find(({ id }) => id === table.id) ?? table;
  changeTable(sheet, now, { range: { ...now.range, r2: r }, totalsRow: true, columns: totals });
}
