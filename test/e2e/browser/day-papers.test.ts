/*
 * Uploads a folder of office papers, changes each in its editor and reads the saved packages from
 * the workspace to see that the changes reached the disk. The papers are generated in a temporary
 * directory and dropped as one folder. The helper open serves all three editors and relies on the
 * file list staying in the folder that was entered. The workbook stays open at the end, because a
 * change made by the agent's command has to appear in its editor.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { open as openPackage } from '../../../web/office/suite/package/source-package.ts';
import { chatIn } from '../../support/browser/chat-app.ts';
import { dropFiles } from '../../support/browser/drop-files.ts';
import { openShell } from '../../support/browser/shell.ts';
import { tempDir, writeTree } from '../../support/home.ts';
import { call } from '../../support/model.ts';
import { deckFile, letterFile, workbookFile } from '../../support/office-files.ts';

/**
 * Rewrites the workbook outside the editor. A1 must already hold text, since adding a string to an
 * empty cell would raise an error, so the heading is typed and saved first. The quotes around END
 * keep the shell from expanding anything in the script.
 */
const ADD_YEAR = `/usr/bin/python3 - <<'END'
from openpyxl import load_workbook
book = load_workbook('Move/Budget.xlsx')
book.active['A1'] = book.active['A1'].value + ' 2026'
book.save('Move/Budget.xlsx')
END`;

test('a folder of papers comes in, and a contract, a budget and a deck are changed by hand and by the agent', async () => {
  const papers = writeTree(tempDir(), { 'Move/out/notes.md': 'The lift takes 600 kg.' });
  await Promise.all([
    letterFile(join(papers, 'Move/Contract.docx')),
    workbookFile(join(papers, 'Move/Budget.xlsx')),
    deckFile(join(papers, 'Move/Talk.pptx')),
  ]);
  // Whether the folder is there already is asked before it is uploaded.
  const { page, model, workspace, openApp } = await openShell({ expectedErrors: [/status of 404/] });
  const files = await openApp('files');
  const row = (name: string) => files.locator('.file-row', { hasText: name });
  await dropFiles(files.locator('.file-list'), [join(papers, 'Move')]);
  await row('Move').dblclick();
  await row('out').waitFor();
  expect(readFileSync(join(workspace, 'Move/out/notes.md'), 'utf8')).toContain('600 kg');

  /** Opens a file by its row, and gives the document in its window. */
  async function open(name: string) {
    await row(name).dblclick();
    // The file list shows the same name in its own window, so the last match is taken.
    const window = page.locator('.window', { hasText: name }).last();
    const document = window.frameLocator('iframe.ostrel-office');
    await window.locator('iframe.ostrel-office:not(.waiting)').waitFor();
    // The keys go to whatever has the focus, so the editor must have it when save is called.
    const save = async () => {
      await page.keyboard.press('Control+s');
      await window.getByText('· Saved').waitFor();
    };
    return { window, document, save, close: () => window.getByRole('button', { name: 'Close Window' }).click() };
  }
  const textOf = async (name: string, part: string) =>
    (await openPackage(readFileSync(join(workspace, 'Move', name)))).text(part);

  const contract = await open('Contract.docx');
  await contract.document.getByText('Price').click();
  await page.keyboard.type('Full ');
  await contract.window.getByText('· Unsaved').waitFor();
  model.say('An offer for you');
  // Three clicks select the whole paragraph, which is what Polish then replaces.
  await contract.document.getByText('Offer').click({ clickCount: 3 });
  await contract.window.getByRole('button', { name: 'Polish' }).click();
  await contract.window.getByRole('button', { name: 'Replace' }).click();
  await contract.document.getByText('An offer for you').waitFor();
  await contract.save();
  // Both changes must be in the one saved file, the replaced offer before the typed word. The
  // class [^] matches line breaks too, so it does not matter how the XML is laid out.
  expect(await textOf('Contract.docx', 'word/document.xml')).toMatch(/An offer for you[^]*Full/);
  await contract.close();

  const talk = await open('Talk.pptx');
  await talk.document.locator('#editorwrap').getByText('Results').first().dblclick();
  // End drops the selection left by the double click and puts the caret behind the text, so that
  // the typing adds to the title and does not replace it.
  await page.keyboard.press('End');
  await page.keyboard.type(' of May');
  await page.keyboard.press('Escape');
  await talk.save();
  expect(await textOf('Talk.pptx', 'ppt/slides/slide1.xml')).toContain('Results of May');
  await talk.close();

  const budget = await open('Budget.xlsx');
  await budget.document.locator('#fbinput').fill('Costs');
  await page.keyboard.press('Enter');
  await budget.save();
  const chat = chatIn(await openApp('chat', { size: { width: 520, height: 500 } }));
  model.say(call('exec', { command: ADD_YEAR }), 'The heading has the year now.');
  await chat.say('Put the year into the heading of the budget');
  await chat.button('Allow').click();
  await chat.answered('The heading has the year now.');
  // The editor has to take up the file that changed on disk: Costs from the cell plus the appended
  // year gives Costs 2026.
  await expect.poll(() => budget.document.locator('#fbinput').inputValue()).toBe('Costs 2026');
});
