import { asText, asTexts, type JsonObject } from '../../../common/json.ts';
import type { EntryMeta } from '../../../common/knowledge/entry.ts';
import type { KbStore } from '../providers/complete-store.ts';
import { matchFilter, normalizeFilter, storeFilter } from '../search/filter.ts';

const MAX_SELECTED = 500;

/** The entries named by `ids`; else those `under` a folder, the folder first, that match the `filter`. */
export function selectEntries(store: KbStore, { ids, under, filter: given, recursive }: JsonObject): EntryMeta[] {
  // One id given without its list must not fall through to the whole base.
  const named = Array.isArray(ids) ? ids : [ids].filter(Boolean);
  if (named.length > 0) return asTexts(named).flatMap((id) => store.getMeta(id) ?? []);

  const filter = normalizeFilter(given);
  const parentId = store.resolveParent(asText(under) || filter?.under);
  const folder = parentId ? store.getMeta(parentId) : null;
  const { items } = store.listEntries({
    ...storeFilter(filter),
    parentId,
    recursive: recursive !== false,
    limit: MAX_SELECTED,
  });
  return (folder && matchFilter(folder, filter) ? [folder, ...items] : items).slice(0, MAX_SELECTED);
}
