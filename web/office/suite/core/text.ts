import { escapeHtml } from '../../../../src/common/escape-html.ts';
import { escapeXml } from '../../../../src/common/xml.ts';
import { ROMAN_NUMERALS } from './roman-numerals.ts';

/** Text for HTML; null and undefined are empty. */
export function esc(value: unknown): string {
  return escapeHtml(textOf(value));
}

/** Text for XML, without the characters that no XML may hold. */
export function xesc(value: unknown): string {
  return escapeXml(textOf(value));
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

/** Upper-case Roman; a number that Roman numerals can't write stays decimal. */
export function romanize(n: number): string {
  if (n < 1 || n > 3999) return String(n);
  let rest = n;
  let text = '';
  for (const [value, letters] of ROMAN_NUMERALS) {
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
