/*
 * Works out the figures shown about a base, for all its live entries or for a given set. `stats`
 * reads one row of facts per entry and derives most figures from these rows in memory, so they
 * agree with each other; tags and trash have queries of their own. `countIsolated` counts in SQL
 * instead, and also takes related edges into account.
 */
import type { StoreStats, TagRecord } from '../../../common/knowledge/records.ts';
import { DAY_MS } from '../../../common/time.ts';
import { confinedTo, jsonList, LIST } from '../sqlite/connection.ts';
import { termFreq } from '../text/tokenize.ts';
import type { StoreCore } from './core.ts';
import { IN_TRASH } from './trash.ts';

/** Confines a figure to these entries. */
export interface EntryScope {
  entryIds?: readonly string[] | null;
}

/**
 * One row per live entry. SQLite has no booleans, so `pinned`, `summarised` and `tagged` arrive as
 * 0 or 1.
 */
interface Facts {
  modality: string;
  created: string;
  updated: string;
  pinned: number;
  summarised: number;
  tagged: number;
  links: number;
  attachments: number;
}

/**
 * Empty keys are dropped, so the counts can add up to less than the number of entries.
 */
const tally = (keys: string[]) => Object.fromEntries(termFreq(keys.filter(Boolean)));

export function createStatistics({ db, tagPaths }: StoreCore, listTags: () => TagRecord[]) {
  function tagCounts({ entryIds }: EntryScope): StoreStats['tags'] {
    // Without a scope, declared tags that no entry uses appear with a count of 0. The scoped query
    // below gives only tags in use.
    if (!entryIds) return listTags().map(({ name, count }) => ({ name, count }));
    const paths = tagPaths.all();
    const counts = db.tuples<[string, number]>(
      `SELECT tag_id, count(*) FROM entry_tags JOIN entries ON id = entry_id
       WHERE trashed_at IS NULL AND entry_id IN ${LIST} GROUP BY tag_id`,
      jsonList(entryIds),
    );
    // A tag id without a known path gets an empty name and is filtered out. Equal counts are
    // ordered by name.
    return counts
      .map(([id, count]) => ({ name: paths.get(id) ?? '', count }))
      .filter(({ name }) => name)
      .sort((a, b) => b.count - a.count || a.name.localeCompare(b.name));
  }

  return {
    stats(now: number | Date = Date.now(), scope: EntryScope = {}): StoreStats {
      // No ids means the whole base, an empty list means no entries.
      const [inScope, params] = confinedTo('id', scope.entryIds);
      // An entry that was never updated takes its creation time, so that it still has an age.
      const rows = db.all<Facts>(
        `SELECT modality, created_at AS created, iif(updated_at = '', created_at, updated_at) AS updated,
           pinned, summary <> '' AS summarised,
           EXISTS (SELECT 1 FROM entry_tags WHERE entry_id = e.id) AS tagged,
           (SELECT count(*) FROM entry_links WHERE from_id = e.id) AS links,
           (SELECT count(*) FROM attachments WHERE entry_id = e.id) AS attachments
         FROM entries e WHERE trashed_at IS NULL AND ${inScope}`,
        ...params,
      );
      // With 0, 2 and 3 links in three rows, `having` gives 2 and `total` gives 5.
      const having = (fact: keyof Facts) => rows.filter((row) => row[fact]).length;
      const total = (fact: 'links' | 'attachments') => rows.reduce((sum, row) => sum + row[fact], 0);
      // In days. An unreadable date gives NaN, which fails each comparison below, so that entry is
      // neither recent nor stale. One of 60 days is in neither group as well.
      const ages = rows.map(({ updated }) => (Number(now) - Date.parse(updated)) / DAY_MS);
      return {
        entries: rows.length,
        byModality: tally(rows.map(({ modality }) => modality)),
        byMonth: tally(rows.map(({ created }) => created.slice(0, 7))),
        byUpdatedMonth: tally(rows.map(({ updated }) => updated.slice(0, 7))),
        tags: tagCounts(scope),
        trash: db.count(`entries WHERE ${IN_TRASH}`),
        pinned: having('pinned'),
        tagged: having('tagged'),
        withSummary: having('summarised'),
        withLinks: having('links'),
        withAttachments: having('attachments'),
        untagged: rows.length - having('tagged'),
        isolated: rows.length - having('links'),
        attachmentCount: total('attachments'),
        linkCount: total('links'),
        recent7: ages.filter((days) => days <= 7).length,
        recent30: ages.filter((days) => days <= 30).length,
        stale90: ages.filter((days) => days > 90).length,
      };
    },

    /** The entries without a manual link that are not among `linkedFrom`, the sources of related edges. */
    countIsolated({ entryIds, linkedFrom = [] }: EntryScope & { linkedFrom?: readonly string[] } = {}): number {
      const [inScope, params] = confinedTo('id', entryIds);
      // Parameters bind by position, so those of the scope must come before `linkedFrom`.
      return db.count(
        `entries e WHERE trashed_at IS NULL AND ${inScope} AND id NOT IN ${LIST}
         AND NOT EXISTS (SELECT 1 FROM entry_links WHERE from_id = e.id)`,
        ...params,
        jsonList(linkedFrom),
      );
    },
  };
}
