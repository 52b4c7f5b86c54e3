import { parseInput, type TypedInput } from '../../../../src/common/number-formats/typed-input.ts';
import { isDate, isPercent } from '../../../../src/common/number-formats/format-kind.ts';
import { general } from '../../../../src/common/number-formats/general.ts';
import { format } from '../../../../src/common/number-formats/format-value.ts';
import { Cell, type CellValue, type Formula } from '../model/cell.ts';
import { contains } from '../model/ranges.ts';
import type { CellPlace } from '../model/workbook.ts';
import { localFormat } from './local-formats.ts';
import { resultFormat } from './result-format.ts';

export type Entry = { cell: Cell } | { fault: string; at: number };

/** What begins a formula besides "=". A sign before an amount of money doesn't, but "-$A$1" does. */
const FORMULA = /^(?:=|[+-](?=[^\d.\s$€£¥￥]|\$[A-Za-z]))/;

/** Brackets and quotation marks that are still open at the end of a formula, closed. */
function withEndings(typed: string): string {
  let endings = '';
  for (const [part] of typed.matchAll(/"[^"]*"?|'[^']*'?|[(){}]/g)) {
    if (part === '(' || part === '{') endings = (part === '(' ? ')' : '}') + endings;
    else if (part === endings[0]) endings = endings.slice(1);
    else if (part.startsWith('"') && (part.length === 1 || !part.endsWith('"'))) endings = `"${endings}`;
  }
  return typed + endings;
}

function readFormula(typed: string, place: CellPlace): Formula | { fault: string; at: number } {
  const { calculator } = place.sheet.wb;
  if (!calculator) return { text: typed, r: place.r, c: place.c };
  const formula = calculator.read(typed, place);
  const whole = 'fault' in formula ? withEndings(typed) : typed;
  if (whole === typed) return formula;
  const completed = calculator.read(whole, place);
  return 'fault' in completed ? formula : completed;
}

/** The number of an identity card or an account: as a number, it would lose its last digits. */
const LONG_NUMBER = /^\s*\d{16,}\s*$/;

/** Money may be typed in other currencies than the dollar too. */
function parseTyped(text: string, date1904: boolean): TypedInput {
  if (LONG_NUMBER.test(text)) return { v: text.trim() };
  const sign = /^\s*[(+-]?\s*([€£¥￥])|([€£¥￥])\s*$/.exec(text);
  const currency = (sign?.[1] ?? sign?.[2])?.replace('￥', '¥');
  if (!sign || !currency) return parseInput(text, { date1904 });
  const typed = parseInput(text.replace(/[€£¥￥]/, '$'), { date1904 });
  return typeof typed.v === 'number' ? { v: typed.v, fmt: typed.fmt?.replaceAll('$', currency) } : { v: text };
}

/** What a cell becomes when somebody types a text into it. The cell keeps its format, but for one that says nothing. */
export function entryOf(text: string, place: CellPlace): Entry {
  const { sheet, r, c } = place;
  const { wb } = sheet;
  const number = sheet.styleNumber(r, c);
  const style = wb.styles.get(number);
  const plain = style.quoted ? wb.styles.changed(number, { quoted: false }) : number;
  if (text === '') return { cell: new Cell(null, plain) };
  if (style.code === '@') return { cell: new Cell(text, number) };
  if (text.startsWith("'")) return { cell: new Cell(text.slice(1), wb.styles.changed(number, { quoted: true })) };
  if (FORMULA.test(text) && text.length > 1) {
    const typed = text.startsWith('=') ? text.slice(1) : text;
    const formula = readFormula(typed, place);
    if ('fault' in formula) return formula;
    const code = style.code === 'General' ? resultFormat(formula, place) : undefined;
    return { cell: new Cell(null, code ? wb.styles.changed(plain, { code }) : plain, formula) };
  }
  const { v, fmt } = parseTyped(text, wb.date1904);
  // Into a cell that shows percents, one types percents.
  const value = typeof v === 'number' && isPercent(style.code) && !text.includes('%') ? v / 100 : v;
  // Dollars stay dollars, whatever money the language of the page belongs to.
  const code = fmt && (fmt.startsWith('"') ? fmt : localFormat(fmt));
  const changes = code && style.code === 'General' ? { code } : {};
  const wraps = typeof v === 'string' && v.includes('\n') ? { align: { wrap: true } } : {};
  return { cell: new Cell(value, wb.styles.changed(plain, { ...changes, ...wraps })) };
}

const DAY_TIME = 'm/d/yyyy h:mm:ss';
/** So many characters have room for all digits of any number. */
const WIDEST = 21;

function valueText(value: CellValue, code: string, date1904: boolean): string {
  if (value === null) return '';
  if (typeof value === 'object') return value.e;
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE';
  if (typeof value === 'string') return value;
  if (isDate(code) && value >= 0) {
    const shown = value < 1 ? 'h:mm:ss' : Number.isInteger(value) ? 'm/d/yyyy' : DAY_TIME;
    const { text, hashes } = format(localFormat(shown), value, { date1904 });
    // Not every number is a day.
    if (!hashes) return text;
  }
  if (isPercent(code)) return `${general(value * 100, WIDEST, true)}%`;
  return general(value, WIDEST, true);
}

/** The text by which a cell is edited, from which `entryOf` makes the same cell again. */
export function editText({ sheet, r, c }: CellPlace): string {
  const cell = sheet.get(r, c);
  if (!cell) return '';
  const style = sheet.styleOf(r, c, cell);
  if (cell.f) return `=${formulaText(cell.f, { sheet, r, c })}`;
  const text = valueText(cell.v, style.code, sheet.wb.date1904);
  if (typeof cell.v !== 'string' || style.code === '@') return text;
  return style.quoted || isMisread(text, sheet.wb.date1904) ? `'${text}` : text;
}

/** A text that would become something else when it is typed again. */
const isMisread = (text: string, date1904: boolean): boolean =>
  FORMULA.test(text) || text.startsWith("'") || typeof parseTyped(text, date1904).v !== 'string';

const formulaText = (formula: Formula, place: CellPlace): string =>
  place.sheet.wb.calculator?.shown(formula, place) ?? formula.text;

/** An array is only changed as a whole. */
export function isPartOfArray({ sheet, r, c }: CellPlace): boolean {
  const formula = sheet.get(r, c)?.f;
  if (!formula?.array || formula.spills) return false;
  const { r1, c1, r2, c2 } = formula.array;
  return (r1 !== r2 || c1 !== c2) && contains(formula.array, r, c);
}
