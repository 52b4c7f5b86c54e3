const MAX_QUERY_TERMS = 64;

/** An FTS5 string, in which nothing is syntax. */
export const ftsString = (text: string) => `"${text.replaceAll('"', '""').replaceAll('\0', ' ')}"`;

/** The query for chunks that hold any of the tokens; empty when there are none. */
export function matchExpr(tokens: readonly string[]): string {
  const distinct = new Set(tokens.map((token) => token.trim()).filter(Boolean));
  return [...distinct].slice(0, MAX_QUERY_TERMS).map(ftsString).join(' OR ');
}
