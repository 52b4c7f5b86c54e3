const PASTE_COLLAPSE_MIN_CHARS = 120;

export interface PasteMeta {
  /** With line feeds for line ends. */
  text: string;
  lines: number;
  /** Not counting the line ends. */
  chars: number;
}

export function pasteMeta(pasted: string): PasteMeta {
  const text = pasted.replace(/\r\n?/g, '\n');
  const breaks = text.split('\n').length - 1;
  return { text, lines: text ? breaks + 1 : 0, chars: text.length - breaks };
}

/** Whether a paste is shown as one label instead of as its text. */
export function shouldCollapsePaste({ lines, chars }: PasteMeta): boolean {
  return lines > 1 || chars >= PASTE_COLLAPSE_MIN_CHARS;
}
