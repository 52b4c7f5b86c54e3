/*
 * Checks the calculator on small workbooks in memory. Most tests type with enter, which sends
 * formulas through the calculator's read and puts the cell in a transaction, and then compare what
 * shown finds in the cells. Results are expected as soon as a transaction ends, and an undo takes
 * back one entry. A full recalculation goes on by itself, so tests that start one wait for settled
 * before they look.
 */
import { expect, it, vi } from 'vitest';
import { Cell, type CellValue } from '../model/cell.ts';
import { formatCells } from '../model/format-cells.ts';
import { cellName, parseRange, rangeName } from '../model/ranges.ts';
import { Sheet, Workbook } from '../model/workbook.ts';
import { insertRows, shiftRange } from '../structure/shift-cells.ts';
import { createCalculator } from './calculator.ts';
import { isError } from './values.ts';

function workbook(names = ['One', 'Two']): Workbook {
  const wb = new Workbook();
  wb.sheets.push(...names.map((name) => new Sheet(wb, name)));
  wb.calculator = createCalculator(wb);
  return wb;
}

/** Types into a cell, as users do. */
function enter(wb: Workbook, place: string, typed: CellValue, sheet = wb.activeSheet): void {
  const { r1: r = 0, c1: c = 0 } = parseRange(place) ?? {};
  const read =
    typeof typed === 'string' && typed.startsWith('=') ? wb.calculator?.read(typed.slice(1), { sheet, r, c }) : null;
  // A mistyped formula ends the test here instead of landing in the cell as a text.
  if (read && 'fault' in read) throw new Error(read.fault);
  // Null takes the cell away. A formula starts with no value, so whatever shown finds later was
  // worked out.
  wb.tx('Typing', () => sheet.put(r, c, typed === null ? undefined : read ? new Cell(null, 0, read) : new Cell(typed)));
}

function shown(wb: Workbook, range: string, sheet = wb.activeSheet): CellValue[] {
  const { r1, c1, r2, c2 } = parseRange(range) ?? { r1: 0, c1: 0, r2: 0, c2: 0 };
  const values: CellValue[] = [];
  for (let r = r1; r <= r2; r++) {
    for (let c = c1; c <= c2; c++) {
      const value = sheet.get(r, c)?.v ?? null;
      // Errors are compared by their names, such as #SPILL!, and empty cells as null. The list
      // runs row by row.
      values.push(isError(value) ? value.e : value);
    }
  }
  return values;
}

it('works out what a change reaches, on other sheets too, and back when it is undone', () => {
  const wb = workbook();
  const [, two] = wb.sheets;
  enter(wb, 'A1', 2);
  enter(wb, 'A2', '=A1*3');
  // The sum is 2 + 6 = 8 at first and 5 + 15 = 20 once A1 is 5. Without A2 it is A1 alone.
  enter(wb, 'B1', '=SUM(A:A)');
  enter(wb, 'C1', '=One!B1&"!"', two);
  expect(shown(wb, 'B1')).toEqual([8]);
  enter(wb, 'A1', 5);
  expect(shown(wb, 'A2:B2')).toEqual([15, null]);
  expect(shown(wb, 'C1', two)).toEqual(['20!']);
  wb.history.undo();
  expect(shown(wb, 'C1', two)).toEqual(['8!']);
  enter(wb, 'A2', null);
  expect(shown(wb, 'C1', two)).toEqual(['2!']);
});

it('hears of cells that a formula adds up without naming them', () => {
  const wb = workbook();
  for (const place of ['A1', 'A2', 'A3']) enter(wb, place, 'x');
  // The range to add up is stretched to the size of the searched one, so B1 stands for B1:B3. The
  // formula must hear of B3 although its text never mentions it.
  enter(wb, 'C1', '=SUMIF(A1:A3,"x",B1)');
  enter(wb, 'B3', 4);
  expect(shown(wb, 'C1')).toEqual([4]);
});

it('tells long numbers apart that are texts', () => {
  const wb = workbook();
  // As numbers both would round to 110101199003070016 and the count would be 2.
  for (const [i, id] of ['110101199003070011', '110101199003070012'].entries()) enter(wb, `A${i + 1}`, id);
  enter(wb, 'B1', '=COUNTIF(A1:A2,A1)');
  expect(shown(wb, 'B1')).toEqual([1]);
});

it('goes on with a formula whose cell gets another format, and back when that is undone', () => {
  const wb = workbook();
  enter(wb, 'A1', 2);
  enter(wb, 'A2', '=A1*3');
  const range = { r1: 1, c1: 0, r2: 1, c2: 0 };
  wb.tx('Bold', () => formatCells(wb.activeSheet, [range], { font: { b: true } }));
  enter(wb, 'A1', 5);
  expect(shown(wb, 'A2')).toEqual([15]);
  // The first undo takes back the 5 in A1 and the second the bold type. After both, the formula
  // must still follow A1.
  wb.history.undo();
  wb.history.undo();
  enter(wb, 'A1', 7);
  expect(shown(wb, 'A2')).toEqual([21]);
});

it('knows names for several ranges, and moves each of them', () => {
  const wb = workbook();
  const [sheet] = wb.sheets as [Sheet];
  const text = 'One!$A:$A,One!$1:$2';
  const ranges = (of: string) => wb.calculator?.ranges(of, { sheet, r: 0, c: 0 }).map(({ range }) => rangeName(range));
  // Whole columns and rows come back with the sheet's full extent, 1,048,576 rows and columns up
  // to XFD.
  expect(ranges(text)).toEqual(['A1:A1048576', 'A1:XFD2']);
  wb.tx('Name', () => wb.history.set(wb, 'names', [{ name: 'Both', text: 'One!$A$1:$A$2,One!$C$5' }]));
  // The new row goes in at index 2, above row 3: A1:A2 stays where it is, while C5 becomes C6.
  wb.tx('Insert', () => insertRows(sheet, 2, 1));
  expect(wb.names[0]?.text).toBe('One!$A$1:$A$2,One!$C$6');
  enter(wb, 'C6', 4);
  enter(wb, 'E1', '=SUM(Both)');
  expect(shown(wb, 'E1')).toEqual([4]);
  // A comma joins references, so two plain numbers around one are a fault.
  expect(wb.calculator?.read('1,5', { sheet, r: 0, c: 0 })).toHaveProperty('fault');
});

it('fills as many cells as a formula has results, never over others', () => {
  const wb = workbook();
  for (let i = 1; i <= 4; i++) enter(wb, `A${i}`, i);
  enter(wb, 'C1', '=FILTER(A1:A4,A1:A4>1)');
  // C1# means all the cells that C1 fills: 2 + 3 + 4 = 9, and 2 + 3 = 5 once A4 no longer passes
  // the filter. F1 then reads an empty C3 as 0.
  enter(wb, 'E1', '=SUM(C1#)');
  enter(wb, 'F1', '=C3*10');
  expect(shown(wb, 'C1:C4')).toEqual([2, 3, 4, null]);
  expect(shown(wb, 'E1:F1')).toEqual([9, 40]);
  enter(wb, 'A4', 0);
  expect(shown(wb, 'C1:C4')).toEqual([2, 3, null, null]);
  expect(shown(wb, 'E1:F1')).toEqual([5, 0]);
  enter(wb, 'C2', 'mine');
  // One cell in the way holds back the whole result, so C3 is emptied too instead of keeping an
  // old 3.
  expect(shown(wb, 'C1:C3')).toEqual(['#SPILL!', 'mine', null]);
  wb.history.undo();
  expect(shown(wb, 'C1:C3')).toEqual([2, 3, null]);
  enter(wb, 'C1', null);
  expect(shown(wb, 'C1:C3')).toEqual([null, null, null]);
});

it('fills the same cells again when typing or moving a formula is undone and redone', () => {
  const wb = workbook();
  for (let i = 1; i <= 3; i++) enter(wb, `A${i}`, i);
  enter(wb, 'C5', '=SORT(A1:A3)');
  wb.history.undo();
  expect(shown(wb, 'C5:C7')).toEqual([null, null, null]);
  wb.history.redo();
  expect(shown(wb, 'C5:C7')).toEqual([1, 2, 3]);
  const place = { sheet: wb.activeSheet, r: 6, c: 2 };
  // C7 is the third cell of the result and still shows the first one's formula, not one moved two
  // rows down.
  expect(wb.calculator?.shown(wb.activeSheet.get(6, 2)!.f!, place)).toBe('SORT(A1:A3)');
  // Taking out A5 shifts row 5 alone to the left. The formula moves from C5 to B5, and its results
  // below must follow although their own rows were not shifted.
  wb.tx('Delete', () => shiftRange(wb.activeSheet, { r1: 4, c1: 0, r2: 4, c2: 0 }, 'c', false));
  expect(shown(wb, 'B5:C7')).toEqual([1, null, 2, null, 3, null]);
  wb.history.undo();
  expect(shown(wb, 'B5:C7')).toEqual([null, 1, null, 2, null, 3]);
});

it('keeps results that nobody here can work out', async () => {
  const wb = workbook();
  const sheet = wb.activeSheet;
  const formula = (text: string, r: number, c = 0) => ({ text, r, c });
  // The cells are set directly, with results already in them, and the calculator is made
  // afterwards. It must keep what it can't work out: another book, an unknown function, and A3 and
  // A4, which need each other.
  sheet.row(0).cells[0] = new Cell(42, 0, formula("'[1]Other book'!A1", 0));
  sheet.row(1).cells[0] = new Cell(7, 0, formula('SOMETHINGNEW(1)', 1));
  sheet.row(2).cells[0] = new Cell(5, 0, formula('A4+1', 2));
  sheet.row(3).cells[0] = new Cell(6, 0, formula('A3+1', 3));
  // This one has no result yet and is worked out from the kept ones, 42 + 7.
  sheet.row(4).cells[0] = new Cell(null, 0, formula('A1+A2', 4));
  wb.calculator = createCalculator(wb);
  expect(shown(wb, 'A5')).toEqual([49]);
  wb.calculator.recalculate();
  await wb.calculator.settled();
  expect(shown(wb, 'A1:A5')).toEqual([42, 7, 5, 6, 49]);
  // Typed anew, there is no earlier result to keep: an unknown function gives its error, and a
  // cell that names itself gives 0.
  enter(wb, 'B1', '=NOSUCH(1)');
  enter(wb, 'B2', '=B2+1');
  expect(shown(wb, 'B1:B2')).toEqual(['#NAME?', 0]);
});

it('takes no branch for a circle that nobody goes through', () => {
  const wb = workbook();
  enter(wb, 'A1', true);
  // A3 needs A2, but A2 never reads A3 as long as A1 is true, so this is no circle.
  enter(wb, 'A2', '=IF(A1,1,A3)');
  enter(wb, 'A3', '=A2+1');
  expect(shown(wb, 'A2:A3')).toEqual([1, 2]);
  // B1 names itself for its place and not for its value: row 1 plus 2 columns.
  enter(wb, 'B1', '=ROW(B1)+COLUMNS(A1:B1)');
  expect(shown(wb, 'B1')).toEqual([3]);
});

it('says where a formula is wrong', () => {
  const wb = workbook();
  const place = { sheet: wb.activeSheet, r: 0, c: 0 };
  // Positions count from zero in the text without its equals sign, so 6 is the end, where the
  // bracket should be.
  expect(wb.calculator?.read('SUM(A1', place)).toMatchObject({ fault: 'A ")" is missing', at: 6 });
  expect(wb.calculator?.read('1+*2', place)).toMatchObject({ at: 2 });
});

/** Numbers that look random and are the same each time. */
function numbersFrom(seed: number): (below: number) => number {
  // One is added because a state of 0 would stay 0 for good.
  let state = seed + 1;
  return (below) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
}

it('gives the same results step by step as all at once', async () => {
  for (let seed = 0; seed < 60; seed++) {
    const pick = numbersFrom(seed);
    const wb = workbook();
    for (let step = 0; step < 60; step++) {
      // Formulas look only back, so that there are no circles.
      const at = pick(40);
      // Places are numbered along rows of five: 0 is A1, 7 is C2 and 39 is E8.
      const cell = (i: number) => cellName(Math.floor(i / 5), i % 5);
      const before = () => cell(pick(Math.max(1, at)));
      const typed = [
        pick(9),
        null,
        `=${before()}+${before()}`,
        `=SUM(${before()},A1:${cell(Math.floor(at / 5) * 5 - 1)})`,
        `=IF(${before()}>3,${before()},${before()})`,
        `=OFFSET(${before()},-1,0)`,
      ][pick(at < 5 ? 2 : 6)];
      // The first row gets numbers and blanks only, as it has no full row above it for the sum.
      // The seed in the message below lets a failure be run again alone.
      if (pick(8) === 0) wb.history.undo();
      else enter(wb, cell(at), typed ?? null);
    }
    const stepwise = shown(wb, 'A1:E8');
    wb.calculator?.recalculate();
    await wb.calculator?.settled();
    expect(shown(wb, 'A1:E8'), `seed ${seed}`).toEqual(stepwise);
  }
});

it('finds in a column that many formulas search what reading all of it finds', async () => {
  const texts = ['5', ' 5.0 ', '5%', '2026-04-01', 'Pear', 'PEAR', 'pea?', 'true', ''];
  const numbers = [0.3, 0.1 + 0.2, 5, 0.05, 46_113, 110_101_199_003_070_016];
  const identities = ['110101199003070011', '110101199003070012'];
  // Many of these look alike but differ in kind or in the last digits, such as 5 and the text "
  // 5.0 ", or 0.3 and 0.1 + 0.2.
  const values: CellValue[] = [...texts, ...numbers, ...identities, true, null, { e: '#N/A' }];
  const pick = numbersFrom(1);
  const value = () => values[pick(values.length)] ?? null;
  const wb = workbook();
  const sheet = wb.activeSheet;
  const put = (r: number, c: number, text: string) => sheet.put(r, c, new Cell(null, 0, { text, r, c }));
  wb.tx('Filling', () => {
    for (let r = 0; r < 100; r++) {
      for (const c of [0, 1]) sheet.put(r, c, new Cell(value()));
      sheet.put(r, 2, new Cell(r + 0.1));
    }
    // One is worked out only when the others ask for it.
    put(50, 0, 'D1000');
    put(999, 3, '2+3');
    for (let r = 0; r < 600; r++) {
      const [asked, also] = [0, 1].map((c) => `"${['', '', '=', '<>', '>='][pick(5)]}"&${cellName(pick(100), c)}`);
      const [top, end] = [1 + pick(2), 95 + pick(9)];
      // Odd rows ask for whole columns and even rows for a stretch that ends between rows 95 and
      // 103, before or after the last of the 100 filled rows.
      const column = (name: string) => (r % 2 ? `${name}:${name}` : `${name}$${top}:${name}$${end}`);
      put(r, 4, `COUNTIF(${column('A')},${cellName(pick(100), 0)})`);
      put(r, 5, `SUMIF(${column('A')},${asked},C$${top})`);
      put(r, 6, `SUMIFS(${column('C')},${column('A')},${asked},${column('B')},${also})`);
      put(r, 7, `COUNTIF(${column('B')},"${['<', '<=', '>', '>='][pick(4)]}"&${cellName(pick(100), 1)})`);
      put(r, 8, `${['SUM', 'COUNT', 'MAX'][pick(3)]}(${column('C')})`);
    }
  });
  const read = vi.spyOn(sheet, 'each');
  wb.calculator?.recalculate();
  await wb.calculator?.settled();
  // There are 3000 formulas, so fewer than 1000 readings show that they share what was read. The
  // count is taken before the comparison below, which reads a lot.
  expect(read.mock.calls.length).toBeLessThan(1000);
  sheet.each(0, 4, 599, 8, ({ v, f }, r, c) => {
    // A formula that no cell holds reads everything.
    expect(v, f?.text).toEqual(wb.calculator?.evaluate(f!, { sheet, r, c }));
  });
});

it('works through whole columns without doing the same for each of a million empty rows', () => {
  const wb = workbook();
  const values: CellValue[] = ['x', 'y', 'x', null, 'x'];
  values.forEach((value, r) => enter(wb, `A${r + 1}`, value));
  [1, 2, 4, 8].forEach((value, r) => enter(wb, `B${r + 1}`, value));
  const read = vi.spyOn(wb.activeSheet, 'get');
  // Row 1 gives 1 + 2 = 3 and row 5, whose empty B counts as 0, gives 2. Row 3 drops out because 4
  // is not below 4.
  enter(wb, 'D1', '=SUMPRODUCT((A:A="x")*(B:B<4)*(B:B+2))');
  enter(wb, 'D2', '=SUMPRODUCT(--(A:A=""))');
  enter(wb, 'D3', '=SUM(IF(LEN(A:A)=0,1,B:B))');
  expect(read.mock.calls.length).toBeLessThan(1000);
  // Four cells in A are filled, which leaves 1,048,572 empty ones. The last formula adds B beside
  // the filled ones, 1 + 2 + 4 + 0 = 7.
  expect(shown(wb, 'D1:D3')).toEqual([5, 1_048_572, 1_048_572 + 7]);
});

it('fills an array that a damaged file stretches over the whole sheet only where there are cells', () => {
  const wb = workbook();
  const array = { r1: 0, c1: 0, r2: 1_048_575, c2: 16_383 };
  // The array claims more than 17 billion places, far too many to hold a cell for each.
  wb.tx('Opening', () => wb.activeSheet.put(0, 0, new Cell(null, 0, { text: '1+1', r: 0, c: 0, array })));
  enter(wb, 'A2', 5);
  expect(shown(wb, 'A1:A2')).toEqual([2, 5]);
});
