/*
 * Turns a table reference into the one rectangle of cells that it covers, on the sheet that owns
 * the table. The table is found first, then its columns, then its rows. Whatever can't be resolved
 * leaves through `fail`, which throws, so callers get either an area or a `Failure`.
 */
import type { Sheet, Workbook } from '../model/workbook.ts';
import type { Table } from '../model/tables.ts';
import type { Node } from './syntax.ts';
import { type Area, fail, REF, VALUE } from './values.ts';

type TableNode = Extract<Node, { k: 'table' }>;

interface Place {
  wb: Workbook;
  sheet: Sheet;
  r: number;
  c: number;
}

function findTable({ wb, sheet, r, c }: Place, name: string): { sheet: Sheet; table: Table } {
  if (!name) {
    // Without a name, it is the table that the formula stands in.
    const table = sheet.tables.find(({ range }) => r >= range.r1 && r <= range.r2 && c >= range.c1 && c <= range.c2);
    return table ? { sheet, table } : fail(REF);
  }
  const wanted = name.toLowerCase();
  for (const owner of wb.sheets) {
    const table = owner.tables.find((one) => one.name.toLowerCase() === wanted);
    if (table) return { sheet: owner, table };
  }
  return fail(REF);
}

/** The cells of a table that a formula names. */
export function tableAreas(node: TableNode, place: Place): Area[] {
  const { sheet, table } = findTable(place, node.table);
  const { range, headerRow, totalsRow, columns } = table;
  const columnAt = (name: string) => {
    const at = columns.findIndex((column) => column.name.toLowerCase() === name.toLowerCase());
    return at < 0 ? fail(REF) : range.c1 + at;
  };
  const c1 = node.first === undefined ? range.c1 : columnAt(node.first);
  // Without any column the whole width counts; with only a first one, that column alone.
  const c2 = node.last === undefined ? (node.first === undefined ? range.c2 : c1) : columnAt(node.last);
  // A table in rows 4 to 9 with a header and a totals row has its data in 5 to 8.
  const [first, last] = [range.r1 + (headerRow ? 1 : 0), range.r2 - (totalsRow ? 1 : 0)];
  const rows = new Set(
    (node.items.length > 0 ? node.items : ['#Data' as const]).map((item): string => {
      if (item === '#All') return `${range.r1}:${range.r2}`;
      if (item === '#Data') return `${first}:${last}`;
      if (item === '#Headers') return headerRow ? `${range.r1}:${range.r1}` : fail(REF);
      if (item === '#Totals') return totalsRow ? `${range.r2}:${range.r2}` : fail(REF);
      return place.r >= first && place.r <= last ? `${place.r}:${place.r}` : fail(VALUE);
    }),
  );
  // The items merge into one span from the lowest to the highest row: `4:4` for the headers and
  // `5:8` for the data give 4 to 8. Columns named from right to left are put in order likewise.
  const bounds = [...rows].flatMap((pair) => pair.split(':').map(Number));
  return [{ sheet, r1: Math.min(...bounds), c1: Math.min(c1, c2), r2: Math.max(...bounds), c2: Math.max(c1, c2) }];
}
