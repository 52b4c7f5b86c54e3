import type { Readable, Writable } from 'node:stream';

/** What carries the messages of a DevTools connection. */
export interface CdpLine {
  onmessage: ((text: string) => void) | undefined;
  /** Called once, whichever side ends the line. */
  onclose: ((...how: never[]) => void) | undefined;
  /** False when the message could not be written. */
  send(text: string): boolean;
  close(): void;
}

const END = 0;

/** The pair of pipes to a browser that was started with `--remote-debugging-pipe`. A zero byte ends each message. */
export class PipeLine implements CdpLine {
  onmessage: CdpLine['onmessage'];
  onclose: (() => void) | undefined;
  readonly #to: Writable;
  readonly #from: Readable;
  #unfinished: Buffer[] = [];

  constructor(to: Writable, from: Readable) {
    this.#to = to;
    this.#from = from;
    from.on('data', (chunk: Buffer) => this.#receive(chunk));
    // A browser that ends leaves the pipes in any of these ways.
    for (const stream of [to, from]) stream.on('error', () => this.close()).on('close', () => this.close());
  }

  send(text: string): boolean {
    if (!this.#to.writable) return false;
    this.#to.write(`${text}\0`);
    return true;
  }

  close(): void {
    this.#to.destroy();
    this.#from.destroy();
    const { onclose } = this;
    this.onclose = undefined;
    onclose?.();
  }

  #receive(chunk: Buffer): void {
    let rest = chunk;
    for (let end = rest.indexOf(END); end >= 0; end = rest.indexOf(END)) {
      const message = Buffer.concat([...this.#unfinished, rest.subarray(0, end)]);
      this.#unfinished = [];
      rest = rest.subarray(end + 1);
      this.onmessage?.(message.toString());
    }
    if (rest.length > 0) this.#unfinished.push(rest);
  }
}
