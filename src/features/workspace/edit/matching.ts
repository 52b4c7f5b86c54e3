/** Texts with more lines get no diagnosis, whose cost is the product of the two line counts. */
export const EDIT_DIAG_MAX_LINES = 20_000;
const MIN_SIMILARITY = 0.3;

export interface ClosestWindow {
  startLine: number;
  endLine: number;
  similarity: number;
}

/** The positions of all non-overlapping occurrences. */
export function findExact(text: string, needle: string): number[] {
  const positions: number[] = [];
  for (let at = text.indexOf(needle); at !== -1; at = text.indexOf(needle, at + needle.length)) positions.push(at);
  return positions;
}

/** The line number of each of the ascending `positions`, in one pass over the text. */
export function linesOfIndexes(text: string, positions: readonly number[]): number[] {
  let line = 1;
  let lineEnd = text.indexOf('\n');
  return positions.map((position) => {
    for (; lineEnd !== -1 && lineEnd < position; lineEnd = text.indexOf('\n', lineEnd + 1)) line++;
    return line;
  });
}

const trimmed = (lines: readonly string[]) => lines.map((line) => line.trim());

/** The start index of every window that equals `oldLines` but for the white space around each line. */
export function findLooseMatches(fileLines: readonly string[], oldLines: readonly string[]): number[] {
  const file = trimmed(fileLines);
  const wanted = trimmed(oldLines);
  const starts: number[] = [];
  for (let start = 0; start + wanted.length <= file.length; start++) {
    if (wanted.every((line, offset) => line === file[start + offset])) starts.push(start);
  }
  return starts;
}

const isBlank = (line = '') => line.trim() === '';
const indentOf = (line = '') => /^[ \t]*/.exec(line)?.[0] ?? '';

/** Shifts `newLines` by as much as the window at `start` is indented differently from `oldLines`. */
export function adaptIndent(
  fileLines: readonly string[],
  start: number,
  oldLines: readonly string[],
  newLines: readonly string[],
): readonly string[] {
  const offset = oldLines.findIndex((line, index) => !isBlank(line) && !isBlank(fileLines[start + index]));
  if (offset === -1) return newLines;
  const fileIndent = indentOf(fileLines[start + offset]);
  const oldIndent = indentOf(oldLines[offset]);
  if (fileIndent.startsWith(oldIndent)) {
    const extra = fileIndent.slice(oldIndent.length);
    return newLines.map((line) => (isBlank(line) ? line : extra + line));
  }
  if (oldIndent.startsWith(fileIndent)) {
    const excess = oldIndent.length - fileIndent.length;
    return newLines.map((line) => line.slice(Math.min(excess, indentOf(line).length)));
  }
  // Tabs against spaces: any conversion would be a guess.
  return newLines;
}

/** How alike two trimmed lines are, from 0 to 1. */
export function lineSimilarity(a: string, b: string): number {
  if (a === b) return 1;
  if (!a || !b) return 0;
  if (a.includes(b) || b.includes(a)) return 0.8;
  const shorter = Math.min(a.length, b.length);
  let prefix = 0;
  while (prefix < shorter && a[prefix] === b[prefix]) prefix++;
  let suffix = 0;
  while (prefix + suffix < shorter && a[a.length - 1 - suffix] === b[b.length - 1 - suffix]) suffix++;
  const shared = (prefix + suffix) / Math.max(a.length, b.length);
  return shared >= 0.5 ? 0.9 * shared : 0;
}

/** The place that the author of a failed replacement most likely meant. */
export function closestWindow(
  fileLines: readonly string[],
  oldLines: readonly string[],
  { maxLines = EDIT_DIAG_MAX_LINES } = {},
): ClosestWindow | undefined {
  const size = Math.min(oldLines.length, fileLines.length);
  if (fileLines.length > maxLines || size === 0) return undefined;
  const file = trimmed(fileLines);
  const wanted = trimmed(oldLines.slice(0, size));
  let best = { start: 0, score: -1 };
  for (let start = 0; start + size <= file.length; start++) {
    const score = wanted.reduce((sum, line, offset) => sum + lineSimilarity(line, file[start + offset] ?? ''), 0);
    if (score > best.score) best = { start, score };
  }
  const similarity = best.score / size;
  return similarity < MIN_SIMILARITY
    ? undefined
    : { startLine: best.start + 1, endLine: best.start + size, similarity };
}
