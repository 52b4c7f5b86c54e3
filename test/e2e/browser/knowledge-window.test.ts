/*
 * Tests the knowledge window as a whole: what Escape and closing do with unsaved work, how the
 * tree follows changes from elsewhere, imports, windows that leave nothing in memory, and the
 * layout on a phone. Notes are mostly made through the knowledge tool by createNotes, and then
 * opened and edited as a user would, with rowOf, type and createFromMenu. The tests rely on order:
 * something is left unsaved, open, cut off or held back first, and only then comes the action
 * whose effect on it is checked.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { paneOf } from '../../support/browser/chat-pane.ts';
import {
  firstBase,
  holdUploads,
  invokeKnowledge,
  noteText,
  saveByKey,
  untilSaved,
} from '../../support/browser/knowledge-app.ts';
import { breakableLine } from '../../support/browser/dead-line.ts';
import { openPage } from '../../support/browser/page.ts';
import { loadShell, openApp, openShell, startShellServer } from '../../support/browser/shell.ts';

/**
 * The text matches as a part and without regard to case, so "Porto" would also find a row named
 * "Oporto". Titles in one test should not contain each other.
 */
const rowOf = (window: Locator, title: string) => window.locator('.trow', { hasText: title });

/**
 * The notes are created in the first base, one after another, without being opened. The id of the
 * base is returned for calls that need it.
 */
async function createNotes(window: Locator, ...titles: string[]) {
  const kb = await firstBase(window);
  for (const title of titles) {
    await invokeKnowledge(window, { action: 'create', target: 'entry', kb, title, content: `About ${title}.` });
  }
  return kb;
}

async function type(window: Locator, text: string): Promise<void> {
  // The click only brings the focus into the text. Control+End then moves to its end, so the words
  // are appended wherever the click landed: "About Lisbon." becomes "About Lisbon. The river."
  await noteText(window).locator('p').first().click();
  await window.page().keyboard.press('Control+End');
  await window.page().keyboard.type(text);
}

async function createFromMenu(window: Locator, kind: string): Promise<void> {
  await window.locator('.tree-pin').getByRole('button', { name: 'New' }).click();
  await window.page().getByRole('menuitem', { name: kind, exact: true }).click();
}

test('Escape ends one thing at a time, and saves a note only when nothing else is left', async () => {
  const { page, openApp } = await openShell();
  const window = await openApp('knowledge');
  await createNotes(window, 'Lisbon', 'Porto');
  await rowOf(window, 'Lisbon').click();
  // Typing before the note has loaded could go into the wrong text.
  await expect.poll(() => noteText(window).innerText()).toContain('About Lisbon.');
  await type(window, ' The river.');
  const unsaved = window.getByText('Not saved');
  await unsaved.waitFor();
  // For each Escape that has something else to end. The note must still be unsaved right after it,
  // so the last press, which is to save, doesn't use this helper.
  const escape = async () => {
    await page.keyboard.press('Escape');
    expect(await unsaved.isVisible()).toBe(true);
  };

  await rowOf(window, 'Porto').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Rename' }).click();
  await window.locator('.trow-rename').fill('Oporto');
  await escape();
  expect(await window.locator('.trow-rename').count()).toBe(0);
  await window.locator('.crumb-file').click();
  await window.locator('.crumb-name').fill('Lisboa');
  await escape();
  // The name typed into the crumb is dropped, and so is the one typed into the row: neither
  // "Lisboa" nor "Oporto" may be left in the tree.
  expect(await window.locator('.crumb-file').innerText()).toBe('Lisbon.md');
  expect(await window.locator('.trow-name').allInnerTexts()).toEqual(['Lisbon', 'Porto']);

  // The focus goes back to the note, so that the shortcut opens the search within it.
  await noteText(window).click();
  await page.keyboard.press('Control+f');
  await window.locator('.doc-find input').first().waitFor();
  await escape();
  await expect.poll(() => window.locator('.doc-find').count()).toBe(0);

  const { input } = paneOf(window);
  // The sign opens a list of mentions in the chat. Escape has to close that list and leave the
  // note alone.
  await input.pressSequentially('@');
  const mentions = window.locator('.win-pick-chat').getByRole('option').first();
  await mentions.waitFor();
  await escape();
  await mentions.waitFor({ state: 'hidden' });

  // Also when the keyboard has left the pop-up.
  await window.getByRole('button', { name: 'New', exact: true }).first().click();
  const menu = page.locator('.ctx-menu');
  await menu.waitFor();
  await page.evaluate(() => {
    // The document names only the outermost host as active, so the loop goes down through the
    // shadow roots to the element that really has the focus.
    let active = document.activeElement;
    while (active?.shadowRoot?.activeElement) active = active.shadowRoot.activeElement;
    (active as HTMLElement).blur();
  });
  await escape();
  await menu.waitFor({ state: 'hidden' });

  await rowOf(window, 'Lisbon').click({ modifiers: ['Control'] });
  // One click with Control makes two, as a row was already selected before it.
  expect(await window.locator('.trow.selected').count()).toBe(2);
  await escape();
  expect(await window.locator('.trow.selected').count()).toBe(0);
  // Nothing is left to end by now, so this press saves the note.
  await page.keyboard.press('Escape');
  await untilSaved(window);
  expect(await noteText(window).innerText()).toContain('The river.');
});

test('closing a window asks once about a note, a board and a spreadsheet, and may be called off', async () => {
  const { page, openApp } = await openShell();
  const window = await openApp('knowledge');
  await createNotes(window, 'Lisbon');
  await rowOf(window, 'Lisbon').click();
  await type(window, ' The river.');
  await createFromMenu(window, 'Whiteboard');
  await window.locator('.board-stage').click();
  await page.keyboard.press('t');
  await window.locator('.board-stage').click({ position: { x: 200, y: 200 } });
  await page.keyboard.type('A thought');
  await page.keyboard.press('Escape');
  await createFromMenu(window, 'Excel workbook');
  // The workbook runs in a frame of its own, which locators of the window don't reach into.
  const sheet = window.frameLocator('iframe[src*="corvel"]');
  await sheet.locator('.grid-scroller').click({ position: { x: 120, y: 60 } });
  // The line break is typed as Enter and completes the cell.
  await page.keyboard.type('42\n');
  // Each dot is a document with unsaved changes. Closing before all three are there would ask
  // about fewer.
  await expect.poll(() => window.locator('.doc-tab-dot').count()).toBe(3);

  const close = window.getByRole('button', { name: 'Close Window' });
  await close.click();
  const question = page.getByRole('dialog');
  // One question lists all three, with a checkbox for each.
  await expect.poll(() => question.getByRole('checkbox').count()).toBe(3);
  await question.getByRole('button', { name: 'Cancel' }).click();
  // No second question may follow the cancelled one, and all three documents must still be open
  // and unsaved.
  expect(await page.getByRole('dialog').count()).toBe(0);
  expect(await window.locator('.doc-tab-dot').count()).toBe(3);
});

test('what an agent makes shows in the open tree, also after the connection was lost', async () => {
  const [{ server }, page] = await Promise.all([startShellServer(), openPage({ expectedErrors: [/WebSocket/] })]);
  // The line has to be in place before the shell loads and opens its connection.
  const line = await breakableLine(page);
  await loadShell(page, server.url);
  const window = await openApp(page, 'knowledge');
  const kb = await createNotes(window, 'Lisbon');
  await rowOf(window, 'Lisbon').waitFor();
  // A second page on the same server plays the agent. Its connection stays whole while that of the
  // first is cut, and its notepad window serves only to reach the knowledge tool.
  const agent = await openPage();
  await loadShell(agent, server.url);
  const other = await openApp(agent, 'notepad');

  line.cut('lost');
  // The note is made while the first page is cut off, so its tree can't learn of it at that
  // moment. It has to catch up once the connection is back.
  await invokeKnowledge(other, { action: 'create', target: 'entry', kb, title: 'Porto', content: 'About Porto.' });
  await line.notice();
  await rowOf(window, 'Porto').waitFor();
});

test('without a base the window offers to make one, and a running import is not cut off unasked', async () => {
  const { page, openApp } = await openShell();
  const window = await openApp('knowledge');
  const { kbs } = await invokeKnowledge(window, { action: 'list', target: 'kb' });
  // Not awaited here, because the call is answered only after the approval that the next line
  // gives.
  const removed = invokeKnowledge(window, { action: 'remove', target: 'kb', kb: kbs[0]?.id });
  await page.getByRole('button', { name: 'Allow Once' }).click();
  await removed;
  await window.getByText('There is no knowledge base yet').waitFor();
  await window.getByRole('button', { name: 'New knowledge base' }).click();
  await page.keyboard.type('Project');
  await page.keyboard.press('Enter');
  await expect.poll(() => window.locator('.kb-switch').innerText()).toContain('Project');

  // The uploads are held before any file is chosen. Otherwise a fast import could be over before
  // it is paused and the window closed.
  const go = await holdUploads(page);
  // Waiting starts before the click that opens the chooser, so the event can't be missed.
  const chooser = page.waitForEvent('filechooser');
  await window.locator('.browse-list').getByRole('button', { name: 'Import' }).click();
  const files = Array.from({ length: 80 }, (_, at) => ({
    name: `${at}.md`,
    mimeType: 'text/plain',
    buffer: Buffer.from(`Page ${at}`),
  }));
  await (await chooser).setFiles(files);
  await window.getByRole('button', { name: 'Pause the import' }).click();
  await window.getByRole('button', { name: 'Close Window' }).click();
  const question = page.getByRole('dialog');
  // How many files are left depends on timing, so any number will do.
  await question.getByText(/An import is running, with \d+ files to go/).waitFor();
  await question.getByRole('button', { name: 'Cancel' }).click();
  await window.getByRole('button', { name: 'Go on with the import' }).click();
  go();
  // The base is new and empty, so the 80 rows are exactly the 80 files: none was lost or imported
  // twice by the pause and the cancelled closing.
  await expect.poll(() => window.locator('.row').count()).toBe(80);

  await createFromMenu(window, 'Document');
  // Enter settles the name of the new document, after which its text can be written.
  await page.keyboard.press('Enter');
  await type(window, 'The first words.');
  await saveByKey(window);
  await loadShell(page);
  // The page was loaded again, so the words can only come from what was saved by key. The window
  // is looked up anew on each try.
  await expect.poll(async () => noteText(await openApp('knowledge')).innerText()).toContain('The first words.');
});

test('a closed window leaves nothing behind, and each has its own focus mode', async () => {
  const { page, openApp } = await openShell();
  const first = await openApp('knowledge');
  const kb = await createNotes(first, 'Lisbon', 'Porto');
  const second = await openApp('knowledge', { forceNew: true });
  await second.getByRole('button', { name: 'Only the document' }).click();
  // Focus mode takes the side out of the page altogether. That of the first window has to stay.
  await second.locator('.side').waitFor({ state: 'detached' });
  expect(await first.locator('.side').isVisible()).toBe(true);
  const id = await second.getAttribute('data-win-id');
  await second.getByRole('button', { name: 'Close Window' }).click();
  // The id is passed as an argument because the function runs in the page and can't see variables
  // of the test.
  await page.waitForFunction((id) => !shell.store.windows.some((win) => win.id === id), id);

  const counts = await counter(page);
  const round = async () => {
    const window = await openApp('knowledge', { kb, view: 'stats', forceNew: true });
    await window.locator('.stat-hero').first().waitFor();
    await window.getByRole('button', { name: 'Close Window' }).click();
    await window.waitFor({ state: 'detached' });
  };
  // The first rounds create what is made once and then kept, so the baseline is taken only after
  // them.
  for (let n = 0; n < 3; n++) await round();
  const before = await counts();
  // Ten more windows may add two percent at most: with 1000 listeners the limit is 1020, so even
  // three left behind by each window would be too many.
  for (let n = 0; n < 10; n++) await round();
  const after = await counts();
  // The heap itself grows by the code that the browser compiles for what it runs often.
  expect(after.jsEventListeners).toBeLessThanOrEqual(before.jsEventListeners * 1.02);
  expect(after.nodes).toBeLessThanOrEqual(before.nodes * 1.02);
});

/** What the page holds once its garbage is gone. */
async function counter(page: Page) {
  // The counts come from the browser's DevTools protocol. One session serves all calls of the
  // function returned.
  const session = await page.context().newCDPSession(page);
  return async () => {
    // Nodes that are merely waiting to be collected would be counted too, so the garbage goes
    // first.
    for (let n = 0; n < 3; n++) await session.send('HeapProfiler.collectGarbage');
    return session.send('Memory.getDOMCounters');
  };
}

test('on a phone the tree stays until it has led somewhere, or something else is to be seen', async () => {
  const { page, openApp, model } = await openShell({ viewport: { width: 390, height: 800 } });
  const window = await openApp('knowledge');
  await createNotes(window, 'Lisbon');
  const tree = window.locator('.side');
  // Usable only while the tree is closed, which is why each use comes after the tree has gone.
  const open = () => window.getByRole('button', { name: 'Documents', exact: true }).click();
  await open();
  await rowOf(window, 'Lisbon').click();
  await tree.waitFor({ state: 'detached' });
  await open();
  // A note made by someone else is no choice of the user, so the open tree has to stay and show
  // it.
  await createNotes(window, 'Porto');
  await rowOf(window, 'Porto').waitFor();
  // The click lands near the right edge of the 390 pixels, on the mask beside the tree.
  await window.locator('.side-mask').click({ position: { x: 360, y: 300 } });
  await tree.waitFor({ state: 'detached' });
  await open();
  await page.keyboard.press('Escape');
  await tree.waitFor({ state: 'detached' });

  const { pane, input, send } = paneOf(window);
  // Opens the chat through the store, on the window that was added last. The tree and the chat
  // don't share the narrow screen: opening the tree below has to hide the chat.
  await page.evaluate(() => Object.assign(shell.store.windows.at(-1) ?? {}, { pickChatOpen: true }));
  await input.waitFor();
  await open();
  await input.waitFor({ state: 'hidden' });
  expect(await tree.isVisible()).toBe(true);

  await page.keyboard.press('Escape');
  await page.evaluate(() => Object.assign(shell.store.windows.at(-1) ?? {}, { pickChatOpen: true }));
  // The answer must be ready before the question is sent. Its heading becomes the title of the new
  // document.
  model.say('# Faro');
  await send('Where to?');
  await pane.getByRole('button', { name: 'Import to paper' }).click();
  await page.getByRole('button', { name: 'Make a new document' }).click();
  // The chat gives way here as well, since the new document is what there is to see.
  await input.waitFor({ state: 'hidden' });
  await window.locator('.doc-tab.on, .t-title').getByText('Faro').first().waitFor();

  // No row is in sight in which a new document could be named, so its text is written at once.
  await window.getByRole('button', { name: 'New', exact: true }).click();
  await page.getByRole('menuitem', { name: 'Document', exact: true }).click();
  // The element itself is asked whether it has the focus, which works however deeply it is nested.
  await expect.poll(() => noteText(window).evaluate((text) => text.matches(':focus'))).toBe(true);
});
