// Finding and replacing in a Markdown text, as its reader sees it: link targets, paths, ids and markup don't count.

import { escapeRegExp } from '../../../src/common/glob.ts';
import type { TextSpan } from '../links/wiki-spans.ts';

/** Code is shown as it is written, so it comes first, and nothing in it is taken for markup. */
const PIECES = new RegExp(
  [
    /(?<code>^ {0,3}(?<fence>`{3,}|~{3,})(?![`~])[^\n]*\n(?:[\s\S]*?\n)?? {0,3}\k<fence>[`~]*[ \t]*$)/,
    /(?<inline>(?<!`)(?<ticks>`{1,3})(?!`)[^\n]+?(?<!`)\k<ticks>(?!`))/,
    /!\[[^\]\n]*\]\((?:[^()\n]|\([^()\n]*\))*\)/,
    /\]\((?:[^()\n]|\([^()\n]*\))*\)/,
    /^ {0,3}\[[^\]\n]+\]:[^\n]*$/,
    /\[\[k_[0-9a-z]{10,26}\\?\|/,
    /<!--[\s\S]*?(?:-->|$(?![\s\S]))|<\/?[a-z][^<>\n]*>/,
    /^[ \t]*(?:#{1,6}|[-*+]|\d{1,9}[.)]|>)(?=[ \t])/,
    /^[ \t]*(?:\|[ \t]*)?:?-{3,}[ \t|:-]*$/,
    /\*{1,3}|~~|\\(?=[!-/:-@[-`{-~])/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'gim',
);

const hidden = (text: string) => text.replaceAll(/[^\n]/g, '\0');

/** The text with NUL characters wherever a reader sees something else, or nothing. */
export function shownText(markdown: string): string {
  return markdown.replaceAll(PIECES, (piece: string, ...rest: unknown[]) => {
    const { code, inline, ticks = '' } = rest.at(-1) as Partial<Record<string, string>>;
    if (inline) return hidden(ticks) + inline.slice(ticks.length, -ticks.length) + hidden(ticks);
    if (!code) return hidden(piece);
    const [first = '', ...lines] = code.split('\n');
    return [hidden(first), ...lines.slice(0, -1), hidden(lines.at(-1) ?? '')].join('\n');
  });
}

/** The places of a text in the shown part of another, whatever the case of their letters. */
export function findTextHits(markdown: string, query: string): TextSpan[] {
  const wanted = query.trim();
  if (!wanted) return [];
  const pattern = new RegExp(escapeRegExp(wanted), 'giu');
  return [...shownText(markdown).matchAll(pattern)].map(({ index, 0: { length } }) => ({ index, length }));
}

/** What would be markup in a replacement, rather than text. */
const MARKUP = /[\\`*|]|~~|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])|<(?=[a-z/!])|\$(?=[^$\n]+\$)/giu;

/** The replacement is text too: it shows as it was typed, also in a table. */
export function replaceTextAll(markdown: string, query: string, replacement: string): { text: string; count: number } {
  const hits = findTextHits(markdown, query);
  const escaped = replacement.replaceAll(MARKUP, String.raw`\$&`);
  const code = [...markdown.matchAll(PIECES)].filter(({ groups }) => groups?.code || groups?.inline);
  const isCode = (at: number) => code.some(({ index, 0: { length } }) => index <= at && at < index + length);
  let [text, end] = ['', 0];
  for (const { index, length } of hits) {
    text += markdown.slice(end, index) + (escaped === replacement || isCode(index) ? replacement : escaped);
    end = index + length;
  }
  return { text: text + markdown.slice(end), count: hits.length };
}
