import { decodeHeader, type FrameHeader, MAX_HEADER_BYTES, toggleMask } from './frames.ts';

export interface Frame {
  fin: boolean;
  opcode: number;
  payload: Buffer;
}

/** Cuts a byte stream into frames. The chunks of a large frame are kept as they came and joined once. */
export class FrameReader {
  #chunks: Buffer[] = [];
  #size = 0;
  #header: FrameHeader | undefined;

  push(chunk: Buffer): void {
    this.#chunks.push(chunk);
    this.#size += chunk.length;
  }

  /** The next frame's header, known before its payload has arrived. */
  peekHeader(): FrameHeader | undefined {
    return (this.#header ??= decodeHeader(Buffer.concat(this.#chunks, Math.min(this.#size, MAX_HEADER_BYTES))));
  }

  /** Takes the next frame, unmasked, once all of it is there. */
  decodeFrame(): Frame | undefined {
    const header = this.peekHeader();
    if (!header) return undefined;
    const frameBytes = header.headerBytes + header.length;
    if (this.#size < frameBytes) return undefined;
    const payload = this.#take(frameBytes).subarray(header.headerBytes);
    if (header.key) toggleMask(payload, header.key);
    this.#header = undefined;
    return { fin: header.fin, opcode: header.opcode, payload };
  }

  #take(count: number): Buffer {
    const bytes = Buffer.concat(this.#chunks, count);
    let skip = count;
    this.#chunks = this.#chunks.flatMap((chunk) => {
      const rest = skip < chunk.length ? [chunk.subarray(skip)] : [];
      skip = Math.max(0, skip - chunk.length);
      return rest;
    });
    this.#size -= count;
    return bytes;
  }
}
