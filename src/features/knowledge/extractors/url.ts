/*
 * Fetches a web address and turns what it finds into text for a knowledge entry. `extract` refuses
 * anything but a web URL, then `download` gets the page under a time and a size limit and hands
 * back the decoded text with its bare content type. That type, or the opening of the text when the
 * server declared none, decides between HTML, which is converted, and other text, which is kept as
 * it came. Either way the body follows a line naming its source.
 */
import { errorMessage } from '../../../common/errors.ts';
import type { JsonObject } from '../../../common/json.ts';
import { isWebUrl } from '../../../common/urls.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { guardedFetch } from '../../../platform/net/guarded-fetch.ts';
import { decodePage } from '../../../platform/net/page-charset.ts';
import { readBodyUpTo } from '../../../platform/net/response-body.ts';
import type { Extractor } from '../contracts.ts';
import { pageToMarkdown } from './page-markdown.ts';
import type { SourceContext } from './source-context.ts';
import { tooLarge } from './source-file.ts';

const FETCH_TIMEOUT_MS = 30_000;
const HEADERS = {
  accept: 'text/html,text/plain,application/json;q=0.9,*/*;q=0.5',
  'user-agent': 'Mozilla/5.0 Ostrel',
};

/** How a page begins whose server doesn't say what it is. */
const PAGE_START = /^\s*<(?:!doctype html|html)\b/i;

/** Without a declared type the bytes decide. */
const TEXT_TYPE = /^$|^text\/|[/+-](?:json|ndjson|xml|javascript|yaml|toml)$/;

/**
 * The checks run from cheap to costly: status and declared type need only the headers, so a
 * refused response is never read into memory.
 */
async function download(url: string, ctx: SourceContext): Promise<{ page: string; contentType: string }> {
  const { config, t, logger, security, fetchImpl } = ctx;
  const fetchFailed = (error: string) => new Error(t('knowledge.fetchFailed', { url, error }));
  // Logs and rethrows, for the request and the body alike. Returning `never` lets `.catch` keep
  // the type of a successful result.
  const networkFailure = (cause: unknown): never => {
    logger?.warn(EVENTS.fetch.error, { url, error: errorMessage(cause) });
    throw fetchFailed(errorMessage(cause));
  };

  const started = Date.now();
  logger?.info(EVENTS.fetch.request, { url, method: 'GET', source: 'knowledge.ingest' });
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(new Error(`timeout after ${FETCH_TIMEOUT_MS}ms`)), FETCH_TIMEOUT_MS);
  try {
    const guard = { config, t, logger, security: security ?? undefined, fetchImpl };
    const response = await guardedFetch(url, { headers: HEADERS, signal: abort.signal }, guard).catch(networkFailure);
    // The body gets as long again.
    timer.refresh();
    const declared = response.headers.get('content-type') ?? '';
    // `Text/HTML; charset=GBK` becomes `text/html`. The full header stays in `declared`, since
    // `decodePage` is given it too.
    const contentType = declared.replace(/;.*/s, '').trim().toLowerCase();
    logger?.info(EVENTS.fetch.response, { url, status: response.status, ms: Date.now() - started, contentType });

    const notText = () => new Error(t('knowledge.urlNotText', { url, type: contentType || '?' }));
    if (!response.ok) throw fetchFailed(`HTTP ${response.status}`);
    if (!TEXT_TYPE.test(contentType)) throw notText();
    const { maxFileBytes } = config.knowledge.ingest;
    const bytes = await readBodyUpTo(response, maxFileBytes).catch(networkFailure);
    if (!bytes) throw tooLarge(t, url, maxFileBytes);
    const page = decodePage(bytes, declared);
    // Looks at decoded text, not bytes, because UTF-16 has zero bytes in ordinary letters.
    if (page.slice(0, 8192).includes('\0')) throw notText();
    return { page, contentType };
  } finally {
    clearTimeout(timer);
    // Lets go of a body that was not read.
    abort.abort();
  }
}

export function createUrlExtractor(_spec: JsonObject, ctx: SourceContext): Extractor {
  return {
    kind: 'extractor',
    type: 'url',
    match: ({ modality }) => modality === 'url',
    async extract({ url = '' }) {
      if (!isWebUrl(url)) throw new Error(ctx.t('knowledge.badUrl', { url }));
      const { page, contentType } = await download(url, ctx);
      const result = (tool: string, body: string, title = '') => ({
        text: `${ctx.t('knowledge.sourceLine', { source: url })}\n\n${body}`,
        title: title || url,
        modality: 'url' as const,
        source: url,
        tool,
      });
      // A declared type wins: markup sent as `text/plain` is stored as it is.
      const isPage = contentType ? contentType.includes('html') : PAGE_START.test(page);
      if (!isPage) return result('fetch', page);

      const { htmlToText } = await import('../../../platform/net/html-text.ts');
      const { text, title } = htmlToText(page);
      // `htmlToText` has run by now because the title comes from it even when the Markdown is
      // used; its text serves when no Markdown comes back.
      const markdown = await pageToMarkdown(page, ctx);
      return markdown ? result('pandoc', markdown, title) : result('html', text, title);
    },
  };
}
