/*
 * Drives a small office app in a browser and checks what its user would meet, from commands and
 * dialogs to recovered drafts and PDF output. The tests get their page from `openSmallApp`, act on
 * it by mouse, key or script, and read the outcome from the DOM or from the app's log in the
 * global `L`. Functions given to `evaluate` run inside the page, so they find `L` there and hand
 * back plain data.
 */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { writeFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../../../test/support/browser/accessibility.ts';
import { openSmallApp } from '../../../../test/support/browser/office-page.ts';
import { tempDir } from '../../../../test/support/home.ts';
import type { WrennalPage } from '../contract/wrennal.ts';
import type { builders, library } from './library.ts';

/**
 * Types only: the page makes `L` itself, and `var` is what puts the name on `globalThis` for the
 * type checker.
 */
declare global {
  var L: WrennalPage & { app: { log: string[] } };
}

const log = (page: Page) => page.evaluate(() => L.app.log);
const selectedText = (page: Page) => page.evaluate(() => String(getSelection()));

test('a command runs from menu, toolbar, list and key, and a press on the chrome leaves the selection alone', async () => {
  const { page } = await openSmallApp(undefined, { expectedErrors: [/no such thing/] });
  await page.locator('#text').dblclick({ position: { x: 8, y: 8 } });
  const bold = page.locator('[data-cmd=bold]');
  await bold.click();
  await expect.poll(() => bold.getAttribute('aria-pressed')).toBe('true');
  expect(await selectedText(page)).toBe('one');
  await page.getByText('Format').click();
  await page.locator('.m-item', { hasText: 'Bold' }).hover();
  // A press alone can move the focus, so it is checked before the release. Running Bold a second
  // time then turns it off.
  await page.mouse.down();
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('text');
  await page.mouse.up();
  await expect.poll(() => bold.getAttribute('aria-pressed')).toBe('false');
  expect(await page.locator('.menu').count()).toBe(0);

  await page.locator('.combo-btn').click();
  await page.locator('.combo-list .m-item', { hasText: 'Times' }).click();
  await page.locator('.combo-in').fill('Courier');
  await page.keyboard.press('Enter');
  // The whole log is compared: one entry for the font picked, one for the font typed, and none for
  // Bold.
  expect(await log(page)).toEqual(['font:Times', 'font:Courier']);

  // A command that fails after a while says so too.
  await page.evaluate(() => void L.ui.exec('fail'));
  await page.getByText('That action could not be completed: no such thing').waitFor();
});

test('by keyboard alone: through a submenu and a dialog, back to the selected text', async () => {
  const { page } = await openSmallApp();
  await page.locator('#text').dblclick({ position: { x: 8, y: 8 } });
  for (const key of ['Alt+f', 'r', 'o']) await page.keyboard.press(key);
  expect(await log(page)).toEqual(['old']);

  await page.keyboard.press('Alt+f');
  await page.keyboard.press('Enter');
  await page.locator('#prompt-in:focus').waitFor();
  // What an input method still composes is no answer yet, whatever key ends it.
  const session = await page.context().newCDPSession(page);
  // With everything selected, the composition replaces the text already in the field, so the
  // logged answer is the new name alone.
  await page.keyboard.press('Control+a');
  await session.send('Input.imeSetComposition', { text: 'xiaoming', selectionStart: 8, selectionEnd: 8 });
  // Browsers report key code 229 for a key that an input method handles, so this Enter belongs to
  // the composition and the dialog must still be there.
  await session.send('Input.dispatchKeyEvent', {
    type: 'keyDown',
    key: 'Process',
    windowsVirtualKeyCode: 229,
    code: 'Enter',
  });
  expect(await page.locator('.dlg').count()).toBe(1);
  await session.send('Input.insertText', { text: '小明' });
  await page.keyboard.press('Enter');
  await expect.poll(() => log(page)).toEqual(['old', 'name:小明']);
  expect(await selectedText(page)).toBe('one');

  // The panel with colours takes the keyboard, and gives it back.
  await page.getByRole('button', { name: 'Colour' }).click();
  for (const key of ['ArrowDown', 'ArrowRight', 'Enter']) await page.keyboard.press(key);
  expect((await log(page)).at(-1)).toBe('color:"#000000"');
  expect(await selectedText(page)).toBe('one');

  for (const key of ['Alt+o', 'm']) await page.keyboard.press(key);
  await page.getByRole('tab', { name: 'Size' }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.keyboard.press('Escape');
  expect(await selectedText(page)).toBe('one');
});

test('a drag reports where it went, and a right click cancels it without a menu', async () => {
  const { page } = await openSmallApp();
  await page.evaluate(() => addEventListener('contextmenu', () => L.app.log.push('menu')));
  for (const cancel of [false, true]) {
    // From 320,320 to 350,340 is `30,20`. In the second round the right click comes while the left
    // button is down, and neither the later release nor a menu may add an entry.
    await page.mouse.move(320, 320);
    await page.mouse.down();
    await page.mouse.move(350, 340);
    if (cancel) await page.mouse.click(350, 340, { button: 'right' });
    await page.mouse.up();
  }
  expect(await log(page)).toEqual(['drag:30,20', 'cancel:button']);
});

test('what was typed before a crash is offered again, and other windows learn of it', async () => {
  const { page, url } = await openSmallApp('new&lang=en&look=classic');
  await page.clock.install();
  // One browser context gives both pages the same database and broadcast channel, by which the
  // draft becomes known here.
  const other = await page.context().newPage();
  await other.goto(`${url}?new&lang=en&look=classic`);
  await page.locator('#text').pressSequentially('kept ');
  // A snapshot is due 15 s after the last change, or at the latest 120 s after the first, so 130 s
  // covers both.
  await page.clock.runFor(130_000);
  await expect
    .poll(() =>
      other.evaluate(
        () => (globalThis as unknown as { MO: { recent: { cache: { name: string }[] } } }).MO.recent.cache[0]?.name,
      ),
    )
    .toBe('words.txt');
  // No word to the page: its tab is simply gone.
  await page.close({ runBeforeUnload: false });
  // The first page is gone, so the text can only come from the stored draft.
  await other.reload();
  await other.getByText('Open the unsaved version').click();
  await expect.poll(() => other.locator('#text').textContent()).toContain('kept');
});

test('a page speaks the language of its address, and a PDF keeps a Chinese title', async () => {
  const { page } = await openSmallApp('new&lang=zh-CN&look=ostrel');
  expect(await page.evaluate(() => [document.documentElement.lang, document.documentElement.dataset.layout])).toEqual([
    'zh-CN',
    'ribbon',
  ]);
  const bytes = await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(40, 30);
    canvas.getContext('2d')?.fillRect(0, 0, 20, 30);
    const jpeg = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer());
    const pages = [612.123, 300].map((pw) => ({ pw, ph: 792, iw: 40, ih: 30, jpeg }));
    // A plain array of numbers survives the way out of the page. The emoji takes two UTF-16 units,
    // which the title must keep together.
    return [...new Uint8Array(await L.buildPDF(pages, { title: '年度报告 😀' }).arrayBuffer())];
  });
  const file = join(tempDir(), 'a.pdf');
  writeFileSync(file, Buffer.from(bytes));
  const info = execFileSync('pdfinfo', ['-l', '2', file], { encoding: 'utf8' });
  // `-l 2` makes `pdfinfo` list the size of both pages. The width 612.123 must come out with two
  // decimals, as ` x` follows directly.
  expect(info).toMatch(/Title: +年度报告 😀\n[^]*Pages: +2\n[^]*612.12 x 792/);
});

test('a page carries what the suite is made of, for code that meets it at run time', async () => {
  const { page } = await openSmallApp();
  const shown = await page.evaluate(() => {
    const { h, romanize, color, icons, ui } = L as unknown as typeof library & { ui: typeof builders };
    const button = h('button', { title: 'Open|menu', html: icons.get('open') });
    return [
      button.title,
      button.firstElementChild?.localName,
      romanize(14),
      color.rgbToHex(255, 0, 9),
      ui.keyText('Ctrl+E'),
    ];
  });
  // The title loses what follows the bar, and 9 becomes `09` so that the colour has six digits.
  expect(shown).toEqual(['Open', 'svg', 'XIV', '#FF0009', 'Ctrl+E']);
});
