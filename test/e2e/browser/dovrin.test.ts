/*
 * Exercises the presentation editor as a user would, by keyboard, pointer, clipboard and input
 * method, and compares the model in the page with what was meant. Most tests open a page, change a
 * deck there and read it back through the page's global L. Saved bytes are also checked outside
 * the page, by converting them with LibreOffice or by opening the package again. Decks for special
 * cases are made by patching the XML parts of a shared sample deck. Steps within a test build on
 * each other, so a changed order shifts slide numbers and selections.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { DovrinPage } from '../../../web/office/suite/contract/dovrin.ts';
import type { OfficeWindow } from '../../../web/office/suite/contract/frame.ts';
import { officeCrypto } from '../../../web/office/suite/crypto/office-crypto.ts';
import { open } from '../../../web/office/suite/package/source-package.ts';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { NS } from '../../../web/office/suite/package/namespaces.ts';
import { openInPage, openOfficePage, savedBy } from '../../support/browser/office-page.ts';
import { tempDir } from '../../support/home.ts';
import { convertOffice } from '../../support/libreoffice.ts';
import { deckFile, withParts } from '../../support/office-files.ts';

/**
 * L exists only inside the page. This gives types to the functions that are sent there; using it
 * directly in the test process would fail.
 */
declare const L: OfficeWindow<DovrinPage>['L'];

const openDeck = (page: Page, bytes: Uint8Array, name = 'deck.pptx') => openInPage(page, bytes, name);
const save = () => L.app.save();

/**
 * Gives one list for each slide with one entry for each shape. Paragraphs are joined by "|", so a
 * body of two paragraphs reads "First|inner bold", and a shape without text gives undefined.
 */
const texts = (page: Page) =>
  page.evaluate(() => L.pres.slides.map(({ shapes }) => shapes.map(({ tx }) => tx?.ps.map(L.txt.paraText).join('|'))));

/** Types by an input method, which shows Latin letters until the word is chosen. */
async function compose(page: Page, letters: string, word: string): Promise<void> {
  const session = await page.context().newCDPSession(page);
  // Sends the growing word as an input method does: for "nihao" these are n, ni, nih, niha and
  // nihao, each replacing the one before, with the caret at its end.
  for (let end = 1; end <= letters.length; end++) {
    await session.send('Input.imeSetComposition', {
      text: letters.slice(0, end),
      selectionStart: end,
      selectionEnd: end,
    });
  }
  // Committing the word replaces the pending letters, so none of them may remain in the text.
  await session.send('Input.insertText', { text: word });
}

test('a deck is written from nothing by keyboard, opens elsewhere, and all of it can be undone', async () => {
  const page = await openOfficePage('dovrin');
  const blank = await texts(page);
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  expect(await accessibilityFaults(page)).toEqual([]);
  // The first letter already goes into the title.
  await page.keyboard.type('Plans');
  await compose(page, 'nihao', '你好');
  // The second word starts directly behind a committed one, where leftovers of the first
  // composition would show up.
  await compose(page, 'nihao', '你好');
  await press('Escape', 'Tab', 'Enter');
  await page.keyboard.type('for next year');
  // The first Tab reaches the title, which stays empty as the expected texts show, and the second
  // reaches the body.
  await press('Control+m', 'Tab', 'Tab', 'Enter');
  await page.keyboard.type('First');
  expect(await page.locator('.stage [contenteditable] [data-bullet]').count()).toBe(1);
  // Inside a text, Tab sets the paragraph in instead of moving to the next shape, and leaves no
  // tab character in the text.
  await press('Enter', 'Tab');
  await page.keyboard.type('inner');
  await press('Control+b');
  await page.keyboard.type(' bold');
  await press('Escape');
  await page.locator('.notes-text').fill('Say hello.\nThen go on.');
  expect(await texts(page)).toEqual([
    ['Plans你好你好', 'for next year'],
    ['', 'First|inner bold'],
  ]);

  const file = join(tempDir(), 'plans.pptx');
  await page.evaluate(() => Object.assign(L.app, { fileName: 'plans', fileType: 'pptx', saved: true }));
  writeFileSync(file, await savedBy(page, save));
  expect(await page.evaluate(() => L.hist.dirty)).toBe(false);
  // The flat format is a single XML file, so its text can be searched without unpacking anything.
  const [flat = ''] = await convertOffice([file], 'fodp');
  const xml = readFileSync(flat, 'utf8');
  for (const text of ['Plans你好你好', 'for next year', 'First', 'Say hello.', 'Then go on.'])
    expect(xml).toContain(text);

  // The count need not match the edits, only be large enough: calls that find nothing left to undo
  // must leave the blank deck as it is.
  for (let step = 0; step < 60; step++) await page.evaluate(() => L.ui.exec('undo'));
  expect(await texts(page)).toEqual(blank);
});

test('by pointer: slides are chosen, moved, copied and hidden; text is found, replaced and rewritten from outside', async () => {
  const page = await openOfficePage('dovrin');
  await openDeck(page, readFileSync(await deckFile()));
  const rows = page.locator('.slide-row');
  // Dropping 4 pixels below the top edge of the first row means before that row, so the second
  // slide becomes the first.
  await rows.nth(1).dragTo(rows.nth(0), { targetPosition: { x: 60, y: 4 } });
  await expect.poll(async () => (await texts(page))[0]).toEqual(['The end']);
  await rows.nth(0).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Duplicate Slide' }).click();
  expect((await texts(page)).map(([title]) => title)).toEqual(['The end', 'The end', 'Results']);

  const found = await page.evaluate(() => {
    const search = L.dlg.prepareFind({ what: 'END', with: 'start' });
    const first = L.dlg.findNext(search) && [L.editor.idx, L.te.selectedText()];
    // The entries are evaluated from left to right and depend on it: the found match is replaced
    // first, then the one that is left, and the last search finds nothing. Searching for "END" and
    // finding "end" also shows that case is ignored.
    return [first, L.dlg.findReplaceOne(search), L.dlg.findReplaceAll(search), L.dlg.findNext(search)];
  });
  expect(found).toEqual([[1, 'end'], true, 1, false]);
  expect((await texts(page)).map(([title]) => title)).toEqual(['The start', 'The start', 'Results']);

  await page.evaluate(() => L.editor.goto(2));
  await page.locator('.stage').getByText('Results').click();
  expect(await page.evaluate(() => L.te.active())).toBe(true);
  await page.locator('.stage').getByText('Results').dblclick();
  await page.evaluate(() => {
    // As the embedding page's selection bar writes.
    const selection = getSelection();
    const range = selection?.getRangeAt(0);
    // Takes in the whole text node and changes the DOM directly, without a key press or input by
    // the user, so the editor has to notice the change by itself.
    range?.selectNodeContents(range.startContainer);
    range?.deleteContents();
    range?.insertNode(document.createTextNode('Outcome'));
    selection?.removeAllRanges();
  });
  await expect.poll(async () => (await texts(page))[2]?.[0]).toBe('Outcome');
  // A single undo must take back the whole rewrite, although it was a deletion and an insertion.
  await page.evaluate(() => L.ui.exec('undo'));
  expect((await texts(page))[2]?.[0]).toBe('Results');
  const pdf = await savedBy(page, () => L.app.exportAs('pdf', 'deck'));
  // The word boundary keeps the page tree's /Pages from being counted. Reading as latin1 turns
  // each byte into one character, so binary streams do no harm.
  expect(pdf.toString('latin1').match(/\/Type ?\/Page\b/g)).toHaveLength(3);
});

/** A deck whose first slide comes in from below, and shows its title and then its chart by clicks. */
async function animatedDeck(): Promise<Uint8Array> {
  // Wraps content in a time node that starts after the delay. With 0 it starts together with its
  // parent, with "indefinite" it waits for a click.
  const node = (content: string, delay: string | number = 0) =>
    `<p:par><p:cTn fill="hold"><p:stCondLst><p:cond delay="${delay}"/></p:stCondLst><p:childTnLst>${content}</p:childTnLst></p:cTn></p:par>`;
  const appear = (id = '') =>
    `<p:set><p:cBhvr><p:cTn dur="1" fill="hold"/><p:tgtEl><p:spTgt spid="${id}"/></p:tgtEl><p:attrNameLst><p:attrName>style.visibility</p:attrName></p:attrNameLst></p:cBhvr><p:to><p:strVal val="visible"/></p:to></p:set>`;
  return withParts(await deckFile(), {
    'ppt/slides/slide1.xml': (slide) => {
      // The first id belongs to the root group of the shape tree, which is no shape of the slide,
      // so it is dropped.
      const ids = Array.from(slide.matchAll(/<p:cNvPr id="(\d+)"/g), ([, id]) => id).slice(1);
      // The outer node waits for a click and the inner one starts along with it, so each click
      // shows exactly one shape.
      const clicks = ids.slice(0, 2).map((id) => node(node(appear(id)), 'indefinite'));
      // Long enough to last until a key ends it.
      const transition = `<p:transition xmlns:p14="urn:p14" p14:dur="60000"><p:push dir="u"/></p:transition>`;
      const timing = `<p:timing><p:tnLst>${node(`<p:seq><p:cTn nodeType="mainSeq"><p:childTnLst>${clicks.join('')}</p:childTnLst></p:cTn></p:seq>`)}</p:tnLst></p:timing>`;
      // The file format wants the transition before the timing, and both close to the end of the
      // slide.
      return slide.replace('</p:sld>', `${transition}${timing}</p:sld>`);
    },
  });
}

test('a show plays step by step, takes the times of a rehearsal, and leaves the editor as it was', async () => {
  const page = await openOfficePage('dovrin');
  await openDeck(page, await animatedDeck());
  // The editor stands on the second slide while the show starts with the first, so the check after
  // Escape can tell whether the old place was restored.
  await page.evaluate(() => L.editor.goto(1));
  // Counts the visible shapes in the show, leaving out those whose id starts with "behind", which
  // come from the design. The option is needed because a shape waiting for its click may be hidden
  // by CSS visibility, which the plain check does not look at.
  const shown = () =>
    page.evaluate(
      () =>
        Array.from(document.querySelectorAll<HTMLElement>('.show [data-id]:not([data-id^=behind])')).filter((element) =>
          element.checkVisibility({ visibilityProperty: true }),
        ).length,
    );
  await page.keyboard.press('F5');
  await expect.poll(shown).toBe(1);
  // The first Space only ends the running transition; the second makes the title appear, which
  // raises the count from 1 to 2.
  await page.keyboard.press('Space');
  await page.keyboard.press('Space');
  await expect.poll(shown).toBe(2);
  await page.keyboard.press('PageDown');
  await expect.poll(shown).toBe(3);
  await page.keyboard.press('ArrowLeft');
  await expect.poll(shown).toBe(2);
  await page.keyboard.press('Escape');
  await expect.poll(() => page.locator('.show').count()).toBe(0);
  expect(await page.evaluate(() => [L.editor.idx, L.hist.dirty, L.app.view])).toEqual([1, false, 'normal']);

  await page.evaluate(() => L.show.start({ rehearse: true }));
  await page.keyboard.press('End');
  // End leads to the last slide, and one more step finishes the show, after which the question
  // about keeping the times appears.
  await page.keyboard.press('Space');
  await page.getByRole('button', { name: 'Yes' }).click();
  await expect.poll(() => page.locator('.slide-row[data-time]').count()).toBe(2);
  expect(await page.evaluate(() => L.app.view)).toBe('sorter');
  // The times of both slides are one step in the history, so one undo makes the deck unchanged
  // again.
  await page.evaluate(() => L.ui.exec('undo'));
  expect(await page.evaluate(() => L.hist.dirty)).toBe(false);
});

test('in a show, links of the design and under the pointer lead on, with their sounds', async () => {
  const page = await openOfficePage('dovrin');
  // Builds a link whose target lies in the action alone, which is why the relationship id stays
  // empty.
  const jump = (element: string, to: string, content = '') =>
    `<a:${element} xmlns:a="${NS.a}" r:id="" action="ppaction://hlinkshowjump?jump=${to}">${content}</a:${element}>`;
  const back = `<p:sp><p:nvSpPr><p:cNvPr id="90" name="Back">${jump('hlinkClick', 'lastslideviewed', '<a:snd r:embed="rId90" name="click.wav"/>')}</p:cNvPr><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x="0" y="4000000"/><a:ext cx="900000" cy="900000"/></a:xfrm><a:prstGeom prst="rect"/><a:solidFill><a:srgbClr val="00AA00"/></a:solidFill></p:spPr></p:sp>`;
  const sound = `<Relationship Id="rId90" Type="${NS.rel}/audio" Target="../media/click.wav"/>`;
  // The button goes into the slide master and so belongs to the design. The hover link goes onto
  // the first shape of slide 2: the pattern skips the root group and accepts its properties
  // element both self-closing and empty. The sound needs its relationship, its part and a content
  // type for wav to make a complete package.
  const deck = await withParts(await deckFile(), {
    'ppt/slideMasters/slideMaster1.xml': (xml) => xml.replace('</p:spTree>', `${back}</p:spTree>`),
    'ppt/slideMasters/_rels/slideMaster1.xml.rels': (xml) =>
      xml.replace('</Relationships>', `${sound}</Relationships>`),
    'ppt/slides/slide2.xml': (xml) =>
      xml.replace(
        /(<\/p:nvGrpSpPr>[^]*?<p:cNvPr [^>]*?)(\/>|><\/p:cNvPr>)/,
        `$1>${jump('hlinkHover', 'firstslide')}</p:cNvPr>`,
      ),
    'ppt/media/click.wav': () => 'RIFF',
    '[Content_Types].xml': (xml) =>
      xml.replace('<Default ', '<Default Extension="wav" ContentType="audio/wav"/><Default '),
  });
  await openDeck(page, deck);
  const heard = await page.evaluateHandle(() => {
    const sounds: string[] = [];
    // Replaces playing by taking notes, since the sound part holds just four letters and could not
    // be played. The handle refers to the array inside the page, so later reads see what has been
    // added since.
    HTMLMediaElement.prototype.play = function play() {
      sounds.push(this.src);
      return Promise.resolve();
    };
    return sounds;
  });
  const number = page.locator('.show-number');
  await page.keyboard.press('F5');
  await page.keyboard.press('End');
  await expect.poll(() => number.textContent()).toBe('2 / 2');
  const button = page.locator('.show-slide .drawn[data-id^=behind] path').last();
  await button.click();
  await expect.poll(() => number.textContent()).toBe('1 / 2');
  await expect.poll(() => heard.evaluate((sounds) => sounds.length)).toBe(1);
  // The same button by keyboard. The slide viewed last is now the second, so the link leads there
  // and not back to the first.
  await page.getByRole('link', { name: 'Back' }).press('Enter');
  await expect.poll(() => number.textContent()).toBe('2 / 2');
  const end = await page.locator('.show-slide [data-run]').getByText('The end').boundingBox();
  // Goes 9 pixels into the text in two moves, as the link reacts to the pointer coming over the
  // shape and needs no click.
  await page.mouse.move((end?.x ?? 0) + 9, (end?.y ?? 0) + 9, { steps: 2 });
  await expect.poll(() => number.textContent()).toBe('1 / 2');
});

test('tables, charts, tied shapes and links are drawn, designed, copied to another window, and open elsewhere', async () => {
  const page = await openOfficePage('dovrin');
  const run = (id: string) => page.evaluate((command) => L.ui.exec(command), id);
  await run('newSlide');
  await run('insertTable');
  await page.keyboard.press('Enter');
  await run('rowBelow');
  await page.locator('.stage [data-cell="0.0"]').dblclick();
  await page.keyboard.type('Price');
  await run('columnRight');
  await page.keyboard.press('Escape');
  await run('newSlide');
  await run('insertChart');
  await page.getByRole('button', { name: 'OK' }).click();

  const stage = await page.locator('.slide-frame').boundingBox();
  // Points are pixels from the top left corner of the slide frame. The button goes down at the
  // first point and comes up after the last, so two points make one drag.
  const drag = async (...points: [x: number, y: number][]) => {
    for (const [i, [x, y]] of points.entries()) {
      await page.mouse.move((stage?.x ?? 0) + x, (stage?.y ?? 0) + y, { steps: 4 });
      if (i === 0) await page.mouse.down();
    }
    await page.mouse.up();
  };
  await run('newSlide');
  await run('drawRectangle');
  await drag([40, 300], [140, 360]);
  await run('drawOval');
  await drag([400, 200], [500, 260]);
  await run('drawElbow');
  // Runs from the middle of the rectangle's right side, (140, 330), to the middle of the oval's
  // left side, (400, 230), so that both ends are tied to a shape.
  await drag([140, 330], [400, 230]);
  await page.keyboard.press('Escape');
  // Takes the oval at its centre and moves it down by 70 pixels. It stays selected, so the link
  // and the copy that follow apply to it.
  await drag([450, 230], [450, 300]);
  await page.keyboard.press('Control+k');
  await page.getByRole('combobox', { name: 'Place' }).selectOption('Next slide');
  await page.getByRole('button', { name: 'OK' }).click();
  // The dialog has had the focus; the copy command must reach the slide.
  await page.locator('.stage').focus();
  await page.keyboard.press('Control+c');
  await page.locator('.menurow').getByText('Slide', { exact: true }).click();
  await page.getByRole('menuitem', { name: 'Design' }).click();
  await page.getByRole('menuitem', { name: 'Night' }).click();

  const other = await page.context().newPage();
  await other.goto(page.url());
  await other.waitForFunction(() => L?.app);
  await other.locator('.stage').focus();
  await other.keyboard.press('Control+v');
  // The first slide of a new deck has two shapes, a title and a subtitle, so the pasted one makes
  // three.
  await expect.poll(async () => (await texts(other))[0]?.length).toBe(3);

  const file = join(tempDir(), 'drawn.pptx');
  await page.evaluate(() => Object.assign(L.app, { fileName: 'drawn', fileType: 'pptx', saved: true }));
  writeFileSync(file, await savedBy(page, save));
  const [flat = ''] = await convertOffice([file], 'fodp');
  const xml = readFileSync(flat, 'utf8');
  expect(xml).toContain('Price');
  // Cutting at each table start keeps rows of other tables, such as a chart's data, out of the
  // count. The space in the separator matters, as names like table:table-row begin the same way.
  const table = xml.split('<table:table ').find((part) => part.includes('Price'));
  expect(table?.match(/<table:table-row[ >]/g)).toHaveLength(4);
  expect(xml).toContain('chart:class="chart:bar"');
  // The line follows the oval that was moved after it had been tied.
  const [connector = ''] = /<draw:connector[^>]*>/.exec(xml) ?? [];
  expect(connector).toMatch(/draw:start-shape=.*draw:end-shape=/);
  expect(xml.toLowerCase()).toContain('#16202c');
});

test('a protected deck asks for its password, and is saved under the same', async () => {
  const page = await openOfficePage('dovrin');
  const locked = await officeCrypto.encrypt(new Uint8Array(readFileSync(await deckFile())), 'secret');
  // Puts fixed answers in place of the password prompt and the message box, and collects the
  // messages on the window, where a later evaluate can read them. Each call starts an empty list.
  // The password is passed as an argument because a function sent to the page cannot see the
  // variables around it.
  const answer = (password: string) =>
    page.evaluate((secret) => {
      const told: string[] = [];
      L.ui.password = async () => secret;
      L.ui.msg = async (text) => told.push(text);
      Object.assign(window, { told });
    }, password);
  await answer('wrong');
  await openDeck(page, locked);
  expect(await page.evaluate(() => (window as unknown as { told: string[] }).told.join())).toMatch(
    /password is incorrect/,
  );
  await answer('secret');
  await openDeck(page, locked);
  expect((await texts(page))[0]?.[0]).toBe('Results');
  const saved = new Uint8Array(await savedBy(page, save));
  // The saved file must still be encrypted: it is refused without a password, and the next line
  // opens it with the one used for the original.
  await expect(open(saved)).rejects.toThrow(/password-protected/);
  expect((await open(await officeCrypto.decrypt(saved, 'secret'))).main).toBe('ppt/presentation.xml');
  await expect(openDeck(page, new TextEncoder().encode('nonsense'))).rejects.toThrow(/not a valid Office Open XML/);
});

test('what is typed, pasted or clicked twice goes where its user means it', async () => {
  const page = await openOfficePage('dovrin');
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  await page.locator('.slide-row').click();
  await press('Control+m');
  await page.keyboard.type('Typed');
  // Two Escapes leave first the text and then the shape, so that the words typed next go into the
  // command search and not onto the slide.
  await press('Escape', 'Escape', 'Alt+q');
  await page.keyboard.type('Layout');
  await page.getByText('New Slide From Layout').waitFor();
  await press('Enter');
  await page.getByText('Title Only', { exact: true }).waitFor();
  await press('Escape');
  await page.evaluate(() => L.ui.exec('insertTable'));
  await press('Enter');
  await page.keyboard.type('cell');
  await press('Escape', 'Escape');
  await page.evaluate(() => {
    const clipboardData = new DataTransfer();
    // Closing tags are left out, as HTML allows; the parser still makes two rows of two cells.
    clipboardData.setData('text/html', '<table><tr><td>North<td>1<tr><td>South<td>2</table>');
    document.dispatchEvent(new ClipboardEvent('paste', { clipboardData }));
  });
  await expect.poll(() => page.locator('.stage .drawn-table td').allInnerTexts()).toContain('South');
  await page.locator('.stage td', { hasText: 'South' }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Delete Rows' }).click();
  const cells = await page.locator('.stage .drawn-table td').allInnerTexts();
  // Empty cells of the inserted table are filtered out. Only the clicked row of the pasted table
  // may be gone, so "South" and "2" are missing while the other table keeps its text.
  expect(cells.filter((text) => text.trim())).toEqual(['cell', 'North', '1']);
  expect((await texts(page))[1]?.[0]).toBe('Typed');

  await page.evaluate(() => L.ui.exec('insertChart'));
  await page.getByRole('button', { name: 'OK' }).click();
  await page.locator('.stage svg.drawn-chart').dblclick();
  await page.getByLabel('Series 1, Category 1').waitFor();
  await press('Escape');

  const ids = await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(9, 9);
    // A canvas without a context cannot be turned into a blob, so one is requested although
    // nothing is drawn.
    canvas.getContext('2d');
    const picture = new File([await canvas.convertToBlob()], 'dot.png', { type: 'image/png' });
    // Both are being read at the same time.
    await Promise.all([1, 2].map(() => L.app.insertPictureFiles([picture])));
    return L.pres.slides[L.editor.idx]?.shapes.map(({ id }) => id) ?? [];
  });
  // Two insertions that overlap must not settle on the same new id; a duplicate would make the set
  // smaller than the list.
  expect(new Set(ids).size).toBe(ids.length);
});
