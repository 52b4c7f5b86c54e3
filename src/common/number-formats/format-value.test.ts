/*
 * Checks the formatting of values, the categories of codes and the change of decimals, first
 * against results written out by hand. The last test then writes a workbook with each code and
 * value crossed, lets LibreOffice turn it into text, and compares that and the xlsx library's own
 * formatter with `text`. It depends on `soffice`, while the others need no outside program.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import * as XLSX from '@e965/xlsx';
import { expect, test } from 'vitest';
import { tempDir } from '../../../test/support/home.ts';
import { convertOffice } from '../../../test/support/libreoffice.ts';
import { needs } from '../../../test/support/needs.ts';
import { builtinId, builtInFormats } from './built-in.ts';
import { category, decimals, isTimeOnly, withDecimals } from './format-kind.ts';
import { format, type FormatOptions, text } from './format-value.ts';
import type { CellValue } from './typed-input.ts';

const BUILTIN = builtInFormats('en');

// A number in the first place is an id to look up in `BUILTIN`, and a string is the code itself.
// The options matter only to the rows that give them.
test.each<[code: string | number, value: CellValue, expected: string, options?: FormatOptions]>([
  [4, -1234.5, '-1,234.50'],
  [7, -5, '($5.00)'],
  [11, 12345, '1.23E+04'],
  [12, 3, '3    '],
  [13, 0.333, '  1/3 '],
  [14, 60, '2/29/1900'],
  [14, 0, '1/1/1904', { date1904: true }],
  [18, 0, '12:00 AM'],
  [46, -0.5, '-12:00:00'],
  [47, 0.333, '5931.2'],
  [48, 12345, '12.3E+3'],
  [49, 1.5, '1.5'],
  ['# ??/100', 3.3, '3 30/100'],
  ['.00', 12.5, '12.50'],
  ['0;-0;;@', 0, ''],
  [';;;', -1, ''],
  ['0;-0;;@', 'text', 'text'],
  ['0;-0;;"<"@">"', true, '<TRUE>'],
  ['0', { e: '#N/A' }, '#N/A'],
  ['[$-F800]d', 45000, 'Wednesday, March 15, 2023'],
  ['[$-zh-CN]aaaa', 45000, '星期三'],
  ['gggee', 45000, '2023'],
  ['bbbb e gg', 45000, '2566 2023 '],
  ['[hh]:mm', 1.25, '30:00'],
  ['a/p h', 0.75, 'p 6'],
  ['[<5]"few";[<=9]"some";"many"', 7, 'some'],
  ['[Blue]General', 1234567891234, '1.23457E+12'],
  ['0_-', null, ''],
])('%s shows %j as %j', (code, value, expected, options) => {
  expect(text(typeof code === 'number' ? BUILTIN[code] : code, value, options)).toBe(expected);
});

test('on a Chinese page the numbers of East Asian formats mean Chinese ones', () => {
  const chinese = builtInFormats('zh-CN');
  expect([text(chinese[57], 45352), text(chinese[55], 0.604167), text(BUILTIN[57], 45352)]).toEqual([
    '2024年3月',
    '下午2时30分',
    '3/1/2024',
  ]);
  // A code without a match gives -1, and the Chinese code of id 57 is one of those here.
  expect([builtinId('m/d/yyyy'), builtinId('h:mm:ss'), builtinId('m/d/yy'), builtinId(chinese[57]!)]).toEqual([
    14, 21, -1, -1,
  ]);
});

test('a cell learns its colour, and where it may stretch', () => {
  // The pads for the brackets become a blank at either end of `text`, and the fill leaves no trace
  // there. Only `segs` still tells them apart, for a caller that knows how wide the cell is. The
  // colour belongs to the second section, so 1 gets none.
  expect(format('_($* 0.0_);[Color 10]-0', 1)).toEqual({
    text: ' $1.0 ',
    segs: [{ pad: '(' }, { s: '$' }, { fill: ' ' }, { s: '1.0' }, { pad: ')' }],
    color: null,
  });
  expect(format('0;[Color 10]-0', -1).color).toBe('#008000');
  // A negative day can't be written as a year, so the whole text turns to hashes and the flag is
  // set.
  expect(format('yyyy', -1)).toMatchObject({ text: '##########', hashes: true });
});

test('codes are sorted into the categories of a dialog', () => {
  const ids = { 5: 'Currency', 41: 'Accounting', 14: 'Date', 20: 'Time', 9: 'Percentage', 12: 'Fraction' };
  const more = { 11: 'Scientific', 49: 'Text', 2: 'Number', 0: 'General' };
  for (const [id, expected] of Object.entries({ ...ids, ...more })) {
    // The id is compared along with the category so that a failure names the format it comes from.
    expect([id, category(BUILTIN[Number(id)]!)]).toEqual([id, expected]);
  }
  expect([category('0 "kg"'), isTimeOnly('mm:ss'), isTimeOnly('m/d'), decimals('0.0#'), decimals('# ?/?')]).toEqual([
    'Custom',
    true,
    false,
    2,
    0,
  ]);
});

// The value is 1.25 in each row, but only "General" looks at it. The row with quotes shows that
// every numeric section changes, that the new place goes before the exponent, and that the text
// section stays.
test.each([
  ['0.00%', 1, '0.000%'],
  ['#,##0', 2, '#,##0.00'],
  ['0.00', -2, '0'],
  ['0.00', -1, '0.0'],
  ['"0.0"0_0;[Red]-0.0E+0;@', 1, '"0.0"0.0_0;[Red]-0.00E+0;@'],
  ['General', 1, '0.000'],
])('%s with %i decimals more is %s', (code, delta, expected) => {
  expect(withDecimals(code, delta, 1.25)).toBe(expected);
});

/**
 * Blanks and line breaks after a | belong to the separator, so a code in this list can't begin
 * with a blank, though it may hold or end with one. The doubled backslashes reach the formatter as
 * single ones.
 */
const CODES = `General|0|0.00|#,##0|#,##0.00|"$"#,##0_);\\("$"#,##0\\)|0%|0.00%|0.00E+00|##0.0E+0|# ?/?|# ??/??|# ?/8|@|
  m/d/yyyy|d-mmm-yy|mmm-yy|h:mm AM/PM|h:mm:ss|m/d/yyyy h:mm|mm:ss|[h]:mm:ss|dddd, mmmm d, yyyy|yyyy"年"m"月"d"日"|
  _(* #,##0.00_);_(* \\(#,##0.00\\);_(* "-"??_);_(@_)|#,##0 ;(#,##0)|0.0##|#.0#|000|000-00-0000|#,##0,|0.0,,"M"|.00|
  0.00#|0;-0;;@|0.00;[Red]-0.00|[$€-407] #,##0.00|[>=1000]0.0,"k";-0;0|"x" 0|0.0 "km/h"`.split(/\|\s*/);

const VALUES = [
  [0, 1, -1, 0.5, -0.5, 3.5, -3.25, 0.333, 0.1, 0.05, 0.75, 1.005, 2.675, 9.995, 12.3456, -12.3456, 99.995, 100],
  [999.5, 1000, 1234.5, -1234.5, 12_345, 123_456.789, 1_234_567.891, -12_345.678, 123_456_789_012, 1e15, 1e20],
  [0.0001, 0.000123456789, 0.25, 61, 36_526, 45_000.75, 45_291.25, 2_958_465, 0.9999, 1.5, -0.25],
].flat();

/** Where the two others agree with each other, and not with us. */
const OWN_WAYS: ((code: string, value: number, shown: string) => boolean)[] = [
  // No date lies before 1900 or after 9999.
  (_code, _value, shown) => shown === '##########',
  // 1.005 is rounded as it is written, also when it is shown as a percentage.
  (code, value) => code === '0%' && [1.005, 9.995].includes(value),
  // A small negative number keeps its sign.
  (_code, value, shown) => value < 0 && /^-[^1-9]*$/.test(shown),
  // Zero fills the places of an engineering format, and of a fraction with a fixed denominator.
  (code, value) => (code === '##0.0E+0' && value === 0) || (code === '# ?/8' && Math.abs(value) < 1 / 16),
];

test('40 formats show 40 values as other programs do', async (context) => {
  needs(context, 'soffice');
  const sheet: XLSX.WorkSheet = {
    '!ref': XLSX.utils.encode_range({ c: 0, r: 0 }, { c: CODES.length, r: VALUES.length }),
  };
  // Codes run across and values down. Each cell carries the bare number with its code, so the
  // other program has to do the formatting itself.
  CODES.forEach((z, c) => VALUES.forEach((v, r) => (sheet[XLSX.utils.encode_cell({ c, r })] = { t: 'n', v, z })));
  // A number or date too long for its column would come out as hashes, so the columns are made
  // wide.
  sheet['!cols'] = CODES.map(() => ({ wch: 60 }));
  const book = XLSX.utils.book_new(sheet, 'Formats');
  const file = join(tempDir(), 'formats.xlsx');
  writeFileSync(file, XLSX.write(book, { type: 'buffer', bookType: 'xlsx' }) as Uint8Array);
  // Character 9, the tab, parts the fields and 34, the double quote, may enclose them. The
  // splitting and unquoting below rely on both.
  const [csv] = await convertOffice([file], 'csv:Text - txt - csv (StarCalc):9,34,76');
  const rows = readFileSync(csv!, 'utf8')
    .split('\n')
    .map((row) => row.split('\t'));

  // Collects every difference instead of stopping at the first, so a failure lists code, value and
  // all three results. Agreement with one of the two programs is enough, and otherwise one of
  // `OWN_WAYS` must account for it.
  const unlike = CODES.flatMap((code, c) =>
    VALUES.flatMap((value, r) => {
      const shown = text(code, value);
      const office = rows[r]![c]!.replace(/^"(.*)"$/, '$1').replaceAll('""', '"');
      const browser = XLSX.SSF.format(code, value);
      const explained = [office, browser].includes(shown) || OWN_WAYS.some((isOwn) => isOwn(code, value, shown));
      return explained ? [] : [{ code, value, shown, office, browser }];
    }),
  );
  // The two lengths guard the lists: a | lost or added among the codes would change the first.
  expect([CODES.length, VALUES.length, unlike]).toEqual([40, 40, []]);
});
