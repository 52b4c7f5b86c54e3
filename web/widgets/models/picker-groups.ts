/*
 * Builds the picker's tree of providers, vendors and models from a flat list of ids, then folds it
 * for display. `pickerGroups` parses the ids, groups them twice and attaches icons, context sizes
 * and modalities to the rows. `previewVendorRows` takes that result and returns copies with fewer
 * rows, so the full tree can be folded again with other options. `collapseActiveIndex` then maps a
 * highlighted position from the old rows to the new ones.
 */
import { type Brand, brandIcon, OTHER_LABEL, vendorGroupKey, vendorLabel } from './brands.ts';
import { formatContextWindow, type Modalities } from './model-card.ts';
import { cmpLabel, cmpModelName, type ParsedModelId, parseModelId } from './model-id.ts';

/** The rows that a folded vendor group shows. */
export const VENDOR_PREVIEW = 3;

export interface PickerRow extends Required<Modalities> {
  id: string;
  name: string;
  brand: Brand;
  ctx: string;
}

interface VendorGroup {
  vendor: string;
  label: string;
  brand: Brand;
  showHeader: false;
  rows: PickerRow[];
}

export interface FoldedVendorGroup extends VendorGroup {
  /**
   * Provider and vendor joined by a slash, the form in which `expanded` names a group.
   */
  key: string;
  /** The number of hidden rows. */
  more: number;
  /**
   * Stays true for a group that the user opened, so that it can be folded again; a search makes it
   * false.
   */
  foldable: boolean;
}

export interface ProviderGroup<Vendor = VendorGroup> {
  provider: string;
  label: string;
  brand: Brand;
  /**
   * Counts all the provider's models, including rows that folding hides.
   */
  count: number;
  vendors: Vendor[];
  showHeader: boolean;
}

export interface FoldOptions {
  limit?: number;
  /** The keys of the vendor groups that the user opened. */
  expanded?: readonly string[];
  /** The current model, which is never folded away. */
  keepId?: string;
  searching?: boolean;
}

type Grouped = [key: string, models: ParsedModelId[]][];
type ByModelId<T> = Readonly<Record<string, T | undefined>> | null;

function groupInLabelOrder(models: readonly ParsedModelId[], keyOf: (model: ParsedModelId) => string, other: string) {
  // Sorts by the displayed label rather than the key, so kimi's place comes from "Kimi". Groups
  // with equal labels stay in order of first appearance, because the sort is stable.
  return [...Map.groupBy(models, keyOf)].sort(([a], [b]) => cmpLabel(vendorLabel(a, other), vendorLabel(b, other)));
}

export function groupByProvider(items: readonly ParsedModelId[], otherLabel = OTHER_LABEL): Grouped {
  // Ids without a provider share the key `otherLabel`, which is then also their heading.
  return groupInLabelOrder(items, (model) => model.provider || otherLabel, otherLabel);
}

export function vendorGroups(items: readonly ParsedModelId[], otherLabel = OTHER_LABEL): Grouped {
  const groups = groupInLabelOrder(items, vendorGroupKey, otherLabel);
  // Sorting in place is fine here: `Map.groupBy` made these arrays, so the caller's `items` keep
  // their order.
  for (const [, models] of groups) models.sort((a, b) => cmpModelName(a.name, b.name));
  return groups;
}

/** What every model picker shows: providers, then vendors, then models. */
export function pickerGroups(
  ids: readonly string[],
  otherLabel = OTHER_LABEL,
  windows?: ByModelId<number>,
  details?: ByModelId<Modalities>,
): ProviderGroup[] {
  const rowOf = (model: ParsedModelId): PickerRow => ({
    id: model.full,
    name: model.name || model.full,
    brand: brandIcon(vendorGroupKey(model) || model.vendor || model.provider),
    ctx: formatContextWindow(windows?.[model.full]),
    input: details?.[model.full]?.input ?? [],
    output: details?.[model.full]?.output ?? [],
  });
  const providers = groupByProvider(ids.map(parseModelId), otherLabel);
  return providers.map(([provider, models]) => ({
    provider,
    label: vendorLabel(provider, otherLabel),
    brand: brandIcon(provider, 'provider'),
    count: models.length,
    vendors: vendorGroups(models, otherLabel).map(([vendor, ofVendor]) => ({
      vendor,
      label: vendorLabel(vendor, otherLabel),
      brand: brandIcon(vendor),
      showHeader: false,
      rows: ofVendor.map(rowOf),
    })),
    showHeader: providers.length > 1,
  }));
}

/** Folds long vendor groups to their first rows. */
export function previewVendorRows(
  groups: readonly ProviderGroup[],
  { limit = VENDOR_PREVIEW, expanded = [], keepId, searching = false }: FoldOptions = {},
): ProviderGroup<FoldedVendorGroup>[] {
  return groups.map((group) => ({
    ...group,
    vendors: group.vendors.map((vendor) => {
      const key = `${group.provider}/${vendor.vendor}`;
      const foldable = !searching && vendor.rows.length > limit;
      const folded = foldable && !expanded.includes(key);
      // A kept row beyond the limit stays at its sorted place, after the first rows. With five
      // rows, a limit of 3 and the fifth kept, four show and `more` is 1.
      const rows = folded ? vendor.rows.filter((row, index) => index < limit || row.id === keepId) : vendor.rows;
      return { ...vendor, key, foldable, rows, more: vendor.rows.length - rows.length };
    }),
  }));
}

/** Keeps the keyboard highlight on the same model after folding or unfolding. */
export function collapseActiveIndex(
  prevRows: readonly { id?: string }[],
  active: number,
  nextRows: readonly { id?: string }[],
): number {
  const id = prevRows[active]?.id;
  // Falls to -1, and so to the first row, when the highlighted model was folded away or `active`
  // pointed at no row.
  const index = id ? nextRows.findIndex((row) => row.id === id) : -1;
  return Math.max(0, index);
}
