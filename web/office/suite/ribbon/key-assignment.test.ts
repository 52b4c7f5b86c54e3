/*
 * Checks which letters `assignKeys` gives, with the result turned round from key to label.
 */
import { expect, test } from 'vitest';
import { assignKeys } from './key-assignment.ts';

const keysOf = (targets: [label: string, english?: string, key?: string][]) =>
  Object.fromEntries(
    Array.from(
      assignKeys(targets.map(([label, english = '', key]) => ({ label, english, key }))),
      ([key, { label }]) => [label, key],
    ),
  );

test('a target gets its own letter where nobody else wants it, else two that begin no other key', () => {
  expect(keysOf([['File', 'File', 'F'], ['Find'], ['Home']])).toEqual({ File: 'F', Find: 'II', Home: 'H' });
  expect(keysOf([['Bold'], ['Bullets']])).toEqual({ Bold: 'BO', Bullets: 'BU' });
  expect(keysOf([['Sort'], ['Sort Ascending'], ['Sort Again']])).toEqual({
    Sort: 'SO',
    'Sort Ascending': 'SA',
    'Sort Again': 'SR',
  });
  // The last label has no Latin letters and no English words, so the alphabet supplies both.
  expect(keysOf([['开始', 'Home'], ['插入', 'Insert'], ['样式']])).toEqual({ 开始: 'H', 插入: 'I', 样式: 'AA' });
});
