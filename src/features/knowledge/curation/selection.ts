import { asRecord, asText, asTexts, type JsonObject } from '../../../common/json.ts';
import type { EntryMeta } from '../../../common/knowledge/entry.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { KbStore } from '../providers/complete-store.ts';
import { matchFilter, normalizeFilter, storeFilter } from '../search/filter.ts';

const MAX_SELECTED = 500;

const FILTERS = ['tags', 'tagsExact', 'modality', 'source', 'since', 'until', 'pinned', 'month', 'under'];

/** A search may pass over a condition that it doesn't know. Here, that would take in the whole base. */
function checkFilter(given: unknown, t: Translate): void {
  const known = asRecord(normalizeFilter(given));
  const said = ([name, value]: [string, unknown]) =>
    name !== 'tagsExact' && (value === false || [value].flat().some(Boolean));
  const ignored = Object.entries(asRecord(given)).filter((one) => said(one) && !(one[0] in known));
  if (ignored.length === 0) return;
  const names = ignored.map(([name, value]) => (value === false ? `${name}: false` : name)).join(', ');
  throw new Error(t('knowledge.filterNotUnderstood', { names, filters: FILTERS.join('|') }));
}

/** What a call chooses, in `select` or beside it. What is passed over here would leave the whole base chosen. */
export function selectionOf({ id, ids, select, under, filter }: JsonObject): JsonObject {
  const given = asRecord(select);
  const named = [given.ids, ids, id].find((some) => asTexts([some].flat()).length > 0);
  return { ...given, ids: named, under: given.under || under, filter: given.filter ?? filter };
}

/** The entries named by `ids`; else those `under` a folder, the folder first, that match the `filter`. */
export function selectEntries(
  store: KbStore,
  { ids, under, filter: given, recursive }: JsonObject,
  t: Translate,
): EntryMeta[] {
  // One id given without its list must not fall through to the whole base.
  const named = Array.isArray(ids) ? ids : [ids].filter(Boolean);
  if (named.length > 0) return asTexts(named).flatMap((id) => store.getMeta(id) ?? []);

  checkFilter(given, t);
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
