/*
 * Feeds the size of the icon area, the size of a cell and the narrow or wide mode into the
 * layout's reactive state. A media query sets the mode, and a ResizeObserver and a watcher take
 * the measurements. Further watchers then end drags, prepare the narrow layout, keep the page in
 * range and refresh the contrast when that state changes.
 */
import { onMounted, onScopeDispose, watch } from 'vue';
import { store } from '../../core/store.ts';
import { useListener } from '../../widgets/use-listener.ts';
import { refreshContrast } from '../appearance/wallpaper.ts';
import { endIconDrag } from './gestures.ts';
import { cellId, DESKTOP_PAGING_MQ } from './grid.ts';
import {
  desktopBox,
  desktopFree,
  desktopItems,
  desktopLayout,
  desktopNarrow,
  desktopPages,
  initializeNarrowLayout,
  migrateLegacyIconOrder,
} from './layout.ts';
import { desktopEditing } from './opening.ts';
import { desktopIconsRef, desktopPage, keepPageInRange } from './paging.ts';

const AFTER_RENDER = { flush: 'post' } as const;

/** The cell's size is read off an icon, so that it follows the style sheet and the font scale. */
function measureDesktopIcons(): void {
  const area = desktopIconsRef.value;
  if (!area) return;
  const icon = area.querySelector<HTMLElement>('.dicon');
  desktopBox.w = area.clientWidth;
  desktopBox.h = area.clientHeight;
  // With no icon to measure, or a hidden one whose offset size is 0, the last known cell size
  // stays.
  desktopBox.cellW = icon?.offsetWidth || desktopBox.cellW;
  desktopBox.cellH = icon?.offsetHeight || desktopBox.cellH;
}

/** Keeps the layout in step with the size of the icon area and with what it holds. */
export function useIconArea(): void {
  const narrowQuery = matchMedia(DESKTOP_PAGING_MQ);
  desktopNarrow.value = narrowQuery.matches;
  useListener(narrowQuery, 'change', () => (desktopNarrow.value = narrowQuery.matches));
  useListener(window, 'blur', endIconDrag);

  const observer = new ResizeObserver(measureDesktopIcons);
  onMounted(() => desktopIconsRef.value && observer.observe(desktopIconsRef.value));
  // A running gesture listens on the window, so its listeners would outlive the component if it
  // were not ended here.
  onScopeDispose(() => {
    observer.disconnect();
    endIconDrag();
  });

  watch(desktopNarrow, () => {
    desktopEditing.value = false;
    desktopPage.value = 0;
    desktopIconsRef.value?.scrollTo(0, 0);
  });
  // A drag measures cells and pages against the old geometry, so it cannot go on in the new one.
  watch([desktopNarrow, () => desktopBox.w, () => desktopBox.h], endIconDrag);
  watch(
    [desktopNarrow, () => desktopItems.value.length, () => store.appearance.fontScale],
    measureDesktopIcons,
    AFTER_RENDER,
  );
  watch(
    [desktopNarrow, desktopFree, () => store.desktopPrefsLoaded, () => store.apps.length],
    () => {
      initializeNarrowLayout();
      migrateLegacyIconOrder();
    },
    AFTER_RENDER,
  );
  watch(() => desktopPages.value.length, keepPageInRange, AFTER_RENDER);
  // Joined to a string, a recomputed layout with the same keys and cells compares equal and
  // triggers nothing.
  watch(() => desktopLayout.value.map((item) => item.key + cellId(item)).join(), refreshContrast, AFTER_RENDER);
}
