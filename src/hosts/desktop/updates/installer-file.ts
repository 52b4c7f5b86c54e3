import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { open } from 'node:fs/promises';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import type { Staging } from './staged-updater.ts';

/** The largest release that is fetched: 2 GiB. */
export const MAX_SIZE = 2 ** 31;
const DOWNLOAD_TIMEOUT_MS = 30 * 60_000;

export interface Fetching {
  fetchImpl: typeof fetch;
  logger?: Logger;
}

/** The address of a release, which has to be a plain HTTPS one with this ending. */
export function releaseAddress(url: unknown, ending: string): string {
  const address = new URL(String(url));
  const isBare = !address.username && !address.password && !/[?#]/.test(String(url));
  if (address.protocol !== 'https:' || !isBare || !address.pathname.toLowerCase().endsWith(ending)) {
    throw new Error('Invalid installer');
  }
  return address.href;
}

/** Fetches a file without any credential, and no more of it than `size`. */
export async function downloadRelease(
  { url, size }: { url: string; size: number },
  file: string,
  { fetchImpl, logger, signal, onReply }: Fetching & Pick<Staging, 'signal' | 'onReply'>,
): Promise<void> {
  const exchange = { kind: 'desktop_installer', url, method: 'GET' };
  logger?.info(EVENTS.fetch.request, exchange);
  const response = await fetchImpl(url, {
    redirect: 'error',
    credentials: 'omit',
    signal: AbortSignal.any([signal, AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS)]),
  });
  logger?.info(EVENTS.fetch.response, { ...exchange, status: response.status });
  if (response.status !== 200 || !response.body) throw new Error('Download failed');
  onReply();

  const output = await open(file, 'wx', 0o600);
  try {
    let total = 0;
    for await (const chunk of response.body) {
      total += chunk.length;
      if (total > size) throw new Error('Installer too large');
      await output.writeFile(chunk);
    }
  } finally {
    await output.close();
  }
}

/** Fails unless the file is, to the byte, what the feed has announced. */
export async function verifyDigest(file: string, { size, sha256 }: { size: number; sha256: string }): Promise<void> {
  const digest = createHash('sha256');
  let length = 0;
  for await (const chunk of createReadStream(file) as AsyncIterable<Buffer>) {
    digest.update(chunk);
    length += chunk.length;
  }
  if (length !== size || digest.digest('hex') !== sha256) throw new Error('Invalid installer checksum');
}
