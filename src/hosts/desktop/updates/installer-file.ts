import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, mkdtemp, open, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import type { InstallerRelease } from './updater.ts';

/** An installer as the updater has checked it. */
export interface Installer {
  url: string;
  sha256: string;
  size: number;
  version: string;
}

const MAX_SIZE = 2 ** 31;
const DOWNLOAD_TIMEOUT_MS = 30 * 60_000;
const FOLDER_PREFIX = 'download-';

export function checkedInstaller(release: InstallerRelease | undefined): Installer {
  const { url, sha256, size, version } = release ?? {};
  const address = new URL(String(url));
  const isPlain = !address.username && !address.password && !/[?#]/.test(String(url));
  if (
    address.protocol !== 'https:' ||
    !isPlain ||
    !/\.exe$/i.test(address.pathname) ||
    typeof sha256 !== 'string' ||
    !/^[0-9a-f]{64}$/i.test(sha256) ||
    typeof size !== 'number' ||
    !Number.isInteger(size) ||
    size < 1 ||
    size > MAX_SIZE
  ) {
    throw new Error('Invalid installer');
  }
  return { url: address.href, sha256: sha256.toLowerCase(), size, version: String(version ?? '') };
}

/** A new private folder for one download. */
export async function createDownloadFolder(cacheDir: string): Promise<string> {
  await mkdir(cacheDir, { recursive: true });
  return mkdtemp(join(cacheDir, FOLDER_PREFIX));
}

/** Removes the downloads of earlier runs, which nobody can install any more. */
export async function clearOldDownloads(cacheDir: string): Promise<void> {
  const names = await readdir(cacheDir).catch(() => []);
  const old = names.filter((name) => name.startsWith(FOLDER_PREFIX));
  // One that is still in use goes next time.
  await Promise.allSettled(old.map((name) => rm(join(cacheDir, name), { recursive: true, force: true })));
}

interface DownloadOptions {
  fetchImpl: typeof fetch;
  logger?: Pick<Logger, 'info'>;
  signal: AbortSignal;
  onReply: () => void;
}

/** Fetches an installer without any credential, and never more of it than it claims to have. */
export async function downloadInstaller(
  { url, size }: Installer,
  file: string,
  { fetchImpl, logger, signal, onReply }: DownloadOptions,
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
export async function verifyDigest(file: string, { size, sha256 }: Installer): Promise<void> {
  const digest = createHash('sha256');
  let length = 0;
  for await (const chunk of createReadStream(file) as AsyncIterable<Buffer>) {
    digest.update(chunk);
    length += chunk.length;
  }
  if (length !== size || digest.digest('hex') !== sha256) throw new Error('Invalid installer checksum');
}
