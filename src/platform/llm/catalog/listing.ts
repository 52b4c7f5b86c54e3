/*
 * Asks a provider over HTTP for its model listing and gives back either chat model ids or full
 * catalogue entries. Both exported functions go through `fetchListing`, which takes URL and
 * headers from `modelsRequest` and runs the request under a deadline. The parsers of `entries.ts`
 * then turn the parsed JSON into ids or entries. Nothing is kept between calls.
 */
import type { ModelCatalogEntry } from '../../../common/model-catalog.ts';
import { readText } from '../../net/response-body.ts';
import { withDeadline } from '../deadline.ts';
import { ensureOk, LLM_APP_HEADERS, withoutTrailingSlash, type ProviderEndpoint } from '../http.ts';
import { anthropicBase, anthropicHeaders } from '../providers/anthropic-endpoint.ts';
import { filterChatModels, parseAnthropicModels, parseModelEntries, parseOpenAIModels } from './entries.ts';

/** A provider whose key is already resolved. */
export interface ListedProvider extends ProviderEndpoint {
  type?: string;
}

export interface ListingOptions {
  timeoutMs?: number;
  signal?: AbortSignal;
  fetchImpl?: typeof fetch;
}

/**
 * For `anthropic`, `subpath` is ignored and a missing `baseURL` is not refused here.
 */
function modelsRequest(provider: ListedProvider, subpath: string): { url: string; headers: Record<string, string> } {
  if (!provider.apiKey) throw new Error('missing apiKey');
  if (provider.type === 'anthropic') {
    return { url: `${anthropicBase(provider)}/v1/models?limit=100`, headers: anthropicHeaders(provider) };
  }
  const base = withoutTrailingSlash(provider.baseURL);
  if (!base) throw new Error('missing baseURL');
  return { url: base + subpath, headers: { Authorization: `Bearer ${provider.apiKey}` } };
}

async function fetchListing(
  provider: ListedProvider,
  subpath: string,
  { timeoutMs = 8000, signal: callerSignal, fetchImpl = fetch }: ListingOptions = {},
): Promise<unknown> {
  // Done before the deadline starts, so a missing key or base URL rejects without a request.
  const { url, headers } = modelsRequest(provider, subpath);
  return withDeadline(timeoutMs, callerSignal, async (signal) => {
    const response = await fetchImpl(url, { headers: { ...LLM_APP_HEADERS, ...headers }, signal });
    return JSON.parse(await readText(await ensureOk(response, 200)));
  });
}

/** The ids of the provider's chat models, newest first. */
export async function fetchProviderModels(provider: ListedProvider, options?: ListingOptions): Promise<string[]> {
  const parse = provider.type === 'anthropic' ? parseAnthropicModels : parseOpenAIModels;
  return filterChatModels(parse(await fetchListing(provider, '/models', options)));
}

/** Every model of the provider, media models included. */
export async function fetchProviderCatalog(
  provider: ListedProvider,
  options?: ListingOptions,
): Promise<ModelCatalogEntry[]> {
  const entries = parseModelEntries(await fetchListing(provider, '/models', options));
  // `modelsRequest` ignores the video path for this type, so a second request would only fetch the
  // same list again.
  if (provider.type === 'anthropic') return entries;

  // Most providers have no listing of video models.
  const videoListing = await fetchListing(provider, '/videos/models', options).catch(() => null);
  // An id in both listings keeps its entry from the main one.
  const listed = new Set(entries.map(({ id }) => id));
  const videos = parseModelEntries(videoListing).filter(({ id }) => !listed.has(id));
  // An entry that names its output modalities keeps them.
  for (const video of videos) if (video.output.length === 0) video.output.push('video');
  return [...entries, ...videos];
}
