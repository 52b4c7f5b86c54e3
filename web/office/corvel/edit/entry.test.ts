/*
 * Runs cell entry, filling, editing and find and replace against real workbooks built in memory.
 * Typed texts become cells through `entryOf`, are put into the sheet inside `wb.tx`, and are read
 * back as formatted text, as stored formulas or as plain values. Each test makes a workbook of its
 * own, so none depends on the cells or styles of another. Row and column indexes count from 0, so
 * `r: 2, c: 2` is C3.
 */
import { expect, test } from 'vitest';
import { format } from '../../../../src/common/number-formats/format-value.ts';
import { storedText } from '../formula/stored-text.ts';
import { Cell, type CellValue } from '../model/cell.ts';
import { CSV } from '../model/delimited.ts';
import { newWorkbook } from '../read/open-workbook.ts';
import { delimitedText } from '../write/delimited.ts';
import { editText, entryOf } from './entry.ts';
import { fillRange } from './fill.ts';
import { findAll, replaceIn } from './find.ts';

/** Types texts into a row, one cell after the other, and gives what each of them shows. */
async function typed(...texts: string[]): Promise<(string | undefined)[]> {
  // Later texts refer to earlier cells, so the calculator settles after every entry before the
  // next one is made. A fault is put into the cell as its text, which lets a refused formula be
  // compared like any other result.
  const wb = newWorkbook({});
  const sheet = wb.activeSheet;
  const shown = (v: CellValue, s: number) => format(wb.styles.get(s).code, v, {}).text.trim();
  for (const [c, text] of texts.entries()) {
    const entry = entryOf(text, { sheet, r: 0, c });
    wb.tx('Typing', () => sheet.put(0, c, 'fault' in entry ? new Cell(entry.fault) : entry.cell));
    await wb.calculator?.settled();
  }
  return texts.map((_, c) => shown(sheet.get(0, c)?.v ?? null, sheet.styleNumber(0, c)));
}

// An unfinished `=SUM(A1,(2+A1` gets its two brackets and gives 3+(2+3)=8, but a bracket too many
// can't be completed, so the fault shows. `-$A$1` is a formula because a letter follows the dollar
// sign, while `-$20` is an amount. Eighteen digits stay a text, whereas fifteen become a number
// that General shortens.
test.each([
  [
    ['3', '=SUM(A1,(2+A1', '=A1&"x', '=SUM(A1))'],
    ['3', '8', '3x', 'Nothing more is expected here'],
  ],
  [
    ['€1,300.50', '=A1*2', '=SUM(A1:B1)', '=A1/B1'],
    ['€1,300.50', '€2,601.00', '€3,901.50', '0.5'],
  ],
  [
    ['-$20', '-€1.50', '-$A$1', '+(A1)'],
    ['($20)', '(€1.50)', '$20', '($20)'],
  ],
  [
    ['1/31/2026', '=A1+7', '=B1-A1', '=EDATE(A1,1)', '=A1-"1/1/2026"'],
    ['1/31/2026', '2/7/2026', '7', '2/28/2026', '30'],
  ],
  [
    ['15%', '=A1*2', '=A1+A1', '="10:30"+"1:00"'],
    ['15%', '0.3', '30%', '11:30'],
  ],
  [
    ['110101199003070011', '=A1', '123456789012345'],
    ['110101199003070011', '110101199003070011', '1.23457E+14'],
  ],
])('%j shows as %j', async (texts, shown) => {
  expect(await typed(...texts)).toEqual(shown);
});

// Two month ends go on by months, with day 31 cut to 28 in February and back to 31 in March. Two
// dates in one month have a month step of 0, so the straight line through them is used, here 7
// days. A lone time goes on by 1/24. Of the eighteen digits only the last fifteen are counted, and
// the first three stay as the head.
test.each([
  [
    ['12/31/2025', '1/31/2026'],
    ['2/28/2026', '3/31/2026'],
  ],
  [
    ['1/5/2026', '1/12/2026'],
    ['1/19/2026', '1/26/2026'],
  ],
  [['8:00'], ['9:00', '10:00']],
  [["'110101199001011234"], ['110101199001011235', '110101199001011236']],
])('%j goes on with %j', (texts, next) => {
  const wb = newWorkbook({});
  const sheet = wb.activeSheet;
  const from = { r1: 0, c1: 0, r2: 0, c2: texts.length - 1 };
  const shown = (c: number) => format(wb.styles.get(sheet.styleNumber(0, c)).code, sheet.get(0, c)?.v, {}).text;
  const after = () => next.map((_, i) => shown(texts.length + i));
  const fill = (way: 'series' | 'same') =>
    wb.tx('Fill', () => fillRange(sheet, from, { ...from, c2: from.c2 + next.length }, way));
  for (const [c, text] of texts.entries()) {
    const entry = entryOf(text, { sheet, r: 0, c });
    if ('cell' in entry) wb.tx('Typing', () => sheet.put(0, c, entry.cell));
  }
  fill('series');
  expect(after()).toEqual(next);
  // This writes over the cells that the series has just filled; the sources are untouched, so
  // place `i` must show source `i % texts.length` again.
  fill('same');
  expect(after()).toEqual(next.map((_, i) => shown(i % texts.length)));
});

// A target that ends before its source makes `fillRange` clear instead of fill. Rows 1 and 2 are
// both left out, but row 1 is filtered and keeps its 1, while row 2 becomes null.
test('pulling the handle back empties no cells that a filter hides', () => {
  const wb = newWorkbook({});
  const sheet = wb.activeSheet;
  const from = { r1: 0, c1: 0, r2: 2, c2: 0 };
  wb.tx('Type', () => {
    for (const r of [0, 1, 2]) sheet.put(r, 0, new Cell(r));
    sheet.setRow(1, 'filtered', true);
    fillRange(sheet, from, { ...from, r2: 0 });
  });
  expect([0, 1, 2].map((r) => sheet.get(r, 0)?.v)).toEqual([0, 1, null]);
});

// The fill goes upwards from C3. `A2` lies one row above its formula, so it becomes `A1` in C2 and
// would need a row above the first in C1, which gives `#REF!`. The fixed `$B$1` and the whole
// column `B:B` don't move.
test('a formula that is filled over the edge of the sheet says so, and names no cell at its other end', () => {
  const wb = newWorkbook({});
  const sheet = wb.activeSheet;
  const entry = entryOf('=A2+$B$1+SUM(B:B)', { sheet, r: 2, c: 2 });
  if ('fault' in entry) throw new Error(entry.fault);
  const at = { r1: 2, c1: 2, r2: 2, c2: 2 };
  wb.tx('Fill', () => {
    sheet.put(2, 2, entry.cell);
    fillRange(sheet, at, { ...at, r1: 0 });
  });
  const text = (r: number) => {
    const f = sheet.get(r, 2)?.f;
    return f && storedText(f, r, 2);
  };
  expect([0, 1, 2].map(text)).toEqual(['#REF!+$B$1+SUM(B:B)', 'A1+$B$1+SUM(B:B)', 'A2+$B$1+SUM(B:B)']);
});

// The last case is a number too large to be a day: its date format yields only hashes, so
// `valueText` falls back to the plain digits.
test.each([
  ['123456789012345000', 'General'],
  ['0.0000123456789012345', 'General'],
  ['-1.23456789012345E-120', 'General'],
  ['20240105', 'm/d/yyyy'],
])('%s is edited, and saved as text, with all its digits in a cell that shows %s', (text, code) => {
  const wb = newWorkbook({});
  const place = { sheet: wb.activeSheet, r: 0, c: 0 };
  wb.tx('Type', () => place.sheet.put(0, 0, new Cell(Number(text), wb.styles.changed(0, { code }))));
  expect([editText(place), delimitedText(place.sheet, { ...CSV, closed: false })]).toEqual([text, text]);
});

// The search sees `00123` without the apostrophe that editing adds. `replaceIn` puts that mark
// back before `00456` goes through `entryOf`, otherwise the result would be the number 456.
test('numbers that are texts are found as they show, and stay texts', () => {
  const wb = newWorkbook({});
  const sheet = wb.activeSheet;
  wb.tx('Type', () => sheet.put(0, 0, new Cell('00123')));
  const query = { what: '00123', with: '00456', whole: true, within: 'sheet', by: 'rows', lookIn: 'formulas' } as const;
  expect(wb.tx('Replace', () => replaceIn(findAll(wb, query), query))).toBe(1);
  expect(sheet.get(0, 0)?.v).toBe('00456');
});

// The first cell has no "n", so every way of sharing out its letters among the stars fails. In the
// second, `?n` takes "un" of "June" and `~?` matches the question mark itself.
test('a text with many stars is found, or not, at once', () => {
  const wb = newWorkbook({});
  wb.tx('Type', () => {
    wb.activeSheet.put(0, 0, new Cell('a'.repeat(1000)));
    wb.activeSheet.put(1, 0, new Cell('all of May and June?'));
  });
  const query = { what: '*a*a*a*?n*e~?', whole: false, within: 'sheet', by: 'rows', lookIn: 'formulas' } as const;
  expect(findAll(wb, query).map(({ r }) => r)).toEqual([1]);
});

// Index 1,048,575 is the last row. Null cells without a formula, whose style is the one the place
// already has, are skipped, so `used()` finds nothing.
test('a whole column that is filled with nothing holds no cells', () => {
  const sheet = newWorkbook({}).activeSheet;
  const first = { r1: 0, c1: 0, r2: 0, c2: 0 };
  sheet.wb.tx('Fill', () => fillRange(sheet, first, { ...first, r2: 1_048_575 }));
  expect(sheet.used()).toBeNull();
});
