import { clip } from '../../../common/shorten.ts';
import type { Link } from './extraction.ts';

/** An anchor can wrap a whole page. */
const LABEL_TEXT_MAX = 1000;

export interface LinkGroup {
  /** An origin and a path that ends with "/"; empty for the links that stand alone. */
  prefix: string;
  items: { href: string; label: string }[];
}

/** The longest directory that at least two of the links lie in; of two as long, the one met first. */
function deepestSharedPath(links: Link[]): string {
  let deepest = '/';
  for (const { url } of links) {
    let path = '/';
    let members = links;
    for (const segment of url.pathname.split('/').filter(Boolean)) {
      const { length } = path;
      members = members.filter((link) => link.url.pathname.startsWith(`${segment}/`, length));
      if (members.length < 2) break;
      path += `${segment}/`;
    }
    if (path.length > deepest.length) deepest = path;
  }
  return deepest;
}

function relativeLinkPath({ pathname, search, hash }: URL, path: string): string {
  return pathname.slice(path.length).replace(/^\//, '') + search + hash || '.';
}

function itemOf({ href, text }: Link, address: string) {
  return { href, label: text ? `${address} | ${clip(text, LABEL_TEXT_MAX)}` : address };
}

/** The links under the prefixes they share, sorted by prefix; last, those that share none. */
export function groupLinksForDisplay(links: Link[]): LinkGroup[] {
  const groups: LinkGroup[] = [];
  const singles: Link[] = [];
  for (const [origin, ofOrigin] of Map.groupBy(links, ({ url }) => url.origin)) {
    let remaining = ofOrigin;
    while (remaining.length >= 2) {
      const path = deepestSharedPath(remaining);
      const members = remaining.filter(({ url }) => url.pathname.startsWith(path));
      const items = members.map((link) => itemOf(link, relativeLinkPath(link.url, path)));
      groups.push({ prefix: origin + path, items });
      remaining = remaining.filter((link) => !members.includes(link));
    }
    singles.push(...remaining);
  }
  groups.sort((a, b) => a.prefix.localeCompare(b.prefix));
  return [...groups, { prefix: '', items: singles.map((link) => itemOf(link, link.href)) }];
}
