// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { addPick, findByPath, pickFromElement, pickLead } from './picks.ts';

// The text node leads to its `b`, which is no block. The `a` is one but is marked to be ignored,
// so the second paragraph is picked. Indexes count from zero among siblings of the same tag.
test('a click picks its block, whose path leads back to it', () => {
  const root = document.createElement('div');
  root.innerHTML = '<div><p>One</p><p>Two  <a data-pick-ignore><b>bold</b></a></p></div><span>Bare</span>';
  const pick = pickFromElement(root.querySelector('b')?.firstChild, root);
  expect(pick).toEqual({ text: 'Two bold', label: 'Two bold', path: 'div/p:1' });
  expect(pickFromElement(root.querySelector('span'), root)?.path).toBe('span');
  // An index that is no number falls back to 0, while one past the end finds nothing.
  const paths = [pick?.path, 'div/p:x', 'div/p:5'];
  expect(paths.map((path) => findByPath(root, path)?.firstChild?.textContent?.trim())).toEqual([
    'Two',
    'One',
    undefined,
  ]);
});

test('a list holds each pick once, and eight at most', () => {
  // The second 'a' has the key of the first, and 'i' and 'j' find the list full.
  const picks = [...'aabcdefghij'].reduce((list, text) => addPick(list, { text }), addPick(null, {}));
  expect(picks.map(({ text }) => text).join('')).toBe('abcdefgh');
});

test('the model is told of picks without their windows', () => {
  // The empty pick is dropped before the numbering.
  expect(pickLead([{ text: 'Save', path: 'div/button:1', appId: 'notes', winId: 'w1' }, {}], { kb: 'docs' })).toBe(
    'Knowledge entry: kb=docs id= title=\nSelected targets (JSON):\n' +
      '[{"n":1,"text":"Save","label":"Save","path":"div/button:1","appId":"notes"}]',
  );
});
