import { ENTRY_ID_RE } from '../../../src/common/knowledge/entry.ts';
import { splitKey } from '../../../src/common/knowledge/link-keys.ts';
import { extractWikiLinks, rewriteWikiLinks } from '../../../src/common/knowledge/wiki-links.ts';

/** A link to an entry with a title of its own. In a table, its bar has a backslash. */
const WIKI_ID_LINK = /\[\[(k_(?:[0-9a-z]{26}|[0-9a-z]{10})\\?\|)[^\]\n]*\]\]/g;
// The end is optional, so that an unclosed link is passed over once and not scanned from each bracket.
const WIKI_JUMP = /\[\[([^\]|#\n\\]+)(?:#[^\]|\n]*)?(?:\\?\|[^\]\n]*)?(\]\])?/g;

/** A stretch of a text, in UTF-16 units. */
export interface TextSpan {
  index: number;
  length: number;
}

export interface WikiLinkSpan extends TextSpan {
  /** Empty for an entry of the same base. */
  kb: string;
  id: string;
}

/** The body with the present titles of the entries that it links to. The ids stay, so that saving it keeps its links. */
export function retitleWikiLinks(body: string, titleOf: (id: string) => string | undefined): string {
  return rewriteWikiLinks(body, ({ target, anchor, alias }) => {
    const title = alias && !anchor && ENTRY_ID_RE.test(target) ? titleOf(target) : undefined;
    return title && title !== alias.slice(1) ? `[[${target}|${title}]]` : undefined;
  });
}

/** Where the ids of titled links stand, which readers need not see. */
export function wikiIdSpans(text: string): TextSpan[] {
  return [...text.matchAll(WIKI_ID_LINK)].map(({ index, 1: id = '' }) => ({ index: index + 2, length: id.length }));
}

/** The links that lead to an entry. One by title alone is none. */
export function wikiLinkSpans(text: string): WikiLinkSpan[] {
  return [...text.matchAll(WIKI_JUMP)].flatMap(({ index, 0: whole, 1: target = '', 2: end }) => {
    const { kb, id } = targetOf(target.trim());
    return end && ENTRY_ID_RE.test(id) ? { index, length: whole.length, kb, id } : [];
  });
}

function targetOf(target: string): { kb: string; id: string } {
  const slash = target.lastIndexOf('/');
  return slash < 0 ? splitKey(target) : { kb: target.slice(0, slash), id: target.slice(slash + 1) };
}

/** Whether the text itself still links to an entry, so that removing the link elsewhere won't last. */
export function bodyHasWikiLink(body: string, kb: string, id: string, title = ''): boolean {
  const names = [`${kb}/${id}`, id, title];
  return extractWikiLinks(body).some((target) => names.includes(target));
}
