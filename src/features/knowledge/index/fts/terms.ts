import { type Connection, jsonList } from '../../sqlite/connection.ts';
import { ENTRY_KEYWORDS } from '../schema.ts';
import type { IndexFile } from '../files.ts';
import type { FtsRow } from './rows.ts';
import { TermSieve } from './term-sieve.ts';

export type TermPair = [term: string, count: number];

/** In how many of the `total` chunks a term occurs. */
export interface Spread {
  df: (term: string) => number;
  total: number;
}

/** In a smaller index a look-up is cheap, and a single entry makes a difference. */
export const LARGE_INDEX = 1000;
const KEPT_TERMS = 100_000;

/**
 * A look-up reads all the places of a term, which would make each batch of an import dearer than the one before. So in a
 * large index the share of chunks that a term was found in is kept, and hardly changes.
 */
export function spreadOf({ db, shares, sieve }: IndexFile, terms: Iterable<string>): Spread {
  const total = db.count('chunks') || 1;
  if (total < LARGE_INDEX || shares.size > KEPT_TERMS) shares.clear();
  const isUnknown = (term: string) => !shares.has(term) && sieve?.count(term) === undefined;
  const unknown = [...new Set(terms)].filter(isUnknown);
  const lookUp = 'SELECT value, coalesce(doc, 0) FROM json_each(?) LEFT JOIN fts_vocab ON term = value';
  for (const [term, count] of db.tuples<TermPair>(lookUp, jsonList(unknown))) shares.set(term, count / total);
  return { df: (term) => (shares.get(term) ?? 0) * total || (sieve?.count(term) ?? 0), total };
}

/** An index that grows large by an import has its terms sieved from the start. */
export function sieveTerms(file: IndexFile): void {
  if (file.sieve || file.db.count('chunks') >= LARGE_INDEX) return;
  const sieve = new TermSieve();
  for (const [term, count] of file.db.tuples<TermPair>('SELECT term, doc FROM fts_vocab')) {
    for (let chunk = 0; chunk < Math.min(count, 2); chunk++) sieve.add(term);
  }
  file.sieve = sieve;
}

/** Rarity dominates, so that boilerplate repeated many times cannot outweigh a name that occurs once. */
function termWeight(tf: number, df: number, total: number): number {
  return Math.log(1 + total / (df + 1)) * (1 + 0.3 * Math.log(Math.max(1, tf)));
}

/** The most distinctive first; equals keep their order. */
export function byWeight(counts: ReadonlyMap<string, number>, { df, total }: Spread): TermPair[] {
  return Array.from(counts, (pair) => ({ pair, weight: termWeight(pair[1], df(pair[0]), total) }))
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
