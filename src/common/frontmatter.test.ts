/*
 * Pins down the lenient grammar of `parseFrontmatter`: which headers give which strings, and which
 * texts come back whole as the body.
 */
import { expect, test } from 'vitest';
import { parseFrontmatter } from './frontmatter.ts';

// In the third case the empty line ends the block, since it does not begin with white space;
// `three` is then skipped for want of a colon.
test.each([
  ['url: http://a:1 # kept\r\nno colon\n: no key', { url: 'http://a:1 # kept' }],
  ['a: >-\n  one  two\n  three\nb: x', { a: 'one two three', b: 'x' }],
  ['a: |\n  one\n    two\n\n  three', { a: 'one\ntwo' }],
  ['a: >2\n  b: inner', { a: '>2', b: 'inner' }],
  ['a: "say "hi""\nb: \'open\na2: [x, y]', { a: 'say "hi"', b: 'open', a2: '[x, y]' }],
  [String.raw`a: "say \"hi\" in C:\\dir\n"`, { a: String.raw`say "hi" in C:\dir\n` }],
  [String.raw`a: C:\\dir`, { a: String.raw`C:\\dir` }],
  ['a: 1\na: 2', { a: '2' }],
])('the header %j gives %j', (header, meta) => {
  expect(parseFrontmatter(`---\n${header}\n---\n\nBody\n`)).toEqual({ meta, body: 'Body' });
});

test('a byte-order mark does no harm', () => {
  expect(parseFrontmatter('\uFEFF---\nname: a\n---\nBody').meta).toEqual({ name: 'a' });
});

// The trailing space in the second text shows that a body without front matter is not trimmed.
test.each(['\n---\na: 1\n---\nBody', '---\na: 1\nBody '])('%j has no front matter', (text) => {
  expect(parseFrontmatter(text)).toEqual({ meta: {}, body: text });
});
