/*
 * Holds the state of an open model list: the query, what is folded, and which row is highlighted.
 * Query and fold sets feed `groupedModels`, which is flattened into `visibleModelRows`; the
 * highlight is an index into those rows. Since the index means nothing once the rows change, a new
 * query resets it and a fold change looks its model up again.
 */
import { computed, ref, watch } from 'vue';
import { collapseActiveIndex, pickerGroups, previewVendorRows } from '../picker-groups.ts';
import { clamp } from '../../../../src/common/clamp.ts';
import type { PickerShell } from './picker-shell.ts';

/** A provider with this many models starts collapsed, unless the current model is one of them. */
const COLLAPSE_FROM = 12;

/** A list of models as it stands from its opening on: searched, folded, and with one row highlighted. */
export function useModelList(
  { t, state }: PickerShell,
  select: { readonly options: readonly string[]; readonly value: string },
) {
  const grouped = (ids: readonly string[]) =>
    pickerGroups(ids, t('modelGroupOther'), state.modelWindows, state.modelDetails);

  const modelQuery = ref('');
  const expandedVendors = ref(new Set<string>());
  // Worked out once, so later changes to the options or the current model do not close or open
  // providers.
  const long = grouped(select.options).filter(
    ({ count, vendors }) => count >= COLLAPSE_FROM && !vendors.some(({ rows }) => rows.some(isCurrent)),
  );
  const collapsedProv = ref(new Set(long.map(({ provider }) => provider)));

  const groupedModels = computed(() => {
    const needle = modelQuery.value.trim().toLowerCase();
    // Matches the whole id, provider included, and filters before grouping, so emptied groups
    // vanish.
    const filteredModels = grouped(select.options.filter((id) => id.toLowerCase().includes(needle)));
    const fold = { expanded: [...expandedVendors.value], keepId: select.value, searching: needle !== '' };
    return previewVendorRows(filteredModels, fold).map((group) => {
      // A lone provider has no header to open it by, so it is never collapsed; a search also
      // overrides collapsing.
      const collapsed = group.showHeader && !needle && collapsedProv.value.has(group.provider);
      return { ...group, collapsed, vendors: collapsed ? [] : group.vendors };
    });
  });
  const visibleModelRows = computed(() =>
    groupedModels.value.flatMap(({ vendors }) => vendors.flatMap((vendor) => vendor.rows)),
  );

  const modelActive = ref(Math.max(0, visibleModelRows.value.findIndex(isCurrent)));
  // The synchronous flush resets the index before anyone can read `activeRow` with the old index
  // against the new rows.
  watch(modelQuery, () => (modelActive.value = 0), { flush: 'sync' });

  function isCurrent({ id }: { id: string }): boolean {
    return id === select.value;
  }

  function flip(set: Set<string>, key: string): void {
    // Must be read before the set changes, because the computed rows give the new list afterwards.
    const before = visibleModelRows.value;
    if (!set.delete(key)) set.add(key);
    modelActive.value = collapseActiveIndex(before, modelActive.value, visibleModelRows.value);
  }

  return {
    modelQuery,
    groupedModels,
    activeRow: computed(() => visibleModelRows.value[modelActive.value]),
    // An id that is not visible gives -1, which leaves `activeRow` undefined.
    highlight: (id: string) => void (modelActive.value = visibleModelRows.value.findIndex((row) => row.id === id)),
    step: (by: number) =>
      void (modelActive.value = clamp(modelActive.value + by, 0, visibleModelRows.value.length - 1)),
    toggleSubProv: (provider: string) => flip(collapsedProv.value, provider),
    toggleSubVendorMore: (key: string) => flip(expandedVendors.value, key),
  };
}
