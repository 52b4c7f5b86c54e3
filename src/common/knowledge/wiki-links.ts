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

/** In a table, the bar before the alias is written `\|`, as a bare one would end the cell. */
function linkOf(target: string, anchor = '', alias = ''): WikiLink {
  const unescaped = (text: string) => (alias && text.endsWith('\\') ? text.slice(0, -1) : text);
  return { target: unescaped(target).trim(), anchor: unescaped(anchor), alias };
}

/** Replaces each `[[target#anchor|alias]]` for which `rewrite` gives a text. */
export function rewriteWikiLinks(body: string, rewrite: (link: WikiLink) => string | undefined): string {
  return body.replace(/[^\n]+/g, (line) => {
    if (!line.includes('[[')) return line;
    const mayBeRow = line.replace(WIKI_LINK, '').includes('|');
    return line.replace(
      WIKI_LINK,
      (whole: string, target: string, anchor?: string, alias?: string, closed?: string) => {
        const text = closed && rewrite(linkOf(target, anchor, alias));
        if (text === undefined) return whole;
        return mayBeRow ? text.replace(/\\?\|/g, '\\|') : text;
      },
    );
  });
}

/** The distinct targets of a body's links, in order of first appearance. */
export function extractWikiLinks(body: string): string[] {
  const closed = [...body.matchAll(WIKI_LINK)].filter(([, , , , end]) => end);
  const targets = closed.map(([, target = '', anchor, alias]) => linkOf(target, anchor, alias).target);
  return [...new Set(targets.filter(Boolean))];
}
