/*
 * Checks sorting, filters, validation, passwords, outline groups, header texts and tables on small
 * workbooks built in memory. The tests mostly fill a sheet with sheetWith, change it in wb.tx
 * steps, and compare values, formula texts, ranges or hidden rows. Rows and columns given as
 * numbers count from 0, whereas range texts count from 1, so row 3 is the fourth row of "A4".
 * Where a result depends on recalculation, many tests await the calculator before reading it. One
 * test also writes a workbook to disk and has Python read it.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { runPython } from '../../../../test/support/libreoffice.ts';
import { needs } from '../../../../test/support/needs.ts';
import { clearContents } from '../edit/clear.ts';
import { formats } from '../../suite/package/formats.ts';
import { write } from '../../suite/package/zip.ts';
import { storedText } from '../formula/stored-text.ts';
import { Cell, type CellValue } from '../model/cell.ts';
import { hashPassword, isPassword } from '../model/password.ts';
import { parseRange, rangeName } from '../model/ranges.ts';
import type { Validation } from '../model/rules.ts';
import type { ColumnFilter, Table } from '../model/tables.ts';
import type { ProtectedAction, Sheet } from '../model/workbook.ts';
import { headerParts, marksOf, partsOf } from '../print/header-text.ts';
import { newWorkbook } from '../read/open-workbook.ts';
import { deleteColumns, deleteRows } from '../structure/shift-cells.ts';
import { writeWorkbook } from '../write/workbook.ts';
import { addFilter, applyFilters, changeFilter, filtersOf, listAt, withColumn, withNewRows } from './filter.ts';
import { changeLevel, groupsOf, toggleGroup } from './outline.ts';
import { sortCells } from './sort.ts';
import { addTableRow, growTable, growthBy, insertDown } from './table-growth.ts';
import { addTable, renameTable, toggleTotals } from './tables.ts';
import { isValid, setValidation } from './validate.ts';

/**
 * Fills the first sheet of a new workbook from its top left cell. A null still puts a cell, one
 * without a value, while an empty row puts none. The filling is a step of its own.
 */
function sheetWith(rows: readonly (readonly CellValue[])[]): Sheet {
  const [sheet] = newWorkbook({}).sheets as [Sheet];
  sheet.wb.tx('Type', () => {
    for (const [r, row] of rows.entries()) for (const [c, v] of row.entries()) sheet.put(r, c, new Cell(v));
  });
  return sheet;
}

/**
 * Missing rows and cells come out as null, the same as cells without a value, so gaps can be
 * compared directly.
 */
const column = (sheet: Sheet, c: number) => sheet.rows.map((row) => row?.cells[c]?.v ?? null);
const range = (text: string) => parseRange(text)!;

test('rows are put in order by kind, blanks last, and their formulas go along', async () => {
  const sheet = sheetWith([['b'], [null], [10], [true], ['A'], [9], [{ e: '#N/A' }]]);
  const { wb } = sheet;
  wb.tx('Formulas', () => {
    // One formula text serves all seven rows. It is written for B1, so in B4 it looks at A4; only
    // the row of the blank gives true.
    for (let r = 0; r < 7; r++) sheet.put(r, 1, new Cell(null, 0, { text: 'ISBLANK(A1)', r: 0, c: 1 }));
  });
  const all = range('A1:B7');
  const sort = (descending: boolean) =>
    wb.tx('Sort', () => sortCells(sheet, all, [{ range: range('A1:A7'), descending }]));
  sort(false);
  await wb.calculator?.settled();
  // Numbers come first, then texts regardless of case, then booleans, then errors. The single true
  // has moved to the end together with the blank it looks at.
  expect(column(sheet, 0)).toEqual([9, 10, 'A', 'b', true, { e: '#N/A' }, null]);
  expect(column(sheet, 1)).toEqual([false, false, false, false, false, false, true]);
  sort(true);
  // Descending order reverses the kinds as well, but the blank stays at the end.
  expect(column(sheet, 0)).toEqual([{ e: '#N/A' }, true, 'b', 'A', 10, 9, null]);
  // Each sort was a step of its own, so two undos lead back to the first order.
  wb.history.undo();
  wb.history.undo();
  expect(column(sheet, 0)).toEqual(['b', null, 10, true, 'A', 9, { e: '#N/A' }]);
});

test('an array formula of one cell goes along when its row is sorted, and a larger one changes as a whole', () => {
  const sheet = sheetWith([[3], [1]]);
  const { wb } = sheet;
  // Builds an array formula in one column that covers rows r to r2. Its text refers to column A in
  // the row where the array starts.
  const array = (r: number, c: number, r2: number) => ({
    text: `SUM(A${r + 1}*2)`,
    r,
    c,
    array: { r1: r, c1: c, r2, c2: c },
  });
  wb.tx('Arrays', () => {
    for (const r of [0, 1]) sheet.put(r, 1, new Cell(null, 0, array(r, 1, r)));
    // Both cells of D1:D2 share one formula object, which makes them a single array of two cells.
    const large = array(0, 3, 1);
    for (const r of [0, 1]) sheet.put(r, 3, new Cell(null, 0, large));
  });
  wb.tx('Sort', () => sortCells(sheet, range('A1:B2'), [{ range: range('A1:A2'), descending: false }]));
  // After the sort column A holds 1 and 3. Typing 5 over the 1 shows what the moved formulas refer
  // to: B1 gives 5*2 = 10 and B2 gives 3*2 = 6.
  wb.tx('Type', () => sheet.put(0, 0, new Cell(5)));
  expect(column(sheet, 1)).toEqual([10, 6]);
  // Clearing half of an array throws, and the step leaves both cells with their 10. Clearing the
  // whole array works.
  expect(() => wb.tx('Clear', () => clearContents(sheet, [range('D2')]))).toThrow('part of an array');
  expect(column(sheet, 3)).toEqual([10, 10]);
  wb.tx('Clear', () => clearContents(sheet, [range('D1:D2')]));
  expect(column(sheet, 3)).toEqual([null, null]);
});

test('a formula that is sorted over the edge of the sheet says so, and names no cell at its other end', async () => {
  const sheet = sheetWith([[3], [2], [1]]);
  const { wb } = sheet;
  // The formula in B3 refers to the row above it. Its row has the smallest number and moves to the
  // top, where the row above would lie outside the sheet; the result has to be an error, not a
  // cell from the last row.
  wb.tx('Formula', () => sheet.put(2, 1, new Cell(null, 0, { text: 'A2*10', r: 2, c: 1 })));
  wb.tx('Sort', () => sortCells(sheet, range('A1:B3'), [{ range: range('A1:A3'), descending: false }]));
  await wb.calculator?.settled();
  expect(column(sheet, 1)).toEqual([{ e: '#REF!' }, null, null]);
});

// The numbers at the end of each case are the rows that stay visible, counted from 0 with the head
// as row 0. The wildcard t* finds both "ten" and "Two", so case does not matter. The bounds 3 and
// 100 are exclusive, which leaves 7. The average of the three numbers is about 15147, so only
// 45430 lies above it.
test.each<[string, ColumnFilter, number[]]>([
  ['chosen values', { type: 'values', values: ['ten', '3'], dates: [], blanks: true }, [1, 3, 6]],
  ['a day', { type: 'values', values: [], dates: [{ grouping: 'month', parts: [2024, 5] }], blanks: false }, [5]],
  ['a text', { type: 'custom', all: false, conditions: [{ operator: 'equal', value: 't*' }] }, [3, 4]],
  [
    'numbers between two others',
    {
      type: 'custom',
      all: true,
      conditions: [
        { operator: 'greaterThan', value: '3' },
        { operator: 'lessThan', value: '100' },
      ],
    },
    [2],
  ],
  ['the largest', { type: 'top', rank: 2, percent: false, bottom: false }, [2, 5]],
  ['those above average', { type: 'dynamic', name: 'aboveAverage' }, [5]],
])('a filter for %s lets those rows through', (_, filter, rows) => {
  const sheet = sheetWith([['Head'], [3], [7], ['ten'], ['Two'], [45430], [null]]);
  sheet.wb.tx('Filter', () => {
    // The filter is set without any conditions first, and filtersOf then gives the place that
    // changeFilter works on.
    sheet.wb.history.set(sheet, 'filter', { range: range('A1:A7'), columns: new Map() });
    const [place] = filtersOf(sheet);
    changeFilter(sheet, place!, withColumn(place!.filter, 0, filter));
  });
  const shown = [1, 2, 3, 4, 5, 6].filter((r) => !sheet.rows[r]?.filtered);
  expect(shown).toEqual(rows);
  // Null in place of a filter takes the conditions away, after which no row may stay marked as
  // filtered.
  sheet.wb.tx('All', () => changeFilter(sheet, filtersOf(sheet)[0]!, null));
  expect(sheet.rows.some((row) => row?.filtered)).toBe(false);
});

// Each case removes something the filter cannot do without. Rows it had hidden would otherwise
// stay out of sight with nothing left to bring them back.
test.each<[string, (sheet: Sheet) => void]>([
  ['head row', (sheet) => deleteRows(sheet, 0, 1)],
  ['chosen column', (sheet) => deleteColumns(sheet, 1, 1)],
  ['columns', (sheet) => deleteColumns(sheet, 0, 2)],
])('a filtered list whose %s is deleted shows all its rows', (_, remove) => {
  const sheet = sheetWith([
    ['Item', 'Size'],
    ['Tea', 1],
    ['Rice', 2],
  ]);
  const { wb } = sheet;
  const hidden = () => sheet.rows.filter((row) => row?.filtered).length;
  wb.tx('Filter', () => {
    addFilter(sheet, range('A1:B3'));
    const [place] = filtersOf(sheet);
    // Keeping the size 2 hides the row of Tea, so exactly one row is filtered before the deletion
    // and again after undoing it.
    const some = { type: 'values', values: ['2'], dates: [], blanks: false } as const;
    changeFilter(sheet, place!, withColumn(place!.filter, 1, some));
  });
  wb.tx('Delete', () => remove(sheet));
  expect(hidden()).toBe(0);
  wb.history.undo();
  expect(hidden()).toBe(1);
});

test('a filter covers the rows that are written under its list, but no totals', () => {
  const sheet = sheetWith([['Size', 'Sum'], [1], [2]]);
  const { wb } = sheet;
  wb.tx('Filter', () => addFilter(sheet, range('A1:B3')));
  wb.tx('Type', () => {
    sheet.put(3, 0, new Cell(1));
    // This sum adds up a cell of its own row, so row 4 still counts as data. The rounded sum in
    // the next row adds up the rows above it and is taken for a total, which ends the list.
    sheet.put(3, 1, new Cell(null, 0, { text: 'SUM(A4:A4)', r: 3, c: 1 }));
    sheet.put(4, 0, new Cell(null, 0, { text: 'ROUND(SUM(A2:A4),2)', r: 4, c: 0 }));
    sheet.put(5, 0, new Cell('Note'));
  });
  wb.tx('Choose', () => {
    // The range is extended before the condition is set; the filter was made for A1:B3 and would
    // otherwise not reach the row typed below it.
    const place = withNewRows(sheet, filtersOf(sheet)[0]!);
    const some = { type: 'values', values: ['2'], dates: [], blanks: false } as const;
    changeFilter(sheet, place, withColumn(place.filter, 0, some));
  });
  // The two rows that hold 1 are hidden, one of them new. The total and the note lie below the
  // list and stay visible.
  expect(sheet.rows.map((row) => row?.filtered)).toEqual([false, true, false, true, false, false]);
  // The workbook also keeps a name for the range of the filter, and that has to grow with it.
  expect([rangeName(listAt(sheet, 1, 0)!), wb.names[0]?.text]).toEqual(['A1:B4', 'Sheet1!$A$1:$B$4']);
});

test('a total of what shows follows a filter and hidden rows, and undoing them', async () => {
  const sheet = sheetWith([['Head'], [1], [2], [4]]);
  const { wb } = sheet;
  // Function 109 sums just the rows that show, leaving out filtered rows and those hidden by hand.
  wb.tx('Total', () => sheet.put(0, 2, new Cell(null, 0, { text: 'SUBTOTAL(109,A2:A4)', r: 0, c: 2 })));
  // Runs one step, waits until the calculator has caught up, and returns the total in C1.
  const total = async (step: () => unknown) => {
    step();
    await wb.calculator?.settled();
    return sheet.get(0, 2)?.v;
  };
  const filter = () => {
    addFilter(sheet, range('A1:A4'));
    const [place] = filtersOf(sheet);
    const some = { type: 'values', values: ['2', '4'], dates: [], blanks: false } as const;
    changeFilter(sheet, place!, withColumn(place!.filter, 0, some));
  };
  // Of 1, 2 and 4 the filter leaves 2 + 4 = 6, and hiding the last row leaves 2. The two undos
  // bring back 6 and then the full 7.
  expect(await total(() => wb.tx('Filter', filter))).toBe(6);
  expect(await total(() => wb.tx('Hide', () => sheet.setRow(3, 'hidden', true)))).toBe(2);
  expect(await total(() => wb.history.undo())).toBe(6);
  expect(await total(() => wb.history.undo())).toBe(7);
});

test('entries are held to the rule of their cell', () => {
  const sheet = sheetWith([['Red'], ['Blue']]);
  // The rules cover C1:C9, so their formulas are written as C1 would have them, while the entries
  // below are tested for C4.
  const rule = (type: Validation['type'], formulas: string[], operator: Validation['operator'] = 'between') => ({
    ranges: [range('C1:C9')],
    type,
    operator,
    formulas,
    allowBlank: true,
    dropDown: true,
  });
  const place = { sheet, r: 3, c: 2 };
  const valid = (validation: Validation, v: CellValue) => isValid(validation, place, new Cell(v));
  // A list can come from cells or from a quoted text. The entry "blue" matches the cell "Blue", so
  // case is ignored.
  expect([valid(rule('list', ['$A$1:$A$2']), 'blue'), valid(rule('list', ['"x, y"']), 'z')]).toEqual([true, false]);
  expect([valid(rule('whole', ['1', '5']), 2), valid(rule('whole', ['1', '5']), 2.5)]).toEqual([true, false]);
  // "four" has four characters, and fewer than three are asked for.
  expect(valid(rule('textLength', ['3'], 'lessThan'), 'four')).toBe(false);
  // Written for C1, so that C4 is compared with A4.
  expect(valid(rule('custom', ['ISBLANK(A1)']), 1)).toBe(true);
  // What is entered counts, not what stands there yet.
  expect([valid(rule('custom', ['LEN(C1)=3']), 'abc'), valid(rule('custom', ['COUNTIF(C:C,C1)=1']), 1)]).toEqual([
    true,
    true,
  ]);
  // An empty entry passes because allowBlank is set, although it is no number between 0 and 1.
  expect(valid(rule('decimal', ['0', '1']), null)).toBe(true);
});

// The second rule takes C1:C2 away from the first. What remains starts at C3, so the formula C1>A1
// has to become C3>A3; left as it was, each cell would be compared with the wrong row.
test('a rule goes on to compare the same cells when some of its own get another one', () => {
  const sheet = sheetWith([[1], [2], [3]]);
  const rule = (text: string, formula: string): Validation => ({
    ranges: [range(text)],
    type: 'custom',
    operator: 'between',
    formulas: [formula],
    allowBlank: true,
    dropDown: true,
  });
  sheet.wb.tx('Rule', () => setValidation(sheet, [range('C1:C9')], rule('C1:C9', 'C1>A1')));
  sheet.wb.tx('Rule', () => setValidation(sheet, [range('C1:C2')], rule('C1:C2', 'C1=0')));
  expect(sheet.validations.map(({ ranges, formulas }) => [ranges.map(rangeName), formulas])).toEqual([
    [['C3:C9'], ['C3>A3']],
    [['C1:C2'], ['C1=0']],
  ]);
});

test('passwords of sheets are known again, those of old files too', () => {
  // A hash stored in the short form tells upper from lower case.
  expect(isPassword('test', { algorithm: '', hash: 'CBEB' })).toBe(true);
  expect(isPassword('Test', { algorithm: '', hash: 'CBEB' })).toBe(false);
  // A newly hashed password is recognized again, and the accent makes a difference.
  const password = hashPassword('sécret');
  expect([isPassword('sécret', password), isPassword('secret', password)]).toEqual([true, false]);
});

test('groups close and open, and remember closed groups within them', () => {
  const sheet = sheetWith([[1], [2], [3], [4], [5]]);
  const view = range('A1:C9');
  // Rows 0 to 3 are raised by one level and rows 1 to 2 by another, which makes a group within a
  // group.
  sheet.wb.tx('Group', () => {
    changeLevel(sheet, 'r', 0, 3, 1);
    changeLevel(sheet, 'r', 1, 2, 1);
  });
  const groups = () =>
    groupsOf(sheet, 'r', view).map(({ first, last, summary, isOpen }) => [first, last, summary, isOpen]);
  // Each entry holds the first and last row, the summary row just after them, and whether the
  // group is open. The inner group is listed first.
  expect(groups()).toEqual([
    [1, 2, 3, true],
    [0, 3, 4, true],
  ]);
  sheet.wb.tx('Close', () => toggleGroup(sheet, groupsOf(sheet, 'r', view)[1]!));
  expect(sheet.rows.map((row) => row?.hidden)).toEqual([true, true, true, true, false]);
  const toggle = (summary: number) =>
    sheet.wb.tx('Toggle', () => {
      // The groups are looked up again each time, as toggling changes them. The summary row
      // identifies a group: 3 the inner one, 4 the outer one.
      const group = groupsOf(sheet, 'r', view).find((one) => one.summary === summary);
      if (group) toggleGroup(sheet, group);
    });
  const hidden = () => sheet.rows.map((row) => Number(row?.hidden)).join('');
  toggle(4);
  expect(hidden()).toBe('00000');
  // The inner group is closed, then the outer one is closed and opened again. Rows 1 and 2 stay
  // hidden, because the inner group was closed before.
  toggle(3);
  toggle(4);
  toggle(4);
  expect(hidden()).toBe('01100');
});

test('the parts of a header are edited one by one, in whatever way the file spells them', () => {
  // The doubled ampersand stands for a literal one, so the R after it does not start the right
  // part. The left part is marked with a small letter.
  const marks = '&lby Ann &"Arial,Bold"R&&R&C&K0000FFPage &P&R&D';
  expect(partsOf(marks)).toEqual({ L: 'by Ann &"Arial,Bold"R&&R', C: '&K0000FFPage &P', R: '&D' });
  // Putting the parts together again gives the same text, apart from the mark of the left part,
  // which is now a capital.
  expect(marksOf(partsOf(marks))).toBe(marks.replace('&l', '&L'));
  const facts = { page: 2, pages: 3, file: '', sheet: '' };
  // A single ampersand followed by a space belongs to no code and is shown as typed.
  expect(headerParts(marksOf({ L: 'Smith & Co', C: '', R: '' }), facts).L).toMatchObject([
    { text: 'Smith ' },
    { text: '&' },
    { text: ' Co' },
  ]);
  // The colour code applies to the text after it and is not shown, and the page code is replaced
  // by the number from the facts.
  expect(headerParts(marks, facts).C).toMatchObject([{ text: 'Page ', color: { rgb: '#0000FF' } }, { text: '2' }]);
});

test('a table takes in what is typed under it and beside it, with its formulas and those that add it up', async () => {
  const sheet = sheetWith([
    ['Item', 'Price', 'With tax'],
    ['Tea', 3],
    ['Rice', 5],
  ]);
  const { wb } = sheet;
  // Written for C2 and shared by both rows, so that C3 reads B3*2.
  const shared = { text: 'B2*2', r: 1, c: 2 };
  wb.tx('Table', () => {
    for (const r of [1, 2]) sheet.put(r, 2, new Cell(null, 0, shared));
    sheet.put(0, 5, new Cell(null, 0, { text: 'SUM(B2:B3)+SUM(Table1[With tax])', r: 0, c: 5 }));
    addTable(sheet, range('A1:C3'), true);
  });
  // Types a value as a user would, lets the table grow if growthBy finds a reason, and returns the
  // range of the table afterwards.
  const type = (name: string, v: CellValue) => {
    const { r1: r, c1: c } = range(name);
    wb.tx('Type', () => sheet.put(r, c, new Cell(v)));
    const growth = growthBy(sheet, range(name));
    if (growth) wb.tx('Extend', () => growTable(sheet, growth));
    return rangeName(sheet.tables[0]!.range);
  };
  // Short references typed inside a table are stored in full, with the name of the table and the
  // row part.
  expect(wb.calculator?.read('[@Price]*2', { sheet, r: 1, c: 2 })).toMatchObject({
    text: 'Table1[[#This Row],[Price]]*2',
  });
  // The table is found whatever the case of its name, and the stored text has the name as the
  // table spells it.
  expect(wb.calculator?.read('ROWS(table1)', { sheet, r: 9, c: 9 })).toMatchObject({ text: 'ROWS(Table1[])' });
  expect(type('B4', 2)).toBe('A1:C4');
  await wb.calculator?.settled();
  // The new row gets the column's formula, 2*2 = 4. The total in F1 now covers 3 + 5 + 2 = 10 and
  // 6 + 10 + 4 = 20, which makes 30.
  expect([sheet.get(3, 2)?.v, sheet.get(0, 5)?.v]).toEqual([4, 30]);
  expect(type('D1', 'price')).toBe('A1:D4');
  // "price" differs from "Price" in case alone, which is not enough for a column name, so a number
  // is added.
  expect(sheet.tables[0]!.columns.map(({ name }) => name)).toEqual(['Item', 'Price', 'With tax', 'price2']);
  // Not over other cells, and not from afar.
  expect([type('A6', 'x'), type('B5', 1)]).toEqual(['A1:D4', 'A1:D5']);
  type('C1', 7);
  // A heading is also the name of its column: typing 7 over it renames the column in formulas, and
  // the cell holds the name as text.
  expect(storedText(sheet.get(0, 5)!.f!, 0, 5)).toBe('SUM(B2:B5)+SUM(Table1[7])');
  expect(sheet.get(0, 2)?.v).toBe('7');
  // The table needs row 6, where "x" stands. That cell is moved down one row instead of being
  // overwritten.
  wb.tx('Tab', () => addTableRow(sheet, sheet.tables[0]!));
  expect([rangeName(sheet.tables[0]!.range), sheet.get(6, 0)?.v]).toEqual(['A1:D6', 'x']);
});

test('the filter of a table has all its rows but the totals, also those that come in later', () => {
  const sheet = sheetWith([
    ['Item', 'Size'],
    ['Tea', 1],
  ]);
  const { wb } = sheet;
  wb.tx('Table', () => addTable(sheet, range('A1:B2'), true));
  wb.tx('Row', () => addTableRow(sheet, sheet.tables[0]!));
  wb.tx('Totals', () => toggleTotals(sheet, sheet.tables[0]!));
  // The sum covers the data rows, 2 and 3, with the totals in row 4. The row added next goes in
  // above the totals, and the sum has to reach it.
  wb.tx('Sum', () => sheet.put(0, 5, new Cell(null, 0, { text: 'SUM(B2:B3)', r: 0, c: 5 })));
  wb.tx('Row', () => addTableRow(sheet, sheet.tables[0]!));
  expect(storedText(sheet.get(0, 5)!.f!, 0, 5)).toBe('SUM(B2:B4)');
  wb.tx('Type', () => sheet.put(0, 2, new Cell('Price')));
  wb.tx('Extend', () => growTable(sheet, growthBy(sheet, range('C1'))!));
  const [table] = sheet.tables;
  // The table includes its totals row and the filter ends one row before it; both take in the new
  // column.
  expect([table!.range, table!.filter!.range].map(rangeName)).toEqual(['A1:C5', 'A1:C4']);
  // Rows 2 to 4 are all the data the table has, so deleting them is refused.
  expect(() => wb.tx('Delete', () => deleteRows(sheet, 1, 3))).toThrow('at least one row');
  // A file may bring one that has none.
  wb.tx('Read', () => wb.history.set(sheet, 'tables', [{ ...table!, range: range('A1:C2') }]));
  wb.tx('Delete', () => deleteRows(sheet, 8, 1));
});

test('a table whose totals were taken away gets all of them back', () => {
  const sheet = sheetWith([
    ['Item', 'Price', 'Size'],
    ['Tea', 3, 5],
  ]);
  const { wb } = sheet;
  wb.tx('Table', () => addTable(sheet, range('A1:C2'), true));
  const [{ columns, ...table }] = sheet.tables as [Table];
  // The columns carry total functions while the table has no totals row, the state the test starts
  // from.
  const functions = [undefined, 'max', 'average'];
  const withTotals = columns.map((column, i) => (functions[i] ? { ...column, total: { fn: functions[i] } } : column));
  wb.tx('Read', () => wb.history.set(sheet, 'tables', [{ ...table, columns: withTotals }]));
  // On, off and on again: after an odd number of times the totals row is there.
  for (let times = 0; times < 3; times++) wb.tx('Totals', () => toggleTotals(sheet, sheet.tables[0]!));
  expect(sheet.get(2, 0)?.v).toBe('Total');
  // Functions 104 and 101 are the maximum and the average of the rows that show, so both choices
  // have survived being switched off.
  expect([1, 2].map((c) => sheet.get(2, c)?.f?.text)).toEqual([
    'SUBTOTAL(104,Table1[Price])',
    'SUBTOTAL(101,Table1[Size])',
  ]);
});

test('running totals go on row by row in a table that grows, and shares go on to be of everything', async () => {
  const sheet = sheetWith([['Paid', 'Total', 'Share'], [1], [2], [3]]);
  const { wb } = sheet;
  wb.tx('Formulas', () => {
    for (let r = 1; r < 4; r++) {
      // The two columns differ in the end of their range. The running total ends at its own row,
      // while the share divides by the fixed range of all rows.
      sheet.put(r, 1, new Cell(null, 0, { text: `SUM(A$2:A${r + 1})`, r, c: 1 }));
      sheet.put(r, 2, new Cell(null, 0, { text: `A${r + 1}/SUM(A$2:A$4)`, r, c: 2 }));
    }
  });
  wb.tx('Table', () => addTable(sheet, range('A1:C4'), true));
  wb.tx('Typing', () => sheet.put(4, 0, new Cell(4)));
  wb.tx('Extend', () => growTable(sheet, growthBy(sheet, range('A5'))!));
  await wb.calculator?.settled();
  // The new row continues the running total with 6 + 4 = 10. The shares of all rows now divide by
  // 10, so the fixed end has moved from row 4 to row 5.
  expect(column(sheet, 1)).toEqual(['Total', 1, 3, 6, 10]);
  expect(column(sheet, 2)).toEqual(['Share', 0.1, 0.2, 0.3, 0.4]);
});

test('rows that are inserted into a table have the formulas of its columns', () => {
  const sheet = sheetWith([['Paid', 'Total', 'Twice', 'Note'], [1], [2], [3]]);
  const { wb } = sheet;
  // Gives the formulas of columns B to D in a row as that row would store them, or undefined for a
  // cell without one.
  const formulas = (r: number) => [1, 2, 3].map((c) => sheet.get(r, c)?.f && storedText(sheet.get(r, c)!.f!, r, c));
  wb.tx('Formulas', () => {
    for (let r = 1; r < 4; r++) {
      sheet.put(r, 1, new Cell(null, 0, { text: 'SUM(A$2:A2)', r: 1, c: 1 }));
      sheet.put(r, 2, new Cell(null, 0, { text: 'Table1[[#This Row],[Paid]]*2', r, c: 2 }));
    }
    // A formula in a single cell of the column is not one of the whole column, so inserted rows do
    // not take it over.
    sheet.put(2, 3, new Cell(null, 0, { text: 'A3&"!"', r: 2, c: 3 }));
  });
  wb.tx('Table', () => addTable(sheet, range('A1:D4'), true));
  wb.tx('Insert', () => insertDown(sheet, range('A3:D4')));
  const twice = 'Table1[[#This Row],[Paid]]*2';
  // Each new row has the running total up to itself and the formula for its own row, and nothing
  // in the last column.
  expect([2, 3].map(formulas)).toEqual([
    ['SUM(A$2:A3)', twice, undefined],
    ['SUM(A$2:A4)', twice, undefined],
  ]);
  // Neither the first row nor one above the totals is left out, but those beside the table are.
  wb.tx('Insert', () => insertDown(sheet, range('A2:D2')));
  wb.tx('Totals', () => toggleTotals(sheet, sheet.tables[0]!));
  // After the earlier insertions row 8 holds the totals, so the new row lands just above them and
  // is the last data row.
  wb.tx('Insert', () => insertDown(sheet, range('A8:D8')));
  // These cells lie beside the table, so its range must not grow: it ends at row 9, from 4 + 2 + 1
  // rows, the totals and one more row.
  wb.tx('Insert', () => insertDown(sheet, range('E3:F3')));
  expect([1, 2, 7].map((r) => formulas(r)[1])).toEqual([twice, twice, twice]);
  expect(rangeName(sheet.tables[0]!.range)).toBe('A1:D9');
});

test('a row that is inserted above the totals counts, and one under the headings does not look like them', () => {
  const sheet = sheetWith([['Item', 'Price'], ['Tea', 3], ['Rice', 5], [], ['Sum']]);
  const { wb } = sheet;
  // Two style numbers derived from style 0, one bold for the heading and one with a number format
  // for the prices.
  const [heading, price] = [{ bold: true }, { code: '0.00' }].map((look) => wb.styles.changed(0, look));
  wb.tx('Table', () => {
    addTable(sheet, range('A1:B3'), true);
    sheet.put(0, 1, new Cell('Price', heading));
    for (const r of [1, 2]) sheet.put(r, 1, new Cell(r, price));
    toggleTotals(sheet, sheet.tables[0]!);
    sheet.put(0, 5, new Cell(null, 0, { text: 'SUM(B2:B3)', r: 0, c: 5 }));
    // Running totals beside the table.
    for (const r of [1, 2]) sheet.put(r, 5, new Cell(null, 0, { text: 'SUM(B$2:B2)', r: 1, c: 5 }));
  });
  // Row 4 holds the totals, so the insertion happens right below the range of the sum B2:B3
  // instead of within it.
  wb.tx('Insert', () => insertDown(sheet, range('A4:B4')));
  const sums = [0, 1, 2].map((r) => storedText(sheet.get(r, 5)!.f!, r, 5));
  // The sum over all the data takes in the new row. The running totals beside the table still end
  // at their own rows.
  expect(sums).toEqual(['SUM(B2:B4)', 'SUM(B$2:B2)', 'SUM(B$2:B3)']);
  wb.tx('Insert', () => insertDown(sheet, range('A2:B2')));
  // The row inserted under the heading has the style of the prices below it, not the bold of the
  // heading above.
  expect([0, 1, 2, 4].map((r) => sheet.styleNumber(r, 1))).toEqual([heading, price, price, price]);
});

test('other programs find tables, filters, rules and protection', async (context) => {
  needs(context, 'openpyxl');
  const sheet = sheetWith([
    ['Item', 'Price', 'Price'],
    ['Tea', 3, 1],
    ['Rice', 5, 2],
  ]);
  const { wb } = sheet;
  wb.tx('Table', () => addTable(sheet, range('A1:C3'), true));
  wb.tx('Rename', () => renameTable(sheet, sheet.tables[0]!, 'Goods'));
  wb.tx('Totals', () => toggleTotals(sheet, sheet.tables[0]!));
  await wb.calculator?.settled();
  // Two columns were headed Price, so the second is renamed to Price2, and the total uses that
  // name along with the new name of the table. Its value is 1 + 2 = 3.
  expect(storedText(sheet.get(3, 2)!.f!, 3, 2)).toBe('SUBTOTAL(109,Goods[Price2])');
  expect(sheet.get(3, 2)?.v).toBe(3);
  wb.tx('More', () => {
    const [place] = filtersOf(sheet);
    changeFilter(
      sheet,
      place!,
      withColumn(place!.filter, 0, { type: 'values', values: ['Tea'], dates: [], blanks: false }),
    );
    applyFilters(sheet);
    // Sorting is the one action that stays allowed while the sheet is protected.
    wb.history.set(sheet, 'protection', {
      allowed: new Set<ProtectedAction>(['sort']),
      password: { algorithm: '', hash: 'CBEB' },
    });
  });
  const file = join(tempDir(), 'table.xlsx');
  writeFileSync(file, new Uint8Array(await (await write(writeWorkbook(wb, formats.xlsx!).files)).arrayBuffer()));
  // Prints one JSON array, whose order the expected values below follow.
  const read = await runPython(
    `
import json, sys
from openpyxl import load_workbook
sheet = load_workbook(sys.argv[1]).active
table = sheet.tables['Goods']
print(json.dumps([table.ref, table.totalsRowCount, [c.name for c in table.tableColumns], table.autoFilter.ref,
  table.autoFilter.filterColumn[0].filters.filter, sheet.row_dimensions[3].hidden, sheet.protection.sheet, sheet.protection.sort, sheet.protection.password]))`,
    [file],
  );
  // The table reaches to its totals in row 4, the filter to row 3, which is hidden as the row of
  // Rice. The false stands for sorting: the file format marks what is locked, so an allowed action
  // reads as false.
  expect(JSON.parse(read)).toEqual([
    'A1:C4',
    1,
    ['Item', 'Price', 'Price2'],
    'A1:C3',
    ['Tea'],
    true,
    true,
    false,
    'CBEB',
  ]);
});
