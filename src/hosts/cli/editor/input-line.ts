import { charWidth, displayWidth } from '../text/width.ts';
import type { Draft } from './draft.ts';
import type { PasteMeta } from './pastes.ts';

export interface InputLine {
  text: string;
  /** The cursor's column, from 1. */
  col: number;
}

interface Layout {
  prompt: string;
  cols: number;
  formatPasteLabel: (paste: PasteMeta) => string;
}

/** The prompt and as much of the draft as fits on one row, scrolled so that the cursor is in view. */
export function layOutInput({ buffer, cursor, pastes }: Draft, { prompt, cols, formatPasteLabel }: Layout): InputLine {
  const promptCols = displayWidth(prompt);
  // The last column stays free: a full row would make the terminal wrap.
  const available = Math.max(1, cols - promptCols - 1);
  let used = 0;

  function take(char: string | undefined): string | null {
    if (char === undefined) return null;
    const paste = pastes.get(char);
    const visual = paste ? formatPasteLabel(paste) : visualOf(char);
    const width = paste || char === '\n' ? displayWidth(visual) : charWidth(visual);
    if (used + width > available) return null;
    used += width;
    return visual;
  }

  let text = '';
  for (let at = cursor - 1, visual; (visual = take(buffer[at])) !== null; at--) text = visual + text;
  const col = Math.min(cols, promptCols + used + 1);
  for (let at = cursor, visual; (visual = take(buffer[at])) !== null; at++) text += visual;
  return { text: prompt + text, col };
}

/** A recalled paste may hold anything, and none of it may move the cursor. */
function visualOf(char: string): string {
  if (char === '\n') return '↵ ';
  if (char === '\t') return ' ';
  return /\p{Cc}/u.test(char) ? '' : char;
}
