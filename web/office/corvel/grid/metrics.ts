import { PX_PER_PT } from '../../suite/core/units.ts';
import type { Row } from '../model/cell.ts';
import { LAST_COLUMN, LAST_ROW, type SheetRange } from '../model/ranges.ts';
import type { Sheet, Workbook } from '../model/workbook.ts';
import { fontCss, fontFamily, textWidth } from './fonts.ts';

/** Where rows or columns lie that are all alike but for some. Lengths are pixels at 100 %. */
export class Lengths {
  private readonly usual: number;
  private readonly last: number;
  /** Those that differ, and how much all before each of them are longer than usual. */
  private readonly places: number[] = [];
  private readonly sums: number[] = [0];
  private readonly own: number[] = [];

  constructor(usual: number, last: number, others: Iterable<readonly [place: number, length: number]>) {
    this.usual = usual;
    this.last = last;
    let sum = 0;
    for (const [place, length] of others) {
      if (length === usual) continue;
      this.places.push(place);
      this.own.push(length);
      sum += length - usual;
      this.sums.push(sum);
    }
  }

  /** How many of those that differ come before. */
  private before(place: number): number {
    let [low, high] = [0, this.places.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((this.places[middle] ?? 0) < place) low = middle + 1;
      else high = middle;
    }
    return low;
  }

  length(place: number): number {
    const at = this.before(place);
    return this.places[at] === place ? (this.own[at] ?? this.usual) : this.usual;
  }

  start(place: number): number {
    return place * this.usual + (this.sums[this.before(place)] ?? 0);
  }

  get total(): number {
    return this.start(this.last + 1);
  }

  /** The one that lies there; a hidden one never does. */
  at(position: number): number {
    let [low, high] = [0, this.last];
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (this.start(middle) <= position) low = middle;
      else high = middle - 1;
    }
    return low;
  }

  /** The next one with a length in a direction, or the same place at the edge. */
  next(place: number, step: 1 | -1): number {
    for (let at = place + step; at >= 0 && at <= this.last; at += step) if (this.length(at) > 0) return at;
    return place;
  }
}

const digitWidths = new WeakMap<Workbook, number>();

/** The width of a digit in the workbook's plain font, in which column widths count. */
export function digitWidth(wb: Workbook): number {
  const known = digitWidths.get(wb);
  if (known !== undefined) return known;
  const font = fontCss(fontFamily(wb, wb.styles.get(0).font), wb.styles.get(0).font);
  const width = Math.max(1, Math.round(textWidth(font, '0')));
  digitWidths.set(wb, width);
  return width;
}

/** Pixels of a column's width in characters. */
export const columnPixels = (wb: Workbook, width: number): number => {
  const digit = digitWidth(wb);
  return Math.trunc(((256 * width + Math.trunc(128 / digit)) / 256) * digit);
};

/** No program makes a column wider. */
const MOST_CHARACTERS = 255;

/** Characters, to which the file format rounds. */
export const columnCharacters = (wb: Workbook, pixels: number): number =>
  Math.min(MOST_CHARACTERS, Math.trunc((pixels / digitWidth(wb)) * 256) / 256);

/** Positions of a sheet's rows and columns. Made anew when heights or widths have changed. */
export class SheetMetrics {
  readonly rows: Lengths;
  readonly columns: Lengths;

  constructor(sheet: Sheet, rowHeight: (row: Row, r: number) => number) {
    const usualHeight = sheet.hiddenRows ? 0 : Math.round(sheet.rowHeight * PX_PER_PT);
    const rows: [number, number][] = [];
    sheet.rows.forEach((row, r) => {
      if (row) rows.push([r, rowHeight(row, r)]);
    });
    this.rows = new Lengths(usualHeight, LAST_ROW, rows);
    const usualWidth = columnPixels(sheet.wb, sheet.columnWidth);
    const columns = function* (): Generator<[number, number]> {
      // A broken file may name columns again and again, or by the billion.
      let next = 0;
      for (const { c1, c2, width, hidden } of sheet.columns) {
        const pixels = hidden ? 0 : width === undefined ? usualWidth : columnPixels(sheet.wb, width);
        const last = Math.min(c2, LAST_COLUMN);
        if (pixels !== usualWidth) for (let c = Math.max(c1, next); c <= last; c++) yield [c, pixels];
        next = Math.max(next, last + 1);
      }
    };
    this.columns = new Lengths(usualWidth, LAST_COLUMN, columns());
  }

  box({ r1, c1, r2, c2 }: SheetRange): { x: number; y: number; w: number; h: number } {
    const [x, y] = [this.columns.start(c1), this.rows.start(r1)];
    return { x, y, w: this.columns.start(c2 + 1) - x, h: this.rows.start(r2 + 1) - y };
  }
}
