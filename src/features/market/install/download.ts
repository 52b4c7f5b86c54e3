import { type FileHandle, open } from 'node:fs/promises';
import { armDeadline, throwIfAborted } from '../abort.ts';
import { writeAt } from '../archive/chunks.ts';
import type { MarketArchiveDescriptor } from './descriptor.ts';

const MARKET_DOWNLOAD_RETRIES = 5;
const IDLE_TIMEOUT_MS = 120_000;
/** An address that expires sooner than this is renewed before it is used. */
const EXPIRY_MARGIN_MS = 5000;

export interface Download {
  descriptor: MarketArchiveDescriptor;
  /** Asks the market for a fresh address of the same archive. */
  refresh: (previous: MarketArchiveDescriptor) => Promise<MarketArchiveDescriptor>;
  /** It must not exist yet. */
  file: string;
  signal?: AbortSignal;
  idleTimeoutMs?: number;
  onProgress: (loaded: number) => void;
}

const sizeMismatch = () => new Error('archive download size mismatch');

function continuesAt(contentRange: string | null, received: number, size: number): boolean {
  const [, start, end, total] = /^bytes (\d+)-(\d+)\/(\d+|\*)$/i.exec(contentRange ?? '') ?? [];
  return (
    Number(start) === received &&
    Number(end) >= received &&
    Number(end) < size &&
    (total === '*' || Number(total) === size)
  );
}

/** One request for what the file still lacks. It never carries the publisher's key: the address may be anybody's. */
async function fetchRest(
  handle: FileHandle,
  { url, size }: MarketArchiveDescriptor,
  { signal, idleTimeoutMs = IDLE_TIMEOUT_MS, onProgress }: Download,
): Promise<void> {
  let { size: received } = await handle.stat();
  const idle = armDeadline(signal, idleTimeoutMs, 'idle timeout');
  const abandon = new AbortController();
  try {
    const { status, headers, body } = await fetch(url, {
      headers: {
        accept: 'application/zip, application/octet-stream',
        ...(received && { range: `bytes=${received}-` }),
      },
      signal: AbortSignal.any([idle.signal, abandon.signal]),
    });
    if (!body || (status !== 200 && status !== 206)) throw new Error(`archive download failed (HTTP ${status})`);
    if (status === 200) await handle.truncate((received = 0));
    else if (received && !continuesAt(headers.get('content-range'), received, size)) {
      throw new Error('invalid archive Content-Range');
    }
    for await (const chunk of body as AsyncIterable<Uint8Array>) {
      if (received + chunk.length > size) throw sizeMismatch();
      idle.touch();
      await writeAt(handle, chunk, received);
      received += chunk.length;
      onProgress(received);
    }
  } finally {
    idle.disarm();
    // Frees the connection of an answer that was not read to its end.
    abandon.abort();
  }
}

/** Fetches the archive into `file`, resuming after failures. Gives the last descriptor. */
export async function downloadArchive(download: Download): Promise<MarketArchiveDescriptor> {
  const { file, refresh, signal } = download;
  let { descriptor } = download;
  const handle = await open(file, 'wx', 0o600);
  const received = async () => (await handle.stat()).size;
  try {
    // Progress is measured from the furthest point ever reached: a server that ignores ranges starts anew each time.
    for (let failures = 0, furthest = 0; (await received()) < descriptor.size;) {
      throwIfAborted(signal);
      if (Date.parse(descriptor.expiresAt) <= Date.now() + EXPIRY_MARGIN_MS) descriptor = await refresh(descriptor);
      try {
        await fetchRest(handle, descriptor, download);
        if ((await received()) <= furthest) throw sizeMismatch();
        failures = 0;
      } catch (error) {
        throwIfAborted(signal);
        if (++failures > MARKET_DOWNLOAD_RETRIES) throw error;
        descriptor = await refresh(descriptor);
      }
      furthest = Math.max(furthest, await received());
    }
    return descriptor;
  } finally {
    await handle.close();
  }
}
