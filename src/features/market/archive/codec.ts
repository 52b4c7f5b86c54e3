import { pipeline, Readable } from 'node:stream';
import { promisify } from 'node:util';
import { constants, createInflateRaw, deflateRaw, deflateRawSync } from 'node:zlib';
import { clamp } from '../../../common/clamp.ts';
import { CHUNK_BYTES, type Chunks } from './chunks.ts';

/** Below this, the way to another thread costs more than deflating here holds up the event loop. */
const SMALL_ENTRY_BYTES = 16 * 1024;
/** Leaves one of the runtime's four worker threads to the file system. */
const CHUNKS_AT_ONCE = 3;
const WINDOW_BYTES = 32 * 1024;
const EMPTY_FINAL_BLOCK = Buffer.of(0x03, 0x00);

const deflateOffThread = promisify(deflateRaw);

/** Room for about so many bytes, so that small entries get small buffers. */
const outputBuffer = (expected: number) => clamp(expected + 1024, 1024, CHUNK_BYTES + 1024);

/**
 * One raw deflate stream of the `size` bytes, made on several threads. Each chunk is primed with the end of the one
 * before and stops on a byte boundary, so the pieces join up.
 */
export async function* deflateChunks(chunks: AsyncIterable<Buffer>, size: number, level: number) {
  const options = { level, chunkSize: outputBuffer(size) };
  if (size < SMALL_ENTRY_BYTES) {
    yield deflateRawSync(Buffer.concat(await Array.fromAsync(chunks)), options);
    return;
  }
  const running: Promise<Buffer>[] = [];
  let dictionary: Buffer | undefined;
  for await (const chunk of chunks) {
    const piece = deflateOffThread(chunk, { ...options, dictionary, finishFlush: constants.Z_SYNC_FLUSH });
    // A failure is thrown when the piece's turn comes, unless the reader has given up by then.
    piece.catch(() => {});
    running.push(piece);
    dictionary = chunk.subarray(-WINDOW_BYTES);
    if (running.length === CHUNKS_AT_ONCE) yield* running.splice(0, 1);
  }
  yield* running;
  yield EMPTY_FINAL_BLOCK;
}

export function inflateChunks(chunks: Chunks, expected: number): AsyncIterable<Buffer> {
  const options = { chunkSize: outputBuffer(expected), highWaterMark: 2 * CHUNK_BYTES };
  // A failure of either stream destroys the codec, and so reaches whoever reads from it.
  return pipeline(Readable.from(chunks, { highWaterMark: 1 }), createInflateRaw(options), () => {});
}
