/**
 * The library takes a first line of --- for the beginning of properties, even where these have no end, and all of the
 * text for one of them. So a mere line above the text gets other signs.
 */
export function markLeadingRule(markdown: string): string {
  const [rule] = /^---[ \t]*\r?\n/.exec(markdown) ?? [];
  if (!rule) return markdown;
  const rest = markdown.slice(rule.length);
  const isProperties = /^[ \t]*\S/.test(rest) && /^---[ \t]*\r?$/m.test(rest);
  return isProperties ? markdown : `***${markdown.slice(3)}`;
}
