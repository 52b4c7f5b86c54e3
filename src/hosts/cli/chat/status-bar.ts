import { homedir } from 'node:os';
import { sep } from 'node:path';
import { fmtTokens } from '../../../common/token-count.ts';
import { c } from '../../../platform/foundation/colors.ts';
import { plainText } from '../text/sanitize.ts';
import { displayWidth, terminalSize, truncateToWidth } from '../text/width.ts';

const FRAMES = '⠋⠙⠹⠸⠼⠴⠦⠧⠇⠏';
const TICK_MS = 120;
/** A row that something has erased is back after this many ticks. */
const TICKS_PER_RECOVERY = 25;
const PATH_CHARS = 36;

const keepingCursor = (sequence: string) => `\x1b7${sequence}\x1b8`;

export interface StatusState {
  /** Tokens of context in use, and the model's window; 0 when it is not known. */
  used: number;
  total: number;
  model: string;
  cwd: string;
  cacheHit: string;
  access: string;
  approval: string;
}

/**
 * The chat's status row. The line editor draws it from `line` and `tick`. Without the editor, `enable` keeps the
 * terminal's bottom row out of scrolling and paints it there.
 */
export class StatusBar {
  readonly #getState: () => StatusState;
  readonly #reservedInputLines: number;
  #busy = false;
  #frame = 0;
  #loop: NodeJS.Timeout | null = null;
  #last = '';

  /** `reservedInputLines` rows above the status stay out of scrolling as well. */
  constructor(getState: () => StatusState, { reservedInputLines = 0 } = {}) {
    this.#getState = getState;
    this.#reservedInputLines = reservedInputLines;
  }

  /** The first row that does not scroll. */
  get #inputRow(): number {
    return Math.max(1, terminalSize().rows - this.#reservedInputLines);
  }

  get #scrollRegion(): string {
    const bottom = Math.max(1, this.#inputRow - 1);
    return `\x1b[1;${bottom}r\x1b[${bottom};1H`;
  }

  /** At least two columns narrower than the terminal, so it never wraps. */
  line(): string {
    const { used, total, model, cwd, cacheHit, access, approval } = this.#getState();
    const symbol = this.#busy ? FRAMES.charAt(this.#frame % FRAMES.length) : '●';
    const flag = access === 'full' ? ' ⚡full' : approval === 'auto' ? ' ⚡auto' : '';
    const usage = total > 0 ? `(${fmtTokens(used)}/${fmtTokens(total)})` : fmtTokens(used);
    const facts = plainText([cacheHit ? `${usage}  ${cacheHit}` : usage, model, shortenPath(cwd)].join('  │  '));
    const budget = Math.max(0, terminalSize().cols - 4 - displayWidth(flag));
    return `${c.cyan(symbol)}${flag && c.yellow(flag)} ${c.dim(truncateToWidth(facts, budget))}`;
  }

  tick(): void {
    if (this.#busy) this.#frame++;
  }

  setBusy(busy: boolean): void {
    this.#busy = busy;
    this.render();
  }

  enable(): void {
    if (this.#loop || !process.stdout.isTTY) return;
    let ticks = 0;
    this.#loop = setInterval(() => {
      this.tick();
      if (++ticks % TICKS_PER_RECOVERY === 0) this.recover();
      else this.render();
    }, TICK_MS).unref();
    // The line feeds free the bottom rows, which may hold the command that started us.
    const lineFeeds = '\n'.repeat(1 + this.#reservedInputLines);
    process.stdout.on('resize', this.recover).write(`${lineFeeds}${this.#scrollRegion}`);
    this.render(true);
  }

  disable(): void {
    if (!this.#loop) return;
    clearInterval(this.#loop);
    this.#loop = null;
    process.stdout.off('resize', this.recover).write(`\x1b[r\x1b[${this.#inputRow};1H\x1b[J`);
  }

  render(force = false): void {
    if (!this.#loop) return;
    const line = this.line();
    if (!force && line === this.#last) return;
    this.#last = line;
    // Written first and erased after, so that the row never flashes blank.
    process.stdout.write(keepingCursor(`\x1b[${terminalSize().rows};1H${line}\x1b[K`));
  }

  readonly recover = (): void => {
    if (!this.#loop) return;
    process.stdout.write(keepingCursor(this.#scrollRegion));
    this.render(true);
  };
}

function shortenPath(path: string): string {
  const home = homedir();
  const short = `${path}${sep}`.startsWith(home + sep) ? `~${path.slice(home.length)}` : path;
  return short.length > PATH_CHARS ? `…${short.slice(1 - PATH_CHARS)}` : short;
}
