/*
 * Stores one entry across three tables: its columns in entries, its text in entry_bodies, and its
 * tags and links in their own rows. One table of column functions yields both the SQL and the
 * values, so the two cannot drift apart. Tags and links are deleted and written afresh, which also
 * removes those the entry no longer has.
 */
import type { Entry } from '../../../common/knowledge/entry.ts';
import { normName } from '../text/names.ts';
import type { StoreCore } from './core.ts';

/**
 * Key order decides which placeholder each value fills. Columns left out, such as rank, trashed_at
 * and extra, keep their stored values on an update.
 */
const COLUMNS = {
  title: (entry) => entry.title,
  norm_title: (entry) => normName(entry.title),
  modality: (entry) => entry.modality,
  format: (entry) => entry.format ?? '',
  parent_id: (entry) => entry.parentId,
  summary: (entry) => entry.summary,
  content_hash: (entry) => entry.contentHash,
  // Counts UTF-8 bytes, not characters: "é" adds 2.
  size: (entry) => Buffer.byteLength(entry.body),
  source: (entry) => entry.source,
  source_blob: (entry) => entry.sourceBlob ?? '',
  extractor: (entry) => entry.extractor ?? '',
  pinned: (entry) => Number(entry.pinned),
  preview_style: (entry) => entry.previewStyle ?? '',
  official: (entry) => JSON.stringify(entry.official),
  icon: (entry) => entry.icon,
  color: (entry) => entry.color,
  embedded: (entry) => Number(entry.embedded),
  updated_at: (entry) => entry.updatedAt,
} satisfies Record<string, (entry: Entry) => string | number>;

const NAMES = Object.keys(COLUMNS);
/**
 * created_at stands outside the list, so a conflict on id leaves the first creation time in place.
 */
const UPSERT = `
  INSERT INTO entries (id, created_at, ${NAMES.join(', ')}) VALUES (?, ?${', ?'.repeat(NAMES.length)})
  ON CONFLICT (id) DO UPDATE SET ${NAMES.map((name) => `${name} = excluded.${name}`).join(', ')}`;

/** Writes an entry with its body, tags and links. To be called in a transaction. */
export function writeEntry({ db, mirror, tagPaths }: StoreCore, entry: Entry): void {
  const { id } = entry;
  db.run(UPSERT, id, entry.createdAt, ...Object.values(COLUMNS).map((valueOf) => valueOf(entry)));
  mirror.rowChanged(id);
  db.run('INSERT OR REPLACE INTO entry_bodies (id, body) VALUES (?, ?)', id, entry.body);

  db.run('DELETE FROM entry_tags WHERE entry_id = ?', id);
  for (const [pos, path] of entry.tags.entries()) {
    const tagId = tagPaths.ensure(path);
    // Two paths that resolve to one tag collide on the primary key, and the earlier position
    // stays.
    if (tagId) db.run('INSERT OR IGNORE INTO entry_tags (entry_id, tag_id, pos) VALUES (?, ?, ?)', id, tagId, pos);
  }

  db.run('DELETE FROM entry_links WHERE from_id = ?', id);
  // A repeated pair of target and rel is ignored, so the first note wins.
  for (const [pos, { to, rel, note = '' }] of entry.links.entries()) {
    db.run(
      'INSERT OR IGNORE INTO entry_links (from_id, to_id, rel, note, pos) VALUES (?, ?, ?, ?, ?)',
      id,
      to,
      rel,
      note,
      pos,
    );
  }
}
