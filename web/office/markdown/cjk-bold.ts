import { findCjkBold } from '../../widgets/markdown/cjk-bold.ts';

// The library goes by the usual rules, and leaves asterisks around a Chinese passage that ends in a punctuation mark. So
// it gets such passages between two characters that mean nothing to it, and these become the tags.
const OPEN = '\uFDD0';
const CLOSE = '\uFDD1';

/** Escaped characters, code, formulas, addresses and tags, in which asterisks are no marks. */
const LITERAL = /\\.|(`+)[^`]+\1|\$[^$]+\$|\]\([^\s)]*|<[^<>]*>/g;
const TAG_OR_MARK = new RegExp(`<(/?)(?:code|pre|textarea)\\b[^>]*>|<[^>]*>|[${OPEN}${CLOSE}]`, 'g');

/** The Markdown as the library gets it. What lies in blocks of code comes back as it was. */
export function hideCjkBold(markdown: string): string {
  return markdown.includes('**') ? markdown.replace(/^.*\*\*.*$/gm, (line) => hideInLine(line)) : markdown;
}

function hideInLine(line: string): string {
  const masked = line.replace(LITERAL, (literal) => 'x'.repeat(literal.length));
  const marks = new Map<number, string>();
  // A passage doesn't reach from one cell of a table into the next.
  for (const { 0: cell, index } of masked.matchAll(/[^|]+/g)) {
    for (const [start, end] of findCjkBold(cell)) marks.set(index + start, OPEN).set(index + end, CLOSE);
  }
  return marks.size > 0 ? line.replace(/\*\*/g, (written, at: number) => marks.get(at) ?? written) : line;
}

/** The library's page, with the tags in place. */
export function showCjkBold(html: string): string {
  if (!html.includes(OPEN)) return html;
  let depth = 0;
  return html.replace(TAG_OR_MARK, (found, slash?: string) => {
    if (slash !== undefined) depth += slash ? -1 : 1;
    if (found.length > 1) return found.replace(/[\uFDD0\uFDD1]/g, '');
    if (depth > 0) return '**';
    return found === OPEN ? '<strong data-marker="**">' : '</strong>';
  });
}

/** The same for a part of the page that the library reads anew, because something was typed in it. */
export function hideCjkBoldInPage(html: string): string {
  if (!/<strong|\*\*(?!")/.test(html) || !/[\u3000-\uffef]/.test(html)) return html;
  const template = document.createElement('template');
  template.innerHTML = html;
  const walker = document.createTreeWalker(template.content, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (node.nodeValue?.includes('**') && !node.parentElement?.closest('code'))
      node.nodeValue = hideInLine(node.nodeValue);
  }
  for (const strong of template.content.querySelectorAll('strong')) {
    const { textContent, previousSibling, nextSibling } = strong;
    const around = [previousSibling?.textContent?.at(-1) ?? '', nextSibling?.textContent?.at(0) ?? ''];
    if (findCjkBold(around.join(`**${textContent}**`)).size > 0) strong.replaceWith(OPEN, ...strong.childNodes, CLOSE);
  }
  return template.innerHTML;
}
