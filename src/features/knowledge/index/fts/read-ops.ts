import { asList, asNumber, asText, parseJson } from '../../../../common/json.ts';
import type { Hit, SimilarEntry, TermCount } from '../../../../common/knowledge/records.ts';
import { confinedTo, type Connection, rowCount } from '../../sqlite/connection.ts';
import { indexedIds } from '../file-ops.ts';
import { type Allowing, fileBytes, type IndexFile } from '../files.ts';
import { dockeyOf } from '../entry-text.ts';
import { bestEntries } from '../ranking.ts';
import { SIMILAR_QUERY_TERMS } from '../schema.ts';
import { matchExpr } from './match.ts';
import { pinyinExpand } from './pinyin-rewrite.ts';
import { byWeight, LARGE_INDEX, spreadOf } from './terms.ts';

const HIT_COLUMNS = 'id, chunk_idx AS chunkIdx, score, heading, offset, length';
const NEWEST_SCORED = 1000;
const MATCHES = 'SELECT rowid AS chunk, -bm25(fts) AS score FROM fts WHERE fts MATCH ?';

interface Scope extends Allowing {
  /** An entry to leave out. */
  except?: string;
  /** Only as many of the latest matches are scored. */
  newest?: number;
}

function bestChunks(
  db: Connection,
  tokens: readonly string[],
  limit: number,
  { allow, except, newest }: Scope = {},
): Hit[] {
  const match = matchExpr(tokens);
  if (!match) return [];
  const [allowed, params] = confinedTo('id', allow);
  // The plus signs keep FTS5 from running the query once for each row id.
  const among = allow ? `AND +rowid IN (SELECT rowid FROM chunks WHERE ${allowed})` : '';
  const others = except === undefined ? '' : 'AND +rowid NOT IN (SELECT rowid FROM chunks WHERE id = ?)';
  const matches = `${MATCHES} ${among} ${others} ${newest ? `ORDER BY rowid DESC LIMIT ${newest}` : ''}`;
  // Only the chunks that make the cut are looked up, which for a common word is most of the saving.
  return db.all(
    `SELECT ${HIT_COLUMNS} FROM (SELECT * FROM (${matches}) ORDER BY score DESC LIMIT ?)
     CROSS JOIN chunks ON rowid = chunk ORDER BY score DESC`,
    match,
    ...params,
    ...(except === undefined ? [] : [except]),
    limit,
  );
}

/** The few terms that set an entry apart. More would have the scoring sweep the whole index. */
function distinctiveTerms(file: IndexFile, id: string): string[] {
  const counts = new Map<string, number>();
  for (const stored of file.db.column('SELECT top_terms FROM chunks WHERE id = ? ORDER BY chunk_idx', id)) {
    for (const [term, tf] of asList(parseJson(stored)).map(asList)) {
      counts.set(asText(term), (counts.get(asText(term)) ?? 0) + (asNumber(tf) || 1));
    }
  }
  const spread = spreadOf(file, counts.keys());
  const terms = byWeight(counts, spread).map(([term]) => term);
  const rare = terms.filter((term) => spread.df(term) <= Math.max(2, Math.floor(spread.total / 2)));
  return rare.length > 0 ? rare.slice(0, SIMILAR_QUERY_TERMS) : terms.slice(0, 4);
}

/** The words that most entries have among their keywords. */
function topTerms({ db }: IndexFile, { limit, allow }: Allowing & { limit?: number }): TermCount[] {
  const [allowed, params] = confinedTo('id', allow);
  const counts = allow
    ? `SELECT term, count(*) AS count FROM entry_terms WHERE ${allowed} GROUP BY term`
    : 'SELECT term, docs AS count FROM term_docs';
  return db.all(`${counts} ORDER BY count DESC, term LIMIT ?`, ...params, rowCount(limit, 80));
}

export const ftsReadOps = {
  /** Words that most chunks hold tell nothing of them, and would have them all scored: in a large index they come last. */
  'fts.search'(file: IndexFile, { tokens, topK, allow }: Allowing & { tokens: readonly string[]; topK?: number }) {
    const wanted = rowCount(topK, 20);
    const { df, total } = spreadOf(file, tokens);
    const { telling = [], common = [] } = Object.groupBy(tokens, (token) =>
      total >= LARGE_INDEX && df(token) > total / 2 ? 'common' : 'telling',
    );
    const hits = bestChunks(file.db, telling, wanted, { allow });
    if (hits.length === wanted || common.length === 0) return hits;
    const known = new Set(hits.map(({ id, chunkIdx }) => dockeyOf(id, chunkIdx ?? 0)));
    const more = bestChunks(file.db, common, wanted, { allow, newest: NEWEST_SCORED });
    return [...hits, ...more.filter(({ id, chunkIdx }) => !known.has(dockeyOf(id, chunkIdx ?? 0)))].slice(0, wanted);
  },

  'fts.similar'(file: IndexFile, { id, topK, allow }: Allowing & { id: string; topK?: number }): SimilarEntry[] {
    const wanted = rowCount(topK, 10);
    const scores = new Map<string, number>();
    for (const hit of bestChunks(file.db, distinctiveTerms(file, id), rowCount(8 * wanted, 1), { allow, except: id })) {
      scores.set(hit.id, (scores.get(hit.id) ?? 0) + hit.score);
    }
    return bestEntries(scores, wanted);
  },

  'fts.topTerms': topTerms,

  'fts.stats'(file: IndexFile, { topTerms: limit = 120, allow }: Allowing & { topTerms?: number }) {
    const [allowed, params] = confinedTo('id', allow);
    return {
      chunks: file.db.count(`chunks WHERE ${allowed}`, ...params),
      entries: file.db.count(`entry_index WHERE ${allowed}`, ...params),
      topTerms: topTerms(file, { limit, allow }),
      fileBytes: fileBytes(file),
    };
  },

  'fts.indexedIds': indexedIds,
  'fts.hasEntry': ({ db }: IndexFile, { id }: { id: string }) => db.has('entry_index WHERE id = ?', id),
  'fts.pinyinExpand': pinyinExpand,
};
