import { parseNumber } from '../../../../src/common/number-formats/typed-input.ts';
import type { CellValue } from '../model/cell.ts';
import { LAST_ROW } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';
import type { Area } from './values.ts';

/** Shorter ranges are searched as fast without one. */
const WORTH_IT = 64;

/** Once formulas have read a column so many times over, it gets an index. */
const READS = 16;

type Rows = Map<CellValue, number[]>;

const NONE: readonly number[] = [];

const wordOf = (value: CellValue) =>
  typeof value === 'string' ? value.toLowerCase() : typeof value === 'object' && value ? value.e : value;

/** Leaves 45 of its bits, so that numbers which differ in the last ones are alike or next to each other. */
function shortened(value: number): number {
  const large = value * 257;
  return large - (large - value);
}

function numberOf(value: CellValue): number | null {
  const number = typeof value === 'string' ? parseNumber(value)?.v : value;
  return typeof number === 'number' ? shortened(number) : null;
}

/** The rows of a column by what stands there, for as long as none of its cells changes. */
export class ColumnIndex {
  readonly area: Area;
  private words: Rows | null = null;
  private numbers: Rows | null = null;

  constructor(area: Area) {
    this.area = area;
  }

  /** Lists of rows among which are all that hold the value, in any letter case, and as a number in any spelling. Each is in order. */
  rowsLike(value: CellValue): (readonly number[])[] {
    if (typeof value !== 'number') return [(this.words ??= this.sorted(wordOf)).get(wordOf(value)) ?? NONE];
    const numbers = (this.numbers ??= this.sorted(numberOf));
    const keys = new Set([value * (1 - 4e-15), value, value * (1 + 4e-15)].map(shortened));
    return Array.from(keys, (key) => numbers.get(key) ?? NONE);
  }

  private sorted(keyOf: (value: CellValue) => CellValue): Rows {
    const { sheet, r1, c1, r2 } = this.area;
    const rows: Rows = new Map();
    sheet.each(r1, c1, r2, c1, ({ v }, r) => {
      const key = keyOf(v);
      if (key === null) return;
      const known = rows.get(key);
      if (known) known.push(r);
      else rows.set(key, [r]);
    });
    return rows;
  }
}

interface Column {
  index?: ColumnIndex;
  /** So many of its cells have been read without an index, and from so many on it is worth one. */
  read: number;
  enough: number;
}

/** Indexes of the columns that formulas search again and again. */
export class ColumnIndexes {
  private readonly sheets = new Map<Sheet, Map<number, Column>>();

  clear(): void {
    this.sheets.clear();
  }

  /** Undefined while an index isn't worth it, or the area has cells without their results. */
  of(area: Area, hasResults: (area: Area) => boolean): ColumnIndex | undefined {
    const { sheet, r1, c1, r2, c2 } = area;
    const height = sheet.rows.length;
    const read = Math.min(r2 + 1, height) - r1;
    if (c1 !== c2 || read < WORTH_IT) return undefined;
    const columns = this.sheets.get(sheet) ?? new Map<number, Column>();
    this.sheets.set(sheet, columns);
    const column = columns.get(c1) ?? { read: 0, enough: READS * height };
    columns.set(c1, column);
    const known = column.index?.area;
    if (known && known.r1 <= r1 && known.r2 >= r2) return column.index;
    column.read += read;
    if (column.read < column.enough) return undefined;
    column.enough = column.read * 2;
    // One for the whole column serves ranges of any length, but below a list there may be a total that is still to come.
    const found = [{ ...area, r1: 0, r2: LAST_ROW }, area].find(hasResults);
    if (found) column.index = new ColumnIndex(found);
    return found && column.index;
  }
}
