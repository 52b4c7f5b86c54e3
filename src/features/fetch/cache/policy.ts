import type { ToolContext } from '../../../agent/tools/context.ts';
import { asNumber } from '../../../common/json.ts';
import { compareText } from '../../../common/order.ts';
import { sha256Hex } from '../../../platform/foundation/digest.ts';
import { FETCH_SENSITIVE_HEADERS, type FetchResponse } from '../../../platform/net/guarded-fetch.ts';
import { isTextContentType } from '../body/content-type.ts';
import type { FetchRequestSpec } from '../request/spec.ts';

const FETCH_CACHE_TTL_DEFAULT = 3_600_000;
const FETCH_VOLATILE_QUERY_KEYS = new Set(['token', 'access_token', 'timestamp', 'ts', '_', 'nonce', 'sig']);

/** "save-only" is stored for the model to read, and never served in place of a request. */
export type CacheTier = 'reuse' | 'save-only' | 'none';

export function hasSensitiveFetchHeaders({ headers, url }: FetchRequestSpec): boolean {
  // A login in the address goes out as an Authorization header.
  const { username, password } = new URL(url);
  if (username || password) return true;
  return Object.keys(headers).some((name) => FETCH_SENSITIVE_HEADERS.has(name.toLowerCase()));
}

/** Tells apart requests whose own headers could change the answer; empty for a plain request. */
export function fetchHeadersFingerprint({ headers, user_agent = '' }: FetchRequestSpec): string {
  const pairs = Object.entries(headers)
    .map(([name, value]) => [name.toLowerCase(), value] as const)
    .sort(([a], [b]) => compareText(a, b));
  return pairs.length > 0 || user_agent ? sha256Hex(JSON.stringify([pairs, user_agent])).slice(0, 16) : '';
}

function isVolatileFetchUrl(href: string): boolean {
  const { pathname, searchParams } = new URL(href);
  if (/\/api(?:\/|$)|\/search/i.test(pathname)) return true;
  return [...searchParams.keys()].some((name) => FETCH_VOLATILE_QUERY_KEYS.has(name.toLowerCase()));
}

export function classifyFetchCacheTier(
  spec: FetchRequestSpec,
  { ok, headers, url }: FetchResponse,
  contentType: string,
  href: string,
): CacheTier {
  if (spec.method !== 'GET' || hasSensitiveFetchHeaders(spec) || !ok || !isTextContentType(contentType)) return 'none';
  const personal = /no-store|private|no-cache/i.test(headers.get('cache-control') ?? '') || headers.has('set-cookie');
  return personal || isVolatileFetchUrl(href) || isVolatileFetchUrl(url) ? 'save-only' : 'reuse';
}

/** The configured lifetime, or the server's where that is shorter. */
export function fetchCacheTtlMs({ getConfig }: Pick<ToolContext, 'getConfig'>, { headers }: FetchResponse): number {
  const configured = asNumber(getConfig?.().fetch.cacheTtlMs);
  const maxAge = /max-age=(\d+)/i.exec(headers.get('cache-control') ?? '')?.[1] ?? Infinity;
  return Math.min(configured > 0 ? configured : FETCH_CACHE_TTL_DEFAULT, Number(maxAge) * 1000);
}
