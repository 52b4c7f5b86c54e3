/** Properties above the text, with the blank lines after them. They begin right below the first line. */
export const FRONT_MATTER = /^---[ \t]*\r?\n(?=[ \t]*\S)(?:[^]*?\n)?---[ \t]*(?:\r?\n(?:[ \t]*\r?\n)*|$)/;

/**
 * The library takes a first line of --- for the beginning of properties, even where these have no end, and all of the
 * text for one of them. So a mere line above the text gets other signs.
 */
export function markLeadingRule(markdown: string): string {
  return /^---[ \t]*\r?\n/.test(markdown) && !FRONT_MATTER.test(markdown) ? `***${markdown.slice(3)}` : markdown;
}
