/*
 * Paints a range of a sheet's cells on a canvas in layers: the lines between cells, then fills and
 * comment marks, merged blocks, borders, and texts on top. CellPainter keeps what stays the same
 * between calls, and each call makes an AreaPainter with the state of one pass: the origin, the
 * merged cells in view and the font last set. The main loop only gathers borders and texts in
 * lists, because the fill of a later cell could cover them. Lengths come from the metrics at 100 %
 * and become canvas pixels in left and top, so that the layers meet on the same edges.
 */
import { PX_PER_PT } from '../../suite/core/units.ts';
import { format, type FormattedNumber } from '../../../../src/common/number-formats/format-value.ts';
import type { Cell } from '../model/cell.ts';
import { intersection, type SheetRange } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';
import { fillPattern } from './fills.ts';
import { fontCss, roughWidth, textWidth } from './fonts.ts';
import { cssOf, type Line, type Look, type Looks } from './looks.ts';
import type { SheetMetrics } from './metrics.ts';
import type { CellExtras } from './extras.ts';
import { paintExtras } from './extras-painter.ts';
import { type Piece, piecesOf, singleLine, type TextLine, wrappedLines } from './text-lines.ts';

/**
 * The range counts its last row and column in. The corner is in canvas pixels already, so the
 * scale is not applied to it.
 */
export interface PaintArea {
  range: SheetRange;
  /** Pixels of the canvas for one at 100 %. */
  scale: number;
  /** Where the range's first corner lies on the canvas. */
  x: number;
  y: number;
}

export interface PaintOptions {
  /** The colour of the lines between cells; none draws none. */
  gridLines: string | null;
  /** What tables and rules add to a cell. */
  extras: (r: number, c: number, cell: Cell | undefined) => CellExtras | null;
  /** Formulas show instead of their results. */
  formula?: (cell: Cell, r: number, c: number) => string;
}

/**
 * Canvas pixels, with the scale applied. The right and lower edges are where the next cell begins.
 */
interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** A cell that has something to show. */
interface Content {
  /**
   * For merged cells this is their first cell, which may lie out of view.
   */
  r: number;
  c: number;
  cell: Cell;
  look: Look;
  extras: CellExtras | null;
  /** The cells that it takes, when it is merged with others. */
  merge?: SheetRange;
}

/** Space between a cell's edge and its text, at 100 %. */
const PADDING = 3;
/** Further away, no text is looked for that could reach into view. */
const REACH = 40;

/**
 * A formula without a result counts as filled, so a neighbour's text stops in front of it.
 */
const isEmpty = (cell: Cell | undefined): boolean => !cell || (cell.v === null && !cell.f);

/** Paints cells on a canvas: a part of the window, or a page on paper. */
export class CellPainter {
  private readonly sheet: Sheet;
  private readonly metrics: SheetMetrics;
  private readonly looks: Looks;
  private readonly options: PaintOptions;

  constructor(sheet: Sheet, metrics: SheetMetrics, looks: Looks, options: PaintOptions) {
    this.sheet = sheet;
    this.metrics = metrics;
    this.looks = looks;
    this.options = options;
  }

  /**
   * Origin, merged cells and font hold for one area and one context, hence a new object for each
   * call.
   */
  paint(context: CanvasRenderingContext2D, area: PaintArea): void {
    new AreaPainter(context, this.sheet, this.metrics, this.looks, this.options, area).paint();
  }
}

class AreaPainter {
  private readonly context: CanvasRenderingContext2D;
  private readonly sheet: Sheet;
  private readonly metrics: SheetMetrics;
  private readonly looks: Looks;
  private readonly options: PaintOptions;
  private readonly area: PaintArea;
  /**
   * Where column 0 would begin on the canvas, often far outside it. With a range that starts at
   * 640, a scale of 1.5 and x at 40, this is 40 - 960 = -920, and left() of the first column gives
   * 40 again.
   */
  private readonly originX: number;
  private readonly originY: number;
  /** The merged ranges in view, by the cells that they cover. */
  private readonly covered = new Map<number, SheetRange>();
  /**
   * The font that useFont set last. Empty when the context may have another one, so that the next
   * text sets it again.
   */
  private css = '';

  constructor(
    context: CanvasRenderingContext2D,
    sheet: Sheet,
    metrics: SheetMetrics,
    looks: Looks,
    options: PaintOptions,
    area: PaintArea,
  ) {
    this.context = context;
    this.sheet = sheet;
    this.metrics = metrics;
    this.looks = looks;
    this.options = options;
    this.area = area;
    const { range, scale, x, y } = area;
    this.originX = x - Math.round(metrics.columns.start(range.c1) * scale);
    this.originY = y - Math.round(metrics.rows.start(range.r1) * scale);
  }

  /**
   * Rounds the edge and not the width, so neighbours share an edge without a gap or an overlap.
   * Columns of 21 pixels at 1.25 begin at 0, 26, 53 and 79, and are 26, 27 and 26 wide.
   */
  private left(c: number): number {
    return this.originX + Math.round(this.metrics.columns.start(c) * this.area.scale);
  }

  private top(r: number): number {
    return this.originY + Math.round(this.metrics.rows.start(r) * this.area.scale);
  }

  /**
   * Sizes are differences of rounded edges; a hidden row or column comes out as 0.
   */
  private box({ r1, c1, r2, c2 }: SheetRange): Box {
    const [x, y] = [this.left(c1), this.top(r1)];
    return { x, y, w: this.left(c2 + 1) - x, h: this.top(r2 + 1) - y };
  }

  paint(): void {
    const { sheet, context } = this;
    const { r1, c1, r2, c2 } = this.area.range;
    const merges = sheet.merges.filter((merge) => intersection(merge, this.area.range));
    for (const merge of merges) {
      // Just the part in view is noted, so a merge over a whole column costs no more than the rows
      // that show.
      const seen = intersection(merge, this.area.range);
      for (let r = seen?.r1 ?? 0; r <= (seen?.r2 ?? -1); r++) {
        // One number for row and column, unique while columns stay below 16384: row 2, column 5 is
        // 32773. The other lookups in this map must build the key in the same way.
        for (let c = seen?.c1 ?? 0; c <= (seen?.c2 ?? -1); c++) this.covered.set(r * 16384 + c, merge);
      }
    }
    context.textBaseline = 'alphabetic';
    // One edge more than there are columns, for the right side of the last: columns 3 to 5 give
    // four edges.
    const xs = Array.from({ length: c2 - c1 + 2 }, (_, i) => this.left(c1 + i));
    this.gridLines(xs);
    const texts: Content[] = [];
    const edged: { r: number; c: number; look: Look }[] = [];
    for (let r = r1; r <= r2; r++) {
      const [y, bottom] = [this.top(r), this.top(r + 1)];
      // Hidden rows, and those that round to no height at this scale, paint nothing.
      if (bottom === y) continue;
      const row = sheet.rows[r];
      for (let c = c1; c <= c2; c++) {
        const [x, right] = [xs[c - c1] ?? 0, xs[c - c1 + 1] ?? 0];
        if (right === x) continue;
        const cell = row?.cells[c];
        const extras = this.options.extras(r, c, cell);
        // The cell's own format comes before the row's, and the row's before the column's.
        const number = cell?.s ?? row?.s ?? this.columnStyle(c);
        // Leaves before a look is made: an empty place in the default format has nothing to paint.
        if (!cell && number === 0 && !extras) continue;
        const look = extras?.overlays ? this.looks.with(number, extras.overlays) : this.looks.of(number);
        const isCovered = this.covered.size > 0 && this.covered.has(r * 16384 + c);
        // The box begins one pixel early because the line between two cells is the last pixel of
        // the one before. A cell from 100 to 164 fills 99 to 163, which hides the lines on all
        // four of its sides.
        if (look.fill && !isCovered) this.fill(look, { x: x - 1, y: y - 1, w: right - x + 1, h: bottom - y + 1 });
        // Covered cells count too, since the outer borders of a merge come from the cells along
        // its rim.
        if (look.left || look.right || look.top || look.bottom || look.diagonal) edged.push({ r, c, look });
        // A bar shows even without a value. Covered cells are left out here; merged() adds the
        // text of the first one.
        if (!isCovered && cell && (cell.v !== null || extras?.bar)) texts.push({ r, c, cell, look, extras });
        if (extras?.hasComment) this.comment(right, y);
      }
    }
    // These boxes paint over what the loop left beneath them, so they come before any border or
    // text.
    for (const merge of merges) this.merged(merge, texts);
    this.reachingIn(texts);
    for (const { r, c, look } of edged) this.edges(r, c, look);
    for (const content of texts) this.content(content);
  }

  /**
   * A triangle in the upper right corner with sides of 6 pixels at 100 %, kept one pixel off the
   * line at the right.
   */
  private comment(right: number, top: number): void {
    const { context } = this;
    const size = 6 * this.area.scale;
    context.fillStyle = '#D4483B';
    context.beginPath();
    context.moveTo(right - 1 - size, top);
    context.lineTo(right - 1, top);
    context.lineTo(right - 1, top + size);
    context.fill();
  }

  private columnStyles: number[] | undefined;

  /**
   * Looked up once per column in a pass. Columns without a format are kept as 0, which differs
   * from undefined and so is not looked up again.
   */
  private columnStyle(c: number): number {
    this.columnStyles ??= [];
    const known = this.columnStyles[c];
    if (known !== undefined) return known;
    const style = this.sheet.column(c)?.s ?? 0;
    this.columnStyles[c] = style;
    return style;
  }

  private gridLines(xs: readonly number[]): void {
    const { context, options } = this;
    const { r1, r2 } = this.area.range;
    if (!options.gridLines) return;
    context.fillStyle = options.gridLines;
    const [left = 0, right = 0] = [xs[0], xs.at(-1)];
    const [top, bottom] = [this.top(r1), this.top(r2 + 1)];
    // Each line is the last pixel of its column, one pixel thick at any scale. The area's own left
    // and upper edges get none.
    for (const x of xs.slice(1)) context.fillRect(x - 1, top, 1, bottom - top);
    for (let r = r1; r <= r2; r++) context.fillRect(left, this.top(r + 1) - 1, right - left, 1);
  }

  private fill(look: Look, box: Box): void {
    const { context } = this;
    // The look has a plain colour for solid fills alone; patterns and gradients are made to fit
    // the box.
    context.fillStyle = look.background ?? fillPattern(context, this.sheet.wb, look.fill, box);
    context.fillRect(box.x, box.y, box.w, box.h);
  }

  private merged(merge: SheetRange, texts: Content[]): void {
    const { r1: r, c1: c } = merge;
    const cell = this.sheet.get(r, c);
    const extras = this.options.extras(r, c, cell);
    // Format and text come from the first cell, even when it is out of view, and the box is that
    // of the whole merge. So a block that is cut off by the view looks the same in every part.
    const look = this.looks.with(this.sheet.styleNumber(r, c, cell), extras?.overlays ?? []);
    const { x, y, w, h } = this.box(merge);
    this.context.fillStyle = '#FFFFFF';
    // The lines between the cells are gone, those around them stay.
    this.context.fillRect(x, y, w - 1, h - 1);
    if (look.fill) this.fill(look, { x: x - 1, y: y - 1, w: w + 1, h: h + 1 });
    if (cell && cell.v !== null) texts.push({ r, c, cell, look, extras, merge });
  }

  /** Texts of cells out of view may reach into it. */
  private reachingIn(texts: Content[]): void {
    const { r1, c1, r2, c2 } = this.area.range;
    const add = (r: number, from: number, step: 1 | -1) => {
      const cells = this.sheet.rows[r]?.cells;
      if (!cells) return;
      // Walks away from the view over empty cells and ends at the first filled one, as that would
      // stop any text from further off. It also ends after 40 cells or where the row stores no
      // more.
      for (let c = from, left = REACH; c >= 0 && c < cells.length && left > 0; c += step, left--) {
        const cell = cells[c];
        if (!cell || isEmpty(cell)) continue;
        // Only texts go on over their neighbours; a number or a logical value ends the search and
        // adds nothing.
        if (typeof cell.v === 'string') {
          const extras = this.options.extras(r, c, cell);
          texts.push({ r, c, cell, look: this.looks.with(cell.s, extras?.overlays ?? []), extras });
        }
        return;
      }
    };
    for (let r = r1; r <= r2; r++) {
      // When the outermost cell in view is filled, nothing can come in past it, and the search is
      // saved.
      if (c1 > 0 && isEmpty(this.sheet.get(r, c1))) add(r, c1 - 1, -1);
      if (isEmpty(this.sheet.get(r, c2))) add(r, c2 + 1, 1);
    }
  }

  /* --------------------------------------------------------------- borders */

  private edges(r: number, c: number, look: Look): void {
    // Inside a merge just the cells at its rim draw, each on the side that faces out.
    const merge = this.covered.get(r * 16384 + c);
    const { x, y, w, h } = this.box({ r1: r, c1: c, r2: r, c2: c });
    // Left and top borders lie on the last pixel of the neighbour, the same pixel that the
    // neighbour's right or bottom border uses. For a cell at 100 with a width of 64 these are 99
    // and 163.
    if (look.left && (!merge || merge.c1 === c)) this.line(look.left, x - 1, y - 1, x - 1, y + h);
    if (look.right && (!merge || merge.c2 === c)) this.line(look.right, x + w - 1, y - 1, x + w - 1, y + h);
    if (look.top && (!merge || merge.r1 === r)) this.line(look.top, x - 1, y - 1, x + w, y - 1);
    if (look.bottom && (!merge || merge.r2 === r)) this.line(look.bottom, x - 1, y + h - 1, x + w, y + h - 1);
    // In a merge the first cell draws the diagonal once, across the whole block.
    if (look.diagonal && (!merge || (merge.r1 === r && merge.c1 === c))) {
      const box = merge ? this.box(merge) : { x, y, w, h };
      const { diagonalDown, diagonalUp } = look.style.border;
      if (diagonalDown) this.stroke(look.diagonal, box.x, box.y, box.x + box.w, box.y + box.h);
      if (diagonalUp) this.stroke(look.diagonal, box.x, box.y + box.h, box.x + box.w, box.y);
    }
  }

  /** A line along pixels, from one to the other. */
  private line(line: Line, x1: number, y1: number, x2: number, y2: number): void {
    const { context } = this;
    // Whole pixels keep lines sharp: at 150 % the unit is still 1, at 275 % it is 2.
    const unit = Math.max(1, Math.floor(this.area.scale));
    const thickness = line.width * unit;
    const isUpright = x1 === x2;
    if (DASHES[line.style]) {
      // A stroke lies half on each side of its path, so half a pixel puts a thin one onto the
      // pixel rather than between two.
      const half = isUpright ? [x1 + 0.5, y1, x2 + 0.5, y2] : [x1, y1 + 0.5, x2, y2 + 0.5];
      this.stroke(line, ...(half as [number, number, number, number]));
      return;
    }
    context.fillStyle = line.color;
    // Centres the line on its pixel: a thickness of 3 begins one pixel before it, a thickness of 2
    // on it. The ends are drawn longer by as much, so that corners close.
    const shift = Math.floor((thickness - 1) / 2);
    // A double line is two of one unit with one unit between them. At 100 % with x1 at 99 they lie
    // on 98 and 100.
    const parts = line.style === 'double' ? [0, 2 * unit] : [0];
    const part = line.style === 'double' ? unit : thickness;
    for (const offset of parts) {
      if (isUpright) context.fillRect(x1 - shift + offset, y1 - shift, part, y2 - y1 + 2 * shift);
      else context.fillRect(x1 - shift, y1 - shift + offset, x2 - x1 + 2 * shift, part);
    }
  }

  private stroke(line: Line, x1: number, y1: number, x2: number, y2: number): void {
    const { context } = this;
    const unit = Math.max(1, Math.floor(this.area.scale));
    // Dashes and width must not stay behind for later strokes. The font is not changed in between,
    // so the remembered one still holds after restore.
    context.save();
    context.strokeStyle = line.color;
    context.lineWidth = line.width * unit;
    // A style without dashes gives an empty list, which the canvas draws as a solid line.
    context.setLineDash((DASHES[line.style] ?? []).map((dash) => dash * unit));
    context.beginPath();
    context.moveTo(x1, y1);
    context.lineTo(x2, y2);
    context.stroke();
    context.restore();
  }

  /* ------------------------------------------------------------------ text */

  private content({ r, c, cell, look, extras, merge }: Content): void {
    const whole = this.box(merge ?? { r1: r, c1: c, r2: r, c2: c });
    // Cells from outside the view may be hidden, and then have no box to draw in.
    if (whole.w <= 0 || whole.h <= 0) return;
    // Extras are painted before the text and may take space at the left, by which the text's box
    // gets smaller.
    const inset = extras ? paintExtras(this.context, extras, whole, this.area.scale, look) : 0;
    const box = { ...whole, x: whole.x + inset, w: whole.w - inset };
    if (extras?.hidesValue) return;
    const { font } = look;
    const { align } = look.style;
    const formula = cell.f && this.options.formula?.(cell, r, c);
    // A formula that is shown counts as text, even if its result is a number: it stands at the
    // left and may go on over empty cells.
    const isText = typeof cell.v === 'string' || Boolean(formula);
    const padding = Math.round(PADDING * this.area.scale);
    const indent = Math.round((align.indent ?? 0) * 9 * this.area.scale);
    // A cell 64 wide at 100 % with an indent of 1 leaves 64 - 6 - 9 = 49.
    const room = box.w - 2 * padding - indent;
    // Numbers go their own way because they never run into a neighbour; cut digits would read as
    // another value.
    if (!isText && typeof cell.v === 'number') {
      this.number(cell.v, look, box, room, indent + padding);
      return;
    }
    const shown = formula || format(look.code, cell.v).text;
    if (shown === '') return;
    // The quick way comes first. It returns false before it has drawn anything, so the steps below
    // can start afresh.
    if (this.plainText(shown, cell, look, box, room, padding + indent)) return;
    // Wrapping wins over shrinking when a cell has both.
    const scale = align.shrink && !align.wrap ? this.shrunk(shown, look, room) : this.area.scale;
    const pieces = piecesOf(this.sheet.wb, shown, look, formula ? null : cell.rich, scale);
    if (align.rotation) {
      this.turned(pieces, look, box, align.rotation, padding);
      return;
    }
    const wraps = align.wrap || align.h === 'justify' || align.h === 'distributed' || align.v === 'justify';
    const lines = wraps ? wrappedLines(pieces, Math.max(room, 1)) : [singleLine(pieces)];
    const h = align.h ?? (isText ? 'left' : 'center');
    const [first] = lines;
    // Null means that the text stays in its cell. Otherwise there is exactly one line, and it is
    // wider than the room.
    const free =
      !wraps && isText && !merge && first && first.width > room ? this.freeRoom(r, c, h, first.width - room) : null;
    const clip = free ? { ...box, x: box.x - free.left, w: box.w + free.left + free.right } : box;
    if (free && this.options.gridLines) this.eraseLines(r, c, free, box);
    const size = (font.sz ?? 11) * PX_PER_PT * scale;
    const lineHeight = Math.round(size * 1.2);
    const total = lineHeight * lines.length;
    // Clipping is left out where the text fits, since each clip makes the next text set its font
    // again. A text with free room is always clipped, to the cell and that room together.
    const isClipped = total > box.h || lines.some((line) => line.width > (free ? Infinity : room)) || free !== null;
    if (isClipped) this.clip(clip);
    let y = this.firstLine(align.v, box, total);
    for (const line of lines) {
      // Lines that begin below the box could not be seen; a long wrapped text stops here.
      if (y > box.y + box.h) break;
      this.textLine(line, this.lineStart(h, line.width, box, padding, indent), y + Math.round(size), size);
      y += lineHeight;
    }
    if (isClipped) this.unclip();
  }

  /** Draws a text as most are: in one line at the left, with room enough. */
  private plainText(text: string, cell: Cell, look: Look, box: Box, room: number, side: number): boolean {
    const { font, style } = look;
    const { h, wrap, rotation, v } = style.align;
    // Whatever needs pieces, several lines or strokes besides the letters is left to content().
    if (typeof cell.v !== 'string' || cell.rich || wrap || rotation || font.u || font.strike || font.va) return false;
    if ((h && h !== 'left') || v === 'justify' || v === 'distributed') return false;
    const css = cssOf(look, this.area.scale);
    const size = (font.sz ?? 11) * PX_PER_PT * this.area.scale;
    const height = Math.round(size * 1.2);
    // A text that is too wide or too high goes back as well, because this way neither clips nor
    // looks for free room.
    if (height > box.h || text.includes('\n') || roughWidth(css, text) > room) return false;
    this.useFont(css);
    this.context.fillStyle = look.color;
    this.context.fillText(text, box.x + side, this.firstLine(v, box, height) + Math.round(size));
    return true;
  }

  private clip({ x, y, w, h }: Box): void {
    const { context } = this;
    context.save();
    context.beginPath();
    // Spares the last pixel on the right and below, where the line between cells lies.
    context.rect(x, y, w - 1, h - 1);
    context.clip();
  }

  private unclip(): void {
    // Takes back the clip and whatever else was set since clip(), the font included; the
    // remembered font would then be wrong, so it is forgotten. Each clip() needs exactly one
    // unclip().
    this.context.restore();
    this.css = '';
  }

  /**
   * Gives the upper edge of the first line, not its baseline. Without a setting, text stands at
   * the bottom.
   */
  private firstLine(v: string | undefined, box: Box, height: number): number {
    if (v === 'top' || v === 'justify') return box.y + 1;
    // What is higher than its cell shows its beginning.
    if (v === 'center' || v === 'distributed') return box.y + Math.max(1, Math.round((box.h - height) / 2));
    // In a box of 20, a text of 16 starts 3 down and leaves one pixel below it; one of 24 starts 4
    // above the box, so its end shows.
    return box.y + (height > box.h ? Math.min(1, box.h - height) : box.h - height - 1);
  }

  /**
   * The indent counts from the side that the text leans on; centred text takes no notice of it or
   * of the padding.
   */
  private lineStart(h: string, width: number, box: Box, padding: number, indent: number): number {
    if (h === 'right') return box.x + box.w - padding - indent - width;
    if (h === 'center' || h === 'centerContinuous' || h === 'distributed')
      return box.x + Math.round((box.w - width) / 2);
    return box.x + padding + indent;
  }

  private textLine({ pieces }: TextLine, start: number, baseline: number, size: number): void {
    const { context } = this;
    let x = start;
    for (const { text, css, font, color, width } of pieces) {
      const y =
        font.va === 'superscript'
          ? baseline - size * 0.35
          : font.va === 'subscript'
            ? baseline + size * 0.12
            : baseline;
      this.useFont(css);
      context.fillStyle = color;
      context.fillText(text, x, y);
      // Strokes grow with the letters: 1 pixel at a size of 14, 2 at 28. The second of a double
      // underline leaves one such unit free below the first.
      const unit = Math.max(1, Math.round(size / 14));
      if (font.u) {
        context.fillRect(x, y + 2 * unit, width, unit);
        if (font.u.startsWith('double')) context.fillRect(x, y + 4 * unit, width, unit);
      }
      if (font.strike) context.fillRect(x, y - size * 0.3, width, unit);
      x += width;
    }
  }

  /** Setting the font costs more than drawing a short text. */
  private useFont(css: string): void {
    // Works only while fonts are set through here, or the remembered one is cleared when the
    // context goes back to another.
    if (this.css === css) return;
    this.context.font = css;
    this.css = css;
  }

  /** How far a text may go on over its empty neighbours, for as much as it needs. */
  private freeRoom(r: number, c: number, h: string, needed: number): { left: number; right: number } {
    const cells = this.sheet.rows[r]?.cells ?? [];
    // Adds up whole neighbours until there is enough, so it may return more than was wanted: for
    // 100 pixels, two empty columns of 64 give 128. A filled or merged cell ends it.
    const reach = (step: 1 | -1, wanted: number): number => {
      let room = 0;
      for (
        let at = c + step;
        at >= 0 && room < wanted && isEmpty(cells[at]) && !this.covered.has(r * 16384 + at);
        at += step
      ) {
        room += this.left(at + 1) - this.left(at);
        // Places past the stored cells count as empty, so the walk needs an end of its own. The
        // last column, 16383, is still added.
        if (at > 16382) break;
      }
      return room;
    };
    if (h === 'right') return { left: reach(-1, needed), right: 0 };
    // Centred text sticks out equally on both sides, so each side has to find half.
    if (h === 'center' || h === 'centerContinuous') return { left: reach(-1, needed / 2), right: reach(1, needed / 2) };
    return h === 'left' || h === 'general' ? { left: 0, right: reach(1, needed) } : { left: 0, right: 0 };
  }

  /** A text that goes on over other cells hides the lines between them. */
  private eraseLines(r: number, c: number, { left, right }: { left: number; right: number }, box: Box): void {
    const { context } = this;
    const erase = (x: number, at: number) => {
      // The pixel belongs to the cell on its left, so it takes that cell's colour.
      const { background } = this.looks.of(this.sheet.styleNumber(r, at));
      context.fillStyle = background ?? '#FFFFFF';
      context.fillRect(x, box.y, 1, box.h - 1);
    };
    // Goes from the cell's right edge to each further edge that the text crosses. The line where
    // the free room ends stays: with 64 free, only the first one goes.
    for (let [at, x] = [c, box.x + box.w]; x < box.x + box.w + right; x = this.left(++at + 1)) erase(x - 1, at);
    for (let [at, { x }] = [c, box]; x > box.x - left; x = this.left(--at)) erase(x - 1, at - 1);
  }

  private shrunk(text: string, look: Look, room: number): number {
    const { scale } = this.area;
    const width = textWidth(fontCss(look.family, look.font, scale), text);
    // A text of 120 in a room of 90 gets three quarters of the scale. Without any room the scale
    // stays, as there is nothing to fit into.
    return width > room && room > 0 ? (scale * room) / width : scale;
  }

  private turned(pieces: readonly Piece[], look: Look, box: Box, rotation: number, padding: number): void {
    const { context } = this;
    // The font comes from the look, because overlays change it there and not in the style.
    const { align, font } = { ...look.style, font: look.font };
    const size = (font.sz ?? 11) * PX_PER_PT * this.area.scale;
    // Must come before the canvas is moved and turned, so that unclip() undoes that too.
    this.clip(box);
    // This value stacks upright letters from top to bottom instead of turning the line.
    if (rotation === 255) {
      // Splits by code points, so a character made of two UTF-16 units is not torn apart.
      const letters = Array.from(pieces.map(({ text }) => text).join(''));
      const [{ css, color } = { css: '', color: '' }] = pieces;
      this.useFont(css);
      context.fillStyle = color;
      let y = this.firstLine(align.v, box, letters.length * size * 1.1) + size;
      for (const letter of letters) {
        const width = textWidth(css, letter);
        context.fillText(letter, this.lineStart(align.h ?? 'center', width, box, padding, 0), y);
        y += size * 1.1;
      }
      this.unclip();
      return;
    }
    const line = singleLine(pieces);
    // The canvas turns clockwise for positive angles, while a positive rotation here makes the
    // text rise.
    const angle = (-rotation * Math.PI) / 180;
    const [sin, cos] = [Math.abs(Math.sin(angle)), Math.abs(Math.cos(angle))];
    // The upright box around the turned line, by which it is aligned. A line of 100 with a size of
    // 20 needs about 97 by 67 at 30 degrees, and 20 by 100 at 90.
    const [w, h] = [line.width * cos + size * sin, line.width * sin + size * cos];
    const x = this.lineStart(align.h ?? (rotation > 0 ? 'left' : 'center'), w, box, padding, 0) + w / 2;
    const y =
      align.v === 'top'
        ? box.y + padding + h / 2
        : align.v === 'center'
          ? box.y + box.h / 2
          : box.y + box.h - padding - h / 2;
    context.translate(x, y);
    context.rotate(angle);
    // The origin is now the middle of the text, so the line starts half its width before it, with
    // the baseline a little below.
    this.textLine(line, -line.width / 2, size * 0.35, size);
    this.unclip();
  }

  private number(value: number, look: Look, box: Box, room: number, side: number): void {
    const { context } = this;
    const { date1904 } = this.sheet.wb;
    const { align } = look.style;
    const css = cssOf(look, this.area.scale);
    // Turned numbers are drawn as text, without the fitting to the column below.
    if (align.rotation) {
      const text = format(look.code, value, { date1904 }).text;
      this.turned(piecesOf(this.sheet.wb, text, look, null, this.area.scale), look, box, align.rotation, side);
      return;
    }
    let shown = format(look.code, value, { date1904 });
    let width = widthOf(shown, css);
    // Digits are a little wider here than where the column got its width, so they may use the space on the other side.
    const most = room + 2;
    if (width > most && look.code === 'General') {
      // Decimals give way before the number does. A point is narrower than a digit, and a minus takes room of its own.
      let characters = Math.floor(room / textWidth(css, '0')) + 1;
      // Tries one character less each time until the number fits. With a room of 50 and digits of
      // 7 it begins at 8, and it ends after 1 at the latest.
      do {
        shown = format(look.code, value, { date1904, width: characters });
        width = widthOf(shown, css);
        characters--;
      } while (width > most && characters > 0);
      // Marked so that the step below puts in as many signs as the cell holds.
      if (shown.text.endsWith('#')) shown = { ...shown, hashes: true };
    }
    const size = (look.font.sz ?? 11) * PX_PER_PT * this.area.scale;
    const isTight = align.shrink && width > room;
    if (shown.hashes || (width > most && !isTight)) {
      // At least one sign shows in even the narrowest cell. A room of 50 with signs of 8 gives
      // six.
      const count = Math.max(1, Math.floor((room + 2) / textWidth(css, '#')));
      shown = { text: '#'.repeat(count), segs: [{ s: '#'.repeat(count) }], color: null };
      width = widthOf(shown, css);
    }
    const lineHeight = Math.round(size * 1.2);
    const baseline = this.firstLine(align.v, box, lineHeight) + Math.round(size);
    // A colour from the number format goes before that of the font.
    const [scale, color] = [isTight ? room / width : 1, shown.color ?? look.color];
    const gap = Math.max(0, room - width * scale);
    const fills = shown.segs.filter((seg) => 'fill' in seg).length;
    const h = align.h ?? 'right';
    // A fill takes up all the space left over, so such a number starts at the left whatever its
    // alignment.
    let x = fills > 0 || h === 'left' ? box.x + side : this.lineStart(h, width * scale, box, side, 0);
    context.fillStyle = color;
    for (const seg of shown.segs) {
      if ('pad' in seg) {
        x += textWidth(css, seg.pad) * scale;
      } else if ('fill' in seg) {
        // A gap of 60 with a fill character of 7 gets eight of them, yet x moves on by the full
        // 60, so what follows ends at the right edge. Spaces are not drawn, as moving on is
        // enough.
        const count = seg.fill === ' ' ? 0 : Math.floor(gap / fills / textWidth(css, seg.fill));
        if (count > 0) this.drawn(seg.fill.repeat(count), css, look, x, baseline, scale, size);
        x += gap / fills;
      } else {
        this.drawn(seg.s, css, look, x, baseline, scale, size);
        x += roughWidth(css, seg.s) * scale;
      }
    }
  }

  private drawn(text: string, css: string, look: Look, x: number, y: number, scale: number, size: number): void {
    const { context } = this;
    const { font, family } = look;
    // A number that was made smaller needs its own font; the look keeps the CSS for the area's
    // scale.
    this.useFont(scale === 1 ? css : fontCss(family, font, this.area.scale * scale));
    context.fillText(text, x, y);
    const unit = Math.max(1, Math.round(size / 14));
    const width = font.u || font.strike ? textWidth(css, text) * scale : 0;
    if (font.u) context.fillRect(x, y + 2 * unit, width, unit);
    if (font.u?.startsWith('double')) context.fillRect(x, y + 4 * unit, width, unit);
    if (font.strike) context.fillRect(x, y - size * 0.3, width, unit);
  }
}

/**
 * Fills count as nothing here, since they only take what the other parts leave.
 */
function widthOf({ segs }: FormattedNumber, css: string): number {
  return segs.reduce(
    (sum, seg) => sum + ('s' in seg ? roughWidth(css, seg.s) : 'pad' in seg ? roughWidth(css, seg.pad) : 0),
    0,
  );
}

/** In widths of a thin line. */
const DASHES: Readonly<Record<string, readonly number[]>> = {
  dotted: [2, 2],
  hair: [1, 1],
  dashed: [3, 1],
  dashDot: [9, 3, 3, 3],
  dashDotDot: [9, 3, 3, 3, 3, 3],
  mediumDashed: [9, 3],
  mediumDashDot: [9, 3, 3, 3],
  mediumDashDotDot: [9, 3, 3, 3, 3, 3],
  slantDashDot: [11, 1, 5, 1],
};
