import { runGuarded } from '../../core/guarded.ts';
import type { Size, WindowRecord } from '../../core/records/window.ts';
import { closeWindow, restartWindow } from '../../core/windows/close.ts';
import { holdLayout } from '../../core/windows/layout-hold.ts';
import { minimizeWindow, restoreWindow } from '../../core/windows/minimize.ts';
import { manage } from '../../core/windows/resources.ts';
import type { AppElements } from './app-elements.ts';
import { createWindowSidePane } from './side-pane.ts';

export function windowMembers(win: WindowRecord, elements: AppElements) {
  const { root, mainRow, modalTarget, sideTarget } = elements;
  return {
    /**
     * Where dialogs go: above the body and the side column, inside the window, with the app's styles. It lets the
     * pointer through. A `dialog`, or an element of that role, takes it; anything else needs `pointer-events: auto`.
     */
    modalTarget,
    /** Null unless the app's module sets `columns`. */
    sideTarget,
    /** The common ancestor of the side column and the body, for drags from one to the other. */
    dragRoot: sideTarget && mainRow,

    close: () => closeWindow(win),
    restart: () => restartWindow(win),
    minimize: () => minimizeWindow(win),
    restore: () => restoreWindow(win),

    sidePane: createWindowSidePane(win, elements),
    /** The width that the title bar's buttons need above the side pane; 0 until it has been measured. */
    sidePaneMin: () => win.sidePaneMin ?? 0,
    holdLayout: () => holdLayout(win),

    /** Reports the size of the app's root, first on the next frame and then whenever it changes. */
    onAppResize(callback: (size: Size) => unknown): () => void {
      if (typeof callback !== 'function') throw new Error('os.onAppResize: callback required');
      const report = ({ width, height }: Size) =>
        runGuarded('[onAppResize]', callback, { width: Math.round(width), height: Math.round(height) });
      const observer = new ResizeObserver(([entry]) => entry && report(entry.contentRect));
      observer.observe(root);
      const frame = requestAnimationFrame(() => report({ width: root.clientWidth, height: root.clientHeight }));
      return manage(win, {}, () => {
        cancelAnimationFrame(frame);
        observer.disconnect();
      }).dispose;
    },
  };
}
