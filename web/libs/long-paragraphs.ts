import type { markdown } from '@codemirror/lang-markdown';

type MarkdownExtension = NonNullable<Parameters<typeof markdown>[0]>['extensions'];

/** A longer paragraph would hold up the typing, since it is read anew with every key. */
const MOST_CHARS = 50_000;

/** Leaves paragraphs of enormous length, such as data on a single line, without highlighting. */
export const longParagraphs: MarkdownExtension = {
  parseBlock: [
    {
      name: 'LongParagraph',
      before: 'LinkReference',
      leaf: () => ({
        nextLine: () => false,
        finish(context, leaf) {
          const { start, content } = leaf;
          if (content.length <= MOST_CHARS) return false;
          context.addLeafElement(leaf, context.elt('Paragraph', start, start + content.length));
          return true;
        },
      }),
    },
  ],
};
