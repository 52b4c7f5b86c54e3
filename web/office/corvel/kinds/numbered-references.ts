import { parseFormula } from '../formula/parser.ts';
import { printFormula, wrap } from '../formula/print.ts';
import { storedText } from '../formula/stored-text.ts';
import type { Formula } from '../model/cell.ts';
import { columnName, LAST_COLUMN, LAST_ROW } from '../model/ranges.ts';

/** Formulas whose cells are named by numbers, as "R1C[-2]". The 2003 kind of XML has them so. */

const PART = String.raw`(?:\[(-?\d+)\]|(\d+))?`;
/** Texts and quoted names are passed over. */
const REFERENCE = new RegExp(
  String.raw`("(?:[^"]|"")*"|'(?:[^']|'')*')|(?<![\w.$])(?:R${PART}C${PART}|R${PART}(?::R${PART})?|C${PART}(?::C${PART})?)(?![\w.(])`,
  'g',
);

export function toNumbered(formula: Formula, r: number, c: number): string {
  const text = storedText(formula, r, c);
  try {
    return printFormula(parseFormula(text, r, c), r, c, { stored: true, numbered: true });
  } catch {
    return text;
  }
}

/** The formula in the usual spelling, as the cell in that row and column has it. */
export function fromNumbered(text: string, r: number, c: number): string {
  const row = (by: string | undefined, at: string | undefined) =>
    at === undefined ? String(wrap(r + Number(by ?? 0), LAST_ROW) + 1) : `$${at}`;
  const column = (by: string | undefined, at: string | undefined) =>
    at === undefined ? columnName(wrap(c + Number(by ?? 0), LAST_COLUMN)) : `$${columnName(Number(at) - 1)}`;
  return text.replace(REFERENCE, (whole: string, ...groups: (string | undefined)[]) => {
    const [quoted, rowBy, rowAt, columnBy, columnAt, ...lines] = groups;
    if (quoted !== undefined) return whole;
    if (/^R[^C:]*C/.test(whole)) return column(columnBy, columnAt) + row(rowBy, rowAt);
    // Whole rows and columns; a single one is a range of its own.
    const isRow = whole.startsWith('R');
    const [fromBy, fromAt, toBy, toAt] = isRow ? lines.slice(0, 4) : lines.slice(4, 8);
    const name = isRow ? row : column;
    return `${name(fromBy, fromAt)}:${whole.includes(':') ? name(toBy, toAt) : name(fromBy, fromAt)}`;
  });
}
