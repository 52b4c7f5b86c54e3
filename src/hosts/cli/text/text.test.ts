/*
 * Checks how terminal text is measured, wrapped, cut and stripped of control sequences. Fixed
 * examples cover the width, wrapping and row functions, and a property test feeds random deltas to
 * the sanitizer. Several tests pass one sanitizer to `map` or `Array.from`, so its state carries
 * over from piece to piece as it would in a stream.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { tEnglish } from '../../../platform/foundation/i18n/i18n.ts';
import { formatConfirmMessage, skillRowParts } from './rows.ts';
import { createSanitizer, downgradeClearScreenDown, plainText } from './sanitize.ts';
import { displayWidth, stripAnsi } from './width.ts';
import { wrapText } from './wrap.ts';

test('width counts columns, not characters', () => {
  // The combining accent adds nothing, colour codes are not counted, and a character outside the
  // basic plane is one code point of two columns.
  expect(['abc', '中文', 'e\u0301', '\x1b[31m✅\x1b[0m', '𠮷', '✓'].map(displayWidth)).toEqual([3, 4, 1, 2, 2, 1]);
});

test.each([
  ['one two three four', 4, '', 'one two\nthree four'],
  ['a abcdefghijklm', 10, '  ', '  a\n  abcdefgh\n  ijklm'],
  ['中文中文 中文\r\n\n  x', 10, '', '中文中文\n中文\n\nx'],
])('%j wraps at %i', (text, width, indent, expected) => {
  // The width of 4 is raised to the minimum of 10, so `one two` still shares a row. In the second
  // case the indent of 2 leaves 8 columns, which splits the long word after `h`.
  expect(wrapText(text, width, indent)).toBe(expected);
});

test('a skill description is cut only when it does not fit', () => {
  const skill = { name: 'ab', version: '', description: '1234\n5' };
  // The line break becomes a space, so the description needs 6 columns. It has 6 at a width of 13
  // but 5 at 12, where four characters and the ellipsis remain.
  expect([13, 12].map((cols) => skillRowParts(skill, cols).description)).toEqual(['1234 5', '1234…']);
});

test.each([
  ['a\x1b[2J\x1b[?25lb\x1b[31m', 'ab'],
  ['a\x1b]52;c;AAAA\x07b\x1bPq\x1b\\c', 'abc'],
  ['a\x1b(0b\x1bcc\x9b2Kd', 'abcd'],
  ['a\r\b\x07\tb\n', 'a\tb\n'],
  ['a\x1b]never ended\nb', 'a\nb'],
])('%j is shown as %j, wherever it is cut', (text, expected) => {
  expect(plainText(text)).toBe(expected);
  // Feeds one character at a time, so every sequence is cut at each possible place.
  expect(Array.from(text, createSanitizer()).join('')).toBe(expected);
});

test('what erases all below the cursor is kept to its line', () => {
  expect(downgradeClearScreenDown('a\x1b[Jb\x1b[0J\x1b[2K\x1b[2J')).toBe('a\x1b[Kb\x1b[K\x1b[2K\x1b[2J');
  const bytes = Buffer.from('\x1b[J');
  // A chunk that is not a string has to come back as the same object.
  expect(downgradeClearScreenDown(bytes)).toBe(bytes);
});

test('a reply keeps its colours within each piece, but cannot conceal', () => {
  const pieces = ['\x1b[1;08;38;5;8mred', ' still', '\x1b[m\x1b[8m plain'].map(createSanitizer({ keepColours: true }));
  const on = '\x1b[1;38;5;8m';
  // `08` is dropped as conceal, but the 8 in `38;5;8` is a palette number and stays. The last
  // piece has no closing reset, because `\x1b[m` has already emptied the list of styles.
  expect(pieces).toEqual([`${on}red\x1b[0m`, `${on} still\x1b[0m`, `${on}\x1b[0m plain`]);
});

test('no stream of deltas gets anything but colours through', async () => {
  // The alphabet is made of the characters that open, continue or end sequences, so that random
  // strings often form them.
  const delta = fc.string({ unit: fc.constantFrom(...'\x1b\x9b\x9d\x07\r\n[];:?(\\018mJa中'.split('')) });
  await fc.assert(
    fc.property(fc.array(delta), (deltas) => {
      const shown = deltas.map(createSanitizer({ keepColours: true })).join('');
      expect(stripAnsi(shown).replaceAll('\n', '')).not.toMatch(/\p{Cc}/u);
      // What follows each escape character must be a complete colour sequence.
      expect(
        shown
          .split('\x1b')
          .slice(1)
          .every((rest) => /^\[[\d;:]+m/.test(rest)),
      ).toBe(true);
    }),
  );
});

test('an approval hides no part of a command', () => {
  // Left as it is, `\x1b]` would open a string that a terminal swallows up to `\x07`, and the `rm`
  // with it.
  expect(formatConfirmMessage('ls \x1b]; rm -r ~ \x07', 80, tEnglish)).toContain('ls \\x1b]; rm -r ~ \\x07');
});
