/*
 * Writes into the word processor as a person would, by keyboard, mouse, input method and
 * clipboard, and checks the outcome in the page's own document model or, once, in a saved file
 * read by python-docx. Most tests start from a blank document with the caret in it, act through
 * Playwright or by command name, and compare one string that joins the texts of the paragraphs
 * with bars. Table cells count there as paragraphs too, and so does the one behind a table. Since
 * each step works at the caret that the last one left, the order of the steps is part of each
 * test.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Suite } from '../../../web/office/suite/contract.ts';
import type { WrennalPage } from '../../../web/office/suite/contract/wrennal.ts';
import type { PageView } from '../../../web/office/wrennal/layout/view.ts';
import type { Item } from '../../../web/office/wrennal/model/blocks.ts';
import type { OpenFile } from '../../../web/office/wrennal/open-file.ts';
import { openOfficePage } from '../../support/browser/office-page.ts';
import { tempDir } from '../../support/home.ts';
import { runPython } from '../../support/libreoffice.ts';

/**
 * Both names are globals of the page, and these lines merely give them types. The public type is
 * replaced for layout and document by the concrete classes, so that the callbacks run in the page
 * can reach the history and the paragraphs.
 */
declare const L: Omit<WrennalPage, 'layout' | 'D'> & { layout: PageView; D: WrennalPage['D'] & { doc: OpenFile } };
declare const MO: Suite;

/**
 * Clipboard permissions are granted because some tests write to it from a script. The click sets
 * the caret, without which typing would have no place to go.
 */
async function openBlank(query = 'new&lang=en'): Promise<Page> {
  const page = await openOfficePage('wrennal', query, { permissions: ['clipboard-read', 'clipboard-write'] });
  await page.locator('.page .wp').first().click();
  return page;
}

/** The paragraphs' texts, in which whatever else is in the line shows by its kind. */
const texts = (page: Page) =>
  page.evaluate(() =>
    L.D.allParas(L.D.doc)
      .map(({ runs }) =>
        (runs as Item[])
          .map((item) => (item.t === 'text' ? item.text : item.t === 'tab' ? '\t' : `[${item.t}]`))
          .join(''),
      )
      .join('|'),
  );

/**
 * void drops the command's result, so a command that works on after returning is not waited for.
 */
const exec = (page: Page, id: string) => page.evaluate((command) => void L.ui.exec(command), id);

/** Writes as an input method does: letters first, then what was chosen for them. */
async function compose(page: Page, letters: string, text: string): Promise<void> {
  // The composition events are sent over the DevTools protocol, since typing with Playwright's
  // keyboard does not start one.
  const session = await page.context().newCDPSession(page);
  for (let length = 1; length <= letters.length; length++)
    await session.send('Input.imeSetComposition', {
      text: letters.slice(0, length),
      selectionStart: length,
      selectionEnd: length,
    });
  // This ends the composition and puts the chosen text in place of the letters. An empty text
  // leaves nothing of them.
  await session.send('Input.insertText', { text });
  await session.detach();
}

test('Chinese by input method goes where the caret is, in every kind of place', async () => {
  const page = await openBlank();
  const { keyboard } = page;
  await compose(page, 'nihao', '你好');
  await keyboard.type('abc def ghi');
  await keyboard.press('Home');
  await compose(page, 'zhong', '中');
  await keyboard.press('ArrowRight');
  await compose(page, 'wen', '文');
  // At this point the text is 中你文好abc def ghi with the caret behind 文. The selection takes in 好
  // alone, which the next composition replaces by 替换.
  await keyboard.press('Control+Shift+ArrowRight');
  await compose(page, 'ti', '替换');
  expect(await texts(page)).toBe('中你文替换abc def ghi');
  await keyboard.press('End');
  await keyboard.press('Enter');
  await exec(page, 'bullets');
  await compose(page, 'lie', '列表');
  await keyboard.press('Enter');
  // Letters are composed and nothing is chosen, so the list item stays empty and the following
  // Enter ends the list.
  await compose(page, 'qu', '');
  await keyboard.press('Enter');
  await exec(page, 'insertTable');
  await page.locator('.ts-cell').nth(11).click();
  await compose(page, 'biao', '表');
  await keyboard.press('Tab');
  await compose(page, 'ge', '格');
  // Seven entries: two paragraphs, the four cells of the table, two of them still empty, and the
  // empty paragraph behind it.
  expect(await texts(page)).toBe('中你文替换abc def ghi|列表|表|格|||');

  // What was composed over a selection is undone with the deletion.
  await keyboard.press('Control+Home');
  await keyboard.press('Shift+End');
  await compose(page, 'dai', '代');
  expect(await texts(page)).toBe('代|列表|表|格|||');
  // One undo must bring back the replaced text as well; a second one would mean that deletion and
  // composition were recorded apart.
  await keyboard.press('Control+z');
  expect(await texts(page)).toBe('中你文替换abc def ghi|列表|表|格|||');
  await exec(page, 'headerFooter');
  await compose(page, 'ye', '页眉');
  await exec(page, 'closeHeader');
  await exec(page, 'footnote');
  await compose(page, 'zhu', '注');
  const around = await page.locator('.pc:is([data-role=header], [data-role=note])').allTextContents();
  // The layout puts invisible word joiners (U+2060) into the text, which are taken out before
  // comparing. The 1 is the note's own number.
  expect(around.map((text) => text.replaceAll('\u2060', ''))).toEqual(['页眉', '1 注']);

  // Behind a note's number there is no letter that one could write beside.
  await keyboard.press('Escape');
  await page.locator('.wp', { hasText: '列表' }).click();
  await exec(page, 'footnote');
  // The footnote command moves the caret into the new note, so a click brings it back to the
  // paragraph.
  await page.locator('.wp', { hasText: '列表' }).click();
  await keyboard.press('End');
  await compose(page, 'hou', '后');
  expect(await texts(page)).toContain('列表[note]后|');
});

/**
 * Prints the style and runs of each body paragraph, then the tables, then the first header.
 * python-docx reports bold as None where the run itself says nothing of it, and lists a merged
 * cell once for each column it covers.
 */
const READ = `
import sys
from docx import Document
document = Document(sys.argv[1])
for p in document.paragraphs:
    print(p.style.name, [(r.text, r.bold) for r in p.runs])
for t in document.tables:
    print([[c.text for c in row.cells] for row in t.rows])
print(document.sections[0].header.paragraphs[0].text)
`;

test('a document written by mouse and keyboard is read by python-docx as it was meant', async () => {
  const page = await openBlank();
  const { keyboard, mouse } = page;
  await exec(page, 'styleH1');
  await keyboard.type('A plan');
  await keyboard.press('Enter');
  await keyboard.type('Some plain words');
  await keyboard.press('Control+z');
  await keyboard.type('bold');
  await keyboard.press('Control+Shift+ArrowLeft');
  await keyboard.press('Control+b');
  await keyboard.press('End');
  await keyboard.press('Enter');
  await exec(page, 'insertTable');
  // The size is chosen by keyboard: one step right and one down make two columns and two rows.
  for (const key of ['ArrowRight', 'ArrowDown', 'Enter']) await keyboard.press(key);
  for (const word of ['Name', 'Price', 'one']) {
    await keyboard.type(word);
    await keyboard.press('Tab');
  }
  await keyboard.type('10');

  // Two cells are chosen by a drag, and made one.
  const [from, to] = [page.locator('.tc', { hasText: 'Name' }), page.locator('.tc', { hasText: 'Price' })];
  await from.hover({ position: { x: 20, y: 8 } });
  await mouse.down();
  await to.hover({ position: { x: 30, y: 8 } });
  await mouse.up();
  // Checked before merging, because a drag that had selected text instead of cells would make the
  // command do something else.
  expect(await page.locator('.tc.chosen').count()).toBe(2);
  await exec(page, 'mergeCells');

  // Foreign text brings its formats along.
  await page.evaluate(async () => {
    // The bold word exists in the HTML alone, so finding it bold in the file shows that the paste
    // did not fall back to the plain text.
    const html = '<p>From <b>outside</b></p><ul><li>item</li></ul><script>document.title = "no"</script>';
    const blobs = {
      'text/html': new Blob([html], { type: 'text/html' }),
      'text/plain': new Blob(['From outside'], { type: 'text/plain' }),
    };
    await navigator.clipboard.write([new ClipboardItem(blobs)]);
  });
  await keyboard.press('Control+End');
  await keyboard.press('Control+v');
  await exec(page, 'editHeader');
  await keyboard.type('Top');

  // The bytes travel as base64, because what evaluate returns has to be serialised on its way out
  // of the page.
  const saved = await page.evaluate(async () => new Uint8Array(await (await L.D.doc.blob()).arrayBuffer()).toBase64());
  const file = join(tempDir(), 'written.docx');
  writeFileSync(file, Buffer.from(saved, 'base64'));
  const read = await runPython(READ, [file]);
  // None is right for a heading: its look comes from the style and not from the run.
  expect(read).toContain("Heading 1 [('A plan', None)]");
  expect(read).toContain("('bold', True)");
  expect(read).toContain("('outside', True)");
  // The merged cell keeps both words as two paragraphs and is listed twice, once for each column.
  // The doubled backslash stands for the two characters that Python prints for a line break inside
  // a list.
  expect(read).toContain("[['Name\\nPrice', 'Name\\nPrice'], ['one', '10']]");
  expect(read).toContain('Top');
});

test('a selection is dragged over pages, copied, moved and taken back', async () => {
  const page = await openBlank();
  const { keyboard, mouse } = page;
  await page.evaluate(() => {
    const line = 'The quick brown fox jumps over the lazy dog. '.repeat(12);
    // Ninety long paragraphs fill enough pages for the drag to scroll through several. The number
    // at the start of each tells them apart.
    L.ed.insertTextAt(Array.from({ length: 90 }, (_, i) => `${i} ${line}`).join('\n'), 'Insert');
  });
  await keyboard.press('Control+Home');
  const { x, y } = (await page.locator('.wp').nth(1).boundingBox()) ?? { x: 0, y: 0 };
  await mouse.move(x + 2, y + 8);
  await mouse.down();
  await mouse.move(x + 60, y + 60);
  // Held near the lower edge, the pointer keeps the pages scrolling, and the test waits until the
  // view is past page 3.
  await mouse.move(x + 60, 855);
  await expect.poll(() => page.evaluate(() => L.layout.pageInView())).toBeGreaterThan(3);
  // Moving back to the middle stops the scrolling before the button is released, so the end of the
  // selection is settled.
  await mouse.move(x + 60, 400);
  await mouse.up();
  const count = () => page.evaluate(() => L.D.allParas(L.D.doc).length);
  const [before, selected] = [
    await count(),
    // The selection may end at a paragraph's first letter, wherever the scrolling has stopped.
    await page.evaluate(() => L.O.textRange(...L.ed.range(), '\n').split('\n').length),
  ];
  expect(selected).toBeGreaterThan(20);
  await keyboard.press('Control+x');
  // Cutting joins what is left of the first and the last paragraph. A selection over 30 of 90
  // paragraphs, for example, leaves 90 - 30 + 1 = 61.
  expect(await count()).toBe(before - selected + 1);
  await keyboard.press('Control+End');
  await keyboard.press('Control+v');
  expect(await count()).toBe(before);
  // Two undos, the first for the paste and the second for the cut.
  await keyboard.press('Control+z');
  await keyboard.press('Control+z');
  expect((await texts(page)).startsWith('0 The quick')).toBe(true);
  expect(await count()).toBe(before);
});

test('rows that are dragged onto themselves stay, with the merged cells that reach below, and go elsewhere whole', async () => {
  const page = await openBlank();
  const { mouse } = page;
  const cell = (text: string) => page.locator('.tc').getByText(text, { exact: true });
  // Drags from one cell's text to another's. The same gesture selects cells when it starts on
  // unselected ones, and moves the rows when it starts inside a selection.
  const drag = async (from: string, to: string) => {
    await cell(from).hover({ position: { x: 3, y: 8 } });
    await mouse.down();
    // A drag begins with the first steps.
    for (const x of [6, 9]) await cell(from).hover({ position: { x, y: 8 } });
    for (const x of [3, 6]) await cell(to).hover({ position: { x, y: 8 } });
    await mouse.up();
  };
  // Tabs part the columns and line breaks the rows, which makes a table of five rows and two
  // columns.
  await page.evaluate(() => L.ed.insertTextAt('a1\ta2\nb1\tb2\nc1\tc2\nd1\td2\ne1\te2', 'Insert'));
  await page.keyboard.press('Control+a');
  await exec(page, 'textToTable');
  await page.locator('.dlg .primary').click();
  await drag('b1', 'c1');
  await exec(page, 'mergeCells');
  const before = await texts(page);

  await drag('a1', 'b2');
  // The drag ends in row b, but the merged cell b1/c1 reaches into row c, so that row is taken in
  // as well. The five are a1, a2, the merged cell, b2 and c2.
  expect(await page.locator('.tc.chosen').count()).toBe(5);
  await drag('a2', 'c2');
  // The drop falls inside the rows being dragged, so nothing may move.
  expect(await texts(page)).toBe(before);
  await drag('a2', 'e1');
  // Rows a to c now stand between d and e. The empty entry before c2 is the cell hidden under the
  // merged one, which came along in its place.
  expect(await texts(page)).toBe('d1|d2|a1|a2|b1|c1|b2||c2|e1|e2|');
});

test('text that is copied in one window keeps its notes and lists in another', async () => {
  const page = await openBlank();
  await exec(page, 'bullets');
  await page.keyboard.type('point');
  await exec(page, 'footnote');
  await page.keyboard.type('remark');
  await page.keyboard.press('Escape');
  await page.locator('.wp', { hasText: 'point' }).click();
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Control+c');
  // A second page of the same context shares the clipboard permissions, and the same address gives
  // it a new blank document.
  const other = await page.context().newPage();
  await other.goto(page.url());
  await other.locator('.page .wp').first().click();
  await other.keyboard.press('Control+v');
  await expect.poll(() => texts(other)).toBe('point[note]');
  await other.locator('.pc[data-role=note]', { hasText: 'remark' }).waitFor({ state: 'attached' });
  // The num property is what makes the paragraph a list item; the text alone would not show its
  // loss.
  expect(await other.evaluate(() => L.D.allParas(L.D.doc)[0]?.pPr)).toHaveProperty('num');

  // Rows of a table are rows there as well.
  for (const window of [other, page]) {
    // The window must be in front to have the focus that its clipboard and keyboard work needs.
    await window.bringToFront();
    await window.keyboard.press('Control+a');
    await window.evaluate(() => L.ed.insertTextAt('a1\ta2\nb1\tb2\nc1\tc2', 'Insert'));
    await window.keyboard.press('Control+a');
    await exec(window, 'textToTable');
    await window.locator('.dlg .primary').click();
  }
  await page.locator('.tc').getByText('b1', { exact: true }).click();
  await exec(page, 'selectRow');
  await page.keyboard.press('Control+c');
  await other.bringToFront();
  await other.locator('.tc').getByText('c2', { exact: true }).click();
  await other.keyboard.press('Control+v');
  // The copied row b goes in above row c, where the caret was, as a row of its own.
  await expect.poll(() => texts(other)).toBe('a1|a2|b1|b2|b1|b2|c1|c2|');
  // A cell within a cell would mean that the row was pasted as a table inside c2.
  expect(await other.locator('.tc .tc').count()).toBe(0);
});

test('the assistant reads and rewrites a text without what was deleted from it', async () => {
  const page = await openBlank('new&lang=en&look=ostrel');
  await page.keyboard.type('old words stay. ');
  await exec(page, 'trackChanges');
  await page.keyboard.press('Control+Home');
  await page.keyboard.press('Control+Shift+ArrowRight');
  // With changes being tracked, Delete marks the first word as deleted but leaves it in the
  // document until the changes are accepted.
  await page.keyboard.press('Delete');
  await page.keyboard.press('Control+a');
  expect(await page.evaluate(() => MO.ostrel.selection()?.text)).toBe('words stay.');
  await page.evaluate(() => void MO.ostrel.replaceSelection('They remain.'));
  await exec(page, 'acceptAll');
  // The assistant was given the text without its last space, so that space is not replaced either
  // and stands behind the new sentence.
  expect(await texts(page)).toBe('They remain. ');
});

/**
 * Names are drawn by their position, so adding, removing or moving one changes the whole run that
 * the seed produces. Undo and redo are among them, which lets the run end in the middle of the
 * history.
 */
const COMMANDS =
  'bold superscript growFont clearFormat bullets numbering incIndent justify styleH1 pageBreak sectionNextPage pageNum footnote toc updateTOC rowBelow colRight deleteRow deleteCol mergeCells selectRow tableToText trackChanges acceptAll rejectAll editHeader closeHeader titlePage landscape cut copy undo redo selectAll'.split(
    ' ',
  );
const KEYS =
  'ArrowLeft ArrowRight ArrowUp ArrowDown Home End Enter Backspace Delete Control+Backspace Shift+ArrowDown Shift+Control+ArrowRight Control+Home Control+End Tab Control+v PageDown'.split(
    ' ',
  );

test('200 random edits by keyboard, mouse and menu are undone to the first document and redone to the last', async () => {
  const page = await openBlank();
  const { keyboard, mouse } = page;
  let seed = 11;
  // A small generator with a fixed seed makes each run draw the same numbers, so a failure can be
  // repeated. The mask keeps 31 bits, the shift drops the lowest eight, which vary least, and the
  // result lies between 0 and below - 1.
  const roll = (below: number) => {
    seed = (seed * 1_103_515_245 + 12_345) & 0x7fffffff;
    return (seed >> 8) % below;
  };
  await exec(page, 'insertTable');
  await page.locator('.ts-cell').nth(22).click();
  // A handle keeps the very object in the page, so that it can be compared by identity later. It
  // is taken after the table went in, which makes the document with the table the first one.
  const first = await page.evaluateHandle(() => L.D.doc.content);
  const begun = await page.evaluate(() => L.D.doc.history.undoLabel);
  for (let i = 0; i < 200; i++) {
    // Of ten equally likely numbers, three type text, three press a key, one clicks somewhere on
    // the page and three run a command.
    const kind = roll(10);
    if (kind < 3) await keyboard.type(['word ', '你好', 'x'][roll(3)] ?? '');
    else if (kind < 6) await keyboard.press(KEYS[roll(KEYS.length)] ?? 'End');
    else if (kind < 7) await mouse.click(300 + roll(600), 100 + roll(600));
    else await exec(page, COMMANDS[roll(COMMANDS.length)] ?? 'bold');
  }
  expect(begun).toBe('Insert Table');
  const last = await page.evaluateHandle(() => L.D.doc.content);
  const isSame = await page.evaluate(
    ([before, after]) => {
      const { history } = L.D.doc;
      // The last random step may have been an undo, so the history is first wound to its end, and
      // that end is what the later redo must reach.
      while (history.redo()) continue;
      const end = history.doc;
      const found = () => history.doc === before;
      // Stops at the first document or when nothing is left to undo. In the second case found() is
      // false and the test fails instead of looping on.
      while (!found() && history.undo()) continue;
      const isFirst = found();
      while (history.redo()) continue;
      // The third value guards against an empty success: had the edits changed nothing, the first
      // two would hold by themselves.
      return [isFirst, history.doc === end, after !== before];
    },
    [first, last] as const,
  );
  expect(isSame).toEqual([true, true, true]);
});

test('a table that begins the text runs over pages, and shows what is written on each', async () => {
  const page = await openBlank();
  const { keyboard } = page;
  await page.evaluate(() => {
    L.ed.insertTextAt(Array.from({ length: 120 }, (_, i) => `row ${i}\tcell ${i}`).join('\n'), 'Insert');
  });
  await keyboard.press('Control+a');
  await exec(page, 'textToTable');
  await page.locator('.dlg .primary').click();
  // The rows must be spread over exactly three pages, or the writing below would not be tried on
  // different ones.
  expect(await page.evaluate(() => L.layout.pages.length)).toBe(3);
  // A later row comes first and then one near the top, so writing has to work after going back to
  // an earlier page too.
  for (const row of [70, 3]) {
    const cell = page.locator('.tc').getByText(`cell ${row}`, { exact: true });
    await cell.click();
    await keyboard.press('End');
    await keyboard.type(' written');
    // One match means that the written text shows, and that the cell is not drawn a second time on
    // another page.
    expect(await page.locator('.tc', { hasText: `cell ${row} written` }).count()).toBe(1);
  }
});
