import type { FetchResponse } from '../../../platform/net/guarded-fetch.ts';
import { discardBody } from '../../../platform/net/response-body.ts';
import { type FetchSaveTarget, type SaveContext, writeFetchBytes } from './saving.ts';

/** The largest body held in memory. */
export const FETCH_MAX_BYTES = 10 * 1024 * 1024;
/** The largest body written to a file. */
export const FETCH_MAX_SAVE_BYTES = 100 * 1024 * 1024;
const FETCH_HEAD_PREVIEW_BYTES = 256 * 1024;

/** The messages of the errors for a body beyond the one limit and the other. */
export const TOO_LARGE = 'too_large';
export const TOO_LARGE_SAVE = 'too_large_save';

export type FetchBodyRead = { buf: Buffer } | { savedAbs: string; headBuf: Buffer; totalBytes: number };

/** The body's chunks. The limit counts decoded bytes, so it also stops a compression bomb. */
async function* chunksOf({ body }: FetchResponse, maxBytes: number, marker: string, signal: AbortSignal) {
  let total = 0;
  for await (const chunk of body ?? []) {
    signal.throwIfAborted();
    total += chunk.length;
    if (total > maxBytes) throw new Error(marker);
    yield chunk;
  }
}

export async function readBodyLimited(res: FetchResponse, maxBytes: number, signal: AbortSignal): Promise<Buffer> {
  return Buffer.concat(await Array.fromAsync(chunksOf(res, maxBytes, TOO_LARGE, signal)));
}

/** A text body in memory, or, once it outgrows that, in the save target with only its head kept. */
export async function readBodyForFetch(
  res: FetchResponse,
  ctx: SaveContext,
  { signal, saveTo }: { signal: AbortSignal; saveTo?: FetchSaveTarget },
): Promise<FetchBodyRead> {
  if (!saveTo) return { buf: await readBodyLimited(res, FETCH_MAX_BYTES, signal) };
  const chunks = chunksOf(res, FETCH_MAX_SAVE_BYTES, TOO_LARGE_SAVE, signal);
  const held: Uint8Array[] = [];
  for (let size = 0; size <= FETCH_MAX_BYTES;) {
    const next = await chunks.next();
    if (next.done) return { buf: Buffer.concat(held) };
    held.push(next.value);
    size += next.value.length;
  }

  async function* whole() {
    yield* held.splice(0);
    yield* chunks;
  }
  try {
    const headBuf = Buffer.concat(held, FETCH_HEAD_PREVIEW_BYTES);
    return { savedAbs: saveTo.abs, headBuf, totalBytes: await writeFetchBytes(ctx, saveTo, whole()) };
  } finally {
    await chunks.return();
  }
}

/** Writes the whole body to the save target and answers its size. */
export async function streamDownload(
  res: FetchResponse,
  ctx: SaveContext,
  { signal, saveTo, maxBytes }: { signal: AbortSignal; saveTo: FetchSaveTarget; maxBytes: number },
): Promise<number> {
  try {
    return await writeFetchBytes(ctx, saveTo, chunksOf(res, maxBytes, TOO_LARGE_SAVE, signal));
  } catch (error) {
    await discardBody(res);
    throw error;
  }
}
