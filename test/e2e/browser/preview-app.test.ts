/*
 * Tests the shell's own preview app: trust in HTML pages, Markdown editing, live streams and
 * pictures next to a Markdown file. Windows are opened with a dedupe key, and opening again with
 * the same key shows the new file in the existing window, which several checks depend on. Files
 * are also read and changed directly on disk, to play the part of another writer and to see
 * exactly what was stored.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { loadShell, openShell, type ShellSetup, withOs } from '../../support/browser/shell.ts';
import { call } from '../../support/model.ts';

/**
 * A save over a file that changed meanwhile is answered with 412, so that message in the console
 * is expected. A setup with its own expectedErrors replaces this list.
 */
const shellWith = (setup: ShellSetup) => openShell({ expectedErrors: [/status of 412/], ...setup });
const answer = (page: Page, name: string) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true }).click();

test('a page is trusted until the window shows another', async () => {
  const { page, openApp } = await shellWith({ files: { 'a.html': '<h1>A</h1>', 'b.html': '<h1>B</h1>' } });
  const window = await openApp('preview', { path: 'a.html', dedupe: 'look' });
  const sandbox = () => window.locator('iframe').getAttribute('sandbox');
  await window.getByRole('button', { name: 'Trust this page' }).click();
  await answer(page, 'OK');
  await window.getByRole('button', { name: 'Revoke trust' }).waitFor();
  expect(await sandbox()).toContain('allow-same-origin');
  // The same key brings the second page into the window that was trusted. Its frame must come
  // without allow-same-origin and offer the trust button anew.
  await openApp('preview', { path: 'b.html', dedupe: 'look', name: 'b.html' });
  await window.frameLocator('iframe').getByText('B').waitFor();
  await window.getByRole('button', { name: 'Trust this page' }).waitFor();
  expect(await sandbox()).not.toContain('allow-same-origin');
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.keyboard.press('Escape');
  await window.waitFor({ state: 'detached' });
});

test('Markdown is edited without harm to its form, to edits of others, or to what is typed meanwhile', async () => {
  // Byte order mark, CRLF line ends and a star as bullet are what an editor easily normalises
  // away; each must survive.
  const text = '\uFEFF# Title\r\n\r\n* one\r\n';
  const files = { 'a.md': text, 'b.md': 'Other' };
  const { page, openApp, workspace } = await shellWith({ files });
  const options = { path: 'a.md', markdown: true, dedupe: 'edit' };
  const window = await openApp('preview', options);
  const read = () => readFileSync(join(workspace, 'a.md'), 'utf8');
  const content = window.frameLocator('.omd-frame').locator('.vditor-wysiwyg > .vditor-reset');
  await content.getByText('one').click();
  await page.keyboard.press('Control+s');
  await window.getByRole('button', { name: 'Save' }).waitFor();
  // Saving without an edit must leave the file byte for byte as it was.
  expect(read()).toBe(text);

  await page.keyboard.press('End');
  await page.keyboard.type(' and two');
  await page.keyboard.press('Escape');
  // Changes the file behind the editor's back, so the save must ask first, and Cancel leaves the
  // other writer's text.
  writeFileSync(join(workspace, 'a.md'), 'by another');
  await page.keyboard.press('Control+s');
  await answer(page, 'Cancel');
  expect(read()).toBe('by another');

  // Going to another file and closing the window both threaten the unsaved text. Each must ask,
  // and Cancel keeps the editor as it is.
  await openApp('preview', { ...options, path: 'b.md', name: 'b.md' });
  await answer(page, 'Cancel');
  await content.getByText('one and two').waitFor();
  await withOs(window, (os) => void os.close());
  await answer(page, 'Cancel');
  await window.getByRole('button', { name: 'Save' }).click();
  await answer(page, 'Overwrite');
  // Overwriting stores the typed words and the original form around them.
  await expect.poll(read).toBe('\uFEFF# Title\r\n\r\n* one and two\r\n');
  // With everything saved, the switch goes through without a question.
  await openApp('preview', { ...options, path: 'b.md', name: 'b.md' });
  await content.getByText('Other').waitFor();
});

test('a live stream shows in a window of its own, until it is stopped or fails', async () => {
  // The stream's name is the first five characters of its input, so 'testsrc=…' is called 'tests',
  // the name looked for in the window below.
  const start = (input: string, format?: string) =>
    call('live', { action: 'start', input, name: input.slice(0, 5), ...(format && { format }) });
  // Two turns of the model, each a call that starts a stream followed by a closing remark. The
  // second input does not exist, so its stream has to fail.
  const steps = [start('testsrc=size=320x240:rate=5', 'lavfi'), 'On air.', start('missing.mp4'), 'It failed.'];
  const { page } = await shellWith({ steps, config: { security: { approval: 'auto' } } });
  const ask = (prompt: string) => page.evaluate(`void shell.store.windows[0].appOs.ask('${prompt}').catch(() => {})`);
  await page.evaluate("void shell.openWindow('notepad')");
  await page.waitForFunction('shell.store.windows[0]?.appOs');
  await ask('Show it');

  const live = page.locator('.window', { hasText: 'Live · tests' });
  await live.getByRole('img', { name: 'tests' }).waitFor();
  // Loads the shell again while the stream runs: the window and its picture must come back.
  await loadShell(page);
  await live.getByRole('img', { name: 'tests' }).waitFor();
  await live.getByRole('button', { name: 'Stop Live' }).click();
  await live.getByText('Live · tests · Ended').waitFor();
  await live.getByRole('button', { name: 'Stopped' }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);

  await ask('Show the other');
  await page
    .getByText(/^Live interrupted: /)
    .first()
    .waitFor();
});

test('the pictures beside a Markdown file show, for reading and for writing', async () => {
  const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="90" height="60"/>';
  const { openApp } = await openShell({ files: { 'docs/a.md': '![a](img/a.svg)', 'docs/img/a.svg': picture } });
  const reading = await openApp('preview', { path: 'docs/a.md' });
  // A key of its own keeps this window apart from the reading one, so both show the file at once.
  const writing = await openApp('preview', { path: 'docs/a.md', markdown: true, dedupe: 'writing' });
  for (const place of [reading, writing.frameLocator('iframe')]) {
    // An image that failed to load has a natural width of 0, so 90 proves that the relative path
    // was resolved from the docs folder and the SVG really loaded.
    const width = () => place.locator('img[alt=a]').evaluate((image: HTMLImageElement) => image.naturalWidth);
    await expect.poll(width).toBe(90);
  }
});
