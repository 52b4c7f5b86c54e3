import type { CSSProperties } from 'vue';
import type { TitleSearchItem } from '../../core/records/title-bar.ts';
import { layoutTitleSearchPop, TITLE_SEARCH_POP_GAP } from '../../widgets/title-search.ts';

type SearchRow = { type: 'group'; label: string } | { type: 'item'; i: number; it: TitleSearchItem };

/** The items in their order, with a heading wherever another group begins. */
export function titleSearchRows(items: readonly TitleSearchItem[]): SearchRow[] {
  let label = '';
  return items.flatMap((it, i): SearchRow[] => {
    const row = { type: 'item', i, it } as const;
    if (!it.group || it.group === label) return [row];
    label = it.group;
    return [{ type: 'group', label }, row];
  });
}

/** Where the popover lies in its window: over `trigger` and clear of the window's buttons, or else in the middle. */
export function placeTitleSearchPop(windowEl: HTMLElement, trigger: HTMLElement | null): CSSProperties {
  const frame = windowEl.getBoundingClientRect();
  const leading = windowEl.querySelector('.t-icon-menu, .traffic')?.getBoundingClientRect();
  const captions = windowEl.querySelector('.captions')?.getBoundingClientRect();
  const { left, top, width, maxHeight } = layoutTitleSearchPop(frame, trigger?.getBoundingClientRect(), {
    center: !trigger,
    safeLeft: leading && leading.right - frame.left + TITLE_SEARCH_POP_GAP,
    safeRight: captions && frame.right - captions.left + TITLE_SEARCH_POP_GAP,
  });
  return { left: `${left}px`, top: `${top}px`, width: `${width}px`, maxHeight: `${maxHeight}px` };
}
