import { KIB } from '../../../common/human-size.ts';
import { type DomainFilter, hostMatches } from '../hits/domains.ts';
import type { SearchKind } from '../search-kinds.ts';
import type { Engine, PageEngine } from './engine-choice.ts';

type Vertical = 'web' | 'images' | 'news' | 'academic';

/** The address of each kind of result page that an engine has; "{}" stands for the query. */
const RESULT_PAGES: Record<PageEngine, { web: string } & Partial<Record<Vertical, string>>> = {
  bing: {
    web: 'www.bing.com/search?q={}',
    images: 'www.bing.com/images/search?q={}',
    academic: 'www.bing.com/academic/search?q={}',
  },
  baidu: { web: 'www.baidu.com/s?wd={}&ie=utf-8', news: 'www.baidu.com/s?wd={}&tn=news&ie=utf-8' },
  so360: { web: 'www.so.com/s?q={}' },
  duckduckgo: { web: 'html.duckduckgo.com/html/?q={}' },
  sogou: {
    web: 'www.sogou.com/web?query={}',
    images: 'pic.sogou.com/pics?query={}',
    news: 'news.sogou.com/news?query={}',
  },
  google: { web: 'www.google.com/search?q={}&hl=en' },
  brave: { web: 'search.brave.com/search?q={}' },
};

/** Where a result page may be served from. A www host stands for its whole domain. */
const HOST_FAMILIES: Record<PageEngine, readonly string[]> = {
  bing: ['bing.com', 'www.bing.com', 'cn.bing.com'],
  duckduckgo: ['html.duckduckgo.com', 'lite.duckduckgo.com'],
  baidu: ['www.baidu.com'],
  so360: ['www.so.com'],
  sogou: ['www.sogou.com', 'news.sogou.com', 'pic.sogou.com'],
  google: ['www.google.com', 'www.google.com.hk'],
  brave: ['search.brave.com'],
};

/** How much of a page is read: about as far as its results reach. */
const MAX_BYTES: Record<PageEngine, number> = {
  bing: 200 * KIB,
  duckduckgo: 80 * KIB,
  baidu: Math.ceil(1.2 * KIB * KIB),
  so360: 600 * KIB,
  sogou: 600 * KIB,
  google: 200 * KIB,
  brave: 200 * KIB,
};

/** The engines that understand "OR" and "-site:". */
const BOOLEAN_OPERATORS: ReadonlySet<Engine> = new Set(['bing', 'duckduckgo', 'deepseek']);
const OPERATORS_MAX = 3;

function engineVertical(engine: PageEngine, { type, topic }: SearchKind): Vertical {
  const wanted = type === 'images' ? type : topic === 'news' || topic === 'academic' ? topic : 'web';
  return wanted in RESULT_PAGES[engine] ? wanted : 'web';
}

export function buildSearchUrl(engine: PageEngine, query: string, kind: SearchKind): string {
  const pages = RESULT_PAGES[engine];
  const page = pages[engineVertical(engine, kind)] ?? pages.web;
  return `https://${page.replace('{}', encodeURIComponent(query.toWellFormed()))}`;
}

/** Tells the engine as much of the domain filter as it can use. The hits are filtered afterwards in any case. */
export function appendSiteOperators(query: string, engine: Engine, { allowed, blocked }: DomainFilter): string {
  const most = BOOLEAN_OPERATORS.has(engine) ? OPERATORS_MAX : 0;
  const within = allowed.length <= Math.max(1, most) ? allowed.map((host) => `site:${host}`).join(' OR ') : '';
  const outside = blocked.length <= most ? blocked.map((host) => `-site:${host}`) : [];
  return [query, within, ...outside].filter(Boolean).join(' ');
}

export function hostInFamily(engine: PageEngine, host: string): boolean {
  return HOST_FAMILIES[engine].some((entry) => hostMatches(host, entry));
}

export function maxBytesFor(engine: PageEngine, type: SearchKind['type']): number {
  return engine === 'bing' && type === 'images' ? 400 * KIB : MAX_BYTES[engine];
}

export function refererFor(engine: PageEngine): string | undefined {
  return engine === 'sogou' ? 'https://www.sogou.com/' : undefined;
}

/** Empty for an address that does not parse. */
export function hostOf(url: string): string {
  return URL.parse(url)?.hostname ?? '';
}
