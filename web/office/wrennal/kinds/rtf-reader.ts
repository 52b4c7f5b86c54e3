import { type Block, type Cell, type Item, newKey, type Paragraph, type Row, type WordLink } from '../model/blocks.ts';
import type { Align, ParaProps, RunProps, Section } from '../model/props.ts';

export interface ReadRtf {
  blocks: Block[];
  /** What the file says of its paper, in points. */
  paper: Partial<Pick<Section, 'width' | 'height'>>;
}

/** Makes the registry's entry for a picture, and gives its item. */
export type PictureMaker = (
  bytes: Uint8Array<ArrayBuffer>,
  type: string,
  size: { w: number; h: number },
) => Item | null;

/** Groups whose text is none of the document's. */
const SKIPPED = new Set(
  (
    'stylesheet info generator listtable listoverridetable rsidtbl themedata colorschememapping latentstyles datastore ' +
    'xmlnstbl header headerl headerr headerf footer footerl footerr footerf footnote annotation atnid atnauthor ' +
    'filetbl revtbl pgptbl operator object objdata nonshppict shpinst pn pntext bkmkstart bkmkend mmathPr wgrffmtfilter'
  ).split(' '),
);

const ENCODINGS: Record<number, string> = {
  128: 'shift_jis',
  129: 'euc-kr',
  134: 'gb18030',
  136: 'big5',
  161: 'windows-1253',
  162: 'windows-1254',
  177: 'windows-1255',
  178: 'windows-1256',
  186: 'windows-1257',
  204: 'windows-1251',
  238: 'windows-1250',
};
const CODE_PAGES: Record<number, string> = {
  932: 'shift_jis',
  936: 'gb18030',
  949: 'euc-kr',
  950: 'big5',
  65001: 'utf-8',
};

const CHARACTERS: Record<string, string> = {
  emdash: '—',
  endash: '–',
  lquote: '‘',
  rquote: '’',
  ldblquote: '“',
  rdblquote: '”',
  bullet: '•',
  emspace: '\u2003',
  enspace: '\u2002',
  '~': '\u00a0',
  '-': '\u00ad',
  _: '\u2011',
  '{': '{',
  '}': '}',
  '\\': '\\',
};
const ALIGNS: Record<string, Align> = { ql: 'left', qc: 'center', qr: 'right', qj: 'justify', qd: 'distribute' };
const FLAGS: Record<string, keyof RunProps> = {
  b: 'b',
  i: 'i',
  strike: 'strike',
  striked: 'dstrike',
  caps: 'caps',
  scaps: 'smallCaps',
  v: 'hidden',
};

interface State {
  rPr: RunProps;
  pPr: ParaProps;
  /** What the group's text goes into. */
  into: 'text' | 'fonts' | 'colors' | 'picture' | 'field' | 'nothing';
  /** Letters that stand in for one that is given by its code. */
  skip: number;
  font: number;
  link?: WordLink;
}

const TOKEN = /\\([a-z]+)(-?\d+)? ?|\\'([\da-f]{2})|\\([^a-z])|([{}])|([^\\{}\r\n]+)|[\r\n]+/gi;

class RtfReader {
  private readonly makePicture: PictureMaker;
  private readonly stack: State[] = [];
  private state: State = { rPr: {}, pPr: {}, into: 'text', skip: 1, font: 0 };
  private readonly fonts = new Map<number, { name: string; encoding?: string }>();
  private readonly colors: string[] = [];
  private color = { r: 0, g: 0, b: 0 };
  private encoding = 'windows-1252';
  /** Bytes that wait for the rest of their letter. */
  private pending: number[] = [];
  private toSkip = 0;
  private readonly blocks: Block[] = [];
  private runs: Item[] = [];
  private cell: Paragraph[] = [];
  private row: { cells: Cell[]; edges: number[] } = { cells: [], edges: [] };
  private isStarred = false;
  private instruction = '';
  private picture = { hex: '', type: '', w: 0, h: 0 };
  private readonly paper: ReadRtf['paper'] = {};

  constructor(makePicture: PictureMaker) {
    this.makePicture = makePicture;
  }

  read(text: string): ReadRtf {
    for (const [, word, number, byte, symbol, brace, plain] of text.matchAll(TOKEN)) {
      if (byte === undefined) this.flush();
      if (brace === '{') this.stack.push({ ...this.state });
      else if (brace === '}') this.endGroup();
      else if (byte !== undefined) this.byte(Number.parseInt(byte, 16));
      else if (symbol === '*') this.isStarred = true;
      else if (symbol !== undefined) this.text(symbol === '\n' || symbol === '\r' ? '' : (CHARACTERS[symbol] ?? ''));
      else if (word !== undefined) this.word(word, number === undefined ? undefined : Number(number));
      else if (plain !== undefined) this.text(plain);
    }
    this.flush();
    if (this.runs.length > 0) this.endParagraph();
    return { blocks: this.blocks, paper: this.paper };
  }

  /* ------------------------------------------------------------------ groups */

  private endGroup(): void {
    const ended = this.state;
    this.state = this.stack.pop() ?? ended;
    if (ended.into === 'picture' && this.state.into !== 'picture') this.endPicture();
    if (ended.into === 'field' && this.state.into !== 'field') {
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
    if (!type || !hex) return;
    const bytes = new Uint8Array(hex.length >> 1);
    for (let i = 0; i < bytes.length; i++) bytes[i] = Number.parseInt(hex.slice(2 * i, 2 * i + 2), 16);
    const item = this.makePicture(bytes, type, { w, h });
    if (item) this.runs.push(item);
  }

  /* -------------------------------------------------------------------- text */

  private byte(value: number): void {
    if (this.toSkip > 0) this.toSkip--;
    else this.pending.push(value);
  }

  private flush(): void {
    if (this.pending.length === 0) return;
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
    else if (into === 'fonts') {
      const known = this.fonts.get(font) ?? { name: '' };
      this.fonts.set(font, { ...known, name: (known.name + text).replace(/;.*$/, '') });
    } else if (into === 'colors') {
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
    } else this.runs.push({ t: 'text', text, rPr, ...(link && { link }) });
  }

  /* ------------------------------------------------------------------- words */

  private word(word: string, number: number | undefined): void {
    const isStarred = this.isStarred;
    this.isStarred = false;
    if (this.destination(word, isStarred)) return;
    const { state } = this;
    const value = number ?? 0;
    if (word === 'u') {
      this.add(String.fromCharCode(value < 0 ? value + 0x10000 : value));
      this.toSkip = state.skip;
    } else if (word === 'uc') state.skip = value;
    else if (word === 'ansicpg') this.encoding = CODE_PAGES[value] ?? `windows-${value}`;
    else if (state.into === 'colors') {
      const part = { red: 'r', green: 'g', blue: 'b' }[word];
      if (part) this.color[part as 'r'] = value;
    } else if (state.into === 'fonts') {
      if (word === 'f') state.font = value;
      const encoding = word === 'fcharset' ? ENCODINGS[value] : undefined;
      if (encoding) this.fonts.set(state.font, { name: '', ...this.fonts.get(state.font), encoding });
    } else if (state.into === 'picture') {
      const type = { pngblip: 'image/png', jpegblip: 'image/jpeg' }[word];
      if (type) this.picture.type = type;
      if (word === 'picwgoal') this.picture.w = value / 20;
      if (word === 'pichgoal') this.picture.h = value / 20;
    } else if (state.into === 'text') {
      if (CHARACTERS[word]) this.text(CHARACTERS[word]);
      else if (!this.structure(word, value) && !this.runWord(word, number)) this.paragraphWord(word, value);
    }
  }

  /** True for a word that begins a group of another kind. */
  private destination(word: string, isStarred: boolean): boolean {
    const { state } = this;
    const into = ({ fonttbl: 'fonts', colortbl: 'colors', pict: 'picture', fldinst: 'field' } as const)[word];
    if (into && state.into !== 'nothing') state.into = into;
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
        this.runs.push({ t: 'br', type: word, rPr });
        return true;
      case 'tab':
        this.runs.push({ t: 'tab', rPr });
        return true;
      case 'trowd':
        this.row.edges = [];
        return true;
      case 'cellx':
        this.row.edges.push(value / 20);
        return true;
      case 'cell':
        this.cell.push(this.paragraph());
        this.row.cells.push({ t: 'tc', tcPr: {}, blocks: this.cell });
        this.cell = [];
        return true;
      case 'row':
        this.endRow();
        return true;
      case 'paperw':
        this.paper.width = value / 20;
        return true;
      case 'paperh':
        this.paper.height = value / 20;
        return true;
      default:
        return false;
    }
  }

  private runWord(word: string, number: number | undefined): boolean {
    const { state } = this;
    const set = (props: RunProps) => {
      state.rPr = { ...state.rPr, ...props };
    };
    const flag = FLAGS[word];
    const isOn = number !== 0;
    if (flag) set({ [flag]: isOn });
    else if (word === 'plain') state.rPr = {};
    else if (word === 'ul' || word === 'ulnone') set({ u: word === 'ul' && isOn ? 'single' : 'none' });
    else if (word === 'super' || word === 'sub') set({ va: word });
    else if (word === 'nosupersub') set({ va: 'base' });
    else if (word === 'fs') set({ sz: (number ?? 24) / 2 });
    else if (word === 'f') {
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
      const rule = value < 0 ? 'exact' : 'atLeast';
      state.pPr = { ...pPr, sp: { ...pPr.sp, line: Math.abs(value) / 20, rule } };
    }
    // The number before it was a multiple of 240 for one line.
    if (word === 'slmult' && value === 1 && pPr.sp?.line) {
      state.pPr = { ...pPr, sp: { ...pPr.sp, line: pPr.sp.line / 12, rule: 'auto' } };
    }
  }

  private paragraph(): Paragraph {
    const { runs } = this;
    this.runs = [];
    return { t: 'p', key: newKey(), pPr: this.state.pPr, runs };
  }

  private endParagraph(): void {
    const isInRow = this.row.edges.length > this.row.cells.length;
    (isInRow ? this.cell : this.blocks).push(this.paragraph());
  }

  private endRow(): void {
    const { cells, edges } = this.row;
    this.row = { cells: [], edges: [] };
    if (cells.length === 0) return;
    const grid = cells.map((_, i) => Math.max(10, (edges[i] ?? 0) - (edges[i - 1] ?? 0)));
    const row: Row = {
      t: 'tr',
      trPr: {},
      cells: cells.map((cell, i) => ({ ...cell, tcPr: { width: { pt: grid[i] ?? 72 } } })),
    };
    const last = this.blocks.at(-1);
    if (last?.t === 'tbl' && last.rows[0]?.cells.length === cells.length) {
      this.blocks[this.blocks.length - 1] = { ...last, rows: [...last.rows, row] };
      return;
    }
    const line = { type: 'single', width: 0.5, color: 'auto' };
    const borders = { top: line, left: line, bottom: line, right: line, insideH: line, insideV: line };
    this.blocks.push({ t: 'tbl', key: newKey(), tblPr: { borders }, grid, rows: [row] });
  }
}

export function readRtf(text: string, makePicture: PictureMaker): ReadRtf {
  if (!text.startsWith('{\\rtf')) throw new Error('This RTF file is damaged.');
  return new RtfReader(makePicture).read(text);
}
