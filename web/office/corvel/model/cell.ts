import type { CellValue } from '../../../../src/common/number-formats/typed-input.ts';
import type { SheetRange } from '../../suite/contract/corvel.ts';
import type { Font } from './style.ts';

export type { CellValue, ErrorValue } from '../../../../src/common/number-formats/typed-input.ts';

/** A text in several fonts. The cell's value is the same text without them. */
export interface RichText {
  readonly runs: readonly { readonly text: string; readonly font?: Font }[];
}

/** A text as files store it once for many cells. */
export interface SharedText {
  readonly text: string;
  readonly rich: RichText | null;
}

/**
 * A formula as one cell holds it. Cells that it was filled into share the record, and read its relative references from
 * where they stand themselves.
 */
export interface Formula {
  /** Without "=", as the cell in row `r` and column `c` has it, in the spelling of files. */
  readonly text: string;
  readonly r: number;
  readonly c: number;
  /** Of an array formula: the cells that show its results, which all hold the record. Its own cell is the first. */
  readonly array?: SheetRange;
  /** The array takes as many cells as it has results. */
  readonly spills?: boolean;
  /** The record can't be calculated, as a data table: its cells keep the file's results. */
  readonly kept?: boolean;
}

/** A cell is never changed but for a formula's result: an edit puts another one in its place. */
export class Cell {
  /** What was entered, or a formula's last result, which only `setResult` changes. */
  readonly v: CellValue;
  /** The index of its format in the workbook's styles. */
  readonly s: number;
  readonly f: Formula | null;
  readonly rich: RichText | null;

  constructor(v: CellValue, s = 0, f: Formula | null = null, rich: RichText | null = null) {
    this.v = v;
    this.s = s;
    this.f = f;
    this.rich = rich;
  }
}

/** The characters of a row in the text of the sheet's part that it was read from, and its number there. */
export interface RowSource {
  readonly r: number;
  readonly start: number;
  readonly end: number;
}

/** A row's number is its place in the sheet's `rows`. */
export class Row {
  readonly cells: (Cell | undefined)[] = [];
  /** The row may differ from its source, so that saving has to compare them. */
  stale = false;
  /** In points; the sheet's own height where there is none. */
  readonly height: number | undefined = undefined;
  /** The height was set by hand, and does not follow the contents. */
  readonly customHeight: boolean = false;
  readonly hidden: boolean = false;
  /** Hidden by a filter, and shown again when that goes. */
  readonly filtered: boolean = false;
  /** The format of cells that are not stored. */
  readonly s: number | undefined = undefined;
  readonly outline: number = 0;
  readonly collapsed: boolean = false;
  readonly source: RowSource | null;

  constructor(source: RowSource | null = null) {
    this.source = source;
  }
}

/** The one way to store what a formula gives. */
export function setResult(row: Row, cell: Cell, value: CellValue): void {
  (cell as { v: CellValue }).v = value;
  row.stale = true;
}
