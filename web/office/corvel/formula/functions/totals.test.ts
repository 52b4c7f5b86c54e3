/*
 * Checks AGGREGATE inside the sheet itself: each formula compares its result over column A with
 * the plain function over a column that holds just the cells expected to remain. A hidden row, a
 * filtered row, an error and a nested total give each option something to leave out.
 */
import { expect, test } from 'vitest';
import { Cell, type CellValue } from '../../model/cell.ts';
import type { Sheet } from '../../model/workbook.ts';
import { newWorkbook } from '../../read/open-workbook.ts';

const FUNCTIONS =
  'AVERAGE COUNT COUNTA MAX MIN PRODUCT STDEV.S STDEV.P SUM VAR.S VAR.P MEDIAN MODE.SNGL LARGE SMALL PERCENTILE.INC QUARTILE.INC PERCENTILE.EXC QUARTILE.EXC';

test('AGGREGATE gives what the single functions give for the cells that it is to count', async () => {
  const wb = newWorkbook({});
  const [sheet] = wb.sheets as [Sheet];
  const put = (r: number, c: number, text: string) => {
    const read = wb.calculator!.read(text, { sheet, r, c });
    sheet.put(r, c, new Cell(null, 0, 'text' in read ? { text: read.text, r, c } : null));
  };
  /** What column A has, and what is left of it by options. */
  const columns: CellValue[][] = [[5, 3, 3, 8, 'x', 9, { e: '#N/A' }, 7, 2]];
  // Columns B to E belong to these options in this order.
  const options = [2, 3, 6, 7];
  columns.push(
    [5, 3, 3, 8, 'x', 9, 7, 2],
    [5, 3, 3, 'x', 7, 2],
    [5, 3, 3, 8, 'x', 9, 7, 2, 8],
    [5, 3, 3, 'x', 7, 2, 8],
  );
  wb.tx('Type', () => {
    for (const [c, values] of columns.entries()) for (const [r, v] of values.entries()) sheet.put(r, c, new Cell(v));
    // This is 5 + 3 = 8 in A10, which options 2 and 3 leave out and 6 and 7 count.
    put(9, 0, 'AGGREGATE(9,4,A1:A2)');
    sheet.setRow(3, 'hidden', true);
    sheet.setRow(5, 'filtered', true);
    for (const [i, name] of FUNCTIONS.split(' ').entries()) {
      // From LARGE on, a second argument is needed.
      const second = i < 13 ? '' : name.startsWith('PERCENTILE') ? ',0.3' : ',2';
      for (const [j, option] of options.entries()) {
        const column = 'BCDE'[j];
        put(i, 10 + j, `AGGREGATE(${i + 1},${option},A1:A10${second})=${name}(${column}1:${column}9${second})`);
      }
    }
  });
  await wb.calculator?.settled();
  const results = FUNCTIONS.split(' ').map((name, i) => [name, ...options.map((_, j) => sheet.get(i, 10 + j)?.v)]);
  expect(results).toEqual(FUNCTIONS.split(' ').map((name) => [name, true, true, true, true]));
});
