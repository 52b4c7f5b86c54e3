/*
 * Checks that matching over whole columns gives right results when empty cells pass, and that it
 * reads few cells for it. The reader counts its calls and offers no lists of rows, so the scan of
 * the used part is what runs.
 */
import { expect, it } from 'vitest';
import { Cell, type CellValue } from '../../model/cell.ts';
import { LAST_ROW } from '../../model/ranges.ts';
import { Sheet, Workbook } from '../../model/workbook.ts';
import { type CellReader, Ref } from '../values.ts';
import { condition, countMatches, eachMatch } from './criteria.ts';

it('adds up and counts in whole columns where empty cells pass too without reading them to their ends', () => {
  const sheet = new Sheet(new Workbook(), 'One');
  ['x', 'y', 'x'].forEach((text, r) => (sheet.row(r).cells[0] = new Cell(text)));
  sheet.row(4).cells[1] = new Cell(7);
  let reads = 0;
  const value: CellReader['value'] = (_, r, c) => {
    reads++;
    return sheet.get(r, c)?.v ?? null;
  };
  const column = (c: number) => new Ref([{ sheet, r1: 0, c1: c, r2: LAST_ROW, c2: c }], { value, each: () => {} });
  const found: CellValue[] = [];
  eachMatch([condition(column(0), '<>x')], (r) => found.push(column(1).get(r, 0)), column(1));
  expect(found).toEqual([null, null, 7]);
  // Rows 0 and 2 fail by their "x" and row 4 by its 7, hence three less than the full column.
  expect(countMatches([condition(column(0), '<>x'), condition(column(1), '<>7')])).toBe(LAST_ROW + 1 - 3);
  expect(reads).toBeLessThan(40);
});
