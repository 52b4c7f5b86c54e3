/*
 * Fills one page of a document and says where the next one starts: a caller begins with
 * `firstStart` and hands each `next` back to `fill` until it is null. A page is tried by a fresh
 * `PageFilling`, which places headers and footers, then text, notes, numbers of lines and floating
 * objects, in this order, because the later steps read the margins and regions that the earlier
 * ones leave. Blocks are laid out by the `BlockFiller` relative to their column, and regions carry
 * the offset to the page. Text that runs around objects makes the page be filled again until both
 * agree or the passes run out.
 */
import type { DrawingItem, Paragraph, Story } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import type { PageKind, Section } from '../model/props.ts';
import { ilen, plen } from '../model/text.ts';
import { type Flow, flowsOf, notesRule } from './flows.ts';
import type { TextContext } from './paragraph.ts';
import { type Area, type BlockFiller, type Cursor, notesOf, paragraphsAt, type Placed } from './placed.ts';
import { px } from './units.ts';

/** Where a page's text begins. */
export interface PageStart {
  /**
   * Index into what `flowsOf` gives for the document.
   */
  flow: number;
  /**
   * Where in the flow's blocks the text goes on. Zero in both numbers and no `row` stands for the
   * flow's own first block, whatever its index is.
   */
  cursor: Cursor;
  /** The page's number as it shows. */
  number: number;
  /** Pages of this section before it. */
  inSection: number;
  /** Notes that the last page had no room for. */
  notes: readonly NoteRest[];
  /** The page before was full, and its text goes on here. */
  goesOn?: boolean;
  /** Of a section whose lines are counted through. */
  line?: number;
  /** An empty page, so that the section behind it begins on the side that it asks for. */
  isBlank?: boolean;
}

/**
 * A note, or what is left of it. A note that found no room at all keeps the cursor that it came
 * with.
 */
interface NoteRest {
  story: string;
  cursor: Cursor;
}

/** A column, header, footer or note. */
export interface Region {
  role: 'text' | 'header' | 'footer' | 'note';
  /** The story that the text belongs to. */
  story: string;
  /**
   * In pixels from the page's upper left corner, while the `y` of a part counts from the top of
   * its region.
   */
  x: number;
  y: number;
  width: number;
  parts: readonly Placed[];
}

/** An object with a place of its own on the page. */
export interface PlacedFloat {
  item: DrawingItem;
  /** The paragraph that it is tied to. */
  key: number;
  x: number;
  y: number;
  context: TextContext;
}

export interface Page {
  start: PageStart;
  /**
   * The section of the first flow on the page. Others that go on below it don't change the page's
   * size or margins.
   */
  section: Section;
  width: number;
  height: number;
  /**
   * As the text sees them: a high header or footer has already widened them.
   */
  margin: { top: number; right: number; bottom: number; left: number };
  regions: readonly Region[];
  floats: readonly PlacedFloat[];
  /** Where the lines above the notes are. */
  noteLines: readonly number[];
  /** Numbers of lines, in the margin. */
  lineNumbers: readonly { x: number; y: number; text: string }[];
  /** Lines between columns. */
  rules: readonly { x: number; top: number; bottom: number }[];
}

/** Geometry that a view may choose for itself, as one without pages does. */
export interface PageShape {
  /**
   * Already in pixels, unlike the measures of a section, which go through `px`.
   */
  width: number;
  height: number;
  margin: number;
}

const START: Cursor = { i: 0, from: 0 };
/** The line above notes, with the space around it. */
const NOTE_LINE = 8;
/**
 * The most times that one page is filled while text and objects still move each other.
 */
const PASSES = 5;

export const firstStart = (doc: Doc): PageStart => ({
  flow: 0,
  cursor: START,
  number: flowsOf(doc)[0]?.section.pageNumbers?.start ?? 1,
  inSection: 0,
  notes: [],
});

export class PageFiller {
  private readonly filler: BlockFiller;
  private readonly contextOf: (section: Section, story: string) => TextContext;
  /** Set by a view that has no pages of the document's own. */
  shape: PageShape | null = null;

  constructor(filler: BlockFiller, contextOf: PageFiller['contextOf']) {
    this.filler = filler;
    this.contextOf = contextOf;
  }

  /** One page, and where the next one starts; null after the last. */
  fill(doc: Doc, start: PageStart): { page: Page; next: PageStart | null } {
    // Blank pages are settled first, as their start already holds the cursor of the page behind
    // them.
    if (start.isBlank) return blankPage(doc, start);
    let floats: readonly PlacedFloat[] = [];
    // The first pass knows of no objects. A page on which text runs around nothing has no areas
    // after it either, and is done after one filling.
    for (let pass = 1; ; pass++) {
      const areas = areasOf(floats);
      const filled = new PageFilling(doc, start, this.filler, this.contextOf, this.shape, areas).fill();
      const found = filled.page.floats;
      // What text runs around is known only once its paragraph has a place, which that text may move.
      if (JSON.stringify(areasOf(found)) === JSON.stringify(areas)) return filled;
      // Where both go on moving each other, the object stays where the text leaves room for it.
      const isSame = found.length === floats.length && found.every(({ item }, i) => item === floats[i]?.item);
      // Text of the last pass was laid around the old places in `floats`, so these are kept with
      // it if the objects are still the same ones in the same order. If they are not, the last
      // filling stands as it is.
      if (pass >= PASSES) return isSame ? { ...filled, page: { ...filled.page, floats } } : filled;
      floats = found;
    }
  }
}

function blankPage(doc: Doc, start: PageStart): ReturnType<PageFiller['fill']> {
  // Without the mark, the same start serves the page behind this one, so both carry the same
  // number and cursor.
  const { isBlank: _, ...next } = start;
  // The page takes its size and margins from the section before the one that asked for it.
  const { section = doc.section } = flowsOf(doc)[Math.max(0, next.flow - 1)] ?? {};
  const { width, height, margin } = section;
  const { top, right, bottom, left } = margin;
  const page: Page = {
    start,
    section,
    width: px(width),
    height: px(height),
    margin: { top: px(top), right: px(right), bottom: px(bottom), left: px(left) },
    regions: [],
    floats: [],
    rules: [],
    noteLines: [],
    lineNumbers: [],
  };
  return { page, next };
}

/**
 * Ways to wrap that decide the side themselves, whatever the object says: with `topBottom` no text
 * stands beside it.
 */
const SIDES: Record<string, Area['side']> = { topBottom: 'none' };

/**
 * Rectangles on the page that text keeps out of: the object's box, widened by its gaps. Objects
 * without wrapping give none, so they cause no further pass.
 */
function areasOf(floats: readonly PlacedFloat[]): Area[] {
  return floats.flatMap(({ item: { object, float }, x, y }): Area[] => {
    if (!float || float.wrap === 'none') return [];
    const { gap, wrap, side } = float;
    return [
      {
        left: x - px(gap.left),
        top: y - px(gap.top),
        right: x + px(object.w + gap.right),
        bottom: y + px(object.h + gap.bottom),
        side: SIDES[wrap] ?? side ?? 'both',
      },
    ];
  });
}

/**
 * One attempt at one page. It gathers regions, rules and notes as it goes, so an instance is good
 * for a single `fill`.
 */
class PageFilling {
  private readonly doc: Doc;
  private readonly start: PageStart;
  private readonly filler: BlockFiller;
  private readonly contextOf: PageFiller['contextOf'];
  private readonly shape: PageShape | null;
  private readonly areas: readonly Area[];
  private readonly flows: readonly Flow[];
  private readonly regions: Region[] = [];
  private readonly rules: { x: number; top: number; bottom: number }[] = [];
  /**
   * Ids of the notes that text placed so far refers to. Trial fillings of columns set it back, so
   * that none is counted twice.
   */
  private notes: string[] = [];
  private readonly noteLines: number[] = [];

  constructor(
    doc: Doc,
    start: PageStart,
    filler: BlockFiller,
    contextOf: PageFiller['contextOf'],
    shape: PageShape | null,
    areas: readonly Area[],
  ) {
    this.doc = doc;
    this.start = start;
    this.filler = filler;
    this.contextOf = contextOf;
    this.shape = shape;
    this.areas = areas;
    this.flows = flowsOf(doc);
  }

  /**
   * An index behind the last flow gives the last one; only an empty list throws.
   */
  private flow(i: number): Flow {
    const flow = this.flows[i] ?? this.flows.at(-1);
    if (!flow) throw new Error('A document has at least one section');
    return flow;
  }

  fill(): { page: Page; next: PageStart | null } {
    const { start } = this;
    const first = this.flow(start.flow);
    const { section } = first;
    const [width, height] = this.shape
      ? [this.shape.width, this.shape.height]
      : [px(section.width), px(section.height)];
    const margin = this.margins(section);
    // Changes `margin` in place, so it has to run before the bottom of the text and the width for
    // notes are read from it.
    if (!this.shape) this.headerAndFooter(first, margin, width, height);
    const bottom = height - margin.bottom;
    // Notes left over from the last page have the first claim on the foot of this one, so their
    // height is taken from the text's room beforehand.
    const carried = this.carriedHeight(width - margin.left - margin.right);

    let y = margin.top;
    let next: PageStart | null = null;
    const { i: block, from, row } = start.cursor;
    // A start at zero is turned into the flow's first block. With a `row` the page begins inside
    // block 0, and the cursor must stay.
    let cursor: Cursor = block === 0 && from === 0 && !row ? { i: first.from, from: 0 } : start.cursor;
    for (let i = start.flow; ; i++) {
      const flow = this.flow(i);
      // Only the first of several note flows gets a line above it, and only where its text begins,
      // not where it goes on from another page. With `y` at 500 the line stands at 504 and the
      // text starts at 508.
      const isFirstNote = flow.note && !this.flows[i - 1]?.note && cursor.i === 0 && cursor.from === 0;
      if (isFirstNote) {
        this.noteLines.push(y + NOTE_LINE / 2);
        y += NOTE_LINE;
      }
      const filled = this.columns(flow, cursor, { y, bottom: bottom - carried, width, margin }, this.flows[i + 1]);
      y = filled.bottom;
      if (filled.next) {
        // A flow that began further down this page has had one page by now; the one that the page
        // started with has had one more than before.
        const after = this.following(i, filled.next, i === start.flow ? start.inSection + 1 : 1);
        // After a page break that the text asks for, the next page doesn't count as a
        // continuation.
        next = filled.broke ? after : { ...after, goesOn: true };
        break;
      }
      const after = this.flows[i + 1];
      if (!after) break;
      cursor = { i: after.from, from: 0 };
      const isSameSheet = after.section.width === section.width && after.section.height === section.height;
      const mayGoOn = this.shape || (after.goesOn && isSameSheet);
      // The next flow stays on this page if it may follow without a break on a sheet of the same
      // size, and if more than a pixel is left. A view with its own shape only asks for the room.
      if (!mayGoOn || y >= bottom - 1) {
        next = this.following(i + 1, cursor, 0);
        break;
      }
    }
    const { rest, line } = this.placeNotes(margin, width, bottom);
    // Where the text is over but notes are not, one more page is made for them, with a cursor
    // behind every block so that no text is filled again.
    if (rest.length > 0)
      next = next ? { ...next, notes: rest } : this.following(this.flows.length - 1, { i: Infinity, from: 0 }, 1, rest);
    const { lineNumbers, line: following } = this.countLines(section);
    if (next && following !== undefined) next = { ...next, line: following };
    const page: Page = {
      lineNumbers,
      start,
      section,
      width,
      height,
      margin,
      regions: this.aligned(section, y, bottom),
      floats: [],
      rules: this.rules,
      noteLines: line === undefined ? this.noteLines : [...this.noteLines, line],
    };
    // Objects are placed last, because they may count from regions that vertical alignment has
    // only now moved.
    return { page: { ...page, floats: floatsOn(page) }, next };
  }

  /** Numbers the lines of the main text as far as the section asks for it. */
  private countLines({ lineNumbers: counted }: Section): Pick<Page, 'lineNumbers'> & { line?: number } {
    if (!counted?.every || this.shape) return { lineNumbers: [] };
    const { every, start: first = 1, restart = 'newPage', gap = 18 } = counted;
    const isNew = restart === 'newPage' || (restart === 'newSection' && this.start.inSection === 0);
    // A count that runs through takes up the number that the last page handed on, or begins anew
    // if there is none.
    let line = isNew ? first : (this.start.line ?? first);
    const lineNumbers = this.regions
      .filter(({ role, story }) => role === 'text' && story === 'main')
      .flatMap(({ x, y, parts }) =>
        parts.flatMap((part) => {
          if (part.t !== 'p' || part.context.cascade.paragraph(part.p).uncounted) return [];
          // Upper edge of the line at hand. With lines ending at 20 and 40 in a part that starts
          // at 150 on the page, the numbers stand at 160 and 180, the middles of the lines.
          let above = 0;
          return this.filler.measurer.lines(part).flatMap(({ bottom }) => {
            const middle = y + part.y + (above + bottom) / 2;
            above = bottom;
            // Lines without a visible number count too: with `every` at 5, only 5, 10, 15 and so
            // on are shown. What `line` holds in the end is the number for the next page's first
            // line.
            const number = line++;
            return number % every === 0 ? [{ x: x - px(gap), y: middle, text: String(number) }] : [];
          });
        }),
      );
    return { lineNumbers, line };
  }

  private following(flow: number, cursor: Cursor, inSection: number, notes: readonly NoteRest[] = []): PageStart {
    const { section } = this.flow(flow);
    const before = this.start.number;
    const start = { flow, cursor, number: before + 1, inSection, notes };
    // Other types of section give undefined here, which leaves the number as it is.
    const isEven = { oddPage: false, evenPage: true }[section.type as string];
    if (inSection > 0) return start;
    const number = section.pageNumbers?.start ?? start.number;
    if (isEven === undefined || this.shape) return { ...start, number };
    // A number on the wrong side moves up by one, and a blank page is needed if it then falls on
    // the same side as the page before. After page 3 an `oddPage` section would get 4, moves to 5,
    // and a blank page goes between. After page 4 it gets 5 at once, with none.
    const sided = number + ((number % 2 === 0) === isEven ? 0 : 1);
    return { ...start, number: sided, ...(sided % 2 === before % 2 && { isBlank: true }) };
  }

  private margins({ margin, rtl }: Section): Page['margin'] {
    if (this.shape) {
      const side = this.shape.margin;
      const { i, from, row } = this.start.cursor;
      // Only the very beginning of the document has room above it; the pages of such a view
      // otherwise join without a gap.
      const isFirst = this.start.flow === 0 && i === 0 && from === 0 && !row;
      return { top: isFirst ? side : 0, right: side, bottom: 0, left: side };
    }
    const { mirrorMargins, gutterAtTop } = this.doc.settings;
    const isEven = mirrorMargins === true && this.start.number % 2 === 0;
    // `inner` goes to the left edge and `outer` to the right one. With margins of 90 and 60 and a
    // gutter of 10, a mirrored odd page has 100 left and 60 right, an even one 60 left and 100
    // right.
    const [inner, outer] = isEven ? [margin.right, margin.left] : [margin.left, margin.right];
    const gutter = gutterAtTop ? 0 : margin.gutter;
    const isRight = isEven !== (rtl === true);
    // The sign of a top or bottom margin is no part of its size: a negative one is fixed, which
    // `headerAndFooter` looks at.
    return {
      top: px(Math.abs(margin.top) + (gutterAtTop ? margin.gutter : 0)),
      bottom: px(Math.abs(margin.bottom)),
      left: px(inner + (isRight ? 0 : gutter)),
      right: px(outer + (isRight ? gutter : 0)),
    };
  }

  /* ----------------------------------------------------- headers and footers */

  private kind({ section }: Flow): PageKind {
    // The title page comes before the even one, so a section's first page takes `first` even if
    // its number is even.
    if (section.titlePage && this.start.inSection === 0) return 'first';
    return this.doc.settings.evenAndOdd && this.start.number % 2 === 0 ? 'even' : 'default';
  }

  /** A header that is higher than its margin pushes the text down, and a footer pushes it up. */
  private headerAndFooter(flow: Flow, margin: Page['margin'], width: number, height: number): void {
    const { section, headers, footers } = flow;
    const kind = this.kind(flow);
    const inner = width - margin.left - margin.right;
    const place = (id: string | undefined, role: 'header' | 'footer') => {
      const story = this.doc.stories[id ?? ''];
      if (!story) return;
      const context = this.contextOf(section, story.id);
      // Without a limit of height the whole story comes out in one piece, and its height then
      // decides where the text may begin or end.
      const filled = this.filler.fill(story.blocks, START, { width: inner, height: Infinity, context });
      const isHeader = role === 'header';
      const distance = px(isHeader ? section.margin.header : section.margin.footer);
      const y = isHeader ? distance : height - distance - filled.height;
      this.regions.push({ role, story: story.id, x: margin.left, y, width: inner, parts: filled.parts });
      // A fixed margin holds even where the header or footer reaches into the text.
      const isFixed = (isHeader ? section.margin.top : section.margin.bottom) < 0;
      if (isFixed) return;
      if (isHeader) margin.top = Math.max(margin.top, y + filled.height);
      else margin.bottom = Math.max(margin.bottom, height - y);
    };
    place(headers[kind], 'header');
    place(footers[kind], 'footer');
  }

  /* ----------------------------------------------------------------- columns */

  private columnsOf({ section: { columns }, note }: Flow, inner: number): { x: number; width: number }[] {
    // Notes and views of their own shape take the full width, whatever columns the section has.
    const isSingle = this.shape !== null || note !== undefined;
    const count = isSingle ? 1 : columns.count;
    const gap = px(columns.gap);
    let x = 0;
    return Array.from({ length: count }, (_, i) => {
      const own = isSingle ? undefined : columns.widths?.[i];
      // Equal columns share what the gaps leave: 600 pixels with two columns and a gap of 30 give
      // 285 each, the second one starting at 315. Columns with widths of their own bring their own
      // gaps.
      const column = { x, width: own ? px(own.width) : (inner - gap * (count - 1)) / count };
      x += column.width + (own ? px(own.gap) : gap);
      return column;
    });
  }

  /** Fills the columns of a section on this page, evenly if another text follows below them. */
  private columns(
    flow: Flow,
    start: Cursor,
    { y, bottom, width, margin }: { y: number; bottom: number; width: number; margin: Page['margin'] },
    after: Flow | undefined,
  ): { next: Cursor | null; bottom: number; broke: boolean } {
    const columns = this.columnsOf(flow, width - margin.left - margin.right);
    const context = this.contextOf(flow.section, flow.note?.id ?? 'main');
    const before = this.notes;

    const fillTo = (limit: number) => {
      // May run many times for one flow, so each run starts from the notes known before it, and
      // its regions stay its own until one result is chosen.
      this.notes = before;
      const regions: Region[] = [];
      let cursor: Cursor | null = start;
      let lowest = y;
      let broke = false;
      for (const column of columns) {
        if (!cursor) break;
        const x = margin.left + column.x;
        const notes = this.notes;
        const isTop = regions.length === 0 && y === margin.top;
        const filled = this.filler.fill(flow.blocks, cursor, {
          goesOn: !isTop || this.start.goesOn === true,
          width: column.width,
          height: limit - y,
          context,
          end: flow.to,
          page: { left: -x, top: -y, textLeft: margin.left - x, textTop: margin.top - y },
          // Text and the notes it refers to share the column's height, so the filler asks what the
          // notes would take together with those of the columns before.
          notesHeight: (more) => this.notesHeight([...notes, ...more], width - margin.left - margin.right),
          areas: this.areas.map((area) => ({
            ...area,
            left: area.left - x,
            right: area.right - x,
            top: area.top - y,
            bottom: area.bottom - y,
          })),
        });
        regions.push({ role: 'text', story: flow.note?.id ?? 'main', x, y, width: column.width, parts: filled.parts });
        this.notes = [...notes, ...notesOf(filled.parts)];
        lowest = Math.max(lowest, y + filled.height);
        cursor = filled.next;
        // Any other stop lets the text go on in the next column; a page break leaves the remaining
        // columns empty.
        broke = filled.broke === 'page';
        if (broke) break;
      }
      return { regions, next: cursor, lowest, broke };
    };

    let filled = fillTo(bottom);
    // Only text that ends on this page is evened out. The search halves the span between a limit
    // that is too low for the text and one that holds it: from 100 to 500 it tries 300, then 200
    // or 400, until they are 4 pixels apart.
    if (columns.length > 1 && !filled.next && after?.goesOn) {
      let [low, high] = [y, filled.lowest];
      while (high - low > 4) {
        const middle = (low + high) / 2;
        if (fillTo(middle).next) low = middle;
        else high = middle;
      }
      // The last trial may have been one that failed, so the limit that holds the text is filled
      // once more, which also sets the notes right.
      filled = fillTo(high);
    }
    this.regions.push(...filled.regions);
    if (flow.section.columns.line) {
      for (const [i, column] of columns.slice(1).entries()) {
        // The column before this one, as `slice` moved the index by one. The rule stands halfway
        // across the gap: between 285 and 315 at 300, counted from the left margin.
        const last = columns[i];
        const x = margin.left + (column.x + (last ? last.x + last.width : 0)) / 2;
        this.rules.push({ x, top: y, bottom: filled.lowest });
      }
    }
    return { next: filled.next, bottom: filled.lowest, broke: filled.broke };
  }

  /**
   * Moves text regions alone; headers, footers and notes keep their places. With 400 pixels free,
   * `center` moves the text by 200 and `bottom` by 400.
   */
  private aligned({ valign }: Section, used: number, bottom: number): Region[] {
    const free = Math.max(0, bottom - used);
    const shift = valign === 'center' ? free / 2 : valign === 'bottom' ? free : 0;
    if (!shift || this.shape) return this.regions;
    return this.regions.map((region) => (region.role === 'text' ? { ...region, y: region.y + shift } : region));
  }

  /* ------------------------------------------------------------------- notes */

  private noteParts(story: Story, width: number, height = Infinity, cursor = START) {
    const context = this.contextOf(this.flow(this.start.flow).section, story.id);
    return this.filler.fill(story.blocks, cursor, { width, height, context });
  }

  private footnotes(ids: readonly string[]): Story[] {
    return ids.flatMap((id) => {
      const story = this.doc.stories[id];
      return story?.kind === 'footnote' ? [story] : [];
    });
  }

  /**
   * Starting the sum with the line's height adds it once for all notes: 20 and 30 pixels take 58.
   * Without footnotes there is no line, and the result is 0.
   */
  private notesHeight(ids: readonly string[], width: number): number {
    const stories = this.footnotes(ids);
    if (stories.length === 0) return 0;
    return stories.reduce((sum, story) => sum + this.noteParts(story, width).height, NOTE_LINE);
  }

  private carriedHeight(width: number): number {
    const heights = this.start.notes.flatMap(({ story, cursor }) => {
      const found = this.doc.stories[story];
      return found ? [this.noteParts(found, width, Infinity, cursor).height] : [];
    });
    return heights.length > 0 ? heights.reduce((sum, height) => sum + height, NOTE_LINE) : 0;
  }

  /** Notes stand at the foot of the page. What has no room there goes on on the next one. */
  private placeNotes(margin: Page['margin'], width: number, bottom: number): { rest: NoteRest[]; line?: number } {
    const inner = width - margin.left - margin.right;
    // Leftovers come first, so that notes keep their order from page to page.
    const waiting: NoteRest[] = [
      ...this.start.notes,
      ...this.footnotes(this.notes).map(({ id }) => ({ story: id, cursor: START })),
    ];
    if (waiting.length === 0) return { rest: [] };
    const texts = this.regions.filter(({ role }) => role === 'text');
    // Measured from the parts themselves, and from the top margin on a page without text.
    const lowest = Math.max(
      margin.top,
      ...texts.flatMap(({ y, parts }) => parts.map((part) => y + part.y + part.height)),
    );
    const [placed, rest]: [Omit<Region, 'y'>[], NoteRest[]] = [[], []];
    const heights: number[] = [];
    let room = bottom - lowest - NOTE_LINE;
    for (const note of waiting) {
      const story = this.doc.stories[note.story];
      if (!story) continue;
      // Once one note is cut or finds no room, those behind it are not tried, or a short one could
      // overtake it.
      const filled = rest.length > 0 ? null : this.noteParts(story, inner, room, note.cursor);
      if (filled && filled.parts.length > 0) {
        placed.push({ role: 'note', story: story.id, x: margin.left, width: inner, parts: filled.parts });
        heights.push(filled.height);
        room -= filled.height;
      }
      if (!filled || filled.next) rest.push({ story: note.story, cursor: filled?.next ?? note.cursor });
    }
    const height = heights.reduce((sum, one) => sum + one, 0);
    const isBelowText = notesRule(this.doc, this.flow(this.start.flow).section, 'footnote').position === 'beneathText';
    // Notes beneath the text move up to it, but never lower than the foot allows. With the bottom
    // at 900, notes 100 high and text down to 500, they start at 508 there and at 800 otherwise.
    let y = isBelowText ? Math.min(lowest + NOTE_LINE, bottom - height) : bottom - height;
    const line = y - NOTE_LINE / 2;
    for (const [i, region] of placed.entries()) {
      this.regions.push({ ...region, y });
      y += heights[i] ?? 0;
    }
    return { rest, line };
  }
}

/* ------------------------------------------------------------ floating objects */

function* floatsIn(p: Paragraph, from: number, to: number): Generator<DrawingItem> {
  let at = 0;
  for (const item of p.runs) {
    // An object where one piece ends and the next begins belongs to the later one, so it shows
    // once. One at the very end of the paragraph has no later piece and stays with the last: of
    // pieces 0 to 40 and 40 to 80, the second takes those at 40 and at 80.
    if (item.t === 'drawing' && item.float && at >= from && (at < to || to === plen(p))) yield item;
    at += ilen(item);
  }
}

/** The stretch of the page that a distance counts from. */
function frameOf(
  from: string,
  axis: 'x' | 'y',
  page: Page,
  region: Region,
  [top, bottom]: [number, number],
): [number, number] {
  const { width, height, margin } = page;
  const isX = axis === 'x';
  switch (from) {
    case 'page':
      return [0, isX ? width : height];
    case 'margin':
      return isX ? [margin.left, width - margin.right] : [margin.top, height - margin.bottom];
    case 'leftMargin':
    case 'insideMargin':
      return [0, margin.left];
    case 'rightMargin':
    case 'outsideMargin':
      return [width - margin.right, width];
    case 'topMargin':
      return [0, margin.top];
    case 'bottomMargin':
      return [height - margin.bottom, height];
    default:
      // Anything else counts from the column across and from the paragraph down.
      if (isX) return [region.x, region.x + region.width];
      return [region.y + top, region.y + bottom];
  }
}

function positionOn(
  place: { from: string; at?: number; align?: string },
  size: number,
  [start, end]: readonly [number, number],
): number {
  // Negative for an object larger than its stretch; centred, it then sticks out equally at both
  // ends. From 100 to 700 an object of 200 leaves 400, and stands at 300 when centred and at 500
  // at the far end.
  const free = end - start - size;
  switch (place.align) {
    case 'center':
      return start + free / 2;
    case 'right':
    case 'bottom':
    case 'outside':
      return start + free;
    case undefined:
      return start + px(place.at ?? 0);
    default:
      return start;
  }
}

function floatsOn(page: Page): PlacedFloat[] {
  return page.regions.flatMap((region) => {
    /** Where paragraphs begin, of which several pieces may be on the page. */
    const tops = new Map<number, number>();
    return Array.from(paragraphsAt(region.parts)).flatMap(({ part, y }) => {
      // Later pieces of a paragraph in the same region count from where its first piece began.
      // Each region has its own map, so a piece in the next column counts from its own top.
      const top = tops.get(part.p.key) ?? y;
      tops.set(part.p.key, top);
      return Array.from(floatsIn(part.p, part.from, part.to), (item): PlacedFloat => {
        const { float, object } = item;
        const axis = (name: 'x' | 'y', size: number) => {
          // An object that names no place starts at the left of its column and at the top of its
          // paragraph.
          const place = float?.[name] ?? { from: 'column' };
          return positionOn(place, px(size), frameOf(place.from, name, page, region, [top, top + part.height]));
        };
        return { item, key: part.p.key, x: axis('x', object.w), y: axis('y', object.h), context: part.context };
      });
    });
  });
}
