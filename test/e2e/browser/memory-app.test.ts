/*
 * Drives the memory app against real files in the data directory and compares both the window and
 * the files. The first test edits, adds, deletes and searches entries by hand while the files
 * change underneath. The second scripts the model's answers for a run that organizes the memory,
 * and reads the recorded requests to see what the model was told. The files are written before the
 * app is opened.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openShell, withOs } from '../../support/browser/shell.ts';
import { writeTree } from '../../support/home.ts';

/**
 * Entries in this file are parted by a line with a section sign; those in the travel file start
 * with a tag in brackets and are parted by blank lines.
 */
const USER = 'Likes tea\n§\nLives in Bonn\n§\nLikes green tea';
const TRAVEL = '[trains] Window seat\n\n[hotels] Quiet rooms';

test('entries are found, changed and removed, also while the agent renumbers them', async () => {
  const { page, home, openApp } = await openShell();
  const dir = join(home.dataRoot, 'memory');
  writeTree(dir, { 'USER.md': USER, 'MEMORY.md': 'Index', 'MEMORY-travel.md': TRAVEL });
  const read = (name: string) => readFileSync(join(dir, name), 'utf8');
  const memory = await openApp('memory');
  const entry = (name: string) => memory.getByRole('navigation').getByRole('button', { name });
  await entry('Lives in Bonn').click();
  expect(await accessibilityFaults(page)).toEqual([]);

  // Between the choice and the change, the entry becomes the first.
  await memory.getByRole('button', { name: 'Edit' }).click();
  // The edited entry moves from second to first place. Saved under its old number, the new text
  // would replace "Likes green tea".
  writeTree(dir, { 'USER.md': 'Lives in Bonn\n§\nLikes green tea' });
  await memory.getByRole('textbox', { name: /#/ }).fill('Lives in Berlin');
  await page.keyboard.press('Control+s');
  await entry('Lives in Berlin').waitFor();
  expect(
    read('USER.md')
      .split('\n§\n')
      .map((text) => text.trim()),
  ).toEqual(['Lives in Berlin', 'Likes green tea']);

  // A text without a tag would join the entry before it.
  await entry('MEMORY-travel.md').click();
  await memory.getByRole('button', { name: 'Add', exact: true }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('textbox').fill('Aisle seat');
  await dialog.getByRole('button', { name: 'Add' }).click();
  await page.getByText('Begin the entry with a tag').waitFor();
  // The same dialog is filled again, so the refusal must have left it open.
  await dialog.getByRole('textbox').fill('[planes] Aisle seat');
  await dialog.getByRole('button', { name: 'Add' }).click();
  await entry('planes').click();
  // The first key press just asks for confirmation; the second removes the entry.
  await page.keyboard.press('Delete');
  await memory.getByRole('button', { name: 'Confirm?' }).waitFor();
  await page.keyboard.press('Delete');
  // The file changes some time after the key press, so it is polled. The entry next to the removed
  // one must survive.
  await expect.poll(() => read('MEMORY-travel.md')).not.toContain('planes');
  expect(read('MEMORY-travel.md')).toContain('Quiet rooms');

  // Lower case must find "Quiet rooms", the second entry of its file, hence #2.
  await memory.getByRole('searchbox').fill('quiet');
  await memory.getByRole('button', { name: /MEMORY-travel.md #2/ }).click();
  await memory.locator('mark', { hasText: 'Quiet' }).first().waitFor();
});

test('a run merges entries without further questions, and a faulty map is written anew', async () => {
  const page1 = '<p>too little</p>';
  const page2 = `<html><head><meta name="viewport"></head><body><h1>Memory map</h1>${'What is known. '.repeat(9)}</body></html>`;
  // Filled in by the first step from the prompt. The later steps that write the page are functions
  // so that they read the path when they run; plain objects would have kept the empty string.
  let map = '';
  const { page, home, model, openApp } = await openShell({
    config: { security: { approval: 'ask' } },
    steps: [
      ({ messages }) => {
        map = /\S+memory-map-\S+\.html/.exec(JSON.stringify(messages))?.[0] ?? '';
        // Index 1 is "Likes tea", the first entry, as the check of the file further down shows.
        return { calls: [{ name: 'memory', args: { action: 'remove', target: 'user', index: 1 } }] };
      },
      () => ({ calls: [{ name: 'write_file', args: { path: map, content: page1 } }] }),
      'Removed “Likes tea”: it is part of “Likes green tea”.',
      () => ({ calls: [{ name: 'write_file', args: { path: map, content: page2 } }] }),
      'The page is new.',
      'Nothing to do.',
    ],
  });
  writeTree(join(home.dataRoot, 'memory'), { 'USER.md': USER, 'MEMORY.md': 'Index' });
  const memory = await openApp('memory');
  await memory
    .getByRole('button', { name: /^Organize memory/ })
    .first()
    .click();
  await memory.getByRole('textbox', { name: /notes/ }).fill('Keep the cities');
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.keyboard.press('Enter');
  await memory.getByRole('heading', { name: 'Organize complete' }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await memory.getByText('it is part of').waitFor();
  expect(readFileSync(join(home.dataRoot, 'memory/USER.md'), 'utf8')).not.toContain('Likes tea');
  // Takes the last user message of each request, since a request carries the whole conversation so
  // far.
  const prompts = model.requests.map(({ messages }) =>
    String(messages.findLast(({ role }) => role === 'user')?.content),
  );
  // The user's notes must stand after the listed files and before the fourth and fifth tasks.
  expect(prompts[0]).toMatch(/USER\.md[^]*Keep the cities[^]*4\. Memory map[^]*5\. Wrap up/);
  // Requests 0 to 2 are the first turn: a removal, the thin page and the closing text. Request 3
  // therefore opens a second turn, whose prompt names what is wrong with the page.
  expect(prompts[3]).toContain('page body content too sparse');
  await memory.getByRole('button', { name: 'Preview' }).click();
  await page.locator('.window[data-app-id="preview"]', { hasText: /memory-map-/ }).waitFor();

  // Once seen, the end of the run does not come back when something else is over.
  await withOs(memory, (os) => os.closeWindow({ appId: 'preview' }));
  await memory.getByRole('button', { name: 'Done' }).click();
  await memory.getByRole('navigation').getByRole('button', { name: 'Lives in Bonn' }).click();
  // Cancelling ends another activity in the window. That Edit comes back shows the entry in view
  // and not the finished run.
  await memory.getByRole('button', { name: 'Edit' }).click();
  await memory.getByRole('button', { name: 'Cancel' }).click();
  await memory.getByRole('button', { name: 'Edit' }).waitFor();
});
