import { escapeHtml } from '../../../../src/common/escape-html.ts';

/** Text for HTML; null and undefined are empty. */
export function esc(value: unknown): string {
  return escapeHtml(textOf(value));
}

const NOT_IN_XML = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g;
const XML_ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** Text for XML, without the characters that no XML may hold. */
export function xesc(value: unknown): string {
  return textOf(value)
    .replace(NOT_IN_XML, '')
    .replace(/[&<>"]/g, (character) => XML_ENTITIES[character] ?? character);
}

function textOf(value: unknown): string {
  return value === null || value === undefined ? '' : String(value);
}

export function titleCase(text: string): string {
  return text.replace(/[\p{L}\p{N}_]\S*/gu, (word) => {
    const [first = ''] = word;
    return first.toUpperCase() + word.slice(first.length).toLowerCase();
  });
}

export function sentenceCase(text: string): string {
  return text
    .toLowerCase()
    .replace(/(^\s*|[.!?]\s+)([\p{L}\p{N}_])/gu, (_, before, first) => before + first.toUpperCase());
}

export function toggleCase(text: string): string {
  return Array.from(text, (character) =>
    character === character.toUpperCase() ? character.toLowerCase() : character.toUpperCase(),
  ).join('');
}

const ROMAN: [number, string][] = [
  ...([
    [1000, 'M'],
    [900, 'CM'],
    [500, 'D'],
    [400, 'CD'],
    [100, 'C'],
    [90, 'XC'],
  ] as [number, string][]),
  ...([
    [50, 'L'],
    [40, 'XL'],
    [10, 'X'],
    [9, 'IX'],
    [5, 'V'],
    [4, 'IV'],
    [1, 'I'],
  ] as [number, string][]),
];

/** Upper-case Roman; a number that Roman numerals can't write stays decimal. */
export function romanize(n: number): string {
  if (n < 1 || n > 3999) return String(n);
  let rest = n;
  let text = '';
  for (const [value, letters] of ROMAN) {
    while (rest >= value) {
      text += letters;
      rest -= value;
    }
  }
  return text;
}

/** 1 is A, 26 Z, 27 AA. */
export function alpha(n: number): string {
  let rest = Math.max(1, Math.floor(n));
  let text = '';
  while (rest > 0) {
    rest -= 1;
    text = String.fromCharCode(65 + (rest % 26)) + text;
    rest = Math.floor(rest / 26);
  }
  return text;
}
