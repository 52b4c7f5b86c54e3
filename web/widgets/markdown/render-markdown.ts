/*
 * Renders Markdown in two stages. `parseBlocks` walks the lines once and sorts them into a flat
 * array of typed blocks, then `renderBlock` turns each into HTML, passing text through `inline`
 * and code through `codeBlockHtml`, which do the escaping. The order of the tests in the parsing
 * loop settles which rule wins when a line fits several.
 */
import { escapeHtml } from '../../../src/common/escape-html.ts';
import { inline } from './inline.ts';
import type { ImageResolver } from './safe-urls.ts';

interface ListItem {
  /**
   * Width of the leading white space, a tab counting as two. It matters only in comparison with
   * other items.
   */
  indent: number;
  ordered: boolean;
  text: string;
}

/**
 * Lists stay flat here; `buildList` works out the nesting from the indents.
 */
type Block =
  | { type: 'paragraph' | 'quote'; lines: string[] }
  | { type: 'list'; items: ListItem[] }
  | { type: 'heading'; level: number; text: string }
  | { type: 'code'; language: string; lines: string[] }
  | { type: 'table'; head: string[]; aligns: string[]; rows: string[][] }
  | { type: 'rule' };

type InlineRenderer = (text: string) => string;

const FENCE = /^\s*```(.*)$/;
/**
 * Takes no language, so a line such as "```js" inside a code block is content and does not close
 * it.
 */
const FENCE_END = /^\s*```\s*$/;
/**
 * The lookahead stops the run of spaces from being split in different ways when the rest fails.
 * That happens with U+2028, which `.` does not match, so such a line becomes a paragraph.
 */
const HEADING = /^(#{1,6})\s+(?!\s)(.*)$/;
const UNDERLINE = /^\s*(?:(=+)|-+)\s*$/;
/**
 * The back-reference demands the same character at least three times, spaces allowed, so `- - -`
 * fits and `-*-` does not.
 */
const RULE = /^\s*([-*_])\s*(?:\1\s*){2,}$/;
const QUOTE = /^\s*>\s?(.*)$/;
const LIST_ITEM = /^(\s*)([-*+]|\d+[.)])\s+(.*)$/s;
const CONTINUATION = /^\s{2,}\S/;

/**
 * A small Markdown renderer without dependencies, the fallback for when the full parser fails.
 * All source text is escaped; links lead to the web or to mail only.
 */
export function renderMarkdown(src?: string | null, opts: { resolveImageUrl?: ImageResolver } = {}): string {
  const render = (text: string) => inline(text, opts.resolveImageUrl);
  return parseBlocks((src ?? '').split(/\r\n?|\n/))
    .map((block) => renderBlock(block, render))
    .join('\n');
}

function parseBlocks(lines: string[]): Block[] {
  const blocks: Block[] = [];
  /** The block that the next line may still join. */
  let open: Block | undefined;
  let next = 0;

  // Every new block replaces the open one, so a heading or rule also ends the paragraph before it.
  const start = (block: Block) => {
    blocks.push(block);
    open = block;
  };
  const addLine = (type: 'paragraph' | 'quote', text: string) => {
    if (open?.type === type) open.lines.push(text);
    else start({ type, lines: [text] });
  };
  const addItem = (item: ListItem) => {
    if (open?.type === 'list') open.items.push(item);
    else start({ type: 'list', items: [item] });
  };
  // Moves `next` as a side effect and leaves it on the first line that does not belong.
  const takeWhile = (belongs: (line: string) => boolean) => {
    const first = next;
    while (next < lines.length && belongs(lines[next] ?? '')) next++;
    return lines.slice(first, next);
  };

  while (next < lines.length) {
    const line = lines[next++] ?? '';
    // Only looked at here; a branch that uses it up must advance `next` itself. Past the end it is
    // empty, which is neither an underline nor a separator row.
    const following = lines[next] ?? '';
    const lastItem = open?.type === 'list' ? open.items.at(-1) : undefined;
    let match: RegExpExecArray | null;

    // Comes first so that the lines of a code block are never tested as other blocks.
    if ((match = FENCE.exec(line))) {
      const [language = ''] = (match[1] ?? '').trim().split(/\s/);
      start({ type: 'code', language, lines: takeWhile((text) => !FENCE_END.test(text)) });
      // Skips the closing fence. If there is none, the block has run to the end and the extra step
      // merely ends the loop.
      next++;
    } else if (!line.trim()) {
      // After a blank line the next item starts a new list, and the next text a new paragraph.
      open = undefined;
    } else if ((match = HEADING.exec(line))) {
      const [, hashes = '', text = ''] = match;
      // Closing hashes go only when a space precedes them: `Title ##` gives `Title`, while `x#`
      // stays.
      start({ type: 'heading', level: hashes.length, text: text.replace(/(?<!\s)\s+#+\s*$/, '') });
    } else if ((match = UNDERLINE.exec(following))) {
      // Only this line becomes the heading. In `a`, `b`, `---` the `a` remains a paragraph of its
      // own.
      start({ type: 'heading', level: match[1] ? 1 : 2, text: line.trim() });
      // Otherwise the underline would be read again as a rule or a paragraph.
      next++;
    } else if (RULE.test(line)) {
      // Has to be tested before list items, because `- - -` would also pass as one.
      start({ type: 'rule' });
    } else if ((match = QUOTE.exec(line))) {
      addLine('quote', match[1] ?? '');
    } else if ((match = LIST_ITEM.exec(line))) {
      const [, indent = '', marker = '', text = ''] = match;
      addItem({ indent: indent.replaceAll('\t', '  ').length, ordered: /\d/.test(marker), text });
    } else if (lastItem && CONTINUATION.test(line)) {
      lastItem.text += ` ${line.trim()}`;
    } else if (line.includes('|') && isSeparatorRow(following)) {
      // Steps over the separator row, so that `takeWhile` begins with the first body row.
      next++;
      const rows = takeWhile((text) => text.includes('|') && !isSeparatorRow(text)).map(splitCells);
      start({ type: 'table', head: splitCells(line), aligns: splitCells(following).map(alignmentOf), rows });
    } else {
      addLine('paragraph', line.trim());
    }
  }
  return blocks;
}

function splitCells(line: string): string[] {
  return line
    .trim()
    .replace(/^\||\|$/g, '')
    .split('|')
    .map((cell) => cell.trim());
}

function isSeparatorRow(line: string): boolean {
  // The pipe is required, so a table of one column needs one at an edge, as in `|--|`.
  return line.includes('|') && splitCells(line).every((cell) => /^:?-{2,}:?$/.test(cell));
}

function alignmentOf(separator: string): string {
  // `:--:` gives center, `--:` right and `:--` left. Plain dashes give an empty string, and the
  // cell then gets no style.
  if (separator.endsWith(':')) return separator.startsWith(':') ? 'center' : 'right';
  return separator.startsWith(':') ? 'left' : '';
}

function renderBlock(block: Block, render: InlineRenderer): string {
  switch (block.type) {
    case 'paragraph':
      // Each line is rendered separately, so emphasis cannot span a line break.
      return `<p>${block.lines.map(render).join('<br>')}</p>`;
    case 'quote':
      return `<blockquote>${block.lines.map(render).join('<br>')}</blockquote>`;
    case 'heading':
      return `<h${block.level}>${render(block.text)}</h${block.level}>`;
    case 'rule':
      return '<hr>';
    case 'code':
      return codeBlockHtml(block.lines.join('\n'), block.language);
    case 'list':
      return buildList(block.items, render);
    case 'table': {
      const row = (cells: string[], tag: 'th' | 'td') => {
        const html = cells.map((cell, column) => {
          // Undefined for cells beyond the separator's columns; they are kept, without a style.
          const align = block.aligns[column];
          return `<${tag}${align ? ` style="text-align:${align}"` : ''}>${render(cell)}</${tag}>`;
        });
        return `<tr>${html.join('')}</tr>`;
      };
      const body = block.rows.map((cells) => row(cells, 'td')).join('');
      return `<table><thead>${row(block.head, 'th')}</thead><tbody>${body}</tbody></table>`;
    }
  }
}

/** A code block with the `lang-` class by which the typesetter knows its language. */
export function codeBlockHtml(code: string, language: string): string {
  // An empty language is itself the result of `&&`, so no class attribute is written.
  return `<pre><code${language && ` class="lang-${escapeHtml(language)}"`}>${escapeHtml(code)}</code></pre>`;
}

/** Depth is relative: any deeper indent nests under the item before it. */
function buildList(items: ListItem[], render: InlineRenderer): string {
  const siblings: { item: ListItem; children: ListItem[] }[] = [];
  for (const item of items) {
    const parent = siblings.at(-1);
    // Compared with the last sibling, not with the previous item. Indents 0, 2, 4, 1 put the last
    // three under the first; the recursive call then nests 4 under 2 and makes 1 a sibling of 2.
    if (parent && item.indent > parent.item.indent) parent.children.push(item);
    else siblings.push({ item, children: [] });
  }
  // Ends the recursion: an item without children adds no empty list.
  if (siblings.length === 0) return '';
  // The first item decides for its whole level, so `1. a` followed by `- c` gives one `ol`.
  const tag = items[0]?.ordered ? 'ol' : 'ul';
  const html = siblings.map(({ item, children }) => `<li>${render(item.text)}${buildList(children, render)}</li>`);
  return `<${tag}>${html.join('')}</${tag}>`;
}
