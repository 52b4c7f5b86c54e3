import { parseFrontmatter } from '../../../src/common/frontmatter.ts';
import { escapeHtml } from '../../../src/common/escape-html.ts';

/** A skill's front matter as plain lines. It is no `pre`, which would be styled as a code block. */
export function skillMetaCardHtml(meta: Record<string, string>): string {
  const lines = Object.entries(meta).map(([key, value]) => escapeHtml(`${key}: ${value}`));
  return lines.length > 0 ? `<div class="pv-skill-meta">${lines.join('\n')}</div>` : '';
}

/** A Markdown file's HTML; a SKILL.md has its front matter as a card above the body. */
export function markdownFileHtml(name: string, text: string, md: (markdown: string) => string): string {
  if (!/(^|[/\\])SKILL\.md$/i.test(name)) return md(text);
  const { meta, body } = parseFrontmatter(text);
  return skillMetaCardHtml(meta) + md(body);
}
