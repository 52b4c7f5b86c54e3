/*
 * Works the files app over a real folder, by mouse, by keyboard and by changes made behind its
 * back. `openFiles` starts a shell with the given files and hands back the window, a way to find a
 * row and a way to look at the disk, so the tests can compare what is shown with what has
 * happened. File operations finish some time after the gesture, which is why the disk is usually
 * polled. Within a test the steps build on one another: the open folder, the selection and the
 * undo history carry over.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { opxOf, soundApp } from '../../support/app-package.ts';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openShell, type ShellSetup, withOs } from '../../support/browser/shell.ts';

/**
 * The setup is spread last, so a caller that names its own `expectedErrors` replaces the ones
 * given here.
 */
async function openFiles(setup: ShellSetup) {
  // A browser calls a name that is taken, or a file that has gone, an error.
  const shell = await openShell({ expectedErrors: [/status of 40[49]/], ...setup });
  const window = await shell.openApp('files', { size: { width: 900, height: 560 } });
  // The name must match exactly, so 'a.txt' does not find 'a copy.txt'. Among search results a row
  // goes by its path, such as 'docs/deep/report.md'.
  const row = (name: string | RegExp) =>
    window.locator('.file-row').filter({ has: shell.page.getByText(name, { exact: true }) });
  const there = (path: string) => existsSync(join(shell.workspace, path));
  return { ...shell, window, row, there };
}

/** Drops files from outside the browser, which no mouse of a test can hold. */
async function dropFromOutside(target: Locator, files: Record<string, string>): Promise<void> {
  await target.evaluate((element, files) => {
    // Built inside the page, because a DataTransfer belongs to the browser; only names and texts
    // are passed in. The three events share it, in the order of a real drag.
    const dataTransfer = new DataTransfer();
    for (const [name, text] of Object.entries(files)) dataTransfer.items.add(new File([text], name));
    for (const type of ['dragenter', 'dragover', 'drop'])
      element.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true, composed: true }));
  }, files);
}

/**
 * A locator among the stops is a place to move to, and a number is a time in milliseconds to rest
 * there with the button held down.
 */
async function dragSlowly(page: Page, from: Locator, ...stops: (Locator | number)[]): Promise<void> {
  await from.hover();
  await page.mouse.down();
  for (const stop of stops) {
    if (typeof stop === 'number') {
      await page.waitForTimeout(stop);
      continue;
    }
    // Measured on arrival and not beforehand, since a stop may be a row that appears only when a
    // folder opens during the drag.
    const box = (await stop.boundingBox())!;
    // Aims at the middle but at most 60 pixels from the left edge: 60 into a row 600 wide, 40 into
    // a crumb 80 wide. The short move at the end sends one more event while the pointer is over
    // the target.
    const [x, y] = [box.x + Math.min(60, box.width / 2), box.y + box.height / 2];
    await page.mouse.move(x, y, { steps: 4 });
    await page.mouse.move(x + 2, y);
  }
  await page.mouse.up();
}

test('entries are dragged to folders, crumbs, the trash, the desktop and a chat', async () => {
  const names = ['a.txt', 'b.txt', 'c.txt', 'd.txt', 'e.txt'];
  // Each file holds its own path as its text, so the last check can tell the old `a.txt` from the
  // one that replaced it.
  const files = Object.fromEntries([...names, 'docs/deep/old.txt', 'docs/a.txt'].map((path) => [path, path]));
  const { page, window, row, there, openApp, workspace, home } = await openFiles({
    files,
    viewport: { width: 1700, height: 860 },
  });
  const answer = (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true }).click();

  // A folder opens when the drag rests over it, and the drag goes on inside.
  await dragSlowly(page, row('b.txt'), row('docs'), 1100, row('deep'));
  await expect.poll(() => there('docs/deep/b.txt')).toBe(true);
  expect(there('b.txt')).toBe(false);

  const crumb = window.getByRole('button', { name: 'Workspace' }).last();
  // The drag has left the window in docs, so this row is docs/a.txt. In the workspace it meets
  // another a.txt, and keeping both makes it 'a copy.txt'.
  await row('a.txt').dragTo(crumb);
  await answer('Keep Both');
  await expect.poll(() => there('a copy.txt')).toBe(true);
  expect(there('docs/a.txt')).toBe(false);
  await crumb.click();

  await row('c.txt').click();
  await row('d.txt').click({ modifiers: ['ControlOrMeta'] });
  // Dragging one row of a selection takes the other along. The `||` below turns false only when
  // both files have gone, and the `&&` after the undo turns true only when both are back.
  await row('c.txt').dragTo(window.getByRole('button', { name: 'Trash' }));
  await answer('OK');
  await expect.poll(() => there('c.txt') || there('d.txt')).toBe(false);
  await window.getByRole('button', { name: 'Trash' }).click();
  await row('c.txt').waitFor();
  await row('d.txt').waitFor();
  expect(readdirSync(join(home.dataRoot, 'Trash'))).toHaveLength(2);
  await page.keyboard.press('Control+z');
  await expect.poll(() => there('c.txt') && there('d.txt')).toBe(true);
  await crumb.click();

  // Names a point low on the left, because the centre, which `dragTo` would take, may lie beneath
  // a window. The row is dragged again below, so this drop must leave the file in its folder.
  await row('e.txt').dragTo(page.locator('.desktop-page'), { targetPosition: { x: 60, y: 640 } });
  await page.locator('.dicon').getByText('e.txt').waitFor();

  const chat = await openApp('chat', { size: { width: 560, height: 500 } });
  // Sets the chat beside the files window, so that the row and the text box can both be reached.
  // At 560 wide it ends at 1660, inside the viewport of 1700.
  await page.evaluate("shell.store.windows.find((win) => win.appId === 'chat').x = 1100");
  await row('e.txt').dragTo(chat.getByRole('textbox').last());
  await chat.getByText('e.txt').waitFor();

  await dropFromOutside(window.locator('.file-list'), { 'new.txt': 'new', 'a.txt': 'other' });
  await answer('Replace');
  await expect.poll(() => readFileSync(join(workspace, 'a.txt'), 'utf8')).toBe('other');
  expect(readFileSync(join(workspace, 'new.txt'), 'utf8')).toBe('new');
  // Keys go to whatever has the focus, so the list needs it back before the undo.
  await window.locator('.file-list').focus();
  await page.keyboard.press('Control+z');
  await expect.poll(() => readFileSync(join(workspace, 'a.txt'), 'utf8')).toBe('a.txt');
});

test('by keyboard alone a file is found, looked at, renamed and moved, and all that is taken back', async () => {
  const files = { 'docs/deep/report.md': '# Report', 'docs/other.txt': '', 'target/x.txt': '' };
  const { page, window, row, there } = await openFiles({ files });
  await row('docs').waitFor();
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };

  await press('Control+f');
  await page.keyboard.type('report');
  await row('docs/deep/report.md').waitFor();
  // The arrow selects the result, the first Space opens the preview and the second closes it. The
  // selection must outlast this, since the rename below acts on it.
  await press('ArrowDown', 'Space');
  const preview = page.locator('.window').getByRole('heading', { name: 'Report' });
  await preview.waitFor();
  await press('Space');
  await preview.waitFor({ state: 'detached' });

  await press('Control+e');
  await page.getByRole('textbox', { name: 'New name:' }).fill('final.md');
  await press('Enter');
  await expect.poll(() => there('docs/deep/final.md')).toBe(true);

  await press('Escape', 'Escape');
  // Here and below, the wait for a row makes sure that the new listing is there before the next
  // key; a key sent too early would act on the old one.
  await row('docs').waitFor();
  await press('ArrowDown', 'Enter');
  await row('deep').waitFor();
  await press('ArrowDown', 'Enter');
  await row('final.md').waitFor();
  // Cuts the file and climbs from deep through docs to the workspace. What was cut has to survive
  // these changes of folder until it is pasted in target.
  await press('ArrowDown', 'Control+x', 'Control+ArrowUp');
  await row('other.txt').waitFor();
  await press('Control+ArrowUp');
  await row('target').waitFor();
  await press('ArrowDown', 'ArrowDown', 'Enter');
  await row('x.txt').waitFor();
  await press('Control+v');
  await page.getByText('Moved 1 items').waitFor();
  expect(there('target/final.md')).toBe(true);

  // Undo runs backwards: first the move, which brings final.md back to deep, and then the rename,
  // which makes it report.md again.
  await press('Control+z');
  await expect.poll(() => there('docs/deep/final.md')).toBe(true);
  await press('Control+z');
  await expect.poll(() => there('docs/deep/report.md')).toBe(true);
  expect(await accessibilityFaults(page)).toEqual([]);
  await window.getByRole('status').first().waitFor();
});

test('an app package is installed by a double click and opens from the desktop', async () => {
  // The later key wins, so this module takes the place of any app.js that came with the package.
  // The text it writes shows that the installed code really runs.
  const app = { ...soundApp('jotter'), 'app.js': "export default { mount({ el }) { el.textContent = 'It runs'; } };" };
  const { page, row } = await openFiles({ files: { 'jotter.opx': opxOf('jotter', app) } });
  await row('jotter.opx').dblclick();
  const dialog = page.getByRole('dialog');
  await dialog.getByText(/Install app .*\(jotter\).* Contains 2 files/).waitFor();
  await dialog.getByRole('button', { name: 'OK' }).click();
  const icon = page.locator('.dicon').filter({ hasText: 'Notes' });
  await icon.waitFor();
  await icon.dblclick();
  await page.getByText('It runs').waitFor();
});

test('the folder that is on show goes away, and the nearest one above it takes its place', async () => {
  const { page, window, row, workspace } = await openFiles({ files: { 'a/b/c/x.txt': '', 'a/y.txt': '' } });
  await row('a').waitFor();
  await withOs(window, (os) => void os.open('files', { reveal: 'a/b/c/x.txt' }));
  // Both conditions must hold for one row: revealing a file opens its folder and selects it there.
  await row('x.txt').and(window.locator('[aria-selected=true]')).waitFor();
  const { rmSync } = await import('node:fs');
  // Takes away the shown folder a/b/c together with its parent, so the nearest one left is a,
  // known by y.txt. The event sent afterwards tells the app to look again.
  rmSync(join(workspace, 'a/b'), { recursive: true });
  await page.evaluate("shell.store.windows.find((win) => win.appId === 'files').appOs.bus.emit('files:changed', {})");
  await row('y.txt').waitFor();
});
