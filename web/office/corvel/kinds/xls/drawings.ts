/*
 * Turns the drawing records of a binary sheet into objects that lie over its cells. The drawing
 * comes in pieces: addDrawing keeps the last shape of each, and the object record that follows
 * says what it is, so addObject or addChart has to come after its piece, and addText after its
 * object. Shapes form a tree, in which put hangs each one under the innermost open group, judged
 * by byte positions in the whole drawing. In finish, cell anchors are measured and members are
 * joined to their groups.
 */
import type { ChartRecord } from '../../../suite/charts/model.ts';
import type { Rect } from '../../../suite/core/geometry.ts';
import type { DrawingObject, Fill, Line, Shape, TextBody } from '../../../suite/drawing/model.ts';
import { media } from '../../../suite/files/media.ts';
import type { Anchor, AnchoredObject, AnchorPoint } from '../../model/drawings.ts';
import type { Font } from '../../model/style.ts';
import type { Sheet } from '../../model/workbook.ts';
import { charsAt, u16, u32, u8, wholeOf, type XlsRecord } from './records.ts';

/**
 * Types of the records that shapeIn acts on; it walks into or steps over the others.
 */
const GROUP = 0xf003;
const GROUP_SPACE = 0xf009;
const SHAPE = 0xf00a;
const OPTIONS = 0xf00b;
const MEMBER_ANCHOR = 0xf00f;
const ANCHOR = 0xf010;

/** A shape's flags. */
const IS_GROUP = 1;
const IS_PAGE = 4;

/** Points that a digit is wide in the fonts that old workbooks begin with. */
const DIGIT = 5.25;
const EMU_PER_PT = 12_700;

/** The forms that shapes are numbered by. All others are shown as rectangles. */
const FORMS: Record<number, string> = Object.fromEntries(
  (
    '2 roundRect 3 ellipse 4 diamond 5 triangle 6 rtTriangle 7 parallelogram 8 trapezoid 9 hexagon 10 octagon 11 plus ' +
    '12 star5 13 rightArrow 15 homePlate 16 cube 19 arc 20 line 21 plaque 22 can 23 donut 32 straightConnector1 ' +
    '33 bentConnector2 34 bentConnector3 38 curvedConnector3 56 pentagon 61 wedgeRectCallout 62 wedgeRoundRectCallout ' +
    '63 wedgeEllipseCallout 65 foldedCorner 66 leftArrow 67 downArrow 68 upArrow 69 leftRightArrow 70 upDownArrow ' +
    '71 irregularSeal1 72 irregularSeal2 73 lightningBolt 74 heart 106 cloudCallout 109 flowChartProcess ' +
    '110 flowChartDecision 111 flowChartInputOutput 112 flowChartPredefinedProcess 114 flowChartDocument ' +
    '116 flowChartTerminator 117 flowChartPreparation 120 flowChartConnector 183 sun 184 moon 185 bracketPair 186 bracePair'
  )
    .matchAll(/(\d+) (\w+)/g)
    .map(([, number, name]) => [number, name]),
);

/** The kinds of objects that are shown besides charts; controls and notes are others. */
const GROUPED = 0;
const PICTURE = 8;
/**
 * An object that is neither a group, a picture nor one of these is passed over without counting as
 * lost.
 */
const SHAPES = new Set([1, 2, 3, 4, 6, 9, 0x1e]);

interface Found {
  form: number;
  flags: number;
  options: ReadonlyMap<number, number>;
  /** Where it lies: rows and columns with shares of them, or a place in its group. */
  anchor: DataView | Rect;
  /** Where it begins in the sheet's whole drawing. */
  start: number;
  /** Of a group: the space of its members, and where the last of them ends. */
  group?: { inner: Rect; end: number };
}

/**
 * An object while records still come. Its text arrives later and replaces the object, so members
 * are kept beside it until wholeObject joins them.
 */
interface Placed {
  shape: Found;
  object: DrawingObject;
  members: Placed[];
}

/** Two corners. */
function rectAt(data: DataView, at: number): Rect {
  // Corners are signed: 0xffffffff becomes -1, where unsigned it would lie billions of units away.
  const [x, y, right, bottom] = [0, 4, 8, 12].map((offset) => u32(data, at + offset) | 0) as [
    number,
    number,
    number,
    number,
  ];
  return { x, y, w: right - x, h: bottom - y };
}

/** The last shape of a piece of drawing, which begins at a place of the whole; null when it has none. */
function shapeIn(data: DataView, offset: number): Found | null {
  let [form, flags, begins, end] = [1, 0, 0, 0];
  let options = new Map<number, number>();
  let anchor: Found['anchor'] | null = null;
  let inner: Rect | null = null;
  let group: Found['group'];
  for (let at = 0; at + 8 <= data.byteLength;) {
    const [version, type, length] = [u16(data, at), u16(data, at + 2), u32(data, at + 4)];
    const start = at + 8;
    // Counted in the whole drawing, because the members of a group may come in later pieces. With
    // offset 1000, start 8 and length 400 the group ends at 1408.
    if (type === GROUP) end = offset + start + length;
    else if (type === GROUP_SPACE) inner = rectAt(data, start);
    else if (type === SHAPE) {
      // Each shape starts afresh, so the anchor and options of an earlier one can't stick to it.
      // If the last shape gets no anchor, the result is null.
      [form, flags, anchor, begins] = [version >> 4, u32(data, start + 4), null, offset + at];
      options = new Map();
      // The group space comes before its shape, so it waits in inner until here. A page's shape
      // has its flag set and doesn't become a group.
      group = inner && (flags & (IS_GROUP | IS_PAGE)) === IS_GROUP ? { inner, end } : undefined;
      inner = null;
    } else if (type === MEMBER_ANCHOR) {
      anchor = rectAt(data, start);
    } else if (type === OPTIONS) {
      // The count of options stands above the low four bits. Each takes six bytes: two for its
      // number, without the top two bits, and four for its value.
      for (let i = 0; i < version >> 4; i++)
        options.set(u16(data, start + i * 6) & 0x3fff, u32(data, start + i * 6 + 2));
    } else if (type === ANCHOR && start + 18 <= data.byteLength) {
      // A view of the same bytes, read in finish, since column and row sizes may still be unknown
      // here.
      anchor = new DataView(data.buffer, data.byteOffset + start, 18);
    }
    // Low bits of 15 mark a record that holds others, so the walk goes on inside it; any other is
    // stepped over whole.
    at = (version & 15) === 15 ? start : start + length;
  }
  return anchor && { form, flags, options, anchor, start: begins, ...(group && { group }) };
}

/** An object with its members in it. */
function wholeObject({ object, shape: { anchor }, members }: Placed): DrawingObject {
  // A member's rectangle, in the space of its group, replaces the zeros that frame gave it.
  const own = anchor instanceof DataView ? object : { ...object, ...anchor };
  return own.kind === 'group' ? { ...own, items: members.map(wholeObject) } : own;
}

export interface DrawingSurroundings {
  /**
   * Null holds the place of a picture that can't be shown, so that the numbers of later ones stay
   * right.
   */
  pictures: readonly (Blob | null)[];
  color: (number: number) => string | undefined;
  font: (number: number) => Font;
}

/** What lies over the cells of a sheet, from records that come one by one. */
export class XlsDrawing {
  private readonly sheet: Sheet;
  private readonly surroundings: DrawingSurroundings;
  private readonly found: Placed[] = [];
  /** Groups whose members are still coming, the innermost last. */
  private readonly open: Placed[] = [];
  private shape: Found | null = null;
  /** Whose text comes next. */
  private latest: Placed | null = null;
  /** So much of the drawing has been read. */
  private read = 0;
  private made = 0;
  /** So many objects that the app can't show. */
  lost = 0;

  constructor(sheet: Sheet, surroundings: DrawingSurroundings) {
    this.sheet = sheet;
    this.surroundings = surroundings;
  }

  addDrawing(record: XlsRecord): void {
    const piece = wholeOf(record);
    this.shape = shapeIn(piece, this.read);
    // Moves on even when the piece has no shape, or later starts would no longer match the ends of
    // groups.
    this.read += piece.byteLength;
  }

  /** What the last shape stands for. A chart comes by itself. */
  addObject({ data }: XlsRecord): void {
    const kind = u16(data, 4);
    const { shape } = this;
    // Cleared first, so that the text of an object that isn't shown can't land on the shape before
    // it.
    this.latest = null;
    if (kind === GROUPED && shape?.group) {
      const { inner } = shape.group;
      this.put(shape, { ...this.frame('Group'), kind: 'group', inner, items: [] });
      return;
    }
    if (kind !== PICTURE && !SHAPES.has(kind)) return;
    if (!shape) this.lost++;
    else if (kind === PICTURE) this.addPicture(shape);
    else this.addShape(shape);
  }

  addChart(chart: ChartRecord | null): void {
    const { shape } = this;
    if (shape && chart) this.put(shape, { ...this.frame('Chart'), kind: 'chart', part: '', chart });
    else this.lost++;
  }

  /** The text of the last object. */
  addText({ data, more }: XlsRecord): void {
    const { latest } = this;
    const [length, flags] = [u16(data, 10), u16(data, 0)];
    if (latest?.object.kind !== 'shape' || length === 0) return;
    let text = '';
    for (const part of more) {
      // The text is complete, and what follows must not be read as letters.
      if (text.length >= length) break;
      const bytes = u8(part, 0) & 1 ? 2 : 1;
      // Each part says in its first byte how wide its letters are, so the width may change between
      // parts. A part of 21 bytes with the low bit set holds (21 - 1) / 2 = 10 letters, cut to
      // those still needed.
      text += charsAt(part, 1, Math.min(length - text.length, Math.floor((part.byteLength - 1) / bytes)), u8(part, 0));
    }
    // Behind the letters, the last part lists fonts, and the first of them serves for the whole
    // text. A single part has no such list, so font 0 is taken.
    const runs = more.at(-1);
    const font = this.surroundings.font(runs && more.length > 1 ? u16(runs, 2) : 0);
    const color = font.color?.rgb;
    const props = {
      ...(font.name && { font: font.name }),
      ...(font.sz && { sz: font.sz }),
      ...(font.b && { b: true }),
      ...(font.i && { i: true }),
      ...(color && { fill: { t: 'solid' as const, c: color, a: 1 } }),
    };
    // Flags of 0x22 give (0x22 >> 1) & 7 = 1, which is left, and below (0x22 >> 4) & 7 = 2, the
    // middle. Numbers outside the lists leave the alignment unset and the text at the top.
    const align = ([undefined, 'l', 'ctr', 'r', 'just'] as const)[(flags >> 1) & 7];
    const body: TextBody = {
      anchor: (['t', 't', 'ctr', 'b'] as const)[(flags >> 4) & 7] ?? 't',
      wrap: true,
      paragraphs: text.split(/\r\n|[\r\n]/).map((line) => ({
        props: align ? { align } : {},
        runs: line ? [{ text: line, props }] : [],
      })),
    };
    latest.object = { ...latest.object, text: body };
  }

  private frame(name: string) {
    const id = String(++this.made + 1);
    return { id, name: `${name} ${id}`, x: 0, y: 0, w: 0, h: 0 };
  }

  private put(shape: Found, object: DrawingObject): void {
    // Signed 65536ths of a degree: 5898240 is a turn of 90.
    const turn = (shape.options.get(4) ?? 0) | 0;
    const placed = {
      ...object,
      ...(turn && { rot: turn / 65_536 }),
      ...(shape.flags & 0x40 && { flipH: true }),
      ...(shape.flags & 0x80 && { flipV: true }),
    };
    this.latest = { shape, object: placed, members: [] };
    // Closes the groups that end at or before this shape: with an end of 1408, a shape at 1408 is
    // no longer a member. Infinity stops the loop when no group is open.
    while (shape.start >= (this.open.at(-1)?.shape.group?.end ?? Infinity)) this.open.pop();
    (this.open.at(-1)?.members ?? this.found).push(this.latest);
    if (shape.group) this.open.push(this.latest);
  }

  private addPicture(shape: Found): void {
    // Shapes count pictures from 1. An absent number gives index -1, which finds nothing and
    // counts as lost.
    const picture = this.surroundings.pictures[(shape.options.get(0x104) ?? 0) - 1];
    if (!picture) {
      this.lost++;
      return;
    }
    // Signed 65536ths of the picture, so 16384 crops a quarter.
    const share = (id: number) => ((shape.options.get(id) ?? 0) | 0) / 65_536;
    const crop = { t: share(0x100), b: share(0x101), l: share(0x102), r: share(0x103) };
    this.put(shape, {
      ...this.frame('Picture'),
      kind: 'picture',
      media: media.add(picture),
      geom: 'rect',
      ...(Object.values(crop).some(Boolean) && { crop }),
    });
  }

  private color(number: number | undefined, otherwise: string): string {
    // The top byte says how to read the rest: with 0x10 the colour isn't resolved here, with 8 the
    // low byte is a palette number, otherwise the bytes are the colour itself.
    if (number === undefined || (number >>> 24) & 0x10) return otherwise;
    if ((number >>> 24) & 8) return this.surroundings.color(number & 255) ?? otherwise;
    // Red is the lowest byte, so 0x00c47244 becomes #4472C4.
    const parts = [number, number >>> 8, number >>> 16].map((part) => (part & 255).toString(16).padStart(2, '0'));
    return `#${parts.join('').toUpperCase()}`;
  }

  private addShape(shape: Found): void {
    const { options, form } = shape;
    // The upper half of such a number says which of the switches in the lower one count.
    const isOff = (id: number, bit: number) => {
      const switches = options.get(id) ?? 0;
      return (switches & (bit << 16)) !== 0 && (switches & bit) === 0;
    };
    const geom = FORMS[form] ?? 'rect';
    // Without a width of its own, a line is 9525 / 12700 = 0.75 points wide.
    const w = (options.get(0x1cb) ?? 9525) / EMU_PER_PT;
    const arrow = (id: number) => (options.get(id) ? { type: 'triangle', w: 'med', len: 'med' } : undefined);
    const [head, tail] = [arrow(0x1d0), arrow(0x1d1)];
    const line: Line = isOff(0x1ff, 8)
      ? { t: 'none', w }
      : {
          c: this.color(options.get(0x1c0), '#000000'),
          w,
          dash:
            ['solid', 'sysDash', 'sysDot', 'sysDashDot', 'sysDashDotDot', 'dot', 'dash'][options.get(0x1ce) ?? 0] ??
            'dash',
          ...(head && { head }),
          ...(tail && { tail }),
        };
    // A flowChartConnector has the word in its name but is a closed form, so it goes on to get a
    // fill.
    if (/line|connector/i.test(geom) && !geom.startsWith('flowChart')) {
      this.put(shape, { ...this.frame('Line'), kind: 'connector', geom, line });
      return;
    }
    const fill: Fill = isOff(0x1bf, 16)
      ? { t: 'none' }
      : { t: 'solid', c: this.color(options.get(0x181), '#FFFFFF'), a: 1 };
    const made: Shape = {
      ...this.frame('Shape'),
      kind: 'shape',
      geom,
      fill,
      line,
      ...(form === 202 && { textBox: true }),
    };
    this.put(shape, made);
  }

  /** Once all columns and rows have their sizes. */
  finish(): AnchoredObject[] {
    const { sheet } = this;
    return this.found.flatMap((placed) => {
      const { anchor: data } = placed.shape;
      // A place in a group names no cells, so at the top level such an object has nothing to hang
      // on and is left out.
      if (!(data instanceof DataView)) return [];
      const point = (at: number): AnchorPoint => {
        // The offsets are 1024ths of the column's width and 256ths of the row's height. In a
        // column 10 digits wide, which is 52.5 points, x = 512 lies 26.25 points in.
        const [c, x, r, y] = [0, 2, 4, 6].map((offset) => u16(data, at + offset)) as [number, number, number, number];
        const width = (sheet.column(c)?.width ?? sheet.columnWidth) * DIGIT;
        const height = sheet.rows[r]?.height ?? sheet.rowHeight;
        return { r, c, x: (width * x) / 1024, y: (height * y) / 256 };
      };
      const keep = ([undefined, undefined, 'size', 'place'] as const)[u16(data, 0) & 3];
      const anchor: Anchor = { type: 'cells', from: point(2), to: point(10), ...(keep && { keep }) };
      return [{ anchor, object: wholeObject(placed) }];
    });
  }
}
