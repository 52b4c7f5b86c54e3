/*
 * Parses a quoted paragraph of 80,000 characters among short ones, and expects emphasis just in
 * the short texts b, c and e, with the quote's structure intact.
 */
import { markdown } from '@codemirror/lang-markdown';
import { expect, test } from 'vitest';
import { longParagraphs } from './long-paragraphs.ts';

test('only an enormous paragraph is left without highlighting', () => {
  const { parser } = markdown({ extensions: longParagraphs }).language;
  const long = `${'*a* '.repeat(20_000)}\n`;
  const tree = parser.parse(`> ${long}>\n> *b*\n\n# *c*\n\nd *e*\n===\n`).toString();
  expect(tree.match(/Emphasis\(/g)).toHaveLength(3);
  expect(tree).toMatch(/^Document\(Blockquote\(QuoteMark,Paragraph,QuoteMark,/);
});
