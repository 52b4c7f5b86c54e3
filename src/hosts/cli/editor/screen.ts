import { clamp } from '../../../common/clamp.ts';
import { stripAnsi, terminalSize } from '../text/width.ts';
import type { InputLine } from './input-line.ts';
import { OpenLine } from './open-line.ts';

const CLEAR_ROW = '\r\x1b[K';
const ERASE_BLOCK = '\r\x1b[J';
const CLEAR_SCREEN = '\x1b[2J\x1b[1;1H';
const UP = '\x1b[1A';
const DOWN = '\x1b[1B';
const toColumn = (col: number) => `\x1b[${col}G`;

export interface ScreenOutput {
  write(text: string): unknown;
  rows?: number;
  columns?: number;
}

interface BlockContent {
  inputLine(cols: number): InputLine;
  statusLine(): string;
}

/**
 * Output that scrolls as usual, followed by a block of two rows: the input line and the status line.
 * It moves the cursor only relatively, without scroll regions, so it works in phone and web terminals too.
 */
export class Screen {
  readonly #output: ScreenOutput;
  readonly #content: BlockContent;
  /** What the block shows, while it is on the screen. The cursor is then on its input line. */
  #drawn: { input: InputLine; status: string } | null = null;
  #partial = new OpenLine(0);
  #recentOutput = '';

  constructor(output: ScreenOutput, content: BlockContent) {
    this.#output = output;
    this.#content = content;
  }

  /** Prints above the block, in one write so that nothing flickers. */
  write(text: string): void {
    this.#recentOutput += text;
    // Trimmed in batches, which keeps a long stream of small writes linear.
    if (this.#recentOutput.length > 2 * this.#recentOutputLimit()) this.#trimRecentOutput();

    // The status is kept as it is: working it out for every delta of a stream would cost more than the stream.
    const status = this.#drawn?.status;
    const erase = this.#erase();
    if (this.#partial.cols !== this.#cols) this.#partial = this.#partial.atWidth(this.#cols);
    // After a full row the cursor is on the next one already, just as a line feed would leave it.
    const rowIsFull = this.#partial.fillsRow;
    if (rowIsFull) this.#forgetPartial();
    const resume = this.#partial.isEmpty ? '' : UP + this.#partial.toEnd;
    const shown = rowIsFull && stripAnsi(text).startsWith('\n') ? text.replace('\n', '') : text;
    this.#print(erase + resume, shown, status);
  }

  /** Draws the block if it is missing, else rewrites the rows that changed, or both when forced. */
  render(force = false): void {
    if (!this.#drawn) return void this.#output.write(this.#draw());
    const status = this.#content.statusLine();
    if (force || status !== this.#drawn.status) {
      this.#drawn.status = status;
      this.#output.write(DOWN + CLEAR_ROW + status + UP + toColumn(this.#drawn.input.col));
    }
    this.renderInput(force);
  }

  renderInput(force = false): void {
    if (!this.#drawn) return;
    const input = this.#content.inputLine(this.#cols);
    if (!force && input.text === this.#drawn.input.text && input.col === this.#drawn.input.col) return;
    this.#drawn.input = input;
    this.#output.write(CLEAR_ROW + input.text + toColumn(input.col));
  }

  /** For a new size. The terminal reflows the output by itself. */
  redrawBlock(): void {
    this.#output.write(this.#erase() + this.#draw());
  }

  /** Leaves the cursor at the start of the row where the block began. */
  removeBlock(): void {
    this.#output.write(this.#erase());
    this.#forgetPartial();
  }

  clear(): void {
    this.#output.write(CLEAR_SCREEN);
    this.#recentOutput = '';
    this.#drawn = null;
    this.#forgetPartial();
  }

  /** Prints the last few screens of output again. False when there has been none. */
  replay(): boolean {
    if (!this.#recentOutput) return false;
    this.#trimRecentOutput();
    this.#forgetPartial();
    this.#print(this.#erase(), this.#recentOutput);
    return true;
  }

  get #cols(): number {
    return terminalSize(this.#output).cols;
  }

  #print(moves: string, text: string, status?: string): void {
    const lastBreak = text.lastIndexOf('\n');
    if (lastBreak >= 0) this.#forgetPartial();
    const shown = text.slice(0, lastBreak + 1) + this.#partial.append(text.slice(lastBreak + 1));
    this.#output.write(moves + shown + (this.#partial.isEmpty ? '' : '\n') + this.#draw(status));
  }

  #draw(status = this.#content.statusLine()): string {
    const input = this.#content.inputLine(this.#cols);
    this.#drawn = { input, status };
    return `${CLEAR_ROW}${input.text}\n${CLEAR_ROW}${status}${UP}${toColumn(input.col)}`;
  }

  #erase(): string {
    const sequence = this.#drawn ? ERASE_BLOCK : '';
    this.#drawn = null;
    return sequence;
  }

  #forgetPartial(): void {
    this.#partial = new OpenLine(this.#cols);
  }

  #recentOutputLimit(): number {
    const { rows, cols } = terminalSize(this.#output);
    return clamp(rows * cols * 4, 4000, 30_000);
  }

  /** Cuts at the start of a line where it can, so that a replay does not begin inside an escape sequence. */
  #trimRecentOutput(): void {
    const memory = this.#recentOutput;
    const cut = memory.length - this.#recentOutputLimit();
    if (cut <= 0) return;
    const nextLine = memory.indexOf('\n', cut) + 1;
    this.#recentOutput = memory.slice(nextLine > 0 && nextLine < memory.length ? nextLine : cut);
  }
}
