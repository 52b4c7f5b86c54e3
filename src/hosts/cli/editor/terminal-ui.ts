import type { EventEmitter } from 'node:events';
import { CLI_PREFIX } from '../../../common/message/row.ts';
import { answerOrAbort, LineQueue } from '../line-queue.ts';
import { plainText } from '../text/sanitize.ts';
import { terminalSize } from '../text/width.ts';
import { Draft } from './draft.ts';
import { InputHistory } from './history.ts';
import { layOutInput } from './input-line.ts';
import { createKeyDecoder } from './key-decoder.ts';
import { EDITING_KEYS } from './keymap.ts';
import { defaultFormatPasteLabel, type PasteMeta } from './pastes.ts';
import { Screen, type ScreenOutput } from './screen.ts';

const ENABLE_BRACKETED_PASTE = '\x1b[?2004h';
const DISABLE_BRACKETED_PASTE = '\x1b[?2004l';
const RESIZE_DEBOUNCE_MS = 120;
const TICK_MS = 250;
/** A block that another program has written over is whole again after this many ticks. */
const TICKS_PER_REPAINT = 8;

/** `cursor` counts code points. */
export type Completer = (
  buffer: string,
  cursor: number,
) => { buffer: string; cursor: number; candidates: string[] } | null;

export interface TerminalUIOptions {
  input: NodeJS.ReadableStream & { setRawMode(raw: boolean): unknown };
  output: ScreenOutput & Pick<EventEmitter, 'on' | 'off'>;
  formatPasteLabel?: (paste: PasteMeta) => string;
  statusBar?: { line(): string; tick(): void };
  prompt?: string;
}

/** The chat's line editor. The user can write the next line while output streams in above it. */
export class TerminalUI {
  completer: Completer | null = null;
  /** Ctrl+C on an empty line. */
  onSigint = () => {};
  onSigtstp = () => {};

  readonly #options: TerminalUIOptions;
  readonly #prompt: string;
  readonly #screen: Screen;
  readonly #history = new InputHistory();
  readonly #lines = new LineQueue();
  #draft = new Draft();
  /** While it is open it has the input line, and the draft waits. */
  #question: { prompt: string; draft: Draft; answers: LineQueue } | null = null;
  /** Runs for as long as the editor has the terminal. */
  #maintenanceLoop: NodeJS.Timeout | null = null;
  /** While the size is changing nothing is drawn, and output is held back. */
  #resize: { timer: NodeJS.Timeout; held: string } | null = null;
  #size = { rows: 0, cols: 0 };

  constructor(options: TerminalUIOptions) {
    const { output, statusBar, formatPasteLabel = defaultFormatPasteLabel, prompt = CLI_PREFIX.user } = options;
    this.#options = options;
    this.#prompt = prompt;
    this.#screen = new Screen(output, {
      inputLine: (cols) =>
        layOutInput(this.#line, { prompt: this.#question?.prompt ?? prompt, cols, formatPasteLabel }),
      statusLine: () => statusBar?.line() ?? '',
    });
  }

  get enabled(): boolean {
    return this.#maintenanceLoop !== null;
  }

  /** Takes over the terminal, below whatever it shows. */
  enable(): void {
    if (this.enabled) return;
    const { input, output, statusBar } = this.#options;
    let ticks = 0;
    this.#maintenanceLoop = setInterval(() => {
      statusBar?.tick();
      this.renderFixedRegion(++ticks % TICKS_PER_REPAINT === 0);
    }, TICK_MS).unref();
    this.#size = terminalSize(output);
    input.setEncoding('utf8').on('data', this.#onData).on('end', this.#onEnd).resume();
    output.on('resize', this.#onResize);
    this.recover();
  }

  /** Hands the terminal back. Draft, history and the memory of output stay for a later `enable`. */
  disable(): void {
    if (!this.#maintenanceLoop) return;
    const { input, output } = this.#options;
    clearInterval(this.#maintenanceLoop);
    clearTimeout(this.#resize?.timer);
    this.#maintenanceLoop = this.#resize = null;
    input.off('data', this.#onData).off('end', this.#onEnd).setRawMode(false);
    output.off('resize', this.#onResize);
    this.#screen.removeBlock();
    output.write(DISABLE_BRACKETED_PASTE);
  }

  write(text: string): void {
    if (!text) return;
    if (!this.enabled) this.#options.output.write(text);
    else if (this.#resize) this.#resize.held += text;
    else this.#screen.write(text);
  }

  /** Keeps a submitted line in the scrollback. */
  echoInput(line: string): void {
    this.write(`${this.#prompt}${line}\n`);
  }

  renderFixedRegion(force = false): void {
    if (this.enabled && !this.#resize) this.#screen.render(force);
  }

  /** Sets the terminal's modes again and repaints the block. */
  recover(): void {
    if (!this.enabled) return;
    this.#options.input.setRawMode(true);
    this.#options.output.write(ENABLE_BRACKETED_PASTE);
    this.renderFixedRegion(true);
  }

  clearOutput(): void {
    this.#screen.clear();
    this.recover();
  }

  replayRecentOutput(): void {
    if (this.enabled && !this.#screen.replay()) this.recover();
  }

  seedHistory(lines: readonly string[]): void {
    this.#history.seed(lines);
  }

  /** The next line that was or will be submitted; null when the terminal has gone. */
  readLine(): Promise<string | null> {
    return this.#lines.next();
  }

  /** Asks in the input line, one question at a time. Lines submitted before it was asked are no answer to it. */
  async ask(prompt: string, { signal }: { signal?: AbortSignal } = {}): Promise<string> {
    const question = { prompt, draft: new Draft(), answers: new LineQueue() };
    this.#question = question;
    this.#renderInput();
    try {
      return answerOrAbort(await question.answers.next(signal));
    } finally {
      if (this.#question === question) this.#question = null;
      this.#renderInput();
    }
  }

  get #line(): Draft {
    return this.#question?.draft ?? this.#draft;
  }

  readonly #onData = createKeyDecoder({
    onKey: (key) => {
      this.#press(key);
      this.#renderInput();
    },
    onPaste: (text) => {
      this.#edit((line) => line.paste(text));
      this.#renderInput();
    },
  });

  readonly #onEnd = () => {
    this.#question?.answers.close();
    this.#lines.close();
  };

  readonly #onResize = () => {
    clearTimeout(this.#resize?.timer);
    const timer = setTimeout(() => this.#finishResize(), RESIZE_DEBOUNCE_MS).unref();
    this.#resize = { timer, held: this.#resize?.held ?? '' };
  };

  #finishResize(): void {
    const held = this.#resize?.held ?? '';
    const size = terminalSize(this.#options.output);
    this.#resize = null;
    if (size.rows !== this.#size.rows || size.cols !== this.#size.cols) this.#screen.redrawBlock();
    this.#size = size;
    this.write(held);
  }

  #renderInput(): void {
    if (!this.#resize) this.#screen.renderInput();
  }

  #press(key: string): void {
    switch (key) {
      case '\r':
      case '\n':
        return this.#submit(this.#line.expanded);
      case '\t':
        return this.#complete();
      case '\x03':
        return this.#interrupt();
      case '\x1a':
        return this.onSigtstp();
      case '\x0c':
        return this.clearOutput();
      case '\x10':
      case '\x1b[A':
        return this.#browse(-1);
      case '\x0e':
      case '\x1b[B':
        return this.#browse(1);
      default:
        // An unknown sequence is dropped whole, or its tail would show up as typed text.
        return this.#edit(EDITING_KEYS.get(key) ?? ((line) => key.startsWith('\x1b') || line.insert(key)));
    }
  }

  #edit(change: (line: Draft) => unknown): void {
    const { revision } = this.#draft;
    change(this.#line);
    if (this.#draft.revision !== revision) this.#history.stopBrowsing();
  }

  #submit(line: string): void {
    if (this.#question) {
      this.#question.answers.push(line);
      this.#question = null;
      return;
    }
    this.#draft = new Draft();
    this.#history.add(line);
    this.#lines.push(line);
  }

  #interrupt(): void {
    if (this.#question) return this.#submit('');
    if (this.#draft.buffer.length === 0) return this.onSigint();
    this.#draft = new Draft();
    this.#history.stopBrowsing();
  }

  #browse(delta: -1 | 1): void {
    if (!this.#question) this.#draft = this.#history.step(delta, this.#draft);
  }

  #complete(): void {
    if (this.#question) return;
    const text = this.#draft.buffer.join('');
    const { cursor } = this.#draft;
    let result: ReturnType<Completer> | undefined;
    try {
      result = this.completer?.(text, cursor);
    } catch {
      // Completion is a convenience; when it fails, Tab does nothing.
    }
    if (!result) return;
    const { buffer, cursor: newCursor, candidates } = result;
    if (buffer !== text || newCursor !== cursor) this.#edit((line) => line.replace(buffer, newCursor));
    else if (candidates.length > 1) this.write(`${candidates.map(plainText).join('  ')}\n`);
  }
}
