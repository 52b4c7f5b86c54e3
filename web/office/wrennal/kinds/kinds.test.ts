import { Marked } from 'marked';
import { expect, test } from 'vitest';
import { bareText } from '../../../../test/support/office-files.ts';
import { paragraphsIn } from '../model/places.ts';
import { textOf } from '../model/text.ts';
import { readDocument } from '../read/document.ts';
import { markdownOf } from './markdown.ts';
import { readRtf } from './rtf-reader.ts';
import { rtfOf } from './rtf-writer.ts';

const line = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`;
const table = (...cells: string[]) =>
  `<w:tbl><w:tblGrid><w:gridCol w:w="900"/></w:tblGrid><w:tr>${cells.map((cell) => `<w:tc>${cell}</w:tc>`).join('')}</w:tr></w:tbl>`;

test.each([
  '1. Scope',
  '2024.',
  '- dash',
  '---',
  '#',
  '每周3~5天，每天2~4小时',
  'see https://example.com/a_b_c',
  '_all_ of *it*',
])('the line %j says the same when its Markdown is read', (text) => {
  const doc = readDocument(bareText(line(text)));
  const html = new Marked().parse(
    markdownOf(doc, () => undefined),
    { async: false },
  );
  expect(html.replaceAll(/<[^>]*>/g, '').trim()).toBe(text);
});

test('what stands in a cell is saved with it: further lines, and tables', () => {
  const broken = '<w:p><w:r><w:t>a</w:t><w:br/><w:t>b</w:t></w:r></w:p>';
  const doc = readDocument(bareText(table(broken, table(line('inner')) + line('outer')) + line('end')));
  expect(markdownOf(doc, () => undefined)).toContain('| a b |');
  const { blocks } = readRtf(rtfOf(doc, new Map()), () => expect.unreachable(), doc.section);
  const texts = Array.from(paragraphsIn(blocks), ({ runs }) => textOf(runs));
  expect(texts).toEqual(['a\nb', 'inner', 'outer', 'end']);
});
