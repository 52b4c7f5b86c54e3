/*
 * Checks that dictated text is split into chunks whose ids survive a revision, and that long lists
 * are merged.
 */
import { expect, test } from 'vitest';
import { type TextChunk, updateChunks } from './chunks.ts';

test('a revision keeps what stands and replaces only the tail', () => {
  const before = ['book a', 'book a cab'].reduce<TextChunk[]>(updateChunks, []);
  const after = updateChunks(before, 'book a table');
  // Both texts share 'book a ', so the chunk ' cab' shrinks to its space and 'table' becomes a new
  // one.
  expect(after.map(({ text }) => text)).toEqual(['book a', ' ', 'table']);
  expect(after.slice(0, 2).map(({ id }) => id)).toEqual(before.map(({ id }) => id));
  expect(updateChunks(after, '')).toEqual([]);
});

test('the 49th chunk merges all but the newest 24', () => {
  const chunks = Array.from({ length: 49 }, (_, index) => 'x'.repeat(index + 1)).reduce<TextChunk[]>(updateChunks, []);
  // 49 - 24 leaves 25 one-letter chunks to join.
  expect(chunks.map(({ text }) => text.length)).toEqual([25, ...Array.from({ length: 24 }, () => 1)]);
});
