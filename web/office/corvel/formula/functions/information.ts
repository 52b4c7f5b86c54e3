/*
 * Answers questions about values, references, sheets and the workbook, from ISBLANK to CELL and
 * INFO. The table INFORMATION pairs each name with a definition made by `fn` or `placed`;
 * functions under `placed` also receive the scope, which tells them the sheet, the cell and the
 * workbook of the formula. Wrong arguments end in `fail`, while a question that a page can't
 * answer throws UNKNOWN.
 */
import type { CellValue } from '../../model/cell.ts';
import { cellName } from '../../model/ranges.ts';
import { UNKNOWN } from '../compile.ts';
import type { Scope } from '../scope.ts';
import { fail, gridOf, isError, isGrid, NA, REF, Ref, toNumber, VALUE, type Value } from '../values.ts';
import { type Definition, fn, placed } from './definition.ts';

/**
 * The place in this list plus one is the number that ERROR.TYPE gives, so the order matters:
 * #DIV/0! gives 2 and #N/A gives 7. A name that isn't listed gives 0, which ERROR.TYPE turns into
 * #N/A.
 */
const ERRORS = ['#NULL!', '#DIV/0!', '#VALUE!', '#REF!', '#NAME?', '#NUM!', '#N/A', '#GETTING_DATA', '#SPILL!'];
/** #CALC! has a number far from the others. */
const errorNumber = (name: string) => (name === '#CALC!' ? 14 : ERRORS.indexOf(name) + 1);

/**
 * ISERROR and ISNA look at errors themselves, so these tests have to receive an error as a value.
 */
const is = (test: (value: CellValue) => boolean) => fn('e', test);
/**
 * The fraction is cut first, so -3.7 counts as 3 and is odd. Without the absolute value, -3 % 2
 * would be -1 and match neither parity.
 */
const parity = (wanted: number) =>
  fn('v', (value) => (typeof value === 'boolean' ? fail(VALUE) : Math.abs(Math.trunc(toNumber(value))) % 2 === wanted));

/** What CELL tells of a cell, by the name of it. */
function cellFact(scope: Scope, kind: string, value: Value = here(scope)): CellValue {
  // A missing reference has already become the formula's own cell through the default, so this
  // refuses only what was given and is no reference.
  if (!(value instanceof Ref)) return fail(VALUE);
  const { sheet, r1: r, c1: c } = value.area;
  const contents = value.get(0, 0);
  switch (kind.toLowerCase()) {
    case 'address':
      // B3 becomes $B$3.
      return cellName(r, c).replace(/^([A-Z]+)(\d+)$/, (_, column: string, row: string) => `$${column}$${row}`);
    case 'col':
      return c + 1;
    case 'row':
      return r + 1;
    case 'contents':
      return contents ?? 0;
    case 'type':
      // Numbers, truth values and errors all count as 'v'.
      return contents === null ? 'b' : typeof contents === 'string' ? 'l' : 'v';
    case 'filename':
      return `[${scope.wb.name}]${sheet.name}`;
    case 'width':
      return Math.round(sheet.column(c)?.width ?? sheet.columnWidth);
    case 'protect':
      // Only an explicit false unlocks a cell; a style that says nothing of it leaves the cell
      // locked.
      return sheet.styleOf(r, c).locked === false ? 0 : 1;
    default:
      return fail(VALUE);
  }
}

const here = ({ sheet, r, c, reader }: Scope) => new Ref([{ sheet, r1: r, c1: c, r2: r, c2: c }], reader);

function environment({ wb }: Scope, kind: string): CellValue {
  switch (kind.toLowerCase()) {
    case 'numfile':
      return wb.sheets.length;
    case 'recalc':
      return 'Automatic';
    case 'origin':
      return '$A:$A$1';
    // A page knows nothing of the computer, so that what the file says of it stays.
    case 'directory':
    case 'memavail':
    case 'memused':
    case 'osversion':
    case 'release':
    case 'system':
    case 'totmem':
      throw UNKNOWN;
    default:
      return fail(NA);
  }
}

function sheetNumber({ wb, sheet }: Scope, value?: Value): number {
  if (value === undefined) return wb.sheets.indexOf(sheet) + 1;
  // A reference leads to the sheet of its first area, a text to the sheet of that name. Without a
  // sheet, a reference gives #REF! and everything else #N/A.
  const named = value instanceof Ref ? value.areas[0]?.sheet : typeof value === 'string' ? wb.sheetByName(value) : null;
  return named ? wb.sheets.indexOf(named) + 1 : fail(value instanceof Ref ? REF : NA);
}

/** What a value is, and where it stands. */
export const INFORMATION: Record<string, Definition> = {
  ISBLANK: is((value) => value === null),
  ISERR: is((value) => isError(value) && value.e !== '#N/A'),
  ISERROR: is(isError),
  ISNA: is((value) => isError(value) && value.e === '#N/A'),
  ISLOGICAL: is((value) => typeof value === 'boolean'),
  ISNUMBER: is((value) => typeof value === 'number'),
  ISTEXT: is((value) => typeof value === 'string'),
  ISNONTEXT: is((value) => typeof value !== 'string'),
  ISEVEN: parity(0),
  ISODD: parity(1),
  ISREF: fn('r', (value) => value instanceof Ref),
  ISFORMULA: fn('r', (value) => {
    if (!(value instanceof Ref)) return fail(VALUE);
    const { sheet, r1, c1 } = value.area;
    return Boolean(sheet.get(r1, c1)?.f);
  }),
  N: fn('v', (value) => (isError(value) ? fail(value) : typeof value === 'string' ? 0 : Number(value))),
  TYPE: fn('r', (value) => {
    // A grid of one cell is judged by its content. An empty cell falls through to 1, like a
    // number.
    if (isGrid(value) && gridOf(value).height * gridOf(value).width > 1) return 64;
    const one = gridOf(value).get(0, 0);
    return isError(one) ? 16 : typeof one === 'string' ? 2 : typeof one === 'boolean' ? 4 : 1;
  }),
  'ERROR.TYPE': fn('e', (value) => (isError(value) && errorNumber(value.e)) || fail(NA)),
  SHEET: placed('r?', sheetNumber),
  SHEETS: placed('r?', ({ wb }, value) =>
    value === undefined
      ? wb.sheets.length
      : value instanceof Ref
        ? new Set(value.areas.map(({ sheet }) => sheet)).size
        : fail(REF),
  ),
  CELL: placed('tr?', cellFact, { volatile: true }),
  INFO: placed('t', environment, { volatile: true }),
};
