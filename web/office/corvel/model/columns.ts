/*
 * Rebuilds a sheet's list of column runs so that `c1` to `c2` take a change, splitting runs that
 * reach over either end and filling gaps between them.
 */
import { edited, editedFrom } from '../../suite/source/origins.ts';
import type { Column, Sheet } from './workbook.ts';

type ColumnChange = { readonly [K in Exclude<keyof Column, 'c1' | 'c2'>]?: Column[K] | undefined };

/**
 * Undefined and false count as nothing said, so `add` stores no run that has only such fields.
 */
const fieldsOf = ({ c1: _c1, c2: _c2, ...fields }: Column): ColumnChange =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined && value !== false));

/** Changes columns as part of a step. `change` gets what a run of them has now, or nothing. */
export function changeColumns(
  sheet: Sheet,
  c1: number,
  c2: number,
  change: (old: Column | undefined) => ColumnChange,
): void {
  const columns: Column[] = [];
  let next = c1;
  const add = (from: number, to: number, old: Column | undefined) => {
    if (from > to) return;
    const fields = fieldsOf({ ...old, ...change(old), c1: from, c2: to });
    if (Object.keys(fields).length === 0) return;
    const column = { ...fields, c1: from, c2: to };
    columns.push(old ? editedFrom(column, old) : column);
  };
  const keep = (old: Column, from: number, to: number) => {
    if (from > to) return;
    columns.push(from === old.c1 && to === old.c2 ? old : edited(old, { c1: from, c2: to }));
  };
  // Changing 2 to 4 over a run of 0 to 3 keeps 0 to 1, changes 2 to 3, and makes 4 anew after the
  // loop. `next` only moves forward, so runs must be in rising order without overlaps.
  for (const old of sheet.columns) {
    const [from, to] = [Math.max(old.c1, c1), Math.min(old.c2, c2)];
    if (from > to) {
      if (old.c1 > c2) {
        add(next, c2, undefined);
        next = c2 + 1;
      }
      columns.push(old);
      continue;
    }
    keep(old, old.c1, from - 1);
    add(next, from - 1, undefined);
    add(from, to, old);
    next = to + 1;
    keep(old, to + 1, old.c2);
  }
  add(next, c2, undefined);
  sheet.wb.history.set(sheet, 'columns', columns);
}
