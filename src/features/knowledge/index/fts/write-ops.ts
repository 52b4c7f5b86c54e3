import { termFreq } from '../../text/tokenize.ts';
import { indexBody } from '../../../../common/board/marker.ts';
import { asRecord } from '../../../../common/json.ts';
import { nowIso, sleep } from '../../../../common/time.ts';
import { sha256Hex } from '../../../../platform/foundation/digest.ts';
import { type Connection, jsonList, LIST, sqlite } from '../../sqlite/connection.ts';
import { chunking, type ChunkOptions, dockeyOf, entryChunks, headText, type IndexedEntry } from '../entry-text.ts';
import { checkpoint } from '../file-ops.ts';
import { createSideFile, type IndexFile, openSideFile, removeSideFile } from '../files.ts';
import { CHUNK_TOP_TERMS } from '../schema.ts';
import { addPyRows, dropPyGraph } from './pinyin-graphs.ts';
import { type FtsRow, rowsFromChunks } from './rows.ts';
import { byWeight, entryKeywords, putTerms, type Spread, sieveTerms, spreadOf } from './terms.ts';
import { POOL_SIZE, tokenizeInPool } from './tokenizer-pool.ts';

type HashedEntry = IndexedEntry & { textHash: string };
type PreparedEntry = HashedEntry & { rows: FtsRow[] };

export interface IndexRequest {
  entries: IndexedEntry[];
  options?: ChunkOptions;
  /** Writes into the side file of a rebuild. */
  shadow?: boolean;
}

/** From this many entries, or this long a body, tokenising leaves the worker. */
const HEAVY_ENTRIES = 4;
const HEAVY_CHARS = 20_000;
/** So many entries are a sample of how common their terms are. */
const SAMPLE_ENTRIES = 20;
/** An entry of this many chunks is spread over the whole pool. */
const SLICED_CHUNKS = 24;

const COPY_PATIENCE_MS = 30_000;
const COPY_RETRY_MS = 50;

/** Weighs terms by their frequency in the chunk alone. */
const UNKNOWN_SPREAD: Spread = { df: () => 0, total: 1 };

/** Changes exactly when the rows would: a board whose cards only moved keeps it. */
function ftsTextHash(entry: IndexedEntry, options?: ChunkOptions): string {
  const { maxChars, overlap } = chunking(options);
  return sha256Hex(JSON.stringify([maxChars, overlap, headText(entry), indexBody(entry.body)]));
}

function ftsRows(entry: IndexedEntry, options?: ChunkOptions): FtsRow[] {
  return rowsFromChunks({ chunks: entryChunks(entry, options), head: headText(entry) });
}

async function ftsRowsFromPool(entry: IndexedEntry, options?: ChunkOptions): Promise<FtsRow[]> {
  const chunks = entryChunks(entry, options);
  const size = chunks.length < SLICED_CHUNKS ? chunks.length : Math.ceil(chunks.length / POOL_SIZE);
  const slices: Promise<FtsRow[]>[] = [];
  while (chunks.length > 0) slices.push(tokenizeInPool({ chunks: chunks.splice(0, size), head: headText(entry) }));
  return (await Promise.all(slices)).flat();
}

function spreadOfBatch(file: IndexFile, batch: PreparedEntry[]): Spread {
  try {
    const terms = termFreq(batch.flatMap(({ rows }) => rows.flatMap(({ tf }) => [...tf.keys()])));
    // In many entries a common term occurs more than once, and a rare one need not be looked up to be taken for rare.
    if (batch.length >= SAMPLE_ENTRIES) sieveTerms(file);
    if (batch.length >= SAMPLE_ENTRIES) for (const [term, count] of terms) if (count === 1) terms.delete(term);
    return spreadOf(file, terms.keys());
  } catch {
    // It only refines which terms stand for a chunk; that is no reason to leave the entries unindexed.
    return UNKNOWN_SPREAD;
  }
}

/** Gives the number of chunks that the entries had. */
function deleteChunks(db: Connection, ids: string[]): number {
  const rowids = db.column<number>(`DELETE FROM chunks WHERE id IN ${LIST} RETURNING rowid`, jsonList(ids));
  if (rowids.length === 0) return 0;
  // A contentless delete leaves a last row id above 2^53, which JavaScript cannot hold; an ordinary insert resets it.
  db.exec(
    `DELETE FROM fts WHERE rowid IN (${rowids.join()}); DELETE FROM _fts_reset; INSERT INTO _fts_reset DEFAULT VALUES`,
  );
  return rowids.length;
}

function insertEntries(db: Connection, batch: PreparedEntry[], spread: Spread): void {
  const now = nowIso();
  for (const { id, contentHash, textHash, rows } of batch) {
    for (const { idx, len, heading, offset, length, terms, tf } of rows) {
      const topTerms = JSON.stringify(byWeight(tf, spread).slice(0, CHUNK_TOP_TERMS));
      const rowid = db.insert(
        'INSERT INTO chunks (dockey, id, chunk_idx, len, heading, offset, length, top_terms) VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
        [dockeyOf(id, idx), id, idx, len, heading, offset, length, topTerms],
      );
      db.run('INSERT INTO fts (rowid, terms) VALUES (?, ?)', BigInt(rowid), terms);
    }
    db.run('REPLACE INTO entry_index (id, content_hash, chunks, indexed_at, text_hash) VALUES (?, ?, ?, ?, ?)', [
      id,
      contentHash,
      rows.length,
      now,
      textHash,
    ]);
  }
  putTerms(db, new Map(batch.map(({ id, rows }) => [id, entryKeywords(rows)])));
}

/** Only notes the new content hash of entries whose text is as it was indexed, and gives the others. */
function refreshUnchanged(db: Connection, entries: HashedEntry[]): HashedEntry[] {
  const refresh = 'UPDATE entry_index SET content_hash = ?, indexed_at = ? WHERE id = ? AND text_hash = ?';
  const latest = [...new Map(entries.map((entry) => [entry.id, entry])).values()];
  return db.transaction(() =>
    latest.filter((entry) => !db.run(refresh, entry.contentHash, nowIso(), entry.id, entry.textHash)),
  );
}

function forgetSpread(file: IndexFile): void {
  file.shares.clear();
  file.sieve = undefined;
}

function requireSideFile({ path }: IndexFile): IndexFile {
  const side = openSideFile(path);
  if (!side) throw new Error('fts rebuild not started');
  return side;
}

async function indexFts(live: IndexFile, { entries, options, shadow = false }: IndexRequest) {
  const { db } = shadow ? requireSideFile(live) : live;
  const hashed = entries.filter(({ id }) => id).map((entry) => ({ ...entry, textHash: ftsTextHash(entry, options) }));
  const changed = shadow ? hashed : refreshUnchanged(db, hashed);

  const heavy = changed.length >= HEAVY_ENTRIES || changed.some(({ body }) => body.length > HEAVY_CHARS);
  const batch = heavy
    ? await Promise.all(changed.map(async (entry) => ({ ...entry, rows: await ftsRowsFromPool(entry, options) })))
    : changed.map((entry) => ({ ...entry, rows: ftsRows(entry, options) }));
  if (live.swap) await live.swap;

  const changedIds = batch.map(({ id }) => id);
  const rows = batch.flatMap((entry) => entry.rows);
  // Looking terms up reads their whole postings, which for every batch of a rebuild would take minutes.
  const spread = shadow ? UNKNOWN_SPREAD : spreadOfBatch(live, batch);
  db.transaction(() => {
    if (!shadow) deleteChunks(db, changedIds);
    insertEntries(db, batch, spread);
  });
  if (!shadow) {
    addPyRows(live, rows);
    if (live.sieve) for (const { tf } of rows) for (const term of tf.keys()) live.sieve.add(term);
  }
  return { indexed: batch.length, skipped: hashed.length - batch.length, chunks: rows.length, changedIds };
}

/** Carries over what a rebuild does not write. */
function copyTables(side: Connection, livePath: string): void {
  side.run('ATTACH ? AS src', livePath);
  try {
    side.transaction(() => {
      for (const table of ['related_edges', 'kv']) {
        side.exec(`DELETE FROM main.${table}; INSERT INTO main.${table} SELECT * FROM src.${table}`);
      }
    });
  } finally {
    side.exec('DETACH src');
  }
}

/**
 * SQLite's own waiting covers most ways in which another connection keeps the file busy. The others end the copy with an
 * error that has no code, and leave the file as it was.
 */
async function copyOver(side: Connection, livePath: string): Promise<void> {
  for (const deadline = Date.now() + COPY_PATIENCE_MS; ; await sleep(COPY_RETRY_MS)) {
    try {
      await sqlite().backup(side.raw, livePath, { rate: 4096 });
      return;
    } catch (error) {
      if (asRecord(error).errcode !== 0 || Date.now() > deadline) throw error;
    }
  }
}

/**
 * Rebuilding in place would leave the file full of free pages, and a rename would not reach the other processes that
 * have it open; so the side file is copied over it through SQLite. Searches go on meanwhile.
 */
async function commitRebuild(live: IndexFile): Promise<boolean> {
  const side = requireSideFile(live).db;
  side.attempt("INSERT INTO fts (fts) VALUES ('optimize')");
  copyTables(side, live.path);
  const copying = copyOver(side, live.path);
  live.swap = Promise.allSettled([copying]);
  try {
    await copying;
  } finally {
    live.swap = undefined;
  }
  dropPyGraph(live);
  forgetSpread(live);
  removeSideFile(live.path);
  checkpoint(live);
  return true;
}

export const ftsWriteOps = {
  'fts.index': indexFts,

  /** Gives the number of chunks removed. */
  'fts.remove'({ db }: IndexFile, { ids }: { ids: readonly string[] }): number {
    return db.transaction(() => {
      db.run(`DELETE FROM entry_index WHERE id IN ${LIST}`, jsonList(ids));
      putTerms(db, new Map(ids.map((id) => [id, []])));
      return deleteChunks(db, [...ids]);
    });
  },

  'fts.clear'(file: IndexFile): boolean {
    file.db.transaction(() => {
      file.db.exec("INSERT INTO fts (fts) VALUES ('delete-all')");
      for (const table of ['chunks', 'entry_index', 'entry_terms', 'term_docs']) file.db.exec(`DELETE FROM ${table}`);
    });
    dropPyGraph(file);
    forgetSpread(file);
    return true;
  },

  async 'fts.rebuild.begin'({ path }: IndexFile): Promise<boolean> {
    const side = await createSideFile(path);
    side.db.exec('PRAGMA synchronous = OFF');
    return true;
  },

  'fts.rebuild.commit': commitRebuild,

  'fts.rebuild.abort'({ path }: IndexFile): boolean {
    removeSideFile(path);
    return true;
  },
};
