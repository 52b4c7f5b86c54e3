import { computed, shallowRef } from 'vue';
import type { SearchFilter } from '../../../../src/common/knowledge/search.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import type { ListFilter } from '../../documents/document-tab.ts';
import type { WindowState } from '../../window/state.ts';

/** Narrows the list of a folder, or makes one of the whole base. */
export interface EntryListFilter {
  tags: string[];
  /** Empty for all. */
  modality: string;
  /** With everything below the folder. */
  recursive: boolean;
  month: string;
}

const NO_FILTER: EntryListFilter = { tags: [], modality: '', recursive: false, month: '' };

export type EntryList = ReturnType<typeof createEntryList>;

interface Context {
  state: Pick<WindowState, 'kbId' | 'parentId' | 'list'>;
  api: Pick<KnowledgeApi, 'listEntries'>;
}

/** The list in the main area: what lies in a folder, or what meets a filter. */
export function createEntryList({ state: { kbId, parentId, list }, api }: Context) {
  const lf = shallowRef<EntryListFilter>(NO_FILTER);
  const loading = shallowRef(false);
  let latest = 0;

  async function reloadList(): Promise<void> {
    const current = ++latest;
    const [kb, { tags, modality, month, recursive }] = [kbId.value, lf.value];
    if (!kb) {
      list.value = [];
      return;
    }
    const filter: SearchFilter = { ...(tags.length > 0 && { tags }), ...(modality && { modality }) };
    if (month) filter.month = month;
    const isFiltered = Object.keys(filter).length > 0;
    loading.value = true;
    const listing = { parent: parentId.value, recursive, ...(isFiltered && { filter }) };
    // A list that can't be read shows as empty: its folder has been deleted, or the shell tells of a lost connection.
    const found = await api.listEntries(kb, listing, { reportError: false }).catch(() => []);
    if (current !== latest) return;
    list.value = found;
    loading.value = false;
  }

  function setFilter(change: Partial<EntryListFilter>): void {
    lf.value = { ...lf.value, ...change };
  }

  return {
    lf,
    loading,
    hasFilters: computed(() => lf.value.tags.length > 0 || lf.value.modality !== '' || lf.value.month !== ''),
    reloadList,

    /** Shows the list of a tab. */
    enter(filter: ListFilter | undefined): void {
      const { tags = [], modality = '', month = '' } = filter && 'recursive' in filter ? filter : {};
      lf.value = { tags: [...tags], modality, month, recursive: !!filter && 'recursive' in filter };
      list.value = [];
      void reloadList();
    },

    async narrow(change: Partial<EntryListFilter>): Promise<void> {
      setFilter(change);
      await reloadList();
    },

    async clearFilters(): Promise<void> {
      lf.value = NO_FILTER;
      await reloadList();
    },
  };
}
