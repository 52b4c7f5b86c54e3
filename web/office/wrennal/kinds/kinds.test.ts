/*
 * Checks the Markdown and RTF converters from end to end. Small documents are built as XML or RTF
 * strings and read into the model, then written out where the test needs it, and the outcome is
 * compared as text, cells or column counts. The RTF tests pass a callback that fails the test if
 * the reader ever calls it.
 */
import { Marked } from 'marked';
import { expect, test } from 'vitest';
import { bareText } from '../../../../test/support/office-files.ts';
import { toggleList } from '../edit/lists.ts';
import { caretAt } from '../edit/text-changes.ts';
import { paragraphsIn } from '../model/places.ts';
import { textOf } from '../model/text.ts';
import { readDocument } from '../read/document.ts';
import { markdownOf } from './markdown.ts';
import { readRtf } from './rtf-reader.ts';
import { rtfOf } from './rtf-writer.ts';

/**
 * A line feed in the text becomes a line break within the same run.
 */
const line = (text: string, props = '') =>
  `<w:p><w:pPr>${props}</w:pPr><w:r><w:t>${text.replaceAll('\n', '</w:t><w:br/><w:t>')}</w:t></w:r></w:p>`;
/**
 * Makes a single row. Each argument is the XML content of one cell, so a table can be passed in as
 * well.
 */
const table = (...cells: string[]) =>
  `<w:tbl><w:tblGrid><w:gridCol w:w="900"/></w:tblGrid><w:tr>${cells.map((cell) => `<w:tc>${cell}</w:tc>`).join('')}</w:tr></w:tbl>`;

// Left as they are, most of these would be read as Markdown marks: a list, a rule, a heading,
// emphasis or struck-out text.
test.each([
  '1. Scope',
  '2024.',
  '- dash',
  '---',
  '#',
  '每周3~5天，每天2~4小时',
  'see https://example.com/~ann/a_b_c\n- dash\n--',
  '_all_ of *it*',
])('the line %j says the same when its Markdown is read', (text) => {
  const doc = readDocument(bareText(line(text)));
  const html = new Marked().parse(
    markdownOf(doc, () => undefined),
    { async: false },
  );
  // Removing the tags shows lost characters: had `1. Scope` become a list item, only `Scope` would
  // remain.
  expect(
    html
      .replaceAll('<br>', '\n')
      .replaceAll(/<[^>]*>/g, '')
      .trim(),
  ).toBe(text);
});

test('a heading of two lines stays one, and an item that begins with a number keeps it', () => {
  const doc = readDocument(bareText(line('Terms\nof use', '<w:outlineLvl w:val="0"/>') + line('1. May')));
  // Takes the second paragraph, the one to be put into a list.
  const [, { key } = { key: 0 }] = paragraphsIn(doc.main.blocks);
  const listed = toggleList(doc, caretAt({ key, o: 0 }), 'bullet');
  expect(markdownOf(listed, () => undefined)).toBe('# Terms of use\n\n- 1\\. May\n');
});

test('what stands in a cell is saved with it: further lines, and tables', () => {
  const broken = '<w:p><w:r><w:t>a</w:t><w:br/><w:t>b</w:t></w:r></w:p>';
  const doc = readDocument(bareText(table(broken, table(line('inner')) + line('outer')) + line('end')));
  expect(markdownOf(doc, () => undefined)).toContain('| a b |');
  // The cell's blocks must come back in order, with the inner table before the paragraph that
  // follows it.
  const { blocks } = readRtf(rtfOf(doc, new Map()), () => expect.unreachable(), doc.section);
  const texts = Array.from(paragraphsIn(blocks), ({ runs }) => textOf(runs));
  expect(texts).toEqual(['a\nb', 'inner', 'outer', 'end']);
});

test('rows with merged cells are one table, however the file says that they are merged', () => {
  const { section } = readDocument(bareText(''));
  // Each `\cellx` gives the right edge of a cell in twentieths of a point, so 1000 is 50 points.
  const row = (edges: string, ...texts: string[]) =>
    `\\trowd${edges}\\pard\\intbl ${texts.map((text) => `${text}\\cell `).join('')}\\row\n`;
  // The first row is merged by leaving out an edge, the second by marks, whose texts end up in one
  // cell. The edge at 1990 in the third row has to count as the one at 2000, or the grid would get
  // a fourth column.
  const rows = [
    row('\\cellx2000\\cellx3000', 'wide', 'a'),
    row('\\clmgf\\cellx1000\\clmrg\\cellx2000\\cellx3000', 'wide', 'too', 'b'),
    row('\\clvmgf\\cellx1000\\cellx1990\\cellx3000', 'tall', 'c', 'd'),
    row('\\clvmrg\\cellx1000\\cellx2000\\cellx3000', '', 'e', 'f'),
  ];
  const read = (text: string) =>
    readRtf(text, () => expect.unreachable(), section).blocks.map((block) =>
      block.t === 'tbl'
        ? [
            block.grid,
            ...block.rows.map(({ cells }) =>
              cells.map(({ tcPr: { span, merge }, blocks }) =>
                [Array.from(paragraphsIn(blocks), ({ runs }) => textOf(runs)).join(), span, merge].join(' ').trim(),
              ),
            ),
          ]
        : block.t,
    );
  // The grid comes first, then each cell as text, span and merge. `tall  start` has two spaces
  // because its span is undefined.
  const shown = [
    [50, 50, 50],
    ['wide 2', 'a'],
    ['wide,too 2', 'b'],
    ['tall  start', 'c', 'd'],
    ['continue', 'e', 'f'],
  ];
  expect(read(`{\\rtf1 ${rows.join('')}\\pard end\\par}`)).toEqual([shown, 'p']);
});

test('a text has no more columns than fit on a page, whatever a damaged file says', () => {
  const { section } = readDocument(bareText('<w:p/><w:sectPr><w:cols w:num="1000000000"/></w:sectPr>'));
  const rtf = readRtf('{\\rtf1\\cols1000000000 text\\par}', () => expect.unreachable(), section);
  // Both readers have to arrive at the same limit.
  expect([section, rtf.section].map(({ columns }) => columns.count)).toEqual([45, 45]);
});
