// A chunk is queued here, taken and embedded by the retriever, and leaves the queue only when its vector is stored.
import { setImmediate as yieldLoop } from 'node:timers/promises';
import { nowIso } from '../../../../common/time.ts';
import { sha256Hex } from '../../../../platform/foundation/digest.ts';
import { type Connection, jsonList, LIST, rowCount } from '../../sqlite/connection.ts';
import type { Chunk } from '../../text/chunk.ts';
import { type ChunkOptions, dockeyOf, entryChunks, headText, type IndexedEntry } from '../entry-text.ts';
import { checkpoint } from '../file-ops.ts';
import type { IndexFile } from '../files.ts';

export interface PendingChunk {
  dockey: string;
  id: string;
  chunkIdx: number;
  /** Of the text. */
  hash: string;
  heading: string;
  offset: number;
  length: number;
  text: string;
}

export interface IndexRequest {
  entries: IndexedEntry[];
  options?: ChunkOptions;
  /** The model in use, when there is one: a vector of another does not count as the chunk's embedding. */
  model?: string;
}

export interface VectorBatch {
  rows: Pick<PendingChunk, 'dockey' | 'hash'>[];
  /** The rows' vectors, one after the other, each of unit length. */
  vectors: Float32Array;
  dims: number;
  model?: string;
}

type HashedChunk = Chunk & { hash: string };

const ENTRIES_PER_YIELD = 5;

/** From the clock, so that the order holds across restarts. */
let queueOrder = Date.now();

function vecChunks(entry: IndexedEntry, options?: ChunkOptions): HashedChunk[] {
  return entryChunks(entry, options).map((chunk) => {
    const text = chunk.idx > 0 ? chunk.text : headText(entry) + (chunk.text && `\n${chunk.text}`);
    return { ...chunk, text, hash: sha256Hex(text) };
  });
}

/** Queues the chunk unless its text is embedded already, and tells which. */
function queueChunk(db: Connection, id: string, chunk: HashedChunk, model: string): boolean {
  const { idx, hash, heading, offset, length, text } = chunk;
  const dockey = dockeyOf(id, idx);
  if (!db.has("vectors WHERE dockey = ? AND hash = ? AND ? IN ('', model)", dockey, hash, model)) {
    const values = [dockey, id, idx, hash, heading, offset, length, text, queueOrder++];
    db.run('REPLACE INTO pending VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)', ...values);
    return true;
  }
  // An edit further up moves the same text to another place.
  db.run(
    `UPDATE vectors SET heading = ?2, offset = ?3, length = ?4
     WHERE dockey = ?1 AND (heading, offset, length) <> (?2, ?3, ?4)`,
    [dockey, heading, offset, length],
  );
  db.run('DELETE FROM pending WHERE dockey = ?', dockey);
  return false;
}

async function indexVectors({ db }: IndexFile, { entries, options, model = '' }: IndexRequest) {
  const batch: (IndexedEntry & { chunks: HashedChunk[] })[] = [];
  for (const entry of entries.filter(({ id }) => id)) {
    if (batch.push({ ...entry, chunks: vecChunks(entry, options) }) % ENTRIES_PER_YIELD === 0) await yieldLoop();
  }
  return db.transaction(() => {
    let queued = 0;
    for (const { id, contentHash, chunks } of batch) {
      for (const chunk of chunks) if (queueChunk(db, id, chunk, model)) queued++;
      for (const table of ['vectors', 'pending'])
        db.run(`DELETE FROM ${table} WHERE id = ? AND chunk_idx >= ?`, id, chunks.length);
      db.run('REPLACE INTO entry_index VALUES (?, ?, ?, ?)', id, contentHash, chunks.length, nowIso());
    }
    return { queued };
  });
}

/** A chunk that changed or went away since it was taken is skipped; one that only moved is stored at its new place. */
function putVectors({ db }: IndexFile, batch: VectorBatch): { done: number; skipped: number; pending?: number } {
  const { rows, vectors, dims, model = '' } = batch;
  if (!dims || vectors.length < rows.length * dims) return { done: 0, skipped: rows.length };
  return db.transaction(() => {
    let done = 0;
    for (const [row, { dockey, hash }] of rows.entries()) {
      db.run(
        `REPLACE INTO vectors SELECT dockey, id, chunk_idx, hash, heading, offset, length, ?, ?, ?
         FROM pending WHERE dockey = ? AND hash = ?`,
        [model, dims, vectors.subarray(row * dims, (row + 1) * dims), dockey, hash],
      );
      done += db.run('DELETE FROM pending WHERE dockey = ? AND hash = ?', dockey, hash);
    }
    return { done, skipped: rows.length - done, pending: db.count('pending') };
  });
}

/** Deletes the vectors of every other model, and counts them. */
function pruneStale({ db }: IndexFile, { model }: { model?: string }): number {
  if (!model) return 0;
  return db.transaction(() => {
    // An entry left without its vectors no longer counts as indexed, unless it waits for new ones.
    db.run(
      `DELETE FROM entry_index
       WHERE id IN (SELECT id FROM vectors WHERE model <> ? AND dockey NOT IN (SELECT dockey FROM pending))`,
      model,
    );
    return db.run('DELETE FROM vectors WHERE model <> ?', model);
  });
}

export const vecWriteOps = {
  'vec.index': indexVectors,

  /** Gives the number of vectors removed. */
  'vec.remove'({ db }: IndexFile, { ids }: { ids: readonly string[] }): number {
    const removeFrom = (table: string) => db.run(`DELETE FROM ${table} WHERE id IN ${LIST}`, jsonList(ids));
    return db.transaction(() => {
      removeFrom('pending');
      removeFrom('entry_index');
      return removeFrom('vectors');
    });
  },

  /** The head of the queue. Nothing is removed, so a failed embedding loses nothing. */
  'vec.takePending': ({ db }: IndexFile, { max }: { max?: number }) =>
    db.all<PendingChunk>(
      'SELECT dockey, id, chunk_idx AS chunkIdx, hash, heading, offset, length, text FROM pending ORDER BY seq, rowid LIMIT ?',
      rowCount(max, 96),
    ),

  'vec.putVectors': putVectors,

  'vec.clear'({ db }: IndexFile): boolean {
    db.transaction(() => db.exec('DELETE FROM vectors; DELETE FROM pending; DELETE FROM entry_index'));
    return true;
  },

  'vec.pruneStale': pruneStale,

  'db.housekeep'(file: IndexFile, current: { model?: string }) {
    pruneStale(file, current);
    file.db.attempt('PRAGMA incremental_vacuum');
    return checkpoint(file);
  },
};
