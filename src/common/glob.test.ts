/*
 * Checks `globToRegExp` by examples, against a simpler translation on random input, and on a long
 * text that invites backtracking.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { globToRegExp } from './glob.ts';

// The emoji is two UTF-16 units, so `?` takes it whole only under the `u` flag.
test.each([
  ['*.md', 'docs/a.md', true],
  ['*.md', 'a.md.bak', false],
  ['*.md', 'a.MD', false],
  ['a.b', 'axb', false],
  ['a?', 'a', false],
  ['a?', 'a😀', true],
  ['(a|b)[c]{1}+^$\\-', '(a|b)[c]{1}+^$\\-', true],
  ['npm *', 'npm test\nrm x', false],
])('%j against %j is %s', (pattern, text, matches) => {
  expect(globToRegExp(pattern).test(text)).toBe(matches);
});

test('it accepts exactly what the backtracking translation accepts', async () => {
  const over = (letters: string) => fc.string({ unit: fc.constantFrom(...letters), maxLength: 8 });
  await fc.assert(
    fc.property(over('ab\n**?'), over('aab\n'), (pattern, text) => {
      // Needs no escaping only because the generated patterns hold nothing but `a`, `b`, line
      // breaks, `*` and `?`.
      const plain = new RegExp(`^${pattern.replaceAll('*', '.*').replaceAll('?', '.')}$`);
      return globToRegExp(pattern).test(text) === plain.test(text);
    }),
    { numRuns: 5000 },
  );
});

test('many stars do not stall on a long text that nearly matches', () => {
  expect(globToRegExp('*a*a*a*a*a*b').test('a'.repeat(100_000))).toBe(false);
});
