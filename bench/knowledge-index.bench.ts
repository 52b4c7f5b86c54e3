import { rmSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { DatabaseSync } from 'node:sqlite';
import type { Embedder } from '../src/features/knowledge/contracts.ts';
import { createDbBridge } from '../src/features/knowledge/index/bridge.ts';
import { FTS_TOKENIZE, KB_DB_FILE, VEC_DB_FILE } from '../src/features/knowledge/index/schema.ts';
import { createBm25Retriever } from '../src/features/knowledge/retrievers/bm25.ts';
import { createVectorRetriever } from '../src/features/knowledge/retrievers/vector.ts';
import { createSqliteStore } from '../src/features/knowledge/store/sqlite-store.ts';
import { tokenize } from '../src/features/knowledge/text/tokenize.ts';
import { notes, random } from './knowledge-notes.ts';
import { compare, size } from './measure.ts';

const dir = mkdtempSync(join(tmpdir(), 'ostrel-bench-'));
const db = createDbBridge();

function fillStore(count: number): void {
  const store = createSqliteStore({ dir: mkdtempSync(join(dir, 'store-')) });
  for (const note of notes.slice(0, count)) store.putEntry(note);
  store.close();
}

await compare('Store ten times as many notes', {
  target: 12,
  runs: 1,
  ours: () => fillStore(notes.length),
  reference: () => fillStore(notes.length / 10),
});

const keywords = createBm25Retriever({ dir, db });
const stalls = monitorEventLoopDelay();
await compare('Rebuild the keyword index, against tokenising and raw inserts', {
  target: 4,
  runs: 1,
  async ours() {
    stalls.enable();
    await keywords.reindex(notes);
    stalls.disable();
  },
  reference() {
    const raw = new DatabaseSync(join(mkdtempSync(join(dir, 'raw-')), 'raw.sqlite'));
    raw.exec(`CREATE VIRTUAL TABLE fts USING fts5 (terms, content='', tokenize="${FTS_TOKENIZE}"); BEGIN`);
    const insert = raw.prepare('INSERT INTO fts (terms) VALUES (?)');
    for (const { title, body } of notes) insert.run(tokenize(`${title} ${body}`).join(' '));
    raw.exec('COMMIT');
    raw.close();
  },
});
console.log(`Longest stall of the event loop during the rebuild: ${(stalls.max / 1e6).toFixed(0)} ms`);

const fullText = new DatabaseSync(join(dir, KB_DB_FILE));
const bareQuery = fullText.prepare("SELECT rowid FROM fts WHERE fts MATCH 'common' ORDER BY bm25(fts) LIMIT 20");
await compare('Search for a common word, against the bare query', {
  target: 5,
  runs: 15,
  ours: () => keywords.search({ query: 'common' }),
  reference: () => bareQuery.all(),
});
fullText.close();

const DIMS = 768;
const randomVector = () => new Float32Array(DIMS).map(() => random() - 0.5);
const embedder: Pick<Embedder, 'embed' | 'info'> = {
  info: () => ({ model: 'bench', dims: DIMS }),
  embed: async (texts) => texts.map(randomVector),
};
const meanings = createVectorRetriever({ dir, db, embedder });
await meanings.stats();

const vectors = new DatabaseSync(join(dir, VEC_DB_FILE));
const insertVector = vectors.prepare(
  `INSERT INTO vectors (dockey, id, chunk_idx, model, dims, vec) VALUES (?1 || '#0', ?1, 0, 'bench', ${DIMS}, ?2)`,
);
vectors.exec('BEGIN');
for (let n = 0; n < size(100_000, 50); n++) insertVector.run(`n${n}`, randomVector());
vectors.exec('COMMIT; PRAGMA wal_checkpoint(TRUNCATE)');
await compare('Scan the vectors, against merely reading them', {
  target: 1.5,
  ours: () => meanings.search({ query: 'anything' }),
  reference() {
    for (const row of vectors.prepare('SELECT id, vec FROM vectors').iterate())
      if (!row.vec) throw new Error('No vector.');
  },
});
vectors.close();

await db.close();
rmSync(dir, { recursive: true });
