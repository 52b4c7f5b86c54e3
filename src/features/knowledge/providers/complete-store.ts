import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { Store } from '../contracts.ts';
import type { SqliteStore } from '../store/sqlite-store.ts';
import { normName } from '../text/names.ts';

type NoSubstitute =
  | 'dir'
  | 'ready'
  | 'metaVersion'
  | 'watch'
  | 'watchOthers'
  | 'noticeOthers'
  | 'close'
  | 'getConfig'
  | 'setConfig'
  | 'children';
type Substitutes = Omit<SqliteStore, keyof Required<Store> & (NoSubstitute | RequiredMember)>;
/**
 * An optional member admits `undefined` and maps to `never`, which drops out of the union and
 * leaves the required keys.
 */
type RequiredMember = { [Key in keyof Store]-?: undefined extends Store[Key] ? never : Key }[keyof Store];

/** A store that can do all the kernel asks of it. */
export type KbStore = Store & Substitutes;

/** Gives a plug-in's store the members that it may leave out: worked out from the others, or doing nothing. */
export function completeStore(store: Store, t: Translate): KbStore {
  // `in` also finds inherited members, so the methods of a class instance are not replaced.
  const missing = Object.entries(substitutes(store, t)).filter(([name]) => !(name in store));
  // The store is changed in place, so its own methods see the added members through `this`.
  return Object.assign(store, Object.fromEntries(missing)) as KbStore;
}

function substitutes(store: Store, t: Translate): Substitutes {
  // The outer call only names the action; the error comes when the member is used.
  const unsupported = (action: string) => () => {
    throw new Error(t('knowledge.notAvailable', { action }));
  };
  const nothing = () => {};
  const none = () => [];

  return {
    getMeta: (id) => store.getEntry(id),
    hasEntry: (id) => !!store.getEntry(id),
    findByTitle: (title) => store.allEntries().find((meta) => normName(meta.title) === normName(title)) ?? null,
    closestByTags: () => store.allEntries(),
    matchIds(conditions) {
      const ids = new Set<string>();
      for (let offset = 0; ;) {
        const { items, total } = store.listEntries({ ...conditions, offset, limit: 500 });
        for (const { id } of items) ids.add(id);
        // Moves on by what came back, so a store that caps its pages below 500 loses nothing. With
        // 1200 matches in full pages the offsets are 0, 500 and 1000. An empty page ends the loop
        // even if `total` is too high.
        offset += items.length;
        if (items.length === 0 || offset >= total) return ids;
      }
    },
    countIsolated({ entryIds, linkedFrom } = {}) {
      // Without `entryIds` all entries count, but an empty list gives an empty scope and so 0.
      const [scope, linked] = [entryIds && new Set(entryIds), new Set(linkedFrom)];
      const alone = store.allEntries().filter(({ id, links }) => links.length === 0 && !linked.has(id));
      return alone.filter(({ id }) => !scope || scope.has(id)).length;
    },
    withLock: (work) => work(),
    setOrder: unsupported('setOrder'),
    labelRevision: unsupported('label'),
    listAssets: none,
    renameAsset: () => false,
    purgeExpiredTrash: () => 0,
    countUnindexed: () => 0,
    listUnindexedSheetIds: none,
    listUnindexedPdfIds: none,
    listLegacyStoreOnlyImageIds: none,
    listDismissed: none,
    countDismissed: () => 0,
    setDismissed: () => false,
    listLlmEdges: () => new Map(),
    putLlmEdges: nothing,
    removeLlmMentions: nothing,
    listExternal: none,
    putExternal: nothing,
    removeExternal: nothing,
  };
}
