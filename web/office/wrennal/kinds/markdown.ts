/*
 * Writes a document's blocks as Markdown text. `markdownOf` makes a writer and hands it the main
 * text; `blocks` chooses between table, list item, rule, heading and plain paragraph, and takes
 * the words from `items`, which joins runs of equal style and wraps them in signs through
 * `marked`. A table hands its cells back to `blocks` and flattens each result to one line. Signs
 * within the text are escaped item by item, those at a line's beginning only once the paragraph is
 * whole.
 */
import { type Cascade, cascadeOf } from '../model/cascade.ts';
import type { Block, Item, Paragraph, Table } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { labelsOf } from '../model/labels.ts';
import type { RunProps } from '../model/props.ts';

/** Within a word, an underscore means nothing. */
const escaped = (text: string): string =>
  text.replace(/[\\`*[\]<>~]|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])|&(?=#?\w+;)/gu, '\\$&');

/** An address that is no link yet is read with all that stands in it. */
const ADDRESS = /((?:https?:\/\/|(?<![^\s(])www\.)[!-;=-~]+)/;
const escapedAround = (text: string): string =>
  text
    .split(ADDRESS)
    .map((part, i) => (i % 2 === 1 ? part : escaped(part)))
    .join('');

/** Signs at a line's beginning that would make a heading, a list or a rule of it, or a heading of the line before. */
const guarded = (lines: string): string => lines.replace(/^( *\d*)((?:#{1,6}|[-+.)])(?: |$)|[-=][-= ]*$)/gm, '$1\\$2');

interface Styled {
  text: string;
  b: boolean;
  i: boolean;
  strike: boolean;
  url?: string;
}

/** A document as Markdown. Pictures are referred to by the address that `picture` gives. */
class MarkdownWriter {
  private readonly cascade: Cascade;
  private readonly doc: Doc;
  private readonly picture: (media: string) => string | undefined;

  constructor(doc: Doc, picture: MarkdownWriter['picture']) {
    this.doc = doc;
    this.cascade = cascadeOf(doc);
    this.picture = picture;
  }

  blocks(blocks: readonly Block[]): string {
    // Taken over the whole main text even when `blocks` are those of one cell, and looked up by
    // key.
    const labels = labelsOf(this.doc, this.doc.main.blocks);
    let text = '';
    let wasItem = false;
    for (const block of blocks) {
      if (block.t === 'tbl') {
        text += `\n${this.table(block)}\n`;
        wasItem = false;
      }
      if (block.t !== 'p') continue;
      const words = this.items(block);
      const label = labels.get(block.key);
      const { num, outline = 9, borders } = this.cascade.paragraph(block);
      if (label) {
        // The first number in the label counts, so `3)` becomes `3.`; a label without digits, such
        // as `a)`, becomes `1.`. Each level is indented by three spaces, and only the first of
        // adjoining items has an empty line before it.
        const mark = label.level.format === 'bullet' ? '-' : `${/\d+/.exec(label.text)?.[0] ?? 1}.`;
        text += `${wasItem ? '' : '\n'}${'   '.repeat(num?.level ?? 0)}${mark} ${guarded(words)}\n`;
      } else if (!words && borders?.bottom) text += '\n---\n';
      else if (words && outline < 6) text += `\n${'#'.repeat(outline + 1)} ${words.replaceAll(/\s*\n/g, ' ')}\n`;
      else if (words) text += `\n${guarded(words)}\n`;
      wasItem = label !== undefined;
    }
    return text.replace(/^\n+/, '');
  }

  private items(p: Paragraph): string {
    const isHeading = (this.cascade.paragraph(p).outline ?? 9) < 6;
    const pieces: Styled[] = [];
    // `fb` hides what follows, `fs` shows it again and `fe` ends the pair. The stack lets them
    // nest, and one hidden level hides everything inside it.
    const hidden: boolean[] = [];
    for (const item of p.runs) {
      if (item.t === 'fb') hidden.push(true);
      else if (item.t === 'fs') hidden[hidden.length - 1] = false;
      else if (item.t === 'fe') hidden.pop();
      if (hidden.includes(true) || item.del) continue;
      const props: RunProps = this.cascade.run(p, item);
      const text = props.hidden ? '' : this.item(item);
      if (!text) continue;
      const styled: Styled = {
        text,
        b: props.b === true && !isHeading,
        i: props.i === true,
        strike: props.strike === true,
        ...(item.link?.url && { url: item.link.url }),
      };
      // Neighbors of equal style are joined, as two bold runs `ab` and `cd` would otherwise give
      // `**ab****cd**`.
      const last = pieces.at(-1);
      const isSame =
        last?.b === styled.b && last.i === styled.i && last.strike === styled.strike && last.url === styled.url;
      if (last && isSame) last.text += text;
      else pieces.push(styled);
    }
    return pieces.map(marked).join('').trim();
  }

  private item(item: Item): string {
    switch (item.t) {
      case 'text':
        return item.link?.url ? escaped(item.text) : escapedAround(item.text);
      case 'tab':
        return ' ';
      case 'br':
        // A backslash would belong to an address before it.
        return item.type === 'line' ? '  \n' : '';
      case 'sym':
        return escaped(item.char);
      case 'kept':
        return escaped(item.text ?? '');
      case 'drawing': {
        const { object } = item;
        const media = object.kind === 'picture' ? object.media : undefined;
        // Without an address the picture leaves no trace, not even its alternative text.
        const address = media && this.picture(media);
        return address ? `![${escaped(object.alt ?? '')}](${address})` : '';
      }
      default:
        return '';
    }
  }

  private table({ rows }: Table): string {
    const lines = rows.map(({ cells }) => {
      // A row must stay on one line, so line breaks in a cell become spaces, and a `|` is escaped
      // to keep it from ending the cell.
      const texts = cells.map((cell) =>
        this.blocks(cell.blocks)
          .trim()
          .replaceAll(/\s*\n+\s*/g, ' ')
          .replaceAll('|', '\\|'),
      );
      return `| ${texts.join(' | ')} |`;
    });
    // The first row becomes the header, and its cells set the number of columns in the line below
    // it.
    const columns = rows[0]?.cells.length ?? 1;
    return [lines[0], `|${' --- |'.repeat(columns)}`, ...lines.slice(1)].join('\n');
  }
}

/** White space at the ends stays outside the signs, which would mean nothing beside it. */
function marked({ text, b, i, strike, url }: Styled): string {
  const [, before = '', inner = '', after = ''] = /^(\s*)([^]*?)(\s*)$/.exec(text) ?? [];
  if (!inner) return text;
  // The closing signs mirror the opening ones: struck, bold and italic `x` becomes `~~***x***~~`.
  const signs = `${strike ? '~~' : ''}${b ? '**' : ''}${i ? '*' : ''}`;
  const own = `${signs}${inner}${Array.from(signs).reverse().join('')}`;
  return before + (url ? `[${own}](${url.replaceAll(/[\s()]/g, encodeURIComponent)})` : own) + after;
}

export function markdownOf(doc: Doc, picture: (media: string) => string | undefined): string {
  return new MarkdownWriter(doc, picture).blocks(doc.main.blocks);
}
