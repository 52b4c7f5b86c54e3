/** Why a memory map is not the self-contained page that was asked for. The agent is told in these words. */
export interface MapCheck {
  ok: boolean;
  error: string;
}

const MIN_TEXT = 40;
const MAX_NAMED = 6;

const CDN = /cdn\.|unpkg\.|jsdelivr|googleapis|bootcdn|mermaid/i;

export function validateMapHtml(html: string): MapCheck {
  // Problems are collected instead of stopping at the first, so the agent hears of all of them at
  // once, one per line.
  const problems: string[] = [];
  if (!/<html[\s>]/i.test(html) || !/<body[\s>]/i.test(html)) {
    problems.push('missing <html>/<body> — must be a complete standalone page');
  }
  // Scripts and styles are removed with their content before the other tags, or their code would
  // count as visible text. A page that is nothing but a long script is therefore too sparse.
  const text = html.replace(/<(script|style)\b[\s\S]*?<\/\1\s*>/gi, '').replace(/<[^>]*>/g, '');
  if (text.trim().length < MIN_TEXT) problems.push('page body content too sparse');
  const external = findExternalDeps(html);
  if (external.length > 0) problems.push(`external deps forbidden: ${external.slice(0, MAX_NAMED).join(', ')}`);
  if (/mermaid\.initialize|<pre[^>]*mermaid|class\s*=\s*["'][^"']*mermaid/i.test(html)) {
    problems.push('do not use Mermaid — pure HTML/CSS/JS only');
  }
  return { ok: problems.length === 0, error: problems.join('\n') };
}

/** What the page would load from elsewhere. */
export function findExternalDeps(html: string): string[] {
  // Only quoted `src` and `href` values are looked at. Absolute and protocol-relative addresses
  // count as external, and so do paths under `/lib/`; a `#part` link or a `data:` image doesn't.
  const references = [...html.matchAll(/\b(?:src|href)\s*=\s*(?:"([^"]*)"|'([^']*)')/gi)]
    .map(([, double, single]) => (double ?? single ?? '').trim())
    .filter((value) => /^(?:https?:\/\/|\/\/|\/lib\/)/i.test(value));
  // This looks through the whole markup, scripts included, and so also finds libraries that no
  // attribute names.
  if (CDN.test(html)) references.push('(cdn/mermaid reference in markup)');
  return [...new Set(references)];
}
