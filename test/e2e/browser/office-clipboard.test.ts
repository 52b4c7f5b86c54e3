/*
 * Copies a chart out of a spreadsheet page and pastes it into a presentation and a text, each
 * opened as a further page of one browser context so that they share the clipboard. The saved
 * presentation is then unpacked, which proves that the figures came along and not just the
 * drawing. The steps lean on each other: a paste takes whatever was copied last, so the order of
 * pages matters.
 */
import * as XLSX from '@e965/xlsx';
import { expect, test } from 'vitest';
import type { AppId } from '../../../web/office/suite/contract.ts';
import type { CorvelPage } from '../../../web/office/suite/contract/corvel.ts';
import type { OfficeWindow } from '../../../web/office/suite/contract/frame.ts';
import { open } from '../../../web/office/suite/package/source-package.ts';
import { savedBy, serveOffice } from '../../support/browser/office-page.ts';
import { openPage } from '../../support/browser/page.ts';

declare const L: OfficeWindow<CorvelPage>['L'];

test('a chart of a sheet goes into slides and texts of other windows with its data, and as a picture elsewhere', async () => {
  const [url, first] = await Promise.all([
    serveOffice(),
    openPage({ permissions: ['clipboard-read', 'clipboard-write'] }),
  ]);
  const show = async (app: AppId, page = first) => {
    await page.goto(`${url}${app}/?new&lang=en`);
    await page.waitForFunction('globalThis.L?.app');
    return page;
  };
  const sheet = await show('corvel');
  await sheet.evaluate(async () => {
    await L.app.openFile(new File(['Name,Size\nNorth,3\nSouth,5'], 'list.csv'));
    L.grid.select(1, 1);
    // Left unawaited, so that evaluate can return and the OK button can be pressed from outside.
    void L.ui.exec('insertChart');
  });
  await sheet.getByRole('button', { name: 'OK' }).click();
  await sheet.locator('.grid-objects:not([hidden]) svg.drawn-chart').waitFor();
  await sheet.keyboard.press('Control+c');
  // Asked repeatedly, because the key press returns before the clipboard is necessarily filled.
  // The PNG entry is what a program without knowledge of charts can take.
  const copied = () =>
    sheet.evaluate(async () => (await navigator.clipboard.read()).flatMap(({ types }) => types).includes('image/png'));
  await expect.poll(copied).toBe(true);

  const deck = await show('dovrin', await first.context().newPage());
  await deck.bringToFront();
  await deck.locator('.stage').click({ position: { x: 5, y: 5 } });
  await deck.keyboard.press('Control+v');
  await deck.locator('.stage svg.drawn-chart').waitFor();
  await deck.evaluate(() => Object.assign(L.app, { fileName: 'deck', fileType: 'pptx', saved: true }));
  const pkg = await open(await savedBy(deck, () => L.app.save()));
  const book = pkg.names.find((name) => name.endsWith('.xlsx')) ?? '';
  // With header 1 each row comes as an array, headings first, so slice(1) leaves the two rows of
  // the CSV, with their sizes still numbers.
  const rows: unknown[][] = XLSX.utils.sheet_to_json(XLSX.read(pkg.bytes(book)!).Sheets['Sheet1']!, { header: 1 });
  expect(rows.slice(1)).toEqual([
    ['North', 3],
    ['South', 5],
  ]);

  const text = await show('wrennal', await first.context().newPage());
  await text.bringToFront();
  await text.locator('.page .wp').first().click();
  await text.keyboard.press('Control+v');
  await text.locator('.page .wp svg.drawn-chart').waitFor();

  // From there it goes on with the text around it.
  await text.keyboard.press('Control+a');
  await text.keyboard.press('Control+c');
  const other = await show('wrennal', await first.context().newPage());
  await other.bringToFront();
  await other.locator('.page .wp').first().click();
  await other.keyboard.press('Control+v');
  await other.locator('.page .wp svg.drawn-chart').waitFor();
});
