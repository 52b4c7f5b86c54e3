/*
 * Answers one query from several bases at once. What the retrievers recall and what the name scan
 * finds become candidates, which are scored, sorted and cut to the limit before entry bodies are
 * loaded, so the cost of bodies follows the hits and not the candidates. The result names the mode
 * that really served; `degraded` is set when meaning was wanted, alone or within hybrid, and no
 * semantic list came back.
 */
import { clamp } from '../../../common/clamp.ts';
import { isOneOf } from '../../../common/json.ts';
import {
  SEARCH_MAX_TOP_N,
  SEARCH_MODES,
  type SearchFilter,
  type SearchResult,
} from '../../../common/knowledge/search.ts';
import { tokenize } from '../text/tokenize.ts';
import { gatherCandidates, scanNames } from './candidates.ts';
import { allowedIds } from './filter.ts';
import { buildHit, type Scored, scoreOf } from './hits.ts';
import { namesOf } from './names.ts';
import { recall, type SearchedBase } from './recall.ts';

const MIN_TOP_K = 10;
/** Hits further down show their summary, so that a long list does not load hundreds of bodies. */
const SNIPPET_BODY_LIMIT = 50;

export interface SearchPlan {
  kbs: SearchedBase[];
  query: string;
  mode?: string;
  filter?: SearchFilter | null;
  topN?: number;
  snippetChars?: number;
  snippet?: boolean;
}

/** One query over several bases. Where meaning cannot be had, keywords serve, and the result says so. */
export async function runSearch(plan: SearchPlan): Promise<SearchResult> {
  const { kbs, filter, topN, snippetChars = 300, snippet = true } = plan;
  const text = plan.query.trim();
  const query = { text, tokens: [...new Set(tokenize(text))] };
  const wanted = isOneOf(SEARCH_MODES, plan.mode) ? plan.mode : 'hybrid';
  // A missing, zero or NaN `topN` gives 8, while 0.5 floors to 0 and is raised to 1.
  const limit = clamp(Math.floor(topN || 8), 1, SEARCH_MAX_TOP_N);
  // A null `allow` means no filter and keeps the base; an empty set means that nothing can match,
  // so the base is left out.
  const bases = kbs
    .map((base) => ({ ...base, allow: filter ? allowedIds(base.store, filter) : null }))
    .filter(({ allow }) => allow?.size !== 0);

  // The names are scanned here while the retrievers work in their threads.
  const recalling = recall(bases, text, wanted, Math.max(MIN_TOP_K, 2 * limit));
  const scanned = scanNames(bases, text);
  const lists = await recalling;
  const served = new Set(lists.map(({ mode }) => mode));
  // The second run wants keywords, so it cannot come back here.
  if (wanted === 'semantic' && served.size === 0)
    return { ...(await runSearch({ ...plan, mode: 'keyword' })), degraded: true };

  const names = new Map(bases.map((base) => [base, namesOf(base.store)]));
  // A candidate without a meta record is dropped here, before the cut, so it takes no place among
  // the hits.
  const ranked = gatherCandidates(lists, scanned).flatMap((candidate): Scored[] => {
    const meta = names.get(candidate.base)?.metaOf(candidate.id);
    return meta ? [{ candidate, meta, score: scoreOf(candidate, meta, query) }] : [];
  });
  const best = ranked.sort((a, b) => b.score - a.score).slice(0, limit);
  const hits = best.map((scored, place) => {
    const entry = place < SNIPPET_BODY_LIMIT ? scored.candidate.base.store.getEntry(scored.meta.id) : null;
    return buildHit(scored, entry?.body ?? '', query, snippet ? snippetChars : 0);
  });

  if (!served.has('semantic')) return { hits, mode: 'keyword', degraded: wanted !== 'keyword' };
  return { hits, mode: served.has('keyword') ? 'hybrid' : 'semantic', degraded: false };
}
