/*
 * Checks that liveChart takes the x values of a scatter chart from the cells its series refers to,
 * both for plain numbers and when a word is among them.
 */
import { expect, test } from 'vitest';
import type { ChartRecord } from '../../suite/charts/model.ts';
import type { ChartObject } from '../../suite/drawing/model.ts';
import { Cell, type CellValue } from '../model/cell.ts';
import { newWorkbook } from '../read/open-workbook.ts';
import { liveChart } from './live-charts.ts';

// An empty cell stays null and leaves the other numbers alone, but one word makes all four points
// count 1 to 4.
test.each<[string, CellValue[], (number | null)[]]>([
  ['numbers', [10, 20, null, 40], [10, 20, null, 40]],
  ['a word among numbers', [10, 'n/a', 30, 40], [1, 2, 3, 4]],
])('points over %s stand where the cells say, though the file remembers no x values', (_, cells, xs) => {
  const wb = newWorkbook({});
  wb.tx('Type', () => {
    for (const [r, v] of cells.entries()) {
      wb.activeSheet.put(r, 0, new Cell(v));
      // Squares of the row index give the expected values 0, 1, 4, 9.
      wb.activeSheet.put(r, 1, new Cell(r * r));
    }
  });
  const refs = { cats: 'Sheet1!$A$1:$A$4', vals: 'Sheet1!$B$1:$B$4' };
  const groups: ChartRecord['groups'] = [{ type: 'scatter', si: [0] }];
  const chart = { v: 2, kind: 'scatter', cats: [], series: [{ name: 's', vals: [], refs }], groups };
  const [series] = liveChart(wb, { kind: 'chart', chart } as unknown as ChartObject)?.series ?? [];
  expect(series).toMatchObject({ xs, vals: [0, 1, 4, 9] });
});
