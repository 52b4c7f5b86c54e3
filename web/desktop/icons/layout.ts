// The layout on screen, as it follows from the stored cells and the measured area.

import { computed, reactive, ref } from 'vue';
import { t } from '../../core/i18n/translate.ts';
import type { IconCell } from '../../core/records/desktop.ts';
import { store } from '../../core/store.ts';
import { notify } from '../../services/notices/notify.ts';
import { removePref, saveIconPos } from '../prefs/save.ts';
import { type CleanUpField, cleanUpBy } from './clean-up.ts';
import { dragKey } from './drag-state.ts';
import {
  cellId,
  cellOf,
  DESKTOP_ICON_CELL_H,
  DESKTOP_ICON_CELL_W,
  DESKTOP_ICON_GAP,
  DESKTOP_PAGING_MQ,
  desktopIconGrid,
  layoutDesktopIcons,
  layoutNarrowIcons,
  maxPageCount,
  pageIconLayout,
} from './grid.ts';
import { buildDesktopItems, type DesktopItem } from './items.ts';
import { flowPositions, orderFromIconPos, pinLayoutCells, sortDesktopItems } from './positions.ts';

/** Without a cell for as long as the area has not been measured. */
export type ShownItem = DesktopItem & Partial<IconCell>;

const CLEANED_UP_TOAST_MS = 2200;

export const desktopNarrow = ref(matchMedia(DESKTOP_PAGING_MQ).matches);
export const desktopBox = reactive({ w: 0, h: 0, cellW: DESKTOP_ICON_CELL_W, cellH: DESKTOP_ICON_CELL_H });

/** The area has a size, so icons can be placed freely in it. */
export const desktopFree = computed(() => desktopBox.w > 0 && desktopBox.h > 0);

export const desktopGrid = computed(() =>
  desktopIconGrid(desktopBox.w, desktopBox.h, desktopBox.cellW, desktopBox.cellH, DESKTOP_ICON_GAP),
);

export const activeIconPos = computed(() => (desktopNarrow.value && store.narrowIconPos) || store.iconPos);

export const desktopItems = computed(() =>
  sortDesktopItems(buildDesktopItems(), [...orderFromIconPos(activeIconPos.value), ...store.legacyIconOrder]),
);

export const desktopLayout = computed(() => {
  const { cols, rows } = desktopGrid.value;
  return (desktopNarrow.value ? layoutNarrowIcons : layoutDesktopIcons)(
    desktopItems.value,
    activeIconPos.value,
    cols,
    rows,
  );
});

const usedPages = computed(() => pageIconLayout(desktopLayout.value, desktopGrid.value.cols));
const canAddPage = computed(() => usedPages.value.length < maxPageCount(desktopItems.value.length));

export const desktopPages = computed<ShownItem[][]>(() => {
  if (!desktopFree.value) return [desktopItems.value];
  if (!desktopNarrow.value) return [desktopLayout.value];
  return dragKey.value && canAddPage.value ? [...usedPages.value, []] : usedPages.value;
});

/** How many columns a drop may use: in narrow mode, those of one page more than is in use. */
export function layoutColumnLimit(): number {
  const pages = Math.min(usedPages.value.length + 1, maxPageCount(desktopItems.value.length));
  return (desktopNarrow.value ? pages : 1) * desktopGrid.value.cols;
}

export function takenCells(exclude: string): Set<string> {
  return new Set(desktopLayout.value.filter(({ key }) => key !== exclude).map(cellId));
}

/** The cell on which an icon is shown. */
export function shownCell(key: string): IconCell | undefined {
  const item = desktopFree.value ? desktopLayout.value.find((placed) => placed.key === key) : undefined;
  return item && cellOf(item);
}

export function iconStyle({ col, row }: ShownItem): { left: string; top: string } | undefined {
  if (col === undefined || row === undefined) return undefined;
  const column = desktopNarrow.value ? col % desktopGrid.value.cols : col;
  return {
    left: `${column * (desktopBox.cellW + DESKTOP_ICON_GAP)}px`,
    top: `${row * (desktopBox.cellH + DESKTOP_ICON_GAP)}px`,
  };
}

/** Derives the narrow layout from the order of the wide one, once. From then on each goes its own way. */
export function initializeNarrowLayout(): void {
  const ready = desktopFree.value && store.desktopPrefsLoaded && store.apps.length > 0;
  if (!ready || !desktopNarrow.value || store.narrowIconPos) return;
  store.narrowIconPos = flowPositions(desktopItems.value, desktopGrid.value.rows);
  saveIconPos();
}

/** Fixes every icon where it is, so that none flows into a cell that another leaves. True asks for a save. */
export function pinCurrentLayout(): boolean {
  if (!desktopFree.value) return false;
  if (!desktopNarrow.value) return pinLayoutCells(store.iconPos, desktopLayout.value, desktopGrid.value.cols);

  initializeNarrowLayout();
  if (!store.narrowIconPos) return false;
  for (const item of desktopLayout.value) store.narrowIconPos[item.key] = cellOf(item);
  return true;
}

/** Turns the list in which older versions kept the order of the icons into cells. */
export function migrateLegacyIconOrder(): void {
  const ready = desktopFree.value && store.desktopPrefsLoaded && store.apps.length > 0;
  if (!ready || desktopNarrow.value || store.legacyIconOrder.length === 0) return;
  pinCurrentLayout();
  store.legacyIconOrder = [];
  saveIconPos();
  removePref('iconOrder');
}

export function arrangeDesktopBy(field: CleanUpField): void {
  if (!store.desktopPrefsLoaded) return;
  store[desktopNarrow.value ? 'narrowIconPos' : 'iconPos'] = cleanUpBy(
    desktopItems.value,
    field,
    desktopGrid.value.rows,
  );
  saveIconPos();
  notify(t('desktopCleanedUp', { field: t(`menuCleanUpBy_${field}`) }), '', {
    type: 'success',
    timeout: CLEANED_UP_TOAST_MS,
  });
}
