import type { Sheet } from '../model/workbook.ts';
import type { Area } from './values.ts';

const keyOf = (r: number, c: number) => r * 16_384 + c;

/** A range that formulas read. Those that name the same range share it. */
export interface WatchedRange<T> {
  readonly area: Area;
  readonly readers: T[];
  /** The last wave of changes that went through its readers. */
  wave: number;
  /** The last calculation in which all its cells had their results. */
  settled: number;
}

interface Level<T> {
  /** Blocks of the level are so many bits high and wide. */
  rows: number;
  columns: number;
  blocks: Map<number, WatchedRange<T>[]>;
}

/** Blocks of a level are at least as large as its ranges, so that each lies in four of them at most. */
const bitsFor = (length: number) => 32 - Math.clz32(length - 1);
const blockOf = (r: number, c: number, { rows, columns }: Pick<Level<unknown>, 'rows' | 'columns'>) =>
  keyOf(r >> rows, c >> columns);

const NONE: readonly never[] = [];

class SheetReaders<T> {
  readonly cells = new Map<number, T[]>();
  readonly ranges = new Map<string, WatchedRange<T>>();
  readonly levels = new Map<number, Level<T>>();
}

/** Who reads a cell: found by the cell for single references, and by blocks of many sizes for ranges. */
export class Dependants<T> {
  /** Grows with each reader. */
  version = 0;
  private readonly sheets = new Map<Sheet, SheetReaders<T>>();

  private of(sheet: Sheet): SheetReaders<T> {
    const known = this.sheets.get(sheet);
    if (known) return known;
    const made = new SheetReaders<T>();
    this.sheets.set(sheet, made);
    return made;
  }

  addCell(reader: T, sheet: Sheet, r: number, c: number): void {
    this.version++;
    const { cells } = this.of(sheet);
    const readers = cells.get(keyOf(r, c));
    if (readers) readers.push(reader);
    else cells.set(keyOf(r, c), [reader]);
  }

  addRange(reader: T, area: Area): WatchedRange<T> {
    this.version++;
    const { sheet, r1, c1, r2, c2 } = area;
    const { ranges, levels } = this.of(sheet);
    const name = `${r1},${c1},${r2},${c2}`;
    const known = ranges.get(name);
    if (known) {
      known.readers.push(reader);
      return known;
    }
    const made: WatchedRange<T> = { area, readers: [reader], wave: -1, settled: -1 };
    ranges.set(name, made);
    const [rows, columns] = [bitsFor(r2 - r1 + 1), bitsFor(c2 - c1 + 1)];
    const level = levels.get(rows * 32 + columns) ?? { rows, columns, blocks: new Map() };
    levels.set(rows * 32 + columns, level);
    for (const r of new Set([r1 >> rows, r2 >> rows])) {
      for (const c of new Set([c1 >> columns, c2 >> columns])) {
        const block = level.blocks.get(keyOf(r, c));
        if (block) block.push(made);
        else level.blocks.set(keyOf(r, c), [made]);
      }
    }
    return made;
  }

  /** The formulas that name just this cell. */
  ofCell(sheet: Sheet, r: number, c: number): readonly T[] {
    return this.sheets.get(sheet)?.cells.get(keyOf(r, c)) ?? NONE;
  }

  /** The watched ranges that a cell lies in. */
  around(sheet: Sheet, r: number, c: number): readonly WatchedRange<T>[] {
    const levels = this.sheets.get(sheet)?.levels;
    if (!levels || levels.size === 0) return NONE;
    const found: WatchedRange<T>[] = [];
    for (const level of levels.values()) {
      for (const range of level.blocks.get(blockOf(r, c, level)) ?? NONE) {
        const { r1, c1, r2, c2 } = range.area;
        if (r >= r1 && r <= r2 && c >= c1 && c <= c2) found.push(range as WatchedRange<T>);
      }
    }
    return found;
  }
}
