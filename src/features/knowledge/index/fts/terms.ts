import { type Connection, jsonList } from '../../sqlite/connection.ts';
import { ENTRY_KEYWORDS } from '../schema.ts';
import type { FtsRow } from './rows.ts';

export type TermPair = [term: string, count: number];

/** In how many of the `total` chunks each term occurs. */
export interface Spread {
  df: ReadonlyMap<string, number>;
  total: number;
}

export function dfOf(db: Connection, terms: Iterable<string>): Map<string, number> {
  const lookUp = 'SELECT term, doc FROM json_each(?) AS wanted CROSS JOIN fts_vocab ON term = wanted.value';
  return new Map(db.tuples<TermPair>(lookUp, jsonList(new Set(terms))));
}

/** Rarity dominates, so that boilerplate repeated many times cannot outweigh a name that occurs once. */
function termWeight(tf: number, df: number, total: number): number {
  return Math.log(1 + total / (df + 1)) * (1 + 0.3 * Math.log(Math.max(1, tf)));
}

/** The most distinctive first; equals keep their order. */
export function byWeight(counts: ReadonlyMap<string, number>, { df, total }: Spread): TermPair[] {
  return Array.from(counts, (pair) => ({ pair, weight: termWeight(pair[1], df.get(pair[0]) ?? 0, total) }))
    .sort((a, b) => b.weight - a.weight)
    .map(({ pair }) => pair);
}

export function entryKeywords(rows: FtsRow[]): TermPair[] {
  const counts = new Map<string, number>();
  for (const { kw } of rows) for (const [word, count] of kw) counts.set(word, (counts.get(word) ?? 0) + count);
  return [...counts].sort((a, b) => b[1] - a[1] || (a[0] < b[0] ? -1 : 1)).slice(0, ENTRY_KEYWORDS);
}

/** Replaces the keywords of entries. A word's count of entries is written once, however many of them share it. */
export function putTerms(db: Connection, keywordsById: Iterable<readonly [id: string, keywords: TermPair[]]>): void {
  const changes = new Map<string, number>();
  const change = (term: string, by: number) => changes.set(term, (changes.get(term) ?? 0) + by);
  for (const [id, keywords] of keywordsById) {
    for (const term of db.column('DELETE FROM entry_terms WHERE id = ? RETURNING term', id)) change(term, -1);
    for (const [term, tf] of keywords) {
      db.run('INSERT INTO entry_terms VALUES (?, ?, ?)', id, term, tf);
      change(term, 1);
    }
  }
  for (const [term, by] of changes) {
    if (by !== 0) db.run('INSERT INTO term_docs VALUES (?, ?) ON CONFLICT DO UPDATE SET docs = docs + ?2', term, by);
    if (by < 0) db.run('DELETE FROM term_docs WHERE term = ? AND docs <= 0', term);
  }
}
