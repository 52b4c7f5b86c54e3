import { createInterface } from 'node:readline';
import { Writable } from 'node:stream';
import { answerOrAbort, LineQueue } from '../line-queue.ts';

export interface Questions {
  /** Rejects with an `AbortError` after Ctrl+C, or when the input has ended. */
  ask(question: string, options?: { secret?: boolean }): Promise<string>;
  write(text: string): void;
  /** Aborted by Ctrl+C, also between two questions. */
  signal: AbortSignal;
  close(): void;
}

/** Questions on the process's own streams. Answers may be piped in ahead of their questions. */
export function openQuestions(): Questions {
  const { stdin, stdout } = process;
  const interrupted = new AbortController();
  const lines = new LineQueue();
  const write = (text: string) => void stdout.write(text);

  // The reader echoes through this, and only while a question is open whose answer may be seen.
  let echoing = false;
  const echo = new Writable({
    write(chunk: Buffer, _encoding, done) {
      if (echoing) stdout.write(chunk);
      done();
    },
  });
  Object.defineProperty(echo, 'columns', { get: () => stdout.columns });

  // No history, or the arrow keys would bring a secret back.
  const reader = createInterface({ input: stdin, output: echo, terminal: stdin.isTTY, historySize: 0 })
    .on('line', (line) => {
      echoing = false;
      lines.push(line);
    })
    .on('close', () => lines.close())
    .on('SIGINT', () => interrupted.abort());

  async function ask(question: string, { secret = false } = {}): Promise<string> {
    const visible = (echoing = stdin.isTTY && !secret);
    if (visible) {
      reader.setPrompt(question);
      reader.prompt(true);
    } else write(question);

    const line = await lines.next(interrupted.signal);
    // The reader has ended the row itself if it echoed the answer.
    if (!visible || echoing) write('\n');
    echoing = false;
    return answerOrAbort(line);
  }

  return { ask, write, signal: interrupted.signal, close: () => reader.close() };
}
