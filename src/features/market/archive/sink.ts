import { createHash } from 'node:crypto';
import type { FileHandle } from 'node:fs/promises';
import { throwIfAborted } from '../abort.ts';
import { CHUNK_BYTES, writeAt } from './chunks.ts';
import { type Watch, zipError } from './format.ts';

/** Every byte of an archive passes here, to be counted, hashed and joined into large writes. */
export interface ByteSink {
  readonly length: number;
  write(piece: Buffer): Promise<void>;
  /** Writes what is pending, and gives the digest of it all. */
  finish(): Promise<string>;
}

export function createByteSink(handle: FileHandle, maxBytes: number, { signal, onProgress }: Watch): ByteSink {
  const hash = createHash('sha256');
  let pending: Buffer[] = [];
  let length = 0;
  let written = 0;

  async function flush(): Promise<void> {
    await writeAt(handle, Buffer.concat(pending), written);
    pending = [];
    written = length;
  }

  return {
    get length() {
      return length;
    },
    async write(piece) {
      throwIfAborted(signal);
      if (length + piece.length > maxBytes) throw zipError(`archive exceeds ${maxBytes} bytes`);
      length += piece.length;
      hash.update(piece);
      onProgress?.({ phase: 'archive', bytes: piece.length, loaded: length });
      pending.push(piece);
      if (length - written >= CHUNK_BYTES) await flush();
    },
    async finish() {
      await flush();
      return hash.digest('hex');
    },
  };
}
