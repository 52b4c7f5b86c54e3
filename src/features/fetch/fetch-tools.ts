/*
 * Declares the fetch and fetch_links tools and the titles that describe their calls. Importing the
 * module registers the titles at once, while the tools are built later, when a translator is at
 * hand. The handlers are loaded only when a tool is run.
 */
import { defineTool } from '../../agent/tools/tool.ts';
import { asRecord, asText, type JsonObject } from '../../common/json.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import { fetchLinksParameters, fetchParameters } from './fetch-parameters.ts';

/**
 * The first list present wins, even an empty one: requests before urls, and urls before the single
 * url.
 */
function fetchedUrls({ requests, urls, url }: JsonObject): unknown[] {
  if (Array.isArray(requests)) return requests.map((request) => asRecord(request).url);
  return Array.isArray(urls) ? urls : [url];
}

/**
 * Names the first two addresses and counts the rest: five addresses give two and " (+3)". With
 * none, an ellipsis stands in.
 */
function fetchTitle(args: JsonObject, t: Translate): string {
  const urls = fetchedUrls(args).map(asText).filter(Boolean);
  return t('tools.describeFetch', {
    urls: urls.slice(0, 2).join(', ') || '...',
    extra: urls.length > 2 ? ` (+${urls.length - 2})` : '',
  });
}

defineTraits('fetch', { title: fetchTitle, describe: fetchTitle });

/** Needs no approval: it reaches no private address, and a save that would need one is not made. */
export const createFetchTool = (t: Translate) =>
  defineTool({
    name: 'fetch',
    description: t('builtin.fetchDescription'),
    parameters: fetchParameters(t),
    danger: 'safe',
    // Imported on the first call, so that declaring the tool does not load the request code; later
    // calls get the same module.
    handler: async (args, ctx) => (await import('./request/handler.ts')).runFetch(args, ctx),
  });

/**
 * Either way of asking to follow links adds the same note to the title.
 */
function linksTitle({ url, follow, action }: JsonObject, t: Translate): string {
  return t('tools.describeFetchLinks', {
    url: asText(url) || '...',
    follow: follow === true || action === 'follow' ? t('tools.describeFetchLinksFollow') : '',
  });
}

defineTraits('fetch_links', { title: linksTitle, describe: linksTitle });

export const createFetchLinksTool = (t: Translate) =>
  defineTool({
    name: 'fetch_links',
    description: t('builtin.fetchLinksDescription'),
    parameters: fetchLinksParameters(t),
    danger: 'safe',
    handler: async (args, ctx) => (await import('./links/handler.ts')).runFetchLinks(args, ctx),
  });
