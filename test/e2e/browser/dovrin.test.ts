import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { DovrinPage, OfficeWindow } from '../../../web/office/suite/contract.ts';
import { officeCrypto } from '../../../web/office/suite/crypto/office-crypto.ts';
import { open } from '../../../web/office/suite/package/source-package.ts';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openOfficePage } from '../../support/browser/office-page.ts';
import { tempDir } from '../../support/home.ts';
import { convertOffice } from '../../support/libreoffice.ts';
import { deckFile } from '../../support/office-files.ts';

declare const L: OfficeWindow<DovrinPage>['L'];

async function openDeck(page: Page, bytes: Uint8Array, name = 'deck.pptx'): Promise<void> {
  await page.evaluate(
    async ([data, fileName]) => {
      const content = Uint8Array.from(atob(data), (char) => char.charCodeAt(0));
      await L.app.openFile(new File([content], fileName));
    },
    [Buffer.from(bytes).toString('base64'), name] as const,
  );
}

/** What the page gives to be saved while `run` works. */
async function savedBy(page: Page, run: 'save' | 'pdf'): Promise<Buffer> {
  const data = await page.evaluate(async (what) => {
    const files: Blob[] = [];
    const { saveFile } = L;
    L.saveFile = async (_, blob) => {
      files.push(blob);
      return 'saved';
    };
    await (what === 'save' ? L.app.save() : L.app.exportAs('pdf', 'deck'));
    L.saveFile = saveFile;
    const bytes = new Uint8Array((await files[0]?.arrayBuffer()) ?? new ArrayBuffer());
    return Array.from(bytes, (byte) => String.fromCharCode(byte)).join('');
  }, run);
  return Buffer.from(data, 'latin1');
}

const texts = (page: Page) =>
  page.evaluate(() => L.pres.slides.map(({ shapes }) => shapes.map(({ tx }) => tx?.ps.map(L.txt.paraText).join('|'))));

/** Types by an input method, which shows Latin letters until the word is chosen. */
async function compose(page: Page, letters: string, word: string): Promise<void> {
  const session = await page.context().newCDPSession(page);
  for (let end = 1; end <= letters.length; end++) {
    await session.send('Input.imeSetComposition', {
      text: letters.slice(0, end),
      selectionStart: end,
      selectionEnd: end,
    });
  }
  await session.send('Input.insertText', { text: word });
}

test('a deck is written from nothing by keyboard, opens elsewhere, and all of it can be undone', async () => {
  const page = await openOfficePage('dovrin');
  const blank = await texts(page);
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  expect(await accessibilityFaults(page)).toEqual([]);
  await press('F6', 'F6', 'Tab', 'Enter');
  await page.keyboard.type('Plans');
  await compose(page, 'nihao', '你好');
  await compose(page, 'nihao', '你好');
  await press('Escape', 'Tab', 'Enter');
  await page.keyboard.type('for next year');
  await press('Escape', 'Control+m', 'Tab', 'Tab', 'Enter');
  await page.keyboard.type('First');
  await press('Enter', 'Tab');
  await page.keyboard.type('inner');
  await press('Control+b');
  await page.keyboard.type(' bold');
  await press('Escape');
  await page.locator('.notes-text').fill('Say hello.\nThen go on.');
  expect(await texts(page)).toEqual([
    ['Plans你好你好', 'for next year'],
    ['', 'First|inner bold'],
  ]);

  const file = join(tempDir(), 'plans.pptx');
  await page.evaluate(() => Object.assign(L.app, { fileName: 'plans', fileType: 'pptx', saved: true }));
  writeFileSync(file, await savedBy(page, 'save'));
  expect(await page.evaluate(() => L.hist.dirty)).toBe(false);
  const [flat = ''] = await convertOffice([file], 'fodp');
  const xml = readFileSync(flat, 'utf8');
  for (const text of ['Plans你好你好', 'for next year', 'First', 'Say hello.', 'Then go on.'])
    expect(xml).toContain(text);

  for (let step = 0; step < 60; step++) await page.evaluate(() => L.ui.exec('undo'));
  expect(await texts(page)).toEqual(blank);
}, 120_000);

test('by pointer: slides are chosen, moved, copied and hidden; text is found, replaced and rewritten from outside', async () => {
  const page = await openOfficePage('dovrin');
  await openDeck(page, readFileSync(await deckFile()));
  const rows = page.locator('.slide-row');
  await rows.nth(1).dragTo(rows.nth(0), { targetPosition: { x: 60, y: 4 } });
  await expect.poll(async () => (await texts(page))[0]).toEqual(['The end']);
  await rows.nth(0).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Duplicate Slide' }).click();
  expect((await texts(page)).map(([title]) => title)).toEqual(['The end', 'The end', 'Results']);

  const found = await page.evaluate(() => {
    const search = L.dlg.prepareFind({ what: 'END', with: 'start' });
    const first = L.dlg.findNext(search) && [L.editor.idx, L.te.selectedText()];
    return [first, L.dlg.findReplaceOne(search), L.dlg.findReplaceAll(search), L.dlg.findNext(search)];
  });
  expect(found).toEqual([[1, 'end'], true, 1, false]);
  expect((await texts(page)).map(([title]) => title)).toEqual(['The start', 'The start', 'Results']);

  await page.evaluate(() => L.editor.goto(2));
  await page.locator('.stage').getByText('Results').dblclick();
  await page.evaluate(() => {
    // As the embedding page's selection bar writes.
    const selection = getSelection();
    const range = selection?.getRangeAt(0);
    range?.selectNodeContents(range.startContainer);
    range?.deleteContents();
    range?.insertNode(document.createTextNode('Outcome'));
    selection?.removeAllRanges();
  });
  await expect.poll(async () => (await texts(page))[2]?.[0]).toBe('Outcome');
  await page.evaluate(() => L.ui.exec('undo'));
  expect((await texts(page))[2]?.[0]).toBe('Results');
  const pdf = await savedBy(page, 'pdf');
  expect(pdf.toString('latin1').match(/\/Type ?\/Page\b/g)).toHaveLength(3);
}, 120_000);

test('a protected deck asks for its password, and is saved under the same', async () => {
  const page = await openOfficePage('dovrin');
  const locked = await officeCrypto.encrypt(new Uint8Array(readFileSync(await deckFile())), 'secret');
  const answer = (password: string) =>
    page.evaluate((secret) => {
      const told: string[] = [];
      L.ui.password = async () => secret;
      L.ui.msg = async (text) => told.push(text);
      Object.assign(window, { told });
    }, password);
  await answer('wrong');
  await openDeck(page, locked);
  expect(await page.evaluate(() => (window as unknown as { told: string[] }).told.join())).toMatch(
    /password is incorrect/,
  );
  await answer('secret');
  await openDeck(page, locked);
  expect((await texts(page))[0]?.[0]).toBe('Results');
  const saved = new Uint8Array(await savedBy(page, 'save'));
  await expect(open(saved)).rejects.toThrow(/password-protected/);
  expect((await open(await officeCrypto.decrypt(saved, 'secret'))).main).toBe('ppt/presentation.xml');
  await expect(openDeck(page, new TextEncoder().encode('nonsense'))).rejects.toThrow(/not a valid Office Open XML/);
}, 120_000);
