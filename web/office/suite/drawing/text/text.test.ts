/*
 * Checks the text editor in two ways: the functions on paragraph records are called directly, and
 * the editor itself is driven with real keys in a browser page. The browser tests load a shape,
 * begin editing it by its id and then compare the records in the app, not the elements, with what
 * was typed. Most of them build on the same two sample paragraphs, so the offsets in the tests
 * count signs in `One two` and `7 three`.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { DrawingApp } from '../../../../../test/support/browser/fixtures/drawing/app.ts';
import { openDrawing } from '../../../../../test/support/browser/office-page.ts';
import type { Paragraph, Shape } from '../model.ts';
import { formatText, paragraphText, replaceText, rewordText, selectedText, wholeText } from './changes.ts';

/**
 * Exists only in the browser page, so it can be used just within the callbacks of `page.evaluate`.
 */
declare const L: { app: DrawingApp };

const paragraphs: Paragraph[] = [
  {
    props: {},
    runs: [
      { text: 'One ', props: { b: true } },
      { text: 'two', props: {} },
    ],
  },
  {
    props: { level: 1 },
    runs: [
      { text: '7', props: {}, field: 'slidenum' },
      { text: ' three', props: { i: true } },
    ],
  },
];
const texts = (list: readonly Paragraph[]) => list.map(paragraphText);

test('text takes the place of what was selected, in the look of its beginning', () => {
  // Cuts from offset 2 of `One two` to offset 3 of `7 three`, which leaves `On` and `hree`. The
  // line break in the new text keeps two paragraphs, `Onx` and `yhree`, with the caret behind the
  // `y`.
  const { paragraphs: joined, selection } = replaceText(paragraphs, { p0: 0, o0: 2, p1: 1, o1: 3 }, 'x\ny');
  expect(texts(joined)).toEqual(['Onx', 'yhree']);
  expect(joined[0]?.runs).toEqual([{ text: 'Onx', props: { b: true } }]);
  expect(selection).toEqual({ p0: 1, o0: 1, p1: 1, o1: 1 });
  expect(selectedText(paragraphs, { p0: 0, o0: 4, p1: 1, o1: 1 })).toBe('two\n7');
  const [first, second] = formatText(paragraphs, { p0: 0, o0: 1, p1: 0, o1: 4 }, { sz: 20 });
  expect(first?.runs.map(({ text, props }) => [text, props.sz])).toEqual([
    ['O', undefined],
    ['ne ', 20],
    ['two', undefined],
  ]);
  // `toBe` asks for the same record, not an equal one: a paragraph outside the selection must not
  // be copied.
  expect(second).toBe(paragraphs[1]);
});

const shape: Shape = {
  kind: 'shape',
  id: '2',
  name: '',
  x: 100,
  y: 100,
  w: 300,
  h: 120,
  geom: 'rect',
  text: { paragraphs },
};
/**
 * Joins the runs with a bar, so the expected strings also show where one look ends and the next
 * begins.
 */
const shown = (page: Page) =>
  page.evaluate(() => {
    const [object] = L.app.objects() as Shape[];
    return object?.text?.paragraphs.map(({ runs }) => runs.map(({ text }) => text).join('|')) ?? [];
  });
const load = (page: Page, object: Shape) => page.evaluate((loaded) => L.app.load([loaded]), object);

test('what is typed, deleted and set in type stands in the records, and is undone', async () => {
  const page = await openDrawing();
  await load(page, shape);
  await page.evaluate(() => L.app.text.begin('2', { sel: { p0: 0, o0: 3, p1: 0, o1: 3 } }));
  await page.keyboard.type('ly');
  expect(await shown(page)).toEqual(['Onely |two', '7| three']);
  await page.keyboard.press('Enter');
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Shift+Enter');
  // Enter and Backspace cancel each other out, so the line break lands behind `Onely`, before the
  // space.
  expect(await shown(page)).toEqual(['Onely|\n| |two', '7| three']);
  await page.keyboard.press('Backspace');
  await page.keyboard.press('End');
  await page.keyboard.press('Delete');
  expect(await shown(page)).toEqual(['Onely |two|7| three']);
  // The caret stands in a paragraph with letters, so this changes no record yet and only sets the
  // look for `!?`, which then becomes a run of its own.
  await page.evaluate(() => L.app.text.format({ b: true, sz: 30 }, 'Bold'));
  await page.keyboard.type('!?');
  expect(await shown(page)).toEqual(['Onely |two|!?|7| three']);
  expect(await page.evaluate(() => L.app.text.looks()[0]?.sz)).toBe(30);
  // One undo takes back all the typing, breaks and deletions, since they share one join key.
  await page.evaluate(() => L.app.undo());
  expect(await shown(page)).toEqual(['One |two', '7| three']);
  expect(await page.evaluate(() => L.app.text.active())).toBe(true);
});

test('another wording keeps levels, and goes with one undo together with what has grown around it', async () => {
  // The empty line makes no paragraph of its own, and the second paragraph keeps its level 1.
  const { paragraphs: reworded } = rewordText(paragraphs, wholeText(paragraphs), 'First\n\nSecond');
  expect(reworded.map((paragraph) => [paragraphText(paragraph), paragraph.props.level])).toEqual([
    ['First', undefined],
    ['Second', 1],
  ]);

  const page = await openDrawing();
  const growing: Shape = { ...shape, h: 10, text: { paragraphs, fit: { t: 'shape' } } };
  await load(page, growing);
  await page.evaluate((sel) => {
    L.app.text.begin('2', { sel });
    L.app.text.rewordText('Long\n'.repeat(9));
  }, wholeText(paragraphs));
  expect(await page.evaluate(() => (L.app.objects()[0] as Shape).h)).toBeGreaterThan(100);
  await page.evaluate(() => L.app.undo());
  // Compares the whole object, so the height has to be back at 10 as well as the text after a
  // single undo.
  expect(await page.evaluate(() => L.app.objects())).toEqual([growing]);
});

test('letters of an input method are not disturbed while they are chosen', async () => {
  const page = await openDrawing();
  await load(page, { ...shape, text: { paragraphs: [{ props: {}, runs: [] }] } });
  await page.evaluate(() => L.app.text.begin('2'));
  const session = await page.context().newCDPSession(page);
  // Each round replaces the letters composed so far, as an input method does while the user is
  // still choosing.
  for (const text of ['n', 'ni', 'nihao']) {
    await session.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  }
  await session.send('Input.insertText', { text: '你好' });
  await page.keyboard.type('!');
  // Bars are taken out because only the letters matter here, not how they are split into runs.
  expect((await shown(page)).join().replaceAll('|', '')).toBe('你好!');
});

test('pasted text comes without markup, and a selection that leaves the text is none', async () => {
  const page = await openDrawing();
  await load(page, shape);
  await page.evaluate(() => L.app.text.begin('2', { sel: { p0: 0, o0: 0, p1: 0, o1: 7 } }));
  await page.evaluate(() => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', 'a\r\nb\tc');
    clipboardData.setData('text/html', '<b>no</b>');
    // The event is made by hand and has to be cancelable, as the editor stops the browser's own
    // paste.
    document.activeElement?.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    );
  });
  expect(await shown(page)).toEqual(['a', 'b\tc', '7| three']);
  expect(await page.evaluate(() => L.app.text.getSel())).toEqual({ p0: 1, o0: 3, p1: 1, o1: 3 });
  await page.evaluate(() => {
    const root = document.activeElement?.querySelector('p')?.firstChild;
    // Starts within the text but ends at the body, so the selection is not wholly inside the
    // edited element.
    if (root) document.getSelection()?.setBaseAndExtent(root, 0, document.body, 0);
  });
  expect(await page.evaluate(() => L.app.text.getSel())).toBeNull();
});

test('a shape grows with its text, or the text shrinks', async () => {
  const page = await openDrawing();
  const long = (t: 'shape' | 'text'): Shape => ({
    ...shape,
    h: 40,
    text: { fit: t === 'shape' ? { t } : { t, scale: 1, spacing: 0 }, paragraphs: [{ props: {}, runs: [] }] },
  });
  const result = async (t: 'shape' | 'text') => {
    await load(page, long(t));
    await page.evaluate(() => L.app.text.begin('2'));
    for (const word of ['one', 'two', 'three']) {
      await page.keyboard.type(word);
      await page.keyboard.press('Enter');
    }
    return page.evaluate(() => L.app.objects()[0] as Shape);
  };
  expect((await result('shape')).h).toBeGreaterThan(80);
  const { h, text } = await result('text');
  expect(h).toBe(40);
  // Spacing 0.2 is first reached at scale 0.85, so the text has shrunk by at least two steps. The
  // exact scale is left open, since it depends on the height of the lines.
  expect(text?.fit).toMatchObject({ t: 'text', spacing: 0.2 });
});
