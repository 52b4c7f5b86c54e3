import type { ToolbarButton, ToolbarGroup } from './catalogue.ts';

/** Nominal width of a button that names none. */
export const BTN_SIZE = 28;

export interface FoldSizes {
  /** A separator, the bar's padding, the button for the rest, and the gap within a group. */
  sepW?: number;
  pad?: number;
  moreW?: number;
  gap?: number;
}

export interface FoldResult {
  shown: ToolbarGroup[];
  /** None, or one group with all that found no room. */
  overflow: ToolbarGroup[];
}

/** The groups with only the kept buttons in them. */
export function regroup(groups: readonly ToolbarGroup[], kept: ReadonlySet<ToolbarButton>): ToolbarGroup[] {
  return groups.map((group) => group.filter((button) => kept.has(button))).filter(({ length }) => length > 0);
}

/** What a bar of this width shows, and what goes into its overflow: first the buttons marked `fold`, from the end. */
export function foldSplit(
  groups: readonly ToolbarGroup[],
  available: number,
  { sepW = 13, pad = 20, moreW = BTN_SIZE, gap = 2 }: FoldSizes = {},
): FoldResult {
  const all = groups.flatMap((group, at) => group.map((button) => ({ button, at })));
  const visible = [...all];

  const tooWide = () => {
    let width = pad;
    visible.forEach(({ button, at }, i) => {
      const before = visible[i - 1];
      width += (button.w ?? BTN_SIZE) + (before ? (before.at === at ? gap : sepW) : 0);
    });
    if (visible.length < all.length) width += moreW + (visible.length > 0 ? sepW : 0);
    return width > available;
  };

  while (tooWide()) {
    const last = visible.findLastIndex(({ button }) => button.fold);
    if (last < 0) break;
    visible.splice(last, 1);
  }
  while (visible.length > 0 && tooWide()) visible.pop();

  const kept = new Set(visible.map(({ button }) => button));
  const folded = all.map(({ button }) => button).filter((button) => !kept.has(button));
  return { shown: regroup(groups, kept), overflow: folded.length > 0 ? [folded] : [] };
}
