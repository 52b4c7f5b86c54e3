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
function spanEnd(html: string, at: number, next: number | undefined, kinds: Unseen[]): number {
  for (const kind of kinds) {
    if (kind.initial !== ((next ?? 0) | LOWER_CASE) || !matchesFrom(html, kind.opening, at)) continue;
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

/** Appends a code unit, white space only after something else, and answers the new length. */
function put(units: Uint16Array, length: number, unit: number): number {
  const blank = isSpace(unit);
  if (blank && (length === 0 || units[length - 1] === SPACE)) return length;
  units[length] = blank ? SPACE : unit;
  return length + 1;
}

/**
 * The text between the tags on one line: a tag counts as white space, and each run of that becomes one space.
 * It is one pass that overwrites the code units it has read; a replacement for each step takes five times as long.
 */
export function flattenMarkup(html: string, { decode, drop = [], spaced = false }: Flattening): string {
  const bytes = Buffer.from(html, 'utf16le');
  const units = new Uint16Array(bytes.buffer, bytes.byteOffset, html.length);
  const kinds = drop.map((name) => UNSEEN[name]);
  const decoded = new Map<string, string>();
  let length = 0;
  let tagsRemain = true;

  for (let at = 0; at < units.length; at++) {
    const unit = units[at] ?? 0;
    if (unit > TAG_START && unit < 0xa0) {
      units[length++] = unit;
    } else if (unit === TAG_START) {
      const dropped = spanEnd(html, at, units[at + 1], kinds);
      const opensTag: boolean = dropped < 0 && tagsRemain && units[at + 1] !== TAG_END;
      const end: number = opensTag ? tagEnd(html, units, at, kinds) : dropped;
      if (opensTag) tagsRemain = end >= 0;
      if (end < 0) length = put(units, length, unit);
      else if (opensTag || spaced) length = put(units, length, SPACE);
      at = Math.max(at, end - 1);
    } else if (unit === AMPERSAND && matchesFrom(html, REFERENCE, at)) {
      const reference = html.slice(at, REFERENCE.lastIndex);
      let text = decoded.get(reference);
      if (text === undefined) decoded.set(reference, (text = decode(reference)));
      for (let index = 0; index < text.length; index++) length = put(units, length, text.charCodeAt(index));
      at += reference.length - 1;
    } else {
      length = put(units, length, unit);
    }
  }
  return bytes.toString('utf16le', 0, length * 2).trimEnd();
}

/** Just past the next ">" outside a dropped span, so that a stray "<" before a script does not lay it bare; or -1. */
function tagEnd(html: string, units: Uint16Array, start: number, kinds: Unseen[]): number {
  for (let at = start + 1; at < units.length; at++) {
    if (units[at] === TAG_END) return at + 1;
    if (units[at] === TAG_START) at = Math.max(at, spanEnd(html, at, units[at + 1], kinds) - 1);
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
