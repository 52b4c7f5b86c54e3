/*
 * Drives the knowledge app in a real browser: importing, the document tree, bases, personas,
 * history, the trash, text recognition and the app's own verification. A test opens a shell, then
 * the window, and seeds documents through the app's tool with `create` or `invokeKnowledge`, so
 * that the mouse and keyboard serve only what is being tested. Results are mostly read back with
 * `treeOf`, which turns the visible rows into a flat list that is polled until it matches, because
 * the tree follows the store with a delay. Mouse drags go through `pointOf` and `drag`. Uploads
 * and model answers can be held and let go, which fixes the order of events that would otherwise
 * race.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import type { AppVerifyResult } from '../../../src/common/app-verify.ts';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { paneOf } from '../../support/browser/chat-pane.ts';
import { firstBase, holdUploads, invokeKnowledge, noteText } from '../../support/browser/knowledge-app.ts';
import { SERVER_AWAY } from '../../support/browser/page.ts';
import { openShell } from '../../support/browser/shell.ts';
import { tempDir, writeTree } from '../../support/home.ts';
import { call, heldAnswer } from '../../support/model.ts';
import { needs } from '../../support/needs.ts';
import { startWebProgram } from '../../support/program.ts';

/**
 * The pattern is anchored so that `plan` does not also find `plan-2`. The title goes into it
 * unescaped, so it must hold no characters that mean something in a regular expression. The inner
 * locator starts from the page because Playwright looks for it within each row, and one that
 * started from the window would find nothing there. Two rows of the same title at different depths
 * both match.
 */
const rowOf = (window: Locator, title: string) =>
  window.locator('.trow', { has: window.page().locator(`.trow-name`, { hasText: new RegExp(`^${title}$`) }) });
/** A row has nothing to unfold until the tree has heard of what lies below it. */
const unfold = (window: Locator, title: string) => rowOf(window, title).locator('.trow-caret:not(.none)').click();
/**
 * Gives the rows from top to bottom, each with one dash per level below the first: a row at level
 * 3 named plan becomes `--plan`. What lies below a folded row is not listed, so tests unfold
 * before they compare.
 */
const treeOf = (window: Locator) =>
  window
    .locator('.tree .trow')
    .evaluateAll((rows) =>
      rows.map((row) => `${'-'.repeat(Number(row.ariaLevel) - 1)}${row.querySelector('.trow-name')?.textContent}`),
    );
/**
 * `more` is spread last, so it can add a parent or replace the default text. The id that comes
 * back is what other calls need as `parent`, `id` or search evidence.
 */
const create = async (window: Locator, kb: string, title: string, more: object = {}) =>
  (await invokeKnowledge(window, { action: 'create', target: 'entry', kb, title, content: `About ${title}.`, ...more }))
    .entry.id;

/** Drags with the mouse, to a point of the page. */
async function drag(from: Locator, { x, y }: { x: number; y: number }): Promise<void> {
  // The pointer goes down on the middle of the row and then travels in several steps, because a
  // drag is made of move events and a single jump would give the page too few. For a target at y
  // 100 it reaches 103 in four moves and 100 in two more, so it is still moving over the target
  // just before the button is let go.
  const { mouse } = from.page();
  await from.hover();
  await mouse.down();
  await mouse.move(x, y + 3, { steps: 4 });
  await mouse.move(x, y, { steps: 2 });
  await mouse.up();
}
/** A point of what is on show. `part` is its height there, from 0 to 1. */
async function pointOf(target: Locator, part = 0.5): Promise<{ x: number; y: number }> {
  // The box is null for something that is not visible, and a drag without a goal would fail later
  // and less clearly. With a box at y 200 that is 30 high, a `part` of 0.1 gives 203 and 0.9 gives
  // 227.
  const box = await target.boundingBox();
  if (!box) throw new Error('The target is not on show');
  return { x: box.x + box.width / 2, y: box.y + box.height * part };
}

test('a folder is imported as it is, unasked, and can be paused, cancelled and left behind', async () => {
  // The older file bears the name of one of the notes to be imported, so the check further down
  // can tell whether an import writes over files in the workspace.
  const { page, openApp, workspace } = await openShell({ files: { 'uploads/note-1.md': 'An older file' } });
  const window = await openApp('knowledge');
  // The 57 notes and the two plans make the 59 new documents of the notice, and `setup.exe` is the
  // one failure. The file in the hidden folder is in neither number.
  const notes = Array.from({ length: 57 }, (_, at) => [`papers/notes/note-${at + 1}.md`, `# Note ${at + 1}`]);
  const files = Object.fromEntries([
    ...notes,
    ['papers/plan.md', 'The plan of all'],
    ['papers/more/plan.md', 'Another plan'],
    ['papers/more/setup.exe', 'MZ'],
    ['papers/.hidden/secret.md', 'Not for a base'],
  ]);
  const folder = join(writeTree(tempDir(), files), 'papers');

  /** Gives the function that lets its files go. */
  async function importFolder(): Promise<() => void> {
    // Uploads are held before the folder is chosen, or a quick import could be over before the
    // test gets to pause it. The wait for the file chooser likewise has to begin before the click
    // that opens it, since an event that has already passed is not seen.
    const release = await holdUploads(page);
    const chooser = page.waitForEvent('filechooser');
    await window.locator('.tree-pin').getByRole('button', { name: 'New' }).click();
    await page.getByRole('menuitem', { name: 'Folder…' }).click();
    await (await chooser).setFiles(folder);
    return release;
  }
  const go = await importFolder();
  // Pausing happens while the uploads are held, and they are let go only once the pause shows.
  // That way the import is certain to be unfinished when it is told to go on.
  await window.getByRole('button', { name: 'Pause the import' }).click();
  await window.getByText(/^Paused at/).waitFor();
  go();
  await window.getByRole('button', { name: 'Go on with the import' }).click();
  const notice = page.getByText('59 new, 1 failed');
  await notice.waitFor();
  expect(await notice.innerText()).toContain('setup.exe');
  // The imported folder arrives folded, so it is the only row at first. Each level is unfolded and
  // compared in turn, which also shows that neither the failed file nor the hidden one got a row.
  await expect.poll(() => treeOf(window)).toEqual(['papers']);
  await unfold(window, 'papers');
  await expect.poll(() => treeOf(window)).toEqual(['papers', '-more', '-notes', '-plan']);
  await unfold(window, 'more');
  await expect.poll(() => treeOf(window)).toEqual(['papers', '-more', '--plan', '-notes', '-plan']);
  expect(readFileSync(join(workspace, 'uploads/note-1.md'), 'utf8')).toBe('An older file');
  // No question was put to the user, neither about the name that was already taken nor about the
  // file that failed.
  expect(await page.getByRole('dialog').count()).toBe(0);

  // The rest stays out when it is cancelled, and when the user goes to another base.
  const other = (await invokeKnowledge(window, { action: 'create', target: 'kb', title: 'Other' })).kb.id;
  await openApp('knowledge', { kb: other });
  await expect.poll(() => treeOf(window)).toEqual([]);
  // Cancelling comes before the release, so the held files are let go into an import that has
  // already ended.
  const goOnCancelled = await importFolder();
  await window.getByRole('button', { name: 'Pause the import' }).click();
  await window.getByRole('button', { name: 'Cancel the import' }).click();
  goOnCancelled();
  await page.getByText(/^Cancelled · /).waitFor();
  // Here the import is left running. The pause button has to be gone before the files are let go,
  // as that shows the window has dropped the import along with the base. The tree of the first
  // base must then be what it was, with no second `papers`.
  const goOnLeft = await importFolder();
  await window.getByRole('button', { name: 'Pause the import' }).waitFor();
  await openApp('knowledge', { kb: await firstBase(window) });
  await window.getByRole('button', { name: 'Pause the import' }).waitFor({ state: 'detached' });
  goOnLeft();
  await expect.poll(() => treeOf(window)).toEqual(['papers', '-more', '--plan', '-notes', '-plan']);
});

test('an import goes on when the server is back', async () => {
  const { page, openApp, server, home } = await openShell({ expectedErrors: [SERVER_AWAY] });
  const window = await openApp('knowledge');
  const notes = Array.from({ length: 20 }, (_, at) => [`papers/note-${at + 1}.md`, `# Note ${at + 1}`]);
  const folder = join(writeTree(tempDir(), Object.fromEntries(notes)), 'papers');
  // Holding, pausing and then letting go leaves an import that has begun but is far from done,
  // with a file possibly on its way when the server is killed.
  const go = await holdUploads(page);
  const chooser = page.waitForEvent('filechooser');
  await window.locator('.tree-pin').getByRole('button', { name: 'New' }).click();
  await page.getByRole('menuitem', { name: 'Folder…' }).click();
  await (await chooser).setFiles(folder);
  await window.getByRole('button', { name: 'Pause the import' }).click();
  await window.getByText(/^Paused at/).waitFor();
  go();

  // SIGKILL gives the server no chance to finish or tidy up. The import is told to go on while
  // nothing answers, and the new server takes the same home and port so that the open page finds
  // its data at the address it already uses.
  await server.stop('SIGKILL');
  await window.getByRole('button', { name: 'Go on with the import' }).click();
  await startWebProgram(home, { port: server.port });
  // The server may have taken in the file that was under way before it went, and not have said so.
  await page.getByText(/^20 new|^19 new, 1 there already/).waitFor();
  await unfold(window, 'papers');
  // Twenty notes and the row of their folder. A file that was sent twice would make it 22.
  await expect.poll(async () => (await treeOf(window)).length).toBe(21);
});

test('documents are put in order and below others with the mouse, and never below themselves', async () => {
  const { openApp } = await openShell();
  const window = await openApp('knowledge');
  const kb = await firstBase(window);
  // The order of creation is the order in the tree, and North comes first because Porto needs its
  // id as parent.
  const north = await create(window, kb, 'North');
  await create(window, kb, 'Porto', { parent: north });
  for (const title of ['South', 'Faro', 'Lisbon']) await create(window, kb, title);
  await unfold(window, 'North');
  await expect.poll(() => treeOf(window)).toEqual(['North', '-Porto', 'South', 'Faro', 'Lisbon']);

  // The height at which a row is dropped decides what happens: near the top edge it goes before
  // the target, near the bottom edge after it, and in the middle below it as a child. The point is
  // measured anew for each drag because the rows have moved since the last one.
  const dragRow = async (title: string, target: string, part: number) =>
    drag(rowOf(window, title), await pointOf(rowOf(window, target), part));
  await dragRow('Lisbon', 'South', 0.1);
  await expect.poll(() => treeOf(window)).toEqual(['North', '-Porto', 'Lisbon', 'South', 'Faro']);
  await dragRow('Lisbon', 'Faro', 0.9);
  await expect.poll(() => treeOf(window)).toEqual(['North', '-Porto', 'South', 'Faro', 'Lisbon']);
  await dragRow('Lisbon', 'South', 0.5);
  await expect.poll(() => treeOf(window)).toEqual(['North', '-Porto', 'South', '-Lisbon', 'Faro']);
  // North is dropped on its own child, which must change nothing, so there is no change to wait
  // for. The next drag is one that does work, and the single comparison after it covers both: had
  // North moved, the list would differ.
  await dragRow('North', 'Porto', 0.5);
  await dragRow('Faro', 'North', 0.5);
  await expect.poll(() => treeOf(window)).toEqual(['North', '-Porto', '-Faro', 'South', '-Lisbon']);
});

test('documents are dragged between the tree, the tabs and windows of their own', async () => {
  const { page, openApp } = await openShell({ config: { web: { appearance: { windowStyle: 'windows' } } } });
  const window = await openApp('knowledge');
  const kb = await firstBase(window);
  for (const title of ['North', 'South', 'Porto']) await create(window, kb, title);
  // The last document to be created has its row, so the rows have settled before positions are
  // measured.
  await rowOf(window, 'Porto').waitFor();

  const tabs = window.locator('.doc-tab-title');
  await rowOf(window, 'North').click();
  // The tab strip is the target of the next drag, so a document has to be open first.
  await tabs.first().waitFor();
  await drag(rowOf(window, 'Porto'), await pointOf(window.locator('.doc-tabs')));
  await expect.poll(() => tabs.allInnerTexts()).toEqual(['North', 'Porto']);
  // Dropping a tab on a row moves the document below that row and leaves the tab open, which is
  // why the second tab can be dragged again afterwards.
  await drag(tabs.nth(1), await pointOf(rowOf(window, 'South')));
  await expect.poll(() => treeOf(window)).toEqual(['North', 'South', '-Porto']);

  // This point lies outside the window, so the tab becomes a window of its own and leaves the
  // strip it came from.
  await drag(tabs.nth(1), { x: 1300, y: 800 });
  await expect.poll(() => page.locator('.window').count()).toBe(2);
  await expect.poll(() => tabs.allInnerTexts()).toEqual(['North']);
  await expect.poll(() => noteText(page.locator('.window').last()).innerText()).toContain('About Porto.');
});

test('a new base follows a folder, and what is typed in its settings is kept when the user goes elsewhere', async () => {
  const { page, openApp } = await openShell({
    files: { 'docs/faro.md': 'The south', 'docs/more/porto.md': 'The north' },
  });
  const window = await openApp('knowledge');
  const first = await firstBase(window);
  // The sync and the deletion of the base both wait for the user's approval, and this gives it for
  // one call.
  const allow = () => page.getByRole('button', { name: 'Allow Once' }).click();
  await window.locator('.kb-switch').click();
  await page.getByRole('menuitem', { name: 'New knowledge base' }).click();
  await window.getByLabel('Name', { exact: true }).fill('Travels');
  await window.getByRole('button', { name: 'Create', exact: true }).click();
  await window.getByTitle('Travels').waitFor();

  await openApp('knowledge', { view: 'sources' });
  await window.getByLabel('Folder', { exact: true }).fill('docs');
  await window.getByRole('button', { name: 'Sync now' }).click();
  await allow();
  await window.getByRole('button', { name: /^2 new, 0 updated/ }).waitFor();
  // `more` is still folded, so the second of the two new documents does not show.
  await expect.poll(() => treeOf(window)).toEqual(['faro', 'more']);
  expect(await accessibilityFaults(page)).toEqual([]);

  // Travels was created after the user's first base, hence the second place in the list.
  const travels = async () => (await invokeKnowledge(window, { action: 'list', target: 'kb' })).kbs[1];
  // Nothing is pressed to save the description. Going to another base straight away is what has to
  // store it, and the poll reads the store rather than the form.
  await window.getByLabel('Description').fill('Where we have been');
  await openApp('knowledge', { kb: first });
  await expect.poll(travels).toMatchObject({ title: 'Travels', description: 'Where we have been' });

  // The base that the window shows is deleted by somebody else.
  const { id: kb = '' } = (await travels()) ?? {};
  await openApp('knowledge', { kb });
  // One of the documents is opened, so the base goes away while the window is showing something
  // from it.
  await rowOf(window, 'faro').click();
  // The call is not awaited yet because it ends only once it has been approved. Awaiting it before
  // `allow` would wait for ever.
  const deleted = invokeKnowledge(window, { action: 'remove', target: 'kb', kb });
  await allow();
  await deleted;
  // The window goes over to the user's first base, which has no documents, so the tree is empty.
  await expect.poll(() => treeOf(window)).toEqual([]);
  await window.getByTitle('My knowledge').waitFor();
});

test('a persona of a private base is written from it, and answers from it in a chat', async () => {
  const { page, openApp, model, home } = await openShell();
  const window = await openApp('knowledge');
  const { kb } = await invokeKnowledge(window, { action: 'create', target: 'kb', title: 'Sea', visibility: 'private' });
  const tides = await create(window, kb.id, 'Tides', { content: 'High water at Brest is at noon.' });
  // The scripted model finds the document by searching, so the index is brought up to date before
  // anything is asked.
  await invokeKnowledge(window, { action: 'reindex', kb: kb.id });
  await openApp('knowledge', { kb: kb.id });

  // The same step is played twice, once when the persona is written and once when it answers in
  // the chat.
  const search = call('knowledge', { action: 'search', query: 'Brest' });
  // The first attempt is made to fail, to show that a failure does not cost the user what was
  // typed into the form.
  model.say({ status: 401, text: 'The model is away.' });
  await rowOf(window, 'Tides').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'With AI' }).hover();
  await page.getByRole('menuitem', { name: 'Create a persona' }).click();
  const form = window.getByRole('dialog', { name: 'Create a persona' });
  await form.getByRole('textbox', { name: 'Name' }).fill('Captain');
  await form.getByRole('radio', { name: 'Expert' }).click();
  expect(await accessibilityFaults(page)).toEqual([]);
  await form.getByRole('button', { name: 'Create a persona' }).click();
  await page.getByText('The model is away.').first().waitFor();

  // The form is back as it was filled in.
  await expect.poll(() => form.getByRole('textbox', { name: 'Name' }).inputValue()).toBe('Captain');
  expect(await form.getByRole('radio', { name: 'Expert' }).getAttribute('aria-checked')).toBe('true');
  // The number of requests so far, so that the check below looks only at those of the second
  // attempt.
  const asked = model.requests.length;
  // The answer has two parts that end up in different places. The question under the first heading
  // becomes a button to start a chat with, and the section on tone goes into the skill file, from
  // which the first heading must be absent.
  model.say(search, '帮你做：\nWhen is high water?\n\n## 角色与口吻\nSpeak as the tide tables do.');
  await form.getByRole('button', { name: 'Create a persona' }).click();
  await window.getByText('Knows “Tides” in “Sea”').waitFor();
  expect(JSON.stringify(model.requests.slice(asked))).toContain('High water at Brest is at noon.');
  const [skill = ''] = readdirSync(join(home.dataRoot, 'skills')).filter((name) => name.startsWith('persona-'));
  const text = readFileSync(join(home.dataRoot, 'skills', skill, 'SKILL.md'), 'utf8');
  expect(text).toContain('Speak as the tide tables do.');
  expect(text).not.toContain('帮你做');
  expect(await accessibilityFaults(page)).toEqual([]);

  await window.getByTitle('Captain', { exact: true }).click();
  // The button only puts the question into the input. It is sent with Enter, after the answer to
  // it has been lined up.
  await window.getByRole('button', { name: '“When is high water?”' }).click();
  const { pane, input } = paneOf(window);
  await expect.poll(() => input.innerText()).toContain('When is high water?');
  model.say(search, 'At noon.');
  await input.press('Enter');
  await pane.getByText('At noon.').waitFor();
  // The last request names both the persona's skill and the id of the document, so the answer was
  // given with the persona in force and with the search result at hand.
  expect(JSON.stringify(model.requests.at(-1))).toContain(skill);
  expect(JSON.stringify(model.requests.at(-1))).toContain(tides);

  await window.getByRole('button', { name: 'Delete: Captain' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click();
  await window.getByText('There are no personas yet').waitFor();
  expect(existsSync(join(home.dataRoot, 'skills', skill, 'SKILL.md'))).toBe(false);
});

test('a proposal stays with its document, and earlier texts and deleted documents come back', async () => {
  // This answer is held back, so the test can move to another document between the question and
  // the reply.
  const answer = heldAnswer(JSON.stringify({ title: 'The white city', tags: ['portugal'], summary: 'A port.' }));
  const { page, openApp } = await openShell({ aside: answer.step });
  const window = await openApp('knowledge');
  const kb = await firstBase(window);
  const lisbon = await create(window, kb, 'Lisbon', { content: 'The first text.' });
  const porto = await create(window, kb, 'Porto');
  // A second text is stored so that the first one becomes an earlier revision to compare with and
  // restore.
  await invokeKnowledge(window, { action: 'update', target: 'entry', kb, id: lisbon, content: 'The second text.' });
  const entryOf = async (id: string) =>
    (await invokeKnowledge(window, { action: 'get', target: 'entry', kb, id })).entry;
  // An empty `group` means that the entry is in the menu itself. Otherwise the group is hovered to
  // open its submenu, and its name is matched exactly because Playwright would also accept a
  // longer name that contains it.
  async function choose(title: string, group: string, name: string): Promise<void> {
    await rowOf(window, title).click({ button: 'right' });
    if (group) await page.getByRole('menuitem', { name: group, exact: true }).hover();
    await page.getByRole('menuitem', { name }).click();
  }

  await rowOf(window, 'Lisbon').click();
  await choose('Lisbon', 'With AI', 'Suggest a title');
  // The request has to be under way before the user leaves Lisbon. Letting go only after Porto's
  // text shows makes the proposal arrive while the wrong document is open.
  await answer.asked;
  await rowOf(window, 'Porto').click();
  await expect.poll(() => noteText(window).innerText()).toContain('About Porto.');
  answer.release();
  // The status going away marks the end of the work. Only then does the absence of the button mean
  // that Porto was not offered the proposal for Lisbon.
  await expect.poll(() => window.locator('.t-status').count()).toBe(0);
  expect(await window.getByRole('button', { name: 'Use these' }).count()).toBe(0);
  expect((await entryOf(porto)).title).toBe('Porto');

  await choose('Lisbon', 'View', 'History');
  await window.getByRole('button', { name: 'Compare' }).first().click();
  await expect.poll(() => window.locator('.history-diff').innerText()).toContain('The first text.');
  expect(await accessibilityFaults(page)).toEqual([]);
  await window.getByRole('button', { name: 'Restore' }).first().click();
  // The store is read, not the editor, so this shows that the earlier text was really put back.
  await expect.poll(async () => (await entryOf(lisbon)).body).toBe('The first text.');

  await choose('Porto', '', 'Delete');
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click();
  await rowOf(window, 'Porto').waitFor({ state: 'detached' });
  await openApp('knowledge', { kb, view: 'trash' });
  // Porto is the only document in the trash, so the name of the button is enough to find it.
  await window.getByRole('button', { name: 'Restore' }).click();
  await rowOf(window, 'Porto').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
});

/** A page that is nothing but a picture. A reader makes up for the missing index. */
function scannedPdf(jpeg: Buffer, width: number, height: number): Buffer {
  // An image in a PDF fills a square of one by one, and this matrix stretches it over the page.
  // `/I` is the name that the page's resources give to object 5. For 900 by 400 the text is 24
  // characters long, which is the length that object 4 states.
  const paint = `${width} 0 0 ${height} 0 0 cm /I Do`;
  const size = `/Width ${width} /Height ${height} /ColorSpace /DeviceRGB /BitsPerComponent 8`;
  const object = (id: number, text: string) => `${id} 0 obj ${text} endobj\n`;
  // The picture is joined in as bytes, since passing it through a string would spoil it.
  // `DCTDecode` lets a PDF hold JPEG data as it is, with the length counted in bytes.
  return Buffer.concat([
    Buffer.from(
      [
        '%PDF-1.4\n',
        object(1, '<</Type /Catalog /Pages 2 0 R>>'),
        object(2, '<</Type /Pages /Kids [3 0 R] /Count 1>>'),
        object(
          3,
          `<</Type /Page /Parent 2 0 R /MediaBox [0 0 ${width} ${height}] /Contents 4 0 R /Resources <</XObject <</I 5 0 R>>>>>>`,
        ),
        object(4, `<</Length ${paint.length}>> stream\n${paint}\nendstream`),
        `5 0 obj <</Type /XObject /Subtype /Image ${size} /Filter /DCTDecode /Length ${jpeg.length}>> stream\n`,
      ].join(''),
    ),
    jpeg,
    Buffer.from('\nendstream endobj\ntrailer <</Root 1 0 R>>\n%%EOF'),
  ]);
}

test('the text in a scanned PDF is recognised, and found afterwards', async (context) => {
  needs(context, 'poppler', 'tesseract');
  const { page, openApp } = await openShell();
  // A second page serves as the sheet of paper. Its viewport is as large as the size given to
  // `scannedPdf`, because the screenshot covers the viewport and the PDF has to state the
  // picture's real width and height.
  const paper = await page.context().newPage();
  await paper.setViewportSize({ width: 900, height: 400 });
  await paper.setContent('<p style="font: 48px sans-serif">The lighthouse of Brest</p>');
  const scan = scannedPdf(await paper.screenshot({ type: 'jpeg', quality: 95 }), 900, 400);
  await paper.close();

  const window = await openApp('knowledge');
  const chooser = page.waitForEvent('filechooser');
  await window.locator('.tree-import').click();
  // The file is handed over from memory under a name and type, so nothing has to be written to
  // disk. The row takes the name without its extension.
  await (await chooser).setFiles({ name: 'scan.pdf', mimeType: 'application/pdf', buffer: scan });
  await rowOf(window, 'scan').click();
  await window.getByRole('button', { name: 'Attachments' }).click();
  await window.getByRole('button', { name: 'Recognize text' }).click();
  await page.getByText('The text has been recognized').waitFor();
  // This view shows the text that searches go by. The PDF holds only a picture, so the words can
  // have come from nowhere but the recognition.
  await window.getByRole('button', { name: 'What searches find' }).click();
  await expect.poll(() => noteText(window).innerText()).toContain('lighthouse of Brest');
});

test.each(['en', 'zh-CN'])('the app verifies in %s, at any size', async (language) => {
  const { page } = await openShell({ config: { ui: { language } } });
  // The expression is passed as a string because it calls a global of the page that the test's
  // types do not know. It asks for a narrow size and a wide one.
  const result = await page.evaluate<AppVerifyResult>(
    `__ostrelVerify('knowledge', { sizes: [[320, 480], [1200, 800]] })`,
  );
  expect(result).toMatchObject({ ok: true, selfTest: { passed: true } });
  // If the result had no sizes, the chain would give undefined, which is not equal to an empty
  // list, so a run that measured nothing fails as well.
  expect(result.render?.sizes?.filter(({ overflow }) => overflow)).toEqual([]);
});
