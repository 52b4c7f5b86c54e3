/*
 * Runs edits on strings in memory through the mode selection, so argument checks and engine are
 * tested together without files. The first table pairs a text and arguments with the expected new
 * text; the second applies its arguments to one fixed text and expects a failure. Matching is
 * partial, so a row names just the fields it is about.
 */
import { expect, test } from 'vitest';
import { applyEditArgs, type EditArgs } from './modes.ts';

/**
 * Leaving out the third argument means that a text found in several places fails as not unique.
 */
const replace = (old_string: string, new_string: string, replace_all = false) => ({
  old_string,
  new_string,
  replace_all,
});
/**
 * The result serves both as whole arguments and as one entry of a line batch.
 */
const lines = (start_line: number, end_line: number, new_string: string) => ({ start_line, end_line, new_string });

test.each<[string, string, EditArgs, string, object?]>([
  ['exact, with "$&" taken literally', 'a\nb\nc', replace('b', '$&\nx'), 'a\n$&\nx\nc', { startLine: 2, endLine: 3 }],
  ['everywhere', 'a a\na', replace('a', 'b', true), 'b b\nb', { count: 3 }],
  ['exact before loose', 'x \n  x', replace('x ', 'y'), 'y\n  x', { matchMode: 'exact' }],
  ['loose, indenting', '  if\n    go', replace('if\n  go', 'if\n\n  run'), '  if\n\n    run', { matchMode: 'loose' }],
  ['loose, outdenting', '  a\nz', replace('    a', '    b\n c'), '  b\nc\nz'],
  ['loose, tabs against spaces', '\ta', replace('  a', '  b'), '  b'],
  ['loose, keeping CRLF', 'a\r\nb\r\nc\r\n', replace('a\nb', 'x\ny'), 'x\r\ny\r\nc\r\n'],
  ['the last line of CRLF', 'a\r\nb', lines(2, 2, 'x\ny'), 'a\r\nx\r\ny'],
  ['below the last line of CRLF', 'a\r\nb', { insert_after_line: 2, new_string: 'x' }, 'a\r\nb\r\nx'],
  ['loose, over overlapping windows', ' a\n a\n a\nkeep', replace('a\na', '', true), ' a\nkeep', { count: 1 }],
  ['a range', 'a\nb\nc', { ...lines(2, 3, 'x'), verify_first_line: ' b ' }, 'a\nx'],
  ['a deletion', 'a\nb\nc', lines(1, 2, ''), 'c', { deleted: true }],
  ['an insertion at the top', 'a', { insert_after_line: 0, new_string: 'x\ny' }, 'x\ny\na', { endLine: 2 }],
  ['a batch that builds on itself', 'a', { edits: [replace('a', 'b'), replace('b', 'c')] }, 'c', { count: 2 }],
  [
    'line edits numbered as before the batch',
    '1\n2\n3\n4',
    { line_edits: [lines(1, 2, 'x'), { start_line: 3, end_line: 3, verify_first_line: '3' }] },
    'x\n4',
    { startLine: 1 },
  ],
])('edits: %s', (_, before, args, text, rest) => {
  // A row without a fifth value spreads undefined, which adds nothing, so only success and the
  // text are compared.
  expect(applyEditArgs(before, args)).toMatchObject({ ok: true, text, ...rest });
});

// For "abXdef" against "abcdef" the shared prefix is 2 and the suffix 3, so 5 of 6 characters,
// times 0.9, give 0.75. The overlap row lists the lower range first, and the expected order shows
// that spans are sorted before they are compared.
test.each<[EditArgs, object]>([
  [replace('', 'x'), { code: 'empty_old' }],
  [replace('one', 'one'), { code: 'no_change' }],
  [replace('one', 'x'), { code: 'not_unique', lines: [1, 3] }],
  [replace(' one ', 'x'), { code: 'not_unique', lines: [1, 3] }],
  [replace('abXdef', 'x'), { code: 'not_found', closest: { startLine: 2, similarity: expect.closeTo(0.75) } }],
  [replace('zzz', 'x'), { code: 'not_found', closest: undefined, diagSkipped: false }],
  [lines(2, 5, 'x'), { code: 'bad_range', total: 4 }],
  [
    { ...lines(1, 2, 'x'), verify_last_line: 'one' },
    { code: 'verify_failed', line: 2, actual: 'abcdef' },
  ],
  [{ insert_after_line: 5, new_string: 'x' }, { code: 'bad_insert_line' }],
  [{ insert_after_line: 1 }, { code: 'empty_insert' }],
  [{ line_edits: [lines(2, 3, ''), lines(1, 2, '')] }, { code: 'overlap', a: { start: 1 }, b: { start: 2 } }],
  [{ edits: [replace('abc', ''), replace('abc', '')] }, { index: 1, textAtFailure: 'one\ndef\none\n' }],
  [{ ...replace('a', 'b'), start_line: 1 }, { usage: true }],
  [{ edits: [] }, { usage: true }],
  [{ end_line: 1, new_string: '' }, { needBoth: true }],
  [{ old_string: 'one' }, { needNew: true }],
])('%j fails with %j', (args, failure) => {
  expect(applyEditArgs('one\nabcdef\none\n', args)).toMatchObject({ ok: false, ...failure });
});
