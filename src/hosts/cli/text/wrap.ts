import { clamp } from '../../../common/clamp.ts';
import { charWidth, displayWidth } from './width.ts';

const MIN_WIDTH = 10;

/** The width at which prose is still pleasant to read on a terminal of `cols` columns. */
export const layoutWidth = (cols = 80) => clamp(cols, 24, 120);

/** Wraps at words, and inside those that are too long. `width` is in columns and includes the indent. */
export function wrapText(text: string, width: number, indent = ''): string {
  const room = Math.max(MIN_WIDTH, width) - displayWidth(indent);
  return text
    .split(/\r?\n/)
    .flatMap((line) => wrapLine(line, room))
    .map((row) => (indent + row).trimEnd())
    .join('\n');
}

function wrapLine(line: string, room: number): string[] {
  const rows: string[] = [];
  let row = '';
  let used = 0;

  function makeRoom(width: number): void {
    if (used + width <= room || !row) return;
    rows.push(row);
    row = '';
    used = 0;
  }

  for (const word of line.trim().split(/\s+/)) {
    if (row) {
      row += ' ';
      used++;
    }
    makeRoom(displayWidth(word));
    for (const char of word) {
      makeRoom(charWidth(char));
      row += char;
      used += charWidth(char);
    }
  }
  return [...rows, row];
}
