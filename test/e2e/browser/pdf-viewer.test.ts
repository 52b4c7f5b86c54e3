/*
 * Shows PDFs through the file preview in a small shell app and follows a reader through paging,
 * search, zoom, quoting and asking the model. The documents are made beforehand: one printed by
 * Chromium with known words on known pages, one locked by LibreOffice, one cut short. openPdf
 * starts each test, and its show function changes the preview's props as a surrounding app would.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { launchChromium } from '../../support/browser/page.ts';
import { openShell, type ShellSetup } from '../../support/browser/shell.ts';
import { tempDir } from '../../support/home.ts';
import { convertOffice } from '../../support/libreoffice.ts';

/**
 * Everything in os is passed on except addToChat, which is replaced by one that collects the
 * quotes where the test can read them.
 */
const PREVIEW = `export default {
  styles: '.app-root { height: 100% } .ofp { height: 100% }',
  mount({ el, Vue, os }) {
    const props = Vue.reactive({ path: 'report.pdf' });
    const quotes = [];
    globalThis.preview = { props, quotes, os: { ...os, addToChat: (quote) => quotes.push(quote) } };
    Vue.createApp({ setup: () => preview, template: '<ostrel-toolbar-mode :name="props.path" variant="title" /><ostrel-file-preview v-bind="props" :os="os" />' }).mount(el);
  },
};`;

const files: Record<string, Uint8Array> = { 'broken.pdf': Buffer.from('%PDF-1.7 and no more') };

beforeAll(async () => {
  const browser = await launchChromium();
  const page = await browser.newPage();
  // Each heading starts a new page, so the titles land on pages 1 to 4 in the order given, and the
  // sentence below differs between pages just in the title. The page numbers expected later rest
  // on this.
  const chapter = (title: string) =>
    `<h1 style="break-before: page">${title}</h1><p>The harbour of ${title} opens at dawn.</p>`;
  await page.setContent(['Arles', 'Bergen', 'Cork', 'Dover'].map(chapter).join(''));
  files['report.pdf'] = await page.pdf({ format: 'A4', outline: true, tagged: true });
  const text = join(tempDir(), 'locked.txt');
  writeFileSync(text, 'A secret harbour');
  const options = {
    EncryptFile: { type: 'boolean', value: 'true' },
    DocumentOpenPassword: { type: 'string', value: 'sesame' },
  };
  // The text after the second colon is JSON with settings for LibreOffice's PDF export; with
  // these, the file opens only with the password.
  const [locked = ''] = await convertOffice([text], `pdf:writer_pdf_Export:${JSON.stringify(options)}`);
  files['locked.pdf'] = readFileSync(locked);
});

async function openPdf(setup: ShellSetup = {}) {
  const shell = await openShell({ files, apps: { viewer: PREVIEW }, ...setup });
  const window = await shell.openApp('viewer', { size: { width: 1000, height: 700 } });
  const viewer = window.frameLocator('iframe.ostrel-office');
  // Merges into the reactive props, so whatever is not named keeps its value. Passing a path
  // changes the document, passing page and search moves within it.
  const show = (props: object) =>
    shell.page.evaluate((props) => void Object.assign(Reflect.get(globalThis, 'preview').props, props), props);
  return { ...shell, window, viewer, show };
}

/**
 * Polled, because the status bar follows the viewer's scrolling with a delay.
 */
const shownPage = (window: Locator) => expect.poll(() => window.locator('.vsb-left').innerText());

test('a PDF is read, searched, cited and talked about', async () => {
  const explained = { text: 'It says when the harbour opens.' };
  const { page, window, viewer, show, model } = await openPdf({ steps: [explained.text] });
  await viewer.locator('.textLayer').getByText('Arles').first().waitFor();
  await shownPage(window).toMatch(/Page 1 of 4\s+A4/);
  expect(await viewer.locator('#toolbar').isVisible()).toBe(false);

  await window.locator('[data-id=nextPage]').click();
  await shownPage(window).toMatch('Page 2 of 4');
  await window.locator('[data-id=pdfSidebar]').click();
  await viewer.locator('#outline').getByText('Dover').click();
  await shownPage(window).toMatch('Page 4 of 4');
  await viewer.getByRole('tab', { name: 'thumbnails' }).click();
  await viewer.getByRole('button', { name: 'Page 1', exact: true }).click();
  await shownPage(window).toMatch('Page 1 of 4');

  await window.locator('[data-id=find]').click();
  // Written in lower case on purpose of the check: it must match 'Cork opens', which occurs once,
  // on the third page.
  await viewer.locator('#query').fill('cork opens');
  await expect.poll(() => viewer.locator('#matches').innerText()).toBe('1 of 1');
  await shownPage(window).toMatch('Page 3 of 4');
  await viewer.locator('#query').press('Escape');

  // The phrase stands on all four pages, so the page number has to decide which match is selected:
  // the one on page 2, though the view was on page 3.
  await show({ page: 2, search: 'opens at dawn' });
  await viewer.locator('.highlight.selected').waitFor();
  await shownPage(window).toMatch('Page 2 of 4');

  await window.locator('.vsb-zoom').click();
  await window.locator('.vsb-custom input').fill('130');
  await window.locator('.vsb-custom input').press('Enter');
  await expect.poll(() => window.locator('.vsb-zoom').innerText()).toBe('130%');
  expect(await accessibilityFaults(page)).toEqual([]);

  await viewer.locator('.textLayer').getByText('Bergen').first().dblclick();
  const bar = window.locator('.vow-sel');
  // A double click selected the word, and the quote must hold just that, with its origin.
  await bar.getByRole('button', { name: 'Add to chat' }).click();
  expect(await page.evaluate('preview.quotes')).toEqual([{ kind: 'quote', text: 'Bergen', source: 'selection' }]);
  await bar.locator('[data-name=explain]').click();
  await expect.poll(() => bar.locator('textarea').inputValue()).toBe(explained.text);
  // Looks at the last request to the model: it has to carry the reading instruction and, after it,
  // the selected word.
  expect(JSON.stringify(model.requests.at(-1))).toMatch(/help with reading.*Bergen/);
  // The exact list shows that a PDF's bar, being for reading, offers nothing that would change the
  // text.
  expect(await bar.getByRole('button').allInnerTexts()).toEqual(['Translate', 'Explain', 'Copy', 'Dismiss']);
});

test('a locked PDF asks until the password is right, and a damaged one says so without being taken for a broken app', async () => {
  const { window, viewer, show } = await openPdf({ expectedErrors: [/pdf|password/i] });
  await viewer.locator('.textLayer').first().waitFor();
  await show({ path: 'locked.pdf' });
  const password = viewer.locator('#password');
  await password.locator('input').fill('wrong');
  await password.getByRole('button', { name: 'Open' }).click();
  await password.getByText('Wrong password').waitFor();
  // Cancelling must not be a dead end: the viewer keeps a button that brings the password form
  // back.
  await password.getByRole('button', { name: 'Cancel' }).click();
  await viewer.getByRole('button', { name: 'Enter password' }).click();
  await password.locator('input').fill('sesame');
  await password.locator('input').press('Enter');
  await viewer.locator('.textLayer').getByText('A secret harbour').waitFor();

  await show({ path: 'broken.pdf' });
  await window.getByText('damaged').waitFor();
  // A damaged document is a message within the preview and must not raise the shell's error for a
  // failed app.
  expect(await window.locator('.t-app-error').count()).toBe(0);
});
