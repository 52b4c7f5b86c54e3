import { parseInput } from '../../../../src/common/number-formats/typed-input.ts';
import { Cell } from '../model/cell.ts';
import { type Delimited, keepText } from '../model/delimited.ts';
import type { Workbook } from '../model/workbook.ts';
import { newPackage } from '../write/new-workbook.ts';
import { fieldText, plainNumber } from '../write/delimited.ts';
import { forgetRead } from './as-read.ts';
import { readWorkbook } from './workbook.ts';

const MARKS: readonly (readonly [encoding: string, ...bytes: number[]])[] = [
  ['utf-8', 0xef, 0xbb, 0xbf],
  ['utf-16le', 0xff, 0xfe],
  ['utf-16be', 0xfe, 0xff],
];

function encodingOf(bytes: Uint8Array): { encoding: string; marked: boolean } {
  const mark = MARKS.find(([, ...expected]) => expected.every((byte, i) => bytes[i] === byte));
  if (mark) return { encoding: mark[0], marked: true };
  for (const encoding of ['utf-8', 'gb18030']) {
    try {
      const text = new TextDecoder(encoding, { fatal: true }).decode(bytes);
      // What is no Chinese at all is a Western file with some accents.
      if (encoding === 'utf-8' || /[\u4e00-\u9fff]{2}/.test(text)) return { encoding, marked: false };
    } catch {
      // Not written in this one.
    }
  }
  return { encoding: 'windows-1252', marked: false };
}

/** The sign that parts the first lines into the most columns, each into as many as the others. */
function separatorOf(text: string): string {
  const lines = text
    .slice(0, 20_000)
    .replace(/"(?:[^"]|"")*"/g, '')
    .split(/\r\n|\r|\n/)
    .filter(Boolean)
    .slice(0, 20);
  const scores = [',', ';', '\t', '|'].map((separator) => {
    const counts = lines.map((line) => line.split(separator).length - 1);
    const [first = 0] = counts;
    const alike = counts.filter((count) => count === first).length;
    return { separator, score: first === 0 ? 0 : alike * 100 + first };
  });
  return scores.reduce((best, next) => (next.score > best.score ? next : best)).separator;
}

/** Fields as they stand in the text, with their quotes. */
function* fieldsOf(text: string, separator: string): Generator<{ field: string; ends: boolean }> {
  let at = 0;
  while (at < text.length) {
    const start = at;
    if (text[at] === '"') {
      at++;
      while (at < text.length && (text[at] !== '"' || text[at + 1] === '"')) at += text[at] === '"' ? 2 : 1;
      at++;
    }
    while (at < text.length && text[at] !== separator && text[at] !== '\n' && text[at] !== '\r') at++;
    const field = text.slice(start, at);
    const isSeparator = text[at] === separator;
    if (text[at] === '\r' && text[at + 1] === '\n') at++;
    at++;
    yield { field, ends: !isSeparator };
    if (isSeparator && at === text.length) yield { field: '', ends: true };
  }
}

/** Amounts with thousands set apart, and days, are clear enough to count with. Undefined for anything else. */
function clearNumber(text: string, separator: string): { v: number; code: string } | undefined {
  const amount = /^-?\d{1,3}(?:,\d{3})+(\.\d+)?$/.exec(text);
  const isDay = /^\d{4}-\d\d-\d\d$/.test(text);
  // In a file with other separators, a comma may begin the decimals.
  if (!isDay && !(amount && (separator === ',' || amount[1]))) return undefined;
  if (text.replaceAll(/\D/g, '').length > 15) return undefined;
  const { v, fmt } = parseInput(text, { date1904: false });
  if (typeof v !== 'number' || !fmt) return undefined;
  return { v, code: isDay ? 'yyyy-mm-dd' : `#,##0${amount?.[1]?.replace(/\d/g, '0') ?? ''}` };
}

const valueOf = (field: string): string =>
  field.startsWith('"')
    ? field.replace(/^"((?:[^"]|"")*)"?/, (_, inner: string) => inner.replaceAll('""', '"'))
    : field;

/** A text file with values as a workbook of one sheet. Every cell knows its own text, and keeps it until it is edited. */
export function readDelimited(
  bytes: Uint8Array,
  { name, type, language }: { name: string; type: string; language?: string },
): Workbook {
  const { encoding, marked } = encodingOf(bytes);
  const text = new TextDecoder(encoding).decode(bytes);
  const separator = type === 'csv' ? separatorOf(text) : '\t';
  const lineEnd = (/\r\n|\r|\n/.exec(text)?.[0] ?? '\r\n') as Delimited['lineEnd'];
  const title =
    name
      .replace(/\.[^.]*$/, '')
      .replaceAll(/[[\]:*?/\\]/g, ' ')
      .slice(0, 31)
      .trim() || 'Sheet1';
  const wb = readWorkbook(newPackage([title]), { name, type, ...(language && { language }) });
  wb.delimited = { encoding, marked, separator, lineEnd, closed: text === '' || /[\r\n]$/.test(text) };
  const [sheet] = wb.sheets;
  if (!sheet) return wb;
  let [r, c] = [0, 0];
  const lengths = new Set<number>();
  const widths: number[] = [];
  const styles = new Map<string, number>();
  const styleOf = (code: string): number => {
    const number = styles.get(code) ?? wb.styles.changed(0, { code });
    styles.set(code, number);
    return number;
  };
  for (const { field, ends } of fieldsOf(text, separator)) {
    if (field !== '') {
      const value = valueOf(field);
      const clear = clearNumber(value, separator);
      // A number that has no room can't be read, while a text is only cut off.
      if (clear) widths[c] = Math.max(widths[c] ?? 0, value.length + 1);
      const cell = clear
        ? new Cell(clear.v, styleOf(clear.code))
        : new Cell(field.startsWith('"') ? value : (plainNumber(value) ?? value));
      sheet.row(r).cells[c] = fieldText(cell, separator) === field ? cell : keepText(cell, field);
    }
    if (ends) lengths.add(c + 1);
    c = ends ? 0 : c + 1;
    if (ends) r++;
  }
  const wide = widths.flatMap((width, at) => (width > sheet.columnWidth ? { c1: at, c2: at, width } : []));
  Object.assign(sheet, { columns: wide });
  const [columns] = lengths;
  if (lengths.size === 1 && columns) wb.delimited = { ...wb.delimited, columns };
  forgetRead(wb);
  return wb;
}
