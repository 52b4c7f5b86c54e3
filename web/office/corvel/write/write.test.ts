/*
 * Checks that workbooks survive being opened, changed and saved. A Python script makes two books
 * and LibreOffice converts the first into a third; the tests share them through the list of files.
 * Each book is read from its zipped package into a model, edited inside named transactions, and
 * written back to a package whose parts are compared with the opened ones. Some tests first wait
 * for the calculator, because results reach dependent cells after the edit. The later tests hand
 * the saved file to openpyxl or LibreOffice, so that the writer is not judged by its own reader
 * alone.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { convertOffice, runPython } from '../../../../test/support/libreoffice.ts';
import { withParts } from '../../../../test/support/office-files.ts';
import { needs } from '../../../../test/support/needs.ts';
import { formats } from '../../suite/package/formats.ts';
import { open, type SourcePackage } from '../../suite/package/source-package.ts';
import { write } from '../../suite/package/zip.ts';
import { edited } from '../../suite/source/origins.ts';
import { addRule, clearRules, deleteRule } from '../data/conditional-rules.ts';
import { ConditionalResults } from '../grid/conditional.ts';
import { Cell } from '../model/cell.ts';
import { Sheet, type Workbook } from '../model/workbook.ts';
import { calculated } from '../read/open-workbook.ts';
import { readWorkbook } from '../read/workbook.ts';
import { newPackage } from './new-workbook.ts';
import { writeWorkbook } from './workbook.ts';

beforeEach((context) => needs(context, 'soffice', 'openpyxl'));

/** What a firm's workbook holds after some years, by two libraries and by LibreOffice. */
const BOOKS = `
import sys, xlsxwriter
from openpyxl import Workbook
from openpyxl.comments import Comment
from openpyxl.formatting.rule import CellIsRule, DataBarRule
from openpyxl.styles import Font, PatternFill, Border, Side, Alignment
from openpyxl.workbook.defined_name import DefinedName
from openpyxl.worksheet.datavalidation import DataValidation
from openpyxl.worksheet.table import Table
book = Workbook()
sheet = book.active
sheet.title = 'Sales & more'
for row in [['Month', 'Sales', 'Paid'], ['May', 3, True], ['June', 5, False], ['Sum', '=SUM(B2:B3)', None], [' 年度 ', '001', '#N/A']]:
    sheet.append(row)
sheet['A1'].comment = Comment('Check this', 'Ann')
sheet['A1'].font = Font(bold=True, color='FF0000')
sheet['B2'].number_format = '#,##0.000 "pcs"'
sheet['B3'].border = Border(bottom=Side(style='double'))
sheet['B3'].alignment = Alignment(horizontal='center', wrap_text=True)
sheet.conditional_formatting.add('B2:B3', CellIsRule(operator='greaterThan', formula=['4'], fill=PatternFill(bgColor='FF0000')))
sheet.conditional_formatting.add('B2:B4', DataBarRule(start_type='min', end_type='max', color='638EC6'))
check = DataValidation(type='list', formula1='"Yes,No"'); check.add('C2:C9'); sheet.add_data_validation(check)
sheet.merge_cells('E1:F2')
sheet['E1'].hyperlink = 'https://example.org/'
sheet.freeze_panes = 'B2'
sheet.row_dimensions[3].hidden = True
sheet.column_dimensions['A'].width = 20
sheet.add_table(Table(displayName='Sales', ref='A1:C3'))
book.create_sheet('Second')['A1'] = "='Sales & more'!B4*2"
book['Second']['C1'] = '=A1*{1;2;3}'
book['Second'].formula_attributes['C1'] = {'t': 'array', 'ref': 'C1:C3'}
book.defined_names.add(DefinedName('Total', attr_text="'Sales & more'!$B$4")) if hasattr(book.defined_names, 'append') is False else book.defined_names.append(DefinedName('Total', attr_text="'Sales & more'!$B$4"))
book.save(sys.argv[1])

book = xlsxwriter.Workbook(sys.argv[2])
sheet = book.add_worksheet('Data')
bold = book.add_format({'bold': True})
for r in range(40):
    sheet.write(r, 0, 'Row %d' % r)
    sheet.write_number(r, 1, r / 7)
    sheet.write_formula(r, 2, '=B%d*2' % (r + 1), bold, r / 7 * 2)
sheet.write_rich_string('E1', 'plain ', bold, 'bold')
sheet.write_array_formula('E3:E5', '{=B1:B3*2}')
sheet.write_dynamic_array_formula('F3:F5', '=UNIQUE(B1:B3)')
sheet.conditional_format('B1:B9', {'type': 'data_bar', 'bar_solid': True, 'data_bar_2010': True})
sheet.set_column('C:D', 14, None, {'level': 1})
chart = book.add_chart({'type': 'column'})
chart.add_series({'values': '=Data!$B$1:$B$9'})
sheet.insert_chart('H2', chart)
book.close()
`;

/**
 * Filled once before the tests, which pick books by place: 0 is the openpyxl book, 1 the
 * xlsxwriter book, 2 the LibreOffice conversion of book 0. Tests that name cells of one book
 * depend on this order.
 */
let files: string[] = [];

// The script must have finished before the conversion starts, because LibreOffice reads the first
// file it writes. The paths in the list reach the script as its first and second arguments, in
// that order.
beforeAll(async () => {
  const dir = tempDir();
  const made = [join(dir, 'openpyxl.xlsx'), join(dir, 'xlsxwriter.xlsx')];
  await runPython(BOOKS, made);
  files = [...made, ...(await convertOffice([made[0]!], 'xlsx'))];
});

/**
 * Reads the model without starting any calculation; tests that need formula results wrap the
 * outcome in calculated().
 */
const openBook = async (file: string): Promise<Workbook> => readWorkbook(await open(readFileSync(file)));

/**
 * Zips the written files and opens the bytes again, so comparisons see what would land on disk and
 * not the writer's objects in memory.
 */
async function save(wb: Workbook): Promise<SourcePackage> {
  const archive = await write(writeWorkbook(wb, formats.xlsx!).files);
  return open(new Uint8Array(await archive.arrayBuffer()));
}

/** The package's own lists may be laid out anew. */
const isContent = (name: string) => !/Types\]|\.rels$/.test(name);

/**
 * Names are gathered from both packages, so a part that was added or dropped on saving is looked
 * at as well as one whose text differs. An empty list means that the content is the same.
 */
const changedParts = (before: SourcePackage, after: SourcePackage): string[] =>
  [...new Set([...before.names, ...after.names])].filter(
    (name) => isContent(name) && before.text(name) !== after.text(name),
  );

/** Namespaces may be declared once for all instead of at each element. */
const rowsOf = (pkg: SourcePackage, part: string): string[] =>
  pkg
    .text(part)!
    .replaceAll(/ xmlns:\w+="[^"]*"/g, '')
    .split(/(?=<row |<\/sheetData>)/);

test('a workbook that was only opened, or changed and undone, is saved byte for byte', async () => {
  for (const file of files) {
    const wb = await openBook(file);
    expect(changedParts(wb.pkg!, await save(wb))).toEqual([]);
    const sheet = wb.sheets[0]!;
    // The four edits form one transaction, so the single undo below must take back all of them: a
    // new text in B2, a cell in J100 far outside the used area, a row height and the emptied
    // merges. A leftover empty row or cell would show up as a changed sheet part.
    wb.tx('Type', () => {
      sheet.put(1, 1, new Cell('new text', sheet.styleNumber(1, 1)));
      sheet.put(99, 9, new Cell(1));
      sheet.setRow(2, 'height', 40);
      wb.history.set(sheet, 'merges', []);
    });
    wb.history.undo();
    expect(changedParts(wb.pkg!, await save(wb))).toEqual([]);
  }
});

test('formulas that another program has left without results get them on opening', async () => {
  // openpyxl stores formulas without results, so the values must come from the calculator, which
  // is given time to settle before they are read.
  const wb = calculated(await openBook(files[0]!));
  await wb.calculator?.settled();
  // B4 on the first sheet is SUM(B2:B3) = 3 + 5 = 8, and A1 on the second doubles it to 16. This
  // also proves that a reference to a quoted sheet name with an ampersand in it is followed.
  expect(wb.sheets.map((sheet, i) => sheet.get(i === 0 ? 3 : 0, i === 0 ? 1 : 0)?.v)).toEqual([8, 16]);
  // The array formula in C1:C3 multiplies that 16 by {1;2;3}, so one formula has to fill three
  // cells.
  expect([0, 1, 2].map((r) => wb.sheets[1]?.get(r, 2)?.v)).toEqual([16, 32, 48]);
});

test('with one cell changed, only its row and what depends on it are written', async () => {
  for (const file of files) {
    const wb = calculated(await openBook(file));
    const sheet = wb.sheets[0]!;
    // The cell keeps its style number, which leaves the value as the one difference in B2.
    wb.tx('Type', () => sheet.put(1, 1, new Cell(7.25, sheet.styleNumber(1, 1))));
    await wb.calculator?.settled();
    const after = await save(wb);
    // Splitting in front of each row tag keeps the tag with its row. Piece 0 is whatever precedes
    // the first row, and the last piece begins where the sheet data ends, so text outside the rows
    // is compared too.
    const [old, rows] = [rowsOf(wb.pkg!, sheet.part!), rowsOf(after, sheet.part!)];
    const changed = rows.filter((row, i) => row !== old[i]);
    // The first difference must be row 2 itself. A change ahead of the rows would sit at the front
    // of the list and fail here.
    expect(changed[0]).toMatch(/^<row r="2"[^]*<v>7.25<\/v>/);
    // The sum of the column, or the arrays that are made of it.
    for (const row of changed.slice(1)) expect(row).toMatch(/>SUM\(B2:B3\)<| r="[EF][345]"/);
  }
});

test('old rules make room for a new one, and keep what only newer programs know of them', async () => {
  // The icon rule shows nothing from 0 upwards and the star with id 2 from 1 upwards. The second
  // rule shares its range, so that one of the two can be deleted later while the other stays.
  const stars = `<x14:conditionalFormatting xmlns:xm="http://schemas.microsoft.com/office/excel/2006/main"><x14:cfRule type="iconSet" priority="2" id="{A}"><x14:iconSet iconSet="3Stars" custom="1"><x14:cfvo type="num"><xm:f>0</xm:f></x14:cfvo><x14:cfvo type="num"><xm:f>1</xm:f></x14:cfvo><x14:cfIcon iconSet="NoIcons" iconId="0"/><x14:cfIcon iconSet="3Stars" iconId="2"/></x14:iconSet></x14:cfRule><x14:cfRule type="expression" priority="3" id="{B}"><xm:f>B1&gt;5</xm:f></x14:cfRule><xm:sqref>B1:B9</xm:sqref></x14:conditionalFormatting>`;
  // The xlsxwriter book is needed here: its 2010 data bar brings the x14 block whose closing tag
  // is the place of insertion.
  const bytes = await withParts(files[1]!, {
    'xl/worksheets/sheet1.xml': (xml) =>
      xml.replace('</x14:conditionalFormattings>', `${stars}</x14:conditionalFormattings>`),
  });
  const wb = calculated(readWorkbook(await open(bytes)));
  const [sheet] = wb.sheets as [Sheet];
  const results = () => new ConditionalResults(sheet);
  // Column B holds the row index divided by 7. Row 0 gives 0, which falls to the empty icon, while
  // row 8 gives about 1.14 and passes the limit of 1.
  expect([0, 8].map((r) => results().at(r, 1, sheet.get(r, 1))?.icon)).toEqual([
    undefined,
    { set: '3Stars', index: 2 },
  ]);
  const text = async () => (await save(wb)).text(sheet.part!)!.replaceAll(/ xmlns:\w+="[^"]*"/g, '');
  const before = await text();
  wb.tx('Add', () => addRule(sheet, [{ r1: 0, c1: 0, r2: 3, c2: 0 }], { type: 'duplicateValues' }));
  // Adds one to the priority of ordinary and x14 rules alike, so the icon rule goes from 2 to 3.
  // It matches a single digit, which fits priorities below 10.
  const later = (xml: string) =>
    xml.replaceAll(/(?<=<(?:x14:)?cfRule [^>]*priority=")\d/g, (digit) => String(Number(digit) + 1));
  const added =
    '<conditionalFormatting sqref="A1:A4"><cfRule type="duplicateValues" priority="1"/></conditionalFormatting>';
  // With the new rule cut out, the sheet must equal the old text with shifted priorities; nothing
  // else in it may move.
  expect((await text()).replace(added, '')).toBe(later(before));

  wb.tx('Delete', () => {
    // The format with more than one rule is the inserted pair, and its second rule is the
    // expression.
    const format = sheet.conditional.find(({ rules }) => rules.length > 1)!;
    deleteRule(sheet, format, format.rules[1]!);
  });
  const left = await text();
  expect([left.includes('3Stars'), left.includes('B1&gt;5')]).toEqual([true, false]);

  wb.tx('Rule', () => addRule(sheet, [{ r1: 0, c1: 0, r2: 8, c2: 0 }], { type: 'expression', formulas: ['B1>1'] }));
  // Clearing A1:A4 cuts A1:A9 down to A5:A9. The formula is relative to the first cell of the
  // range, so B1 must become B5 for each remaining cell to keep testing its own neighbour.
  wb.tx('Clear', () => clearRules(sheet, [{ r1: 0, c1: 0, r2: 3, c2: 0 }]));
  expect(sheet.conditional.at(-1)).toMatchObject({ ranges: [{ r1: 4 }], rules: [{ formulas: ['B5>1'] }] });
});

test('other programs read what was changed and added', async () => {
  const wb = await openBook(files[0]!);
  const [sales, second] = wb.sheets as [Sheet, Sheet];
  const { history } = wb;
  wb.tx('Many things', () => {
    const style = wb.styles.changed(0, {
      font: { b: true, color: { rgb: '#00FF00' } },
      fill: { pattern: 'solid', fg: { rgb: '#FFFF00' } },
      code: '0.00 "€"',
      align: { h: 'right', rotation: -45 },
    });
    // XML 1.0 cannot hold the character U+0001, so it is written as the escape _x0001_, which
    // openpyxl hands back undecoded below.
    sales.put(6, 0, new Cell('a <b> & c\u0001', style));
    // The stored result agrees with the formula: (3 + 5) / 24 = 1/3.
    sales.put(6, 1, new Cell(1 / 3, style, { text: 'SUM(B2:B3)/24', r: 6, c: 1 }));
    sales.put(6, 2, new Cell({ e: '#DIV/0!' }));
    history.set(sales, 'merges', [...sales.merges, { r1: 9, c1: 0, r2: 10, c2: 3 }]);
    // Keeps one conditional format and moves it to B2:B6, so exactly one range may be read back.
    history.set(
      sales,
      'conditional',
      sales.conditional.slice(0, 1).map((format) => edited(format, { ranges: [{ r1: 1, c1: 1, r2: 5, c2: 1 }] })),
    );
    history.set(sales, 'view', { ...sales.view, frozen: { rows: 3, columns: 0 } });
    history.set(sales, 'links', [
      ...sales.links,
      { range: { r1: 4, c1: 0, r2: 4, c2: 0 }, url: 'https://example.com/?a=1&b=2' },
    ]);
    history.set(sales, 'columns', [...sales.columns, { c1: 3, c2: 4, width: 31, customWidth: true }]);
    history.set(sales, 'page', { ...sales.page, landscape: true, fit: { width: 1, height: 0 } });
    // The new sheet belongs to the workbook only once the list of sheets is set below, which also
    // puts it first.
    const third = new Sheet(wb, 'Third');
    third.put(0, 0, new Cell('here'));
    // Table names must be unique within a workbook, hence the new id and name on the copy.
    history.set(third, 'tables', [{ ...sales.tables[0]!, id: 9, name: 'Other' }]);
    history.set(second, 'name', '第二');
    history.set(wb, 'sheets', [third, sales, second]);
    // The file format ties a local name to its sheet by position, and this sheet has just moved
    // from second to third place.
    history.set(wb, 'names', [...wb.names, { name: 'Local', text: '$A$1', sheet: second }]);
  });
  const file = join(tempDir(), 'changed.xlsx');
  writeFileSync(file, new Uint8Array(await (await write(writeWorkbook(wb, formats.xlsx!).files)).arrayBuffer()));
  const read = await runPython(
    `
import json, sys
from openpyxl import load_workbook
book = load_workbook(sys.argv[1])
sheet = book['Sales & more']
print(json.dumps([
  book.sheetnames, [sheet[name].value for name in ['A2', 'A7', 'B7', 'C7', 'A5', 'B5']], book['Third']['A1'].value,
  sheet['A7'].font.b, sheet['A7'].font.color.rgb, sheet['A7'].fill.fgColor.rgb, sheet['B7'].number_format, sheet['A7'].alignment.textRotation,
  sorted(str(r) for r in sheet.merged_cells.ranges), [str(f.sqref) for f in sheet.conditional_formatting], sheet.freeze_panes,
  sheet['A5'].hyperlink.target, sheet['E1'].hyperlink.target, sheet.column_dimensions['D'].width, sheet.page_setup.orientation,
  list(sheet.tables), list(book['Third'].tables), sheet['A1'].comment.text, [str(v.sqref) for v in sheet.data_validations.dataValidation],
], ensure_ascii=False))`,
    [file],
  );
  // Some values return in the file's own terms: colours gain an opaque alpha in front, a rotation
  // of -45 is stored as 90 + 45 = 135, and three frozen rows make A4 the first scrolling cell. The
  // text 001 must not turn into a number.
  expect(JSON.parse(read)).toEqual([
    ['Third', 'Sales & more', '第二'],
    ['May', 'a <b> & c_x0001_', '=SUM(B2:B3)/24', '#DIV/0!', ' 年度 ', '001'],
    'here',
    true,
    'FF00FF00',
    'FFFFFF00',
    '0.00 "€"',
    135,
    ['A10:D11', 'E1:F2'],
    ['B2:B6'],
    'A4',
    'https://example.com/?a=1&b=2',
    'https://example.org/',
    31,
    'landscape',
    ['Sales'],
    ['Other'],
    'Check this',
    ['C2:C9'],
  ]);
  // The CSV holds the first sheet alone, so this also confirms the new sheet order.
  const [csv] = await convertOffice([file], 'csv');
  expect(readFileSync(csv!, 'utf8')).toBe('here\n');
});

test('a column that only has a format is as wide as the others of its sheet', async () => {
  const wb = readWorkbook(newPackage());
  const [sheet] = wb.sheets as [Sheet];
  wb.tx('Format', () => {
    wb.history.set(sheet, 'columnWidth', 20);
    // The column carries a style but no width of its own, so after the round trip it must report
    // the sheet's 20.
    wb.history.set(sheet, 'columns', [{ c1: 1, c2: 1, s: wb.styles.changed(0, { code: '0%' }) }]);
  });
  const bytes = await (await write(writeWorkbook(wb, formats.xlsx!).files)).arrayBuffer();
  expect(readWorkbook(await open(new Uint8Array(bytes))).sheets[0]?.column(1)?.width).toBe(20);
});

test('a workbook made from nothing is a sound file', async () => {
  const wb = readWorkbook(newPackage());
  const [sheet] = wb.sheets;
  wb.tx('Type', () => sheet?.put(2, 1, new Cell('first')));
  const file = join(tempDir(), 'new.xlsx');
  writeFileSync(file, new Uint8Array(await (await write(writeWorkbook(wb, formats.xlsx!).files)).arrayBuffer()));
  const [csv] = await convertOffice([file], 'csv');
  // The text stands in B3: two empty rows come first, and the comma before it is the empty column
  // A.
  expect(readFileSync(csv!, 'utf8')).toBe(',\n,\n,first\n');
});
