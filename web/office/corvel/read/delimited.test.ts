/*
 * Checks how text files with separators are read: which fields become numbers or days, and that
 * saving an unedited file gives back the same text.
 */
import { expect, test } from 'vitest';
import { shownText } from '../model/shown-text.ts';
import { delimitedText } from '../write/delimited.ts';
import { readDelimited } from './delimited.ts';

const read = (text: string) => readDelimited(new TextEncoder().encode(text), { name: 'list.csv', type: 'csv' });
const values = (text: string, r = 0) => read(text).activeSheet.rows[r]?.cells.map((cell) => cell?.v ?? null);

test('amounts and days of a text file can be counted with, and numbers that are names stay as they are', () => {
  // Leading zeros mark a name, and February has no 30th day, so these two stay text. 46,053 is the
  // day number of 2026-01-31.
  expect(values('"1,234.56",2026-01-31,"-1,200",00123,2026-02-30')).toEqual([
    1234.56,
    46_053,
    -1200,
    '00123',
    '2026-02-30',
  ]);
  // Here a comma may begin the decimals.
  expect(values('a;b;c\n"1,234";1,234.50;1.234,50', 1)).toEqual(['1,234', 1234.5, '1.234,50']);
  const { activeSheet } = read('"1,234.56",2026-01-31');
  expect([0, 1].map((c) => shownText(activeSheet, 0, c))).toEqual(['1,234.56', '2026-01-31']);
});

test.each(['a,b,c\n1,,\n"2,000.0",2026-01-31,\n', 'a;b\r\n1\r\n2;3;4', 'sep=;\na;b\n'])(
  'the text file %j is saved with all its fields, also the empty ones at the end of lines',
  (text) => {
    const { activeSheet, delimited } = read(text);
    // Compares the exact characters, so quotes, line ends, lines of unequal length and a missing
    // last line end all have to survive.
    expect(delimited && delimitedText(activeSheet, delimited)).toBe(text);
  },
);
