import { appendFileSync, closeSync, fstatSync, openSync, readSync } from 'node:fs';
import { appendFile } from 'node:fs/promises';
import { entryLine, type SessionEntry } from './entries.ts';

const SESSION_PERSIST_FLUSH_MS = 100;
const PRIVATE = { mode: 0o600 };
const NEWLINE = 0x0a;

const liveSessions = new Set<EntryWriter>();

/** Writes what every live session still has buffered; for the moment before the process exits. */
export function flushAllSessionWrites(): void {
  for (const writer of liveSessions) writer.flushSync();
}

/** Appends entries to one session file, at once or in batches, always in order. A failure is reported, never thrown. */
export class EntryWriter {
  readonly #file: string;
  readonly #onFailure: (error: unknown, lost: SessionEntry[]) => void;
  /** Lines are made on arrival, so that a later change of a message does not reach the file. */
  #buffer: { entry: SessionEntry; line: string }[] = [];
  #timer: NodeJS.Timeout | undefined;
  #chain = Promise.resolve();
  /** Only after a write of our own has succeeded do we know that the file ends with a whole line. */
  #endIsWhole = false;

  constructor(file: string, onFailure: (error: unknown, lost: SessionEntry[]) => void) {
    this.#file = file;
    this.#onFailure = onFailure;
    liveSessions.add(this);
  }

  /** Writes now; false when the entry was lost. */
  write(entry: SessionEntry): boolean {
    this.#buffer.push({ entry, line: entryLine(entry) });
    return this.flushSync();
  }

  /** Writes soon, together with whatever else arrives meanwhile. */
  enqueue(entry: SessionEntry): void {
    this.#buffer.push({ entry, line: entryLine(entry) });
    this.#timer ??= setTimeout(() => void this.flush(), SESSION_PERSIST_FLUSH_MS).unref();
  }

  /** Settles when everything appended before the call has been written or reported lost. */
  flush(): Promise<void> {
    this.#stopTimer();
    // The batch is taken only when its turn comes: until then an exit can still write it.
    this.#chain = this.#chain.then(async () => {
      const batch = this.#takeBatch();
      if (batch) await appendFile(this.#file, batch.text, PRIVATE).then(batch.written, batch.failed);
    });
    return this.#chain;
  }

  flushSync(): boolean {
    this.#stopTimer();
    const batch = this.#takeBatch();
    if (!batch) return true;
    try {
      appendFileSync(this.#file, batch.text, PRIVATE);
      batch.written();
      return true;
    } catch (error) {
      batch.failed(error);
      return false;
    }
  }

  /** Writes nothing: flush first. */
  dispose(): void {
    this.#stopTimer();
    liveSessions.delete(this);
  }

  #takeBatch() {
    const batch = this.#buffer.splice(0);
    if (batch.length === 0) return undefined;
    // A crash or a full disk can leave half a line, which would take the next entry with it.
    const lead = !this.#endIsWhole && endsInsideLine(this.#file) ? '\n' : '';
    return {
      text: lead + batch.map(({ line }) => line).join(''),
      written: () => {
        this.#endIsWhole = true;
      },
      failed: (error: unknown) => {
        this.#endIsWhole = false;
        this.#onFailure(
          error,
          batch.map(({ entry }) => entry),
        );
      },
    };
  }

  #stopTimer(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}

function endsInsideLine(file: string): boolean {
  let fd: number | undefined;
  try {
    fd = openSync(file, 'r');
    const { size } = fstatSync(fd);
    const last = Buffer.alloc(1);
    return size > 0 && readSync(fd, last, 0, 1, size - 1) === 1 && last[0] !== NEWLINE;
  } catch {
    // No file yet; any other trouble shows in the append that follows.
    return false;
  } finally {
    if (fd !== undefined) closeSync(fd);
  }
}
