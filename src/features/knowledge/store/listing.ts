/*
 * Answers the questions that concern many entries: pages, filters, tag overlap, full scans and
 * counts. A page is found in two steps: pageOfIds settles the matching ids and their total, then
 * the reader loads full metadata for the ids of that page alone. Plain requests are sorted and cut
 * by SQLite. Those with a filter, tags, or an order by title or path load light rows first and are
 * finished in memory by collect and a sort.
 */
import type { EntryMeta } from '../../../common/knowledge/entry.ts';
import type { EntryPage, EntryRef } from '../../../common/knowledge/records.ts';
import { collate, compareText } from '../../../common/order.ts';
import { jsonList, LIST, rowCount } from '../sqlite/connection.ts';
import type { StoreCore } from './core.ts';
import type { TreeShape } from './tree-mirror.ts';
import { childCounts, shown } from './tree-listing.ts';
import { SIBLING_ORDER, type Tree } from './tree.ts';

/** All that a filter gets to see of an entry. */
export type LiteMeta = Readonly<
  Pick<EntryMeta, 'id' | 'title' | 'path' | 'source' | 'modality' | 'pinned' | 'createdAt' | 'updatedAt'>
>;

export interface EntryConditions {
  filter?: ((entry: LiteMeta) => boolean) | null;
  /** An entry must carry each of these tags or, unless `tagsExact`, one below it. */
  tags?: readonly string[] | null;
  tagsExact?: boolean;
}

export interface ListOptions extends EntryConditions {
  parentId?: string;
  recursive?: boolean;
  /** Includes the entries that belong to boards. */
  embedded?: boolean;
  offset?: number;
  limit?: number;
  sort?: 'order' | 'updated' | 'created' | 'title';
}

type LiteRow = Omit<LiteMeta, 'path' | 'pinned'> & { pinned: 0 | 1 };

const LITE_COLS = 'id, title, source, modality, pinned, created_at AS createdAt, updated_at AS updatedAt';
const MAX_PAGE = 500;
const SQL_ORDER = { order: SIBLING_ORDER, updated: 'updated_at DESC, id', created: 'created_at DESC, id' };

const newestFirst = (a: string, b: string) => compareText(b, a);

function liteMeta(row: LiteRow, shape: TreeShape): LiteMeta {
  let path: string | undefined;
  return {
    ...row,
    pinned: row.pinned === 1,
    // Worked out on first read and then kept, since many filters never look at the path. Spreading
    // the object reads it too.
    get path() {
      return (path ??= shape.entryPath(row.id));
    },
  };
}

export function createListing({ database, db, mirror, tagPaths, reader }: StoreCore, tree: Tree) {
  const everyEntry = database.perVersion(() => reader.metasWhere('1'));

  /** The entries of `source`, an SQL condition, that also meet the caller's conditions. */
  function collect({ filter, tags, tagsExact }: EntryConditions, source: string, ...params: string[]): LiteMeta[] {
    let rows = db.all<LiteRow>(`SELECT ${LITE_COLS} FROM entries WHERE ${source}`, ...params);
    // Each tag narrows the rows further, so an entry must satisfy all of them. A path with no tag
    // behind it ends the search, as no entry can carry it.
    for (const path of tags ?? []) {
      const tagId = tagPaths.find(path);
      if (!tagId) return [];
      const tagged = new Set(tagPaths.entriesWithTags(tagsExact ? [tagId] : tagPaths.tagSubtreeIds(tagId)));
      rows = rows.filter(({ id }) => tagged.has(id));
    }
    const shape = mirror.shape();
    return rows.map((row) => liteMeta(row, shape)).filter((entry) => !filter || filter(entry));
  }

  /** The SQL condition for what lies under a parent, and its parameters. */
  function scope(parentId: string, recursive: boolean, embedded: boolean): [string, ...string[]] {
    if (!recursive) return [`parent_id = ? AND ${shown(embedded)}`, parentId];
    // The empty parent is the root, and everything lies below it, so no list of ids is needed.
    if (!parentId) return [shown(embedded)];
    // A parent does not count as lying under itself.
    const below = tree.subtreeEntryIds(parentId).filter((id) => id !== parentId);
    return [`id IN ${LIST} AND ${shown(embedded)}`, jsonList(below)];
  }

  function pageOfIds(options: ListOptions, offset: number, limit: number): { ids: string[]; total: number } {
    const { recursive = true, embedded = true, sort = 'order' } = options;
    const [source, ...params] = scope(tree.resolveParent(options.parentId), recursive, embedded);
    // Across several levels the sibling order means nothing by itself, so the default order of a
    // recursive listing is by path, which SQL has no column for.
    const byPath = recursive && sort === 'order';
    if (!options.filter && !options.tags?.length && sort !== 'title' && !byPath) {
      const page = `SELECT id FROM entries WHERE ${source} ORDER BY ${SQL_ORDER[sort]} LIMIT ? OFFSET ?`;
      return { ids: db.column(page, ...params, limit, offset), total: db.count(`entries WHERE ${source}`, ...params) };
    }

    // For one level the SQL order stays as it is when sort is 'order', because no branch below
    // applies then. For the other sorts it decides ties, as the array sort is stable.
    const found = collect(options, recursive ? source : `${source} ORDER BY embedded, ${SIBLING_ORDER}`, ...params);
    if (sort === 'updated') found.sort((a, b) => newestFirst(a.updatedAt, b.updatedAt));
    else if (sort === 'created') found.sort((a, b) => newestFirst(a.createdAt, b.createdAt));
    else if (sort === 'title') found.sort((a, b) => collate(a.title, b.title));
    else if (byPath) found.sort((a, b) => collate(a.path, b.path));
    // The total is taken before the cut: with 120 found, offset 100 and limit 50, the page has 20
    // ids and the total is still 120.
    return { ids: found.slice(offset, offset + limit).map(({ id }) => id), total: found.length };
  }

  return {
    listEntries(options: ListOptions = {}): EntryPage {
      const offset = options.offset && options.offset > 0 ? rowCount(options.offset, 0) : 0;
      const limit = Math.min(MAX_PAGE, rowCount(options.limit, 50));
      const { ids, total } = pageOfIds(options, offset, limit);
      const counts = childCounts(db, ids, false);
      const items = reader.metasOf(ids).map((meta) => ({ ...meta, childCount: counts.get(meta.id) ?? 0 }));
      return { items, total, offset, limit };
    },

    matchIds: (conditions: EntryConditions = {}) => new Set(collect(conditions, shown(true)).map(({ id }) => id)),

    // The copies are shallow. A caller may reassign their fields without touching what everyEntry
    // returned, but nested values such as the tags are shared.
    allEntries: (): EntryMeta[] => everyEntry().map((meta) => ({ ...meta })),

    /** The entries that share two tags or more with this one, those with the greatest overlap first. */
    closestByTags(id: string, limit: number): EntryMeta[] {
      const tagCount = (entry: string) => `(SELECT count(*) FROM entry_tags WHERE entry_id = ${entry})`;
      // Overlap is the shared tags divided by the distinct tags of both: entries with 3 and 4 tags
      // that share 2 score 2 / (3 + 4 - 2) = 0.4. The factor 1.0 prevents integer division, which
      // would make nearly every score 0. CROSS JOIN keeps SQLite from reordering the join, so the
      // grouped tag matches drive it.
      const ids = db.column(
        `SELECT e.id FROM (
           SELECT entry_id, count(*) AS shared FROM entry_tags
           WHERE tag_id IN (SELECT tag_id FROM entry_tags WHERE entry_id = ?1) AND entry_id <> ?1
           GROUP BY entry_id HAVING shared >= 2
         ) CROSS JOIN entries e ON e.id = entry_id WHERE trashed_at IS NULL
         ORDER BY 1.0 * shared / (${tagCount('?1')} + ${tagCount('e.id')} - shared) DESC, e.rowid LIMIT ?2`,
        id,
        limit,
      );
      return reader.metasOf(ids);
    },

    /** Every live entry in id order, read a batch at a time. No cursor stays open, so the store may be used between. */
    *iterEntries({ batch = 500 } = {}): Generator<EntryMeta & { bodyEmpty: boolean }> {
      // Each batch starts after the last id of the one before. A short batch has nothing at
      // ids[batch - 1], which ends the loop: 1200 entries are read as 500, 500 and 200. With
      // exactly 1000, a third read finds nothing and ends it.
      for (let last: string | undefined = ''; last !== undefined;) {
        // The left join keeps entries without a body row, and coalesce makes them count as blank.
        // So does a body of only spaces, tabs and line breaks.
        const blank: Map<string, number> = new Map(
          db.tuples<[string, number]>(
            `SELECT id, trim(coalesce(body, ''), char(32, 9, 10, 13)) = '' FROM entries LEFT JOIN entry_bodies USING (id)
             WHERE trashed_at IS NULL AND id > ? ORDER BY id LIMIT ?`,
            last,
            batch,
          ),
        );
        const ids = [...blank.keys()];
        for (const meta of reader.metasOf(ids)) yield { ...meta, bodyEmpty: blank.get(meta.id) === 1 };
        last = ids[batch - 1];
      }
    },

    counts({ parentId = '', entriesOnly = false } = {}): { entries: number; topDocs: EntryRef[]; version: number } {
      database.syncExternal();
      const entries = parentId ? tree.subtreeEntryIds(parentId).length : db.count(`entries WHERE ${shown(true)}`);
      // The top documents are gathered only for a count of the whole base, and not when the caller
      // wants just the number.
      const topDocs = parentId || entriesOnly ? [] : tree.children().map(({ id, title }) => ({ id, title }));
      return { entries, topDocs, version: database.metaVersion };
    },
  };
}
