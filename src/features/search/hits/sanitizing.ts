import { isPrivateHost } from '../../../platform/net/private-host.ts';
import { hostMatches, normalizeHost } from './domains.ts';
import { clipSnippet, clipTitle } from './fragments.ts';

export const GOOGLE_AD_HOST = 'googleadservices.com';
export const SO360_AD_HOST = 'e.so.com';
const DOUBLECLICK = 'doubleclick.net';

const AD_HOSTS = new Set([
  GOOGLE_AD_HOST,
  `www.${GOOGLE_AD_HOST}`,
  DOUBLECLICK,
  `www.${DOUBLECLICK}`,
  SO360_AD_HOST,
  'e.baidu.com',
  'cpro.baidu.com',
  'pos.baidu.com',
]);

/** The page on an engine's own site through which its advertisements are clicked. */
const AD_PATHS = new Map([
  ['duckduckgo.com', '/y.js'],
  ['baidu.com', '/baidu.php'],
]);

/** One result as an engine gave it. */
export interface RawSerpHit {
  title: string;
  url: string;
  snippet: string;
  imageUrl?: string;
  thumbUrl?: string;
}

/** One result as the model sees it. */
export interface WebSearchHit extends RawSerpHit {
  site: string;
  /** The engines and the queries that found it. `queries` is left out of a search with only one. */
  engines: string[];
  queries?: string[];
}

function isAdLandingUrl({ hostname, pathname, searchParams }: URL): boolean {
  if (AD_HOSTS.has(hostname) || hostMatches(hostname, DOUBLECLICK)) return true;
  const adPath = AD_PATHS.get(normalizeHost(hostname));
  if (adPath && pathname.toLowerCase().includes(adPath)) return true;
  return searchParams.has('ad_domain') || searchParams.has('ad_provider');
}

/** The address without fragment and tracking parameters; null for one that must not be shown. */
export function normalizeResultUrl(raw: string): { url: string; site: string } | null {
  const url = URL.parse(raw.trim());
  if (!url || (url.protocol !== 'http:' && url.protocol !== 'https:')) return null;
  if (url.username || url.password || isPrivateHost(url.hostname) || isAdLandingUrl(url)) return null;
  url.hash = '';
  const kept = [...url.searchParams].filter(([name]) => !/^utm_/i.test(name));
  if (kept.length < url.searchParams.size) url.search = new URLSearchParams(kept).toString();
  return { url: url.href, site: normalizeHost(url.hostname) };
}

/** Null drops the hit. A picture's address that must not be shown costs the hit only that address. */
export function sanitizeHit(raw: RawSerpHit, engines: string[] = [], queries: string[] = []): WebSearchHit | null {
  const address = normalizeResultUrl(raw.url);
  const title = address && clipTitle(raw.title || address.site);
  if (!address || !title) return null;
  const { url, site } = address;
  const hit: WebSearchHit = { title, url, snippet: clipSnippet(raw.snippet), site, engines, queries };
  for (const field of ['imageUrl', 'thumbUrl'] as const) {
    const picture = normalizeResultUrl(raw[field] ?? '');
    if (picture) hit[field] = picture.url;
  }
  return hit;
}
