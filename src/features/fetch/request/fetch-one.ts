/*
 * Carries requests from validated settings to finished sections, all running concurrently. Each
 * one passes the guard, may be answered from the cache, and is otherwise sent with retry enabled.
 * The answer's status lines are built once and handed to either the text or the download section,
 * which reads the body. The requests share only the set of claimed file names.
 */
import type { ToolContext } from '../../../agent/tools/context.ts';
import { locationOf } from '../../../platform/net/guarded-fetch.ts';
import { isTextContentType } from '../body/content-type.ts';
import { renderFetchCacheHit } from '../cache/rendering.ts';
import { tryFetchCacheHit } from '../cache/store.ts';
import { downloadSection } from './download.ts';
import { admit, sendRequest } from './exchange.ts';
import { failedOutcome, type FetchOutcome, statusBlock } from './section.ts';
import type { FetchRequestSpec } from './spec.ts';
import { textSection } from './text-body.ts';

/** Runs the requests side by side. Every failure is an outcome, and no two automatic file names are the same. */
export function fetchAll(specs: readonly FetchRequestSpec[], ctx: ToolContext): Promise<FetchOutcome[]> {
  // One set per call: sections claim their automatic names in it, so two downloads ending in the
  // same name do not collide.
  const names = new Set<string>();
  return Promise.all(specs.map((spec) => fetchOne(spec, names, ctx)));
}

async function fetchOne(spec: FetchRequestSpec, names: Set<string>, ctx: ToolContext): Promise<FetchOutcome> {
  const { method } = spec;
  const target = await admit({ url: spec.url, method }, ctx);
  if ('failure' in target) return failedOutcome(target.failure);
  const { href } = target;

  // Only a GET may be served from the cache, and `refresh` skips the lookup. It uses the guard's
  // `href`, not the address as the caller wrote it.
  const hit = method === 'GET' && !spec.refresh && (await tryFetchCacheHit(href, spec, ctx));
  if (hit) return renderFetchCacheHit(hit, spec, ctx, href);

  const exchange = await sendRequest(target, spec, ctx, { retry: true });
  if ('failure' in exchange) return failedOutcome(exchange.failure, ...(exchange.hint ? [exchange.hint] : []));

  const { res, contentType, elapsed } = exchange;
  const { status, statusText } = res;
  const location = locationOf(res);
  const finalUrl = res.url === href ? undefined : res.url;
  const head = statusBlock({ url: href, status, statusText, elapsed, contentType, location, finalUrl }, spec, ctx.t);
  // Finished here because there is no body to read; the section functions that would otherwise log
  // the response are not reached.
  if (method === 'HEAD') {
    exchange.log({ contentLen: 0 });
    return { isError: !res.ok, lines: [...head, '', ctx.t('builtin.fetchHeadDone')] };
  }
  // An answer without a body must not replace a file with an empty one.
  const section = !res.body || isTextContentType(contentType) ? textSection : downloadSection;
  return section(exchange, head, names, ctx);
}
