/**
 * Defines the database of a single knowledge base: its file name, its tables and the ordered steps
 * that bring it up to date. Entries are the centre, and bodies, revisions, tags, links and
 * attachments refer to them by id. The SQL declares no foreign keys, so SQLite removes nothing by
 * itself: code that deletes an entry for good must also clear the rows that point to it.
 */
export const KB_STORE_FILE = 'kb.sqlite';

/**
 * Mostly the empty string, not NULL, stands for "no value", and an empty parent_id means the top
 * level. In entries, a NULL trashed_at marks a live row, and entries_title covers only those. The
 * unique index revisions_ts demands a distinct ts for each revision of an entry, even when two are
 * taken in the same millisecond. The index tags_name forbids two tags with the same norm_name
 * under one parent.
 */
const TABLES = `
CREATE TABLE entries (
  id TEXT PRIMARY KEY,
  title TEXT NOT NULL,
  norm_title TEXT NOT NULL,
  modality TEXT NOT NULL DEFAULT 'text',
  format TEXT NOT NULL DEFAULT '',
  parent_id TEXT NOT NULL DEFAULT '',
  rank TEXT NOT NULL DEFAULT '',
  summary TEXT NOT NULL DEFAULT '',
  content_hash TEXT NOT NULL DEFAULT '',
  size INTEGER NOT NULL DEFAULT 0,
  source TEXT NOT NULL DEFAULT '',
  source_blob TEXT NOT NULL DEFAULT '',
  extractor TEXT NOT NULL DEFAULT '',
  pinned INTEGER NOT NULL DEFAULT 0,
  preview_style TEXT NOT NULL DEFAULT '',
  official TEXT NOT NULL DEFAULT '{}',
  extra TEXT NOT NULL DEFAULT '{}',
  icon TEXT NOT NULL DEFAULT '',
  color TEXT NOT NULL DEFAULT '',
  embedded INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  trashed_at TEXT,
  trash_root TEXT
);
CREATE INDEX entries_title ON entries (norm_title) WHERE trashed_at IS NULL;
CREATE INDEX entries_tree ON entries (parent_id, embedded, trashed_at, rank, id);
CREATE INDEX entries_updated ON entries (updated_at);
CREATE INDEX entries_created ON entries (created_at);
CREATE INDEX entries_trash ON entries (trash_root) WHERE trash_root IS NOT NULL;

CREATE TABLE entry_bodies (id TEXT PRIMARY KEY, body TEXT NOT NULL DEFAULT '');

CREATE TABLE revisions (
  entry_id TEXT NOT NULL,
  rev INTEGER NOT NULL,
  ts TEXT NOT NULL,
  created_at TEXT NOT NULL,
  user_id TEXT NOT NULL DEFAULT '',
  kind TEXT NOT NULL DEFAULT 'full',
  label TEXT,
  title TEXT NOT NULL DEFAULT '',
  body BLOB,
  meta TEXT NOT NULL DEFAULT '{}',
  size INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (entry_id, rev)
);
CREATE UNIQUE INDEX revisions_ts ON revisions (entry_id, ts);

CREATE TABLE tags (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  norm_name TEXT NOT NULL,
  parent_id TEXT NOT NULL DEFAULT '',
  rank TEXT NOT NULL DEFAULT '',
  color TEXT NOT NULL DEFAULT '',
  icon TEXT NOT NULL DEFAULT '',
  description TEXT NOT NULL DEFAULT '',
  aliases TEXT NOT NULL DEFAULT '[]',
  registered INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT ''
);
CREATE UNIQUE INDEX tags_name ON tags (parent_id, norm_name);

CREATE TABLE entry_tags (
  entry_id TEXT NOT NULL,
  tag_id TEXT NOT NULL,
  pos INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (entry_id, tag_id)
);
CREATE INDEX entry_tags_tag ON entry_tags (tag_id);

CREATE TABLE entry_links (
  from_id TEXT NOT NULL,
  to_id TEXT NOT NULL,
  rel TEXT NOT NULL DEFAULT 'related',
  note TEXT NOT NULL DEFAULT '',
  pos INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (from_id, to_id, rel)
);
CREATE INDEX entry_links_to ON entry_links (to_id);

CREATE TABLE attachments (
  entry_id TEXT NOT NULL,
  name TEXT NOT NULL,
  blob TEXT NOT NULL,
  ext TEXT NOT NULL DEFAULT '',
  size INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL,
  PRIMARY KEY (entry_id, name)
);
CREATE INDEX attachments_blob ON attachments (blob);

CREATE TABLE blob_gc (blob TEXT NOT NULL, ext TEXT NOT NULL DEFAULT '', since TEXT NOT NULL, PRIMARY KEY (blob, ext));

CREATE TABLE related_dismiss (
  from_id TEXT NOT NULL,
  to_ref TEXT NOT NULL,
  ts TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (from_id, to_ref)
);

CREATE TABLE related_llm (
  from_id TEXT NOT NULL,
  to_ref TEXT NOT NULL,
  rel TEXT NOT NULL DEFAULT 'related',
  score REAL NOT NULL DEFAULT 0.5,
  note TEXT NOT NULL DEFAULT '',
  ts TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (from_id, to_ref)
);

CREATE TABLE external (
  connector TEXT NOT NULL,
  external_id TEXT NOT NULL,
  entry_id TEXT NOT NULL DEFAULT '',
  hash TEXT NOT NULL DEFAULT '',
  mtime REAL,
  path TEXT NOT NULL DEFAULT '',
  ts TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (connector, external_id)
);
CREATE INDEX external_entry ON external (entry_id);

CREATE TABLE config (key TEXT PRIMARY KEY, value TEXT NOT NULL DEFAULT '')`;

/**
 * Fills in only a blank format, so running it again changes nothing. A text entry without a source
 * becomes 'md', and so does one from notes/a.md. One from a.txt stays blank, as does one from a
 * web address, even if that ends in .md. LIKE ignores the case of ASCII letters in SQLite, so A.MD
 * matches too.
 */
const MARK_MARKDOWN_NOTES = `
UPDATE entries SET format = 'md'
WHERE modality = 'text' AND format = '' AND source NOT LIKE 'http://%' AND source NOT LIKE 'https://%'
  AND (source = '' OR source LIKE '%.md' OR source LIKE '%.markdown')`;

/**
 * The order matters, because the update needs the entries table that the first step creates. In a
 * store just created it finds no rows to change.
 */
export const MIGRATIONS = [TABLES, MARK_MARKDOWN_NOTES];
