/*
 * Puts the file preview into a small app inside the real shell and edits a letter, a deck and a
 * workbook through it. Most tests go through openPreview, which starts the shell, opens the app
 * and loads a document; state is then read from the global that the app leaves in the page.
 * Results are judged outside the browser too, by converting the stored file with LibreOffice. The
 * tests cover editing, failed and overtaken saves, drafts, passwords, damaged files and toolbars
 * of several windows.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { FrameLocator, Locator, Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openShell, type ShellSetup } from '../../support/browser/shell.ts';
import { convertOffice } from '../../support/libreoffice.ts';
import { deckFile, letterFile, workbookFile } from '../../support/office-files.ts';
import { officeCrypto } from '../../../web/office/suite/crypto/office-crypto.ts';

/**
 * Source of the app, handed to the shell as text. It sets its state on globalThis, which is how
 * the tests change the path, call the preview's methods and read its last status. Opening the app
 * again replaces that global, so preview then means the newest window.
 */
const PREVIEW = `export default {
  styles: '.app-root, .ofp { height: 100% }',
  mount({ el, Vue, os }) {
    const state = { os, props: Vue.reactive({ path: '' }), view: Vue.ref(null), status: Vue.ref({}) };
    globalThis.preview = state;
    const template = '<ostrel-toolbar-mode :name="props.path" variant="title" />' +
      '<ostrel-file-preview ref="view" v-bind="props" :os="os" @status="status = $event" />';
    Vue.createApp({ setup: () => state, template }).mount(el);
  },
};`;

/**
 * Seen from outside the template, Vue's refs are not unwrapped, so status and view are reached
 * through value, while props is a reactive object used directly.
 */
interface PreviewState {
  props: { path: string };
  status: { value: { officeDirty: boolean } };
  view: {
    value: Record<'saveOfficeEdits' | 'snapshotOffice', () => Promise<unknown>> & { openOfficeDraft(b: Blob): boolean };
  };
}

declare global {
  /** The test's app: its preview's props and operations, and what that told last. */
  var preview: PreviewState;
}

/**
 * Starts with the damaged file and gets the real documents in beforeAll, so it must not be read
 * for them while the module loads.
 */
const files: Record<string, Uint8Array> = { 'broken.docx': Buffer.from('PK no more') };

beforeAll(async () => {
  files['letter.docx'] = readFileSync(await letterFile());
  files['deck.pptx'] = readFileSync(await deckFile());
  files['book.xlsx'] = readFileSync(await workbookFile());
});

/**
 * The setup is spread last, so files given there replace the shared set as a whole. A test that
 * adds one has to spread the shared files itself.
 */
async function openPreview(path: string, setup: ShellSetup = {}) {
  const shell = await openShell({ files, apps: { shower: PREVIEW }, ...setup });
  const window = await shell.openApp('shower', { size: { width: 1200, height: 760 } });
  await show(shell.page, window, path);
  const frame = window.frameLocator('iframe.ostrel-office');
  const save = () => shell.page.evaluate(() => preview.view.value.saveOfficeEdits());
  return { ...shell, window, frame, save };
}

/**
 * Resolves once the document's frame has lost its waiting class; acting earlier would reach an
 * editor that is not ready.
 */
async function show(page: Page, window: Locator, path: string): Promise<void> {
  await page.evaluate((path) => void (preview.props.path = path), path);
  await window.locator('iframe.ostrel-office:not(.waiting)').waitFor();
}

/**
 * Returns the unfinished assertion, so the caller adds the matcher and awaits it. The status
 * arrives through an event, which is why it is polled.
 */
const isDirty = (page: Page) => expect.poll(() => page.evaluate(() => preview.status.value.officeDirty));

/** Each selects a word in its document and gives what stands there. */
const SELECT: Record<string, (frame: FrameLocator, page: Page) => Promise<unknown>> = {
  'letter.docx': (frame) => frame.locator('.pages, #scroller').getByText('Price').dblclick(),
  'deck.pptx': async (frame, page) => {
    await frame.locator('#editorwrap').getByText('Results').first().dblclick();
    await page.keyboard.press('ControlOrMeta+a');
  },
  'book.xlsx': async (frame, page) => {
    await frame.locator('#fbinput').click();
    await page.keyboard.press('ControlOrMeta+a');
  },
};

test.each([
  ['letter.docx', 'Price', 'txt:Text'],
  ['deck.pptx', 'Results', 'fodp'],
  ['book.xlsx', 'Month', 'csv'],
])('%s is edited by toolbar, keyboard and selection bar, and other programs read it', async (path, word, format) => {
  // The single scripted step is the model's answer to the polish button.
  const { page, window, frame, save, workspace } = await openPreview(path, { steps: ['Better'] });
  await SELECT[path]?.(frame, page);
  const bar = window.locator('.vow-sel');
  await bar.locator('.vow-btn[data-name=polish]').click();
  await expect.poll(() => bar.locator('textarea').inputValue()).toBe('Better');
  // Insert puts the answer behind the selected word, and typing goes on from there: 'Price'
  // becomes 'PriceBetter' and then 'PriceBetter typed'.
  await bar.locator('[data-act=insert]').click();
  await page.keyboard.type(' typed');
  // In a workbook the text is still in the formula bar, and Enter puts it into the cell.
  if (path === 'book.xlsx') await page.keyboard.press('Enter');
  await isDirty(page).toBe(true);
  await window.locator('.vdtb [data-id=bold]').click();

  expect(await save()).toBe(true);
  await isDirty(page).toBe(false);
  const [read = ''] = await convertOffice([join(workspace, path)], format);
  // The deck is converted to flat XML, where the words may be split by tags; dropping these joins
  // them again for the comparison.
  const text = readFileSync(read, 'utf8').replace(/<[^>]*>/g, '');
  expect(text.includes(`${word}Better typed`), path).toBe(true);
  expect(await accessibilityFaults(page)).toEqual([]);
});

/** Writes into the first cell. */
async function fill(page: Page, frame: FrameLocator, text: string): Promise<void> {
  await frame.locator('#fbinput').fill(text);
  await page.keyboard.press('Enter');
}

test('what a refused or a slow save leaves behind stays unsaved, and a draft begins so', async () => {
  const { page, frame, save, workspace } = await openPreview('book.xlsx', { expectedErrors: [/50[03]|refused/] });
  const stored = () =>
    convertOffice([join(workspace, 'book.xlsx')], 'csv').then(([text = '']) => readFileSync(text, 'utf8'));
  // Refuses just the writing; reading the file still goes through to the server.
  await page.route('**/api/files*', (route) =>
    route.request().method() === 'PUT' ? route.fulfill({ status: 500, body: 'refused' }) : route.fallback(),
  );
  await fill(page, frame, 'First');
  expect(await save()).toBe(false);
  await frame.getByText('could not be completed').waitFor();
  await frame.getByRole('button', { name: 'OK' }).click();
  await isDirty(page).toBe(true);
  await page.unroute('**/api/files*');

  let arrived = () => {};
  let go = () => {};
  // Two signals hold the second save in mid-air: onItsWay tells the test that the request has left
  // the page, and go lets it continue to the server.
  const onItsWay = new Promise<void>((resolve) => (arrived = resolve));
  await page.route('**/api/files*', async (route) => {
    if (route.request().method() === 'PUT') {
      arrived();
      // The promise's callback runs at once, so go is already set when the test wakes from
      // onItsWay.
      await new Promise<void>((resolve) => (go = resolve));
    }
    await route.fallback();
  });
  const saving = save();
  await onItsWay;
  await fill(page, frame, 'Second');
  go();
  // The file holds 'First', but 'Second' was typed while it travelled. The save therefore reports
  // false and the document stays unsaved.
  expect(await saving).toBe(false);
  await isDirty(page).toBe(true);
  expect(await stored()).toContain('First');
  await page.unroute('**/api/files*');

  // Opens a snapshot of the current state as a draft. It differs from the stored file, so it has
  // to count as unsaved from the start.
  await page.evaluate(async () => {
    const { view } = preview;
    const draft = (await view.value.snapshotOffice()) as Blob;
    view.value.openOfficeDraft(draft);
  });
  await isDirty(page).toBe(true);
  await expect.poll(save).toBe(true);
  expect(await stored()).toContain('Second');
});

test('a locked document asks until the password is right, and a damaged one says what is wrong', async () => {
  const locked = await officeCrypto.encrypt(files['deck.pptx'] ?? new Uint8Array(), 'sesame');
  const { page, window, frame } = await openPreview('book.xlsx', { files: { ...files, 'locked.pptx': locked } });
  // Sets the path without show, which would wait for a ready frame although the password is asked
  // for first.
  await page.evaluate(() => void (preview.props.path = 'locked.pptx'));
  const password = window.getByLabel('Password', { exact: true });
  await password.fill('wrong');
  await password.press('Enter');
  await window.getByText('Wrong password. Try again.').waitFor();
  await password.fill('sesame');
  await window.getByRole('button', { name: 'Open' }).click();
  await frame.locator('#editorwrap').getByText('Results').waitFor();

  await page.evaluate(() => void (preview.props.path = 'broken.docx'));
  await window.getByText(/damaged|can't be opened/).waitFor();
});

test('each window has its own toolbar, also over a full screen', async () => {
  const { page, window, openApp } = await openPreview('deck.pptx');
  const other = await openApp('shower', { size: { width: 900, height: 600 } });
  await show(page, other, 'book.xlsx');
  // Switches the toolbar off in the second window; the first must keep its own.
  await other.locator('.titlebar [data-id=mode]').click();
  expect(await other.locator('.vdtb').count()).toBe(0);
  expect(await window.locator('.vdtb').count()).toBe(1);

  await window.locator('.titlebar').click();
  // In full screen just the requested element and what lies over it can be seen, so the font list
  // has to open there to be clicked.
  await window.locator('.pv-body').evaluate((body) => body.requestFullscreen());
  await window.locator('.vdtb [data-id=font]').click();
  await window.locator('.vdtb-fly').getByText('Arial', { exact: true }).click();
  expect(await window.locator('.vdtb-fly').count()).toBe(0);
});
