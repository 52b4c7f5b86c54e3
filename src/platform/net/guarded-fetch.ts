import { codedError, errorMessage } from '../../common/errors.ts';
import { tEnglish } from '../foundation/i18n/i18n.ts';
import { type FetchContext, type ResolvedTarget, resolveFetchTarget } from './fetch-target.ts';
import { type HopRequest, pinnedFetch, proxyPinnedFetch } from './fetch/pinned-request.ts';
import type { FetchResponse } from './fetch/response.ts';

export type { FetchResponse };

export const FETCH_REDIRECT_LIMIT = 20;
const FETCH_REDIRECTS = new Set([301, 302, 303, 307, 308]);

/** Headers that carry credentials, and so are meant for one origin only. */
export const FETCH_SENSITIVE_HEADERS: ReadonlySet<string> = new Set([
  'authorization',
  'cookie',
  'proxy-authorization',
  'x-api-key',
]);

/** The fetcher sets no time-out of its own: the caller's signal bounds the request and the reading of its body. */
export interface FetchInit extends Partial<HopRequest> {
  redirect?: 'follow' | 'manual' | 'error';
}

/** The error by which a refusal is told from a failure of the network. */
export function fetchBlocked(message: string): Error {
  return codedError('FETCH_BLOCKED', message);
}

/** Fetches an address that came from a user or the model, and so must not reach into the local network. */
export async function guardedFetch(
  rawUrl: string,
  init: FetchInit = {},
  ctx: FetchContext = {},
): Promise<FetchResponse> {
  return fetchGuarded(await admit(rawUrl, ctx), init, ctx);
}

/** Requests a target that has been resolved already. Every redirect is checked as the first address was. */
export async function fetchGuarded(
  first: ResolvedTarget,
  { method = 'GET', headers = {}, body, signal, redirect = 'follow' }: FetchInit = {},
  ctx: FetchContext = {},
): Promise<FetchResponse> {
  const { t = tEnglish } = ctx;
  let target = first;
  let request: HopRequest = { method: method.toUpperCase(), headers, body, signal };
  for (let hop = 0; ; hop++) {
    const response = await dispatchFetch(target, request, ctx);
    if (!FETCH_REDIRECTS.has(response.status) || redirect === 'manual') return response;
    const location = locationOf(response);
    await response.body?.cancel();
    if (redirect === 'error') throw fetchBlocked(t('builtin.fetchRedirectRefused', { url: target.href }));
    if (!location) return response;
    if (hop >= FETCH_REDIRECT_LIMIT) throw fetchBlocked(t('builtin.fetchTooManyRedirects'));

    let next: URL;
    try {
      next = new URL(location, target.href);
    } catch (error) {
      throw fetchBlocked(t('builtin.fetchInvalidUrl', { url: location, message: errorMessage(error) }));
    }
    if (next.origin !== new URL(target.href).origin) request = withoutHeaders(request, FETCH_SENSITIVE_HEADERS);
    if (redirectBecomesGet(response.status, request.method)) {
      // A length left behind would have the server wait for a body that never comes.
      request = { ...withoutHeaders(request, new Set(['content-length'])), method: 'GET', body: undefined };
    }
    target = await admit(next.href, ctx);
  }
}

/** Where a redirect leads. Headers are read byte by byte, and an address in raw UTF-8 goes out as the bytes it came in. */
export function locationOf({ headers }: FetchResponse): string | null {
  const escapeByte = (byte: string) => `%${byte.charCodeAt(0).toString(16).toUpperCase()}`;
  return headers.get('location')?.replace(/[\x80-\xff]/g, escapeByte) ?? null;
}

async function admit(rawUrl: string, ctx: FetchContext): Promise<ResolvedTarget> {
  const target = await resolveFetchTarget(rawUrl, ctx);
  if (!target.ok) throw fetchBlocked(target.reason);
  return target;
}

function dispatchFetch({ href, addresses, viaProxy }: ResolvedTarget, request: HopRequest, ctx: FetchContext) {
  const substitute = ctx.fetchImpl ?? (viaProxy ? ctx.proxyFetch : undefined);
  if (substitute) return substitute(href, { ...request, redirect: 'manual' });
  const url = new URL(href);
  return viaProxy ? proxyPinnedFetch(url, addresses, viaProxy, request) : pinnedFetch(url, addresses, request);
}

function redirectBecomesGet(status: number, method: string): boolean {
  return status === 303 || (status <= 302 && method !== 'GET' && method !== 'HEAD');
}

function withoutHeaders(request: HopRequest, names: ReadonlySet<string>): HopRequest {
  const kept = Object.entries(request.headers).filter(([name]) => !names.has(name.toLowerCase()));
  return { ...request, headers: Object.fromEntries(kept) };
}
