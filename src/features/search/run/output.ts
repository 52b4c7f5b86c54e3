/*
 * Renders a finished search as text: a head with the title, the engines, the filter and a note,
 * then a numbered block for each hit. Empty head lines are dropped, and a blank line separates the
 * blocks.
 */
import type { WebSearchHit } from '../hits/sanitizing.ts';
import type { Search, WebSearchRow } from './plan.ts';

const INDENT = '    ';

/** How many results each engine gave, or why it gave none. */
function enginesLine(rows: readonly WebSearchRow[]): string {
  const [answered, failed]: [string[], string[]] = [[], []];
  // An engine may have several rows, one per query, and a single ok row counts it as answered. The
  // number adds up raw hits before merging, so "bing 4, deepseek 2" can stand above 4 results.
  for (const [engine, own] of Map.groupBy(rows, (row) => row.engine)) {
    // Of several failures the last one with a message is shown.
    if (own.some(({ ok }) => ok)) answered.push(`${engine} ${own.flatMap(({ hits }) => hits).length}`);
    else failed.push(`${engine} ${own.findLast(({ error }) => error)?.error ?? 'fail'}`);
  }
  return `ok: ${answered.join(', ') || '—'} · fail: ${failed.join(', ') || '—'}`;
}

function filterLine({ allowed, blocked }: Search): string {
  const lists = Object.entries({ allowed, blocked }).filter(([, hosts]) => hosts.length > 0);
  return lists.length > 0 ? `filter: ${lists.map(([name, hosts]) => `${name}=${hosts.join(',')}`).join(' ')}` : '';
}

function hitBlock({ title, url, site, engines, queries, imageUrl, thumbUrl, snippet }: WebSearchHit, index: number) {
  const lines = [
    `[${index + 1}] ${title}`,
    `url: ${url}`,
    `source: ${site} · ${engines.join(', ')}`,
    queries && `queries: ${queries.join(' | ')}`,
    imageUrl && `image: ${imageUrl}`,
    thumbUrl && `thumb: ${thumbUrl}`,
    snippet,
  ];
  // Absent fields vanish here, and the join indents every field after the title.
  return lines.filter(Boolean).join(`\n${INDENT}`);
}

export function renderSearch(
  search: Search,
  { rows, hits, note, ms }: { rows: readonly WebSearchRow[]; hits: WebSearchHit[]; note: string; ms: number },
): string {
  const title = `web_search · topic=${search.topic} · ${search.engines.join(',')} · ${hits.length} results · ${ms}ms`;
  const head = [title, enginesLine(rows), filterLine(search), note].filter(Boolean).join('\n');
  return [head, ...hits.map(hitBlock)].join('\n\n').trim();
}
