/*
 * Checks where sums are placed and which cells they add, for selected columns and rows with text
 * in the way.
 */
import { expect, test } from 'vitest';
import { Cell } from '../model/cell.ts';
import { cellName, parseRange, rangeName } from '../model/ranges.ts';
import { newWorkbook } from '../read/open-workbook.ts';
import { sumsOf } from './sum-command.ts';

test.each([
  ['A1:A2', 'A4', 'A1:A2'],
  ['A1:A4', 'A4', 'A1:A3'],
  ['A1:B1', 'D1', 'A1:B1'],
])('the sum of %s goes to %s, over no other cell', (selected, place, added) => {
  const sheet = newWorkbook({}).activeSheet;
  sheet.wb.tx('Type', () => {
    // A3 holds text, so the column's sum moves on to A4; likewise C1 sends the row's sum to D1.
    for (const [r, text] of [1, 2, 'Note'].entries()) sheet.put(r, 0, new Cell(text));
    for (const [i, text] of [3, 'kg'].entries()) sheet.put(0, i + 1, new Cell(text));
  });
  const [sum] = sumsOf(sheet, parseRange(selected)!);
  expect([cellName(sum!.r, sum!.c), rangeName(sum!.of)]).toEqual([place, added]);
});
