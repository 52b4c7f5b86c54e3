import { readFile } from 'node:fs/promises';
import { dirname, posix } from 'node:path';
import type { ToolContext } from '../../../agent/tools/context.ts';
import { asNumber, asRecord, asText, parseJson } from '../../../common/json.ts';
import type { FetchResponse } from '../../../platform/net/guarded-fetch.ts';
import type { FetchBodyRead } from '../body/reading.ts';
import { saveTargetFor, writeFetchBytes } from '../body/saving.ts';
import type { FetchRequestSpec } from '../request/spec.ts';
import { cacheContentPath, cacheMetaPath, FETCH_CACHE_DIR, fetchCacheKeyUrl } from './entry-names.ts';
import { type CacheTier, fetchCacheTtlMs, fetchHeadersFingerprint, hasSensitiveFetchHeaders } from './policy.ts';
import { pruneFetchCacheDir } from './pruning.ts';

/** The file beside a cached body. */
interface FetchCacheMeta {
  url: string;
  finalUrl: string;
  method: 'GET';
  status: number;
  statusText: string;
  contentType: string;
  fetchedAt: number;
  bytes: number;
  etag?: string;
  lastModified?: string;
  cacheable: boolean;
  ttlMs: number;
  headersFingerprint: string;
  file: string;
}

export interface FetchCacheHit {
  /** As received, so one entry serves every format. */
  buf: Buffer;
  meta: Pick<FetchCacheMeta, 'url' | 'finalUrl' | 'status' | 'statusText' | 'contentType' | 'fetchedAt'>;
  rel: string;
}

interface Recording {
  tier: CacheTier;
  href: string;
  res: FetchResponse;
  contentType: string;
  spec: FetchRequestSpec;
  /** A body that was saved while it was read must lie in its cache file already. */
  body: FetchBodyRead;
}

// No failure of the cache fails a request: what cannot be read is a miss, and what cannot be written is not recorded.

async function readCacheFile({ security }: ToolContext, rel: string): Promise<Buffer | undefined> {
  const { ok, abs } = security.checkPath(rel);
  return ok ? readFile(abs).catch(() => undefined) : undefined;
}

async function writeFetchCacheFileAtomic(ctx: ToolContext, rel: string, bytes: Buffer): Promise<boolean> {
  const target = saveTargetFor(ctx, rel);
  if (!target) return false;
  return writeFetchBytes(ctx, target, [bytes]).then(
    () => true,
    () => false,
  );
}

export async function tryFetchCacheHit(
  href: string,
  spec: FetchRequestSpec,
  ctx: ToolContext,
): Promise<FetchCacheHit | undefined> {
  if (hasSensitiveFetchHeaders(spec)) return undefined;
  const stored = asRecord(parseJson((await readCacheFile(ctx, cacheMetaPath(href)))?.toString() ?? ''));
  const url = fetchCacheKeyUrl(href);
  const file = asText(stored.file);
  if (stored.cacheable !== true || stored.url !== url || !file) return undefined;
  const [fetchedAt, ttlMs] = [asNumber(stored.fetchedAt), asNumber(stored.ttlMs)];
  if (ttlMs <= 0 || Date.now() - fetchedAt > ttlMs) return undefined;
  if (asText(stored.headersFingerprint) !== fetchHeadersFingerprint(spec)) return undefined;
  const finalUrl = asText(stored.finalUrl) || url;
  // The page behind a redirect is no answer for someone who asked not to follow it.
  if (spec.redirect !== 'follow' && fetchCacheKeyUrl(finalUrl) !== url) return undefined;

  const rel = `${FETCH_CACHE_DIR}/${file}`;
  const buf = await readCacheFile(ctx, rel);
  const [statusText, contentType] = [asText(stored.statusText), asText(stored.contentType)];
  const meta = { url, finalUrl, status: asNumber(stored.status), statusText, contentType, fetchedAt };
  return buf && { buf, meta, rel };
}

/** Records a body that has been read whole. Answers where the entry lies, if there is one. */
export async function finalizeFetchCache(
  ctx: ToolContext,
  { tier, href, res, contentType, spec, body }: Recording,
): Promise<{ rel: string; ttlMs: number } | undefined> {
  if (tier === 'none') return undefined;
  const rel = cacheContentPath(href, contentType);
  const target = saveTargetFor(ctx, rel);
  if (!target) return undefined;
  const stored = 'buf' in body ? await writeFetchCacheFileAtomic(ctx, rel, body.buf) : body.savedAbs === target.abs;
  if (!stored) return undefined;

  const meta: FetchCacheMeta = {
    url: fetchCacheKeyUrl(href),
    finalUrl: res.url,
    method: 'GET',
    status: res.status,
    statusText: res.statusText,
    contentType,
    fetchedAt: Date.now(),
    bytes: 'buf' in body ? body.buf.length : body.totalBytes,
    etag: res.headers.get('etag') ?? undefined,
    lastModified: res.headers.get('last-modified') ?? undefined,
    cacheable: tier === 'reuse',
    ttlMs: fetchCacheTtlMs(ctx, res),
    headersFingerprint: fetchHeadersFingerprint(spec),
    file: posix.basename(rel),
  };
  await writeFetchCacheFileAtomic(ctx, cacheMetaPath(href), Buffer.from(JSON.stringify(meta)));
  await pruneFetchCacheDir(dirname(target.abs));
  return { rel, ttlMs: meta.ttlMs };
}
