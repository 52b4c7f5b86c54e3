/*
 * Checks the reading of old workbooks from end to end, against a file that LibreOffice makes. A
 * Python script writes an .xlsx, the test puts a group into its drawing, and LibreOffice converts
 * it to .xls for readXls. The result is then written as .xlsx and opened again, and the same
 * checks run on both workbooks, so a failure may lie in reading or in saving.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../../../../test/support/home.ts';
import { convertOffice, runPython } from '../../../../../test/support/libreoffice.ts';
import { withParts } from '../../../../../test/support/office-files.ts';
import { needs } from '../../../../../test/support/needs.ts';
import type { ChartRecord } from '../../../suite/charts/model.ts';
import { formats } from '../../../suite/package/formats.ts';
import { open } from '../../../suite/package/source-package.ts';
import { write } from '../../../suite/package/zip.ts';
import { hexOf } from '../../model/colors.ts';
import { calculated, openWorkbook } from '../../read/open-workbook.ts';
import { writeWorkbook } from '../../write/workbook.ts';
import { readXls } from './read-xls.ts';

/**
 * One sheet with a bit of everything that the checks ask for. Its values come back below: bottom
 * border 6 as double, the white font as #FFFFFF, the unlocked money format as locked: false.
 */
const BOOK = `
import sys, xlsxwriter
book = xlsxwriter.Workbook(sys.argv[1])
sheet = book.add_worksheet('Sales & more')
head = book.add_format({'bold': True, 'font_color': 'white', 'bg_color': '#4472C4', 'bottom': 6, 'align': 'center', 'font_name': 'Arial', 'font_size': 14})
money = book.add_format({'num_format': '#,##0.00', 'locked': False})
for c, text in enumerate(['Month', 'Sales']): sheet.write(0, c, text, head)
for r, row in enumerate([['May', 3], ['June', 5], ['July', 8]]): sheet.write(r + 1, 0, row[0]); sheet.write(r + 1, 1, row[1], money)
sheet.write_formula('B5', '=SUM(B2:B4)', money, 16)
sheet.write_rich_string('D1', 'plain ', book.add_format({'bold': True}), 'bold')
sheet.conditional_format('B2:B4', {'type': 'cell', 'criteria': '>', 'value': 4, 'format': book.add_format({'bg_color': 'red'})})
sheet.data_validation('A2:A9', {'validate': 'list', 'source': ['Yes', 'No']})
sheet.insert_textbox('H3', 'Hello')
sheet.set_landscape()
sheet.write_comment('A2', 'Check')
chart = book.add_chart({'type': 'bar', 'subtype': 'stacked'})
chart.add_series({'name': "='Sales & more'!$B$1", 'categories': "='Sales & more'!$A$2:$A$4", 'values': "='Sales & more'!$B$2:$B$4"})
chart.add_series({'values': "='Sales & more'!$B$2:$B$4"})
chart.set_title({'name': 'By month'})
sheet.insert_chart('D5', chart)
book.close()
`;

test('an old workbook brings its looks, rules, drawings and charts along, and keeps them when it is saved anew', async (context) => {
  needs(context, 'soffice', 'openpyxl');
  const source = join(tempDir(), 'old.xlsx');
  await runPython(BOOK, [source]);
  const box = (x: number) => `<a:xfrm><a:off x="${x}" y="0"/><a:ext cx="1000000" cy="500000"/></a:xfrm>`;
  // The script makes a single text box. It is put twice into a group here, so that the file has
  // nested shapes to read.
  const grouped = await withParts(source, {
    'xl/drawings/drawing1.xml': (xml) =>
      xml.replace(/<xdr:sp .*?<\/xdr:sp>/s, (shape) => {
        // Both copies need their own id and place, as the shape they are made from has just one of
        // each.
        const at = (id: number, x: number) =>
          shape.replace(/<a:xfrm>.*?<\/a:xfrm>/s, box(x)).replace(/(<xdr:cNvPr id=")\d+/, `$1${id}`);
        // The inner space is as large as the group itself, so members keep their size: two boxes
        // of 1000000 side by side fill 2000000.
        const space =
          '<a:off x="0" y="0"/><a:ext cx="2000000" cy="500000"/><a:chOff x="0" y="0"/><a:chExt cx="2000000" cy="500000"/>';
        return `<xdr:grpSp><xdr:nvGrpSpPr><xdr:cNvPr id="20" name="Two"/><xdr:cNvGrpSpPr/></xdr:nvGrpSpPr><xdr:grpSpPr><a:xfrm>${space}</a:xfrm></xdr:grpSpPr>${at(21, 0)}${at(22, 1_000_000)}</xdr:grpSp>`;
      }),
  });
  writeFileSync(source, grouped);
  const [file = ''] = await convertOffice([source], 'xls');
  const { wb: old, losses } = await readXls(new Uint8Array(readFileSync(file)), { language: 'en' });
  // An object that was dropped on the way would be listed here, even if the checks below didn't
  // miss it.
  expect(losses).toEqual([]);
  // Formulas are calculated before writing, and the saved copy goes through the normal .xlsx
  // reader, not through readXls.
  const archive = await write(writeWorkbook(calculated(old), formats.xlsx!).files);
  const saved = openWorkbook(await open(new Uint8Array(await archive.arrayBuffer())), {});
  for (const wb of [old, saved]) {
    const [sheet] = wb.sheets;
    const head = sheet!.styleOf(0, 1);
    expect(head).toMatchObject({ font: { name: 'Arial', sz: 14, b: true }, align: { h: 'center' } });
    expect([hexOf(wb, head.font.color), head.border.bottom?.style]).toEqual(['#FFFFFF', 'double']);
    expect(sheet!.styleOf(2, 1)).toMatchObject({ code: '#,##0.00', locked: false });
    // Compares just text and boldness, as the runs may carry further font properties that differ
    // between the two workbooks.
    expect(sheet!.get(0, 3)?.rich?.runs.map(({ text, font }) => [text, font?.b ?? false])).toEqual([
      ['plain ', false],
      ['bold', true],
    ]);
    expect(sheet!.conditional[0]).toMatchObject({ rules: [{ operator: 'greaterThan', formulas: ['4'] }] });
    expect(sheet!.validations[0]).toMatchObject({ type: 'list', formulas: ['"Yes,No"'] });
    expect([sheet!.page.landscape, sheet!.comments[0]?.text]).toEqual([true, 'Check']);
    // Sorted, since the order of the objects doesn't matter here. The note on A2 has to show up
    // among the comments and not as a third drawing.
    expect(sheet!.drawing.map(({ object }) => object.kind).sort()).toEqual(['chart', 'group']);
    const group = sheet!.drawing.flatMap(({ object }) => (object.kind === 'group' ? object : []))[0]!;
    const texts = group.items.map((item) => item.kind === 'shape' && item.text?.paragraphs[0]?.runs[0]?.text);
    expect(texts).toEqual(['Hello', 'Hello']);
    // Places are compared as shares of the group's space, because its units may change on the way.
    // The left box starts at 0.0, the right one at 0.5, and each is 0.5 wide.
    const [left, right] = group.items.map(({ x, w }) => [(x - group.inner.x) / group.inner.w, w / group.inner.w]);
    expect([left, right].flat().map((share) => share!.toFixed(1))).toEqual(['0.0', '0.5', '0.5', '0.5']);
  }
  // Looked at in the old workbook alone, so the loop's check of the kinds is all that covers the
  // chart after saving.
  const chart = old.sheets[0]!.drawing.flatMap(({ object }) => (object.kind === 'chart' ? object.chart : []))[0];
  expect(chart).toMatchObject({
    kind: 'barStacked',
    title: 'By month',
    series: [{ refs: { vals: "'Sales & more'!$B$2:$B$4", name: "'Sales & more'!$B$1" } }, { refs: {} }],
  } satisfies Partial<Record<keyof ChartRecord, unknown>>);
});
