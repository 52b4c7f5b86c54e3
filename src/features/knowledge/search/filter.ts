import { asText, isRecord } from '../../../common/json.ts';
import type { SearchFilter } from '../../../common/knowledge/search.ts';
import type { KbStore } from '../providers/complete-store.ts';
import type { EntryConditions, LiteMeta } from '../store/listing.ts';
import { normTags } from '../text/names.ts';

/** Whether one of the tags is the wanted one or lies below it. */
export function carriesTag(tags: readonly string[], wanted: string): boolean {
  return tags.some((tag) => tag === wanted || tag.startsWith(`${wanted}/`));
}

/** The conditions that outside data validly states; null when there is none. */
export function normalizeFilter(raw: unknown): SearchFilter | null {
  if (!isRecord(raw)) return null;
  const filter: SearchFilter = {};
  const tags = normTags(raw.tags);
  if (tags.length > 0) filter.tags = tags;
  if (tags.length > 0 && raw.tagsExact === true) filter.tagsExact = true;
  for (const name of ['modality', 'source', 'since', 'until'] as const) {
    if (asText(raw[name])) filter[name] = asText(raw[name]);
  }
  if (raw.pinned === true) filter.pinned = true;
  if (/^\d{4}-\d\d$/.test(asText(raw.month))) filter.month = asText(raw.month);
  if (asText(raw.under).trim()) filter.under = asText(raw.under).trim();
  return Object.keys(filter).length > 0 ? filter : null;
}

/** Judges every condition but `under`, which needs the tree. */
export function matchFilter(meta: LiteMeta & { tags?: readonly string[] }, filter: SearchFilter | null): boolean {
  const { tags = [], tagsExact, modality, source, since, until, pinned, month } = filter ?? {};
  return (
    tags.every((tag) => (tagsExact ? meta.tags?.includes(tag) : carriesTag(meta.tags ?? [], tag))) &&
    (!modality || meta.modality === modality) &&
    (!source || meta.source.includes(source)) &&
    (!since || meta.updatedAt >= since) &&
    (!until || meta.updatedAt <= until) &&
    (!pinned || meta.pinned) &&
    (!month || meta.createdAt.startsWith(month))
  );
}

/** The filter as a store takes it: tags go through its tag tree, the rest is a predicate. `under` is left out. */
export function storeFilter(filter: SearchFilter | null): EntryConditions {
  if (!filter) return {};
  const { tags, tagsExact = false, ...rest } = filter;
  return { filter: (meta) => matchFilter(meta, rest), tags, tagsExact };
}

/** The entries that pass. Throws when `under` names no document. */
export function allowedIds(store: KbStore, filter: SearchFilter | null): Set<string> {
  const { under, ...rest } = filter ?? {};
  if (!under) return store.matchIds(storeFilter(rest));
  const subtree = new Set(store.subtreeEntryIds(store.resolveParent(under)));
  return Object.keys(rest).length > 0 ? subtree.intersection(store.matchIds(storeFilter(rest))) : subtree;
}
