/*
 * Supplies the help of the word processor as one constant of plain data: a sentence about the
 * program, topics that pair paragraphs of advice with the names of commands, and pairs of a key
 * and what it does.
 */
import type { AppHelp } from '../suite/help/topics.ts';

/**
 * The strings in `commands` are names rather than text for the reader, so they must match the
 * commands that they name.
 */
export const HELP: AppHelp = {
  about: 'Wrennal writes letters, reports and books.',
  topics: [
    {
      title: 'Structure a long text',
      text: [
        'Give your headings the styles Heading 1 to Heading 3. The document map then lists them beside the text, and takes you to each of them.',
        'A table of contents is made from the same headings. Update it when the text has changed.',
      ],
      commands: ['styleH1', 'styleH2', 'docMap', 'toc', 'updateTOC'],
    },
    {
      title: 'Number the pages',
      text: ['Headers and footers stand on every page. Put the page number into one of them.'],
      commands: ['editFooter', 'pageNum', 'titlePage', 'closeHeader'],
    },
    {
      title: 'See what others change',
      text: [
        'While changes are tracked, what is added or deleted stays in sight until somebody accepts or rejects it.',
      ],
      commands: ['trackChanges', 'nextChange', 'acceptChange', 'rejectChange', 'reviewerName'],
    },
  ],
  keys: [
    ['Tab', 'Go to the next cell of a table'],
    ['F6', 'Go to the next part of the window'],
  ],
};
