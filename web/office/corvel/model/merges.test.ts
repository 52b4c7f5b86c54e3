/*
 * Checks how selections and the writing place behave around merged cells, using plain objects that
 * hold nothing but merges.
 */
import { expect, test } from 'vitest';
import { activeCell, withMerges } from './merges.ts';
import { LAST_COLUMN, LAST_ROW } from './ranges.ts';

test('a column under a merged title is selected alone, and writing begins below the title', () => {
  const title = { r1: 0, c1: 0, r2: 0, c2: 4 };
  const sheet = { merges: [title, { r1: 1, c1: 1, r2: 2, c2: 2 }] };
  const column = (c: number) => ({ r1: 0, c1: c, r2: LAST_ROW, c2: c });
  expect(withMerges(sheet, column(2))).toEqual(column(2));
  // From row 0 the title sends it to row 1, where the second merge, starting in column 1, sends it
  // on to row 3.
  expect(activeCell(sheet, [column(2)], { r: 0, c: 2 })).toEqual({ r: 3, c: 2 });
  expect(activeCell(sheet, [column(0)], { r: 0, c: 0 })).toEqual({ r: 0, c: 0 });
  const row = { r1: 2, c1: 0, r2: 2, c2: LAST_COLUMN };
  expect(withMerges(sheet, row)).toEqual(row);
  expect(withMerges(sheet, { r1: 0, c1: 2, r2: 1, c2: 2 })).toEqual({ r1: 0, c1: 0, r2: 2, c2: 4 });
});
