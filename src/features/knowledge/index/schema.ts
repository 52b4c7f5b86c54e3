// The two files in a base's `index` folder. Both are derived from the store and can be rebuilt from it.

export const KB_DB_FILE = 'search.sqlite';
export const VEC_DB_FILE = 'vectors.sqlite';

/** One worker thread serves every full-text file, and one every vector file. */
export const ROLES = ['kb', 'vec'] as const;
/**
 * Derived from the array, so a role added to `ROLES` widens the type with it.
 */
export type Role = (typeof ROLES)[number];

export const KB_SCHEMA_VERSION = 1;
export const VEC_SCHEMA_VERSION = 1;
/**
 * SQLite takes only a power of two here. A vector of 1,024 floats is a blob of 4,096 bytes, so
 * three such rows fit in one page, where a page of 4,096 bytes would push part of each onto
 * overflow pages.
 */
export const VEC_PAGE_SIZE = 16_384;
export const VEC_MMAP_BYTES = 256 * 1024 * 1024;

/** Splits the stored terms only where our own tokenizer has split the text. */
export const FTS_TOKENIZE = "unicode61 remove_diacritics 0 tokenchars '_.,:'";
export const CHUNK_TOP_TERMS = 48;
export const SIMILAR_QUERY_TERMS = 12;
export const ENTRY_KEYWORDS = 30;

/** Columns that older full-text files lack. */
export const KB_ADD_COLUMNS = [{ table: 'entry_index', column: 'text_hash', type: "TEXT NOT NULL DEFAULT ''" }];

/** Whether SQLite's online backup is there, which a rebuild through a side file needs. */
export const CAN_BACKUP = typeof process.getBuiltinModule('node:sqlite')?.backup === 'function';

const KV = "CREATE TABLE IF NOT EXISTS kv (k TEXT PRIMARY KEY, v TEXT NOT NULL DEFAULT '')";

/**
 * Order and number matter: `vec.index` fills `entry_index` by position with exactly four values,
 * so a column added here breaks that statement.
 */
const ENTRY_COLUMNS = `
  id TEXT PRIMARY KEY,
  content_hash TEXT NOT NULL DEFAULT '',
  chunks INTEGER NOT NULL DEFAULT 0,
  indexed_at TEXT NOT NULL DEFAULT ''`;

const POSITION_COLUMNS = `
  heading TEXT NOT NULL DEFAULT '',
  offset INTEGER NOT NULL DEFAULT 0,
  length INTEGER NOT NULL DEFAULT 0`;

/**
 * `IF NOT EXISTS` leaves a table that is already there as it is, so a column added here does not
 * reach existing files. `putEdges` writes the nine columns of `related_edges` by position. Its
 * primary key allows one edge per source and target: when a target is given twice, the later one
 * replaces the earlier. `fts` is contentless and can match terms but not give them back.
 */
export const KB_DDL = `
${KV};
CREATE TABLE IF NOT EXISTS entry_index (${ENTRY_COLUMNS}, text_hash TEXT NOT NULL DEFAULT '');
CREATE TABLE IF NOT EXISTS chunks (
  rowid INTEGER PRIMARY KEY,
  dockey TEXT NOT NULL UNIQUE,
  id TEXT NOT NULL,
  chunk_idx INTEGER NOT NULL,
  len INTEGER NOT NULL DEFAULT 0,${POSITION_COLUMNS},
  top_terms TEXT NOT NULL DEFAULT ''
);
CREATE INDEX IF NOT EXISTS idx_chunks_id ON chunks (id);
CREATE VIRTUAL TABLE IF NOT EXISTS fts USING fts5 (terms, content='', contentless_delete=1, tokenize="${FTS_TOKENIZE}");
CREATE VIRTUAL TABLE IF NOT EXISTS fts_vocab USING fts5vocab (fts, 'row');
CREATE TABLE IF NOT EXISTS related_edges (
  from_id TEXT NOT NULL,
  to_ref TEXT NOT NULL,
  rel TEXT NOT NULL DEFAULT 'related',
  origin TEXT NOT NULL DEFAULT 'inferred',
  via TEXT NOT NULL DEFAULT '',
  score REAL NOT NULL DEFAULT 0,
  note TEXT NOT NULL DEFAULT '',
  ts TEXT NOT NULL DEFAULT '',
  seq INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (from_id, to_ref)
);
CREATE INDEX IF NOT EXISTS idx_related_to ON related_edges (to_ref);
CREATE TABLE IF NOT EXISTS entry_terms (
  id TEXT NOT NULL,
  term TEXT NOT NULL,
  tf INTEGER NOT NULL,
  PRIMARY KEY (id, term)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS term_docs (term TEXT PRIMARY KEY, docs INTEGER NOT NULL) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS idx_term_docs ON term_docs (docs)`;

/**
 * `vectors` and `pending` both begin with these seven columns, and `putVectors` copies them across
 * in this order.
 */
const VECTOR_CHUNK_COLUMNS = `
  dockey TEXT PRIMARY KEY,
  id TEXT NOT NULL,
  chunk_idx INTEGER NOT NULL,
  hash TEXT NOT NULL DEFAULT '',${POSITION_COLUMNS}`;

/**
 * With `dockey` as primary key, a chunk has one vector at a time, whatever the model. `vectors`
 * must keep its rowid, by which scans page through it.
 */
export const VEC_DDL = `
${KV};
CREATE TABLE IF NOT EXISTS vectors (${VECTOR_CHUNK_COLUMNS},
  model TEXT NOT NULL DEFAULT '',
  dims INTEGER NOT NULL,
  vec BLOB NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_vectors_id ON vectors (id);
CREATE INDEX IF NOT EXISTS idx_vectors_model ON vectors (model, dims);
CREATE TABLE IF NOT EXISTS pending (${VECTOR_CHUNK_COLUMNS},
  text TEXT NOT NULL DEFAULT '',
  seq INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS idx_pending_id ON pending (id);
CREATE INDEX IF NOT EXISTS idx_pending_seq ON pending (seq);
CREATE TABLE IF NOT EXISTS entry_index (${ENTRY_COLUMNS})`;
