/*
 * Turns the model's arguments into a checked Search, and a Search into the list of result pages to
 * read. readSearch throws on the first argument it refuses, so planJobs can rely on a usable
 * query, known engines and validated domains. WebSearchRow is the shape in which each outcome
 * travels on to logging, merging and output.
 */
import { asList, asText, isOneOf, type JsonObject } from '../../../common/json.ts';
import { chooseEngines, type Engine, type PageEngine } from '../engines/engine-choice.ts';
import { appendSiteOperators, buildSearchUrl } from '../engines/result-pages.ts';
import { type DomainFilter, validateDomainList } from '../hits/domains.ts';
import { clipCodePoints } from '../hits/fragments.ts';
import type { RawSerpHit } from '../hits/sanitizing.ts';
import { type SearchKind, TOPICS, TYPES } from '../search-kinds.ts';

/**
 * Counted in code points, so the cut does not split a surrogate pair.
 */
const QUERY_MAX = 200;
const GROUPS_MAX = 5;
const JOBS_MAX = 12;

/** The engines that take the extra queries, as far as they were chosen. */
const EXTRA_QUERY_ENGINES = ['bing', 'baidu', 'so360'] as const;

/** The checked arguments of one call. */
export interface Search extends SearchKind, DomainFilter {
  query: string;
  extraQueries: string[];
  engines: Engine[];
}

/** One result page to read. */
export interface WebSearchJob extends SearchKind {
  engine: PageEngine;
  /** Without site operators. */
  query: string;
  url: string;
}

/** What became of one job, or of the gateway's search. */
export interface WebSearchRow {
  engine: Engine;
  query: string;
  url: string;
  path: 'fetch' | 'browser' | 'api';
  ok: boolean;
  error: string;
  hits: RawSerpHit[];
  status: number;
  ms: number;
}

/**
 * The main query comes first and must have two characters after trimming. Extra groups are cut to
 * five before cleaning, then short ones, repeats and copies of the main query are dropped, so
 * fewer than five may remain.
 */
function collectQueries({ query, query_keyword_groups: groups }: JsonObject): [string, ...string[]] {
  const clean = (value: unknown) => clipCodePoints(asText(value).trim(), QUERY_MAX);
  const main = clean(query);
  if (main.length < 2) throw new Error('query required (min 2 chars)');
  const extra = asList(groups).slice(0, GROUPS_MAX).map(clean);
  return [main, ...new Set(extra.filter((text) => text.length >= 2 && text !== main))];
}

/** Throws with a message for the model. */
export function readSearch(args: JsonObject, configured: readonly unknown[]): Search {
  // An unknown type quietly becomes 'web', whereas an unknown topic is refused below. A missing or
  // empty topic counts as 'general'.
  const type = isOneOf(TYPES, args.type) ? args.type : 'web';
  const topic = args.topic || 'general';
  if (!isOneOf(TOPICS, topic)) throw new Error(`unknown topic: ${asText(topic)}`);
  const [query, ...extraQueries] = collectQueries(args);
  return {
    type,
    topic,
    query,
    extraQueries,
    engines: chooseEngines(args.engines, { type, topic, query, configured }),
    allowed: validateDomainList(args.allowed_domains, 'allowed_domains'),
    blocked: validateDomainList(args.blocked_domains, 'blocked_domains'),
  };
}

/** The main query for every engine, then the extra queries for as long as there is room. */
export function planJobs(search: Search): WebSearchJob[] {
  const { type, topic, engines, extraQueries } = search;
  function jobs(chosen: readonly Engine[], query: string): WebSearchJob[] {
    // deepseek is searched through the gateway and has no result page, so it yields no job.
    return chosen
      .filter((engine) => engine !== 'deepseek')
      .map((engine) => {
        // The operators go into the address alone. The job keeps the plain query, which is what
        // the hits are later labelled with.
        const url = buildSearchUrl(engine, appendSiteOperators(query, engine, search), search);
        return { engine, query, url, type, topic };
      });
  }
  // If none of the preferred engines was chosen, all chosen ones take the extra queries, as with
  // duckduckgo alone.
  const preferred = EXTRA_QUERY_ENGINES.filter((engine) => engines.includes(engine));
  const pool = preferred.length > 0 ? preferred : engines;
  // bing gets all the extra queries before the others get any. The others then share each query in
  // turn, and the final cut falls on the end of that list.
  const first = pool.filter((engine) => engine === 'bing');
  const others = pool.filter((engine) => engine !== 'bing');
  return [
    ...jobs(engines, search.query),
    ...extraQueries.flatMap((query) => jobs(first, query)),
    ...extraQueries.flatMap((query) => jobs(others, query)),
  ].slice(0, JOBS_MAX);
}
