// oxlint-disable-next-line no-control-regex
const ANSI_RE = /\x1b\[[0-?]*[ -/]*[@-~]/g;

type Range = readonly [first: number, last: number];

// oxfmt-ignore
const ZERO_WIDTH: readonly Range[] = [
  [0x0000, 0x001f], [0x007f, 0x009f], [0x0300, 0x036f], [0x1ab0, 0x1aff], [0x1dc0, 0x1dff], [0x20d0, 0x20ff],
  [0xfe20, 0xfe2f],
];

// oxfmt-ignore
const DOUBLE_WIDTH: readonly Range[] = [
  [0x1100, 0x115f], [0x2329, 0x232a], [0x2e80, 0x303e], [0x3040, 0xa4cf], [0xac00, 0xd7a3], [0xf900, 0xfaff],
  [0xfe10, 0xfe19], [0xfe30, 0xfe6f], [0xff00, 0xff60], [0xffe0, 0xffe6], [0x1f300, 0x1faff], [0x20000, 0x3fffd],
];

/** Symbols such as ✅ and 🆗, which stand among the narrow ones but are drawn as pictures. A flag is two narrow ones. */
const isWideSymbol = (code: number) =>
  /(?!\p{Regional_Indicator})\p{Emoji_Presentation}/u.test(String.fromCodePoint(code));

export function stripAnsi(text: string): string {
  return text.replace(ANSI_RE, '');
}

/** The terminal columns of a text's first code point. */
export function charWidth(char: string): number {
  const code = char.codePointAt(0) ?? 0;
  if (code >= 0x20 && code < 0x7f) return 1;
  const holds = ([first, last]: Range) => code >= first && code <= last;
  if (ZERO_WIDTH.some(holds)) return 0;
  return DOUBLE_WIDTH.some(holds) || isWideSymbol(code) ? 2 : 1;
}

export function displayWidth(text: string): number {
  let width = 0;
  for (const char of stripAnsi(text)) width += charWidth(char);
  return width;
}

/** The text if it fits into `max` columns, else as much as fits together with an ellipsis. */
export function truncateToWidth(text: string, max: number): string {
  if (displayWidth(text) <= max) return text;
  let kept = '';
  let width = 0;
  for (const char of text) {
    width += charWidth(char);
    if (width > max - 1) break;
    kept += char;
  }
  return `${kept}…`;
}

/** Where a terminal's cursor ends after `text`. A `col` of `cols + 1` means a full row that has not wrapped yet. */
export function cursorAdvance(text: string, cols: number, startCol = 1): { rows: number; col: number } {
  let rows = 0;
  let col = startCol;
  for (const char of stripAnsi(text)) {
    const width = charWidth(char);
    if (char === '\n' || (width > 0 && col + width - 1 > cols)) {
      rows++;
      col = 1;
    } else if (char === '\r') col = 1;
    else if (char === '\t' && col < cols) col = Math.min(cols, Math.ceil(col / 8) * 8 + 1);
    col += width;
  }
  return { rows, col };
}

/** The size of a terminal; one that reports none counts as 24 by 80. */
export function terminalSize({ rows, columns }: { rows?: number; columns?: number } = process.stdout) {
  return { rows: rows || 24, cols: columns || 80 };
}
