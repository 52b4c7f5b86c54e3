import { nowIso } from '../../../common/time.ts';
import { genUlid } from '../../../platform/foundation/ulid.ts';
import { jsonList, LIST } from '../sqlite/connection.ts';
import { normName } from '../text/names.ts';
import type { StoreDatabase } from './database.ts';

export function tagSegments(path: string): string[] {
  return path
    .split('/')
    .map((segment) => segment.trim())
    .filter(Boolean);
}

export type TagPaths = ReturnType<typeof createTagPaths>;

/** Entries carry tags by id and people name them by path; this translates both ways. */
export function createTagPaths(database: StoreDatabase) {
  const { db } = database;

  const cache = database.cache(() => {
    const rows = db.all<{ id: string; name: string; parent_id: string }>('SELECT id, name, parent_id FROM tags');
    const tags = new Map(rows.map((row) => [row.id, row]));
    function pathOf(id: string): string {
      const chain = new Set<{ name: string }>();
      for (let tag = tags.get(id); tag && !chain.has(tag); tag = tags.get(tag.parent_id)) chain.add(tag);
      return Array.from(chain, ({ name }) => name)
        .reverse()
        .join('/');
    }
    return new Map(rows.map(({ id }) => [id, pathOf(id)]));
  });

  const child = (parentId: string, name: string) =>
    db.value('SELECT id FROM tags WHERE parent_id = ? AND norm_name = ?', parentId, normName(name));

  function createChild(parentId: string, name: string): string {
    const id = genUlid('t');
    db.run('INSERT INTO tags (id, name, norm_name, parent_id, created_at) VALUES (?, ?, ?, ?, ?)', [
      id,
      name,
      normName(name),
      parentId,
      nowIso(),
    ]);
    // Added in place: an import in which every note brings a new tag would otherwise read them all for each.
    const paths = cache.peek();
    paths?.set(id, parentId ? `${paths.get(parentId)}/${name}` : name);
    database.markChanged();
    return id;
  }

  return {
    child,
    /** The path of every tag, by id. */
    all: cache.get,

    /** The id of the tag at a path, or the empty text. */
    find(path: string): string {
      let id: string | undefined = '';
      for (const name of tagSegments(path)) if (!(id = child(id, name))) return '';
      return id;
    },

    /** As `find`, but creates the levels that are missing. To be called in a transaction. */
    ensure(path: string): string {
      return tagSegments(path).reduce((id, name) => child(id, name) ?? createChild(id, name), '');
    },

    tagSubtreeIds(id: string): string[] {
      return db.column(
        `WITH RECURSIVE below (id) AS (SELECT ? UNION SELECT tags.id FROM tags JOIN below ON parent_id = below.id)
         SELECT id FROM below`,
        id,
      );
    },

    /** The live entries that carry any of the tags. */
    entriesWithTags(tagIds: string[]): string[] {
      return db.column(
        `SELECT DISTINCT entry_id FROM entry_tags JOIN entries ON id = entry_id
         WHERE tag_id IN ${LIST} AND trashed_at IS NULL`,
        jsonList(tagIds),
      );
    },

    changed(): void {
      cache.drop();
      database.markChanged();
    },
  };
}
