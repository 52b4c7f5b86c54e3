/*
 * Finds one entry or lists many in a knowledge base, waiting for the base's runtime before asking
 * its store. A single entry comes back with its assets and the number of its revisions, and may be
 * counted as a view. A listing folds the filter and the search words into one predicate, which it
 * hands to the store.
 */
import { entryNameTexts, nameMatchesAll, queryTokens } from '../../../common/knowledge/name-match.ts';
import type { EntryDetail, EntryPage } from '../../../common/knowledge/records.ts';
import type { Runtimes } from '../kernel/runtimes.ts';
import { allowedIds, normalizeFilter, storeFilter } from '../search/filter.ts';
import type { EntryConditions, ListOptions, LiteMeta } from '../store/listing.ts';

/** Of `id`, `title` and `path`, the first that finds an entry counts. */
export interface EntryLookup {
  id?: string;
  title?: string;
  path?: string;
  /** Counts the read as a view by that user or session. */
  track?: string;
  userId?: string;
  sessionId?: string;
}

export interface EntryListing extends Omit<ListOptions, keyof EntryConditions> {
  filter?: unknown;
  /** Words that must each match the title or the file's name, literally or by pinyin. */
  q?: string;
}

export function createEntryReads({ requireRuntime }: Runtimes) {
  async function getEntry(kb: string, lookup: EntryLookup): Promise<EntryDetail | null> {
    const { id, title, path, track, userId, sessionId } = lookup;
    const { store, stats } = await requireRuntime(kb);
    // A miss on one falls through to the next. The path is normalised first, so `\notes\a.md` is
    // looked up as `notes/a.md`.
    const found =
      (id && store.getMeta(id)) ||
      (title && store.findByTitle(title)) ||
      (path && store.findByPath(path.replaceAll('\\', '/').replace(/^\/+/, '')));
    const entry = found && store.getEntry(found.id);
    if (!entry) return null;
    // Counted only once the entry is found, and skipped where the runtime keeps no statistics.
    if (track) stats?.record('view', entry.id, { userId, sessionId });
    return { ...entry, assets: store.listAssets(entry.id), history: store.listHistory(entry.id).length };
  }

  async function listEntries(kb: string, { filter: raw, q = '', ...options }: EntryListing = {}): Promise<EntryPage> {
    const { store } = await requireRuntime(kb);
    const filter = normalizeFilter(raw);
    // With a folder condition, the ids allowed by the whole filter are worked out beforehand, so
    // the predicate needs only to test membership.
    const allowed = filter?.under && allowedIds(store, filter);
    const conditions: EntryConditions = allowed ? { filter: ({ id }) => allowed.has(id) } : storeFilter(filter);
    const words = queryTokens(q);
    // This replaces the filter's own predicate in the spread below, so it must apply that one too.
    // Otherwise search words would bring back entries that the filter excludes.
    const isNamed = (meta: LiteMeta) =>
      (conditions.filter?.(meta) ?? true) && nameMatchesAll(entryNameTexts(meta), words);
    return store.listEntries({ ...options, ...conditions, ...(words.length > 0 && { filter: isNamed }) });
  }

  return { getEntry, listEntries };
}
