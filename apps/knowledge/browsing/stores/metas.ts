/*
 * Holds the ids of recent and favourite entries in the window state, and a map from id to entry
 * that turns those ids into lists to show. The id lists are edited through `change`, which updates
 * the window first and the store after it. `enter` puts in the lists of another base and empties
 * the map, so `load` has to follow before any entry shows.
 */
import { computed, type ShallowRef, shallowRef } from 'vue';
import type { ListedEntry } from '../../../../src/common/knowledge/records.ts';
import type { AppStorage } from '../../../../web/services/storage.ts';
import { asTexts } from '../../../../src/common/json.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import { type BaseKey, storeKey } from '../../data/storage-keys.ts';
import { changeStored } from '../../data/stored-list.ts';
import type { WindowState } from '../../window/state.ts';

const RECENT_MAX = 30;

export type Metas = ReturnType<typeof createMetas>;

interface Context {
  state: Pick<WindowState, 'kbId' | 'recentIds' | 'favIds'>;
  storage: AppStorage;
  api: Pick<KnowledgeApi, 'entriesById'>;
}

/** The entries that the user opened last, and the favourites, which may lie anywhere in the base. */
export function createMetas({ state, storage, api }: Context) {
  const { kbId, recentIds, favIds } = state;
  const metaById = shallowRef<ReadonlyMap<string, ListedEntry>>(new Map());

  // Keeps the order of the ids. An id without an entry in the map gives no row but stays in the id
  // list.
  const listed = (ids: ShallowRef<string[]>) => computed(() => ids.value.flatMap((id) => metaById.value.get(id) ?? []));
  const favorites = listed(favIds);

  /** Reads the entries of both lists. Those that are gone drop out. */
  async function load(): Promise<void> {
    const kb = kbId.value;
    const wanted = [...new Set([...favIds.value, ...recentIds.value])];
    if (!kb) return;
    const found = wanted.length > 0 ? await api.entriesById(kb, wanted) : [];
    // If the base changed during the request, the answer is dropped, or the new base would show
    // entries of the old one.
    if (kb === kbId.value) metaById.value = new Map(found.map((entry) => [entry.id, entry]));
  }

  /** Shows a change at once, and then the list with what other windows have made of it. */
  async function change(name: BaseKey, list: ShallowRef<string[]>, edit: (ids: string[]) => string[]): Promise<void> {
    const [kb, before] = [kbId.value, list.value];
    const shown = edit(before);
    list.value = shown;
    // `edit` runs a second time here, on the stored list, so it must depend on its argument alone.
    // A null list starts from what this window had before the edit.
    const changed = changeStored(storage, storeKey(kb, name), (ids) => edit(ids === null ? before : asTexts(ids)));
    // Without the store the list holds for this window all the same.
    const stored = await changed.catch(() => shown);
    // Compares the array itself, not its contents: a later edit has put another array there, and
    // this older answer must not undo it.
    if (kb === kbId.value && list.value === shown) list.value = stored;
  }

  return {
    load,
    favorites,
    recent: listed(recentIds),
    favoriteDocs: computed(() => favorites.value.toSorted((a, b) => b.updatedAt.localeCompare(a.updatedAt))),
    find: (id: string) => metaById.value.get(id),

    read: async (kb: string) => {
      const ids = async (name: BaseKey) => asTexts(await storage.get(storeKey(kb, name), []));
      const [recent, fav] = await Promise.all([ids('recent'), ids('fav')]);
      return { recent, fav };
    },

    enter({ recent, fav }: { recent: string[]; fav: string[] }): void {
      recentIds.value = recent;
      favIds.value = fav;
      metaById.value = new Map();
    },

    noteOpened(id: string): void {
      if (recentIds.value[0] === id) return;
      // Opening b in [a, b, c] gives [b, a, c]. With 30 ids kept, a new one pushes out the last.
      void change('recent', recentIds, (ids) => [id, ...ids.filter((other) => other !== id)].slice(0, RECENT_MAX));
    },

    clearRecent: () => change('recent', recentIds, () => []),
    isFav: (id: string) => favIds.value.includes(id),

    async toggleFav({ id = '' }: { id?: string }): Promise<void> {
      // Decided once, before the edit, so that both runs of it add or both remove. Taking the id
      // out first keeps it single if another window has added it already.
      const isFavorite = favIds.value.includes(id);
      if (!id) return;
      await change('fav', favIds, (ids) => {
        const others = ids.filter((other) => other !== id);
        return isFavorite ? others : [...others, id];
      });
      // A new favourite may have no entry in the map yet, and would be missing from `favorites`
      // until it is read.
      if (!isFavorite) await load();
    },

    /** Entries that are gone leave both lists. */
    forget(ids: ReadonlySet<string>): void {
      const keep = (id: string) => !ids.has(id);
      metaById.value = new Map([...metaById.value].filter(([id]) => keep(id)));
      // A list that holds none of the ids is not written.
      if (!recentIds.value.every(keep)) void change('recent', recentIds, (all) => all.filter(keep));
      if (!favIds.value.every(keep)) void change('fav', favIds, (all) => all.filter(keep));
    },
  };
}
