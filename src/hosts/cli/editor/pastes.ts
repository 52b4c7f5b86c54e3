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

/** How a paste is shown where whoever opens the editor does not say it. */
export function defaultFormatPasteLabel({ lines, chars }: Pick<PasteMeta, 'lines' | 'chars'>): string {
  return `\x1b[36m\x1b[1m【粘贴文本·${lines > 1 ? `${lines}行` : `${chars}字`}】\x1b[0m`;
}

/** Whether a paste is shown as one label instead of as its text. */
export function shouldCollapsePaste({ lines, chars }: PasteMeta): boolean {
  return lines > 1 || chars >= PASTE_COLLAPSE_MIN_CHARS;
}
