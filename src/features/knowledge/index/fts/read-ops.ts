import { asList, asNumber, asText, parseJson } from '../../../../common/json.ts';
import type { Hit, SimilarEntry, TermCount } from '../../../../common/knowledge/records.ts';
import { confinedTo, type Connection, rowCount } from '../../sqlite/connection.ts';
import { indexedIds } from '../file-ops.ts';
import { type Allowing, fileBytes, type IndexFile } from '../files.ts';
import { bestEntries } from '../ranking.ts';
import { SIMILAR_QUERY_TERMS } from '../schema.ts';
import { matchExpr } from './match.ts';
import { pinyinExpand } from './pinyin-rewrite.ts';
import { byWeight, spreadOf } from './terms.ts';

const HIT_COLUMNS = 'id, chunk_idx AS chunkIdx, score, heading, offset, length';
const MATCHES = 'SELECT rowid AS chunk, -bm25(fts) AS score FROM fts WHERE fts MATCH ?';

function bestChunks(
  db: Connection,
  tokens: readonly string[],
  limit: number,
  allow: Allowing['allow'],
  except?: string,
): Hit[] {
  const match = matchExpr(tokens);
  if (!match) return [];
  // Only the chunks that make the cut are looked up, which for a common word is most of the saving.
  const select = (matches: string) =>
    `SELECT ${HIT_COLUMNS} FROM (${matches} ORDER BY score DESC LIMIT ?) CROSS JOIN chunks ON rowid = chunk ORDER BY score DESC`;
  const [allowed, params] = confinedTo('id', allow);
  // The plus signs keep FTS5 from running the query once for each row id.
  const among = allow ? `AND +rowid IN (SELECT rowid FROM chunks WHERE ${allowed})` : '';
  const others = 'AND +rowid NOT IN (SELECT rowid FROM chunks WHERE id = ?)';
  return except === undefined
    ? db.all(select(`${MATCHES} ${among}`), match, ...params, limit)
    : db.all(select(`${MATCHES} ${among} ${others}`), match, ...params, except, limit);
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
  'fts.search': ({ db }: IndexFile, { tokens, topK, allow }: Allowing & { tokens: readonly string[]; topK?: number }) =>
    bestChunks(db, tokens, rowCount(topK, 20), allow),

  'fts.similar'(file: IndexFile, { id, topK, allow }: Allowing & { id: string; topK?: number }): SimilarEntry[] {
    const wanted = rowCount(topK, 10);
    const scores = new Map<string, number>();
    for (const hit of bestChunks(file.db, distinctiveTerms(file, id), rowCount(8 * wanted, 1), allow, id)) {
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
