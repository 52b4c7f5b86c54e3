/*
 * Supplies the HTML for fetch_links together with the address its links are relative to.
 * resolvePageHtml validates the address first, since even a page that was handed over needs a
 * base, and then takes the first source present: the text, the file, or a fetch. A fetch passes
 * admission, then tries the cache, then sends the request and stores the body for later calls.
 * Expected problems come back as a Failure with a message, so callers test for that key.
 */
import { createReadStream } from 'node:fs';
import { buffer } from 'node:stream/consumers';
import type { ToolContext } from '../../../agent/tools/context.ts';
import { errorMessage } from '../../../common/errors.ts';
import { humanSize } from '../../../common/human-size.ts';
import { probe } from '../../../platform/foundation/file-probe.ts';
import { validateUrl } from '../../../platform/net/fetch-target.ts';
import { decodePage } from '../../../platform/net/page-charset.ts';
import { discardBody } from '../../../platform/net/response-body.ts';
import { isTextContentType, mimeBase } from '../body/content-type.ts';
import { FETCH_MAX_BYTES, readBodyLimited } from '../body/reading.ts';
import { classifyFetchCacheTier } from '../cache/policy.ts';
import { finalizeFetchCache, tryFetchCacheHit } from '../cache/store.ts';
import type { FetchLinksArgs } from '../fetch-parameters.ts';
import { admit, type Failure, sendRequest } from '../request/exchange.ts';
import { logFetchError, logFetchResponse } from '../request/log.ts';
import { type FetchRequestSpec } from '../request/spec.ts';

const kind = 'fetch_links';

interface Page {
  html: string;
  /** What its links are relative to: for a fetched page, the address that answered. */
  baseUrl: string;
}

/** The page as it was handed over, else from a file, else from the cache or the network. */
export async function resolvePageHtml(
  { html, html_path }: FetchLinksArgs,
  spec: FetchRequestSpec,
  ctx: ToolContext,
): Promise<Page | Failure> {
  const { url, method } = spec;
  const checked = validateUrl(url, ctx);
  if (!checked.ok) {
    const error = url ? checked.reason : ctx.t('builtin.fetchLinksNeedUrl');
    // An empty address is left out of the log entry together with the method.
    logFetchError(ctx, { ...(url && { url, method }), kind, error });
    return { failure: error };
  }
  // A host's audit may put in arguments of its own, which nothing has checked.
  if (typeof (html ?? '') !== 'string') return { failure: ctx.t('builtin.fetchLinksBadHtml') };
  // An empty text counts as no text, so the file or the network is tried next.
  if (html) return { html, baseUrl: checked.href };
  return html_path ? readHtmlFile(html_path, checked.href, ctx) : fetchHtmlBody({ ...spec, url: checked.href }, ctx);
}

async function readHtmlFile(path: string, baseUrl: string, ctx: ToolContext): Promise<Page | Failure> {
  const { security, signal, t } = ctx;
  // The file is opened by the absolute path from this check, not by the path as it was given.
  const check = security.checkPath(path);
  if (!check.ok) return { failure: check.reason };
  try {
    // Reading a pipe would never return.
    if (probe(check.abs)?.isFIFO()) throw new Error(`${path} is a pipe`);
    // `end` is inclusive: the one byte more tells a file at the limit from a file beyond it.
    const bytes = await buffer(createReadStream(check.abs, { end: FETCH_MAX_BYTES, signal }));
    // A file's bytes are read as UTF-8; a character set named in its markup has no effect here,
    // unlike for a fetched page.
    if (bytes.length <= FETCH_MAX_BYTES) return { html: bytes.toString(), baseUrl };
    return { failure: t('builtin.fetchTooLarge', { max: humanSize(FETCH_MAX_BYTES) }) };
  } catch (error) {
    return { failure: t('builtin.readFailed', { message: errorMessage(error) }) };
  }
}

/** An error page has links like any other, so the status stops nothing. */
async function fetchHtmlBody(spec: FetchRequestSpec, ctx: ToolContext): Promise<Page | Failure> {
  const { t } = ctx;
  const { url: href, method } = spec;
  const request = { url: href, method, kind } as const;
  // Admission comes before the cache, so an address that is refused now is not served from an
  // earlier copy either.
  const target = await admit(request, ctx);
  if ('failure' in target) return target;

  const hit = await tryFetchCacheHit(href, spec, ctx);
  if (hit) {
    const { buf, meta } = hit;
    // A stored error page is logged with its own status but not as an error, since its links are
    // still usable.
    const served = { status: meta.status, ms: 0, contentLen: buf.length, isError: false, fromCache: true } as const;
    logFetchResponse(ctx, { ...request, ...served });
    // Falls back to the requested address when the stored final one does not parse.
    return { html: decodePage(buf, meta.contentType), baseUrl: URL.parse(meta.finalUrl)?.href ?? href };
  }

  const exchange = await sendRequest(target, spec, ctx, { kind });
  if ('failure' in exchange) return exchange;
  const { res, contentType, signal, log, bodyFailure } = exchange;
  if (!isTextContentType(contentType)) {
    // The body is of no use here, so it is discarded before returning, and the log records a
    // length of 0.
    await discardBody(res);
    const error = t('builtin.fetchLinksNotHtml', { mime: mimeBase(contentType) });
    log({ contentLen: 0, error, isError: true });
    return { failure: error };
  }

  let buf: Buffer;
  try {
    buf = await readBodyLimited(res, FETCH_MAX_BYTES, signal);
  } catch (error) {
    // The exchange judges the error first; the general read message is used only when it returns
    // nothing for it.
    return { failure: bodyFailure(error) ?? t('builtin.fetchReadFailed', { message: errorMessage(error) }) };
  }
  const tier = classifyFetchCacheTier(spec, res, contentType, href);
  // The raw bytes are stored, not the decoded text, so a later hit decodes them in the same way
  // with the stored content type.
  await finalizeFetchCache(ctx, { tier, href, res, contentType, spec, body: { buf } });
  log({ contentLen: buf.length });
  // After redirects res.url is the address that answered, and relative links must be resolved
  // against that one.
  return { html: decodePage(buf, contentType), baseUrl: res.url };
}
