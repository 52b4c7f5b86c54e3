// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { readComposerDraft, writeComposerDraft } from './drafts.ts';

test('drafts replace foreign content, refuse what is too long, and leave nothing behind', () => {
  // Valid JSON, but an array: taken as a record, it would give 'x' for the id '0'.
  localStorage.setItem('ostrel.composer.drafts', '["x"]');
  expect(readComposerDraft(localStorage, '0')).toBe('');

  writeComposerDraft(localStorage, 'a', 'first');
  writeComposerDraft(localStorage, 'b', 'second');
  // One character over the limit, so 'first' stays stored.
  writeComposerDraft(localStorage, 'a', 'x'.repeat(200_001));
  // 'constructor' was never written, and must not find a member inherited by plain objects.
  expect(['a', 'b', 'constructor'].map((id) => readComposerDraft(localStorage, id))).toEqual(['first', 'second', '']);

  for (const id of ['a', 'b']) writeComposerDraft(localStorage, id, '');
  expect(localStorage.length).toBe(0);
});
