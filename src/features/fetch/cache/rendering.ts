/*
 * Words what the cache tells the model: a hint once a page is stored, and a full answer when a
 * stored page stands in for a request. A hit is decoded anew from its raw bytes in the format now
 * wanted, then laid out and logged as coming from the cache.
 */
import type { ToolContext } from '../../../agent/tools/context.ts';
import { MAX_OUTPUT } from '../../../agent/tools/result.ts';
import { DAY_MS } from '../../../common/time.ts';
import { mimeBase } from '../body/content-type.ts';
import { decodeBody } from '../body/page-text.ts';
import { logFetchResponse } from '../request/log.ts';
import { type FetchOutcome, savedLongLines, statusBlock } from '../request/section.ts';
import type { FetchRequestSpec } from '../request/spec.ts';
import type { CacheTier } from './policy.ts';
import type { FetchCacheHit } from './store.ts';

/**
 * Rounds to the nearest whole unit, so 90,000 ms reads as 2m, and shows at least 1s.
 */
function humanDurationMs(ms: number): string {
  if (ms < 60_000) return `${Math.max(1, Math.round(ms / 1000))}s`;
  if (ms < 3_600_000) return `${Math.round(ms / 60_000)}m`;
  return ms < DAY_MS ? `${Math.round(ms / 3_600_000)}h` : `${Math.round(ms / DAY_MS)}d`;
}

/** Tells the model where a page was stored, and whether it will be served again. */
export function fetchCacheHintLine({ t }: ToolContext, tier: CacheTier, path: string, ttlMs: number): string {
  if (tier === 'reuse') return t('builtin.fetchCached', { path, ttl: humanDurationMs(ttlMs) });
  return t('builtin.fetchCachedNoReuse', { path });
}

export function renderFetchCacheHit(
  { buf, meta, rel }: FetchCacheHit,
  spec: FetchRequestSpec,
  ctx: ToolContext,
  url: string,
): FetchOutcome {
  const { t } = ctx;
  const { status, statusText, contentType } = meta;
  // Times the decoding alone; the file has been read by now.
  const started = Date.now();
  const text = decodeBody(buf, contentType, spec.format);
  const elapsed = Date.now() - started;
  // Passed on only where the request ended at another address than the key.
  const finalUrl = meta.finalUrl === meta.url ? undefined : meta.finalUrl;
  // A text beyond the output limit is shown with the path of the cache file, which already holds
  // the whole body.
  const lines = [
    ...statusBlock({ url, status, statusText, elapsed, contentType, finalUrl }, spec, t),
    '',
    ...(text.length > MAX_OUTPUT ? savedLongLines(text, rel, buf.length, t) : [text || t('builtin.emptyFile')]),
    '',
    t('builtin.fetchCacheHit', { path: rel, age: humanDurationMs(Date.now() - meta.fetchedAt) }),
  ];
  // Only successful GET answers are recorded, hence the fixed values here and below. The length
  // counts stored bytes, not characters of the decoded text.
  const served = { contentLen: buf.length, isError: false, mime: mimeBase(contentType), fromCache: true } as const;
  logFetchResponse(ctx, { url, method: 'GET', status, ms: elapsed, ...served });
  return { isError: false, lines };
}
