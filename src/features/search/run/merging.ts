import { topicWeight } from '../engines/topic-sites.ts';
import { hostAllowed } from '../hits/domains.ts';
import { sanitizeHit, type WebSearchHit } from '../hits/sanitizing.ts';
import type { Search, WebSearchRow } from './plan.ts';

/** Each address once, as first found, with all the engines and queries that found it. */
function distinctHits(rows: readonly WebSearchRow[], search: Search): WebSearchHit[] {
  const byUrl = new Map<string, WebSearchHit>();
  for (const { engine, query, hits } of rows) {
    for (const raw of hits) {
      const hit = sanitizeHit(raw, [engine], [query]);
      if (!hit || !hostAllowed(hit.site, search)) continue;
      const kept = byUrl.get(hit.url) ?? hit;
      byUrl.set(hit.url, kept);
      if (!kept.engines.includes(engine)) kept.engines.push(engine);
      if (!kept.queries?.includes(query)) kept.queries?.push(query);
      kept.snippet ||= hit.snippet;
    }
  }
  return [...byUrl.values()];
}

/** The usable hits of all rows: the topic's sites first, and the engines taking turns. */
export function mergeHits(rows: readonly WebSearchRow[], search: Search): WebSearchHit[] {
  const hits = distinctHits(rows, search);
  if (search.extraQueries.length === 0) for (const hit of hits) delete hit.queries;
  return [...Map.groupBy(hits, ({ engines }) => engines[0]).values()]
    .flatMap((group) => group.map((hit, turn) => ({ hit, turn, weight: topicWeight(search.topic, hit.site) })))
    .sort((a, b) => b.weight - a.weight || a.turn - b.turn)
    .map(({ hit }) => hit);
}
