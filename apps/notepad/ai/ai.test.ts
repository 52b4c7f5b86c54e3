import { expect, test } from 'vitest';
import { extractApplyText, fenceFor, inPlaceOf } from './answer-text.ts';
import { findPassage } from './passages.ts';
import { actionPrompt, detectTranslateTarget, truncCtx } from './prompts.ts';

test.each([
  ['Sure:\n```md\nA\n```\nDone.', '```', 'A'],
  ['```\nA\n```\n\n```\nB\n```', '```', 'A\n\nB'],
  ['  No fence at all. ', '```', 'No fence at all.'],
  ['Here:\n````\nA\n```js\nx\n```\nB\n````', '````', 'A\n```js\nx\n```\nB'],
  ['```\nA\n```js\nx\n```\nB\n```', '````', 'A\n```js\nx\n```\nB'],
  ['As `x` says:\n\n```js\nx\n```\n\nSo be it.', '````', 'As `x` says:\n\n```js\nx\n```\n\nSo be it.'],
])('of %j with %s, %j is applied', (answer, fence, text) => expect(extractApplyText(answer, fence)).toBe(text));

test.each([
  ['Old text.\n', 'New text.', 'New text.\n'],
  ['  if (a)\r\n', 'if (b)', '  if (b)\r\n'],
  ['half a ', '\thalf\n', '\thalf\n'],
  ['\n\n', 'New', 'New'],
])('%j makes room for %j as %j', (old, answer, text) => expect(inPlaceOf(old, answer)).toBe(text));

test('the fence of an answer is longer than any in the text, and the prompt says so', () => {
  const source = 'Text\n````\n```\n````';
  expect(fenceFor(source)).toBe('`````');
  expect(actionPrompt({ kind: 'polish', path: '', source, chinese: false })).toContain('with 5 backticks');
  expect(actionPrompt({ kind: 'polish', path: '', source: 'Text', chinese: false })).not.toContain('backticks');
});

test('a long text is cut at its end, and before a continuation at its beginning', () => {
  expect(truncCtx('x'.repeat(5000), 4000)).toBe(`${'x'.repeat(4000)}\n…[truncated 1000 chars]`);
  const source = `START${'x'.repeat(12_000)}END`;
  const prompt = actionPrompt({ kind: 'continue', path: 'a.md', source, chinese: false });
  expect([prompt.includes('START'), prompt.includes('END'), prompt.includes('File path: a.md')]).toEqual([
    false,
    true,
    true,
  ]);
});

test('a passage is found where it has moved to, and one that was rewritten is not', () => {
  expect(findPassage('one two one two', { from: 9, text: 'one' })).toBe(8);
  expect(findPassage('new one two', { from: 0, text: 'one two' })).toBe(4);
  expect(findPassage('other', { from: 0, text: 'one' })).toBeUndefined();
  expect([findPassage('', { from: 0, text: '' }), findPassage('x', { from: 0, text: '' })]).toEqual([0, undefined]);
});

test('Chinese is translated to English, and everything else to Chinese', () => {
  expect(['你好 a', 'Hello 好', '123'].map(detectTranslateTarget)).toEqual(['English', 'Chinese', 'English']);
});
