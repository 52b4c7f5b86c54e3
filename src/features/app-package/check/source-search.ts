/** Tells the line of a place in the text. Asked in ascending order, it reads the text once. */
export function lineFinder(text: string): (index: number) => number {
  let line = 1;
  let lineStart = 0;
  let lineEnd = text.indexOf('\n');
  return (index) => {
    if (index < lineStart) [line, lineStart, lineEnd] = [1, 0, text.indexOf('\n')];
    while (lineEnd >= 0 && lineEnd < index) {
      line++;
      lineStart = lineEnd + 1;
      lineEnd = text.indexOf('\n', lineStart);
    }
    return line;
  };
}

/** How often one kind of warning is given. */
export const MAX_WARNINGS = 8;

/** The longest piece of source that a finding quotes. */
export const DETAIL_MAX = 80;
