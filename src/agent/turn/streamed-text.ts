import { createPiiStream, type PiiStream } from '../../platform/security/pii-stream.ts';

/** Text that the model is writing, passed on as it grows. With `redact`, what may yet need masking is held back. */
export class StreamedText {
  /** Everything so far, unmasked. */
  raw = '';
  #sent = '';
  readonly #mask: PiiStream | undefined;
  #onDelta: ((delta: string) => void) | undefined;

  /** `isKnown` tells what the user has shown already: there is nothing to hide about it. */
  constructor(redact: boolean, isKnown: (found: string) => boolean, onDelta: (delta: string) => void) {
    this.#mask = redact ? createPiiStream(isKnown) : undefined;
    this.#onDelta = onDelta;
  }

  append(delta: string): void {
    this.raw += delta;
    this.#send(this.#mask ? this.#mask.push(delta) : delta);
  }

  /** Passes on what was held back, and gives the whole text as it was shown. */
  release(): string {
    this.#send(this.#mask?.end() ?? '');
    return this.#sent;
  }

  /** Takes over another text, which has been passed on already. */
  adopt(shown: StreamedText): void {
    this.#sent += shown.release();
    this.raw += shown.raw;
  }

  /** Passes on the rest as it was written, unless something was masked already, and gives the text unmasked. */
  releaseUnmasked(): string {
    if (this.raw.startsWith(this.#sent)) this.#send(this.raw.slice(this.#sent.length));
    else this.release();
    return this.raw;
  }

  #send(delta: string): void {
    if (!delta) return;
    this.#sent += delta;
    try {
      this.#onDelta?.(delta);
    } catch (error) {
      // This ends the stream. The held tail must still be released into the record, without failing a second time.
      this.#onDelta = undefined;
      throw error;
    }
  }
}
