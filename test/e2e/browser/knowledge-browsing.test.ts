/*
 * Checks how documents of the knowledge app are found, opened in tabs, deleted and recovered, in a
 * real browser. Tests set up documents through calls to the app, then act on tree rows, tabs and
 * dialogs as a user would. The calls also play the part of someone else who changes or deletes
 * documents behind the user's back. Many tests leave text unsaved and check that it survives
 * closing, deletion or a reload. Before a reload that needs stored state, they poll the app's
 * files, since loading the page too early would lose what was not yet written.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { type BaseKey, storeKey } from '../../../apps/knowledge/data/storage-keys.ts';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { firstBase, invokeKnowledge, noteText } from '../../support/browser/knowledge-app.ts';
import { loadShell, openShell } from '../../support/browser/shell.ts';
import type { TempHome } from '../../support/home.ts';

/**
 * The title matches as a part of the row's text in any case, so 'port' would find Portugal and
 * Porto alike. Titles within a test must not contain each other where one row is meant.
 */
const rowOf = (window: Locator, title: string) => window.locator('.trow', { hasText: title });
const tabsOf = (window: Locator) => window.locator('.doc-tab-label').allInnerTexts();

/**
 * Creates one document after another, so the ids come back in the order of the titles and the tree
 * gets them in that order.
 */
async function create(window: Locator, kb: string, ...titles: string[]): Promise<string[]> {
  const ids: string[] = [];
  for (const title of titles) {
    const { entry } = await invokeKnowledge(window, {
      action: 'create',
      target: 'entry',
      kb,
      title,
      content: `About ${title}.`,
    });
    ids.push(entry.id);
  }
  return ids;
}

/** What the app has stored of a base, as text. */
const storedIn = ({ dataRoot }: TempHome, kb: string, name: BaseKey) =>
  readFileSync(join(dataRoot, 'web/appdata/knowledge', `${storeKey(kb, name)}.json`), 'utf8');

async function closeTab(window: Locator, title: string): Promise<void> {
  const tab = window.locator('.doc-tab', { hasText: title });
  // The button is looked for while the pointer is on the tab. The helper returns right after the
  // click and doesn't wait for the tab to go, because a question about unsaved changes may come
  // first.
  await tab.hover();
  await tab.getByTitle('Close').click();
}

async function type(window: Locator, text: string): Promise<void> {
  await noteText(window).locator('p').first().click();
  // The click may land anywhere in the paragraph, so the caret is sent to the end: ' The lagoon.'
  // then follows 'About Faro.' instead of splitting it.
  await window.page().keyboard.press('Control+End');
  await window.page().keyboard.type(text);
}

test('documents are found by their names, open in tabs, and are asked about once when they close', async () => {
  const { page, openApp } = await openShell();
  const window = await openApp('knowledge');
  const kb = await firstBase(window);
  await create(window, kb, 'Lisbon', 'Porto', 'Faro');

  // By keyboard alone: the filter, its second hit, another document below it, and back.
  await window.getByRole('button', { name: 'Find by name' }).click();
  await page.keyboard.type('o');
  // Every occurrence is marked, not every row: one in Lisbon, two in Porto and one in Faro.
  await expect.poll(() => window.locator('.trow mark').allInnerTexts()).toEqual(['o', 'o', 'o', 'o']);
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await expect.poll(() => noteText(window).innerText()).toContain('About Porto.');
  await window.getByRole('textbox', { name: 'Find by name' }).focus();
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  // The keys act on the rows again. End goes to the last one, Faro, and the menu opened there must
  // hand the focus back, so that Enter opens the same row.
  await page.keyboard.press('Home');
  await page.keyboard.press('End');
  await page.keyboard.press('Shift+F10');
  await page.getByRole('menuitem', { name: 'Rename' }).waitFor();
  await page.keyboard.press('Escape');
  await page.keyboard.press('Enter');
  await expect.poll(() => noteText(window).innerText()).toContain('About Faro.');
  // Porto was opened but not edited, so its tab gave way to Faro.
  expect(await tabsOf(window)).toEqual(['Faro']);

  // An unsaved document keeps its tab, and stays unsaved below other views.
  await type(window, ' The lagoon.');
  await rowOf(window, 'Lisbon').click();
  await expect.poll(() => tabsOf(window)).toEqual(['Faro', 'Lisbon']);
  await window.getByRole('button', { name: 'More views' }).click();
  await page.getByRole('menuitem', { name: 'Recent' }).click();
  await window.getByRole('heading', { name: 'Opened recently' }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  // Faro is closed while another view is in front, so the question has to name the document of the
  // tab, not the one on screen.
  await closeTab(window, 'Faro');
  const question = page.getByRole('dialog');
  await question.getByText('Save the changes to “Faro”?').waitFor();
  await question.getByRole('button', { name: 'Save', exact: true }).click();
  await expect.poll(() => tabsOf(window)).toEqual(['Lisbon', 'Recent']);
  // Saving answers the question for good; closing the tab must not ask a second time.
  expect(await question.count()).toBe(0);
  await rowOf(window, 'Faro').click();
  await expect.poll(() => noteText(window).innerText()).toContain('The lagoon.');
  expect(await accessibilityFaults(page)).toEqual([]);
  // What comes up when a tab closes is no step, so the way forward leads to the document again.
  await closeTab(window, 'Faro');
  await window.getByRole('heading', { name: 'Opened recently' }).waitFor();
  // Closing Faro brought up Recent without adding a step to the history, so one step forward still
  // leads to Faro.
  await page.keyboard.press('Control+]');
  await expect.poll(() => tabsOf(window)).toEqual(['Lisbon', 'Recent', 'Faro']);

  await rowOf(window, 'Faro').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  await question.getByRole('button', { name: 'OK' }).click();
  await rowOf(window, 'Faro').waitFor({ state: 'detached' });
  await expect.poll(() => tabsOf(window)).not.toContain('Faro');
});

test('what is found by its name can be selected without the documents above it, and deleted by its name', async () => {
  const { page, openApp } = await openShell();
  const window = await openApp('knowledge');
  const kb = await firstBase(window);
  // Only the first id is needed: Portugal becomes the parent of the three documents below, while
  // Portsmouth stays beside it.
  const [parent = ''] = await create(window, kb, 'Portugal', 'Portsmouth');
  for (const title of ['Lisbon', 'Lisboa', 'Porto'])
    await invokeKnowledge(window, { action: 'create', target: 'entry', kb, parent, title, content: '' });
  await window.getByRole('button', { name: 'Find by name' }).click();
  await page.keyboard.type('lis');
  await rowOf(window, 'Lisbon').click({ modifiers: ['ControlOrMeta'] });
  await page.keyboard.press('ControlOrMeta+a');
  // Portugal is shown because hits lie below it, but it doesn't match 'lis' and must stay out of
  // the selection.
  await expect
    .poll(() => window.locator('.trow[aria-selected=true] .trow-name').allInnerTexts())
    .toEqual(['Lisbon', 'Lisboa']);
  // A second click with the modifier takes Lisbon out again, so the question must name Lisboa
  // alone.
  await rowOf(window, 'Lisbon').click({ modifiers: ['ControlOrMeta'] });
  await page.keyboard.press('Delete');
  await page.getByRole('dialog').getByText('Move “Lisboa”').waitFor();
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();

  // One of them lies below another.
  await window.getByRole('textbox', { name: 'Find by name' }).fill('port');
  await rowOf(window, 'Porto').click({ modifiers: ['ControlOrMeta'] });
  await page.keyboard.press('ControlOrMeta+a');
  await page.keyboard.press('Delete');
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click();
  // Three are selected but two are counted, as Porto goes to the trash along with its parent.
  await page.getByText('2 documents moved to the trash').waitFor();
});

test('documents that are picked in the list of a folder are deleted without the folder', async () => {
  const { page, openApp } = await openShell();
  const window = await openApp('knowledge');
  const kb = await firstBase(window);
  const folder = { action: 'create', target: 'entry', kb, title: 'Portugal', modality: 'folder' };
  const { entry } = await invokeKnowledge(window, folder);
  for (const title of ['Lisbon', 'Porto', 'Faro'])
    await invokeKnowledge(window, { action: 'create', target: 'entry', kb, parent: entry.id, title, content: '' });
  await rowOf(window, 'Portugal').click();
  // These are entries in the list of the open folder, not rows of the tree, where Portugal is
  // still the current one.
  for (const title of ['Lisbon', 'Porto'])
    await window.getByRole('option', { name: title }).click({ modifiers: ['ControlOrMeta'] });
  await page.keyboard.press('Delete');
  // A count of 2 shows that the folder isn't part of what would be deleted.
  await page.getByRole('dialog').getByText('Move 2 documents').waitFor();
});

test('each base has its tabs, however fast the user goes from one to another', async () => {
  const { page, openApp } = await openShell();
  const window = await openApp('knowledge');
  const south = await firstBase(window);
  const north = (await invokeKnowledge(window, { action: 'create', target: 'kb', title: 'The north' })).kb.id;
  const [lisbon = ''] = await create(window, south, 'Lisbon', 'Faro');
  const [porto = ''] = await create(window, north, 'Porto', 'Braga');
  await openApp('knowledge', { kb: south, id: lisbon });
  await openApp('knowledge', { kb: north, id: porto });
  await expect.poll(() => tabsOf(window)).toEqual(['Porto']);
  // The switches follow each other without waiting for the tabs, so a slow answer for the north
  // may come in after the user has returned to the south. The last switch must win.
  for (const kb of [south, north, south]) await openApp('knowledge', { kb });
  await expect.poll(() => tabsOf(window)).toEqual(['Lisbon']);
  await expect.poll(() => noteText(window).innerText()).toContain('About Lisbon.');

  await loadShell(page);
  // The tabs are kept for each base across the reload, including the base that was not in view
  // when the page was loaded.
  const after = await openApp('knowledge', { kb: north });
  await expect.poll(() => tabsOf(after)).toEqual(['Porto']);
  await openApp('knowledge', { kb: south });
  await expect.poll(() => tabsOf(after)).toEqual(['Lisbon']);
});

test('what others change shows, and text outlives the deletion of its document', async () => {
  const { page, openApp } = await openShell();
  const window = await openApp('knowledge');
  const kb = await firstBase(window);
  const [lisbon = ''] = await create(window, kb, 'Lisbon');
  await rowOf(window, 'Lisbon').click();
  await type(window, ' The river.');
  // From here on the changes come through calls, not through the tree, so the rows show whether
  // the app notices them by itself.
  const [sintra = ''] = await create(window, kb, 'Sintra');
  const castle = { action: 'create', target: 'entry', kb, parent: sintra, title: 'Castle', content: '' };
  const { entry } = await invokeKnowledge(window, castle);
  // The caret is without the class none only once the app knows that Sintra has a child, so this
  // click also waits for that news.
  await rowOf(window, 'Sintra').locator('.trow-caret:not(.none)').click();
  await rowOf(window, 'Castle').waitFor();
  await invokeKnowledge(window, { action: 'remove', target: 'entry', kb, id: entry.id });
  await rowOf(window, 'Castle').waitFor({ state: 'detached' });

  await invokeKnowledge(window, { action: 'remove', target: 'entry', kb, id: lisbon });
  await rowOf(window, 'Lisbon').waitFor({ state: 'detached' });
  // The row is gone, but the tab stays because it holds text that is stored nowhere else.
  expect(await tabsOf(window)).toEqual(['Lisbon']);
  await closeTab(window, 'Lisbon');
  await page.getByRole('dialog').getByText('was deleted in the meantime').waitFor();
  // Saving has to bring the document back, as there is no entry left to update; the row and the
  // typed text are then there again.
  await page.getByRole('dialog').getByRole('button', { name: 'Save', exact: true }).click();
  await rowOf(window, 'Lisbon').click();
  await expect.poll(() => noteText(window).innerText()).toContain('The river.');
});

test('text that was typed in a base outlives the base, unless the user deletes it', async () => {
  const { page, openApp } = await openShell();
  const window = await openApp('knowledge');
  const home = await firstBase(window);
  const dialog = page.getByRole('dialog');
  // Makes a base with two documents that both hold unsaved text, and leaves the second one, Porto,
  // on screen.
  const makeBase = async (title: string) => {
    const { kb } = await invokeKnowledge(window, { action: 'create', target: 'kb', title });
    const ids = await create(window, kb.id, 'Lisbon', 'Porto');
    for (const [at, city] of ['Lisbon', 'Porto'].entries()) {
      await openApp('knowledge', { kb: kb.id, id: ids[at] ?? '' });
      // The typing must wait for the right document, or the text would end up in the one shown
      // before.
      await expect.poll(() => noteText(window).innerText()).toContain(`About ${city}.`);
      await type(window, ` By ${city}.`);
    }
    return kb.id;
  };

  const trips = await makeBase('Trips');
  // Not awaited yet: the call can't finish until the permission is given in the dialog below, so
  // waiting here would block the test.
  const removed = invokeKnowledge(window, { action: 'remove', target: 'kb', kb: trips });
  await dialog.getByRole('button', { name: 'Allow Once' }).click();
  await removed;
  await dialog.getByText('were deleted in the meantime').waitFor();
  // Cancel must not throw the text away: Porto stays readable, and the next save can ask again.
  await dialog.getByRole('button', { name: 'Cancel' }).click();
  expect(await noteText(window).innerText()).toContain('By Porto.');
  await noteText(window).click();
  await page.keyboard.press('Control+s');
  await dialog.getByRole('button', { name: 'Save', exact: true }).click();
  // One answer saves both documents, although only Porto was on screen. They land in the base that
  // is left.
  await expect.poll(() => window.locator('.trow-name').allInnerTexts()).toEqual(['Porto', 'Lisbon']);

  // The keyboard acts on the document it is on, not on the one that was clicked last.
  await rowOf(window, 'Porto').click();
  // Porto is the clicked row and the open document, while the arrow moves just the keyboard's
  // place to Lisbon. Delete has to follow the keyboard.
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Delete');
  await dialog.getByText('Move “Lisbon”').waitFor();
  await page.keyboard.press('Escape');

  await makeBase('Plans');
  await window.getByRole('button', { name: 'More views' }).click();
  await page.getByRole('menuitem', { name: 'Settings of the knowledge base' }).click();
  await window.getByRole('button', { name: 'Delete the knowledge base' }).click();
  // Two answers are needed, first to the app's own question and then to the request for
  // permission.
  await dialog.getByRole('button', { name: 'OK' }).click();
  await dialog.getByRole('button', { name: 'Allow Once' }).click();
  // This time the user deleted the base, so the unsaved text of Plans goes with it: the list is
  // the same as before, and no question is left open.
  await expect.poll(() => window.locator('.trow-name').allInnerTexts()).toEqual(['Porto', 'Lisbon']);
  expect(await firstBase(window)).toBe(home);
  expect(await dialog.count()).toBe(0);
});

test('a document has one window at a time, and takes its text along into its own', async () => {
  const { page, openApp } = await openShell();
  const window = await openApp('knowledge');
  await create(window, await firstBase(window), 'Lisbon', 'Porto');
  await rowOf(window, 'Lisbon').click();
  await type(window, ' The river.');
  await window.locator('.doc-tab', { hasText: 'Lisbon' }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Open', exact: true }).hover();
  await page.getByRole('menuitem', { name: 'Open in its own window' }).click();
  // The text is still unsaved, and the document moves to the other window once it has been saved.
  await page.getByRole('dialog').getByRole('button', { name: 'Save', exact: true }).click();
  // The new window is found by ruling out the id of the first one, so this holds while there are
  // just two windows.
  const own = page.locator(`.window:not([data-win-id="${await window.getAttribute('data-win-id')}"])`);
  await expect.poll(() => noteText(own).innerText()).toContain('The river.');
  expect(await tabsOf(window)).toEqual([]);

  // The new window lies over the first.
  await rowOf(window, 'Porto').dispatchEvent('click');
  await expect.poll(() => tabsOf(window)).toEqual(['Porto']);
  await rowOf(window, 'Lisbon').dispatchEvent('click');
  // Opening Lisbon again must bring its own window to the front instead of giving it a second tab
  // in the first.
  await expect.poll(() => page.evaluate(() => shell.store.keyFocusId)).toBe(await own.getAttribute('data-win-id'));
  expect(await tabsOf(window)).toEqual(['Porto']);
});

test('unsaved edits of an Office document are back after a reload, and can be saved without opening it', async () => {
  const { page, openApp, home } = await openShell();
  const window = await openApp('knowledge');
  const kb = await firstBase(window);
  await window.locator('.tree-pin').getByRole('button', { name: 'New' }).click();
  await page.getByRole('menuitem', { name: 'Word document' }).click();
  // The editor lives in a frame of its own. The window is a parameter because each reload brings a
  // new one.
  const paper = (shown: Locator) => shown.frameLocator('iframe[src*="wrennal"]').locator('.pages');
  await paper(window).click();
  await page.keyboard.type('Dear Vasco');
  await expect.poll(() => paper(window).innerText()).toContain('Dear Vasco');
  const id = await rowOf(window, 'New document').getAttribute('data-doc-id');
  // The reload must wait until the draft is on disk, or there would be nothing to restore.
  await expect.poll(() => storedIn(home, kb, 'draftIds')).toContain(id);

  await loadShell(page);
  const again = await openApp('knowledge');
  await expect.poll(() => paper(again).innerText()).toContain('Dear Vasco');
  const [lisbon] = await create(again, kb, 'Lisbon');
  await rowOf(again, 'Lisbon').click();
  await expect.poll(() => tabsOf(again)).toEqual(['New document', 'Lisbon']);
  // The next load restores the tabs from this file, so it has to know Lisbon first.
  await expect.poll(() => storedIn(home, kb, 'openTabs')).toContain(lisbon);
  await loadShell(page);
  const third = await openApp('knowledge');
  // Lisbon is in front after this load and the Word document hasn't been looked at, so the save
  // has to work from the stored draft without its editor.
  await closeTab(third, 'New document');
  await page.getByRole('dialog').getByRole('button', { name: 'Save', exact: true }).click();
  await expect.poll(() => tabsOf(third)).toEqual(['Lisbon']);
  await rowOf(third, 'New document').click();
  await expect.poll(() => paper(third).innerText()).toContain('Dear Vasco');
});

test('what is typed in an Office document outlives its deletion, however it is saved', async () => {
  const { page, openApp, workspace, home, server } = await openShell({ files: { 'sums.csv': 'Name,Sum\n' } });
  const window = await openApp('knowledge');
  const kb = await firstBase(window);
  await invokeKnowledge(window, { action: 'ingest', kb, path: `${workspace}/sums.csv`, title: 'Sums' });
  // Deletes behind the user's back and returns the old id, which lets the test tell a saved copy
  // from the lost entry.
  const remove = async (title: string) => {
    const id = await rowOf(window, title).getAttribute('data-doc-id');
    await invokeKnowledge(window, { action: 'remove', target: 'entry', kb, id });
    await rowOf(window, title).waitFor({ state: 'detached' });
    return id;
  };
  await rowOf(window, 'Sums').click();
  const sheet = window.frameLocator('iframe[src*="corvel"]').locator('.grid-scroller');
  await sheet.first().click({ position: { x: 120, y: 60 } });
  // The line break is the Enter key, which finishes the cell before the entry is deleted.
  await page.keyboard.type('Vasco\n');
  const before = await remove('Sums');
  await page.keyboard.press('Control+s');
  await rowOf(window, 'Sums').waitFor();
  // The row has the same title but a different id, so the save made a new entry instead of
  // reviving the old one.
  expect(await rowOf(window, 'Sums').getAttribute('data-doc-id')).not.toBe(before);
  await expect.poll(() => tabsOf(window)).toEqual(['Sums']);

  await window.locator('.tree-pin').getByRole('button', { name: 'New' }).click();
  await page.getByRole('menuitem', { name: 'Word document' }).click();
  const paperOf = (shown: Locator) => shown.frameLocator('iframe[src*="wrennal"]').locator('.pages');
  const paper = paperOf(window);
  await paper.click();
  await page.keyboard.type('Dear Vasco');
  // The second way to save: the document is deleted while open, and the text is kept through the
  // question on closing its tab.
  await remove('New document');
  await closeTab(window, 'New document');
  await page.getByRole('dialog').getByRole('button', { name: 'Save', exact: true }).click();
  await rowOf(window, 'New document').click();
  await expect.poll(() => paper.innerText()).toContain('Dear Vasco');

  // The page is gone by then, and the next one begins without the app.
  await paper.click();
  await page.keyboard.type('My ');
  const id = await rowOf(window, 'New document').getAttribute('data-doc-id');
  // The draft must be stored now, since the page that holds the text is about to go.
  await expect.poll(() => storedIn(home, kb, 'draftIds')).toContain(id);
  // Starting with another app keeps the knowledge app from seeing the deletion happen. It learns
  // of it when it is opened below, and must then ask about the draft it finds.
  await loadShell(page, `${server.url}&app=notepad`);
  await invokeKnowledge(await openApp('notepad'), { action: 'remove', target: 'entry', kb, id });
  const again = await openApp('knowledge');
  await page.getByRole('dialog').getByRole('button', { name: 'Save', exact: true }).click();
  await rowOf(again, 'New document').click();
  await expect.poll(() => paperOf(again).innerText()).toContain('My ');
});

test('Office documents keep their unsaved text when they are renamed, and while others are looked at', async () => {
  const { page, openApp } = await openShell();
  const window = await openApp('knowledge');
  // Viewers of other documents stay in the page but are inert, so this picks the frame of the one
  // in view and fits whichever document is open.
  const paper = window.frameLocator('.file-preview:not([inert]) iframe[src*="wrennal"]').locator('.pages');
  const names = ['Agra', 'Braga', 'Cadiz', 'Delft', 'Evora', 'Faro'];
  for (const name of names) {
    await window.locator('.tree-pin').getByRole('button', { name: 'New' }).click();
    await page.getByRole('menuitem', { name: 'Word document' }).click();
    // A new document starts with its name being edited in the tree; Escape leaves that field so
    // the typing reaches the page.
    await window.locator('.trow-rename').press('Escape');
    await paper.click();
    await page.keyboard.type(`From ${name}`);
    await expect.poll(() => paper.innerText()).toContain(`From ${name}`);
    // The rename happens while the text is unsaved, and must neither save nor lose it.
    await window.locator('.crumb-file').click();
    await window.locator('.crumb-name').fill(name);
    await page.keyboard.press('Enter');
    await rowOf(window, name).waitFor();
  }
  // Only the viewers that were looked at last stay.
  for (const name of ['Agra', 'Cadiz', 'Braga', 'Cadiz']) {
    await expect.poll(() => window.locator('.file-preview').count()).toBe(5);
    await rowOf(window, name).click();
    await expect.poll(() => paper.innerText()).toContain(`From ${name}`);
  }

  // What is still being typed into a cell counts as well.
  await window.locator('.tree-pin').getByRole('button', { name: 'New' }).click();
  await page.getByRole('menuitem', { name: 'Excel workbook' }).click();
  await window.locator('.trow-rename').press('Escape');
  const sheet = window.frameLocator('.file-preview:not([inert]) iframe[src*="corvel"]').locator('.grid-scroller');
  await sheet.first().click({ position: { x: 150, y: 100 } });
  // There is no Enter here, so the cell is still being edited when the user goes to another
  // document.
  await page.keyboard.type('Vasco');
  await create(window, await firstBase(window), 'Lisbon');
  await rowOf(window, 'Lisbon').click();
  // A document without changes would give up its tab to Lisbon. The workbook keeps its own, which
  // shows that the unfinished cell was counted, and the six others are still unsaved too.
  await expect.poll(() => tabsOf(window)).toEqual([...names, 'New workbook', 'Lisbon']);
});
