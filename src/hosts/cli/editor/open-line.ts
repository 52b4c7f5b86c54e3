import { cursorAdvance } from '../text/width.ts';

// oxlint-disable-next-line no-control-regex
const SEQUENCE_OR_CHAR = /\x1b\[[0-?]*[ -/]*[@-~]|./gsu;
/** Joins the character before it. */
const JOINER = /[\p{M}\p{Cf}\p{Emoji_Modifier}]/u;
const NONSPACING_MARK = /\p{Mn}/u;
const PICTURE = /[\p{Extended_Pictographic}\p{Regional_Indicator}]/u;
/** The columns kept free for joiners, so that they stay with their character. */
const JOINER_ROOM = 3;

/**
 * The output since the last line feed, which the next write has to continue.
 *
 * Terminals disagree about the width of emoji and combining marks, so no column can be trusted on a row that has
 * any. Such a row is ended before any terminal would wrap it, and continued by writing it once more.
 */
export class OpenLine {
  readonly cols: number;
  #text = '';
  #row = '';
  #col = 1;
  #exact = true;

  constructor(cols: number) {
    this.cols = cols;
  }

  get isEmpty(): boolean {
    return this.#col === 1;
  }

  get fillsRow(): boolean {
    return this.#col > this.cols;
  }

  /** Takes the cursor to the line's end, from the start of its last row. */
  get toEnd(): string {
    return this.#exact ? `\x1b[${this.#col}G` : this.#row;
  }

  /** Adds text without line feeds, and gives it as it has to be written. */
  append(text: string): string {
    let written = '';
    let styles = '';
    for (const [piece] of text.matchAll(SEQUENCE_OR_CHAR)) {
      if (piece.startsWith('\x1b')) styles += piece;
      else written += this.#advance(piece, styles);
      written += piece;
      this.#row += piece;
    }
    this.#text += text;
    return written;
  }

  /** The line as the terminal reflows it. Where that cannot be known, output goes on in a new row. */
  atWidth(cols: number): OpenLine {
    const line = new OpenLine(cols);
    if (!JOINER.test(this.#text) && !PICTURE.test(this.#text)) line.append(this.#text);
    return line;
  }

  /** Gives the line feed that has to go before `char`, if any. */
  #advance(char: string, styles: string): string {
    const joins = JOINER.test(char) || (!this.#exact && this.#row.endsWith('\u200d'));
    const known = !joins && !PICTURE.test(char);
    const exact = this.#exact && known;
    const { rows, col } = cursorAdvance(char, exact || joins ? this.cols : this.cols - JOINER_ROOM, this.#col);
    // On a row of its own, an accent would have nothing to sit on, and terminals drop it.
    if (rows > 0 && NONSPACING_MARK.test(char)) {
      this.#exact = false;
      return '';
    }
    this.#col = col;
    this.#exact = rows > 0 ? known : exact;
    if (rows > 0) this.#row = styles;
    return rows > 0 && !exact ? '\n' : '';
  }
}
