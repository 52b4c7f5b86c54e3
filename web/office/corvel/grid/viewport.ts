import { clamp } from '../../../../src/common/clamp.ts';
import { LAST_COLUMN, LAST_ROW, type SheetRange } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';
import type { Lengths, SheetMetrics } from './metrics.ts';

export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** A stretch of rows or columns in the window. */
interface Stretch {
  first: number;
  last: number;
  /** Where its first one begins, which may be out of view. */
  start: number;
  /** The part of the window that it may fill. */
  from: number;
  to: number;
}

/** A part of the window that scrolls by itself, or not at all. */
export interface Pane {
  range: SheetRange;
  /** Where the range's first corner lies. */
  x: number;
  y: number;
  clip: Box;
}

export const HEADING_HEIGHT = 22;
const DIGIT = 7;

/**
 * Which cells lie where in the window. Positions in the window are CSS pixels; those in the sheet are pixels at 100 %, and
 * scrolling counts in them.
 */
export class Viewport {
  readonly sheet: Sheet;
  readonly metrics: SheetMetrics;
  readonly width: number;
  readonly height: number;
  /** How far the part that scrolls has been moved. */
  readonly scrollX: number;
  readonly scrollY: number;
  /** Pixels of the screen for a CSS pixel. Whatever scrolls moves by whole ones. */
  readonly ratio: number;

  constructor(
    sheet: Sheet,
    metrics: SheetMetrics,
    size: { width: number; height: number },
    scroll: { x: number; y: number },
    ratio: number,
  ) {
    this.ratio = ratio;
    this.sheet = sheet;
    this.metrics = metrics;
    this.width = size.width;
    this.height = size.height;
    this.scrollX = scroll.x;
    this.scrollY = scroll.y;
  }

  get zoom(): number {
    return this.sheet.view.zoom / 100;
  }

  get headingHeight(): number {
    return this.sheet.view.headings ? HEADING_HEIGHT : 0;
  }

  /** Room for the number of the last row in view. */
  get headingWidth(): number {
    if (!this.sheet.view.headings) return 0;
    const bottom = this.metrics.rows.at(this.scrollY + this.frozenBottom + this.height / this.zoom) + 1;
    return Math.max(32, String(bottom).length * DIGIT + 14);
  }

  /** Where the frozen rows end in the sheet. */
  private get frozenBottom(): number {
    const { frozen, top } = this.sheet.view;
    return this.metrics.rows.start(frozen.rows ? top.r + frozen.rows : 0);
  }

  private stretches(
    lengths: Lengths,
    last: number,
    heading: number,
    frozen: number,
    top: number,
    scroll: number,
    size: number,
  ): Stretch[] {
    const { zoom, ratio } = this;
    const found: Stretch[] = [];
    const whole = (pixels: number) => Math.round(pixels * ratio) / ratio;
    const startOf = (from: number, position: number, first: number) =>
      from - whole(position * zoom) + lengths.start(first) * zoom;
    let from = whole(heading);
    if (frozen > 0) {
      const to = from + whole(lengths.start(top + frozen) * zoom) - whole(lengths.start(top) * zoom);
      const start = startOf(from, lengths.start(top), top);
      found.push({ first: top, last: top + frozen - 1, start, from, to: Math.min(to, size) });
      from = to;
    }
    if (from >= size) return found;
    const position = lengths.start(frozen > 0 ? top + frozen : 0) + scroll;
    const first = lengths.at(position);
    const end = Math.min(last, lengths.at(position + (size - from) / zoom));
    found.push({ first, last: end, start: startOf(from, position, first), from, to: size });
    return found;
  }

  private get across(): Stretch[] {
    const { frozen, top } = this.sheet.view;
    return this.stretches(
      this.metrics.columns,
      LAST_COLUMN,
      this.headingWidth,
      frozen.columns,
      top.c,
      this.scrollX,
      this.width,
    );
  }

  private get down(): Stretch[] {
    const { frozen, top } = this.sheet.view;
    return this.stretches(
      this.metrics.rows,
      LAST_ROW,
      this.headingHeight,
      frozen.rows,
      top.r,
      this.scrollY,
      this.height,
    );
  }

  /** From the first corner on; up to four of them. */
  get panes(): Pane[] {
    const across = this.across;
    return this.down.flatMap((rows) =>
      across.map((columns) => ({
        range: { r1: rows.first, c1: columns.first, r2: rows.last, c2: columns.last },
        x: columns.start,
        y: rows.start,
        clip: { x: columns.from, y: rows.from, w: columns.to - columns.from, h: rows.to - rows.from },
      })),
    );
  }

  /** The part of a range that one pane shows. */
  boxIn(pane: Pane, range: SheetRange): Box {
    const { zoom, metrics } = this;
    const { x, y, w, h } = metrics.box(range);
    const left = pane.x + (x - metrics.columns.start(pane.range.c1)) * zoom;
    const top = pane.y + (y - metrics.rows.start(pane.range.r1)) * zoom;
    return { x: left, y: top, w: w * zoom, h: h * zoom };
  }

  /** Where a cell shows, in the pane that it belongs to. */
  cellBox(range: SheetRange): Box {
    const { frozen, top } = this.sheet.view;
    const { panes } = this;
    const isFixed = (pane: Pane) => [
      frozen.rows > 0 && pane.range.r1 === top.r && pane.range.r2 === top.r + frozen.rows - 1,
      frozen.columns > 0 && pane.range.c1 === top.c && pane.range.c2 === top.c + frozen.columns - 1,
    ];
    const wanted = [
      frozen.rows > 0 && range.r1 < top.r + frozen.rows,
      frozen.columns > 0 && range.c1 < top.c + frozen.columns,
    ];
    const pane = panes.find((other) => isFixed(other).every((fixed, i) => fixed === wanted[i])) ?? panes.at(-1);
    return pane ? this.boxIn(pane, range) : { x: 0, y: 0, w: 0, h: 0 };
  }

  private at(stretches: readonly Stretch[], lengths: Lengths, position: number): number {
    const stretch = stretches.find(({ to }) => position < to) ?? stretches.at(-1);
    if (!stretch) return 0;
    const within = (Math.max(position, stretch.from) - stretch.start) / this.zoom;
    return lengths.at(lengths.start(stretch.first) + within);
  }

  /** The cell under a point of the window; the nearest one for a point outside. */
  cellAt(x: number, y: number): { r: number; c: number } {
    return {
      r: clamp(this.at(this.down, this.metrics.rows, y), 0, LAST_ROW),
      c: clamp(this.at(this.across, this.metrics.columns, x), 0, LAST_COLUMN),
    };
  }

  /** The scroll position that brings a cell into view with as little movement as possible. */
  scrollTo(r: number, c: number): { x: number; y: number } {
    const { frozen, top } = this.sheet.view;
    const { zoom, metrics } = this;
    const along = (
      lengths: Lengths,
      place: number,
      fixed: number,
      first: number,
      scroll: number,
      from: number,
      size: number,
    ) => {
      if (fixed > 0 && place < first + fixed) return scroll;
      const base = lengths.start(fixed > 0 ? first + fixed : 0);
      const [start, end] = [lengths.start(place) - base, lengths.start(place + 1) - base];
      const room = (size - from) / zoom - (fixed > 0 ? base - lengths.start(first) : 0);
      if (start < scroll || end - start > room) return Math.max(0, start);
      return end > scroll + room ? end - room : scroll;
    };
    return {
      x: along(metrics.columns, c, frozen.columns, top.c, this.scrollX, this.headingWidth, this.width),
      y: along(metrics.rows, r, frozen.rows, top.r, this.scrollY, this.headingHeight, this.height),
    };
  }

  /** The rows or columns that are wholly in view, for moving by a page. */
  get page(): { rows: number; columns: number } {
    const last = this.panes.at(-1)?.range;
    return last
      ? { rows: Math.max(1, last.r2 - last.r1 - 1), columns: Math.max(1, last.c2 - last.c1 - 1) }
      : { rows: 1, columns: 1 };
  }
}
