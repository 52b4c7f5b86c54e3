import { appendFileSync, readFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { type AssistantMessage, assistantMessage } from '../../common/message/record.ts';
import type { SessionPaths } from './files.ts';

const SAVE_MS = 500;

const halfAnswerFile = (paths: SessionPaths, id: string) => join(paths.sessions, `${id}.half`);

/** What the user has seen of an answer that is still being written. It is kept in case the program is killed. */
export class HalfAnswer {
  readonly #file: string;
  #unsaved = '';
  /** When to write next; 0 while no answer is being written. */
  #due = 0;

  constructor(paths: SessionPaths, id: string) {
    this.#file = halfAnswerFile(paths, id);
  }

  append(delta: string): void {
    const now = performance.now();
    this.#due ||= now + SAVE_MS;
    this.#unsaved += delta;
    if (now < this.#due) return;
    this.#due = now + SAVE_MS;
    try {
      appendFileSync(this.#file, this.#unsaved, { mode: 0o600 });
      this.#unsaved = '';
    } catch {
      // The answer goes on, and is stored whole at its end.
    }
  }

  /** The answer has been stored, or was none. */
  clear(): void {
    if (this.#due) removeFile(this.#file);
    this.#due = 0;
    this.#unsaved = '';
  }
}

/** Removes what a killed program has left of its last answer, and gives that as a message. */
export function takeHalfAnswer(paths: SessionPaths, id: string, model = ''): AssistantMessage | null {
  const file = halfAnswerFile(paths, id);
  try {
    const content = readFileSync(file, 'utf8');
    const meta = { timestamp: statSync(file).mtime.toISOString(), model, interrupted: true };
    return content.trim() ? assistantMessage(content, [], { meta }) : null;
  } catch {
    // Most sessions were left in peace.
    return null;
  } finally {
    removeFile(file);
  }
}

function removeFile(file: string): void {
  try {
    rmSync(file, { force: true });
  } catch {
    // It is dropped when the session is opened next, since the answer stands in the session by then.
  }
}
