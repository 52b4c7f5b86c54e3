import type { Completer } from '../editor/terminal-ui.ts';

/** Where the chat talks to the user: the line editor on a terminal, else plain lines. */
export interface ChatTerminal {
  open(options: { completer: Completer; onInterrupt: () => void }): void;
  /** Leaves the terminal as it was found. It can be written to afterwards. */
  close(): void;
  write(text: string): void;
  /** The user's next line, trimmed; null when the input has ended. */
  readLine(): Promise<string | null>;
  /** Rejects with an `AbortError` when `signal` is aborted or the input has ended. */
  ask(prompt: string, signal?: AbortSignal): Promise<string>;
  /** Brings the status row up to date. */
  render(force?: boolean): void;
  seedHistory?(lines: readonly string[]): void;
}
