/*
 * Checks the order that `comparison` gives, and that a sorter which remembers its last list agrees
 * with one that starts afresh.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import type { Text } from '../texts/texts.ts';
import type { Row } from './kinds.ts';
import { comparison, createSorter, type SortKey } from './sort-rows.ts';

const t: Text = String;
const row = (label: string, size = 0, dir = false): Row => ({
  name: label,
  label,
  path: label,
  size,
  dir,
  mtime: size,
});

test('folders come first in either direction, and equals go by name', () => {
  // Two rows share the size 5, so their order shows that ties go by name from A, even when the
  // sizes run downwards.
  const rows = [row('b.txt', 5), row('A.txt', 5), row('z', 0, true), row('c.txt', 9)];
  const sorted = (key: SortKey, asc: boolean) =>
    createSorter()(rows, comparison({ key, asc }, 'en', t)).map(({ label }) => label);
  expect(sorted('size', false)).toEqual(['z', 'c.txt', 'A.txt', 'b.txt']);
  expect(sorted('name', false)).toEqual(['z', 'c.txt', 'b.txt', 'A.txt']);
});

test('a list that grows is sorted like one that came at once, also when rows leave it', async () => {
  const rows = fc.array(fc.tuple(fc.string({ maxLength: 2 }), fc.nat(3)), { maxLength: 30 });
  await fc.assert(
    fc.property(rows, fc.nat(30), fc.nat(30), (given, cut, gone) => {
      // The index as path tells rows with the same label and size apart, so a swap among equals
      // fails the test.
      const all = given.map(([label, size], at) => ({ ...row(label, size), path: String(at) }));
      const compare = comparison({ key: 'size', asc: true }, 'en', t);
      const sort = createSorter();
      const atOnce = (list: readonly Row[]) => createSorter()(list, compare);
      // One sorter sees all three lists in turn: a beginning, the whole, and the whole less one
      // row. A `gone` past the end removes nothing.
      for (const list of [all.slice(0, cut), all, all.toSpliced(gone, 1)])
        expect(sort(list, compare)).toEqual(atOnce(list));
    }),
  );
});
