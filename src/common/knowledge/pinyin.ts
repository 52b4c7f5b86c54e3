import { PINYIN } from './pinyin-table.generated.ts';

interface ReadingIndex {
  readingsOf: Map<string, string[]>;
  charsOf: Map<string, string>;
  prefixes: Set<string>;
}

let index: ReadingIndex | undefined;

/** The reading table, indexed on first use. Readings are toneless, with ü spelled `v`. */
export function loadPinyin(): ReadingIndex {
  if (index) return index;
  index = { readingsOf: new Map(), charsOf: new Map(), prefixes: new Set() };
  for (const segment of PINYIN.split('|')) {
    const [reading = '', chars = ''] = segment.split(':');
    index.charsOf.set(reading, chars);
    for (let length = 1; length <= reading.length; length++) index.prefixes.add(reading.slice(0, length));
    for (const char of chars) index.readingsOf.set(char, [...(index.readingsOf.get(char) ?? []), reading]);
  }
  return index;
}

export const CJK_RE = /[\u4e00-\u9fff]/;

/** How well a character is named: as itself, by its syllable, by the start of that, or by its initial alone. */
export const UNIT_QUALITY = { lit: 1, full: 0.9, partial: 0.75, initial: 0.6 } as const;

export function initialOf(reading: string): string {
  return reading.slice(0, /^[zcs]h/.test(reading) ? 2 : 1);
}
