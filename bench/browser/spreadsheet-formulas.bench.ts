/*
 * Times how long a change to the first cell takes to reach the end of a chain of formulas, against
 * a plain loop over the same sums. Each run writes a new start value, waits for the calculator to
 * settle and checks the last cell, which depends on all the others.
 */
import { Cell } from '../../web/office/corvel/model/cell.ts';
import { Sheet, Workbook } from '../../web/office/corvel/model/workbook.ts';
import { createCalculator } from '../../web/office/corvel/formula/calculator.ts';
import { compare, size } from '../measure.ts';

const count = size(100_000, 1000);

/** A column in which each cell adds 1 to the one above. */
const wb = new Workbook();
const sheet = new Sheet(wb, 'Chain');
wb.sheets.push(sheet);
const formula = { text: 'A1+1', r: 1, c: 0 };
sheet.row(0).cells[0] = new Cell(0);
// The cells begin with the right values for a start of 0 and share one formula, whose A1 stands
// for the cell above.
for (let r = 1; r <= count; r++) sheet.row(r).cells[0] = new Cell(r, 0, formula);
const calculator = createCalculator(wb);
wb.calculator = calculator;

let start = 0;
async function ours(): Promise<void> {
  start++;
  wb.tx('Typing', () => sheet.put(0, 0, new Cell(start)));
  await calculator.settled();
  if (sheet.get(count, 0)?.v !== start + count) throw new Error('Wrong result');
}

/** The same sums over records of the same kind. */
const rows = Array.from({ length: count + 1 }, () => ({ cells: [{ v: 0 }] }));
function reference(): void {
  const first = rows[0]?.cells[0];
  if (first) first.v = start;
  for (let r = 1; r <= count; r++) {
    const [above, cell] = [rows[r - 1]?.cells[0], rows[r]?.cells[0]];
    if (above && cell) cell.v = above.v + 1;
  }
}

await ours();
await compare(`recalculate ${count} chained formulas, against the same sums in plain code`, {
  ours,
  reference,
  target: 10,
});
