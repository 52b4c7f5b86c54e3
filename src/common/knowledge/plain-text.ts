import { rewriteWikiLinks } from './wiki-links.ts';

type Rule = readonly [pattern: RegExp, replacement: string];

const BLOCKS_AND_LINKS: Rule[] = [
  [/(```|~~~)[\w-]*(?![\w-])\n?([\s\S]*?)\1/g, ' $2 '],
  [/!?\[([^[\]]*)\]\((?:[^()]|\([^()]*\))*\)/g, '$1'],
];

const MARKS: Rule[] = [
  [/^#{1,6}[ \t]+/gm, ''],
  [/^>[ \t]?/gm, ''],
  [/^[ \t]*[-*+][ \t]+/gm, ''],
  [/^[ \t]*\d+\.[ \t]+/gm, ''],
  [/^[ \t]*[-*_]{3,}[ \t]*$/gm, ''],
  [/\|/g, ' '],
  [/`([^`]+)`/g, '$1'],
  [/[*_~]+/g, ''],
  [/\s+/g, ' '],
];

const apply = (rules: Rule[], text: string) => rules.reduce((rest, [pattern, by]) => rest.replace(pattern, by), text);

/** The text without its Markdown marks, on one line. For reading only: positions in it mean nothing in the body. */
export function plainText(text: string): string {
  const unlinked = rewriteWikiLinks(apply(BLOCKS_AND_LINKS, text), ({ target, alias }) => alias.slice(1) || target);
  return apply(MARKS, unlinked).trim();
}
