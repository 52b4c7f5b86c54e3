const FENCE_LINE = /^ {0,3}(?:```|~~~)/gm;

/** How much of a growing text can be rendered for good: up to its last blank line, but never into an open code fence. */
export function safeCut(text: string): number {
  const blankLine = text.lastIndexOf('\n\n');
  if (blankLine < 0) return 0;
  const fences = [...text.slice(0, blankLine).matchAll(FENCE_LINE)];
  return fences.length % 2 === 0 ? blankLine + 2 : (fences.at(-1)?.index ?? 0);
}
