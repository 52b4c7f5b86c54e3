// Bytes in pieces, so that no file is ever held whole.
import { createHash } from 'node:crypto';
import { constants } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { throwIfAborted } from '../abort.ts';
import { zipError } from './format.ts';

export const CHUNK_BYTES = 1024 ** 2;

export type Chunks = AsyncIterable<Buffer> | Iterable<Buffer>;

/** A file on disk, or content in memory. */
export type ArchiveEntry = { path: string } & ({ file: string } | { data: Buffer | string });

export interface Source {
  size: number;
  chunks: Chunks;
}

/** The bytes from `start` on, up to `length` of them or the end of the file. */
export async function* readChunks(handle: FileHandle, start: number, length: number): AsyncGenerator<Buffer> {
  for (let done = 0; done < length;) {
    const buffer = Buffer.allocUnsafe(Math.min(CHUNK_BYTES, length - done));
    const { bytesRead } = await handle.read(buffer, 0, buffer.length, start + done);
    if (bytesRead === 0) return;
    done += bytesRead;
    yield buffer.subarray(0, bytesRead);
  }
}

/** As many of the bytes as the file has. */
export async function readRange(handle: FileHandle, start: number, length: number): Promise<Buffer<ArrayBuffer>> {
  const buffer = Buffer.allocUnsafe(length);
  let filled = 0;
  while (filled < length) {
    const { bytesRead } = await handle.read(buffer, filled, length - filled, start + filled);
    if (bytesRead === 0) break;
    filled += bytesRead;
  }
  return buffer.subarray(0, filled);
}

export async function writeAt(handle: FileHandle, bytes: Uint8Array, position: number): Promise<void> {
  for (let done = 0; done < bytes.length;) {
    const { bytesWritten } = await handle.write(bytes, done, bytes.length - done, position + done);
    if (bytesWritten === 0) throw zipError('failed to write archive');
    done += bytesWritten;
  }
}

/** Runs `use` on the entry's bytes. A file must be a regular one, and no link. */
export async function withSource<T>(entry: ArchiveEntry, use: (source: Source) => Promise<T>): Promise<T> {
  if ('data' in entry) {
    const data = typeof entry.data === 'string' ? Buffer.from(entry.data) : entry.data;
    return use({ size: data.length, chunks: data.length > 0 ? [data] : [] });
  }
  // Without O_NONBLOCK, opening a named pipe would wait for a writer.
  const handle = await open(entry.file, constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK);
  try {
    const stat = await handle.stat();
    if (!stat.isFile()) throw zipError(`source is not a regular file (${entry.path})`);
    // One byte more than there should be, so that a file which has grown is noticed.
    return await use({ size: stat.size, chunks: readChunks(handle, 0, stat.size + 1) });
  } finally {
    await handle.close();
  }
}

export async function digestChunks(
  chunks: Chunks,
  signal: AbortSignal | undefined,
  onChunk?: (bytes: number, loaded: number) => void,
): Promise<{ size: number; sha256: string }> {
  const hash = createHash('sha256');
  let size = 0;
  for await (const chunk of chunks) {
    throwIfAborted(signal);
    hash.update(chunk);
    size += chunk.length;
    onChunk?.(chunk.length, size);
  }
  return { size, sha256: hash.digest('hex') };
}
