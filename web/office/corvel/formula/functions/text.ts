/*
 * Computes spreadsheet text functions and gathers them in one table by name, each tied to a string
 * that declares its arguments. Formulas count characters from 1, so positions and lengths pass
 * through `position` and `size`, which turn them into offsets and refuse values below the range.
 * The variants ending in B measure a text in bytes, one or two to a character, by way of
 * `byteSlice` and `bytesOf`. FIXED and the currency functions round a number first and then leave
 * its look to the shared number formats. Refusals go through `fail` with an error value.
 */
import { parse } from '../../../../../src/common/number-formats/format-code.ts';
import { text as formatted } from '../../../../../src/common/number-formats/format-value.ts';
import { parseInput, parseNumber } from '../../../../../src/common/number-formats/typed-input.ts';
import type { CellValue } from '../../model/cell.ts';
import { eachValue, fail, gridOf, isGrid, Matrix, NA, toNumber, toText, VALUE, type Value } from '../values.ts';
import { wildcards } from './criteria.ts';
import { type Definition, fn, placed } from './definition.ts';
import { roundTo } from './math.ts';

/** Characters of two bytes in the East Asian code pages, which some functions count twice. */
const isWide = (character: string) =>
  /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe6f\uff00-\uff60\uffe0-\uffe6]/.test(character);
const bytesOf = (text: string) => Array.from(text).reduce((sum, character) => sum + (isWide(character) ? 2 : 1), 0);

/** So many bytes of a text; a character that is cut in half becomes a space. */
function byteSlice(text: string, from: number, count: number): string {
  // `at` counts the bytes before the current character. With one wide character and a count of 1,
  // the character covers bytes 0 to 2, doesn't fit into 0 to 1, but overlaps it, so the result is
  // one space.
  let [at, result] = [0, ''];
  for (const character of text) {
    const size = isWide(character) ? 2 : 1;
    const end = at + size;
    if (at >= from && end <= from + count) result += character;
    else if (end > from && at < from + count) result += ' ';
    at = end;
  }
  return result;
}

/**
 * The range is tested before the fraction is cut off, so 0.9 fails while 2.9 becomes offset 1.
 */
const position = (at: number) => (at < 1 ? fail(VALUE) : Math.trunc(at) - 1);
const size = (count: number) => (count < 0 ? fail(VALUE) : Math.trunc(count));

function find(wanted: string, text: string, from = 1): number {
  // An empty wanted text is found wherever the search starts, and `indexOf` pulls a start beyond
  // the end back to the end. The test of `from` below is what refuses that: in "abc" a start of 4
  // gives 4, but 5 fails.
  const at = text.indexOf(wanted, position(from));
  return at < 0 || from > text.length + 1 ? fail(VALUE) : at + 1;
}

/** Without regard to letter case, and with wildcards. */
function search(wanted: string, text: string, from = 1): number {
  const start = position(from);
  const pattern = wildcards(wanted);
  if (!pattern) {
    const at = text.toLowerCase().indexOf(wanted.toLowerCase(), start);
    return at < 0 ? fail(VALUE) : at + 1;
  }
  // The pattern's source loses its first and last character so that a match may lie anywhere in
  // the rest of the text. The index found counts from `start`, which therefore has to be added
  // again: a start of 2 and an index of 1 give position 4.
  const found = new RegExp(pattern.source.slice(1, -1), 'iu').exec(text.slice(start));
  return found ? start + found.index + 1 : fail(VALUE);
}

function substitute(text: string, old: string, now: string, which?: number): string {
  // `replaceAll` would otherwise put the new text between all the characters.
  if (old === '') return text;
  // The replacement is given as a function because "$&" and the like in a plain string would be
  // read as patterns.
  if (which === undefined) return text.replaceAll(old, () => now);
  if (which < 1) return fail(VALUE);
  let at = -1;
  // Each round goes on behind the last find, so finds don't overlap: the second "aa" in "aaaa" is
  // at offset 2. With fewer finds than asked for, the text comes back unchanged.
  for (let i = 0; i < Math.trunc(which); i++) {
    at = text.indexOf(old, at < 0 ? 0 : at + old.length);
    if (at < 0) return text;
  }
  return text.slice(0, at) + now + text.slice(at + old.length);
}

/**
 * Anything but a letter ends a word here, so "it's 2nd" becomes "It'S 2Nd".
 */
const proper = (text: string) =>
  text.toLowerCase().replace(/\p{L}+/gu, (word) => word.replace(/^./u, (first) => first.toUpperCase()));

function joined(separator: string, skipEmpty: boolean, values: readonly Value[]): string {
  const parts: string[] = [];
  for (const value of values) {
    if (!isGrid(value)) parts.push(toText(value));
    else {
      const { height, width } = value;
      // An empty cell matters only where it adds a separator: "a", nothing, "b" joined by "," have
      // to give "a,,b". That case walks the grid by position; otherwise `eachValue` will do.
      if (skipEmpty || separator === '') eachValue(value, (cell) => parts.push(toText(cell)));
      else for (let r = 0; r < height; r++) for (let c = 0; c < width; c++) parts.push(toText(value.get(r, c)));
    }
  }
  // Empty texts given directly, not in a grid, are dropped here too. A result of more than 32,767
  // characters is refused, not cut.
  const text = (skipEmpty ? parts.filter((part) => part !== '') : parts).join(separator);
  return text.length > 32_767 ? fail(VALUE) : text;
}

/** Full-width characters and their half-width forms lie this far apart. */
const WIDTH_SHIFT = 0xfee0;
/**
 * The wide space isn't at the common distance from its narrow form, so it is replaced on its own.
 * U+FF21 less the shift is U+0041, the letter A.
 */
const narrow = (text: string) =>
  text.replace(/[\uff01-\uff5e]/g, (c) => String.fromCharCode(c.charCodeAt(0) - WIDTH_SHIFT)).replaceAll('\u3000', ' ');
const wide = (text: string) =>
  text.replace(/[!-~]/g, (c) => String.fromCharCode(c.charCodeAt(0) + WIDTH_SHIFT)).replaceAll(' ', '\u3000');

/** The pattern of so many decimals. No format has more than 127. */
function decimals(places: number): string {
  if (places > 127) return fail(VALUE);
  // Zero or negative places give no decimal point at all.
  return places > 0 ? `.${'0'.repeat(places)}` : '';
}

/**
 * The "@" in `code` marks where the number's pattern goes: with two digits, "$@;($@)" becomes
 * "$#,##0.00;($#,##0.00)".
 */
function money(value: number, digits: number, code: string): string {
  const places = Math.trunc(digits);
  // `Math.round` takes -2.5 to -2. Rounding the absolute value and restoring the sign sends halves
  // away from zero, to -3.
  const rounded = roundTo(value, places, (x) => Math.sign(x) * Math.round(Math.abs(x)));
  const number = `#,##0${decimals(places)}`;
  return formatted(code.replaceAll('@', number), rounded);
}

/** Cuts a text at one of several separators; gives the pieces before and after the n-th, counted from the end if negative. */
function around(
  text: string,
  separators: Value,
  which: number,
  anyCase: boolean,
): [before: string, after: string] | null {
  const marks: string[] = [];
  eachValue(separators, (mark) => marks.push(toText(mark)));
  const [where, wanted] = anyCase ? [text.toLowerCase(), marks.map((mark) => mark.toLowerCase())] : [text, marks];
  const places: [from: number, to: number][] = [];
  for (let at = 0; at <= text.length;) {
    // Where several separators begin at the same place, the longest wins, and the scan goes on
    // behind it. With "-" and "--", the text "a--b" has one place, from 1 to 3.
    const found = wanted
      .filter((mark) => mark !== '' && where.startsWith(mark, at))
      .sort((a, b) => b.length - a.length)[0];
    if (found) places.push([at, at + found.length]);
    at += found ? found.length : 1;
  }
  // Positive numbers count from 1, while `at` takes negative ones from the end. If there are too
  // few places the result is null, and the caller decides what stands in for it.
  const place = which > 0 ? places[which - 1] : places.at(which);
  return place ? [text.slice(0, place[0]), text.slice(place[1])] : null;
}

function split(text: string, columns: Value, rows: Value | undefined, skipEmpty: boolean, pad: CellValue): Matrix {
  const cut = (piece: string, separators: Value | undefined): string[] => {
    const marks: string[] = [];
    if (separators !== undefined) eachValue(separators, (mark) => marks.push(toText(mark)));
    // The separators become one regular expression, so their special characters are escaped. Empty
    // ones have to go, as they would split between all characters.
    const pattern = marks.filter(Boolean).map((mark) => mark.replace(/[$()*+.?[\\\]^{|}]/g, '\\$&'));
    const parts = pattern.length > 0 ? piece.split(new RegExp(pattern.join('|'), 'u')) : [piece];
    return skipEmpty ? parts.filter((part) => part !== '') : parts;
  };
  // Rows are cut first, then each row into columns. Rows may differ in length, so the widest sets
  // the width and `pad` fills the others: "a,b;c" gives two by two with one padded cell.
  const table = cut(text, rows).map((line) => cut(line, columns));
  const width = Math.max(...table.map((line) => line.length));
  return Matrix.build(table.length, width, (r, c) => table[r]?.[c] ?? pad);
}

/**
 * In the strings, "?" follows an argument that may be left out, for which the callback's default
 * then stands in, and "*" one that takes all that remain.
 */
export const TEXT: Record<string, Definition> = {
  LEFT: fn('tn?', (text, count = 1) => text.slice(0, size(count))),
  RIGHT: fn('tn?', (text, count = 1) => (count === 0 ? '' : text.slice(-size(count)))),
  MID: fn('tnn', (text, from, count) => text.slice(position(from), position(from) + size(count))),
  LEN: fn('t', (text) => text.length),
  LEFTB: fn('tn?', (text, count = 1) => byteSlice(text, 0, size(count))),
  RIGHTB: fn('tn?', (text, count = 1) => byteSlice(text, Math.max(0, bytesOf(text) - size(count)), count)),
  MIDB: fn('tnn', (text, from, count) => byteSlice(text, position(from), size(count))),
  LENB: fn('t', bytesOf),
  FIND: fn('ttn?', find),
  FINDB: fn('ttn?', (wanted, text, from = 1) => {
    // The start in bytes becomes one in characters for `find`, and the place found is turned back
    // into bytes. A "b" behind one wide character is character 2 but byte 3.
    const start = byteSlice(text, 0, position(from)).length + 1;
    return bytesOf(text.slice(0, find(wanted, text, start) - 1)) + 1;
  }),
  SEARCH: fn('ttn?', search),
  SEARCHB: fn('ttn?', (wanted, text, from = 1) => {
    const start = byteSlice(text, 0, position(from)).length + 1;
    return bytesOf(text.slice(0, search(wanted, text, start) - 1)) + 1;
  }),
  REPLACE: fn(
    'tnnt',
    (text, from, count, now) => text.slice(0, position(from)) + now + text.slice(position(from) + size(count)),
  ),
  REPLACEB: fn(
    'tnnt',
    (text, from, count, now) =>
      byteSlice(text, 0, position(from)) + now + byteSlice(text, position(from) + size(count), bytesOf(text)),
  ),
  SUBSTITUTE: fn('tttn?', substitute),
  TRIM: fn('t', (text) => text.replace(/ +/g, ' ').replace(/^ | $/g, '')),
  CLEAN: fn('t', (text) => text.replace(/[\u0000-\u001f]/g, '')),
  UPPER: fn('t', (text) => text.toUpperCase()),
  LOWER: fn('t', (text) => text.toLowerCase()),
  PROPER: fn('t', proper),
  EXACT: fn('tt', (a, b) => a === b),
  REPT: fn('tn', (text, count) => (text.length * size(count) > 32_767 ? fail(VALUE) : text.repeat(size(count)))),
  CONCATENATE: fn('t*', (...texts) => texts.join('')),
  CONCAT: fn('a*', (...values) => joined('', false, values)),
  TEXTJOIN: fn('tba*', (separator, skipEmpty, ...values) => joined(separator, skipEmpty, values)),
  TEXTBEFORE: fn(
    'tan?n?n?v?',
    (text, marks, which = 1, anyCase = 0, toEnd = 0, instead = NA) =>
      around(text, marks, which, anyCase !== 0)?.[0] ?? (toEnd !== 0 ? text : instead),
  ),
  TEXTAFTER: fn(
    'tan?n?n?v?',
    (text, marks, which = 1, anyCase = 0, toEnd = 0, instead = NA) =>
      around(text, marks, which, anyCase !== 0)?.[1] ?? (toEnd !== 0 ? '' : instead),
  ),
  TEXTSPLIT: fn('taa?b?n?v?', (text, columns, rows, skipEmpty = false, _case = 0, pad = NA) =>
    split(text, columns, rows, skipEmpty, pad),
  ),

  CHAR: fn('n', (code) => {
    if (code < 1 || code >= 256) return fail(VALUE);
    // `Uint8Array.of` drops the fraction, so 65.9 gives "A" as 65 does.
    return new TextDecoder('windows-1252').decode(Uint8Array.of(code));
  }),
  CODE: fn('t', (text) => {
    if (text === '') return fail(VALUE);
    const code = text.charCodeAt(0);
    if (code < 128) return code;
    // This reverses CHAR by trying the upper half of the code page; the lower half equals ASCII
    // and was answered above.
    for (let byte = 128; byte < 256; byte++) {
      if (new TextDecoder('windows-1252').decode(Uint8Array.of(byte)) === text[0]) return byte;
    }
    // A character that the code page lacks counts as "?".
    return 63;
  }),
  UNICHAR: fn('n', (code) => (code < 1 || code > 0x10ffff ? fail(VALUE) : String.fromCodePoint(Math.trunc(code)))),
  UNICODE: fn('t', (text) => text.codePointAt(0) ?? fail(VALUE)),
  ASC: fn('t', narrow),
  JIS: fn('t', wide),
  DBCS: fn('t', wide),
  PHONETIC: fn('r', (value) => toText(gridOf(value).get(0, 0))),

  TEXT: placed('vt', ({ wb: { date1904 } }, value, code) => {
    // A text that reads as a number or a day is shown as that.
    const typed = typeof value === 'string' && !parse(code).isText ? parseInput(value.trim(), { date1904 }).v : null;
    // Only a number replaces the value; whatever else was read from a text, the text itself is
    // formatted.
    return formatted(code, typeof typed === 'number' ? typed : value, { date1904 });
  }),
  VALUE: fn('v', (value) => {
    if (typeof value !== 'string') return toNumber(value);
    const parsed = parseInput(value.trim()).v;
    return typeof parsed === 'number' ? parsed : fail(VALUE);
  }),
  NUMBERVALUE: fn('tt?t?', (text, point = '.', separator = ',') => {
    // Group separators have to go before the decimal sign becomes ".": with "," as point and "."
    // as separator, "1.234,5" turns into "1234,5" and then "1234.5". The other order would remove
    // the new point.
    const plain = text
      .replace(/\s/g, '')
      .replaceAll(separator[0] ?? ',', '')
      .replace(point[0] ?? '.', '.');
    // Percent signs may stand only at the end, and each divides by 100: "50%%" is 0.005. Nothing
    // before them counts as 0.
    const [, number = '', percents = ''] = /^([^%]*)(%*)$/.exec(plain) ?? fail(VALUE);
    const value = number === '' ? 0 : parseNumber(number)?.v;
    return typeof value === 'number' ? value / 100 ** percents.length : fail(VALUE);
  }),
  FIXED: fn('nn?b?', (value, digits = 2, plain = false) => {
    const rounded = roundTo(value, digits, (x) => Math.sign(x) * Math.round(Math.abs(x)));
    return formatted(`${plain ? '0' : '#,##0'}${decimals(Math.trunc(digits))}`, rounded);
  }),
  DOLLAR: fn('nn?', (value, digits = 2) => money(value, digits, '$@;($@)')),
  USDOLLAR: fn('nn?', (value, digits = 2) => money(value, digits, '$@;($@)')),
  RMB: fn('nn?', (value, digits = 2) => money(value, digits, '¥@;¥-@')),
  YEN: fn('nn?', (value, digits = 0) => money(value, digits, '¥@;-¥@')),
  BAHTTEXT: fn('n', bahtText),
  T: fn('r', (value) => {
    const cell = gridOf(value).get(0, 0);
    // `typeof` calls null an object too, hence the fallback to an empty text. Error values are
    // objects and pass through.
    return typeof cell === 'string' || typeof cell === 'object' ? (cell ?? '') : '';
  }),
};

const THAI = ['ศูนย์', 'หนึ่ง', 'สอง', 'สาม', 'สี่', 'ห้า', 'หก', 'เจ็ด', 'แปด', 'เก้า'];
/**
 * Indexed by the power of ten. Six entries are enough because `thaiNumber` takes millions off
 * first.
 */
const THAI_PLACES = ['', 'สิบ', 'ร้อย', 'พัน', 'หมื่น', 'แสน'];

/** A whole number in Thai words, a million at a time. */
function thaiNumber(value: number): string {
  if (value >= 1e6) {
    // Both halves go through the same function, so 2,500,000 is read as 2, the word for million,
    // then 500,000, and larger numbers repeat that word.
    const rest = value % 1e6;
    return `${thaiNumber(Math.floor(value / 1e6))}ล้าน${rest > 0 ? thaiNumber(rest) : ''}`;
  }
  const digits = Array.from(String(value), Number);
  return digits
    .map((digit, i) => {
      const place = digits.length - 1 - i;
      if (digit === 0) return '';
      // Tens and a final one have forms of their own: 11 and 21 use the special ending for 1, 10
      // leaves out its "one", and 20 has its own word for two.
      if (place === 1 && digit === 1) return 'สิบ';
      if (place === 1 && digit === 2) return 'ยี่สิบ';
      if (place === 0 && digit === 1 && digits.length > 1) return 'เอ็ด';
      return (THAI[digit] ?? '') + (THAI_PLACES[place] ?? '');
    })
    .join('');
}

function bahtText(value: number): string {
  // Rounding to whole satang before splitting carries over correctly: 1.999 gives 200 satang, so 2
  // baht and no rest.
  const satang = Math.round(Math.abs(value) * 100);
  const [baht, rest] = [Math.floor(satang / 100), satang % 100];
  // The baht part is left out only if there are satang alone, as for 0.5; zero itself is still
  // read as zero baht.
  const whole = baht > 0 || rest === 0 ? `${baht === 0 ? THAI[0] : thaiNumber(baht)}บาท` : '';
  return `${value < 0 ? 'ลบ' : ''}${whole}${rest === 0 ? 'ถ้วน' : `${thaiNumber(rest)}สตางค์`}`;
}
