import type { MenuItem } from '../../../../web/core/records/menu.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';

/** A provider with this many models begins folded, unless it has the current one. */
const FOLDED_FROM = 12;
const MAX_HEIGHT = 360;
const ROW_HEIGHT = 34;
/** To the button, and to the edge of the page. */
const GAP = 6;
const MARGIN = 8;

interface Choice {
  models: readonly string[];
  current: string;
  pick(model: string): unknown;
  /** Rows that stand above the models. */
  before?: readonly MenuItem[];
}

/**
 * Opens a menu of models below a button, or above it where there is no room. It opens again in the same place when a
 * provider or a maker is unfolded in it.
 */
export function openModelMenu(
  { os, anchor }: { os: Os; anchor: DOMRect },
  { models, current, pick, before = [] }: Choice,
): void {
  const groups = os.pickerGroups(models, os.t('modelGroupOther'));
  const { provider: own } = os.parseModelId(current);
  const folded = new Set(
    groups.flatMap(({ provider, count }) => (count >= FOLDED_FROM && provider !== own ? provider : [])),
  );
  const expanded = new Set<string>();

  function toggle(set: Set<string>, key: string): void {
    if (!set.delete(key)) set.add(key);
    open();
  }

  function open(): void {
    const rows = os.previewVendorRows(groups, { expanded: [...expanded], keepId: current }).flatMap((group) => {
      const { provider, label, count, showHeader, vendors } = group;
      const isFolded = showHeader && folded.has(provider);
      const heading = showHeader && {
        icon: isFolded ? 'chevronRight' : 'chevronDown',
        label: `${label} (${count})`,
        fn: () => toggle(folded, provider),
      };
      if (isFolded) return [heading];
      return [
        heading,
        ...vendors.flatMap(({ key, label: vendor, rows: shown, foldable, more }) => [
          ...shown.map(({ id, name }) => ({
            icon: id === current ? 'check' : 'circle',
            label: name,
            fn: () => pick(id),
          })),
          foldable && {
            icon: more > 0 ? 'chevronDown' : 'chevronUp',
            label: more > 0 ? os.t('modelShowMore', { n: more, vendor }) : os.t('modelShowFewer'),
            fn: () => toggle(expanded, key),
          },
        ]),
      ];
    });
    const items: MenuItem[] = [...before, before.length > 0 && rows.length > 0 && '-', ...rows];
    const height = Math.min(items.filter(Boolean).length * ROW_HEIGHT, MAX_HEIGHT);
    const { left, top, bottom } = anchor;
    const hasRoom = bottom + GAP + height <= innerHeight - MARGIN;
    const place = hasRoom ? {} : { above: top, x: left };
    os.contextMenu({ clientX: left, clientY: bottom + GAP }, items, { maxHeight: MAX_HEIGHT, ...place });
  }
  open();
}
