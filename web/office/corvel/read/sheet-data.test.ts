/*
 * Checks `SheetDataReader` on small pieces of markup, above all at the limits of a sheet and for
 * array formulas whose cells the file leaves out.
 */
import { expect, test } from 'vitest';
import { SheetDataReader } from './sheet-data.ts';

/**
 * The cell's name decides the column and the row's own number decides the row, so both are given.
 */
const read = (row: number, cell: string) => {
  const text = `<sheetData><row r="${row}"><c r="${cell}"><v>1</v></c></row></sheetData>`;
  return new SheetDataReader(text, []).rows(0, text.length);
};

test('a cell lies within the sheet, or the file is damaged', () => {
  // The last cell there is: row 1,048,576 and column XFD have the indexes 1,048,575 and 16,383.
  expect(read(1_048_576, 'XFD1048576')[1_048_575]?.cells[16_383]?.v).toBe(1);
  expect(() => read(1_048_577, 'A1048577')).toThrow('damaged');
  expect(() => read(1, 'XFE1')).toThrow('damaged');
});

test('an array formula has all its cells, also where the file has only the first', () => {
  // Row 2 lacks B2 and row 3 is missing entirely, so both have to be created.
  const rows = ['<c r="B1"><f t="array" ref="B1:B3">A1:A3*2</f></c>', '<c r="A2"><v>1</v></c>'];
  const text = rows.map((cells, r) => `<row r="${r + 1}">${cells}</row>`).join('');
  const [first, ...others] = new SheetDataReader(text, []).rows(0, text.length);
  const formula = first?.cells[1]?.f;
  expect(others.map((row) => row?.cells[1]?.f)).toEqual([formula, formula]);
});

test('results that a damaged file spreads over the whole sheet are those of one cell until they are worked out', () => {
  const text =
    '<sheetData><row r="1"><c r="A1" cm="1"><f t="array" ref="A1:XFD1048576">{1;2}</f></c></row></sheetData>';
  const [row] = new SheetDataReader(text, []).rows(0, text.length);
  // `cm` marks the formula as spilling, and its range exceeds `MOST_RESULTS`, so it shrinks to A1.
  expect(row?.cells[0]?.f).toMatchObject({ array: { r1: 0, c1: 0, r2: 0, c2: 0 }, spills: true });
});
