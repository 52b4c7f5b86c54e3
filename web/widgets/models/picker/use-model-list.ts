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

  const query = ref('');
  const expandedVendors = ref(new Set<string>());
  const long = grouped(select.options).filter(
    ({ count, vendors }) => count >= COLLAPSE_FROM && !vendors.some(({ rows }) => rows.some(isCurrent)),
  );
  const collapsedProviders = ref(new Set(long.map(({ provider }) => provider)));

  const groups = computed(() => {
    const needle = query.value.trim().toLowerCase();
    const matching = grouped(select.options.filter((id) => id.toLowerCase().includes(needle)));
    const fold = { expanded: [...expandedVendors.value], keepId: select.value, searching: needle !== '' };
    return previewVendorRows(matching, fold).map((group) => {
      const collapsed = group.showHeader && !needle && collapsedProviders.value.has(group.provider);
      return { ...group, collapsed, vendors: collapsed ? [] : group.vendors };
    });
  });
  const rows = computed(() => groups.value.flatMap(({ vendors }) => vendors.flatMap((vendor) => vendor.rows)));

  const active = ref(Math.max(0, rows.value.findIndex(isCurrent)));
  watch(query, () => (active.value = 0), { flush: 'sync' });

  function isCurrent({ id }: { id: string }): boolean {
    return id === select.value;
  }

  function flip(set: Set<string>, key: string): void {
    const before = rows.value;
    if (!set.delete(key)) set.add(key);
    active.value = collapseActiveIndex(before, active.value, rows.value);
  }

  return {
    query,
    groups,
    activeRow: computed(() => rows.value[active.value]),
    highlight: (id: string) => void (active.value = rows.value.findIndex((row) => row.id === id)),
    step: (by: number) => void (active.value = clamp(active.value + by, 0, rows.value.length - 1)),
    toggleSubProv: (provider: string) => flip(collapsedProviders.value, provider),
    toggleSubVendorMore: (key: string) => flip(expandedVendors.value, key),
  };
}
