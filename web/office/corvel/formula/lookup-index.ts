import type { CellValue } from '../model/cell.ts';
import type { Sheet } from '../model/workbook.ts';
import type { Area } from './values.ts';

/** Shorter columns are searched as fast without one. */
const WORTH_IT = 64;

const keyOf = (value: CellValue) => {
  if (typeof value === 'string') return value.toLowerCase();
  // The last bits of a fraction don't count.
  return typeof value === 'number' && !Number.isInteger(value) ? Number(value.toPrecision(15)) : value;
};

/** Where in long columns a value stands, so that ten thousand lookups don't read them ten thousand times. */
export class LookupIndex {
  private readonly columns = new Map<Sheet, Map<string, Map<CellValue, number> | 'once'>>();

  clear(): void {
    this.columns.clear();
  }

  /** The place of the value in the area's first column; undefined while an index isn't worth it. */
  find(
    area: Area,
    value: CellValue,
    each: (area: Area, visit: (value: CellValue, r: number) => void) => void,
  ): number | undefined {
    const { sheet, r1, c1, r2 } = area;
    if (r2 - r1 < WORTH_IT) return undefined;
    const known = this.columns.get(sheet) ?? new Map<string, Map<CellValue, number> | 'once'>();
    this.columns.set(sheet, known);
    const name = `${c1},${r1},${r2}`;
    const column = known.get(name);
    if (!column) {
      known.set(name, 'once');
      return undefined;
    }
    if (column !== 'once') return column.get(keyOf(value)) ?? -1;
    const places = new Map<CellValue, number>();
    each({ ...area, c2: c1 }, (cell, r) => {
      const key = keyOf(cell);
      if (cell !== null && !places.has(key)) places.set(key, r - r1);
    });
    known.set(name, places);
    return places.get(keyOf(value)) ?? -1;
  }
}
