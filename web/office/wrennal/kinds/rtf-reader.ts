/*
 * Turns the text of an RTF file into blocks, stories and a section in one pass over its tokens.
 * Braces save and restore a `State`; words change its properties or where its text goes, and `add`
 * sends text there. Runs gather in `now` until a word ends the paragraph, the cell or the row, and
 * rows are fitted into tables by `withRow`. A note, a header or a text box replaces `now` until
 * its group ends. Distances come in twentieths of a point and are divided by 20 as they are read.
 */
import type { Shape } from '../../suite/drawing/model.ts';
import {
  type Block,
  type Cell,
  type DrawingItem,
  type FloatPlace,
  type Item,
  newKey,
  type Paragraph,
  type Row,
  type Story,
  type Table,
  type TextBox,
  type WordLink,
} from '../model/blocks.ts';
import { type CellProps, MOST_COLUMNS, type ParaProps, type RunProps, type Section } from '../model/props.ts';
import { ALIGNED, RELATIVE, SHAPE_TYPES } from './rtf-shapes.ts';
import {
  ALIGNS,
  AREAS,
  BREAKS,
  CHARACTERS,
  CODE_PAGES,
  ENCODINGS,
  FLAGS,
  MARGINS,
  SKIPPED,
  WRAPS,
} from './rtf-words.ts';

export interface ReadRtf {
  blocks: Block[];
  /** Headers, footers and notes. */
  stories: Record<string, Story>;
  /** The last one; the others stand in the paragraphs that end them. */
  section: Section;
  /**
   * Set by `\facingp`.
   */
  evenAndOdd: boolean;
  /** Of text that names none. */
  font?: string;
}

/** Makes the registry's entry for a picture, and gives its item. */
export type PictureMaker = (
  bytes: Uint8Array<ArrayBuffer>,
  type: string,
  size: { w: number; h: number },
) => DrawingItem;

/** What is being read of a text that stands in another, while the outer one waits. */
interface OpenText {
  blocks: Block[];
  runs: Item[];
  cell: Paragraph[];
  /**
   * `edges` come from the row's definition and `cells` from its content. The two are matched by
   * their index in `endRow`.
   */
  row: { cells: Cell[]; edges: Edge[] };
}

/** Where a cell ends, and what it is one with. */
interface Edge {
  /**
   * In points from the row's beginning, not from the cell before it.
   */
  at: number;
  /** Of cells below each other. */
  merge?: CellProps['merge'];
  /** It belongs to the cell before it. */
  joins?: boolean;
}

/**
 * A function rather than a constant, since each open text fills its own arrays.
 */
const emptyText = (): OpenText => ({ blocks: [], runs: [], cell: [], row: { cells: [], edges: [] } });

interface OpenShape {
  left: number;
  top: number;
  right: number;
  bottom: number;
  wrap: number;
  behind: boolean;
  from: { x: string; y: string };
  /** As "shapeType", with their values as text. */
  settings: Map<string, string>;
  /**
   * The setting named last, which waits here for its value.
   */
  name: string;
  content?: TextBox;
  picture?: DrawingItem;
}

/**
 * Copied when a group begins and put back when it ends. The copy is shallow, so `rPr` and `pPr`
 * must be replaced and never changed in place, or a group would alter the text around it and
 * paragraphs already made.
 */
interface State {
  rPr: RunProps;
  pPr: ParaProps;
  /** What the group's text goes into. */
  into: 'text' | 'fonts' | 'colors' | 'picture' | 'field' | 'shape' | 'name' | 'value' | 'nothing';
  /** Letters that stand in for one that is given by its code. */
  skip: number;
  /**
   * Number in the font table. It also decides how bytes are decoded.
   */
  font: number;
  link?: WordLink;
}

/**
 * A word takes its number and one space after it: `\fs24 Hi` gives the word `fs` with 24, then the
 * plain text `Hi`. The form for a byte must come before that for a symbol, which would match its
 * apostrophe. Bare line breaks match without a group and so add nothing.
 */
const TOKEN = /\\([a-z]+)(-?\d+)? ?|\\'([\da-f]{2})|\\([^a-z])|([{}])|([^\\{}\r\n]+)|[\r\n]+/gi;

class RtfReader {
  private readonly makePicture: PictureMaker;
  private readonly stack: State[] = [];
  private state: State = { rPr: {}, pPr: {}, into: 'text', skip: 1, font: 0 };
  private readonly fonts = new Map<number, { name: string; encoding?: string }>();
  /**
   * In the file's order, so that `\cf` can use its number as the index.
   */
  private readonly colors: string[] = [];
  private color = { r: 0, g: 0, b: 0 };
  private encoding = 'windows-1252';
  /** Bytes that wait for the rest of their letter. */
  private pending: number[] = [];
  private toSkip = 0;
  private now = emptyText();
  /** What was said of the next cell. */
  private merging: Omit<Edge, 'at'> = {};
  /** Texts around the present one, each with the group that it ends with. */
  private readonly outer: { text: OpenText; depth: number; end: (blocks: Block[]) => void }[] = [];
  private readonly stories: Record<string, Story> = {};
  private shape: OpenShape | null = null;
  /**
   * Shared by headers, footers, notes and shapes, so no two of them get the same number.
   */
  private made = 0;
  private section: Section;
  private evenAndOdd = false;
  /** Number of the font that the file begins with. */
  private standard = 0;
  /**
   * Set by a word inside the note, and read when the note ends.
   */
  private isEndnote = false;
  /**
   * Holds for the next word only: `\*` marks a group that may be ignored by programs that don't
   * know it.
   */
  private isStarred = false;
  private instruction = '';
  private picture = { hex: '', type: '', w: 0, h: 0 };

  constructor(makePicture: PictureMaker, section: Section) {
    this.makePicture = makePicture;
    // The headers and footers of the new document are dropped; only those in the file count.
    this.section = { ...section, headers: {}, footers: {} };
  }

  read(text: string): ReadRtf {
    for (const [, word, number, byte, symbol, brace, plain] of text.matchAll(TOKEN)) {
      // Bytes in a row can form one letter, as `\'82\'a0` does in Shift JIS, so they are decoded
      // together. It has to happen before a word or a brace changes the font that gives their
      // encoding.
      if (byte === undefined) this.flush();
      if (brace === '{') this.stack.push({ ...this.state });
      else if (brace === '}') this.endGroup();
      else if (byte !== undefined) this.byte(Number.parseInt(byte, 16));
      else if (symbol === '*') this.isStarred = true;
      else if (symbol !== undefined) this.text(symbol === '\n' || symbol === '\r' ? '' : (CHARACTERS[symbol] ?? ''));
      else if (word !== undefined) this.word(word, number === undefined ? undefined : Number(number));
      else if (plain !== undefined) this.text(plain);
    }
    // The text may stop without closing its groups or its last paragraph. Waiting bytes come
    // first, then inner texts from the innermost outward, then the runs that are left.
    this.flush();
    while (this.outer.length > 0) this.endInner();
    if (this.now.runs.length > 0) this.endParagraph();
    const { stories, section, evenAndOdd } = this;
    // Looked up at the end, because `\deff` stands before the font table.
    const font = this.fonts.get(this.standard)?.name;
    return { blocks: this.now.blocks, stories, section, evenAndOdd, ...(font && { font }) };
  }

  /* ------------------------------------------------------------ inner texts */

  /** The group is a text of its own, as a note or a header. */
  private beginInner(end: (blocks: Block[]) => void): void {
    // The depth is noted inside the group, so `endGroup` recognizes its end by comparing before it
    // takes a state off the stack.
    this.outer.push({ text: this.now, depth: this.stack.length, end });
    this.now = emptyText();
    Object.assign(this.state, { pPr: {}, rPr: {}, into: 'text', link: undefined });
  }

  private endInner(): void {
    const inner = this.outer.pop();
    if (!inner) return;
    // An empty text still gets one paragraph. It takes the group's `pPr`, so this must run before
    // the outer state is put back.
    if (this.now.runs.length > 0 || this.now.blocks.length === 0) this.endParagraph();
    const { blocks } = this.now;
    // The outer text must be in place before `end` runs, since a note adds its mark to the runs
    // there.
    this.now = inner.text;
    inner.end(blocks.at(-1)?.t === 'p' ? blocks : [...blocks, { t: 'p', key: newKey(), pPr: {}, runs: [] }]);
  }

  private beginArea([list, kind]: NonNullable<(typeof AREAS)[string]>): void {
    const area = list === 'headers' ? 'header' : 'footer';
    const id = `word/${area}${++this.made}.xml`;
    this.beginInner((blocks) => {
      this.stories[id] = { t: 'story', id, kind: area, blocks };
      // The section is read only when the group ends, so that an earlier header or footer stays in
      // it.
      this.section = { ...this.section, [list]: { ...this.section[list], [kind]: id } };
    });
  }

  private beginNote(): void {
    // Taken before `beginInner` empties the state: the note's mark looks like the text around it.
    const { rPr } = this.state;
    const number = ++this.made;
    this.beginInner((blocks) => {
      const kind = this.isEndnote ? 'endnote' : 'footnote';
      this.isEndnote = false;
      const id = `${kind}/${number}`;
      this.stories[id] = { t: 'story', id, kind, blocks };
      this.now.runs.push({ t: 'note', story: id, rPr: { ...rPr, va: 'super' } });
    });
  }
  /** A shape with a place of its own, as its settings describe it. */
  private endShape(): void {
    const { shape } = this;
    const type = Number(shape?.settings.get('shapeType') ?? 1);
    const geom = SHAPE_TYPES.find(([number]) => number === type)?.[1];
    // A shape of unknown type is left out unless it holds a picture.
    if (!shape || !(geom || shape.picture)) return;
    const { left, top, right, bottom, wrap, behind, from, content, picture, settings } = shape;
    const color = (name: string) => {
      const value = Number(settings.get(name) ?? Number.NaN);
      // The lowest byte is red and the third is blue: 255 gives `#FF0000`, and 16711680 gives
      // `#0000FF`.
      const parts = [value, value >> 8, value >> 16].map((part) => (part & 255).toString(16).padStart(2, '0'));
      return Number.isNaN(value) ? undefined : `#${parts.join('').toUpperCase()}`;
    };
    // A setting that is missing counts as on, so a shape has a fill and a line unless told
    // otherwise.
    const isOn = (name: string) => settings.get(name) !== '0';
    const fill = isOn('fFilled')
      ? { t: 'solid' as const, c: color('fillColor') ?? '#FFFFFF', a: 1 }
      : { t: 'none' as const };
    // From EMU, of which 12,700 make a point: the default 9525 gives 0.75.
    const width = Number(settings.get('lineWidth') ?? 9525) / 12_700;
    const line = isOn('fLine')
      ? { c: color('lineColor') ?? '#000000', a: 1, w: width, dash: 'solid' }
      : { t: 'none' as const, w: 0 };
    const id = String(++this.made);
    // Its place is told by `float`, so the box itself begins at zero. Sides given in the wrong
    // order make a size of zero, not a negative one.
    const box = { x: 0, y: 0, w: Math.max(0, right - left), h: Math.max(0, bottom - top) };
    const shown: Shape = {
      kind: 'shape',
      id,
      name: `Shape ${id}`,
      geom: geom ?? 'rect',
      ...box,
      text: { paragraphs: [] },
      fill,
      line,
      ...(type === 202 && { textBox: true }),
      ...(content && { content }),
    };
    const float: FloatPlace = {
      wrap: WRAPS[wrap] ?? 'none',
      ...(behind && { behind }),
      x: this.axis('h', { from: from.x, at: left }),
      y: this.axis('v', { from: from.y, at: top }),
      gap: { top: 0, right: 9, bottom: 0, left: 9 },
    };
    // A picture stands in for the shape and takes its size.
    const object = picture ? { ...picture.object, ...box } : shown;
    this.now.runs.push({ t: 'drawing', object, float, rPr: {} });
  }

  /** Newer files also say what a shape is aligned with. */
  private axis(name: keyof typeof ALIGNED, place: FloatPlace['x']): FloatPlace['x'] {
    const { settings } = this.shape ?? {};
    // A missing setting becomes `NaN`, which finds nothing in the table, so the older word's
    // `from` remains. Where an alignment is found, the distance is dropped.
    const from = RELATIVE[name][Number(settings?.get(`posrel${name}`) ?? Number.NaN)] ?? place.from;
    const align = ALIGNED[name][Number(settings?.get(`pos${name}`) ?? 0)];
    return align ? { from, align } : { from, at: place.at };
  }

  /**
   * The end of a word can be its value: `shpbxpage` sets `from.x` to `page`, and `shpbypara` sets
   * `from.y` to `paragraph`. Words ending in `ignore` are caught first, or `ignore` itself would
   * be taken for a place.
   */
  private shapeWord(word: string, value: number): void {
    const { shape } = this;
    if (!shape) return;
    const side = { shpleft: 'left', shptop: 'top', shpright: 'right', shpbottom: 'bottom' }[word];
    if (side) shape[side as 'left'] = value / 20;
    else if (word === 'shpwr') shape.wrap = value;
    else if (word === 'shpfblwtxt') shape.behind = value === 1;
    else if (word.endsWith('ignore')) return;
    else if (word.startsWith('shpbx')) shape.from.x = word.slice(5);
    else if (word.startsWith('shpby')) shape.from.y = word.slice(5).replace('para', 'paragraph');
  }

  /* ------------------------------------------------------------------ groups */

  private endGroup(): void {
    const ended = this.state;
    // Comes before the state is restored, since the last paragraph of the inner text still needs
    // its own properties.
    if (this.outer.at(-1)?.depth === this.stack.length) this.endInner();
    // A closing brace too many leaves the state as it is.
    this.state = this.stack.pop() ?? ended;
    // Groups inside a shape also end with `shape`, but go back to `shape`; only the outermost goes
    // back to `text`.
    if (ended.into === 'shape' && this.state.into === 'text') {
      this.endShape();
      this.shape = null;
    }
    if (ended.into === 'picture' && this.state.into !== 'picture') this.endPicture();
    if (ended.into === 'field' && this.state.into !== 'field') {
      // Read only once the whole instruction is gathered, as it may be spread over several groups.
      // The link goes on the surrounding state, which the group of the result copies, and it ends
      // with that surrounding group.
      const url = /HYPERLINK\s+"([^"]+)"/.exec(this.instruction)?.[1];
      // The result follows in a group beside this one.
      if (url && /^(?:https?|mailto|tel):/i.test(url)) this.state.link = { url };
      this.instruction = '';
    }
    this.isStarred = false;
  }

  private endPicture(): void {
    const { hex, type, w, h } = this.picture;
    this.picture = { hex: '', type: '', w: 0, h: 0 };
    // Only PNG and JPEG set a type, so pictures in other formats are left out.
    if (!type || !hex) return;
    // Two digits make a byte: `8950` gives 0x89 and 0x50. An odd digit at the end is dropped.
    const bytes = new Uint8Array(hex.length >> 1);
    for (let i = 0; i < bytes.length; i++) bytes[i] = Number.parseInt(hex.slice(2 * i, 2 * i + 2), 16);
    const item = this.makePicture(bytes, type, { w, h });
    // Inside a shape, the picture waits for `endShape`, which knows its place.
    if (this.shape) this.shape.picture = item;
    else this.now.runs.push(item);
  }

  /* -------------------------------------------------------------------- text */

  private byte(value: number): void {
    if (this.toSkip > 0) this.toSkip--;
    else this.pending.push(value);
  }

  private flush(): void {
    if (this.pending.length === 0) return;
    // The font's encoding goes before that of the file, so one file can mix several.
    const encoding = this.fonts.get(this.state.font)?.encoding ?? this.encoding;
    const bytes = new Uint8Array(this.pending);
    this.pending = [];
    this.add(new TextDecoder(encoding).decode(bytes));
  }

  private text(text: string): void {
    const skipped = Math.min(this.toSkip, text.length);
    this.toSkip -= skipped;
    this.add(text.slice(skipped));
  }

  private add(text: string): void {
    const { into, rPr, link, font } = this.state;
    if (!text || into === 'nothing') return;
    if (into === 'field') this.instruction += text;
    else if (into === 'picture') this.picture.hex += text.replaceAll(/\s/g, '');
    else if (into === 'name' && this.shape) this.shape.name = text;
    else if (into === 'value' && this.shape) this.shape.settings.set(this.shape.name, text);
    else if (into === 'shape') return;
    else if (into === 'fonts') {
      // A name can come in several pieces, so each is added to what is known. The semicolon ends
      // it: `Arial;` is kept as `Arial`.
      const known = this.fonts.get(font) ?? { name: '' };
      this.fonts.set(font, { ...known, name: (known.name + text).replace(/;.*$/, '') });
    } else if (into === 'colors') {
      // Each semicolon ends a color, even one without parts: `;\red255\green0\blue0;` gives
      // `000000` and `FF0000`, which makes `\cf1` red.
      for (const _ of text.matchAll(/;/g)) {
        const { r, g, b } = this.color;
        this.colors.push(
          [r, g, b]
            .map((part) => part.toString(16).padStart(2, '0'))
            .join('')
            .toUpperCase(),
        );
        this.color = { r: 0, g: 0, b: 0 };
      }
    } else this.now.runs.push({ t: 'text', text, rPr, ...(link && { link }) });
  }

  /* ------------------------------------------------------------------- words */

  private word(word: string, number: number | undefined): void {
    const isStarred = this.isStarred;
    this.isStarred = false;
    if (this.destination(word, isStarred)) return;
    const { state } = this;
    const value = number ?? 0;
    if (word === 'u') {
      // Codes are signed numbers of 16 bits, so those above 32767 come as negative ones: -4064
      // stands for 61472.
      this.add(String.fromCharCode(value < 0 ? value + 0x10000 : value));
      this.toSkip = state.skip;
    } else if (word === 'uc') state.skip = value;
    else if (word === 'deff') this.standard = value;
    else if (word === 'ansicpg') this.encoding = CODE_PAGES[value] ?? `windows-${value}`;
    else if (state.into === 'colors') {
      const part = { red: 'r', green: 'g', blue: 'b' }[word];
      if (part) this.color[part as 'r'] = value;
    } else if (state.into === 'fonts') {
      // The number comes before the name and the charset, which are stored under it.
      if (word === 'f') state.font = value;
      const encoding = word === 'fcharset' ? ENCODINGS[value] : undefined;
      // The charset may come before the name, so the entry begins with an empty one and keeps what
      // is already known.
      if (encoding) this.fonts.set(state.font, { name: '', ...this.fonts.get(state.font), encoding });
    } else if (state.into === 'picture') {
      const type = { pngblip: 'image/png', jpegblip: 'image/jpeg' }[word];
      if (type) this.picture.type = type;
      if (word === 'picwgoal') this.picture.w = value / 20;
      if (word === 'pichgoal') this.picture.h = value / 20;
    } else if (state.into === 'shape') this.shapeWord(word, value);
    else if (state.into === 'text') {
      // A word is tried as a character, then as structure, then for runs, and last for paragraphs.
      // One that none of them knows has no effect.
      if (CHARACTERS[word]) this.text(CHARACTERS[word]);
      else if (!this.structure(word, value) && !this.runWord(word, number)) this.paragraphWord(word, value);
    }
  }

  /** True for a word that begins a group of another kind. */
  private destination(word: string, isStarred: boolean): boolean {
    const { state } = this;
    const into = (
      { fonttbl: 'fonts', colortbl: 'colors', pict: 'picture', fldinst: 'field', sn: 'name', sv: 'value' } as const
    )[word];
    const area = AREAS[word];
    // Everything in a skipped group is used up here, also the words of groups within it. The state
    // that returns with the closing brace ends this.
    if (state.into === 'nothing') return true;
    if (into) state.into = into;
    else if (area) this.beginArea(area);
    else if (word === 'footnote') this.beginNote();
    else if (word === 'shpinst') {
      // Used where the shape's words and settings don't say what its place is measured from.
      const from = { x: 'column', y: 'paragraph' };
      const place = { left: 0, top: 0, right: 0, bottom: 0, wrap: 3, behind: false };
      this.shape = { ...place, from, settings: new Map(), name: '' };
      state.into = 'shape';
    } else if (word === 'shptxt') {
      const { shape } = this;
      // The text box is read like any other text, and becomes the shape's content when its group
      // ends.
      this.beginInner((blocks) => {
        if (shape) shape.content = { t: 'box', blocks };
      });
    } else if (word === 'sp' || word === 'shp') return true;
    else if (SKIPPED.has(word) || (isStarred && word !== 'shppict')) state.into = 'nothing';
    else return word === 'shppict';
    return true;
  }

  private structure(word: string, value: number): boolean {
    const { rPr } = this.state;
    switch (word) {
      case 'par':
        this.endParagraph();
        return true;
      case 'line':
      case 'page':
      case 'column':
        this.now.runs.push({ t: 'br', type: word, rPr });
        return true;
      case 'tab':
        this.now.runs.push({ t: 'tab', rPr });
        return true;
      case 'chftn':
        // In the text itself, it stands beside the note that it is the number of.
        if (this.outer.length > 0) this.now.runs.push({ t: 'noteNumber', rPr });
        return true;
      case 'ftnalt':
        this.isEndnote = true;
        return true;
      case 'sect':
        this.endSection();
        return true;
      case 'trowd':
        // A new definition replaces the edges of the one before it.
        this.now.row.edges = [];
        this.merging = {};
        return true;
      case 'clvmgf':
      case 'clvmrg':
        // Kept until `\cellx`, because the words about a cell come before the one that closes its
        // definition.
        this.merging.merge = word === 'clvmgf' ? 'start' : 'continue';
        return true;
      case 'clmrg':
        this.merging.joins = true;
        return true;
      case 'cellx':
        // `\cellx2880` ends the cell at 144 points.
        this.now.row.edges.push({ at: value / 20, ...this.merging });
        this.merging = {};
        return true;
      case 'cell':
        // Runs not yet ended by `\par` form the cell's last paragraph. Width and merging are added
        // in `endRow`, once the whole row is known.
        this.now.cell.push(this.paragraph());
        this.now.row.cells.push({ t: 'tc', tcPr: {}, blocks: this.now.cell });
        this.now.cell = [];
        return true;
      case 'row':
        this.endRow();
        return true;
      default:
        return this.sectionWord(word, value);
    }
  }

  private sectionWord(word: string, value: number): boolean {
    const { section } = this;
    const set = (changes: Partial<Section>) => {
      // A new object each time, as the old one may already belong to a paragraph that ends a
      // section.
      this.section = { ...section, ...changes };
    };
    const [margin, type] = [MARGINS[word], BREAKS[word]];
    if (margin) set({ margin: { ...section.margin, [margin]: value / 20 } });
    else if (type) set({ type });
    else if (word === 'paperw' || word === 'pgwsxn') set({ width: value / 20 });
    else if (word === 'paperh' || word === 'pghsxn') set({ height: value / 20 });
    else if (word === 'landscape' || word === 'lndscpsxn') set({ landscape: true });
    else if (word === 'cols')
      set({ columns: { ...section.columns, count: Math.min(MOST_COLUMNS, Math.max(1, value)) } });
    else if (word === 'colsx') set({ columns: { ...section.columns, gap: value / 20 } });
    else if (word === 'titlepg') set({ titlePage: true });
    else if (word === 'facingp') this.evenAndOdd = true;
    else if (word === 'sectd') set({ type: 'nextPage', titlePage: undefined, columns: { count: 1, gap: 36 } });
    else return false;
    return true;
  }

  /** The section ends with the last paragraph. */
  private endSection(): void {
    // Only the main text has sections, so the word means nothing in a note or a header.
    if (this.outer.length > 0) return;
    // The section needs a paragraph to stand on, so one is made after a table or at the very
    // beginning.
    if (this.now.runs.length > 0 || this.now.blocks.at(-1)?.t !== 'p') this.endParagraph();
    const last = this.now.blocks.pop();
    if (last?.t !== 'p') return;
    const { section } = this;
    this.now.blocks.push({ ...last, pPr: { ...last.pPr, section } });
    // The next section keeps the page's settings but begins without headers and footers of its
    // own.
    this.section = { ...section, headers: {}, footers: {} };
  }

  private runWord(word: string, number: number | undefined): boolean {
    const { state } = this;
    const set = (props: RunProps) => {
      state.rPr = { ...state.rPr, ...props };
    };
    const flag = FLAGS[word];
    // A flag without a number is on: `\b` turns bold on and `\b0` off. This is why the missing
    // number is passed along instead of zero.
    const isOn = number !== 0;
    if (flag) set({ [flag]: isOn });
    else if (word === 'plain') state.rPr = {};
    else if (word === 'ul' || word === 'ulnone') set({ u: word === 'ul' && isOn ? 'single' : 'none' });
    else if (word === 'super' || word === 'sub') set({ va: word });
    else if (word === 'nosupersub') set({ va: 'base' });
    else if (word === 'fs') set({ sz: (number ?? 24) / 2 });
    else if (word === 'f') {
      // Kept even if the table lacks this font, since the number also chooses the encoding in
      // `flush`.
      state.font = number ?? 0;
      const name = this.fonts.get(state.font)?.name;
      if (name) set({ font: name, fontEA: name });
    } else if (word === 'cf') set({ color: number ? (this.colors[number] ?? 'auto') : 'auto' });
    else return false;
    return true;
  }

  private paragraphWord(word: string, value: number): void {
    const { state } = this;
    const { pPr } = state;
    const align = ALIGNS[word];
    if (word === 'pard') state.pPr = {};
    else if (align) state.pPr = { ...pPr, align };
    else if (word === 'keepn') state.pPr = { ...pPr, keepNext: true };
    else if (word === 'pagebb') state.pPr = { ...pPr, pageBreakBefore: true };
    const indent = ({ li: 'left', ri: 'right', fi: 'first' } as const)[word];
    if (indent) state.pPr = { ...pPr, ind: { ...pPr.ind, [indent]: value / 20 } };
    const space = ({ sb: 'before', sa: 'after' } as const)[word];
    if (space) state.pPr = { ...pPr, sp: { ...pPr.sp, [space]: value / 20 } };
    if (word === 'sl' && value !== 0) {
      // The sign carries the rule: `\sl-240` is exactly 12 points, `\sl240` at least 12. Zero
      // changes nothing.
      const rule = value < 0 ? 'exact' : 'atLeast';
      state.pPr = { ...pPr, sp: { ...pPr.sp, line: Math.abs(value) / 20, rule } };
    }
    // The number before it was a multiple of 240 for one line.
    if (word === 'slmult' && value === 1 && pPr.sp?.line) {
      // `\sl360` was stored as 18 points; divided by 12 it gives 1.5 lines.
      state.pPr = { ...pPr, sp: { ...pPr.sp, line: pPr.sp.line / 12, rule: 'auto' } };
    }
  }

  private paragraph(): Paragraph {
    const { runs } = this.now;
    // The next paragraph needs a new array, as this one now belongs to the paragraph.
    this.now.runs = [];
    return { t: 'p', key: newKey(), pPr: this.state.pPr, runs };
  }

  private endParagraph(): void {
    const { row, cell, blocks } = this.now;
    // While fewer cells are finished than defined, a paragraph belongs to the open cell. With two
    // edges this holds until the second `\cell`.
    const isInRow = row.edges.length > row.cells.length;
    (isInRow ? cell : blocks).push(this.paragraph());
  }

  private endRow(): void {
    const { blocks } = this.now;
    const { cells, edges } = this.now.row;
    // Cleared before the check below, so that a row without cells leaves no edges behind to draw
    // later paragraphs into it.
    this.now.row = { cells: [], edges: [] };
    if (cells.length === 0) return;
    const made: Cell[] = [];
    let end = 0;
    for (const [i, cell] of cells.entries()) {
      // A cell without a definition is taken to be 72 points wide.
      const { at = end + 72, merge, joins } = edges[i] ?? {};
      // Edges at 100 and 250 give widths of 100 and 150. An edge that doesn't lie beyond the one
      // before it still gives a width of 1.
      const width = Math.max(1, at - end);
      end += width;
      const before = made.at(-1);
      // A joined cell widens the one before it and hands over its blocks, except empty paragraphs.
      // In the first place there is nothing to join, so it stays a cell.
      if (joins && before) {
        const more = cell.blocks.filter((block) => block.t !== 'p' || block.runs.length > 0);
        before.tcPr = { ...before.tcPr, width: { pt: widthOf(before) + width } };
        before.blocks = [...before.blocks, ...more];
      } else made.push({ ...cell, tcPr: { width: { pt: width }, ...(merge && { merge }) } });
    }
    const row: Row = { t: 'tr', trPr: {}, cells: made };
    const last = blocks.at(-1);
    // Rows that follow each other directly form one table; a paragraph between them begins
    // another.
    if (last?.t === 'tbl') {
      blocks[blocks.length - 1] = withRow(last, row);
      return;
    }
    const line = { type: 'single', width: 0.5, color: 'auto' };
    const borders = { top: line, left: line, bottom: line, right: line, insideH: line, insideV: line };
    blocks.push(withRow({ t: 'tbl', key: newKey(), tblPr: { borders }, grid: [], rows: [] }, row));
  }
}

/**
 * Zero for a width that isn't given in points. `endRow` gives all its cells one in points.
 */
const widthOf = ({ tcPr: { width } }: Cell): number => (typeof width === 'object' && 'pt' in width ? width.pt : 0);

/** Where columns or cells of these widths end. */
function endsOf(widths: readonly number[]): number[] {
  let end = 0;
  return widths.map((width) => {
    end += width;
    return end;
  });
}

/** The row's cells take as many columns as end within them. Programs round, so ends less than a point apart are one. */
function spanning(row: Row, columns: readonly number[]): Row {
  let column = 0;
  const ends = endsOf(row.cells.map(widthOf));
  const cells = row.cells.map((cell, i) => {
    // With columns ending at 100, 250 and 300, a cell that ends at 300 after one that ends at 100
    // reaches the third column and so spans two. The 1 taken off allows for rounding.
    const next = columns.findIndex((end) => end > (ends[i] ?? 0) - 1) + 1;
    const span = Math.max(1, next - column);
    column += span;
    return span > 1 ? { ...cell, tcPr: { ...cell.tcPr, span } } : cell;
  });
  return { ...row, cells };
}

/** A table with one more row, whose cells may end where no column has ended so far. */
function withRow(table: Table, row: Row): Table {
  const known = endsOf(table.grid);
  const added = endsOf(row.cells.map(widthOf)).filter((end) => !known.some((other) => Math.abs(other - end) < 1));
  // A grid of 100 and 200 ends at 100 and 300; a row of 150 and 150 adds 150. The ends become 100,
  // 150 and 300, and the grid 100, 50 and 150.
  const ends = [...known, ...added].toSorted((a, b) => a - b);
  // A new end splits a column, so the earlier rows must count their spans again.
  const rows = added.length > 0 ? table.rows.map((old) => spanning(old, ends)) : table.rows;
  const grid = ends.map((end, i) => end - (ends[i - 1] ?? 0));
  return { ...table, grid, rows: [...rows, spanning(row, ends)] };
}

/** `section` is that of a new document, for what the file does not say. */
export function readRtf(text: string, makePicture: PictureMaker, section: Section): ReadRtf {
  if (!text.startsWith('{\\rtf')) throw new Error('This RTF file is damaged.');
  // A reader keeps the state of one file, so each text gets a new one.
  return new RtfReader(makePicture, section).read(text);
}
