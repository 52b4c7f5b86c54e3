export interface Frontmatter {
  meta: Record<string, string>;
  body: string;
}

const BLOCK_OPENER = /^[>|][+-]?$/;

/**
 * Reads the lenient YAML subset at the head of a `SKILL.md`: flat `key: value` lines and `>` or `|` blocks.
 * Every value is a string, and text that does not fit the grammar is skipped rather than refused.
 */
export function parseFrontmatter(source: string): Frontmatter {
  // Some editors begin a file with a byte-order mark.
  const text = source.replace(/^\uFEFF/, '');
  const end = text.startsWith('---') ? text.indexOf('\n---', 3) : -1;
  if (end < 0) return { meta: {}, body: text };

  const lines = text.slice(3, end).trim().split('\n');
  const meta = new Map<string, string>();
  for (let next = 0; next < lines.length;) {
    const line = lines[next++] ?? '';
    const colon = line.indexOf(':');
    const key = line.slice(0, Math.max(colon, 0)).trim();
    if (!key) continue;

    let value = line.slice(colon + 1).trim();
    if (BLOCK_OPENER.test(value)) {
      const first = next;
      while (/^\s/.test(lines[next] ?? '')) next++;
      value = joinBlock(lines.slice(first, next), value.startsWith('>'));
    }
    meta.set(key, unquoted(value));
  }
  return { meta: Object.fromEntries(meta), body: text.slice(end + 4).trim() };
}

/** Within double quotes, a backslash keeps a quote or another backslash. */
function unquoted(value: string): string {
  const text = value.replace(/^["']|["']$/g, '');
  return /^".*"$/s.test(value) ? text.replace(/\\(["\\])/g, '$1') : text;
}

function joinBlock(lines: string[], folded: boolean): string {
  const text = lines.map((line) => line.trim()).join('\n');
  return (folded ? text.replace(/\s+/g, ' ') : text).trim();
}
