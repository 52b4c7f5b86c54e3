/** Lines in the order they were entered, for readers in the order they asked. None is lost while nobody reads. */
export class LineQueue {
  readonly #lines: string[] = [];
  readonly #waiters = new Set<(line: string | null) => void>();
  #closed = false;

  push(line: string): void {
    const [waiter] = this.#waiters;
    if (waiter) waiter(line);
    else this.#lines.push(line);
  }

  /** No more lines will come. Those that are queued can still be read. */
  close(): void {
    this.#closed = true;
    for (const waiter of this.#waiters) waiter(null);
  }

  /** The next line; null after the last one, or once `signal` is aborted. */
  async next(signal?: AbortSignal): Promise<string | null> {
    if (signal?.aborted) return null;
    if (this.#lines.length > 0 || this.#closed) return this.#lines.shift() ?? null;

    return new Promise((resolve) => {
      const giveUp = () => waiter(null);
      const waiter = (line: string | null) => {
        this.#waiters.delete(waiter);
        signal?.removeEventListener('abort', giveUp);
        resolve(line);
      };
      this.#waiters.add(waiter);
      signal?.addEventListener('abort', giveUp);
    });
  }
}

/** The line, or the failure of a question that will get no answer. */
export function answerOrAbort(line: string | null): string {
  if (line === null) throw new DOMException('The operation was aborted', 'AbortError');
  return line;
}
