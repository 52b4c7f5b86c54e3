/*
 * Turns a non-text response body into a saved file and a result section. A target path is worked
 * out first; when there is none, the body is discarded and only its type and announced size are
 * reported. Otherwise the body is streamed to disk under the exchange's signal and a size limit,
 * and the section names the saved path. Either way the caller's status lines open the section,
 * except for a limit or an abort, which is reported alone.
 */
import type { ToolContext } from '../../../agent/tools/context.ts';
import { errorMessage } from '../../../common/errors.ts';
import { humanSize } from '../../../common/human-size.ts';
import { freePath } from '../../../platform/foundation/free-path.ts';
import { discardBody } from '../../../platform/net/response-body.ts';
import { mediaDisplayPath } from '../../workspace/display-path.ts';
import { mimeBase } from '../body/content-type.ts';
import { claimName, fetchDownloadName, fetchSavePath } from '../body/file-names.ts';
import { FETCH_MAX_SAVE_BYTES, streamDownload } from '../body/reading.ts';
import { saveTargetFor } from '../body/saving.ts';
import type { Exchange } from './exchange.ts';
import { failedOutcome, type FetchOutcome } from './section.ts';

/**
 * A missing or unreadable header parses to NaN, which becomes 0, so an unknown length and an empty
 * body look the same here.
 */
function parseContentLength(headers: Headers): number {
  return parseInt(headers.get('content-length') ?? '', 10) || 0;
}

/**
 * A `save_to` containing a slash or backslash is taken as a path unchanged; a bare name is passed
 * through fetchSavePath. Only names derived from the address are claimed in `names`.
 */
function downloadPath({ spec: { save_to }, href, contentType }: Exchange, names: Set<string>): string {
  if (save_to && /[/\\]/.test(save_to)) return save_to;
  return fetchSavePath(save_to || claimName(fetchDownloadName(href, contentType), names));
}

/** The section for a body that is no text: it goes into a file. */
export async function downloadSection(
  exchange: Exchange,
  head: string[],
  names: Set<string>,
  ctx: ToolContext,
): Promise<FetchOutcome> {
  const { t } = ctx;
  const { spec, res, href, signal, log } = exchange;
  const mime = mimeBase(exchange.contentType);
  const wanted = saveTargetFor(ctx, downloadPath(exchange, names));
  // An error page is not the file that was asked for, and must not replace a good copy of it.
  const saveTo = wanted && !res.ok ? saveTargetFor(ctx, freePath(wanted.abs)) : wanted;
  if (!saveTo) {
    const contentLen = parseContentLength(res.headers);
    await discardBody(res);
    log({ contentLen, mime });
    const hint = t('builtin.fetchNonTextHint', { mime, size: humanSize(contentLen), url: href });
    return { isError: !res.ok, lines: [...head, '', hint] };
  }

  try {
    const total = await streamDownload(res, ctx, { signal, saveTo, maxBytes: FETCH_MAX_SAVE_BYTES });
    const { rel: path, file } = mediaDisplayPath(ctx, saveTo.abs, total, saveTo.path);
    const size = humanSize(total);
    log({ contentLen: total, mime });
    const sizeLine = spec.include_headers ? [`Size: ${size}`] : [];
    const lines = [...head, ...sizeLine, '', t('builtin.fetchDownloaded', { mime, size, path })];
    return { isError: !res.ok, lines, file };
  } catch (error) {
    // bodyFailure also writes the failure to the log, so it is called once, before either outcome
    // is built.
    const known = exchange.bodyFailure(error);
    if (known) return failedOutcome(known);
    return failedOutcome(...head, '', t('builtin.fetchDownloadFailed', { message: errorMessage(error) }));
  }
}
