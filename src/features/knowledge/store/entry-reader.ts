/*
 * Reads entries out of the SQLite store and shapes them into the objects the rest of the program
 * uses. The single-entry and list reads go through hydrate, which adds the condition "not
 * trashed", so a trashed entry looks the same as a missing one. A row supplies the columns, while
 * the entry's path comes from the tree mirror and its tag paths from the tag store. The require
 * variants turn a null or false result into a translated error.
 */
import { parseJson } from '../../../common/json.ts';
import { type Entry, type EntryMeta, normalizeEntry, publicMeta } from '../../../common/knowledge/entry.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { type Connection, jsonList, LIST } from '../sqlite/connection.ts';
import type { TagPaths } from './tag-paths.ts';
import type { TreeMirror } from './tree-mirror.ts';

interface EntryRow {
  id: string;
  pinned: 0 | 1;
  embedded: 0 | 1;
  /** These four are JSON. */
  official: string;
  tagIds: string;
  links: string;
  attachments: string;
}

/**
 * The subqueries refer to the outer row as e, so a query that uses these columns must alias
 * entries that way. With no rows, json_group_array gives '[]' and not NULL, so the parsing in
 * hydrate needs no null check.
 */
const META_COLUMNS = `
  id, parent_id AS parentId, title, modality, source, summary, content_hash AS contentHash,
  created_at AS createdAt, updated_at AS updatedAt, pinned, icon, color, embedded,
  preview_style AS previewStyle, format, source_blob AS sourceBlob, extractor, official,
  (SELECT json_group_array(tag_id ORDER BY pos) FROM entry_tags WHERE entry_id = e.id) AS tagIds,
  (SELECT json_group_array(json_object('to', to_id, 'rel', rel, 'note', note) ORDER BY pos)
   FROM entry_links WHERE from_id = e.id) AS links,
  (SELECT json_group_array(name ORDER BY a.created_at, name) FROM attachments a WHERE entry_id = e.id) AS attachments`;
const BODY_COLUMN = '(SELECT body FROM entry_bodies b WHERE b.id = e.id) AS body';

export type EntryReader = ReturnType<typeof createEntryReader>;

/** Turns rows into entries. */
export function createEntryReader(db: Connection, t: Translate, mirror: TreeMirror, tagPaths: TagPaths) {
  // The condition is appended after AND without brackets, so one with OR at its top level must
  // bring its own, or trashed rows would slip in.
  function hydrate(columns: string, condition: string, ...params: string[]): Entry[] {
    const rows = db.all<EntryRow>(
      `SELECT ${columns} FROM entries e WHERE trashed_at IS NULL AND ${condition}`,
      ...params,
    );
    if (rows.length === 0) return [];
    const shape = mirror.shape();
    const paths = tagPaths.all();
    return rows.map((row) => {
      const tagIds: string[] = JSON.parse(row.tagIds);
      return normalizeEntry({
        ...row,
        path: shape.entryPath(row.id),
        tags: tagIds.map((id) => paths.get(id)),
        links: JSON.parse(row.links),
        attachments: JSON.parse(row.attachments),
        pinned: row.pinned === 1,
        embedded: row.embedded === 1,
        official: parseJson(row.official),
      });
    });
  }

  /** The live entries that meet an SQL condition. */
  const metasWhere = (condition: string, ...params: string[]): EntryMeta[] =>
    hydrate(META_COLUMNS, condition, ...params).map(publicMeta);

  const getEntry = (id: string): Entry | null => hydrate(`${META_COLUMNS}, ${BODY_COLUMN}`, 'id = ?', id)[0] ?? null;
  const getMeta = (id: string): EntryMeta | null => metasWhere('id = ?', id)[0] ?? null;
  const hasEntry = (id: string) => db.has('entries WHERE id = ? AND trashed_at IS NULL', id);

  // The return type never lets the callers write getEntry(id) ?? notFound(id) and get a type
  // without null.
  function notFound(id: string): never {
    throw new Error(t('knowledge.entryNotFound', { id }));
  }

  return {
    getEntry,
    getMeta,
    hasEntry,
    metasWhere,
    requireEntry: (id: string) => getEntry(id) ?? notFound(id),
    requireMeta: (id: string) => getMeta(id) ?? notFound(id),
    requireLive(id: string): void {
      if (!hasEntry(id)) notFound(id);
    },

    /** In the order of the ids. */
    metasOf(ids: string[]): EntryMeta[] {
      // SQL returns the rows in no promised order, hence the map. Ids that are trashed or unknown
      // drop out: for b, x, a with x trashed, the result is b, a.
      const byId = new Map(metasWhere(`id IN ${LIST}`, jsonList(ids)).map((meta) => [meta.id, meta]));
      return ids.flatMap((id) => byId.get(id) ?? []);
    },
  };
}
