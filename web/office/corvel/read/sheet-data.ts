import { decodeXml } from '../../../../src/common/xml.ts';
import { MOST_RESULTS } from '../formula/values.ts';
import { Cell, type CellValue, type Formula, type RichText, Row, type SharedText } from '../model/cell.ts';
import { LAST_COLUMN, LAST_ROW, parseRange, type SheetRange } from '../model/ranges.ts';
import { dateValue, errorValue } from './values.ts';
import { textItem, unescaped } from './shared-strings.ts';

/**
 * Reads the cells of a worksheet from its text. A tree of them would take a hundred times the memory, so this knows the
 * few elements that cells are made of, and passes over everything else.
 */

type Mutable<T> = { -readonly [K in keyof T]: T[K] };

/** A cell, and where it lies in the text. */
export interface PlacedCell {
  c: number;
  start: number;
  end: number;
  cell: Cell;
}

const codeOf = (char: string): number => char.charCodeAt(0);
const [GREATER, SLASH, EQUALS] = [codeOf('>'), codeOf('/'), codeOf('=')];
const [MINUS, POINT, ZERO, NINE] = [codeOf('-'), codeOf('.'), codeOf('0'), codeOf('9')];
const [LESS, QUOTE, SPACE] = [codeOf('<'), codeOf('"'), codeOf(' ')];
const [C, F, I, M, R, S, T, V] = [...'cfimrstv'].map(codeOf) as [
  number,
  number,
  number,
  number,
  number,
  number,
  number,
  number,
];

export const damaged = () => new Error('This file is damaged and could not be repaired.');

export class SheetDataReader {
  private readonly text: string;
  private readonly strings: readonly SharedText[];
  /** With its colon; all elements of a sheet's data have the same. */
  private readonly prefix: string;
  /** By the file's own numbers. */
  readonly shared: Map<number, Formula>;
  private readonly arrays: Formula[] = [];
  private readonly textCells: (Cell | undefined)[] = [];
  private at = 0;

  constructor(
    text: string,
    strings: readonly SharedText[],
    { prefix = '', shared = new Map() as ReadonlyMap<number, Formula> } = {},
  ) {
    this.text = text;
    this.strings = strings;
    this.prefix = prefix;
    this.shared = new Map(shared);
  }

  /** All rows between two places of the text. */
  rows(start: number, end: number): (Row | undefined)[] {
    const rows: (Row | undefined)[] = [];
    const tag = `<${this.prefix}row`;
    this.at = start;
    for (let at = this.text.indexOf(tag, start); at >= 0 && at < end; at = this.text.indexOf(tag, this.at)) {
      const row = this.row(at, rows.length);
      rows[row.source?.r ?? 0] = row;
    }
    for (const formula of this.arrays) spread(rows, formula);
    return rows;
  }

  /** The row whose start tag is at `start`. Without a number of its own it is the `next` one. */
  row(start: number, next = 0, places?: PlacedCell[]): Row {
    this.at = start + 4 + this.prefix.length;
    const attributes = this.attributes();
    const cells: (Cell | undefined)[] = [];
    const r = attributes.r === undefined ? next : Number(attributes.r) - 1;
    if (!this.closed) this.cells(r, cells, places);
    // Whoever went through all rows or cells would be at it for minutes.
    if (r > LAST_ROW || cells.length > LAST_COLUMN + 1) throw damaged();
    const row = new Row({ r, start, end: this.at }) as Mutable<Row>;
    row.cells = cells;
    if (attributes.ht !== undefined) row.height = Number(attributes.ht);
    if (isTrue(attributes.customFormat)) row.s = Number(attributes.s ?? 0);
    if (attributes.outlineLevel !== undefined) row.outline = Number(attributes.outlineLevel);
    if (isTrue(attributes.customHeight)) row.customHeight = true;
    if (isTrue(attributes.hidden)) row.hidden = true;
    if (isTrue(attributes.collapsed)) row.collapsed = true;
    return row;
  }

  /** The last start tag was that of an empty element. */
  private closed = false;

  /** The attributes of the start tag in which the scanner stands. It goes on behind the tag. */
  private attributes(): Partial<Record<string, string>> {
    const { text } = this;
    const found: Partial<Record<string, string>> = {};
    for (let { at } = this; ; at++) {
      const code = text.charCodeAt(at);
      if (code === GREATER || code === SLASH) {
        this.closed = code === SLASH;
        this.at = text.indexOf('>', at) + 1;
        return found;
      }
      if (code <= 32) continue;
      const equals = text.indexOf('=', at);
      const open = quoteAfter(text, equals);
      const close = text.indexOf(text.charAt(open), open + 1);
      if (equals < 0 || close < 0) throw damaged();
      const value = text.slice(open + 1, close);
      found[text.slice(at, equals).trimEnd()] = value.includes('&') ? decodeXml(value) : value;
      at = close;
    }
  }

  /** All cells up to the row's end tag, and that too. */
  private cells(r: number, cells: (Cell | undefined)[], places?: PlacedCell[]): void {
    const { text } = this;
    const skip = 1 + this.prefix.length;
    const isQuick = this.prefix === '' && !places;
    for (;;) {
      if (isQuick) this.quickCells(cells);
      const start = text.indexOf('<', this.at);
      if (start < 0) throw damaged();
      if (text.charCodeAt(start + skip) === C && text.charCodeAt(start + skip + 1) <= 32) {
        this.at = start + skip + 1;
        const c = this.cell(r, cells);
        const cell = cells[c];
        if (places && cell) places.push({ c, start, end: this.at, cell });
      } else {
        this.at = text.indexOf('>', start) + 1;
        if (text.startsWith(`/${this.prefix}row`, start + 1)) return;
      }
    }
  }

  /**
   * Reads cells for as long as they are written as nearly all are: `<c r="A1" s="2" t="s"><v>34</v></c>`. It stops before
   * the first that is not.
   */
  private quickCells(cells: (Cell | undefined)[]): void {
    const { text } = this;
    for (;;) {
      let { at } = this;
      if (text.charCodeAt(at + 1) !== C || text.charCodeAt(at + 3) !== R || text.charCodeAt(at + 5) !== QUOTE) return;
      at += 6;
      let c = 0;
      let code = text.charCodeAt(at);
      while (code >= 65 && code <= 90) {
        c = c * 26 + code - 64;
        code = text.charCodeAt(++at);
      }
      while (code >= ZERO && code <= NINE) code = text.charCodeAt(++at);
      if (code !== QUOTE) return;
      let style = 0;
      code = text.charCodeAt(++at);
      if (code === SPACE && text.charCodeAt(at + 1) === S && text.charCodeAt(at + 3) === QUOTE) {
        at += 4;
        for (code = text.charCodeAt(at); code >= ZERO && code <= NINE; code = text.charCodeAt(++at)) {
          style = style * 10 + code - ZERO;
        }
        if (code !== QUOTE) return;
        code = text.charCodeAt(++at);
      }
      const isShared = code === SPACE && text.startsWith(' t="s"', at);
      if (isShared) code = text.charCodeAt((at += 6));
      if (code !== GREATER || !text.startsWith('<v>', at + 1)) return;
      at += 4;
      const negative = text.charCodeAt(at) === MINUS;
      if (negative) at++;
      let [value, digits, whole] = [0, 0, -1];
      for (code = text.charCodeAt(at); code !== LESS; code = text.charCodeAt(++at)) {
        if (code >= ZERO && code <= NINE) {
          value = value * 10 + code - ZERO;
          digits++;
        } else if (code === POINT && whole < 0) {
          whole = digits;
        } else {
          return;
        }
      }
      if (digits === 0 || digits > 15 || !text.startsWith('</v></c>', at)) return;
      this.at = at + 8;
      if (isShared) {
        cells[c - 1] = this.textCell(value, style);
      } else {
        if (whole >= 0) value /= POWERS[digits - whole] ?? 1;
        cells[c - 1] = new Cell(negative ? -value : value, style);
      }
    }
  }

  /** Cells never change, so those with the same text and format can be one record. */
  private textCell(number: number, style: number): Cell {
    const known = this.textCells[number];
    if (known?.s === style) return known;
    const shared = this.strings[number];
    const cell = new Cell(shared?.text ?? '', style, null, shared?.rich ?? null);
    this.textCells[number] = cell;
    return cell;
  }

  /** Reads the cell in whose start tag the scanner stands, and gives its column. */
  private cell(r: number, cells: (Cell | undefined)[]): number {
    const { text } = this;
    const { length } = text;
    let { at } = this;
    let [c, style, type, typeLength, spills] = [cells.length, 0, 0, 0, false];
    for (; ; at++) {
      const code = text.charCodeAt(at);
      if (code <= 32) continue;
      if (code === GREATER) break;
      if (code === SLASH) {
        this.at = at + 2;
        cells[c] = new Cell(null, style);
        return c;
      }
      const isShort = text.charCodeAt(at + 1) === EQUALS;
      const equals = isShort ? at + 1 : text.indexOf('=', at);
      const open = quoteAfter(text, equals);
      const quote = text.charCodeAt(open);
      let close = open + 1;
      while (close < length && text.charCodeAt(close) !== quote) close++;
      if (equals < 0 || close >= length) throw damaged();
      if (code === R) c = columnAt(text, open + 1);
      else if (code === S) style = numberIn(text, open + 1, close);
      else if (code === T) [type, typeLength] = [text.charCodeAt(open + 1), close - open - 1];
      else if (code === C && text.charCodeAt(at + 1) === M) spills = true;
      at = close;
    }
    this.at = at + 1;
    cells[c] = this.content(r, c, style, typeLength > 1 && type === S ? V : type, spills);
    return c;
  }

  /** What a cell holds, up to its end tag. `type` is the first letter of its type, and "v" for a text that is not shared. */
  private content(r: number, c: number, style: number, type: number, spills: boolean): Cell {
    const { text } = this;
    const skip = 1 + this.prefix.length;
    let value: CellValue = null;
    let formula: Formula | null = null;
    let rich: RichText | null = null;
    for (;;) {
      const start = text.indexOf('<', this.at);
      if (start < 0) throw damaged();
      if (text.charCodeAt(start + 1) === SLASH) {
        this.at = text.indexOf('>', start) + 1;
        return new Cell(value, style, formula, rich);
      }
      const name = text.charCodeAt(start + skip);
      if (name === V) {
        const from = text.indexOf('>', start) + 1;
        const isClosed = text.charCodeAt(from - 2) === SLASH;
        const to = isClosed ? from : text.indexOf('<', from);
        this.at = isClosed ? from : text.indexOf('>', to) + 1;
        if (from === to) {
          // A formula's empty text is a result too. Without a type, the formula has yet to be computed.
          if (type === V) value = '';
        } else if (type === S) {
          const shared = this.strings[numberIn(text, from, to)];
          value = shared?.text ?? '';
          rich = shared?.rich ?? null;
        } else {
          value = valueIn(text, from, to, type);
        }
      } else if (name === F) {
        this.at = start + skip + 1;
        formula = this.formula(r, c, spills);
      } else if (name === I) {
        const end = this.after(`</${this.prefix}is`, start);
        const item = textItem(text.slice(start, end));
        [value, rich, this.at] = [item.text, item.rich, end];
      } else {
        this.at = this.after(`</${text.slice(start + 1).match(/^[^\s/>]+/)?.[0] ?? ''}`, start);
      }
    }
  }

  /** Behind the end tag that begins like this; of an empty element, behind that. */
  private after(tag: string, start: number): number {
    const open = this.text.indexOf('>', start);
    if (this.text.charCodeAt(open - 1) === SLASH) return open + 1;
    const end = this.text.indexOf(tag, start);
    if (end < 0) throw damaged();
    return this.text.indexOf('>', end) + 1;
  }

  private formula(r: number, c: number, spills: boolean): Formula | null {
    const { text } = this;
    const attributes = this.attributes();
    let source = '';
    if (!this.closed) {
      const end = text.indexOf('<', this.at);
      source = unescaped(text.slice(this.at, end));
      this.at = text.indexOf('>', end) + 1;
    }
    if (attributes.t === 'shared') {
      const number = Number(attributes.si);
      const known = this.shared.get(number);
      if (known) return known;
      if (source === '') return null;
      const formula = { text: source, r, c };
      this.shared.set(number, formula);
      return formula;
    }
    const own: SheetRange = { r1: r, c1: c, r2: r, c2: c };
    const array = parseRange(attributes.ref ?? '') ?? own;
    if (attributes.t === 'dataTable') {
      const inputs = [attributes.r1, attributes.r2].filter(Boolean).join(',');
      return this.spreading({ text: `TABLE(${inputs})`, r, c, array, kept: true });
    }
    if (attributes.t === 'array') {
      if (!spills) return this.spreading({ text: source, r, c, array });
      // No results fill more cells than that. The file is damaged, and calculating would look at each of them.
      const isTooLarge = (array.r2 - array.r1 + 1) * (array.c2 - array.c1 + 1) > MOST_RESULTS;
      return this.spreading({ text: source, r, c, array: isTooLarge ? own : array, spills });
    }
    return source === '' ? null : { text: source, r, c };
  }

  private spreading(formula: Formula): Formula {
    this.arrays.push(formula);
    return formula;
  }
}

/** More cells than this an array gets only if the file has them. */
const MANY_CELLS = 100_000;

/** In a file, only the first cell of an array holds its formula, and some programs write no other. */
export function spread(rows: (Row | undefined)[], formula: Formula): void {
  const { r1, c1, r2, c2 } = formula.array ?? { r1: 0, c1: 0, r2: -1, c2: -1 };
  const isSmall = (r2 - r1 + 1) * (c2 - c1 + 1) <= MANY_CELLS;
  for (let r = r1; r <= r2 && (isSmall || r < rows.length); r++) {
    if (isSmall) rows[r] ??= new Row();
    const row = rows[r];
    const cells = (row?.cells ?? []) as (Cell | undefined)[];
    for (let c = c1; c <= c2 && (isSmall || c < cells.length); c++) {
      const cell = cells[c];
      if (cell || isSmall) cells[c] = new Cell(cell?.v ?? null, cell?.s ?? row?.s ?? 0, formula, cell?.rich ?? null);
    }
  }
}

const isTrue = (value: string | undefined): boolean => value === '1' || value === 'true';

function quoteAfter(text: string, equals: number): number {
  let at = equals + 1;
  while (text.charCodeAt(at) <= 32) at++;
  return at;
}

/** The column of the cell that is named there. */
function columnAt(text: string, from: number): number {
  let c = 0;
  for (let at = from; ; at++) {
    const letter = text.charCodeAt(at) & ~32;
    if (!(letter >= 65 && letter <= 90)) return c - 1;
    c = c * 26 + letter - 64;
  }
}

function valueIn(text: string, from: number, to: number, type: number): CellValue {
  switch (type) {
    case V:
      return unescaped(text.slice(from, to));
    case codeOf('b'):
      return isTrue(text.slice(from, to).trim());
    case codeOf('e'):
      return errorValue(text.slice(from, to));
    case codeOf('d'):
      return dateValue(text.slice(from, to));
    default: {
      const number = numberIn(text, from, to);
      return Number.isNaN(number) ? unescaped(text.slice(from, to)) : number;
    }
  }
}

const POWERS = Array.from({ length: 17 }, (_, n) => 10 ** n);

/** Up to 15 digits are put together here, which gives the same as `Number` in a fraction of its time. */
function numberIn(text: string, from: number, to: number): number {
  const negative = text.charCodeAt(from) === MINUS;
  let [value, digits, whole] = [0, 0, -1];
  for (let at = negative ? from + 1 : from; at < to; at++) {
    const digit = text.charCodeAt(at) - ZERO;
    if (digit >= 0 && digit <= 9) {
      value = value * 10 + digit;
      digits++;
    } else if (digit === POINT - ZERO && whole < 0) {
      whole = digits;
    } else {
      return Number(text.slice(from, to));
    }
  }
  if (digits === 0 || digits > 15) return Number(text.slice(from, to) || Number.NaN);
  if (whole >= 0) value /= POWERS[digits - whole] ?? 1;
  return negative ? -value : value;
}
