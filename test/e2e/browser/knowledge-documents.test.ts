/*
 * Tests writing in documents: what is typed, saved, restored, linked, laid out and dropped as the
 * user moves between them. The editor lives in a frame inside the window, so `textOf` and
 * `titleOf` reach into that frame while `rowOf` looks at the tree beside it. `createNotes` seeds
 * the documents and `invoke` reads or changes them through the tool, past the editor. Most tests
 * compare the two sides, what the editor shows and what is stored, since either can be right while
 * the other is wrong.
 */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { invokeKnowledge, untilSaved } from '../../support/browser/knowledge-app.ts';
import { loadShell, openShell, withOs } from '../../support/browser/shell.ts';

/**
 * The child selector keeps to the text that can be edited. The preview sits in the same frame and
 * is reached through its own class.
 */
const textOf = (window: Locator) => window.frameLocator('.omd-frame').locator('.vditor-wysiwyg > .vditor-reset');
const titleOf = (window: Locator) => window.frameLocator('.omd-frame').locator('.omd-page-title');
/**
 * This matches part of a name, so the titles within one test must not contain one another, or a
 * click would find two rows and fail.
 */
const rowOf = (window: Locator, title: string) => window.locator('.trow-name', { hasText: title });

/** Creates documents in the user's first base, each with its text. */
async function createNotes(window: Locator, notes: Record<string, string>) {
  return withOs(window, (os) =>
    os.invoke<{ kbs: { id: string }[] }>('knowledge', { action: 'list', target: 'kb' }),
  ).then(async ({ data }) => {
    const kb = data?.kbs[0]?.id ?? '';
    const ids: string[] = [];
    // Created one after the other, so the ids come back in the order of the titles and `ids[0]`
    // belongs to the first.
    for (const [title, content] of Object.entries(notes)) {
      ids.push(await invoke(window, { action: 'create', target: 'entry', kb, title, content }).then(({ id }) => id));
    }
    return { kb, ids };
  });
}

interface StoredEntry {
  id: string;
  title: string;
  body: string;
}

/** Calls the tool as another window or an agent would, and gives the entry. */
async function invoke(window: Locator, call: object): Promise<StoredEntry> {
  // The function given to `withOs` runs in the page and cannot see variables of the test, so the
  // arguments are put on the page's global object first. There is one such place, so calls have to
  // be awaited in turn, or one would run with the arguments of another.
  await window.page().evaluate((call) => Object.assign(globalThis, { call }), call);
  const { data } = await withOs(window, (os) =>
    os.invoke<{ entry: StoredEntry }>('knowledge', (globalThis as unknown as { call: object }).call as never),
  );
  if (!data) throw new Error('The tool gave no data');
  return data.entry;
}

test('each document keeps its own text, title and history, however fast the user changes between them', async () => {
  const { openApp, page } = await openShell();
  const window = await openApp('knowledge');
  const { kb, ids } = await createNotes(window, { Lisbon: 'About Lisbon.', Porto: 'About Porto.' });
  await openApp('knowledge', { kb, id: ids[0] ?? '' });
  const text = textOf(window);
  const names = ['Lisbon', 'Porto'];
  await expect.poll(() => text.innerText()).toContain('About Lisbon.');

  // Even turns write in Lisbon and odd ones in Porto. Each adds a word that names its document and
  // turn, such as `Lisbon0` or `Porto1`, so text that lands in the wrong place can be told. The
  // row is clicked right after the save is asked for, without waiting for it to be done.
  for (let turn = 0; turn < 20; turn++) {
    const [here = '', there = ''] = turn % 2 ? names.toReversed() : names;
    await text.click();
    await page.keyboard.press('Control+End');
    await page.keyboard.type(` ${here}${turn}`);
    await page.keyboard.press('Control+s');
    await rowOf(window, there).click();
    await expect.poll(() => text.innerText()).toContain(`About ${there}.`);
  }
  // Turn 19 ended by opening Lisbon. Undoing there must not bring in text from Porto, which was in
  // the same editor a moment ago.
  await text.click();
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+z');
  expect(await text.innerText()).not.toContain('Porto');

  await titleOf(window).fill('Lisboa');
  // By then the window has taken it over, though it is still being typed.
  await window.locator('iframe[title="Lisboa"]').waitFor();
  await rowOf(window, 'Porto').click();
  await rowOf(window, 'Lisboa').waitFor();
  for (const [at, id] of ids.entries()) {
    const { title, body } = await invoke(window, { action: 'get', target: 'entry', kb, id });
    // For Lisbon this gives `Lisbon0`, `Lisbon2` and so on to `Lisbon18`, for Porto `Porto1` to
    // `Porto19`. The first two words of the body, such as "About Lisbon.", are cut off before
    // comparing, so a lost, doubled or misplaced word shows.
    const own = Array.from({ length: 10 }, (_, turn) => `${names[at]}${turn * 2 + at}`);
    expect([title, ...body.trim().split(/\s+/).slice(2)]).toEqual([['Lisboa', 'Porto'][at], ...own]);
  }

  // A name that is being typed in the path goes with its document.
  await window.locator('.crumb-file').click();
  await window.locator('.crumb-name').fill('Faro');
  await page.keyboard.press('Control+[');
  await expect.poll(() => window.locator('.crumb-file').innerText()).toBe('Lisboa.md');
  const shown = () => window.locator('.trow-name').allInnerTexts();
  expect(await shown()).toEqual(['Lisboa', 'Porto']);

  // So does a title, which is stored.
  await titleOf(window).fill('Lisbon');
  await page.keyboard.press('Control+]');
  await expect.poll(shown).toEqual(['Lisbon', 'Porto']);
  await expect.poll(() => titleOf(window).innerText()).toBe('Porto');
});

test('a long text that is being typed is back after a reload, and newer text is not overwritten unasked', async () => {
  // With windows not restored, the reload leaves it to the test to open the document again.
  const { openApp, page } = await openShell({ config: { web: { restoreWindows: false } } });
  const window = await openApp('knowledge');
  // 27 characters twelve times and two line breaks make 326, and 900 of these paragraphs come to
  // 293,400 characters.
  const paragraph = `${'The river runs to the sea. '.repeat(12)}\n\n`;
  const { kb, ids } = await createNotes(window, { Rivers: paragraph.repeat(900) });
  const note = { kb, id: ids[0] ?? '' };
  await openApp('knowledge', note);
  const text = textOf(window);
  await text.locator('p').first().click();
  await page.keyboard.press('Control+Home');
  await page.keyboard.type('Douro ', { delay: 20 });
  // The pause leaves a first word that has had time to be kept and a second burst that is cut off
  // by the reload. Nothing is saved by hand, so what comes back is unsaved text. The pattern below
  // asks only for "Douro Tejo ", which allows for the very last keys being lost.
  await page.waitForTimeout(2500);
  await page.keyboard.type('Tejo Guadiana ', { delay: 20 });
  await loadShell(page);

  const again = await openApp('knowledge', note);
  await expect.poll(() => textOf(again).locator('p').first().innerText()).toMatch(/^Douro Tejo /);
  // The stored text changes behind the open editor, which still holds unsaved text based on the
  // older one.
  await invoke(again, { action: 'update', target: 'entry', ...note, content: 'Written by somebody else.' });
  await textOf(again).locator('p').first().click();
  await page.keyboard.press('Control+s');
  await page.getByRole('dialog').getByText('Somebody else has changed').waitFor();
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  // The focus has to return to the text once the question is cancelled, or the next Control+s
  // would not reach the editor.
  await textOf(again).and(again.frameLocator('.omd-frame').locator(':focus')).waitFor();
  expect((await invoke(again, { action: 'get', target: 'entry', ...note })).body).toBe('Written by somebody else.');
  expect(await textOf(again).locator('p').first().innerText()).toMatch(/^Douro Tejo /);

  await page.keyboard.press('Control+s');
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click();
  await untilSaved(again);
  const { revisions } = await invokeKnowledge(again, { action: 'list', target: 'history', ...note });
  // Agreeing to overwrite still keeps the other person's text as the newest earlier revision,
  // recognised here by its length of 25.
  expect(revisions[0]?.size).toBe('Written by somebody else.'.length);
});

test('one goes on writing at the same place though a link that was typed is stored in another form', async () => {
  const { openApp, page } = await openShell();
  const window = await openApp('knowledge');
  const { kb, ids } = await createNotes(window, { Lisbon: 'South of\n\nBy the sea.', Porto: 'About Porto.' });
  const [id = '', porto = ''] = ids;
  await openApp('knowledge', { kb, id });
  const body = async () => (await invoke(window, { action: 'get', target: 'entry', kb, id })).body.trim();
  await textOf(window).locator('p').first().click();
  await page.keyboard.press('End');
  await page.keyboard.type(' [[Porto]]');
  await page.keyboard.press('Control+s');
  // The id appears in the text once the typed link has taken its stored form. Typing goes on
  // without another click, so the words land behind the link only if the caret kept its place
  // through the exchange.
  await expect.poll(() => textOf(window).innerText()).toContain(porto);
  await page.keyboard.type(' and Braga');
  await page.keyboard.press('Control+s');
  const first = `South of [[${porto}|Porto]] and Braga\n\n`;
  await expect.poll(body).toBe(`${first}By the sea.`);

  // In a new line at the end, of which the stored text has nothing yet.
  await page.keyboard.press('Control+End');
  await page.keyboard.type(' [[Porto]]');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Control+s');
  // Cut at the id, the text falls into three pieces when the id occurs twice, that is, when the
  // second link has been converted too.
  await expect.poll(async () => (await textOf(window).innerText()).split(porto)).toHaveLength(3);
  await page.keyboard.type('Bridges');
  await page.keyboard.press('Control+s');
  await expect.poll(body).toBe(`${first}By the sea. [[${porto}|Porto]]\n\nBridges`);
});

test('the preview is one of the open document, and links lead on there as well as in the text', async () => {
  const { openApp } = await openShell();
  const window = await openApp('knowledge');
  await createNotes(window, { Porto: 'About Porto.' });
  // Porto is created in a call of its own beforehand, so it exists when the link to it is stored,
  // and `ids[0]` is Lisbon.
  const { kb, ids } = await createNotes(window, { Lisbon: '| South of |\n| --- |\n| [[Porto]] |' });
  await openApp('knowledge', { kb, id: ids[0] ?? '' });
  // In the text a plain click places the caret, so following a link takes Control, or Command on a
  // Mac. In the preview below a plain click is enough.
  await textOf(window)
    .locator('td')
    .click({ modifiers: ['ControlOrMeta'] });
  await textOf(window).getByText('About Porto.').waitFor();
  await rowOf(window, 'Lisbon').click();
  await expect.poll(() => textOf(window).innerText()).toContain('South of');
  await window.getByRole('button', { name: 'Preview', exact: true }).click();
  const preview = window.frameLocator('.omd-frame').locator('.vditor-preview');
  await preview.getByRole('link', { name: 'Porto', exact: true }).click();
  await preview.getByText('About Porto.').waitFor();
});

test('a document keeps the layout that is picked for it, unless that could not be stored', async () => {
  const { openApp, page } = await openShell();
  const window = await openApp('knowledge');
  const { kb, ids } = await createNotes(window, { Lisbon: 'About Lisbon.' });
  const note = { kb, id: ids[0] ?? '' };
  await openApp('knowledge', note);
  await expect.poll(() => textOf(window).innerText()).toContain('About Lisbon.');
  const layout = window.getByRole('button', { name: 'Layout: ' });
  async function pick(name: string) {
    await layout.click();
    await window.getByRole('menuitemradio', { name }).click();
  }
  const stored = async () => (await invokeKnowledge(window, { action: 'get', target: 'entry', ...note })).entry;

  await pick('Journal');
  await expect.poll(stored).toMatchObject({ previewStyle: 'journal' });
  // From here on each call that the page makes through `os.invoke` fails. This has to come after
  // the stored layout has been read, and what follows looks only at the window.
  await withOs(window, (os) => (os.invoke = () => Promise.reject(new Error('The disk is full'))));
  await pick('Note');
  await page.getByText('The disk is full').waitFor();
  // The button goes back to the layout that was stored last, not the one that was picked in vain.
  await expect.poll(() => layout.innerText()).toContain('Journal');
});

test('closing a window saves the documents that are ticked, and drops the changes to the others', async () => {
  const { openApp, page } = await openShell();
  const window = await openApp('knowledge');
  const { kb, ids } = await createNotes(window, { One: 'First.', Two: 'Second.', Three: 'Third.' });
  for (const [at, name] of ['First', 'Second', 'Third'].entries()) {
    await openApp('knowledge', { kb, id: ids[at] ?? '' });
    // The document's own text must be showing before anything is typed, or the words could go into
    // the one opened before it. None of the three is saved, so all are still changed when the
    // window closes.
    await expect.poll(() => textOf(window).innerText()).toContain(`${name}.`);
    await textOf(window).locator('p').first().click();
    await page.keyboard.press('Control+End');
    await page.keyboard.type(' Changed.');
  }
  await window.getByRole('button', { name: 'Close Window' }).click();
  const question = page.getByRole('dialog');
  await question.getByRole('checkbox', { name: 'Two' }).uncheck();
  await question.getByRole('button', { name: 'Save', exact: true }).click();
  await window.waitFor({ state: 'detached' });

  const after = await openApp('knowledge', { kb, id: ids[1] ?? '' });
  await expect.poll(() => textOf(after).innerText()).toContain('Second.');
  const bodies: string[] = [];
  // Read one by one, because `invoke` has a single place for its arguments.
  for (const id of ids) bodies.push((await invoke(after, { action: 'get', target: 'entry', kb, id })).body.trim());
  expect(bodies).toEqual(['First. Changed.', 'Second.', 'Third. Changed.']);
  // The dropped change must not come back as unsaved text in the editor either.
  expect(await textOf(after).innerText()).not.toContain('Changed');
});
