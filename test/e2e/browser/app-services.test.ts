/*
 * Exercises the services that an app gets through its os object: tool calls, questions to the
 * agent, uploads and saved texts. A tiny probe app supplies a window and a file input, and the
 * tests run their own code inside it through withOs. Dialogs and permission questions are then
 * answered in the page around it, so a call that waits for the user must be started before the
 * click and awaited after it.
 */
import { createHash } from 'node:crypto';
import { createReadStream, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openShell, withOs } from '../../support/browser/shell.ts';
import { tempDir } from '../../support/home.ts';
import { call } from '../../support/model.ts';

const MIB = 1024 * 1024;
const apps = { probe: `export default { mount({ el }) { el.innerHTML = '<input type="file" aria-label="File">'; } }` };

/**
 * Hashes the file chunk by chunk from a stream, so a file of hundreds of megabytes is not held in
 * memory as a whole.
 */
async function sha256(file: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const chunk of createReadStream(file)) hash.update(chunk);
  return hash.digest('hex');
}

test('a tool that apps may not use runs only once the user has allowed it, and a no is no fault of the app', async () => {
  const { page, openApp } = await openShell({ apps, files: { 'a.txt': 'hello' }, config: { web: { appTools: [] } } });
  const window = await openApp('probe');
  // Resolves to the file's text or, if the call is refused, to the error message. The refusal is
  // also shown as an alert in the app, as a real app might do.
  const read = () =>
    withOs(window, (os, el) =>
      os.invoke('read_file', { path: 'a.txt' }).then(
        ({ text }) => text,
        ({ message }: Error) => {
          el.insertAdjacentHTML('beforeend', `<p role="alert">${message}</p>`);
          return message;
        },
      ),
    );
  // The read settles after the question is answered, so it has to run alongside the click;
  // awaiting it first would wait for ever. The click's own result is dropped.
  const answered = async (name: string) => (await Promise.all([read(), page.getByRole('button', { name }).click()]))[0];

  expect(await answered('Deny')).toBe('Nothing was done, because you did not allow it.');
  await window.getByRole('alert').waitFor();
  expect(await page.evaluate(() => shell.store.windows.map(({ appError }) => appError))).toEqual([null]);
  expect(await answered('Allow Once')).toContain('hello');
  expect(await answered('Always Allow')).toContain('hello');
  // Nothing is clicked here: the permission given just before must still hold, or this read would
  // hang on a new question.
  expect(await read()).toContain('hello');
});

test('asks that wait in one session each get the text and the tools of their own turn', async () => {
  const { openApp } = await openShell({
    apps,
    files: { 'a.txt': 'hello' },
    steps: ['Begun.', call('list_dir', { path: '.' }), 'First.', call('read_file', { path: 'a.txt' }), 'Second.'],
  });
  const answers = await withOs(await openApp('probe'), async (os) => {
    const { sid } = await os.ask('Begin');
    // Both questions are sent before either is answered. The model's script is used in order, so
    // after 'Begun.' the first one gets list_dir and 'First.', the second read_file and 'Second.';
    // mixed-up turns would swap or merge these pairs.
    const results = await Promise.all([os.ask('One', { sid }), os.ask('Two', { sid })]);
    return results.map(({ text, tools }) => [text, ...tools.map(({ name }) => name)]);
  });
  expect(answers).toEqual([
    ['First.', 'list_dir'],
    ['Second.', 'read_file'],
  ]);
});

test('a file larger than any request may be arrives unchanged, in chunks', async () => {
  const source = join(tempDir(), 'film.bin');
  // The pattern's length divides no chunk size, so a chunk in the wrong place changes the hash.
  writeFileSync(
    source,
    Buffer.alloc(
      300 * MIB,
      Uint8Array.from({ length: 251 }, (_, index) => index),
    ),
  );
  const { openApp, workspace } = await openShell({ apps });
  const window = await openApp('probe');
  await window.getByLabel('File').setInputFiles(source);

  const result = await withOs(window, (os, el) => {
    // The empty Blob only satisfies the types; if no file had been picked, the size check below
    // would fail with 0 instead of 314572800.
    const [file = new Blob()] = el.querySelector('input')?.files ?? [];
    return os.upload(file, 'films/film.bin', { silent: true });
  });
  expect(result).toEqual({ path: 'films/film.bin', size: 300 * MIB });
  expect(await sha256(join(workspace, result.path))).toBe(await sha256(source));
});

test('a text is saved into a folder made on the way, which the next save offers first', async () => {
  const { page, openApp, home } = await openShell({ apps, files: { 'a.txt': 'hello' }, reducedMotion: 'reduce' });
  const window = await openApp('probe');
  const dialog = page.getByRole('dialog');

  // Left unawaited, because the promise settles after the folder has been chosen in the dialog
  // that the next lines operate.
  const saved = withOs(window, (os) => os.saveToKnowledge({ text: '## A *plan*\nStep one.' }));
  await dialog.getByRole('button', { name: 'New Folder' }).click();
  await dialog.getByRole('textbox').fill('Ideas');
  await page.keyboard.press('Enter');
  await dialog.getByRole('button', { name: 'Ideas' }).click();
  await dialog.getByRole('button', { name: 'Save Here' }).click();
  await saved;
  await page.locator('.toast.success', { hasText: '/ Ideas' }).waitFor();
  const recent = join(home.dataRoot, 'web/appdata/os/kbSaveRecent.json');
  await expect.poll(() => readFileSync(recent, 'utf8')).toContain('Ideas');

  // No such file was set up, so this save gets through the dialog and the permission question and
  // then fails. The promise still resolves, and the user learns of the failure from the error
  // toast.
  const failed = withOs(window, (os) => os.saveToKnowledge({ path: 'gone.txt' }));
  await dialog.getByRole('button', { name: 'A plan' }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.keyboard.press('Enter');
  await dialog.getByRole('button', { name: 'Allow Once' }).click();
  await failed;
  await page.locator('.toast.error').waitFor();
});
