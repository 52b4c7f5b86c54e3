/*
 * Ties the general side pane to one window. The pane asks for its geometry through `measure`, is
 * told of changes by `observeGeometry` and `narrowSignal`, and hands its outcome back through
 * `onChange`, which stores it on the window's record. The record thus serves both as input and as
 * output.
 */
import { reactive, watch } from 'vue';
import type { WindowRecord } from '../../core/records/window.ts';
import { contentZoom } from '../../core/font-scale.ts';
import { holdLayout, LAYOUT_HOLD_MAX } from '../../core/windows/layout-hold.ts';
import { addWinDisposable } from '../../core/windows/resources.ts';
import { storageFor } from '../../services/storage.ts';
import { createSidePane, type NarrowSignal } from '../../widgets/side-pane/side-pane.ts';
import type { SideGeometry } from '../../widgets/side-pane/side-widths.ts';
import type { AppElements } from './app-elements.ts';

/** The controller of an app's navigation pane, measuring its window and remembering its width for the app. */
export function createWindowSidePane(win: WindowRecord, elements: AppElements) {
  const pane = createSidePane({
    reactive,
    storage: storageFor(win.appId),
    timeout: LAYOUT_HOLD_MAX,
    // Binds the window, so the pane can hold the layout without knowing whose it is.
    holdLayout: () => holdLayout(win),
    geometry: () => measure(win, elements),
    observe: (update) => observeGeometry(win, elements.root, update),
    media: narrowSignal(win),
    // Null stands for an inactive pane; an active one may still report any shown width.
    onChange({ active, shown, gutter }) {
      win.sidePane = active ? { width: shown, gutter } : null;
    },
  });
  // Ties the pane's life to the window's resources, so the app need not dispose of it.
  addWinDisposable(win, pane);
  return pane;
}

/**
 * Measures afresh at each call. Only the distance from `left` to the row's right edge is divided
 * by the zoom: with left 100, right 900 and zoom 1.25, `rowRight` is 100 + 800 / 1.25 = 740.
 */
function measure(win: WindowRecord, { root, mainRow, sideTarget }: AppElements): SideGeometry {
  const zoom = contentZoom();
  const { left } = (sideTarget ?? root).getBoundingClientRect();
  return {
    appWidth: root.clientWidth + (sideTarget?.clientWidth ?? 0),
    appLeft: left,
    rowRight: left + (mainRow.getBoundingClientRect().right - left) / zoom,
    mainHidden: win.pickChatOpen && (win.pickChatWide || win.pickChatCover),
    titleMin: win.sidePaneMin ?? 0,
    zoom,
  };
}

function observeGeometry(win: WindowRecord, root: HTMLElement, update: () => void): () => void {
  const observer = new ResizeObserver(() => update());
  observer.observe(root);
  // Lists the reactive values that `measure` reads, since the observer only notices the root's
  // size. A new one read there belongs here too.
  const inputs = () => [win.sidePaneMin, win.pickChatWide, win.pickChatCover, win.pickChatOpen, contentZoom()];
  // The post flush runs after Vue has patched the DOM, so the update measures the new layout.
  const stopWatching = watch(inputs, () => update(), { flush: 'post' });
  return () => {
    observer.disconnect();
    stopWatching();
  };
}

/** The pane goes narrow by its window's width, not by the viewport's. */
function narrowSignal(win: WindowRecord): NarrowSignal {
  // Maps each listener to the function that stops its watch, which is how `removeListener` finds
  // it.
  const watches = new Map<() => void, () => void>();
  const isNarrow = () => win.narrow === true;
  return {
    get matches() {
      return isNarrow();
    },
    // The listener first runs when the narrow state changes, not on being added; until then
    // `matches` gives the current state.
    addListener: (listener) => watches.set(listener, watch(isNarrow, listener)),
    removeListener(listener) {
      watches.get(listener)?.();
      watches.delete(listener);
    },
  };
}
