/*
 * Checks the editor's rules that work on plain values, with no page or library behind them: keys,
 * spans, passages, upload links, menus, card placement and the keeping of source text. Most cases
 * are tables or single calls that compare a whole result. For kept sources, a local function plays
 * the library's part, so that the tests can edit its output and see what comes back in the host's
 * own spelling.
 */
import { expect, test } from 'vitest';
import { applyEdits } from './apply-edits.ts';
import { selectBlockActions } from './block-actions.ts';
import { setFaceSpans } from './faces.ts';
import { findTextRange } from './find-text.ts';
import { withFormatActions } from './format-actions.ts';
import { keepSource } from './kept-source.ts';
import { pairUnderlineMarks } from './mark-stream.ts';
import { blankCellArrow, withTrailingBreaks } from './paper-caret.ts';
import { toggleUnderlineSpans } from './underline.ts';
import { markdownForUpload } from './uploads.ts';
import { lineStartKey } from './whitespace-keys.ts';
import { positionAiResult } from './writing-card.ts';

/**
 * The ideographic space, with which these rules indent in place of a normal space.
 */
const WIDE = '\u3000';

// Each row gives the text before the caret, the key, its modifiers and the expected action, where
// null means no action. Of three wide spaces Shift+Tab takes two, and of a single one just that
// one, even with a zero-width character behind it.
test.each([
  ['a', 'Tab', {}, { insert: WIDE + WIDE }],
  [`a\n${WIDE.repeat(3)}`, 'Tab', { shift: true }, { remove: 2 }],
  [`${WIDE}\u200b`, 'Tab', { shift: true }, { remove: 1 }],
  ['a', 'Tab', { shift: true }, null],
  ['a', 'Tab', { code: true }, { insert: '\t' }],
  ['a\n', ' ', {}, { insert: WIDE }],
  ['a', ' ', {}, null],
  ['', ' ', { code: true }, null],
  ['', ' ', { composing: true }, null],
  [null, ' ', {}, null],
])('after %j the key %j with %j does %j', (before, key, mods, action) => {
  expect(lineStartKey(before, key, mods)).toEqual(action);
});

test('underlines are joined, cut and split by places', () => {
  // The stretch 3 to 5 is underlined throughout, so toggling cuts it out and leaves two spans.
  expect(toggleUnderlineSpans([[0, 9]], 3, 5)).toEqual([
    [0, 3],
    [5, 9],
  ]);
  // Here only 2 to 4 of the stretch 2 to 6 is underlined, so toggling fills it up and joins it to
  // the old span.
  expect(toggleUnderlineSpans([[0, 4]], 2, 6)).toEqual([[0, 6]]);
  // The numbers are indexes into the list of marks. The close at 0 and the open at 1 find no
  // partner, and the font mark at 2 is in neither result.
  expect(pairUnderlineMarks(['close', 'open', 'font', 'open', 'close'])).toEqual({ pairs: [[3, 4]], orphans: [0, 1] });
});

test('a face replaces what it covers and joins its equals', () => {
  const fang = { start: 0, end: 9, face: 'fang' } as const;
  expect(setFaceSpans([fang], 3, 5, 'hei').map(({ start, end, face }) => `${start}-${end} ${face}`)).toEqual([
    '0-3 fang',
    '3-5 hei',
    '5-9 fang',
  ]);
  // The new stretch begins where the old span ends. Touching is enough for equal faces to join.
  expect(setFaceSpans([fang], 9, 12, 'fang')).toEqual([{ start: 0, end: 12, face: 'fang' }]);
});

test('a passage is found whatever white space stands in it', () => {
  // Offsets count the white space that the search skips: c is at 3 in the first text, and the end
  // lies one past e at 2 in the second.
  expect(findTextRange(['ab c', 'd e'], 'b  c', 'e')).toEqual({ from: [0, 1], to: [1, 3] });
  // No "a" follows "bc", so the passage ends with its first words.
  expect(findTextRange(['ab c', 'd e'], 'bc', 'a')).toEqual({ from: [0, 1], to: [0, 4] });
  expect(findTextRange(['a'], ' \n')).toBeNull();
  const again = ['ab1 cd. ', 'ab2 cd. ', 'ab3 cd. ab4 cd.'];
  // Without white space each sentence has 6 characters. The "ab" at 6 is closest to 7, and the end
  // is wanted at 6 + 12 - 3 = 15, where the third "cd." begins, so neither the second nor the last
  // one is taken.
  expect(findTextRange(again, 'ab', 'cd.', { at: 7, length: 12 })).toEqual({ from: [1, 0], to: [2, 7] });
});

test('small rules of the editor', () => {
  expect(withTrailingBreaks('a\n\n', 3)).toBe('a\n\n\u00a0\n\n\u00a0\n');
  expect(withTrailingBreaks('a\n', 1)).toBe('a\n');
  expect([blankCellArrow('\u200b ', 'ArrowRight', {}), blankCellArrow('', 'ArrowLeft', { shift: true })]).toEqual([
    'next',
    null,
  ]);
  // Brackets in the name would end the link text early and become spaces. The address has a space
  // and so needs angle brackets.
  expect(markdownForUpload({ name: 'a]b[c.png', type: 'IMAGE/png' }, '/x y')).toBe('![a b c.png](</x y>)');
  expect(() => markdownForUpload({ name: 'a', type: '' }, '')).toThrow('upload url missing');
  const actions = [{ name: 'a', label: 'A', menu: [{ name: 'b' }] }, { name: 'c' }];
  // The chosen list sets the order, an unknown name drops out, and an object overrides the label
  // while the menu stays.
  expect(selectBlockActions(actions, ['c', 'gone', { name: 'a', label: 'B' }])).toEqual([
    { name: 'c' },
    { name: 'a', label: 'B', menu: [{ name: 'b' }] },
  ]);
  expect(withFormatActions([{ name: 'fmt-bold' }], false, 'en', 'note')).toHaveLength(8);
  expect(withFormatActions([], false, 'en', 'official')).toEqual([]);
});

test('the card stands below its text, within the editor, and hides with it', () => {
  const box = (left: number, top: number, width: number, height: number) => {
    return { left, top, width, height, right: left + width, bottom: top + height };
  };
  const [frame, root] = [box(0, 50, 1000, 500), box(0, 50, 1000, 500)];
  const anchor = box(900, 100, 50, 20);
  // The top is the anchor's bottom, 120, plus 8. A card 640 wide that began at 900 would leave the
  // frame, so it moves left to 1000 - 640 - 8 = 352.
  expect(positionAiResult({ anchor, content: anchor, frame, root })).toEqual({
    left: '352px',
    top: '128px',
    width: '640px',
    visibility: 'visible',
  });
  // This anchor ends at -70, above the frame's top at 50.
  expect(positionAiResult({ anchor: box(0, -90, 10, 20), content: null, frame, root })).toEqual({
    visibility: 'hidden',
  });
});

/** Stands in for the library: it joins the lines of paragraphs, and writes definitions at the end. */
function rewrite(markdown: string): string {
  const blocks = markdown
    .replaceAll('\r', '')
    .split(/\n{2,}/)
    .map((block) => block.trim().replace(/^\* /gm, '- '));
  const isDefinition = (block: string) => block.startsWith('[x]');
  const ordered = [...blocks.filter((block) => !isDefinition(block)), ...blocks.filter(isDefinition)];
  return `${ordered.filter(Boolean).join('\n\n')}\n`;
}

test.each([
  ['One\n\n* a\n* b\n\n[x]: y\n\nTwo\n', 'Two', 'Two!', 'One\n\n* a\n* b\n\n[x]: y\n\nTwo!\n'],
  ['One\n\n* a\n\n\n\nTwo', 'One', 'New\n\nOne', 'New\n\nOne\n\n* a\n\n\n\nTwo'],
  ['One\n\n* a\n\n[x]: y\n\nTwo\n', 'One\n\n', '', '* a\n\n[x]: y\n\nTwo\n'],
  ['* a\n\n[x]: y\n\nTwo\n', '[x]: y', '[x]: z', '* a\n\n[x]: z\n\nTwo\n'],
  ['One\r\n\r\n* a\r\n', 'One', 'One more', 'One more\r\n\r\n* a\r\n'],
  ['---\r\na: 1\r\n---\r\n\r\nOne\r\n', 'One', 'Two', '---\r\na: 1\r\n---\r\n\r\nTwo\r\n'],
])('in %j only %j changes', (source, before, after, text) => {
  // The edits below are made in this rewritten text, so "before" has to be spelled as it stands
  // here, not as in the source.
  const first = rewrite(source);
  const keeper = keepSource(source, first, rewrite);
  // With no edit the source must come back to the character, including its list signs, line ends
  // and the place of its definitions.
  expect(keeper.restore(first)).toBe(source);
  expect(keeper.restore(first.replace(before, after))).toBe(text);
});

test.each([
  ['## Head {#id}', '## Head', '## Heads', '## Heads {#id}'],
  ['a  \nx^2^ `b`', 'a\nx2 `b`', 'a c\nx2 **b**', 'a c  \nx^2^ **b**'],
  [
    '|a|b|\n|-|-|\n|1|2|',
    '| a | b |\n| - | - |\n| 1 | 2 |',
    '| a   | b |\n| --- | - |\n| 100 | 2 |',
    '|a|b|\n|-|-|\n|100|2|',
  ],
  ['Sub\n---', 'Sub\n---', 'Subs\n----', 'Subs\n----'],
])('%j, written as %j and then %j, becomes %j', (source, before, after, text) => {
  // The change from the second text to the third is carried over to the first. What the second
  // text lacks, such as the heading's id or the trailing spaces, survives, and mere padding of
  // table cells is not taken over.
  expect(applyEdits(source, before, after)).toBe(text);
});
