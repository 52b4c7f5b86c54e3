/*
 * Writes blocks of a document as HTML that needs no style sheet: the cascade works out the
 * formatting of each paragraph and run, and the writer puts it into plain tags and inline styles.
 * Paragraphs in the model only name their list and level, so the writer keeps a stack of open list
 * elements and adjusts it before each paragraph or table. Cells hold blocks of their own and go
 * through the same method again, with a stack of their own. The table of highlight colours also
 * serves the HTML reader, in the opposite direction.
 */
import { cssString } from '../../suite/core/fonts.ts';
import { esc } from '../../suite/core/text.ts';
import type { DrawingObject } from '../../suite/drawing/model.ts';
import { type Cascade, cascadeOf } from '../model/cascade.ts';
import type { Block, Item, Paragraph, Table } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import type { RunProps } from '../model/props.ts';

/** Colours by the names that files have for them. */
export const HIGHLIGHTS: Readonly<Record<string, string>> = {
  yellow: 'ffff00',
  green: '00ff00',
  cyan: '00ffff',
  magenta: 'ff00ff',
  blue: '0000ff',
  red: 'ff0000',
  darkBlue: '000080',
  darkCyan: '008080',
  darkGreen: '008000',
  darkMagenta: '800080',
  darkRed: '800000',
  darkYellow: '808000',
  darkGray: '808080',
  lightGray: 'c0c0c0',
  black: '000000',
  white: 'ffffff',
};

export interface HtmlContext {
  /** The address of a picture that whoever gets the text can read. */
  picture?: (media: string) => string | undefined;
}

/**
 * Left is absent because it is the default, and so it writes no rule.
 */
const ALIGNS: Record<string, string> = { center: 'center', right: 'right', justify: 'justify', distribute: 'justify' };

/**
 * Rules with an empty, zero, false or undefined value are left out, which lets callers write
 * conditions in place. If none remain, the result is empty and the element gets no `style`
 * attribute.
 */
const cssOf = (rules: Record<string, string | false | 0 | undefined>): string => {
  const text = Object.entries(rules)
    .flatMap(([name, value]) => (value ? [`${name}:${value}`] : []))
    .join(';');
  return text && ` style="${esc(text)}"`;
};

/** Text for other programs, in plain elements and styles. */
class HtmlWriter {
  private readonly cascade: Cascade;
  private readonly context: HtmlContext;
  /** The open lists, the outermost first. */
  private lists: string[] = [];

  constructor(doc: Doc, context: HtmlContext) {
    this.cascade = cascadeOf(doc);
    this.context = context;
  }

  blocks(blocks: readonly Block[]): string {
    // The outer stack is set aside and restored, so lists in a cell are opened and closed within
    // that cell.
    const outer = this.lists;
    this.lists = [];
    const html = blocks
      .map((block) =>
        block.t === 'p' ? this.paragraph(block) : block.t === 'tbl' ? this.toLevel([]) + this.table(block) : '',
      )
      .join('');
    const end = this.toLevel([]);
    this.lists = outer;
    return html + end;
  }

  /** Closes and opens lists until these are open. */
  private toLevel(wanted: readonly string[]): string {
    let html = '';
    // Lists that both stacks share from the outside in stay open. With `ul, ul` open and `ul, ol`
    // wanted, only the inner one changes: `</ul><ol>`.
    let same = 0;
    while (same < wanted.length && this.lists[same] === wanted[same]) same++;
    while (this.lists.length > same) html += `</${this.lists.pop()}>`;
    for (const name of wanted.slice(same)) {
      this.lists.push(name);
      html += `<${name}>`;
    }
    return html;
  }

  private paragraph(p: Paragraph): string {
    const { num, outline = 9, align = 'left', ind = {}, rtl } = this.cascade.paragraph(p);
    // The id `0` stands for no numbering, so such a paragraph is written as an ordinary one.
    const level = num && num.id !== '0' ? this.cascade.level(num.id, num.level ?? 0) : undefined;
    // Indents are left out for list items, since the nested list elements already indent them.
    const css = cssOf({
      'text-align': ALIGNS[align],
      'margin-left': !level && ind.left ? `${ind.left}pt` : undefined,
      'text-indent': !level && ind.first ? `${ind.first}pt` : undefined,
      direction: rtl && 'rtl',
    });
    // An empty paragraph would collapse to no height, so it gets a line break.
    const text = this.items(p) || '<br>';
    if (level) {
      const name = level.format === 'bullet' ? 'ul' : 'ol';
      // Outer levels keep the kind that is open, so that they are not closed; missing ones take
      // this item's kind. A bullet at level 2 with only an `ol` open gives `ol, ul, ul`.
      const lists = Array.from({ length: (num?.level ?? 0) + 1 }, (_, i) => this.lists[i] ?? name).with(-1, name);
      return `${this.toLevel(lists)}<li${css}>${text}</li>`;
    }
    // Outline levels 0 to 5 become `h1` to `h6`. The default of 9 makes an ordinary paragraph.
    const name = outline < 6 ? `h${outline + 1}` : 'p';
    return `${this.toLevel([])}<${name}${css}>${text}</${name}>`;
  }

  private items(p: Paragraph): string {
    // One entry for each `fb` still open: true until its `fs`, false from there to its `fe`. Items
    // show only when no entry is true, so `fb` A `fs` B `fe` C gives B and C. The stack lets these
    // nest.
    const hidden: boolean[] = [];
    let html = '';
    for (const item of p.runs) {
      if (item.t === 'fb') hidden.push(true);
      else if (item.t === 'fs') hidden[hidden.length - 1] = false;
      else if (item.t === 'fe') hidden.pop();
      else if (!hidden.includes(true) && !item.del) html += this.item(item, this.cascade.run(p, item));
    }
    return html;
  }

  private item(item: Item, props: RunProps): string {
    if (props.hidden) return '';
    switch (item.t) {
      case 'text':
        return this.linked(item, this.styled(esc(item.text), props));
      case 'tab':
        return '<span style="white-space:pre">\t</span>';
      case 'br':
        return item.type === 'line' ? '<br>' : '<br style="page-break-before:always">';
      case 'sym':
        return this.styled(esc(item.char), { ...props, font: item.font });
      case 'math':
        return item.math;
      case 'drawing':
        return this.linked(item, this.drawing(item.object));
      case 'kept':
        return esc(item.text ?? '');
      default:
        return '';
    }
  }

  private linked({ link }: Item, html: string): string {
    // Links to an anchor within the document have no `url`, and just their content is written.
    return link?.url ? `<a href="${esc(link.url)}">${html}</a>` : html;
  }

  private drawing(object: DrawingObject): string {
    const media = object.kind === 'picture' || object.kind === 'kept' ? object.media : undefined;
    // Without an address from the context, the alternative text stands in for the picture.
    const address = media && this.context.picture?.(media);
    if (!address) return esc(object.alt ?? '');
    // Points become pixels: 450 points are 600 pixels.
    const size = `width="${Math.round((object.w * 4) / 3)}" height="${Math.round((object.h * 4) / 3)}"`;
    return `<img src="${esc(address)}" ${size} alt="${esc(object.alt ?? '')}">`;
  }

  private styled(text: string, props: RunProps): string {
    const { font, fontEA, sz, color, hl, shade, b, i, u, strike, dstrike, va, caps, smallCaps, spacing } = props;
    // A highlight hides the shade of the same text.
    const background = hl ? HIGHLIGHTS[hl] : shade;
    const css = cssOf({
      'font-family': [font, fontEA].flatMap((name) => (name ? [cssString(name)] : [])).join(','),
      'font-size': sz && `${sz}pt`,
      color: color && color !== 'auto' && `#${color}`,
      'background-color': background && background !== 'auto' && `#${background}`,
      'text-transform': caps && 'uppercase',
      'font-variant': smallCaps && 'small-caps',
      'letter-spacing': spacing && `${spacing}pt`,
    });
    // The order sets the nesting, and the closing tags run backwards through it:
    // `<b><i>text</i></b>`. Entries that do not apply are not strings and are filtered out.
    const tags = [
      b && 'b',
      i && 'i',
      u && u !== 'none' && 'u',
      (strike || dstrike) && 's',
      va && va !== 'base' && { super: 'sup', sub: 'sub' }[va],
    ];
    const names = tags.filter((name) => typeof name === 'string');
    const inner =
      names.map((name) => `<${name}>`).join('') +
      text +
      names
        .toReversed()
        .map((name) => `</${name}>`)
        .join('');
    return css ? `<span${css}>${inner}</span>` : inner;
  }

  private table(table: Table): string {
    // Notes the column in which each cell begins, counting spans and the columns left free before
    // the row. Merged cells can only be matched by column, as their index may differ from row to
    // row.
    const columns = table.rows.map((row) => {
      let from = row.trPr.before ?? 0;
      return row.cells.map((cell) => {
        const own = { cell, from };
        from += cell.tcPr.span ?? 1;
        return own;
      });
    });
    // Counts downwards while a continuing cell begins in the same column. A start in row 0 with
    // continuing cells in rows 1 and 2 gives 3.
    const rowsOf = (r: number, from: number) => {
      let count = 1;
      while (columns[r + count]?.some((other) => other.from === from && other.cell.tcPr.merge === 'continue')) count++;
      return count;
    };
    const rows = columns.map((row, r) => {
      const cells = row.map(({ cell: { tcPr, blocks }, from }) => {
        // The `rowspan` of the starting cell already covers this place, and another `td` would
        // push the row to the right.
        if (tcPr.merge === 'continue') return '';
        const count = tcPr.merge === 'start' ? rowsOf(r, from) : 1;
        const spans = `${(tcPr.span ?? 1) > 1 ? ` colspan="${tcPr.span}"` : ''}${count > 1 ? ` rowspan="${count}"` : ''}`;
        const css = cssOf({
          border: '1px solid #888',
          padding: '0 5pt',
          'background-color': tcPr.shade && tcPr.shade !== 'auto' && `#${tcPr.shade}`,
          'vertical-align': { top: 'top', center: 'middle', bottom: 'bottom' }[tcPr.valign ?? 'top'],
        });
        return `<td${spans}${css}>${this.blocks(blocks)}</td>`;
      });
      return `<tr>${cells.join('')}</tr>`;
    });
    return `<table style="border-collapse:collapse">${rows.join('')}</table>`;
  }
}

export function htmlOf(doc: Doc, blocks: readonly Block[], context: HtmlContext = {}): string {
  // Each call has a new writer, so no open list carries over from one text to the next.
  return new HtmlWriter(doc, context).blocks(blocks);
}
