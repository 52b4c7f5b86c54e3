/*
 * Turns ranges into tables and keeps their records in agreement with the cells: column names with
 * the head cells, formulas with the names they use, and the totals row with the functions set for
 * its columns. A record is replaced rather than altered, through the history of the workbook.
 * Rewriting references or inserting rows can itself replace a table's record, so methods that do
 * this look the table up again by its id before they change it. Names are compared without regard
 * to case.
 */
import { edited } from '../../suite/source/origins.ts';
import { Cell } from '../model/cell.ts';
import { contains, intersection, type SheetRange } from '../model/ranges.ts';
import { Refusal } from '../model/refusal.ts';
import { shownText } from '../model/shown-text.ts';
import type { Table, TableColumn } from '../model/tables.ts';
import type { CellPlace, Sheet, Workbook } from '../model/workbook.ts';
import { References } from '../structure/references.ts';
import { insertRows } from '../structure/shift-cells.ts';
import { applyFilters, filtersOf } from './filter.ts';

const STYLE = 'TableStyleMedium2';

/** By which numbers SUBTOTAL knows the functions of totals, without hidden rows. */
const SUBTOTALS: ReadonlyMap<string, number> = new Map([
  ['average', 101],
  ['countNums', 102],
  ['count', 103],
  ['max', 104],
  ['min', 105],
  ['stdDev', 107],
  ['sum', 109],
  ['var', 110],
]);

/** A name that nothing else in the workbook has, as "Table3". */
export function freeName(wb: Workbook, stem = 'Table'): string {
  // Defined names and table names share one set, as formulas use both alike. The lowest free
  // number wins: with Table1 and Table3 taken, the result is Table2.
  const taken = new Set([
    ...wb.names.map(({ name }) => name.toLowerCase()),
    ...wb.sheets.flatMap(({ tables }) => tables.map(({ name }) => name.toLowerCase())),
  ]);
  let number = 1;
  while (taken.has(`${stem}${number}`.toLowerCase())) number++;
  return stem + String(number);
}

/** What a head cell names its column, which has to be a text that no other column has. Part of a step. */
function headName(sheet: Sheet, r: number, c: number, taken: ReadonlySet<string>, place: number): string {
  // The text counts as it shows, so a formatted number gives its formatted form.
  const own = shownText(sheet, r, c).trim();
  let name = own || `Column${place}`;
  // A second "Price" becomes "Price2", then "Price3". A blank head in place 3 tries "Column3"
  // first and, if that is taken, "Column1", "Column2" and so on.
  for (let number = own ? 2 : 1; taken.has(name.toLowerCase()); number++) name = `${own || 'Column'}${number}`;
  const cell = sheet.get(r, c);
  // A number or formula in the head is replaced by its text, so that the cell says exactly what
  // the column is called. The format stays.
  if (cell?.v !== name || cell.f) sheet.put(r, c, new Cell(name, sheet.styleNumber(r, c)));
  return name;
}

/** Columns with the names that stand in the first row of a range, for a table which may have others already. */
export function columnsFrom(sheet: Sheet, { r1, c1, c2 }: SheetRange, table?: Table): TableColumn[] {
  const columns = [...(table?.columns ?? [])];
  const names = new Set(columns.map(({ name }) => name.toLowerCase()));
  // New ids go on from the highest one in use: after 1, 2 and 5 comes 6. Without a table they
  // begin at 1.
  let id = Math.max(0, ...columns.map((column) => column.id));
  return Array.from({ length: c2 - c1 + 1 }, (_, i) => {
    const place = columns.length + i + 1;
    const name = table?.headerRow === false ? `Column${place}` : headName(sheet, r1, c1 + i, names, place);
    // Added at once, so that two equal heads within the same range also get different names.
    names.add(name.toLowerCase());
    return { id: ++id, name };
  });
}

/** Lets columns of tables have the names that their heads say now, and formulas name them so. Part of a step. */
export function followHeads(changed: readonly CellPlace[]): void {
  for (const { sheet, r, c } of changed) {
    const table = sheet.tables.find(({ range, headerRow }) => headerRow && range.r1 === r && contains(range, r, c));
    const column = table?.columns[c - table.range.c1];
    // Nothing to do for cells outside a head row, or for a head that still says its column's name
    // as plain text.
    if (!table || !column || (sheet.get(r, c)?.v === column.name && !sheet.get(r, c)?.f)) continue;
    // The column's own name is left out; otherwise changing "price" to "Price" would end up as
    // "Price2".
    const others = new Set(table.columns.flatMap((one) => (one === column ? [] : one.name.toLowerCase())));
    const name = headName(sheet, r, c, others, c - table.range.c1 + 1);
    if (name === column.name) continue;
    const isMeant = (owner: string, one: string) =>
      owner.toLowerCase() === table.name.toLowerCase() && one.toLowerCase() === column.name.toLowerCase();
    // Formulas are rewritten while the old name is still known. Only then does the column get the
    // new one.
    new References(sheet.wb, { column: (owner, one) => (isMeant(owner, one) ? name : one) }).follow();
    const now = sheet.tables.find(({ id }) => id === table.id) ?? table;
    changeTable(sheet, now, {
      columns: now.columns.map((one) => (one.id === column.id ? edited(one, { name }) : one)),
    });
  }
}

/** Makes cells a table, whose head row names its columns, as part of a step. */
export function addTable(sheet: Sheet, range: SheetRange, hasHeads: boolean): void {
  const { wb } = sheet;
  const { history } = wb;
  const others = [...sheet.tables.map((table) => table.range), ...(sheet.filter ? [sheet.filter.range] : [])];
  if (others.some((other) => intersection(other, range))) throw new Refusal('A table cannot overlap another table.');
  if (sheet.merges.some((merge) => intersection(merge, range))) throw new Refusal('A table cannot have merged cells.');
  // Comes after the refusals, so that a refused table leaves no inserted row behind. The new row
  // is blank, and columnsFrom fills it with Column1, Column2 and so on.
  if (!hasHeads) insertRows(sheet, range.r1, 1);
  // Rows 5 to 8 without heads become 5 to 9: the inserted row 5 takes the heads and the data moves
  // to 6 to 9. A range with a head row alone is given one row below it.
  const whole = { ...range, r2: Math.max(range.r2 + (hasHeads ? 0 : 1), range.r1 + 1) };
  const columns = columnsFrom(sheet, whole);
  // The id is unique in the whole workbook, not just on this sheet.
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

/**
 * Finds the table by identity, so the caller has to pass the record that the sheet holds at this
 * moment. An outdated one matches nothing and the change is lost without an error.
 */
export function changeTable(sheet: Sheet, table: Table, change: Partial<Table>): void {
  const tables = sheet.tables.map((one) => (one === table ? edited(one, change) : one));
  sheet.wb.history.set(sheet, 'tables', tables);
  sheet.wb.history.touchStructure();
}

export function renameTable(sheet: Sheet, table: Table, name: string): void {
  const { wb } = sheet;
  const old = table.name.toLowerCase();
  // The kind is tested too, so a defined name that is spelled alike is left alone.
  new References(wb, {
    name: (one, kind) => (kind === 'table' && one.toLowerCase() === old ? name : one),
  }).follow();
  const now = sheet.tables.find((one) => one.id === table.id);
  if (now) changeTable(sheet, now, { name });
}

/** Leaves the cells of a table as they are; formulas that name it name its cells from now on. */
export function dissolveTable(sheet: Sheet, table: Table): void {
  const { wb } = sheet;
  // Read while the table is still there, because its filter goes with it; applyFilters gets this
  // earlier state once the table is gone.
  const old = filtersOf(sheet);
  // Has to come before the table is removed, as the formulas that name it are turned into
  // references to its cells. The removal then goes by id, since this may have replaced the record.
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
    // The cells are emptied with their formats. The columns keep their choice of totals, which is
    // how it can come back later.
    for (let { c1: c } = range; c <= range.c2; c++) sheet.put(range.r2, c, undefined);
    changeTable(sheet, table, { range: { ...range, r2: range.r2 - 1 }, totalsRow: false });
    return;
  }
  const r = range.r2 + 1;
  let isFree = !sheet.merges.some((merge) => intersection(merge, { ...range, r1: r, r2: r }));
  // Returning false ends the walk at the first value found. If a value or a merge is in the way, a
  // whole row is inserted instead of overwriting it.
  sheet.each(r, range.c1, r, range.c2, ({ v }) => {
    isFree &&= v === null;
    return isFree;
  });
  if (!isFree) insertRows(sheet, r, 1);
  const last = columns.length - 1;
  // The last cell of the last column decides: a number there suggests a sum, anything else a
  // count.
  const fn = typeof sheet.get(range.r2, range.c2)?.v === 'number' ? 'sum' : 'count';
  // Those that it had before come back.
  const totals = columns.map((column, i) => {
    // Columns with a known function stay as they are. Otherwise the last one gets the function and
    // the first the label "Total", unless it has a label. In a table of one column the function
    // wins.
    if (SUBTOTALS.has(column.total?.fn ?? '')) return column;
    if (i === last) return edited(column, { total: { fn } });
    return i === 0 && !column.total?.label ? edited(column, { total: { label: 'Total' } }) : column;
  });
  for (const [i, { name, total }] of totals.entries()) {
    const c = range.c1 + i;
    const code = SUBTOTALS.get(total?.fn ?? '');
    if (code) {
      // These characters have a meaning inside the brackets of a table reference and need an
      // apostrophe before them: "Cost [net]" becomes "Cost '[net']".
      const quoted = name.replace(/['#@[\]]/g, "'$&");
      const formula = { text: `SUBTOTAL(${code},${table.name}[${quoted}])`, r, c };
      // The total takes the format of the last data row, so a sum of prices looks like a price.
      // Its value is null until it is calculated.
      sheet.put(r, c, new Cell(null, sheet.styleNumber(range.r2, c), formula));
    } else if (total?.label) sheet.put(r, c, new Cell(total.label, sheet.styleNumber(r, c)));
  }
  const now = sheet.tables.find(({ id }) => id === table.id) ?? table;
  changeTable(sheet, now, { range: { ...now.range, r2: r }, totalsRow: true, columns: totals });
}
