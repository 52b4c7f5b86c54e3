/*
 * Types, pastes and drops files into the composer inside a small host app, and checks both what
 * the app gets and what is sent. All tests share one shell, opened once, and each opens the app
 * anew through `openComposer`, which gives it a fresh `host` object. That global is the meeting
 * point: the composer writes to it through its bindings, and the tests read or change it with
 * `page.evaluate`. Keys go to the composer because `openComposer` clicks it first.
 */
import type { Locator } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import type { ComposerHandle, SubmittedMessage } from '../../../web/chat/composer/contract.ts';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openShell } from '../../support/browser/shell.ts';
import { whenDone } from '../../support/lifetime.ts';

declare global {
  /** In the page: the state of the app that hosts the composer. */
  var host: {
    text: string;
    files: { path: string }[];
    chips: object[];
    /**
     * Goes only from the host to the composer; a test sets it to play an upload under way.
     */
    uploading: boolean;
    sent: SubmittedMessage[];
    composer: ComposerHandle;
  };
}

/** The composer in an app's shadow root, where selections behave differently from the document's. */
const HOST = `export default { mount({ el, Vue }) {
  const host = (globalThis.host = Vue.reactive({
    text: '', files: [], chips: [], uploading: false, sent: [], composer: null,
  }));
  const upload = (files) => host.files.push(...files.map(({ name }) => ({ path: 'uploads/' + name, name })));
  const template = \`<ostrel-composer style="margin: 280px 16px 0" attach :ref="(it) => (host.composer = it)" :upload
    v-model="host.text" v-model:files="host.files" v-model:chips="host.chips"
    :uploading="host.uploading" @submit="host.sent.push($event)" />\`;
  Vue.createApp({ template, setup: () => ({ host, upload }) }).mount(el);
} };`;

let desktop: Awaited<ReturnType<typeof openShell>>;
beforeAll(async () => {
  desktop = await openShell({ apps: { host: HOST }, files: { 'readme.md': '', 'docs/report.txt': '' } });
});

async function openComposer() {
  const { page, openApp } = desktop;
  const window = await openApp('host');
  // A dispatched click goes straight to the button, without Playwright's checks that it is visible
  // and not covered.
  whenDone(() => window.getByRole('button', { name: 'Close Window' }).dispatchEvent('click'));
  const input = window.getByRole('textbox');
  await input.click();
  return { page, window, input, keys: page.keyboard, text: () => page.evaluate(() => host.text) };
}

function paste(input: Locator, content: { text?: string; file?: string }): Promise<void> {
  return input.evaluate((element, { text, file }) => {
    // The transfer is built in the page, because such an object cannot be passed in from the test.
    const clipboardData = new DataTransfer();
    if (text) clipboardData.setData('text/plain', text);
    if (file) clipboardData.items.add(new File(['x'], file));
    // A scripted paste event inserts nothing by itself, so whatever arrives in the text was put
    // there by a handler.
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }, content);
}

test('an at sign opens the menu, whose choice becomes a chip and a note for the model', async () => {
  const { page, window, keys, text } = await openComposer();
  const menu = window.getByRole('listbox');
  // The first at sign stands inside a word and must remain plain text up to the wire; the second
  // starts a word and opens the menu.
  await keys.type('mail@re and @re');
  await menu.waitFor();
  await keys.press('Escape');
  await menu.waitFor({ state: 'detached' });

  // Typing on after Escape brings the menu back, now for `rep`.
  await keys.type('p');
  await menu.getByRole('option', { name: 'report.txt' }).waitFor();
  await keys.type('ort.');
  await expect.poll(() => menu.getByRole('option').count()).toBe(1);
  expect(await accessibilityFaults(page)).toEqual([]);
  await keys.press('Enter');
  await keys.type('please');
  expect(await text()).toBe('mail@re and <@file:docs%2Freport.txt|report.txt> please');

  await keys.press('Enter');
  // A single entry shows that the Enter which chose the option did not send as well. The chip has
  // moved into a note on top, and the two spaces around it have become one.
  expect(await page.evaluate(() => host.sent.map(({ wire }) => wire))).toEqual([
    '(cited workspace file: docs/report.txt)\nmail@re and please',
  ]);
});

test('pasted code keeps its lines and its indentation, and is undone in one step', async () => {
  const { page, input, keys, text } = await openComposer();
  const code = 'if (a < b) {\n    <b>go</b>;\n\n\tstop();\n}';
  await keys.type('Fix:');
  await keys.press('Shift+Enter');
  // The clipboard holds CRLF line ends here, while the wire must carry plain line feeds.
  await paste(input, { text: code.replaceAll('\n', '\r\n') });
  await keys.press('Enter');
  expect(await page.evaluate(() => host.sent[0]?.wire)).toBe(`Fix:\n${code}`);
  // One press must take away the whole paste; `trim` allows for the line break from Shift+Enter.
  await keys.press('ControlOrMeta+z');
  expect((await text()).trim()).toBe('Fix:');
});

test('Enter that ends an input-method composition sends nothing', async () => {
  const { page, keys } = await openComposer();
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 });
  // Key code 229 marks a key that the input method is handling, so this Enter belongs to the
  // composition.
  await devtools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 229 });
  await devtools.send('Input.insertText', { text: '你' });
  expect(await page.evaluate(() => host.sent.length)).toBe(0);
  await keys.press('Enter');
  expect(await page.evaluate(() => host.sent.map(({ text }) => text))).toEqual(['你']);
});

test('chips and the lists of the host follow each other', async () => {
  const { page, window, input, keys, text } = await openComposer();
  const paths = () => page.evaluate(() => host.files.map(({ path }) => path));
  await keys.type('ab');
  await window
    .locator('input[type=file][multiple]')
    .setInputFiles({ name: 'z', mimeType: 'text/plain', buffer: Buffer.from('z') });
  await keys.press('Home');
  await keys.press('ArrowRight');
  await paste(input, { file: 'y' });
  await expect.poll(text).toBe('a<@upload:uploads%2Fy|y> b<@upload:uploads%2Fz|z> ');
  // The list follows the places in the text, not the order of arrival: `z` was added first, but
  // `y` was pasted before it, between `a` and `b`.
  expect(await paths()).toEqual(['uploads/y', 'uploads/z']);

  // The first press removes the space behind the chip, the second the chip and with it the host's
  // file.
  await keys.press('Backspace');
  await keys.press('Backspace');
  await keys.type('-');
  expect([await text(), await paths()]).toEqual(['a-b<@upload:uploads%2Fz|z> ', ['uploads/z']]);

  // The text given here lacks the new chip, so the composer has to add its token; with no label
  // given, the id serves as one.
  await page.evaluate(() => Object.assign(host, { text: 'new', files: [], chips: [{ kind: 'quote', id: 'To be' }] }));
  await expect.poll(text).toContain('<@quote:To%20be|To%20be>');
  await window.locator('.composer-chip').hover();
  await window.locator('.composer-x').click();
  expect([await text(), await page.evaluate(() => host.chips)]).toEqual(['new', []]);
});

test('files that arrive while the user types on stand where they were given, and split no word', async () => {
  const { page, keys, text } = await openComposer();
  await keys.type('See ');
  // The place is fixed now, behind `See `. What is typed afterwards stays behind the files, and
  // `te` and `ll` must still join up as `tell`.
  await page.evaluate(() => void (host.uploading = true));
  await keys.type('and te');
  for (const path of ['uploads/a', 'uploads/b']) {
    await page.evaluate((path) => void host.files.push({ path }), path);
    await expect.poll(text).toContain(encodeURIComponent(path));
  }
  await keys.type('ll');
  expect(await text()).toBe('See <@upload:uploads%2Fa|a> <@upload:uploads%2Fb|b> and tell');
});

test('a folder is mounted, and its listing goes to the model alone', async () => {
  const { page, keys } = await openComposer();
  await page.evaluate(() => {
    // Browsers fill this read-only property only for a chosen folder, so an own property has to
    // cover it.
    const file = Object.defineProperty(new File(['x'], 'a.ts'), 'webkitRelativePath', { value: 'src/a.ts' });
    return host.composer.mountSource({ files: [file] });
  });
  await keys.press('Enter');
  const [message] = await page.evaluate(() => host.sent.map(({ wire, modelText }) => ({ wire, modelText })));
  expect(message?.wire).toBe('(attached folder: mounts/src)');
  // `[^]*` also runs across line breaks, which `.` would not. The wire holds just the closing
  // note, without the listing.
  expect(message?.modelText).toMatch(
    /^\(Mounted local folder "src"[^]*mounts\/src\/a\.ts[^]*\(attached folder: mounts\/src\)$/,
  );
});
