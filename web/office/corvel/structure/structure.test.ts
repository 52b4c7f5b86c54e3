/*
 * Checks with vitest that edits to the structure of a workbook, such as inserting, deleting,
 * moving and copying, keep formulas, names, rules, tables, filters and comments tied to the right
 * cells. A test usually builds a small workbook in memory, edits it inside `wb.tx`, and compares
 * stored formula text, cell values or sheet state with results worked out by hand. Calculation is
 * asynchronous, so values of formulas are read only after `wb.calculator?.settled()`. One test
 * goes through real files instead: a Python script makes a workbook, it is edited and saved here,
 * and a second script reports what the saved file says.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { runPython } from '../../../../test/support/libreoffice.ts';
import { needs } from '../../../../test/support/needs.ts';
import { formats } from '../../suite/package/formats.ts';
import { open } from '../../suite/package/source-package.ts';
import { write } from '../../suite/package/zip.ts';
import { copiedFormula, withoutTables } from '../formula/copied-formula.ts';
import { storedText } from '../formula/stored-text.ts';
import { Cell, type CellValue } from '../model/cell.ts';
import { parseRange, rangeName } from '../model/ranges.ts';
import type { Sheet, Workbook } from '../model/workbook.ts';
import { newWorkbook, openWorkbook } from '../read/open-workbook.ts';
import { writeWorkbook } from '../write/workbook.ts';
import { setName } from '../commands/name-commands.ts';
import { addFilter, changeFilter, filtersOf, withColumn } from '../data/filter.ts';
import { addTable, dissolveTable } from '../data/tables.ts';
import { copyRules } from './copy-rules.ts';
import { moveCells } from './move-cells.ts';
import { deleteColumns, deleteRows, insertColumns, insertRows, shiftRange } from './shift-cells.ts';
import { addSheet, copySheet, deleteSheets, renameSheet } from './sheets.ts';

/**
 * Row and column count from 0, so 'E5' gives `{ r: 4, c: 4 }`. Of a larger range only the top left
 * cell is used. The name has to parse, as a null result is not caught here.
 */
const at = (name: string) => {
  const range = parseRange(name)!;
  return { r: range.r1, c: range.c1 };
};

/**
 * Text that starts with '=' becomes a formula without a value, which stays null until the
 * calculator has run; anything else is stored as a constant. All the cells go in within one
 * transaction, so a single undo takes them back together.
 */
function fill(sheet: Sheet, cells: Readonly<Record<string, string | number>>): void {
  sheet.wb.tx('Type', () => {
    for (const [name, value] of Object.entries(cells)) {
      const { r, c } = at(name);
      // The text is kept without its '=', and `r` and `c` say for which cell it was written.
      // Relative references count from there, so the record can be read for another cell too.
      const formula = typeof value === 'string' && value.startsWith('=') ? { text: value.slice(1), r, c } : null;
      sheet.put(r, c, new Cell(formula ? null : value, 0, formula));
    }
  });
}

/**
 * Gives the text as it reads from the named cell itself, even if the record was written for
 * another one. A constant and an empty place both give null, so a formula that got lost shows up
 * as null too.
 */
const formulaIn = (sheet: Sheet, name: string): string | null => {
  const { r, c } = at(name);
  const formula = sheet.get(r, c)?.f;
  return formula ? storedText(formula, r, c) : null;
};

/**
 * Leaves out where the values are: cells may move without changing the result, but a formula that
 * starts to read the wrong cell changes it as soon as its value differs.
 */
const valuesOf = (wb: Workbook): string[] => {
  const all = wb.sheets.flatMap((sheet) => {
    const values: CellValue[] = [];
    sheet.each(0, 0, Infinity, Infinity, ({ v }) => {
      if (v !== null) values.push(v);
    });
    return values;
  });
  // Sorted as text, so 10 comes before 9. That doesn't matter, as the order only has to be the
  // same for the same values.
  return all.map(String).sort();
};

/**
 * Saves the workbook and opens the result again, so that two states are compared by the names and
 * text of the parts in the package and not by the bytes of the archive.
 */
const textsOf = async (wb: Workbook) => {
  const archive = await write(writeWorkbook(wb, formats.xlsx!).files);
  const pkg = await open(new Uint8Array(await archive.arrayBuffer()));
  return new Map(pkg.names.map((name) => [name, pkg.text(name)]));
};

// 500 formulas in column B and 500 in the second sheet make the thousand. Row 3, for example,
// holds 3 in A, 3*2+(1+2+3) = 12 in B, and 12-3 = 9 in the other sheet.
test('a thousand formulas go on to mean the same cells, and undoing it leaves the file as it was', async () => {
  const wb = newWorkbook({});
  const [data] = wb.sheets as [Sheet];
  const sums = wb.tx('New', () => addSheet(wb, 1, 'Sums & more'));
  wb.tx('Type', () => {
    // One record serves all 500 cells. It is written for B1, so in B3 it reads A3*2+SUM($A$1:$A3).
    // An edit has to keep this right for each cell that shares it, also when rows are inserted
    // between them.
    const twice = { text: 'A1*2+SUM($A$1:$A1)', r: 0, c: 1 };
    for (let r = 0; r < 500; r++) {
      data.put(r, 0, new Cell(r + 1));
      data.put(r, 1, new Cell(null, 0, twice));
      sums.put(r, 0, new Cell(null, 0, { text: `Sheet1!B${r + 1}-Sheet1!$A$${r + 1}`, r, c: 0 }));
    }
  });
  // Without this wait the formula cells could still hold null, which `valuesOf` skips, and the
  // comparison would start from an incomplete list.
  await wb.calculator?.settled();
  const [values, file] = [valuesOf(wb), await textsOf(wb)];
  // The steps build on each other. After three rows on top, the data fill the indexes 3 to 502, so
  // the 40 rows at 250 split them and stretch the sums across empty cells, which add nothing. The
  // last step takes all of column B's data, which by then end at index 542.
  const steps = [
    () => insertRows(data, 0, 3),
    () => insertRows(data, 250, 40),
    () => insertColumns(data, 0, 1),
    () => insertColumns(data, 2, 2),
    () => renameSheet(data, "Ann's data"),
    () => moveCells(data, { r1: 0, c1: 1, r2: 600, c2: 1 }, data, { r: 700, c: 9 }),
  ];
  for (const step of steps) {
    wb.tx('Step', step);
    await wb.calculator?.settled();
    expect(valuesOf(wb)).toEqual(values);
  }
  // Sheet1!B1 went to B4, then C4, then E4 by the inserted rows and columns. A1 went to A4 and B4,
  // and the move by 700 rows and 8 columns took it to J704. The apostrophe in the sheet's name is
  // doubled inside the quotes.
  expect(formulaIn(sums, 'A1')).toBe("'Ann''s data'!E4-'Ann''s data'!$J$704");
  // Stops at the first label that isn't 'Step', so the typing and the new sheet stay, which the
  // stored file contains as well.
  while (wb.history.undoLabel === 'Step') wb.history.undo();
  await wb.calculator?.settled();
  expect(await textsOf(wb)).toEqual(file);
});

// The deletions take out whole rows and columns, while the last edit moves cells in column A
// alone.
test('cells that go leave an error, and ranges shrink', async () => {
  const wb = newWorkbook({});
  const [sheet] = wb.sheets as [Sheet];
  fill(sheet, { A1: 1, A2: 2, A3: 3, B1: '=SUM(A1:A3)', B5: '=A2', C1: '=SUM(A:A)', D1: 7, D2: '=D1' });
  wb.tx('Delete', () => deleteRows(sheet, 1, 1));
  // Row 2 goes. A1:A3 loses its middle and ends one row earlier, while A2 has nothing left to
  // refer to. The formula with that error has itself moved from B5 to B4. A:A spans the full
  // height and is not shortened.
  expect(['B1', 'B4', 'C1'].map((name) => formulaIn(sheet, name))).toEqual(['SUM(A1:A2)', '#REF!', 'SUM(A:A)']);
  wb.tx('Delete', () => deleteColumns(sheet, 3, 1));
  expect(formulaIn(sheet, 'C1')).toBe('SUM(A:A)');
  // Two undos, one for each deletion, the last first. The shift below needs the cells where they
  // were typed.
  wb.history.undo();
  wb.history.undo();
  wb.tx('Shift', () => shiftRange(sheet, parseRange('A1:A2')!, 'r', true));
  // Two cells come in above A1, so A1:A3 becomes A3:A5 and A2 becomes A4. The formulas themselves
  // stay in B1 and B5, as column B is outside the shift.
  expect(['B1', 'B5'].map((name) => formulaIn(sheet, name))).toEqual(['SUM(A3:A5)', 'A4']);
  expect(sheet.get(4, 0)?.v).toBe(3);
});

test('an array formula moves as a whole, also when cells are inserted above it', async () => {
  const wb = newWorkbook({});
  const [sheet] = wb.sheets as [Sheet];
  fill(sheet, { A1: 1, A2: 2 });
  // Both cells get this same record, and `array` names the block they form. The block has to move
  // along with the cells, or they would no longer match it.
  const record = { text: 'A1:A2*2', r: 0, c: 2, array: parseRange('C1:C2')! };
  wb.tx('Array', () => [0, 1].forEach((r) => sheet.put(r, 2, new Cell(null, 0, record))));
  wb.tx('Shift', () => shiftRange(sheet, parseRange('C1')!, 'r', true));
  wb.tx('Move', () => moveCells(sheet, parseRange('C2:C3')!, sheet, at('E5')));
  await wb.calculator?.settled();
  // The array went from C1:C2 to C2:C3 and then to E5:E6. Its text is unchanged because A1:A2
  // didn't move, and the values are 1*2 and 2*2.
  expect([sheet.get(4, 4)?.v, sheet.get(5, 4)?.v, formulaIn(sheet, 'E5')]).toEqual([2, 4, 'A1:A2*2']);
  // E6 is only the second half of E5:E6, so moving it alone would tear the array apart and is
  // refused.
  expect(() => wb.tx('Move', () => moveCells(sheet, parseRange('E6')!, sheet, at('A9')))).toThrow('part of an array');
});

test('a column that is inserted behind a hidden one shows', () => {
  const wb = newWorkbook({});
  const [sheet] = wb.sheets as [Sheet];
  // Index 1 is column B. The new column comes in at index 2, directly behind it, and must not take
  // over `hidden` from its neighbour.
  wb.tx('Hide', () => wb.history.set(sheet, 'columns', [{ c1: 1, c2: 1, hidden: true }]));
  wb.tx('Insert', () => insertColumns(sheet, 2, 1));
  expect([1, 2, 3].map((c) => sheet.column(c)?.hidden ?? false)).toEqual([true, false, false]);
});

test('rules of copied cells hold where these are pasted, in place of those there', () => {
  const wb = newWorkbook({});
  const [sheet] = wb.sheets as [Sheet];
  const other = wb.tx('New', () => addSheet(wb, 1, 'Other'));
  // The formula is written for the top left cell of the range and is read relative to it for the
  // others.
  const rule = (text: string, formula: string) => ({
    ranges: [parseRange(text)!],
    rules: [{ type: 'expression' as const, priority: 1, formulas: [formula] }],
  });
  wb.tx('Rules', () => wb.history.set(sheet, 'conditional', [rule('B2:B4', 'A2>1'), rule('D1:D9', 'D1=2')]));
  wb.tx('Paste', () => copyRules(sheet, parseRange('B2:B3')!, sheet, [{ r: 0, c: 3 }]));
  wb.tx('Paste', () => copyRules(sheet, parseRange('B2:B3')!, other, [{ r: 4, c: 1 }]));
  const rulesOf = ({ conditional }: Sheet) =>
    conditional.map(({ ranges, rules }) => [
      ranges.map(rangeName).join(' '),
      'formulas' in rules[0]! ? rules[0].formulas[0] : '',
    ]);
  // B2:B3 lands on D1:D2. As the sheet is the same, the rule gains a second range and keeps its
  // text. The old rule of D1:D9 gives up those two cells, and as it now begins at D3, its formula
  // has to read D3=2 to mean the same for the cells left.
  expect(rulesOf(sheet)).toEqual([
    ['B2:B4 D1:D2', 'A2>1'],
    ['D3:D9', 'D3=2'],
  ]);
  // The other sheet gets a rule of its own for the pasted cells only. B2 became B5, three rows
  // down, so A2 became A5.
  expect(rulesOf(other)).toEqual([['B5:B6', 'A5>1']]);
});

test('cells take their rules along to any other sheet', () => {
  const wb = newWorkbook({});
  wb.tx('Sheets', () => ['Two', 'Three'].forEach((name) => addSheet(wb, wb.sheets.length, name)));
  const [first, middle, last] = wb.sheets as [Sheet, Sheet, Sheet];
  const ranges = [parseRange('B2:B4')!];
  wb.tx('Rules', () => {
    const rules = [{ type: 'expression' as const, priority: 1, formulas: ['B2>1'] }];
    wb.history.set(middle, 'conditional', [{ ranges, rules }]);
  });
  // Once to a later sheet and once back to an earlier one, so that the order of the sheets makes
  // no difference. The second round moves what the first one brought. The cells are empty, so the
  // rules have to move without any content.
  for (const [from, to] of [
    [middle, last],
    [last, first],
  ] as const) {
    wb.tx('Move', () => moveCells(from, parseRange('B2:B4')!, to, at('B2')));
    expect([from, to].map(({ conditional }) => conditional.length)).toEqual([0, 1]);
  }
});

test('a table that moves takes its hidden rows along, and stays clear of merged cells and other tables', () => {
  const wb = newWorkbook({});
  const [sheet] = wb.sheets as [Sheet];
  fill(sheet, { A1: 'Item', A2: 'Tea', A3: 'Rice', C1: 'Size', C2: 3, E1: 'Title' });
  wb.tx('Tables', () => {
    addTable(sheet, parseRange('A1:A3')!, true);
    addTable(sheet, parseRange('C1:C2')!, true);
    // The first place is the filter of the table in A1:A3. Choosing only 'Rice' in its column 0
    // hides the row of 'Tea', index 1.
    const [place] = filtersOf(sheet);
    const some = { type: 'values', values: ['Rice'], dates: [], blanks: false } as const;
    changeFilter(sheet, place!, withColumn(place!.filter, 0, some));
    wb.history.set(sheet, 'merges', [parseRange('E1:F1')!]);
  });
  // Three cells from C2 would cover C2:C4, and C2 belongs to the other table.
  expect(() => wb.tx('Move', () => moveCells(sheet, parseRange('A1:A3')!, sheet, at('C2')))).toThrow('overlap');
  wb.tx('Move', () => moveCells(sheet, parseRange('A1:A3')!, sheet, at('A6')));
  // The table now fills A6:A8, so 'Tea' is at index 6. Its old row must show again, or it would
  // stay hidden with no filter to bring it back.
  expect([1, 6].map((r) => sheet.rows[r]?.filtered)).toEqual([false, true]);
  wb.tx('Move', () => moveCells(sheet, parseRange('E1:F1')!, sheet, at('C2')));
  // C2 lies in the second table, where no merged cells may be. The move still goes through: the
  // merge is dropped, and 'Title' replaces the 3.
  expect([sheet.merges, sheet.get(1, 2)?.v]).toEqual([[], 'Title']);
});

test('no table comes to lie over the cells of the sheet’s own filter', () => {
  const wb = newWorkbook({});
  const [sheet] = wb.sheets as [Sheet];
  fill(sheet, { A1: 'Item', B1: 'Size', A2: 'Tea', A5: 'Rice', D1: 'Name', D2: 'Ann' });
  wb.tx('Lists', () => {
    addFilter(sheet, parseRange('A1:B5')!);
    addTable(sheet, parseRange('D1:D2')!, true);
  });
  expect(() => wb.tx('Move', () => moveCells(sheet, parseRange('D1:D2')!, sheet, at('B4')))).toThrow('overlap');
  // Taking out B1:C2 pulls the table two columns to the left, to B1:B2, which is inside the
  // filtered A1:B5. The overlap is thus found for cells that are pushed along as well as for those
  // moved directly.
  expect(() => wb.tx('Delete', () => shiftRange(sheet, parseRange('B1:C2')!, 'c', false))).toThrow('overlap');
  expect(sheet.tables[0]?.range).toEqual(parseRange('D1:D2'));
  // A file that has one there already can be edited nevertheless.
  wb.tx('Filter', () => addFilter(sheet, parseRange('D1:D2')!));
  wb.tx('Insert', () => shiftRange(sheet, parseRange('D1:D2')!, 'c', true));
  expect(sheet.tables[0]?.range).toEqual(parseRange('E1:E2'));
});

test('a filtered list hides its rows where it is moved to, and shows all of them in another sheet', () => {
  const wb = newWorkbook({});
  const [sheet] = wb.sheets as [Sheet];
  const other = wb.tx('New', () => addSheet(wb, 1, 'Other'));
  fill(sheet, { A1: 'Item', A2: 'Tea', A3: 'Rice' });
  wb.tx('Filter', () => {
    addFilter(sheet, parseRange('A1:A3')!);
    const [place] = filtersOf(sheet);
    const some = { type: 'values', values: ['Rice'], dates: [], blanks: false } as const;
    changeFilter(sheet, place!, withColumn(place!.filter, 0, some));
  });
  // Gives the indexes of the rows that a filter hides. The list of rows may have gaps, hence the
  // optional access.
  const hidden = (owner: Sheet) => owner.rows.flatMap((row, r) => (row?.filtered ? [r] : []));
  const names = () => wb.names.map(({ text }) => text);
  wb.tx('Move', () => moveCells(sheet, parseRange('A1:A3')!, sheet, at('C6')));
  // 'Tea' went from index 1 to index 6. The workbook also holds a name for the filtered range,
  // which has to follow it.
  expect([hidden(sheet), rangeName(sheet.filter!.range), names()]).toEqual([[6], 'C6:C8', ['Sheet1!$C$6:$C$8']]);
  wb.tx('Move', () => moveCells(sheet, parseRange('C6:C8')!, other, at('A1')));
  // In another sheet the cells arrive without the filter. Its name goes too, and no row may stay
  // hidden in either sheet, since nothing would be left to show it again.
  expect([hidden(sheet), hidden(other), sheet.filter, names()]).toEqual([[], [], null, []]);
});

test('sheets are copied and deleted with their names, and stacks of sheets close up', async () => {
  const wb = newWorkbook({});
  const [one] = wb.sheets as [Sheet];
  wb.tx('Sheets', () => {
    for (const name of ['Two', 'Three', 'Four']) addSheet(wb, wb.sheets.length, name);
    // `sheet` ties the name to 'Two' alone, so it has to be copied and deleted along with that
    // sheet.
    wb.history.set(wb, 'names', [{ name: 'Local', text: 'Two!$A$1', sheet: wb.sheets[1]! }]);
  });
  fill(one, { A1: '=SUM(Two:Four!A1)', A2: '=Four!B2', A3: '=Two!A1' });
  fill(wb.sheets[1]!, { A1: 5, B1: '=Two!A1+Local' });
  const copy = wb.tx('Copy', () => copySheet(wb.sheets[1]!, 2));
  await wb.calculator?.settled();
  // The reference of 'Two' to itself now points to the copy, whose name needs quotes for its space
  // and brackets. The value is 5+5 = 10.
  expect([copy.name, formulaIn(copy, 'B1'), copy.get(0, 1)?.v]).toEqual(['Two (2)', "'Two (2)'!A1+Local", 10]);
  wb.tx('Delete', () => deleteSheets(wb, [wb.sheetByName('Four')!, wb.sheetByName('Two')!]));
  // The order was Sheet1, Two, Two (2), Three, Four. When both ends of Two:Four go, the stack
  // closes up to the nearest sheets left inside it. References to a single deleted sheet have
  // nothing to fall back on.
  expect(['A1', 'A2', 'A3'].map((name) => formulaIn(one, name))).toEqual(["SUM('Two (2):Three'!A1)", '#REF!', '#REF!']);
  expect(wb.names).toHaveLength(1);
});

test('formulas that name a table follow its columns, and name its cells when it is one no longer', async () => {
  const wb = newWorkbook({});
  const [sheet] = wb.sheets as [Sheet];
  fill(sheet, { A1: 'Item', B1: 'Size', C1: 'Price', A2: 'Tea', B2: 2, C2: 3, A3: 'Rice', B3: 4, C3: 5 });
  wb.tx('Table', () => addTable(sheet, parseRange('A1:C3')!, true));
  const rest = wb.tx('Sheet', () => addSheet(wb, 1, 'Rest'));
  // Typed after the table is made, so that Table1 exists when the formulas name it.
  fill(sheet, { E2: '=Table1[[#This Row],[Price]]*2' });
  fill(rest, { A1: '=SUM(Table1[Price])', A2: '=SUM(Table1[Size])' });
  wb.tx('Insert', () => insertColumns(sheet, 1, 1));
  expect(sheet.tables[0]?.columns.map(({ name }) => name)).toEqual(['Item', 'Column1', 'Size', 'Price']);
  wb.tx('Delete', () => deleteColumns(sheet, 2, 1));
  // The inserted column had pushed 'Size' to index 2, so that is the one deleted. The formula for
  // 'Price' keeps its text although the column has moved, while the one for 'Size' has lost what
  // it named.
  expect(['A1', 'A2'].map((name) => formulaIn(rest, name))).toEqual(['SUM(Table1[Price])', 'SUM(#REF!)']);
  wb.tx('Convert', () => dissolveTable(sheet, sheet.tables[0]!));
  await wb.calculator?.settled();
  // 'Price' ended up in column C, and its data without the heading are C2:C3, so the sum is 3+5 =
  // 8. The reference to the formula's own row becomes $C2, with a free row, and needs no sheet
  // name within the same sheet.
  expect([formulaIn(rest, 'A1'), formulaIn(sheet, 'E2'), rest.get(0, 0)?.v]).toEqual([
    'SUM(Sheet1!$C$2:$C$3)',
    '$C2*2',
    8,
  ]);
});

test('a name that counts from the cell that uses it goes on to do so', async () => {
  const wb = newWorkbook({});
  const [sheet] = wb.sheets as [Sheet];
  // Relative parts are written as seen from A1. One row above A1 wraps round to the last row,
  // 1048576, so `Above` used in C2 means C1. `InB` fixes only the column, and `Both` fixes
  // everything.
  const texts = { Above: 'Sheet1!A1048576', InB: 'Sheet1!$B1', Both: 'Sheet1!$B$1:$B$2' };
  wb.tx('Names', () => {
    const names = Object.entries(texts).map(([name, text]) => ({ name, text }));
    wb.history.set(wb, 'names', names);
  });
  fill(sheet, { B1: 1, B2: 2, C1: 5, C2: '=Above', D2: '=InB', E2: '=SUM(Both)' });
  wb.tx('Insert', () => insertRows(sheet, 0, 1));
  wb.tx('Insert', () => insertColumns(sheet, 0, 1));
  await wb.calculator?.settled();
  // The formulas are now in D3, E3 and F3 and still give 5, 2 and 1+2 = 3.
  expect([3, 4, 5].map((c) => sheet.get(2, c)?.v)).toEqual([5, 2, 3]);
  // Only fixed parts follow the inserted row and column: $B becomes $C, and rows 1 and 2 become 2
  // and 3 where they have a $. A free part is a distance from the cell that uses the name, so
  // changing it would make the name miss by one.
  expect(wb.names.map(({ text }) => text)).toEqual(['Sheet1!A1048576', 'Sheet1!$C1', 'Sheet1!$C$2:$C$3']);
});

test('a name that is changed is changed in formulas and in the lists to choose from', () => {
  const wb = newWorkbook({});
  const [sheet] = wb.sheets as [Sheet];
  fill(sheet, { B1: '=SUM(Sizes)' });
  const list = { type: 'list', operator: 'between', formulas: ['Sizes'], allowBlank: true, dropDown: true } as const;
  const name = { name: 'Sizes', text: 'Sheet1!$A$1:$A$2' };
  wb.tx('Name', () => {
    // With null for the old name this adds one; the later call passes the old name and so replaces
    // it.
    setName(wb, null, name);
    wb.history.set(sheet, 'validations', [{ ...list, ranges: [parseRange('C1')!] }]);
  });
  wb.tx('Name', () => setName(wb, name, { ...name, name: 'Lengths' }));
  expect([formulaIn(sheet, 'B1'), sheet.validations[0]?.formulas]).toEqual(['SUM(Lengths)', ['Lengths']]);
});

test('formulas in a copied sheet count with its own table', async () => {
  const wb = newWorkbook({});
  const [sheet] = wb.sheets as [Sheet];
  fill(sheet, { A1: 'Size', A2: 2, A3: 3 });
  wb.tx('Table', () => addTable(sheet, parseRange('A1:A3')!, true));
  fill(sheet, { C1: '=SUM(Table1[Size])', C2: '=Table1[[#This Row],[Size]]*2' });
  const copy = wb.tx('Copy', () => copySheet(sheet, 1));
  fill(copy, { A2: 10 });
  await wb.calculator?.settled();
  // Only the copy has 10 in A2, so it gives 10+3 = 13 and 10*2 = 20 against 2+3 = 5 and 2*2 = 4.
  // Formulas still bound to the first table would not see the 10.
  expect([sheet, copy].map((one) => [one.get(0, 2)?.v, one.get(1, 2)?.v])).toEqual([
    [5, 4],
    [13, 20],
  ]);
});

/**
 * Python script that writes the source workbook to the path in its first argument, with one of
 * each thing that is tied to cells. The branch on `append` is there because releases of openpyxl
 * differ in how defined names are added.
 */
const BOOK = `
import sys
from openpyxl import Workbook
from openpyxl.chart import BarChart, Reference
from openpyxl.comments import Comment
from openpyxl.formatting.rule import FormulaRule
from openpyxl.styles import PatternFill
from openpyxl.workbook.defined_name import DefinedName
from openpyxl.worksheet.datavalidation import DataValidation
from openpyxl.worksheet.table import Table
book = Workbook()
sheet = book.active
sheet.title = 'Data'
for row in [['Month', 'Sales'], ['May', 3], ['June', 5], ['July', 8]]: sheet.append(row)
sheet['B3'].comment = Comment('Check', 'Ann')
sheet.conditional_formatting.add('B2:B4', FormulaRule(formula=['B2>$B$4'], fill=PatternFill(bgColor='FF0000')))
check = DataValidation(type='list', formula1='$A$2:$A$4'); check.add('D2:D9'); sheet.add_data_validation(check)
sheet.merge_cells('F3:G4')
sheet['A4'].hyperlink = 'https://example.org/'
sheet.add_table(Table(displayName='Sales', ref='A1:B4'))
sheet.print_area = 'A1:B4'
sheet.print_title_rows = '1:2'
chart = BarChart()
chart.add_data(Reference(sheet, min_col=2, min_row=1, max_row=4), titles_from_data=True)
chart.set_categories(Reference(sheet, min_col=1, min_row=2, max_row=4))
sheet.add_chart(chart, 'D10')
name = DefinedName('Total', attr_text='Data!$B$4')
book.defined_names.append(name) if hasattr(book.defined_names, 'append') else book.defined_names.add(name)
book.save(sys.argv[1])
`;

/**
 * Python script that prints as JSON what a saved workbook holds, in the order the test expects.
 * The chart's references and the comment's box are read from the raw parts. Backslashes are
 * written fourfold, as the template literal halves them and the Python string halves them again.
 * Without a chart or a drawing for the comments `next` raises an error, so the script fails.
 */
const LOOK = `
import json, sys, zipfile, re
from openpyxl import load_workbook
book = load_workbook(sys.argv[1])
sheet = book['Data']
parts = zipfile.ZipFile(sys.argv[1])
chart = next(parts.read(name).decode() for name in parts.namelist() if 'charts/chart' in name and name.endswith('.xml'))
vml = next(parts.read(name).decode() for name in parts.namelist() if name.endswith('.vml') or 'legacyDrawing' in name)
rules = [(str(f.sqref), f.rules[0].formula) for f in sheet.conditional_formatting]
names = book.defined_names
print(json.dumps([
  rules, [(str(v.sqref), v.formula1) for v in sheet.data_validations.dataValidation], [str(r) for r in sheet.merged_cells.ranges],
  [c.coordinate for row in sheet.iter_rows() for c in row if c.comment], [c.coordinate for row in sheet.iter_rows() for c in row if c.hyperlink],
  sheet.tables['Sales'].ref, sheet.print_area, sheet.print_title_rows, sorted(set(re.findall('<(?:c:)?f>([^<]+)', chart))),
  re.findall('<\\\\w+:(?:Row|Column)>(\\\\d+)', vml), sheet._charts[0].anchor._from.row,
  (names['Total'] if hasattr(names, 'keys') else names.get('Total')).attr_text]))`;

test('everything that belongs to cells moves with them in the saved file', async (context) => {
  needs(context, 'openpyxl');
  const [source, saved] = [join(tempDir(), 'old.xlsx'), join(tempDir(), 'new.xlsx')];
  await runPython(BOOK, [source]);
  const wb = openWorkbook(await open(readFileSync(source)), {});
  const [sheet] = wb.sheets as [Sheet];
  wb.tx('Insert', () => insertRows(sheet, 2, 2));
  // The two rows come in at index 2, directly above row 3, so the comment on B3 goes down to B5.
  expect(sheet.comments.map(({ r, c }) => rangeName({ r1: r, c1: c, r2: r, c2: c }))).toEqual(['B5']);
  const save = async () => {
    const archive = await write(writeWorkbook(wb, formats.xlsx!).files);
    writeFileSync(saved, new Uint8Array(await archive.arrayBuffer()));
    return JSON.parse(await runPython(LOOK, [saved])) as unknown;
  };
  // What spans the new rows grows by two, as B2:B4 to B2:B6; what lies below moves by two, as
  // F3:G4 to F5:G6. The title rows 1:2 are above and stay. The box of the comment and the anchor
  // of the chart count from 0, so '4' and '1' are B5, and 11 is row 12, down from row 10.
  expect(await save()).toEqual([
    [['B2:B6', ['B2>$B$6']]],
    [['D2:D11', '$A$2:$A$6']],
    ['F5:G6'],
    ['B5'],
    ['A6'],
    'A1:B6',
    ['$A$1:$B$6'],
    '1:2',
    ["'Data'!B1", 'Data!$A$2:$A$6', 'Data!$B$2:$B$6'],
    ['4', '1'],
    11,
    'Data!$B$6',
  ]);
  wb.tx('Delete', () => deleteRows(sheet, 1, 1));
  const [rules] = (await save()) as unknown[];
  // Row 2 held the first cell of the rule. The range closes up to B2:B5, and B2 in the formula
  // must go on to mean the rule's own cell instead of turning into an error, while $B$6 follows
  // its cell to $B$5.
  expect(rules).toEqual([['B2:B5', ['B2>$B$5']]]);
  // The deletion left the comment in B4. The row inserted on top of the copy puts it in B5 there,
  // which tells the two sheets apart.
  wb.tx('Copy', () => insertRows(copySheet(sheet, 1), 0, 1));
  // Called for the file it writes, which the next script reads; the report itself is not used.
  await save();
  const copied = await runPython(
    `import sys, openpyxl\nsheet = openpyxl.load_workbook(sys.argv[1])['Data (2)']\nprint(sheet['B5'].comment.author, sheet['B5'].comment.text)`,
    [saved],
  );
  expect(copied).toBe('Ann Check\n');
  // What comes from another sheet takes the place of the whole cell, as the file will say.
  wb.tx('Move', () => moveCells(wb.sheets[1]!, { r1: 30, c1: 0, r2: 30, c2: 0 }, sheet, { r: 3, c: 1 }));
  // The cell moved is the empty A31 of the copy, and it lands on B4, where the comment was.
  expect(sheet.comments).toEqual([]);
});

test('the formulas of a copied table mean the cells that are copied with it', () => {
  const wb = newWorkbook({});
  const sheet = wb.activeSheet;
  fill(sheet, { A1: 'Size', B1: 'Twice', A2: 1, A3: 2 });
  wb.tx('Table', () => addTable(sheet, parseRange('A1:B3')!, true));
  fill(sheet, { B2: '=Table1[[#This Row],[Size]]*2', B3: '=SUM(Table1[Size])' });
  // Gives the text of a formula in column B as if pasted four columns to the right, in F. `tables`
  // are those copied whole: references to them turn into plain cells first, so that these shift
  // along with the paste.
  const pasted = (r: number, tables: typeof sheet.tables) => {
    const formula = withoutTables(sheet.get(r, 1)!.f!, { sheet, r, c: 1 }, tables);
    return storedText(copiedFormula(formula, r, 5)!, r, 5);
  };
  // Column A of the table would land in column E, so the copies read from there and not from the
  // original table.
  expect([1, 2].map((r) => pasted(r, sheet.tables))).toEqual(['E2*2', 'SUM(E2:E3)']);
  // A single cell of it goes on to mean the table.
  expect(pasted(2, [])).toBe('SUM(Table1[Size])');
});

test('a copied formula follows what it refers to until it is pasted', () => {
  const wb = newWorkbook({});
  const sheet = wb.activeSheet;
  fill(sheet, { C2: '=A2*$B$1' });
  const cell = sheet.get(1, 2)!;
  wb.copied = [{ cell, at: { sheet, r: 1, c: 2 }, formula: cell.f! }];
  // Reads `wb.copied` anew on each call, as seen from C6, four rows below where the formula was
  // copied.
  const copied = () => wb.copied.map(({ formula }) => storedText(formula, 5, 2));
  wb.tx('Insert', () => insertRows(sheet, 0, 1));
  // The free A2 still means the same row two columns to the left, so it reads A6 in C6 before and
  // after the insertion. Only the fixed $B$1 shows that its cell went down a row.
  expect(copied()).toEqual(['A6*$B$2']);
  wb.history.undo();
  expect(copied()).toEqual(['A6*$B$1']);
});
