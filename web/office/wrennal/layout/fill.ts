/*
 * Fills one column of limited height with paragraphs and tables, from a cursor on, and returns the
 * placed parts, their height and the cursor at which the next column resumes. Each call gets a
 * fresh `Column`, so the running height, the notes and the frames last for one column only. Its
 * loop hands paragraphs to the measurer and tables to the table filler. A step that returns a
 * cursor lets the loop go on, and one that returns a `Filled` ends the column.
 */
import { equal } from '../../suite/core/data.ts';
import type { Block, Paragraph, Table } from '../model/blocks.ts';
import type { Frame, ParaProps } from '../model/props.ts';
import { ilen, plen, sliceRuns, textOf } from '../model/text.ts';
import { lineRule } from './looks.ts';
import { indentsOf } from './paragraph.ts';
import type { Line, Measurer, Obstacle, PieceRequest } from './measure.ts';
import {
  type Area,
  type BlockFiller,
  type Cursor,
  type Filled,
  notesIn,
  notesOf,
  type Placed,
  type PlacedParagraph,
  type Room,
} from './placed.ts';
import { TableFiller } from './table.ts';
import { px } from './units.ts';

interface BreakAt {
  /** The first character after it. */
  at: number;
  type: 'page' | 'column';
}

/**
 * Kept by paragraph object, so a paragraph whose runs change has to be a new object for its breaks
 * to be found again.
 */
const breaks = new WeakMap<Paragraph, readonly BreakAt[]>();

function breaksIn(p: Paragraph): readonly BreakAt[] {
  let found = breaks.get(p);
  if (!found) {
    let at = 0;
    found = p.runs.flatMap((item) => {
      // Counted up before the test, so that `at` lies behind the break and the next piece starts
      // after it.
      at += ilen(item);
      return item.t === 'br' && item.type !== 'line' ? [{ at, type: item.type }] : [];
    });
    breaks.set(p, found);
  }
  return found;
}

/** What browsers leave around a paragraph. */
const AUTO = px(14);
/**
 * Tolerance when heights are compared: a part may end 0.5 below the column and still fit, and an
 * area has to overlap a line by more than 0.5 to count.
 */
const WITHIN = 0.5;
/** Text does not go into a gap that is narrower. */
const LEAST_ROOM = px(36);
/** A frame that reaches this far into a line leaves it alone. */
const WITHIN_LINE = 4;
/** How many paragraphs are measured together: few at first, so that a page shows soon. */
const batchAt = (i: number): number => Math.min(60, Math.max(10, i));

/** Whether a place is between two letters that belong together. */
const isInWord = (p: Paragraph, o: number): boolean =>
  /^[\p{Script=Latin}\p{Script=Cyrillic}\p{Script=Greek}\p{N}]{2}$/u.test(textOf(sliceRuns(p.runs, o - 1, o + 1)));

interface Stretch {
  left: number;
  right: number;
}

/**
 * What the next paragraph must know of the last one to work out the space and the borders between
 * them.
 */
interface Before {
  props: ParaProps;
  style: string | undefined;
  /**
   * Not yet part of the column's `y`: whoever comes next adds it or merges it with a space of its
   * own.
   */
  after: number;
}

export class Filler implements BlockFiller {
  readonly measurer: Measurer;
  private readonly tables: TableFiller;

  constructor(measurer: Measurer) {
    this.measurer = measurer;
    this.tables = new TableFiller(this);
  }

  fill(blocks: readonly Block[], start: Cursor, room: Room): Filled {
    return new Column(this, this.tables, blocks, room).fill(start);
  }
}

class Column {
  private readonly filler: Filler;
  private readonly tables: TableFiller;
  private readonly blocks: readonly Block[];
  private readonly room: Room;
  private readonly parts: Placed[] = [];
  /** Of each part, where it begins in the text. */
  private readonly cursors: Cursor[] = [];
  /**
   * Notes of all that is placed so far. Their height is taken from the same column, so `fits` asks
   * for them together with new ones.
   */
  private notes: string[] = [];
  private y = 0;
  /**
   * Null at the top, after a table and after a paragraph that is not at its end, where no space is
   * left to merge.
   */
  private before: Before | null = null;
  /** Places where a frame keeps the text that follows away. */
  private readonly frames: Area[] = [];
  /** The last paragraph in a frame. Those that follow it with the same one stand below it. */
  private framedBefore: { i: number; frame: Frame; bottom: number; props: ParaProps } | null = null;

  constructor(filler: Filler, tables: TableFiller, blocks: readonly Block[], room: Room) {
    this.filler = filler;
    this.tables = tables;
    this.blocks = blocks;
    this.room = room;
  }

  fill(start: Cursor): Filled {
    const { end = this.blocks.length } = this.room;
    let cursor: Cursor | null = start;
    while (cursor && cursor.i < end) {
      const block: Block | undefined = this.blocks[cursor.i];
      if (block?.t === 'p' && this.onlyEndsSection(block)) cursor = { i: cursor.i + 1, from: 0 };
      else if (block?.t === 'p') {
        const props = this.room.context.cascade.paragraph(block, this.room.cell);
        // Needs something in the column already. Otherwise the same cursor would come back from
        // each new column and the text would never move on. A paragraph that is being continued
        // does not break again.
        if (props.pageBreakBefore && cursor.from === 0 && this.parts.length > 0) return this.done(cursor, 'page');
        const placed: Cursor | Filled = this.paragraph(block, props, cursor);
        if ('parts' in placed) return placed;
        cursor = placed;
      } else if (block?.t === 'tbl') {
        const placed = this.table(cursor);
        if (placed) return placed;
        cursor = { i: cursor.i + 1, from: 0 };
      } else cursor = { i: cursor.i + 1, from: 0 };
    }
    return this.done(null);
  }

  /** An empty paragraph that was made for a section's end shows nothing, unless the section has no other. */
  private onlyEndsSection(p: Paragraph): boolean {
    return p.pPr.section !== undefined && p.runs.length === 0 && this.parts.length > 0;
  }

  private done(next: Cursor | null, broke?: Filled['broke']): Filled {
    // Space after the last paragraph counts only where the text ends: with `y` at 100 and 10
    // after, the height is 110 at the end and 100 when more follows.
    const end = next ? this.y : this.y + (this.before?.after ?? 0);
    return { parts: this.parts, height: end, next, ...(broke && { broke }) };
  }

  private fits(bottom: number, notes: readonly string[]): boolean {
    const { height, notesHeight } = this.room;
    // The room for notes is asked for as a whole, not note by note, and not at all while there are
    // none. With a height of 100, a bottom of 90 and notes of 10 just fit.
    const taken =
      notesHeight && (notes.length > 0 || this.notes.length > 0) ? notesHeight([...this.notes, ...notes]) : 0;
    return bottom + taken <= height + WITHIN;
  }

  /* ------------------------------------------------------------- paragraphs */

  private request(p: Paragraph, from: number): PieceRequest {
    const { context, width, cell } = this.room;
    // A piece reaches to just behind the next forced break. With a break at 6 and a length of 20,
    // the pieces are 0 to 6 and 6 to 20; the strict comparison keeps the second from finding the
    // same break again.
    const end = breaksIn(p).find(({ at }) => at > from)?.at ?? plen(p);
    return { p, from, to: end, context, width, ...(cell && { cell }) };
  }

  /** Measures a column's worth of paragraphs at once, when the next one is unknown. */
  private measureAhead(i: number): void {
    // The batch grows with the place in the text: 10 blocks from block 0, 30 from block 30, and 60
    // at most.
    const ahead: PieceRequest[] = [];
    const end = Math.min(i + batchAt(i), this.room.end ?? Infinity);
    for (const block of this.blocks.slice(i, end)) if (block.t === 'p') ahead.push(this.request(block, 0));
    this.filler.measurer.prepare(ahead);
  }

  private spaceBefore(props: ParaProps, style: string | undefined): number {
    const { sp = {}, contextual } = props;
    const { pitch } = lineRule(props, this.room.context.section);
    const lines = sp.beforeLines === undefined ? undefined : sp.beforeLines * (pitch || px(12));
    // Automatic space goes before space in lines, and that before a plain measure.
    const own = sp.beforeAuto ? AUTO : (lines ?? px(sp.before ?? 0));
    // A column that goes on from another starts without space at its top; elsewhere the paragraph
    // keeps its own in full.
    if (!this.before) return this.room.goesOn && this.parts.length === 0 ? 0 : own;
    const isSame = this.before.style === style;
    const above = isSame && this.before.props.contextual ? 0 : this.before.after;
    const below = isSame && contextual ? 0 : own;
    // The result spans the whole gap, as `y` lacks the space after the last paragraph. With 10
    // after and 6 before, it is 10, or 16 where the document adds them up. If both have one style
    // and the upper is contextual, only the 6 remain.
    return this.room.context.doc.settings.addsSpacing ? above + below : Math.max(above, below);
  }

  private spaceAfter(props: ParaProps): number {
    const { sp = {} } = props;
    const { pitch } = lineRule(props, this.room.context.section);
    if (sp.afterAuto) return AUTO;
    return sp.afterLines === undefined ? px(sp.after ?? 0) : sp.afterLines * (pitch || px(12));
  }

  private paragraph(p: Paragraph, props: ParaProps, cursor: Cursor): Cursor | Filled {
    if (props.frame) return this.frame(p, props, cursor);
    const style = p.pPr.style;
    const gap = cursor.from === 0 ? this.spaceBefore(props, style) : 0;
    const request = this.request(p, cursor.from);
    // Asked before `framed` and `around` are set, since the requests that are measured ahead have
    // neither.
    if (cursor.from === 0 && !this.filler.measurer.knows(request)) this.measureAhead(cursor.i);
    if (props.borders) request.framed = this.framed(props, gap, cursor.i);
    // Inside a shared frame the gap goes to the measurer as `above`, so `y` must not move by it as
    // well.
    const y = this.y + (request.framed?.above === undefined ? gap : 0);
    const plain = this.filler.measurer.height(request);
    if (this.isDivided(y, plain)) return this.divided(request, props, y, cursor);
    // The height without obstacles shows which areas the text meets; with those in the request it
    // is then measured again.
    const around = this.obstacles(y, plain);
    if (around.length > 0) request.around = around;
    const height = around.length > 0 ? this.filler.measurer.height(request) : plain;
    const notes = notesIn(p, request.from, request.to);

    if (!this.fits(y + height - this.slack(p, props), notes)) return this.split(request, props, y, cursor);
    this.place({ t: 'p', ...request, x: 0, y, height }, cursor, notes);
    const broke = breaksIn(p).find(({ at }) => at === request.to);
    const isLast = request.to >= plen(p);
    // A paragraph that goes on after a break has no space after it yet, so nothing is left for the
    // next piece to merge with.
    this.before = isLast ? { props, style, after: this.spaceAfter(props) } : null;
    const next = isLast ? { i: cursor.i + 1, from: 0 } : { i: cursor.i, from: request.to };
    return broke ? this.done(next, broke.type) : next;
  }

  /** Room between lines, which the last one on a page can do without; columns keep it. */
  private slack(p: Paragraph, props: ParaProps): number {
    const { context, cell } = this.room;
    const text = p.runs.find(({ t }) => t === 'text');
    // A paragraph without text is judged by the look of its mark.
    const look = text ? context.cascade.run(p, text, cell) : context.cascade.mark(p, cell);
    const rule = lineRule(props, context.section);
    const isColumn = context.section.columns.count > 1;
    return rule.rule === 'auto' && !isColumn
      ? Math.max(0, -2 * context.looks.of(look, 'latin', rule).shift - WITHIN)
      : 0;
  }

  /** Paragraphs that follow each other with the same lines around them stand in one frame. */
  private framed(props: ParaProps, gap: number, i: number): PieceRequest['framed'] {
    const isSame = (other: ParaProps | undefined) =>
      equal([other?.borders, other?.ind], [props.borders, props.ind]) && props.borders?.between === undefined;
    const next = this.blocks[i + 1];
    const below = next?.t === 'p' && isSame(this.room.context.cascade.paragraph(next, this.room.cell));
    // Keys are left out where the neighbour differs, since `paragraph` asks whether `above` is
    // there at all: a gap of 0 still means a shared frame.
    return { ...(isSame(this.before?.props) && { above: gap }), ...(below && { below }) };
  }

  private place(part: Placed, cursor: Cursor, notes: readonly string[]): void {
    // Parts and cursors grow in step, as `breakBefore` looks up the cursor of a part by its index.
    this.parts.push(part);
    this.cursors.push(cursor);
    this.notes.push(...notes);
    this.y = part.y + part.height;
  }

  /** The paragraph reaches beyond the column: as many lines stay as may. */
  private split(request: PieceRequest, props: ParaProps, y: number, cursor: Cursor): Filled {
    const lines = this.filler.measurer.lines(request);
    const isFirst = this.parts.length === 0;
    let count = 0;
    const slack = this.slack(request.p, props);
    for (const { bottom, end } of lines) {
      // Each line is tried together with the notes up to its end, so a line whose note finds no
      // room moves on with it.
      if (!this.fits(y + bottom - slack, notesIn(request.p, request.from, end))) break;
      count++;
    }
    const isLast = request.to >= plen(request.p);
    // Rows are cut wherever a line ends.
    const least = props.widow === false || this.room.cell ? 1 : 2;
    // Leaves enough lines for the next column: of 5 lines with room for 4, only 3 stay when at
    // least 2 must go on.
    if (count < lines.length && isLast && lines.length - count < least) count = lines.length - least;
    // Comes after the step above, which may have lowered the count. Of 3 lines with room for 2,
    // that step leaves 1, which is too few for a beginning, so the whole paragraph moves.
    if (count < least && request.from === 0) count = 0;
    if (props.keepLines && !isFirst) count = 0;
    // A column that takes nothing would go on for ever.
    if (isFirst) count = Math.max(1, count);
    const line = lines[count - 1];
    if (count <= 0 || !line) return this.breakBefore(cursor);
    // All lines may fit although the measured height did not; then the piece goes to its own end.
    const end = count >= lines.length ? request.to : line.end;
    if (end <= request.from && count < lines.length) return this.breakBefore(cursor);
    this.place(
      { t: 'p', ...request, to: end, x: 0, y, height: line.bottom },
      cursor,
      notesIn(request.p, request.from, end),
    );
    return this.done(end >= plen(request.p) ? { i: cursor.i + 1, from: 0 } : { i: cursor.i, from: end });
  }

  /** Takes along what is to stay with the next paragraph, unless that is the whole column. */
  private breakBefore(cursor: Cursor): Filled {
    let kept = this.parts.length;
    // With four parts of which the last two stay with the next, `kept` becomes 2. The next column
    // starts at the cursor of part 2, and `y` goes back to the bottom of part 1.
    while (kept > 0 && this.staysWithNext(kept - 1)) kept--;
    if (kept === 0 || kept === this.parts.length) return this.done(cursor);
    const next = this.cursors[kept] ?? cursor;
    this.parts.length = kept;
    const last = this.parts.at(-1);
    this.y = last ? last.y + last.height : 0;
    return this.done(next);
  }

  private staysWithNext(i: number): boolean {
    const part = this.parts[i];
    // Tables and pieces of a divided paragraph end the chain, so only whole paragraphs are taken
    // along.
    if (part?.t !== 'p' || part.from > 0 || part.to < plen(part.p)) return false;
    return this.room.context.cascade.paragraph(part.p, this.room.cell).keepNext === true;
  }

  /* ------------------------------------------------- what text runs around */

  private areasAt(y: number, height: number): Area[] {
    const areas = [...(this.room.areas ?? []), ...this.frames];
    return areas.filter(({ top, bottom }) => top < y + height - WITHIN && bottom > y + WITHIN);
  }

  private obstacles(y: number, height: number): Obstacle[] {
    return this.areasAt(y, height).map(({ left, right, top, bottom, side }): Obstacle => {
      const [before, after] = [left, this.room.width - right];
      // Measured from the top of the paragraph, not of the column.
      const vertical = { top: top - y, bottom: bottom - y };
      if (side === 'none' || Math.max(before, after) < LEAST_ROOM) return { side: 'all', width: 0, ...vertical };
      // An area's `side` tells where text may go, an obstacle's where it stands. In a width of
      // 400, an area from 250 to 350 leaves more room on the left, so it becomes an obstacle on
      // the right, 150 wide.
      const isRight = side === 'left' || (side !== 'right' && before > after);
      return isRight
        ? { side: 'right', width: this.room.width - left, ...vertical }
        : { side: 'left', width: right, ...vertical };
    });
  }

  /** The stretches of the column that are free for text between two heights, from the left to the right. */
  private freeAt(top: number, bottom: number): Stretch[] {
    const { width } = this.room;
    let free: Stretch[] = [{ left: 0, right: width }];
    for (const { left, right, side } of this.areasAt(top, bottom - top)) {
      const isLargest = side === 'largest';
      const takesLeft = side === 'right' || side === 'none' || (isLargest && left < width - right);
      const takesRight = side === 'left' || side === 'none' || (isLargest && left >= width - right);
      const taken = { left: takesLeft ? 0 : left, right: takesRight ? width : right };
      // Each area cuts each stretch in two. From 0 to 400, an area from 150 to 250 leaves 0 to 150
      // and 250 to 400. A half that is covered comes out with its right before its left, and the
      // filter below drops it.
      free = free.flatMap((stretch) => [
        { left: stretch.left, right: Math.min(stretch.right, taken.left) },
        { left: Math.max(stretch.left, taken.right), right: stretch.right },
      ]);
    }
    return free.filter(({ left, right }) => right - left >= LEAST_ROOM);
  }

  /** Whether text is to go on behind something that stands in the middle of it. */
  private isDivided(y: number, height: number): boolean {
    const tops = this.areasAt(y, height).map(({ top }) => Math.max(top, y));
    // Looks at a thin band where each area begins. `areasAt` takes `WITHIN` off both edges, so the
    // band is made that much higher and 1 remains.
    return tops.some((top) => this.freeAt(top, top + 2 * WITHIN + 1).length > 1);
  }

  /**
   * Text with something in the middle: the lines above it, or one line that goes on behind it. Where lines are broken is
   * asked of the browser for each stretch by itself.
   */
  private divided(request: PieceRequest, props: ParaProps, top: number, cursor: Cursor): Cursor | Filled {
    const { p, from, to } = request;
    const lines = this.filler.measurer.lines(request);
    const line = lines[0]?.bottom ?? 0;
    let y = top;
    let parts = this.lineAt(request, props, lines, y);
    while (parts.length === 0) {
      // Where no word fits, the text moves down to the nearest lower edge of an area. That area no
      // longer counts there, so the loop ends at the latest when the full width is free.
      y = Math.min(...this.areasAt(y, line).map((area) => area.bottom));
      parts = this.lineAt(request, props, lines, y);
    }
    const bottom = Math.max(y, ...parts.map((part) => part.y + part.height));
    const end = parts.at(-1)?.to ?? to;
    const notes = notesIn(p, from, end);
    if (this.parts.length > 0 && !this.fits(bottom, notes)) return this.breakBefore(cursor);
    for (const part of parts) this.place(part, cursor, []);
    // Added once for the whole range, as the parts side by side share it.
    this.notes.push(...notes);
    // `place` leaves `y` at the bottom of the last part, which need not be the lowest.
    this.y = bottom;
    const isLast = end >= plen(p);
    this.before = isLast ? { props, style: p.pPr.style, after: this.spaceAfter(props) } : null;
    const next = isLast ? { i: cursor.i + 1, from: 0 } : { i: cursor.i, from: end };
    const broke = breaksIn(p).find(({ at }) => at === end);
    return broke ? this.done(next, broke.type) : next;
  }

  /** All lines above the next obstacle, or what stands beside those that are there; nothing where no word fits. */
  private lineAt(request: PieceRequest, props: ParaProps, lines: readonly Line[], y: number): PlacedParagraph[] {
    const { width, context, cell } = this.room;
    const { p, from, to } = request;
    const height = lines[0]?.bottom ?? 0;
    const free = this.freeAt(y, y + height);
    if (free.length === 1 && free[0]?.left === 0 && free[0].right === width) {
      // An endless height finds the areas further down as well. Without any, the minimum is
      // Infinity and all lines are taken. With `y` at 100, line bottoms at 20, 40 and 60 and an
      // area at 145, two lines are.
      const next = Math.min(...this.areasAt(y, Infinity).map(({ top }) => top));
      const above = lines.findLast(({ bottom }) => y + bottom <= next + WITHIN) ?? lines[0];
      return [{ t: 'p', ...request, to: above?.end ?? to, x: 0, y, height: above?.bottom ?? height }];
    }
    const { left, right } = indentsOf(props, context.cascade.mark(p, cell));
    const [before, behind] = props.rtl ? [right, left] : [left, right];
    const parts: PlacedParagraph[] = [];
    let at = from;
    for (const stretch of props.rtl ? free.toReversed() : free) {
      // Stops when the text is used up, yet lets an empty paragraph, where `from` equals `to`,
      // have its piece.
      if (at >= to && at > from) break;
      // Next to an obstacle, text has no indent.
      const x = stretch.left === 0 ? 0 : stretch.left - before;
      // The piece is widened by the indents so that they fall outside the stretch: with one from
      // 250 and an indent of 20, it starts at 230 and its text at 250. At the column's edges the
      // indents stay.
      const end = stretch.right === width ? width : stretch.right + behind;
      const piece = { ...request, from: at, width: end - x };
      const [own] = this.filler.measurer.lines(piece);
      // A line that ends inside a word means that the stretch is too narrow for it, so the same
      // text is tried in the next one.
      if (!own || isInWord(p, own.end)) continue;
      parts.push({ t: 'p', ...piece, to: own.end, x, y, height: own.bottom });
      at = own.end;
    }
    return parts;
  }

  /** A paragraph in a frame of its own, as a large initial, stands beside the text that follows. */
  private frame(p: Paragraph, props: ParaProps, cursor: Cursor): Cursor {
    const { frame = {} } = props;
    const [size] = this.filler.measurer.widths([this.request(p, 0)]);
    // Without a width of its own, the frame is as wide as its text wants to be, up to the column.
    const width = frame.width ? px(frame.width) : Math.min(size?.most ?? 0, this.room.width);
    const request = { ...this.request(p, 0), width };
    const height = frame.height ? px(frame.height) : this.filler.measurer.height(request);
    const before = this.framedBefore;
    const isBelow = before?.i === cursor.i - 1 && equal(before.frame, frame);
    const { x, y: own } = this.placeOf(frame, width);
    let y = own;
    // The larger of the two spaces counts: a bottom at 50 with 4 after and 6 before puts the next
    // one at 56.
    if (isBelow) y = before.bottom + Math.max(this.spaceAfter(before.props), px(props.sp?.before ?? 0));
    this.framedBefore = { i: cursor.i, frame, bottom: y + height, props };
    // Added without `place`, so that `y` stays and the following text starts beside the frame, not
    // below it.
    this.parts.push({ t: 'p', ...request, x, y, height });
    this.cursors.push(cursor);
    this.keepAway(frame, { x, y, width, height: height - WITHIN_LINE });
    return { i: cursor.i + 1, from: 0 };
  }

  /** Where a frame's own settings put it. */
  private placeOf({ xAlign, yAlign, anchorX, anchorY, ...frame }: Frame, width: number): { x: number; y: number } {
    const isRight = xAlign === 'right' || xAlign === 'outside';
    const free = this.room.width - width;
    const { left = 0, top = 0, textLeft = 0, textTop = 0 } = this.room.page ?? {};
    const from = { page: left, margin: textLeft }[anchorX ?? ''] ?? 0;
    const pageTop = { page: top, margin: textTop }[anchorY ?? ''];
    // An anchor alone is not enough: without a height or an alignment to the top, the frame stands
    // where the text has got to.
    const isPlaced = pageTop !== undefined && (frame.y !== undefined || yAlign === 'top');
    return {
      x: isRight ? free : xAlign === 'center' ? free / 2 : from + px(frame.x ?? 0),
      y: isPlaced ? pageTop + px(frame.y ?? 0) : this.y + (this.before?.after ?? 0),
    };
  }

  private keepAway(
    { gapX = 0, gapY = 0 }: Frame,
    { x, y, width, height }: { x: number; y: number; width: number; height: number },
  ): void {
    // The horizontal gap is kept on both sides, the vertical one only below.
    const [left, right] = [x - px(gapX), x + width + px(gapX)];
    this.frames.push({ left, right, top: y, bottom: y + height + px(gapY), side: 'both' });
  }

  /* ----------------------------------------------------------------- tables */

  /** A table that text runs around stands at its own place. One that is too high for that is a table like others. */
  private floatingTable(table: Table, cursor: Cursor): boolean {
    const { float } = table.tblPr;
    if (!float) return false;
    // Filled without a limit of height, to learn the size of the table in one piece; whether it
    // fits is asked afterwards.
    const { part } = this.tables.fill(table, undefined, { ...this.room, height: Infinity, mustPlace: true });
    if (!part) return false;
    const { width, height } = part;
    const isInText = float.anchorY === 'text';
    const { x, y: top } = this.placeOf({ anchorY: 'margin', ...float }, width);
    // `placeOf` has no entry for the anchor `text` and answers with the current place in the text,
    // so the table's own offset is added here.
    const y = isInText ? top + px(float.y ?? 0) : top;
    if (!this.fits(y + height, notesOf([part]))) return false;
    this.parts.push({ ...part, x, y });
    this.cursors.push(cursor);
    this.notes.push(...notesOf([part]));
    this.keepAway(float, { x, y, width, height });
    return true;
  }

  /** Undefined when the whole table found room. */
  private table(cursor: Cursor): Filled | undefined {
    const block = this.blocks[cursor.i];
    if (block?.t !== 'tbl') return undefined;
    // Only tried at the start of a table; one that goes on from an earlier column stays in the
    // flow.
    if (!cursor.row && this.floatingTable(block, cursor)) return undefined;
    const y = this.y + (this.before?.after ?? 0);
    const free = this.room.height - y;
    const placed = this.tables.fill(block, cursor.row, {
      ...this.room,
      height: free,
      // Notes in the table share the room with those already in the column, so both are reckoned
      // together.
      notesHeight: (notes) => this.room.notesHeight?.([...this.notes, ...notes]) ?? 0,
      mustPlace: this.parts.length === 0,
    });
    if (placed.part) {
      this.place({ ...placed.part, y }, cursor, notesOf([placed.part]));
      // The space after the last paragraph is already in the table's `y` and must not count again
      // for what follows.
      this.before = null;
    }
    if (!placed.next) return undefined;
    const next = { i: cursor.i, from: 0, row: placed.next };
    // If no row found room, paragraphs that stay with the table move to the next column too.
    return placed.part ? this.done(next) : this.breakBefore(cursor);
  }
}
