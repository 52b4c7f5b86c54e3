import { computed, ref } from 'vue';
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { Browser } from '../browse/browser.ts';
import type { Text } from '../texts/texts.ts';
import type { Row } from './kinds.ts';
import { comparison, createSorter, type Sort, type SortKey } from './sort-rows.ts';

export type RowList = ReturnType<typeof createRowList>;

/** The rows on show: the folder's or the search's, in the order that the columns give. */
export function createRowList({ folder, search }: Browser, os: Os, t: Text) {
  const sort = ref<Sort>({ key: 'name', asc: true });
  const compare = computed(() => comparison(sort.value, os.lang, t));
  const sorter = createSorter();
  const sortedEntries = computed<readonly Row[]>(() =>
    sorter(search.isOn() ? search.searchResults.value : folder.value.rows, compare.value),
  );

  return {
    sort,
    sortedEntries,
    /** A column begins with the names from A, and with the largest and the newest. */
    toggleSort(key: SortKey): void {
      const first = key === 'name' || key === 'kind';
      sort.value = { key, asc: sort.value.key === key ? !sort.value.asc : first };
    },
  };
}
