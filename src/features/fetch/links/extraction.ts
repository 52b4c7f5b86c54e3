/*
 * Finds the links of an HTML page by scanning its text, without building a document tree.
 * anchorsOf walks the page once and yields raw address and content pairs; extractLinks resolves
 * each address against the base, applies the filters and drops repeats. The patterns with the g
 * flag are shared by the whole module and keep their position in lastIndex, so it has to be set
 * before each use.
 */
import { searchFrom } from '../../../platform/net/markup-scan.ts';
import { decodeHtmlEntities, htmlToText, textBetweenTags } from '../body/page-text.ts';
import type { FetchLinksArgs } from '../fetch-parameters.ts';

export interface LinkFilters {
  base: URL;
  sameOrigin: boolean;
  pathPrefix: string;
  hrefMatch?: RegExp;
  textMatch?: RegExp;
  exclude?: RegExp;
  includeFragments: boolean;
}

export interface Link {
  href: string;
  /** The anchor's plain text, possibly empty. */
  text: string;
  url: URL;
}

const ANCHOR_START = /<a\b/gi;
const ANCHOR_END = /<\/a>/gi;
/**
 * The lookahead leaves lastIndex on the first character of the value. The required space in front
 * keeps out names that merely end in href, such as data-href.
 */
const HREF = /\shref\s*=\s*(?=\S)/gi;
const BARE_VALUE_END = /[\s>]/g;

/** Throws for a pattern that does not compile. */
export function linkFiltersFromArgs(args: FetchLinksArgs, baseUrl: string): LinkFilters {
  // An empty pattern counts as no filter. The patterns have no g flag, so test starts afresh for
  // every link.
  const compile = (pattern?: string) => (pattern ? new RegExp(pattern) : undefined);
  return {
    base: new URL(baseUrl),
    sameOrigin: args.same_origin !== false,
    pathPrefix: args.path_prefix ?? '',
    hrefMatch: compile(args.href_match),
    textMatch: compile(args.text_match),
    exclude: compile(args.exclude),
    includeFragments: args.include_fragments === true,
  };
}

/** Where the value of a tag's last `href` begins, or -1. */
function hrefValueAt(tag: string): number {
  let at = -1;
  // A failed test sets lastIndex back to 0, so the last good position has to be kept in a
  // variable.
  for (HREF.lastIndex = 0; HREF.test(tag);) at = HREF.lastIndex;
  return at;
}

/** The closed anchors that have an address, in page order. Each search begins where the last one ended. */
function* anchorsOf(html: string): Generator<{ value: string; inner: string }> {
  for (let at = 0; ;) {
    const start = searchFrom(html, ANCHOR_START, at);
    const tagEnd = start < 0 ? -1 : html.indexOf('>', start);
    if (tagEnd < 0) return;
    at = tagEnd;
    const offset = hrefValueAt(html.slice(start, tagEnd));
    if (offset < 0) continue;

    const valueStart = start + offset;
    const first = html.charAt(valueStart);
    // A quoted value may run past the first ">", as in href="/b/1?gt=>", so its end is sought in
    // the whole page and not in the tag's slice. A quote that is never closed is read as a bare
    // value.
    const closingQuote = first === '"' || first === "'" ? html.indexOf(first, valueStart + 1) : -1;
    const valueEnd = closingQuote < 0 ? searchFrom(html, BARE_VALUE_END, valueStart) : closingQuote;
    const innerStart = html.indexOf('>', valueEnd) + 1;
    at = innerStart > 0 ? searchFrom(html, ANCHOR_END, innerStart) : -1;
    // With no closing tag from here on, no later anchor can be closed either, so the scan ends.
    if (at < 0) return;
    const value = html.slice(closingQuote < 0 ? valueStart : valueStart + 1, valueEnd);
    yield { value, inner: html.slice(innerStart, at) };
  }
}

function anchorInnerText(inner: string): string {
  return htmlToText(inner) || textBetweenTags(inner);
}

/** The first `limit` links that pass the filters, each address once, and how many pass in all. */
export function extractLinks(html: string, filters: LinkFilters, limit: number): { links: Link[]; matched: number } {
  const { sameOrigin, pathPrefix, hrefMatch, textMatch, exclude, includeFragments } = filters;
  const { href: base, origin } = filters.base;
  const links: Link[] = [];
  const taken = new Set<string>();
  for (const { value, inner } of anchorsOf(html)) {
    const address = decodeHtmlEntities(value).trim();
    if (!address || (address.startsWith('#') && !includeFragments)) continue;
    const url = URL.parse(address, base);
    if (!url || (url.protocol !== 'http:' && url.protocol !== 'https:')) continue;
    if ((sameOrigin && url.origin !== origin) || !url.pathname.startsWith(pathPrefix)) continue;
    // An empty fragment stays in href as a bare "#" while hash is empty. Cutting it makes /c# and
    // /c one address.
    const href = url.href.endsWith('#') && !url.hash ? url.href.slice(0, -1) : url.href;
    if (taken.has(href) || hrefMatch?.test(href) === false || exclude?.test(href)) continue;
    // The address is marked as taken only after this check, so an anchor whose text fails does not
    // block a later one with the same address and a matching text.
    if (textMatch?.test(anchorInnerText(inner)) === false) continue;
    taken.add(href);
    // Past the limit the loop goes on, because matched counts every address that passes.
    if (links.length < limit) links.push({ href, url, text: anchorInnerText(inner) });
  }
  return { links, matched: taken.size };
}
