/** The text as a regular expression that matches nothing but itself. */
export function escapeRegExp(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
}

/**
 * A whole-text, case-sensitive matcher in which `*` is any run of characters (path separators included) and `?` is
 * one character. Neither matches a line break.
 */
export function globToRegExp(pattern: string): RegExp {
  const [head = '', ...rest] = pattern.split(/\*+/).map((piece) => piece.split('?').map(escapeRegExp).join('.'));
  const tail = rest.pop();
  // The leftmost place of a piece between two stars is always good enough. Taking it in a lookahead, which is never
  // re-entered, keeps a pattern with many stars linear on hostile text.
  const middle = rest.map((piece, i) => `(?=(?<p${i}>.*?${piece}))\\k<p${i}>`).join('');
  return new RegExp(`^${head}${middle}${tail === undefined ? '' : `.*${tail}`}$`, 'u');
}
