/*
 * Opens the shell's dialogs as an app would, through its `os` object, and answers them by keyboard
 * or mouse. Most tests go through `ask`, which runs the app's call and the user's answer side by
 * side and gives what the app was told. The keys go to whatever has the focus, so the results also
 * show where each dialog puts it.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Os } from '../../../web/shell/api/app-api.ts';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openShell, withOs } from '../../support/browser/shell.ts';

async function openAsker() {
  const { page, openApp, workspace } = await openShell({
    apps: { asker: 'export default { mount() {} }' },
    files: { 'docs/a.txt': 'a', 'docs/b.png': 'b', 'docs/c.txt': 'c' },
    reducedMotion: 'reduce',
    expectedErrors: [/404.*op=stat/],
  });
  const window = await openApp('asker');
  // An element must have both the role and the class, so anything else with the role of a dialog
  // is left out.
  const dialog = page.getByRole('dialog').and(page.locator('.sys-dialog'));

  /** Opens a dialog, lets `act` answer it, and gives what the app was told. */
  async function ask(open: (os: Os) => unknown, act: () => Promise<unknown>): Promise<unknown> {
    // The app's call does not finish until the dialog is answered, so the two must run together.
    // Awaiting the call first would hang.
    const [answer] = await Promise.all([withOs(window, open), dialog.waitFor().then(act)]);
    // The next question must not find the old dialog still on the page.
    await dialog.waitFor({ state: 'detached' });
    return answer;
  }

  async function press(...keys: string[]): Promise<void> {
    for (const key of keys) await page.keyboard.press(key);
  }

  return { page, window, workspace, dialog, ask, press };
}

test('message dialogs answer to the keyboard, and Enter presses the button that has the focus', async () => {
  const { page, window, dialog, ask, press } = await openAsker();

  expect(
    await ask(
      (os) => os.confirm('Delete?'),
      () => press('Enter'),
    ),
  ).toBe(true);
  // Enter alone confirmed above. One Tab moves the focus to the other button, and the same key now
  // refuses.
  expect(
    await ask(
      (os) => os.confirm('Delete?'),
      () => press('Tab', 'Enter'),
    ),
  ).toBe(false);
  expect(
    await ask(
      (os) =>
        os.choose('Grant?', [
          { id: 'deny', label: 'Deny' },
          { id: 'once', label: 'Allow', primary: true },
        ]),
      () => press('Tab', 'Enter'),
    ),
  ).toBe('deny');
  // It leaves the focus where it was, and yet Escape is for it.
  expect(
    await ask(
      (os) => os.choose('Replace?', [{ id: 'replace', label: 'Replace', primary: true }]),
      () => press('Escape'),
    ),
  ).toBe('cancel');

  const fields = await ask(
    (os) => os.prompt('Link', '', 'Insert', [{ message: 'Text', value: 'old' }, { message: 'Address' }]),
    async () => {
      expect(await accessibilityFaults(page)).toEqual([]);
      // While an input method is composing, Enter belongs to it. If the dialog took it, the 'a'
      // below would not land in the first field.
      await dialog.getByLabel('Text').dispatchEvent('keydown', { key: 'Enter', isComposing: true });
      // Typing replaces 'old', so the text must be selected at the start. The first Enter moves on
      // to the second field, the last one finishes the dialog.
      await press('a', 'Enter', 'b', 'Enter');
    },
  );
  expect(fields).toEqual(['a', 'b']);

  // In full screen the browser shows this element and what is inside it. The button is therefore
  // looked for within the window and not on the page.
  await window.locator('.win-body').evaluate((body) => body.requestFullscreen());
  await ask(
    (os) => os.alert('Still seen'),
    () => window.getByRole('button', { name: 'OK' }).click(),
  );
});

test('the file picker keeps to its filter, makes folders, and asks before replacing a file that it has not listed', async () => {
  const { page, workspace, dialog, ask, press } = await openAsker();

  const opened = await ask(
    (os) => os.pickOpen({ path: 'docs/a.txt', accept: 'txt' }),
    async () => {
      await dialog.getByRole('option', { selected: true, name: 'a.txt' }).waitFor();
      expect(await accessibilityFaults(page)).toEqual([]);
      // The picker opens with a.txt selected. The filter hides b.png, so one step down reaches
      // c.txt.
      await press('ArrowDown', 'Enter');
    },
  );
  expect(opened).toEqual({ path: 'docs/c.txt' });

  const entered = await ask(
    (os) => os.pickOpen(),
    async () => {
      await dialog.getByRole('option', { name: 'docs' }).waitFor();
      await press('ArrowDown', 'Enter');
      await dialog.getByRole('option', { name: 'a.txt' }).waitFor();
      // Without a filter the folder lists three files. Going up right after entering it leads to
      // the last one, c.txt.
      await press('ArrowUp', 'Enter');
    },
  );
  expect(entered).toEqual({ path: 'docs/c.txt' });

  const saved = await ask(
    (os) => os.pickSave({ suggestedName: 'late.txt' }),
    async () => {
      await dialog.getByRole('button', { name: 'New Folder' }).click();
      await dialog.getByLabel('Name the folder').last().fill('out');
      await press('Enter');
      await dialog.getByText('Nothing here yet').waitFor();
      // The file is written behind the picker's back, after the folder was listed as empty. The
      // picker can then learn of it only by asking the server when Save is pressed.
      writeFileSync(join(workspace, 'out/late.txt'), 'precious');
      await dialog.getByRole('button', { name: 'Save' }).click();
      await dialog.getByText('already exists').waitFor();
      await press('Enter');
    },
  );
  expect(saved).toEqual({ path: 'out/late.txt' });
});

test('a title that is longer than its column is shown whole', async () => {
  const { dialog, ask, press } = await openAsker();
  await ask(
    (os) => os.pickDir({ title: 'Choose the folder that the quarterly reports are exported to' }),
    async () => {
      // The difference between the full and the visible size is the part that is cut off, across
      // and down. Both must be 0, so the title has to wrap.
      const hidden = (title: Element) => [
        title.scrollWidth - title.clientWidth,
        title.scrollHeight - title.clientHeight,
      ];
      expect(await dialog.locator('h2').evaluate(hidden)).toEqual([0, 0]);
      await press('Escape');
    },
  );
});

test('a dialog that opens under a very quick click gets the keyboard', async () => {
  const code = `export default { mount({ el, os }) {
    el.innerHTML = '<button>Ask</button>';
    el.querySelector('button').onclick = () => os.prompt('Your name?');
  } }`;
  const { page, openApp } = await openShell({ apps: { quick: code } });
  // Both events are sent from inside the page with nothing in between, faster than a mouse could.
  // The dialog thus opens while the press is still being handled.
  await withOs(await openApp('quick'), (_os, el) => {
    const button = el.querySelector('button');
    button?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, composed: true }));
    button?.click();
  });
  await page.getByRole('dialog').waitFor();
  // The pause gives any late change of focus time to happen. The typing then goes wherever the
  // focus has ended up.
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 100)));
  await page.keyboard.type('Ann');
  expect(await page.getByRole('dialog').getByRole('textbox').inputValue()).toBe('Ann');
});

test('a double click answers one question, and not the next one too', async () => {
  const { page, window, dialog } = await openAsker();
  // Both questions are asked at once, and the promise is left waiting while the test answers them.
  const answers = withOs(window, (os) => {
    const asked = [os.confirm('First?'), os.confirm('Second')];
    return Promise.all(asked);
  });
  await dialog.getByText('First?').waitFor();
  await dialog.getByRole('button', { name: 'OK' }).dblclick();
  await dialog.getByText('Second').waitFor();
  await page.keyboard.press('Escape');
  // Had the second click reached the second question, that answer would be true as well. The false
  // comes from Escape.
  expect(await answers).toEqual([true, false]);
});
