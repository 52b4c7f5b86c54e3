/*
 * Works out which number format suits a formula's result. The formula's text is parsed again and
 * its tree walked from the top, where a node answers with a format code or undefined and its
 * parent combines or drops what the operands gave. Codes come from a table of functions, from the
 * formats of the cells that are named, and from texts that read as typed dates and the like.
 * Nothing is written to the sheet, and undefined means that no format is suggested.
 */
import { category, isDate } from '../../../../src/common/number-formats/format-kind.ts';
import { parseInput } from '../../../../src/common/number-formats/typed-input.ts';
import { parseFormula } from '../formula/parser.ts';
import { columnOf, rowOf } from '../formula/print.ts';
import type { Node, Reference } from '../formula/syntax.ts';
import type { Formula } from '../model/cell.ts';
import type { CellPlace } from '../model/workbook.ts';
import { localFormat } from './local-formats.ts';

const DATE = 'm/d/yyyy';

/** What these functions give. */
const GIVEN: Readonly<Record<string, string>> = {
  TODAY: DATE,
  DATE,
  DATEVALUE: DATE,
  EDATE: DATE,
  EOMONTH: DATE,
  WORKDAY: DATE,
  'WORKDAY.INTL': DATE,
  NOW: 'm/d/yyyy h:mm',
  TIME: 'h:mm AM/PM',
  TIMEVALUE: 'h:mm AM/PM',
};

/** Which argument these functions give back, or something of its kind. */
const LIKE_ARGUMENT: Readonly<Record<string, number>> = Object.fromEntries([
  ...'SUM AVERAGE MIN MAX MEDIAN LARGE SMALL ABS ROUND ROUNDUP ROUNDDOWN IFERROR IFNA INDEX'
    .split(' ')
    .map((name) => [name, 0]),
  ...'IF SUBTOTAL'.split(' ').map((name) => [name, 1]),
  ...'SUMIF AVERAGEIF XLOOKUP'.split(' ').map((name) => [name, 2]),
]);

const isDay = (code: string | undefined) => code !== undefined && category(code) === 'Date';
const isMoney = (code: string | undefined) => code !== undefined && /^(?:Currency|Accounting)$/.test(category(code));
const isPercent = (code: string | undefined) => code !== undefined && category(code) === 'Percentage';

/** The format that suits the result of a formula: that of a date, money or percents, when it is made of such. */
export function resultFormat(formula: Formula, { sheet, r, c }: CellPlace): string | undefined {
  // A range is judged by its first corner: SUM(B2:B9) takes after B2, and gives nothing when B2 is
  // empty or holds a text. A reference without a row or column, or into another book, gives
  // nothing either.
  function ofCell({ sheets, from }: Reference): string | undefined {
    const owner = sheets ? sheet.wb.sheetByName(sheets.first) : sheet;
    if (!owner || sheets?.book || from.r === undefined || from.c === undefined) return undefined;
    const [row, column] = [rowOf(from, r), columnOf(from, c)];
    const cell = owner.get(row, column);
    if (typeof cell?.v !== 'number') return undefined;
    const { code } = owner.styleOf(row, column, cell);
    return isDate(code) || isMoney(code) || isPercent(code) ? code : undefined;
  }

  function ofSum(op: '+' | '-', a: string | undefined, b: string | undefined): string | undefined {
    // From one day to another, it is so many days.
    if (isDay(a) || isDay(b)) return isDay(a) && isDay(b) && op === '-' ? undefined : isDay(a) ? a : b;
    // Percents give way to what stands beside them: money plus 5% stays money, and 5% + 1, where
    // the 1 has no format, gets none.
    return isPercent(a) && isPercent(b) ? a : [a, b].find((code) => code !== undefined && !isPercent(code));
  }

  function of(node: Node | undefined): string | undefined {
    switch (node?.k) {
      case 'value':
        // A date may stand there as a text.
        return typeof node.v === 'string' ? (parseInput(node.v).fmt ?? undefined) : undefined;
      case 'ref':
        return ofCell(node);
      case 'group':
      case 'unary':
        return of(node.of);
      case 'call': {
        const name = node.name.toUpperCase();
        const [given, index] = [GIVEN[name], LIKE_ARGUMENT[name]];
        if (given !== undefined) return localFormat(given);
        // An argument that was left out arrives as undefined and ends in the default case.
        return index === undefined ? undefined : of(node.args[index]);
      }
      case 'binary': {
        const [a, b] = [of(node.a), of(node.b)];
        if (node.op === '+' || node.op === '-') return ofSum(node.op, a, b);
        if (node.op === '*') return [a, b].find(isMoney);
        // Money divided by money is a mere ratio without a format, while money divided by a count
        // stays money.
        return node.op === '/' && isMoney(a) && !isMoney(b) ? a : undefined;
      }
      default:
        return undefined;
    }
  }

  return of(parseFormula(formula.text, formula.r, formula.c));
}
