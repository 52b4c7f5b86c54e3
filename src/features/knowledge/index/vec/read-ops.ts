import { setImmediate as yieldLoop } from 'node:timers/promises';
import type { Hit, SimilarEntry } from '../../../../common/knowledge/records.ts';
import { confinedTo, type Connection, rowCount } from '../../sqlite/connection.ts';
import { indexedIds } from '../file-ops.ts';
import { type Allowing, fileBytes, type IndexFile } from '../files.ts';
import { best, bestEntries } from '../ranking.ts';

/** Only vectors of one model can be compared. */
export interface Scope extends Allowing {
  model?: string;
}

const BATCH_ROWS = 2000;

/** A view, not a copy: SQLite hands out each blob in a buffer of its own. */
const floats = (blob: Uint8Array) => new Float32Array(blob.buffer, blob.byteOffset, blob.byteLength >> 2);

/** For vectors of unit length, their cosine. Four sums, so that each addition need not wait for the one before. */
function dot(a: Float32Array, b: Float32Array): number {
  const length = Math.min(a.length, b.length);
  let [i, s0, s1, s2, s3] = [0, 0, 0, 0, 0];
  for (; i + 3 < length; i += 4) {
    s0 += a[i]! * b[i]!;
    s1 += a[i + 1]! * b[i + 1]!;
    s2 += a[i + 2]! * b[i + 2]!;
    s3 += a[i + 3]! * b[i + 3]!;
  }
  for (; i < length; i++) s0 += a[i]! * b[i]!;
  return s0 + s1 + s2 + s3;
}

/** Visits every vector in scope, letting other requests run between batches. */
async function scanVectors(
  db: Connection,
  { model = '', allow }: Scope,
  dims: number,
  visit: (vector: Float32Array, id: string, rowid: number) => void,
): Promise<void> {
  const allowed = allow && new Set(allow);
  for (let after = 0; ; await yieldLoop()) {
    const rows = db.tuples<[number, string, Uint8Array]>(
      `SELECT rowid, id, vec FROM vectors WHERE model = ? AND dims = ? AND rowid > ? ORDER BY rowid LIMIT ${BATCH_ROWS}`,
      [model, dims, after],
    );
    for (const [rowid, id, blob] of rows) {
      if (!allowed || allowed.has(id)) visit(floats(blob), id, rowid);
      after = rowid;
    }
    if (rows.length < BATCH_ROWS) return;
  }
}

async function search({ db }: IndexFile, request: Scope & { query: Float32Array; topK?: number }): Promise<Hit[]> {
  const { query } = request;
  const wanted = rowCount(request.topK, 20);
  let hits: Hit[] = [];
  let floor = -Infinity;
  await scanVectors(db, request, query.length, (vector, id, rowid) => {
    const score = dot(query, vector);
    if (!(score > floor)) return;
    // Read only for the few rows that are in the running.
    const place = db.get<Omit<Hit, 'id' | 'score'>>(
      'SELECT chunk_idx AS chunkIdx, heading, offset, length FROM vectors WHERE rowid = ?',
      rowid,
    );
    if (!place || hits.push({ id, score, ...place }) <= 8 * wanted) return;
    hits = best(hits, wanted);
    floor = hits.at(-1)?.score ?? floor;
  });
  return best(hits, wanted);
}

/** Scores each other entry by the closest pair of one of its chunks and one of this entry's. */
async function similar({ db }: IndexFile, request: Scope & { id: string; topK?: number }): Promise<SimilarEntry[]> {
  const { id, model = '' } = request;
  const stored = db.column<Uint8Array>('SELECT vec FROM vectors WHERE id = ? AND +model = ?', id, model).map(floats);
  const dims = stored[0]?.length;
  if (!dims) return [];
  const own = stored.filter((vector) => vector.length === dims);
  const scores = new Map<string, number>();
  await scanVectors(db, request, dims, (vector, other) => {
    if (other === id) return;
    for (const mine of own) {
      const score = dot(mine, vector);
      if (score > (scores.get(other) ?? 0)) scores.set(other, score);
    }
  });
  return bestEntries(scores, rowCount(request.topK, 10));
}

function stats(file: IndexFile, { model = '', dims = 0, allow }: Scope & { dims?: number }) {
  const { db } = file;
  const [allowed, ids] = confinedTo('id', allow);
  const current = `vectors WHERE ${allowed} AND ? IN ('', model)`;
  const chunks = db.count(current, ...ids, model);
  return {
    chunks,
    entries: db.count(`(SELECT DISTINCT id FROM ${current})`, ...ids, model),
    pending: db.count(`pending WHERE ${allowed}`, ...ids),
    staleSegments: db.count(`vectors WHERE ${allowed}`, ...ids) - chunks,
    model,
    dims: dims > 0 ? dims : (db.value<number>('SELECT dims FROM vectors LIMIT 1') ?? 0),
    fileBytes: fileBytes(file),
  };
}

export const vecReadOps = {
  'vec.search': search,
  'vec.similar': similar,
  'vec.indexedIds': indexedIds,
  'vec.hasEntry': ({ db }: IndexFile, { id }: { id: string }) =>
    db.has('vectors WHERE id = ?', id) || db.has('pending WHERE id = ?', id),
  'vec.stats': stats,

  /** What a search must know first, without the pass over all vectors that the statistics take. */
  'vec.backlog': ({ db }: IndexFile, { model = '' }: Scope) => ({
    pending: db.count('pending'),
    searchable: db.has('vectors WHERE model = ?', model),
  }),
};
