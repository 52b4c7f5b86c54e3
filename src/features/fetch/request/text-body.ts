/*
 * Reads a text response, decodes it into the requested format and decides how much of it to show.
 * The cache tier is settled first because it determines where the body would be saved. The read
 * yields either a buffer or a file on disk with its beginning in memory, and the cache is
 * finalized from that before the lines are composed. Short text is shown whole; longer text
 * becomes a preview pointing to the raw file, the cache entry or a newly written file.
 */
import type { ToolContext } from '../../../agent/tools/context.ts';
import { MAX_OUTPUT } from '../../../agent/tools/result.ts';
import { errorMessage } from '../../../common/errors.ts';
import { humanSize } from '../../../common/human-size.ts';
import { mediaDisplayPath } from '../../workspace/display-path.ts';
import { mimeBase } from '../body/content-type.ts';
import { claimName, fetchSaveName, fetchSavePath } from '../body/file-names.ts';
import { decodeBody } from '../body/page-text.ts';
import { type FetchBodyRead, readBodyForFetch } from '../body/reading.ts';
import { type FetchSaveTarget, saveTargetFor, writeFetchBytes } from '../body/saving.ts';
import { cacheContentPath } from '../cache/entry-names.ts';
import { classifyFetchCacheTier } from '../cache/policy.ts';
import { fetchCacheHintLine } from '../cache/rendering.ts';
import { finalizeFetchCache } from '../cache/store.ts';
import type { Exchange } from './exchange.ts';
import {
  failedOutcome,
  FETCH_PREVIEW_CHARS,
  type FetchOutcome,
  previewOf,
  savedLongLines,
  truncateFetchOutput,
} from './section.ts';

/** The section for a body that is text: all of it where it fits, else a preview and the file that holds it. */
export async function textSection(
  exchange: Exchange,
  head: string[],
  names: Set<string>,
  ctx: ToolContext,
): Promise<FetchOutcome> {
  const { t } = ctx;
  const { spec, res, href, contentType, signal } = exchange;
  // Uncached bodies get a name claimed in the call's shared set. Cached ones get a path computed
  // from the address and content type alone, so they claim nothing.
  const tier = classifyFetchCacheTier(spec, res, contentType, href);
  const path =
    tier === 'none'
      ? fetchSavePath(claimName(fetchSaveName(href, spec.format, contentType), names))
      : cacheContentPath(href, contentType);
  const saveTo = saveTargetFor(ctx, path);

  let body: FetchBodyRead;
  try {
    body = await readBodyForFetch(res, ctx, { signal, saveTo });
  } catch (error) {
    return failedOutcome(exchange.bodyFailure(error) ?? t('builtin.fetchReadFailed', { message: errorMessage(error) }));
  }

  // Counts the bytes of the body as read, before decoding, so it can differ from `text.length`,
  // which the output limit below is compared with.
  const bytes = 'buf' in body ? body.buf.length : body.totalBytes;
  const size = humanSize(bytes);
  const text = decodeBody('buf' in body ? body.buf : body.headBuf, contentType, spec.format);
  const entry = await finalizeFetchCache(ctx, { tier, href, res, contentType, spec, body });
  const hint = entry ? [fetchCacheHintLine(ctx, tier, entry.rel, entry.ttlMs)] : [];
  const lines = [...head, ...(spec.include_headers ? [`Size: ${size}`] : []), ''];

  // The body went to disk during the read, so `text` holds only its decoded beginning and cannot
  // be shown as the whole.
  if ('savedAbs' in body) {
    const { rel } = mediaDisplayPath(ctx, body.savedAbs, bytes, path);
    if (text) lines.push(previewOf(text));
    lines.push('', t('builtin.fetchSavedRaw', { path: rel, size, preview: FETCH_PREVIEW_CHARS }), ...hint);
  } else if (text.length <= MAX_OUTPUT) {
    lines.push(text || t('builtin.emptyFile'), ...(entry ? ['', ...hint] : []));
  } else if (entry) {
    lines.push(...savedLongLines(text, entry.rel, bytes, t), ...hint);
  } else {
    // Neither the read nor the cache left a file, so the decoded text is written now.
    lines.push(...(await saveLongText(text, saveTo, ctx)));
  }
  exchange.log({ contentLen: bytes, mime: mimeBase(contentType) });
  return { isError: !res.ok, lines };
}

/**
 * Saves the decoded text, not the raw body, so the reported size is that of its UTF-8 form.
 * Without a target, or when writing fails, the text is shown cut to the output limit with a note,
 * and the fetch itself does not become an error.
 */
async function saveLongText(text: string, saveTo: FetchSaveTarget | undefined, ctx: ToolContext): Promise<string[]> {
  const unsaved = (message: string) => [
    truncateFetchOutput(text, ctx.t),
    ctx.t('builtin.fetchSaveFailed', { message }).trimEnd(),
  ];
  if (!saveTo) return unsaved('');
  try {
    const bytes = await writeFetchBytes(ctx, saveTo, [Buffer.from(text)]);
    return savedLongLines(text, mediaDisplayPath(ctx, saveTo.abs, bytes, saveTo.path).rel, bytes, ctx.t);
  } catch (error) {
    return unsaved(errorMessage(error));
  }
}
