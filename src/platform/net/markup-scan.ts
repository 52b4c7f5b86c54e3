// Steps for flattening untrusted markup. Each costs in proportion to the text, however it is malformed.

/** Where a global pattern next matches, or -1. */
export function searchFrom(text: string, pattern: RegExp, from: number): number {
  pattern.lastIndex = from;
  return pattern.exec(text)?.index ?? -1;
}

/** Whether the pattern matches; its `lastIndex` is then the end of the match. */
function matchesFrom(text: string, pattern: RegExp, from: number): boolean {
  pattern.lastIndex = from;
  return pattern.test(text);
}

const SPACE = 0x20;
const AMPERSAND = 0x26;
const TAG_START = 0x3c;
const TAG_END = 0x3e;
const LOWER_CASE = 0x20;
const PIECE_UNITS = 16 * 1024;

/** A character reference, also one whose ampersand was escaped a second time. */
const REFERENCE = /&(?:amp;)?#?\w+;/iy;

/** What a reader does not see, from its opening to the nearest closing. `initial` spares most tags the pattern. */
const UNSEEN = {
  script: { initial: 's'.charCodeAt(0), opening: /<script\b/iy, closing: /<\/script>/gi },
  style: { initial: 's'.charCodeAt(0), opening: /<style\b/iy, closing: /<\/style>/gi },
  comment: { initial: '!'.charCodeAt(0), opening: /<!--/y, closing: /-->/g },
};

type Unseen = (typeof UNSEEN)[keyof typeof UNSEEN];

interface Flattening {
  /** Asked once for each distinct character reference. It never makes one longer. */
  decode(this: void, reference: string): string;
  /** Left out with their content. One that is never closed is an ordinary tag. */
  drop?: readonly (keyof typeof UNSEEN)[];
  /** Whether what is left out counts as white space. */
  spaced?: boolean;
}

/** The end of the unseen span that opens at a "<", or -1. A kind that proves to be never closed leaves the list. */
function spanEnd(html: string, at: number, kinds: Unseen[]): number {
  const initial = html.charCodeAt(at + 1) | LOWER_CASE;
  for (const kind of kinds) {
    if (kind.initial !== initial || !matchesFrom(html, kind.opening, at)) continue;
    if (matchesFrom(html, kind.closing, kind.opening.lastIndex)) return kind.closing.lastIndex;
    kinds.splice(kinds.indexOf(kind), 1);
    break;
  }
  return -1;
}

function isSpace(unit: number): boolean {
  if (unit <= SPACE) return unit === SPACE || (unit >= 0x09 && unit <= 0x0d);
  const candidate = unit === 0xa0 || unit === 0xfeff || (unit >= 0x1680 && unit <= 0x3000);
  return candidate && /\s/.test(String.fromCharCode(unit));
}

/** Text on one line. It is gathered in a small buffer, since fresh memory for a whole page costs more than the scan. */
class Line {
  readonly #units: Uint16Array;
  #length = 0;
  #text = '';
  #afterSpace = true;

  constructor(longest: number) {
    this.#units = new Uint16Array(Math.min(longest, PIECE_UNITS));
  }

  /** Appends `source` from `at` up to the next "&", or "<" before `lastTagEnd`, and answers where that is. */
  addUntilMarkup(source: string, at: number, lastTagEnd: number): number {
    const units = this.#units;
    let length = this.#length;
    let afterSpace = this.#afterSpace;
    for (; at < source.length; at++) {
      const unit = source.charCodeAt(at);
      if (unit === AMPERSAND || (unit === TAG_START && at < lastTagEnd)) break;
      const blank = (unit <= SPACE || unit >= 0xa0) && isSpace(unit);
      if (blank && afterSpace) continue;
      if (length === units.length) length = this.#flush(length);
      units[length++] = blank ? SPACE : unit;
      afterSpace = blank;
    }
    this.#length = length;
    this.#afterSpace = afterSpace;
    return at;
  }

  /** White space is kept only after something else. */
  add(unit: number): void {
    const blank = isSpace(unit);
    if (blank && this.#afterSpace) return;
    if (this.#length === this.#units.length) this.#length = this.#flush(this.#length);
    this.#units[this.#length++] = blank ? SPACE : unit;
    this.#afterSpace = blank;
  }

  finish(): string {
    this.#flush(this.#afterSpace ? Math.max(0, this.#length - 1) : this.#length);
    return this.#text;
  }

  #flush(length: number): 0 {
    this.#text += Buffer.from(this.#units.buffer, 0, 2 * length).toString('utf16le');
    return 0;
  }
}

/**
 * The text between the tags on one line: a tag counts as white space, and each run of that becomes one space.
 * It is one pass; a replacement for each step takes five times as long.
 */
export function flattenMarkup(html: string, { decode, drop = [], spaced = false }: Flattening): string {
  const line = new Line(html.length);
  const kinds = drop.map((name) => UNSEEN[name]);
  const decoded = new Map<string, string>();
  const lastTagEnd = html.lastIndexOf('>');
  let tagsRemain = true;

  for (let at = 0; (at = line.addUntilMarkup(html, at, lastTagEnd)) < html.length;) {
    const unit = html.charCodeAt(at);
    if (unit === TAG_START) {
      const dropped = spanEnd(html, at, kinds);
      const opensTag: boolean = dropped < 0 && tagsRemain && html.charCodeAt(at + 1) !== TAG_END;
      const end: number = opensTag ? tagEnd(html, at, kinds) : dropped;
      if (opensTag) tagsRemain = end >= 0;
      if (end < 0) line.add(unit);
      else if (opensTag || spaced) line.add(SPACE);
      at = Math.max(at + 1, end);
    } else if (matchesFrom(html, REFERENCE, at)) {
      const reference = html.slice(at, REFERENCE.lastIndex);
      let text = decoded.get(reference);
      if (text === undefined) decoded.set(reference, (text = decode(reference)));
      for (let index = 0; index < text.length; index++) line.add(text.charCodeAt(index));
      at += reference.length;
    } else {
      line.add(unit);
      at++;
    }
  }
  return line.finish();
}

/** Just past the next ">" outside a dropped span, so that a stray "<" before a script does not lay it bare; or -1. */
function tagEnd(html: string, start: number, kinds: Unseen[]): number {
  for (let at = start + 1; at < html.length; at++) {
    const unit = html.charCodeAt(at);
    if (unit === TAG_END) return at + 1;
    if (unit === TAG_START) at = Math.max(at, spanEnd(html, at, kinds) - 1);
  }
  return -1;
}

/** Empty for a number that names no character. */
function characterOf(codePoint: number): string {
  return codePoint > 0 && codePoint <= 0x10ffff ? String.fromCodePoint(codePoint).toWellFormed() : '';
}

export function decodeDecimalReferences(text: string): string {
  return text.replace(/&#(\d+);/g, (_, digits: string) => characterOf(Number(digits)));
}

export function decodeHexReferences(text: string): string {
  return text.replace(/&#x([\da-f]+);/gi, (_, digits: string) => characterOf(parseInt(digits, 16)));
}
