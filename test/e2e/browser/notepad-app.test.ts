/*
 * Exercises the notepad against real files, a scripted model and a server that can be killed. The
 * helpers open the window, wait for its editor, read files from the workspace as bytes and answer
 * dialogs by the button's name. Tests type through the page's keyboard, so the focus must be in
 * the editor, and they compare the file on disk with the text in the notepad's state. Files are
 * also changed from outside between edits, which is how the conflicts arise.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { SERVER_AWAY } from '../../support/browser/page.ts';
import { loadShell, openApp, openShell, type ShellSetup, withOs } from '../../support/browser/shell.ts';
import { call } from '../../support/model.ts';

async function openNotepad(setup: ShellSetup, path?: string) {
  // The setup comes last, so a test that names its own expected errors replaces this default and
  // does not add to it.
  const shell = await openShell({ expectedErrors: [/status of 412/], ...setup });
  const window = await shell.openApp('notepad', { ...(path && { path }), size: { width: 900, height: 600 } });
  await window.locator('.cm-content').waitFor();
  const read = (file: string) => readFileSync(join(shell.workspace, file));
  const dialog = shell.page.getByRole('dialog');
  // An exact name is needed because a button is otherwise also found by a part of its name.
  const answer = (name: string) => dialog.getByRole('button', { name, exact: true }).click();
  return { ...shell, window, read, answer, tab: (name: string) => window.locator('.np-name', { hasText: name }) };
}

/** The whole text, of which the editor has only the part in view on the page. */
const textIn = (window: Locator) =>
  window.page().evaluate<string>("shell.store.windows.find((win) => win.appId === 'notepad').__notepad.state.text");

/** Waits for the end of a save that has begun. That it went well shows only for a moment. */
const untilSaved = (window: Locator) => window.getByText('Saving…').waitFor({ state: 'detached' });

async function save(page: Page, window: Locator): Promise<void> {
  await page.keyboard.press('Control+s');
  await untilSaved(window);
}

test('files keep their form, and those in another encoding open as copies', async () => {
  // The files differ in what a careless save would lose: a byte order mark, CRLF line ends, a
  // blank at the end of the name, and bytes that are not UTF-8.
  const files = {
    'data.csv': '\uFEFFa,b\r\n1,2\r\n',
    'data.csv ': new TextEncoder().encode('ends in a blank'),
    'gbk.txt': new Uint8Array([0xc4, 0xe3, 0xba, 0xc3]),
    'utf16.txt': new Uint8Array([0xff, 0xfe, 0x41, 0, 0x0a, 0]),
  };
  const { page, window, read, tab, openApp: open } = await openNotepad({ files }, 'data.csv');
  await tab('data.csv').waitFor();
  // Saving without an edit must give back the same text. The decoded buffer keeps the byte order
  // mark, so the comparison covers it too.
  await save(page, window);
  expect(read('data.csv').toString()).toBe(files['data.csv']);
  await page.keyboard.press('Control+End');
  await page.keyboard.type('3,4');
  await save(page, window);
  expect(read('data.csv').toString()).toBe('\uFEFFa,b\r\n1,2\r\n3,4');

  for (const [path, text] of [
    ['data.csv ', 'ends in a blank'],
    ['gbk.txt', '你好'],
    ['utf16.txt', 'A'],
  ] as const) {
    await open('notepad', { path });
    await window.locator('.cm-line').first().getByText(text, { exact: true }).waitFor();
    // Opening a file, even one in another encoding, must not touch its bytes.
    expect(new Uint8Array(read(path))).toEqual(files[path]);
  }
  // Two of the three files become untitled copies, the GBK and the UTF-16 one. The file whose name
  // ends in a blank is plain UTF-8.
  await expect.poll(() => tab('Untitled').count()).toBe(2);
  expect(await accessibilityFaults(page)).toEqual([]);
});

test('a file that is renamed in Files keeps its tab, its preview and its shortcut', async () => {
  // A window may still ask for the folder's new name while the file in it gets its own.
  const expectedErrors = [/status of 404 .*op=stat/];
  const {
    page,
    window,
    workspace,
    read,
    tab,
    openApp: open,
  } = await openNotepad({ files: { 'a/n.txt': '1' }, expectedErrors }, 'a/n.txt');
  const preview = await open('preview', { path: 'a/n.txt' });
  const files = await open('files');
  await withOs(files, (os) => os.addToDesktop('a/n.txt'));
  // The name is matched exactly, as a one-letter name like "a" would otherwise be found within
  // many others.
  const row = (name: string) => files.locator('.file-row').filter({ has: page.getByText(name, { exact: true }) });
  const rename = async (name: string, to: string) => {
    await row(name).click();
    await page.keyboard.press('Control+e');
    await page.getByRole('dialog').getByRole('textbox').fill(to);
    await page.keyboard.press('Enter');
    await row(to).waitFor();
  };
  // The folder goes first, then the file in it, so the path changes twice: a/n.txt, b/n.txt,
  // b/m.txt. Tab, preview and shortcut have to follow both steps.
  await rename('a', 'b');
  await row('b').dblclick();
  await rename('n.txt', 'm.txt');

  await preview.getByText('m.txt').first().waitFor();
  await expect.poll(() => page.evaluate('shell.store.fileShortcuts[0].path')).toBe('b/m.txt');
  await open('notepad');
  await tab('m.txt').waitFor();
  await window.locator('.cm-content').click();
  await page.keyboard.press('Control+End');
  await page.keyboard.type('2');
  await save(page, window);
  expect(read('b/m.txt').toString()).toBe('12');
  // A save to the old path could have brought the folder back.
  expect(existsSync(join(workspace, 'a'))).toBe(false);
});

test('what the agent writes meanwhile is taken over, or never lost without a question', async () => {
  const steps = [call('write_file', { path: 'a.txt', content: 'by the agent' }), 'Done.'];
  const { page, window, workspace, read, answer } = await openNotepad({ files: { 'a.txt': 'first' }, steps }, 'a.txt');
  await window.getByText('first').waitFor();
  // The notepad has no unsaved edits here, so the agent's text is expected to appear without a
  // question.
  await page.evaluate("shell.store.windows[0].appOs.ask('Write it')");
  await window.getByText('by the agent').waitFor();

  await page.keyboard.press('Control+End');
  await page.keyboard.type(' and me');
  // Now both sides have changed: the window has an unsaved edit and the file has new content. The
  // save must ask, and Cancel must leave the file as the other writer left it.
  writeFileSync(join(workspace, 'a.txt'), 'by another');
  await page.keyboard.press('Control+s');
  await answer('Cancel');
  expect(read('a.txt').toString()).toBe('by another');
  await page.keyboard.press('Control+s');
  await answer('Overwrite');
  await untilSaved(window);
  expect(read('a.txt').toString()).toBe('by the agent and me');

  await page.keyboard.type('!');
  writeFileSync(join(workspace, 'a.txt'), 'the last word');
  await page.keyboard.press('Control+s');
  await answer('Load Changes');
  await expect.poll(() => textIn(window)).toBe('the last word');
  // Loading the other text is a step that can be undone, so the edit it replaced, with its
  // exclamation mark, is not lost.
  await page.keyboard.press('Control+z');
  await expect.poll(() => textIn(window)).toBe('by the agent and me!');
});

test('an answer goes to the passage that it is about, wherever that is now, and undo takes it back', async () => {
  const passage = 'A dull line.\n\n```js\nlet x = 1;\n```\n\n';
  // The passage has 36 characters, so 1389 copies make 50,004, far more than the part that is
  // replaced below.
  const original = passage.repeat(Math.ceil(50_000 / passage.length));
  const polished = 'A fine text.\n\n```js\nlet x = 1;\n```';
  // The answer is fenced with four backticks because the text inside has a fence of three.
  const steps = [`Here it is:\n\n\`\`\`\`md\n${polished}\n\`\`\`\``];
  const { page, window, tab } = await openNotepad({ files: { 'long.md': original }, steps }, 'long.md');
  await tab('long.md').waitFor();
  await page.keyboard.press('Control+Shift+a');
  await window.getByRole('button', { name: 'Polish' }).click();
  await window.getByRole('button', { name: 'Apply' }).waitFor();

  await window.locator('.cm-content').click();
  await page.keyboard.press('Control+Home');
  // Moves the passage by seven characters while the answer waits, and the new tab then takes its
  // place in view. Applied at the old position or to the current tab, the answer would land in the
  // wrong text.
  await page.keyboard.type('Above. ');
  await page.keyboard.press('Control+t');
  await page.keyboard.type('Another text');
  await window.getByRole('button', { name: 'Apply' }).click();
  // The first 12,000 characters are replaced. 333 whole passages take 11,988 of them, so the cut
  // falls 12 characters into the next, right after "A dull line."
  await expect.poll(() => textIn(window)).toBe(`Above. ${polished}${original.slice(12_000)}`);
  // The first undo takes back the answer, the second the words typed above it.
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+z');
  await expect.poll(() => textIn(window)).toBe(original);
  await tab('Untitled').last().click();
  expect(await textIn(window)).toBe('Another text');
});

test('drafts outlive a reload and a crash of the server, and unsaved edits keep the window open', async () => {
  const expectedErrors = [SERVER_AWAY];
  const { page, window, server, home, answer, tab } = await openNotepad({ files: { 'a.txt': 'A' }, expectedErrors });
  await page.keyboard.type('A draft');
  await window.getByText('Draft saved').waitFor();
  server.child.kill('SIGKILL');
  // The port must be free again before the next server takes it. Home and port stay the same, so
  // the new server finds the old data and the page its old port.
  await server.ended;
  const { startWebProgram } = await import('../../support/program.ts');
  const next = await startWebProgram(home, { port: server.port });
  await loadShell(page, next.url);
  const again = await openApp(page, 'notepad', { path: 'a.txt' });
  await again.locator('.np-name', { hasText: 'a.txt' }).waitFor();
  await page.keyboard.type('B');
  await again.getByText('Unsaved').waitFor();
  // The promise of close is dropped, as waiting for it here could block the answer to the question
  // that it raises.
  await withOs(again, (os) => void os.close());
  await answer('Cancel');
  await again.locator('.np-name', { hasText: 'Untitled' }).first().click();
  await again.getByText('A draft').waitFor();
  expect(await tab('a.txt').count()).toBe(1);
});

test('notepads on two screens leave each other their drafts', async () => {
  const { page, window, server } = await openNotepad({});
  // Both pages belong to one browser context, so they share its storage.
  const otherPage = await page.context().newPage();
  await loadShell(otherPage, server.url);
  const other = await openApp(otherPage, 'notepad');
  for (const [win, text] of [
    [window, 'On one'],
    [other, 'On the other'],
  ] as const) {
    await win.locator('.cm-content').click();
    await win.page().keyboard.type(text);
    await win.getByText('Draft saved').waitFor();
  }

  await loadShell(page);
  const again = await openApp(page, 'notepad');
  // The tabs are picked by position and told apart by their text: the other screen's draft is
  // expected first, this screen's own second.
  for (const text of ['On the other', 'On one']) {
    await again
      .locator('.np-name')
      .nth(text === 'On one' ? 1 : 0)
      .click();
    await again.getByText(text, { exact: true }).waitFor();
  }
});

test.each(['en', 'zh-CN'])('the self-test passes in %s, and leaves the window as it was', async (language) => {
  const { page, window } = await openNotepad({ config: { ui: { language } } });
  await page.keyboard.type('Mine');
  // The self-test runs in the window that holds the typed text, and keepOpen leaves that window
  // there for the check after it.
  expect(await page.evaluate("__ostrelVerify('notepad', { keepOpen: true })")).toMatchObject({
    ok: true,
    selfTest: { passed: true },
  });
  expect(await textIn(window)).toBe('Mine');
});
