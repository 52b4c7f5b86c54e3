export interface WikiLink {
  /** Trimmed: an entry id, `<kb>/<id>` or a title. */
  target: string;
  /** With its `#`, or empty. */
  anchor: string;
  /** With its `|`, or empty. */
  alias: string;
}

// The closing brackets are optional, so that an unclosed link is passed over once and not scanned from each bracket.
const WIKI_LINK = /\[\[([^\]|#\n]+)(#[^\]|\n]*)?(\|[^\]\n]*)?(\]\])?/g;

/** Replaces each `[[target#anchor|alias]]` for which `rewrite` gives a text. */
export function rewriteWikiLinks(body: string, rewrite: (link: WikiLink) => string | undefined): string {
  return body.replace(WIKI_LINK, (whole: string, target: string, anchor?: string, alias?: string, closed?: string) => {
    if (!closed) return whole;
    return rewrite({ target: target.trim(), anchor: anchor ?? '', alias: alias ?? '' }) ?? whole;
  });
}

/** The distinct targets of a body's links, in order of first appearance. */
export function extractWikiLinks(body: string): string[] {
  const targets = [...body.matchAll(WIKI_LINK)].map(([, target = '', , , closed]) => (closed ? target.trim() : ''));
  return [...new Set(targets.filter(Boolean))];
}
