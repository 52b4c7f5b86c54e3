/*
 * Works the spreadsheet page in a browser as a user would, with keys, pointer, name box and
 * dialogs, and checks the cells and the files that come out. The page's global `L` serves to set
 * things up, run commands and read results, always from inside `page.evaluate`. Saved files are
 * judged outside the page, by openpyxl, `pdfinfo`, the package reader or a comparison of bytes.
 * Many steps build on the cells and the selection that earlier ones left, so their order within a
 * test matters.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { CorvelPage } from '../../../web/office/suite/contract/corvel.ts';
import type { OfficeWindow } from '../../../web/office/suite/contract/frame.ts';
import { officeCrypto } from '../../../web/office/suite/crypto/office-crypto.ts';
import { open } from '../../../web/office/suite/package/source-package.ts';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openInPage, openOfficePage, savedBy } from '../../support/browser/office-page.ts';
import { tempDir } from '../../support/home.ts';
import { runPython } from '../../support/libreoffice.ts';
import { workbookFile } from '../../support/office-files.ts';

/**
 * Exists only in the page. Code that uses it must run there, and can reach no variables of the
 * test except those passed as arguments.
 */
declare const L: OfficeWindow<CorvelPage>['L'];

const save = () => L.app.saveAs(L.grid.wb.type, L.grid.wb.name);

/** The values of a column from its first row on. */
const column = (page: Page, c: number, rows: number) =>
  page.evaluate(([at, count]) => Array.from({ length: count }, (_, r) => L.grid.sheet().get(r, at)?.v ?? null), [
    c,
    rows,
  ] as const);

const press = async (page: Page, ...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};

/** Middle of a cell, as long as columns and rows have their usual sizes and nothing is scrolled. */
async function cell(page: Page, c: number, r: number): Promise<{ x: number; y: number }> {
  const box = await page.locator('.grid-scroller').boundingBox();
  // The first cell begins 32 pixels from the left and 22 from the top, a cell measures 64 by 20,
  // and the last terms lead to its middle. Column 3, row 1 gives 32 + 192 + 32 = 256 across and 22
  // + 20 + 10 = 52 down.
  return { x: (box?.x ?? 0) + 32 + 64 * c + 32, y: (box?.y ?? 0) + 22 + 20 * r + 10 };
}

async function dragBetween(page: Page, from: { x: number; y: number }, to: { x: number; y: number }): Promise<void> {
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  // Moving in several steps gives the page moves to follow between press and release, as in a real
  // drag.
  await page.mouse.move(to.x, to.y, { steps: 4 });
  await page.mouse.up();
}

test('accounts are typed, pointed at, filled, copied and frozen, and all of it can be undone', async () => {
  const page = await openOfficePage('corvel');
  expect(await accessibilityFaults(page)).toEqual([]);
  for (const text of ['Net', '100', '30%']) {
    await page.keyboard.type(text);
    await press(page, 'Enter');
  }
  // An input method begins in the cell itself.
  const session = await page.context().newCDPSession(page);
  await session.send('Input.imeSetComposition', { text: 'nian', selectionStart: 4, selectionEnd: 4 });
  await session.send('Input.insertText', { text: '年度' });
  await press(page, 'Tab');
  await page.keyboard.type('=SUM(');
  // With the formula still open, dragging over A2:A3 must write that range into it instead of
  // ending the entry. The result is (100 + 0.3) * 2 = 200.6 in B4.
  await dragBetween(page, await cell(page, 0, 1), await cell(page, 0, 2));
  await page.keyboard.type(')*2');
  await press(page, 'Enter');
  expect(await column(page, 0, 4)).toEqual(['Net', 100, 0.3, '年度']);
  expect(await column(page, 1, 4)).toEqual([null, null, null, 200.6]);

  // `select` takes the row first, unlike `cell` and `column`, which start with the column: this is
  // D1.
  await page.evaluate(() => L.grid.select(0, 3));
  for (const text of ['Item 1', 'Item 3']) {
    await page.keyboard.type(text);
    await press(page, 'Enter');
  }
  await dragBetween(page, await cell(page, 3, 0), await cell(page, 3, 1));
  const corner = await cell(page, 3, 1);
  // Half a cell right and down from the middle of D2 is its lower right corner, where the fill
  // handle sits. Items 1 and 3 set a step of 2, so the fill down to D5 gives 5, 7 and 9.
  await dragBetween(page, { x: corner.x + 32, y: corner.y + 10 }, await cell(page, 3, 4));
  expect(await column(page, 3, 6)).toEqual(['Item 1', 'Item 3', 'Item 5', 'Item 7', 'Item 9', null]);

  // A copied formula means the cells beside its new place.
  await page.evaluate(() => L.grid.select(3, 1));
  // B4 sums A2:A3, so its copy in C4 sums B2:B3. These are empty until B2 gets 5, which makes C4
  // (5 + 0) * 2 = 10.
  await press(page, 'Control+c', 'ArrowRight', 'Control+v');
  await page.evaluate(() => L.grid.select(1, 1));
  await page.keyboard.type('5');
  await press(page, 'Enter');
  expect(await column(page, 2, 4)).toEqual([null, null, null, 10]);
  await page.evaluate(() => L.ui.exec('freezePanes'));
  expect(await page.evaluate(() => L.ui.checked('freezePanes'))).toBe(true);

  // More presses than there were changes, so the last ones also show that undoing with nothing
  // left does no harm.
  for (let steps = 0; steps < 20; steps++) await press(page, 'Control+z');
  expect(await column(page, 0, 4)).toEqual([null, null, null, null]);
  expect(await page.evaluate(() => [L.ui.checked('freezePanes'), L.ui.enabled('undo')])).toEqual([false, false]);
});

test('a locked workbook opens by its password, is found and replaced in, and is locked again', async () => {
  const page = await openOfficePage('corvel');
  const locked = await officeCrypto.encrypt(readFileSync(await workbookFile()), 'secret');
  // Replaces the password prompt, and so has to be in place before the locked file is opened.
  await page.evaluate(() => {
    L.ui.password = async () => 'secret';
  });
  await openInPage(page, locked, 'book.xlsx');
  const replaced = await page.evaluate(() => {
    const query = { what: 'ma?', with: 'March', within: 'sheet', by: 'rows', lookIn: 'formulas' } as const;
    return L.ops.replaceAll(L.grid.wb, query, L.ops.findAll(L.grid.wb, query));
  });
  expect(replaced).toBe(1);
  const saved = await savedBy(page, save);
  const file = join(tempDir(), 'saved.xlsx');
  // What was saved must yield to the same password before openpyxl, a reader independent of the
  // page, gets to see it.
  writeFileSync(file, await officeCrypto.decrypt(saved, 'secret'));
  const read = await runPython(
    "import sys; from openpyxl import load_workbook as load\ns = load(sys.argv[1]).worksheets[0]\nprint(s['A2'].value, s['B4'].value, s['A1'].comment.text)",
    [file],
  );
  expect(read.trim()).toBe('March =SUM(B2:B3) Check this');

  const pdf = join(tempDir(), 'book.pdf');
  writeFileSync(pdf, await savedBy(page, () => L.print.exportPDF()));
  expect(execFileSync('pdfinfo', [pdf], { encoding: 'utf8' })).toMatch(/Pages: +[12]\n/);
  // `void` drops what the command returns, so `evaluate` does not wait for a command whose dialog
  // the next line has yet to answer.
  await page.evaluate(() => void L.ui.exec('newSheetChart'));
  await page.getByRole('button', { name: 'OK' }).click();
  await expect.poll(() => page.evaluate(() => L.grid.sheet().name)).toBe('Chart1');
  writeFileSync(pdf, await savedBy(page, () => L.print.exportPDF()));
  // `pdfinfo` gives the width first, so about 841 points, the long side of A4, means a page lying
  // on its side.
  expect(execFileSync('pdfinfo', [pdf], { encoding: 'utf8' })).toMatch(/Pages: +1\n[^]*Page size: +841/);
});

test('a Chinese text file keeps its encoding, its signs and every field that nobody edited', async () => {
  const page = await openOfficePage('corvel');
  // Fields that would suffer as numbers: 18 digits are more than a double holds exactly, `00123`
  // would lose its zeros and `1.50` its last one. The second line has a separator inside quotes
  // and ends in an empty field.
  const lines = ['110101199003070000;00123;1.50', '"a;b";'];
  // "编号" and "客户" as a Chinese program writes them.
  const head = Buffer.from([0xb1, 0xe0, 0xba, 0xc5, 0x3b, 0xbf, 0xcd, 0xbb, 0xa7, 0x0d, 0x0a]);
  await openInPage(page, Buffer.concat([head, Buffer.from(lines.join('\r\n'))]), 'ids.csv');
  expect(await column(page, 0, 3)).toEqual(['编号', '110101199003070000', 'a;b']);
  // B3, the empty field behind `"a;b"`. The formula typed there is saved as its value, so the file
  // may differ from the original by one final `2`.
  await page.evaluate(() => L.grid.select(2, 1));
  await page.keyboard.type('=1+1');
  await press(page, 'Enter');
  // Not awaited yet, because saving stops at a question that the click on Continue answers.
  const saving = savedBy(page, save);
  await page.getByRole('button', { name: 'Continue' }).click();
  expect((await saving).equals(Buffer.concat([head, Buffer.from(`${lines.join('\r\n')}2`)]))).toBe(true);
});

test('a list is sorted, filtered, charted and moved above a thousand formulas, and all of it can be undone', async () => {
  const page = await openOfficePage('corvel');
  // Names run down from Item 1000 to Item 1 while sizes repeat 0 to 6, so sorting by size visibly
  // changes the order.
  const rows = Array.from({ length: 1000 }, (_, i) => `Item ${1000 - i},${i % 7}`);
  await page.evaluate(
    async (text) => {
      await L.app.openFile(new File([text], 'list.csv'));
    },
    `Name,Size,Twice\n${rows.join('\n')}`,
  );
  await page.locator('#namebox').fill('C2:C1001');
  await press(page, 'Enter');
  await page.keyboard.type('=B2*2');
  // Enters the formula in the whole selection at once, each row with its own reference: C2 gets
  // `=B2*2`, C3 gets `=B3*2`.
  await press(page, 'Control+Enter');
  const sums = () => column(page, 2, 1001);
  const before = await sums();
  expect(before.slice(0, 4)).toEqual(['Twice', 0, 2, 4]);

  const run = (id: string) => page.evaluate((name) => void L.ui.exec(name), id);
  await page.evaluate(() => L.grid.select(1, 1));
  await run('insertRows');
  await run('insertColumns');
  // The new row and column push the results from C2 to D3. The slice skips the heading and the
  // blank row, and the two undos then restore the old layout.
  expect((await column(page, 3, 5)).slice(2)).toEqual([0, 2, 4]);
  await press(page, 'Control+z', 'Control+z');

  await run('sortDesc');
  expect(await column(page, 1, 3)).toEqual(['Size', 6, 6]);
  await run('autoFilter');
  await page.getByRole('button', { name: 'Filter Size' }).click();
  await page.locator('.filter-panel input[type=search]').fill('6');
  await page.locator('.filter-panel').getByRole('button', { name: 'OK' }).click();
  const filtered = () => page.evaluate(() => L.grid.sheet().rows.filter((row) => row?.filtered).length);
  // Size 6 occurs 142 times in 1000 rows, since 142 full rounds of seven make 994 and the last six
  // rows hold 0 to 5. That leaves 1000 - 142 = 858 hidden.
  expect(await filtered()).toBe(858);
  // What is entered or pasted over the list leaves the hidden rows alone, and a sum leaves them out.
  const over = async (range: string, ...keys: string[]) => {
    await page.locator('#namebox').fill(range);
    await press(page, 'Enter', ...keys);
  };
  await over('D2:D1001', '1', 'Control+Enter');
  await over('D1', '2', 'Control+Enter', 'Control+c');
  await over('E2:E1001', 'Control+v');
  await over('D1:E1002', 'Alt+=');
  // Column D has a 1 in each of the 142 visible rows and a 2 in its first cell, which makes 144.
  // Column E got the copied 2 in the same 142 rows, which makes 284.
  expect([await column(page, 3, 1002), await column(page, 4, 1002)].map((cells) => cells.at(-1))).toEqual([144, 284]);

  await run('insertChart');
  await page.getByRole('button', { name: 'OK' }).click();
  const chart = page.locator('.grid-objects:not([hidden]) svg.drawn-chart');
  const box = await chart.boundingBox();
  await dragBetween(page, { x: box!.x + 20, y: box!.y + 20 }, { x: box!.x + 90, y: box!.y + 60 });
  expect((await chart.boundingBox())!.x - box!.x).toBeCloseTo(70, 0);
  expect(await accessibilityFaults(page)).toEqual([]);

  // Exactly the changes since the formulas: sort, filter buttons, filter choice, two entries,
  // paste, sums, chart and its move. A tenth press would take back the formulas that `before`
  // contains.
  for (let steps = 0; steps < 9; steps++) await press(page, 'Control+z');
  expect([await filtered(), await chart.count()]).toEqual([0, 0]);
  expect(await sums()).toEqual(before);
});

test('only what one sees and means is deleted, sorted, moved and written over', async () => {
  const page = await openOfficePage('corvel');
  const text = 'Item,Size\nTea,3\nRice,1\nSalt,2\nTea,5';
  await page.evaluate(async (list) => {
    await L.app.openFile(new File([list], 'list.csv'));
  }, text);
  const run = (id: string) => page.evaluate((name) => void L.ui.exec(name), id);
  const at = async (range: string, ...keys: string[]) => {
    await page.locator('#namebox').fill(range);
    await press(page, 'Enter', ...keys);
  };
  // The heading of a column stands for its list.
  await at('B:B');
  await run('sortAsc');
  // Whole rows have moved in the order of their sizes 1, 2, 3 and 5, and the heading has stayed on
  // top.
  expect(await column(page, 0, 5)).toEqual(['Item', 'Rice', 'Salt', 'Tea', 'Tea']);

  await at('A1');
  await run('autoFilter');
  await page.getByRole('button', { name: 'Filter Item' }).click();
  // An `e` occurs in Rice and Tea but not in Salt, so row 3 is hidden from here on.
  await page.locator('.filter-panel input[type=search]').fill('e');
  await page.locator('.filter-panel').getByRole('button', { name: 'OK' }).click();
  await at('B4:B5', 'Control+c');
  await at('C2', 'Control+v');
  // The two values 3 and 5 land in C2 and C4, passing over the hidden C3.
  expect(await column(page, 2, 5)).toEqual([null, 3, null, 5, null]);
  await at('C4:C5', 'Control+x');
  await at('A2', 'Control+v');
  await page.getByText('Cells that a filter hides would be lost there.').waitFor();
  await page.getByRole('button', { name: 'OK' }).click();
  expect(await column(page, 0, 5)).toEqual(['Item', 'Rice', 'Salt', 'Tea', 'Tea']);
  // Deletes only the rows in view. Salt in the hidden row 3 survives and moves up to A2, as the
  // list shows once the filter is off.
  await at('2:5', 'Control+-');
  await at('A1');
  await run('autoFilter');
  expect(await column(page, 0, 3)).toEqual(['Item', 'Salt', null]);

  // Other cells than those that were cut stay where they are.
  await at('A2', 'Control+x');
  await at('A1');
  // The new row moves Item to A2 and Salt to A3 while A2 is still marked as cut. Pasting then must
  // not take Item from the old address, and Escape calls off the second cut.
  await run('insertRows');
  await at('D1', 'Control+v');
  await at('A2', 'Control+x', 'Escape');
  await at('D1', 'Control+v');
  expect(await column(page, 0, 4)).toEqual([null, 'Item', 'Salt', null]);

  await at('A1:C1');
  await run('mergeCells');
  await at('A3', 'Control+c');
  await at('A1', 'Control+v');
  expect(await page.evaluate(() => L.grid.sheet().get(0, 0)?.v)).toBe('Salt');
  await page.keyboard.type('7');
  await press(page, 'Control+Enter');
  // The merged area keeps its value in the first cell; filling the selection must not leave copies
  // in the two cells it covers.
  expect(await page.evaluate(() => [0, 1, 2].map((c) => L.grid.sheet().get(0, c)?.v ?? null))).toEqual([7, null, null]);

  // A selection down to the last row is copied as far as there is anything.
  await at('A3:A1048576', 'Control+c');
  // Taken at full height, the copy would not fit below row 4. It fits because it ends with the
  // last filled cell, and the selection left behind is just as short.
  await at('H4', 'Control+v');
  expect(await column(page, 7, 4)).toEqual([null, null, null, 'Salt']);
  expect(await page.evaluate(() => L.grid.sel().ranges[0]?.r2)).toBeLessThan(10);

  // Two rows cannot start in the last one. The paste must be refused for a copy and for a cut
  // alike.
  for (const take of ['Control+c', 'Control+x']) {
    await at('A3:A4', take);
    await at('H1048576', 'Control+v');
    await page.getByText('The cells would go beyond the end of the sheet.').waitFor();
    await page.getByRole('button', { name: 'OK' }).click();
  }

  // What refers to a whole column follows it.
  await at('J1');
  await page.keyboard.type('=COUNTA(H:H)');
  await press(page, 'Enter');
  await at('H:H', 'Control+x');
  await at('G1', 'Control+v');
  expect(await column(page, 6, 4)).toEqual([null, null, null, 'Salt']);
  // Row 0, column 9 is J1, whose formula now names G, where column H was moved.
  expect(await page.evaluate(() => L.grid.sheet().get(0, 9))).toHaveProperty('f.text', 'COUNTA(G:G)');

  // A table of a whole column ends with the cells in use, and no other filter lies over it.
  await at('F1');
  await page.keyboard.type('Size');
  await press(page, 'Enter');
  await at('F:F', 'Control+t');
  await page.getByRole('button', { name: 'OK' }).click();
  await expect.poll(() => page.evaluate(() => L.ui.checked('autoFilter'))).toBe(true);
  expect(await page.evaluate(() => L.grid.sel().ranges[0]?.r2)).toBeLessThan(10);
  // This range shares column F with the table just made, so a filter of its own has to be refused.
  await at('E1:F3');
  await run('autoFilter');
  await page.getByText('A table cannot overlap another table.').waitFor();
});

test('a chart of a file stays what it is when it is dragged against the edge of the sheet', async () => {
  const file = join(tempDir(), 'chart.xlsx');
  const script = `import sys, openpyxl
from openpyxl.chart import BarChart, Reference
book = openpyxl.Workbook()
book.active.append([3])
chart = BarChart()
chart.add_data(Reference(book.active, min_col=1, min_row=1))
book.active.add_chart(chart, 'C3')
book.save(sys.argv[1])`;
  await runPython(script, [file]);
  const bytes = readFileSync(file);
  const page = await openOfficePage('corvel');
  await openInPage(page, bytes, 'chart.xlsx');
  const box = await page.locator('svg.drawn-chart').boundingBox();
  // The pull is 80 pixels upwards, but above a chart anchored at C3 there are only two rows of 20,
  // so it has to stop at the edge.
  await dragBetween(page, { x: box!.x + 50, y: box!.y + 90 }, { x: box!.x + 60, y: box!.y + 10 });
  await expect.poll(() => page.evaluate(() => L.grid.wb.dirty)).toBe(true);
  const [before, after] = await Promise.all([bytes, await savedBy(page, save)].map((book) => open(book)));
  // Moving the chart may change only its anchor in the drawing; the chart's own part must come
  // back as the file had it.
  expect(after?.text('xl/charts/chart1.xml')).toBe(before?.text('xl/charts/chart1.xml'));
  // Rows count from zero in a drawing, so C3 began as row 2.
  expect(after?.text('xl/drawings/drawing1.xml')).toContain('<row>0</row>');
});

test('rows are entered with Tab, tables grow with them, and a protected form leads from field to field', async () => {
  const page = await openOfficePage('corvel');
  const active = () => page.evaluate(() => [L.grid.sel().r, L.grid.sel().c]);
  const typed = async (...texts: string[]) => {
    for (const text of texts) {
      await page.keyboard.type(text);
      await press(page, 'Tab');
    }
  };
  await typed('Item', 'Price');
  await press(page, 'Enter');
  // Enter after a run of Tabs goes back to the column where the run began, one row down.
  expect(await active()).toEqual([1, 0]);
  await typed('Tea', '3');
  await press(page, 'Enter', 'ArrowUp', 'Control+t');
  const confirm = page.getByRole('button', { name: 'OK' });
  await confirm.click();
  await expect.poll(() => page.evaluate(() => L.ui.checked('autoFilter'))).toBe(true);
  await page.evaluate(() => L.grid.select(2, 0));
  // The last cell of the table leads to a new row.
  await typed('Rice', '5');
  expect(await active()).toEqual([3, 0]);
  await page.keyboard.type('Sum');
  await press(page, 'Tab', 'Alt+=', 'Enter');
  // Alt+= in B4 adds the prices above it: 3 + 5 = 8.
  expect(await column(page, 1, 4)).toEqual(['Price', 3, 5, 8]);

  await page.evaluate(() => {
    const sheet = L.grid.sheet();
    // Unlocks B2 and B3, which become the only fields open to entry once the sheet is protected.
    L.ops.tx(L.grid.wb, 'Form', () => {
      for (const r of [1, 2])
        L.ops.format(sheet, [{ r1: r, c1: 1, r2: r, c2: 1 }], { locked: false } as never, 'Unlock');
    });
    void L.ui.exec('protectSheet');
  });
  await page.getByLabel('Select locked cells').uncheck();
  await confirm.click();
  await expect.poll(() => page.evaluate(() => L.ui.checked('protectSheet'))).toBe(true);
  await page.evaluate(() => L.grid.select(1, 1));
  const locked = await cell(page, 3, 5);
  await page.mouse.click(locked.x, locked.y);
  // The click fell on D6, a locked cell, and with the box unticked the selection must stay in B2.
  expect(await active()).toEqual([1, 1]);
  await press(page, 'Tab');
  expect(await active()).toEqual([2, 1]);
  await press(page, 'Tab');
  // From the last open field Tab goes round to the first.
  expect(await active()).toEqual([1, 1]);
});
