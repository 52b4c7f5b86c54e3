import { watch } from 'vue';
import { ports } from '../ports.ts';
import type { WindowLayout, WindowRecord } from '../records/window.ts';
import { store } from '../store.ts';
import { dockTopEdge, menubarH, windowViewport } from './desktop-area.ts';
import { focusWindow } from './focus.ts';
import { fittedRect, rectOf, twoThirdsRect } from './geometry.ts';
import { visibleWindows } from './lookup.ts';
import { tileRects } from './tiling.ts';

const TRANSITION_MS = 220;
const RESIZE_DEBOUNCE_MS = 150;

const LAYOUT_GEOMETRY = { max: applyMaxGeom, twoThirds: applyTwoThirdsGeom };

let transitionTimer: ReturnType<typeof setTimeout> | undefined;

/** Runs `change` a frame later, when the windows' CSS transition is in force, so that they glide instead of jumping. */
export function withGeomTransition(change: () => void): void {
  store.tiling = true;
  clearTimeout(transitionTimer);
  requestAnimationFrame(() => {
    clearTimeout(transitionTimer);
    transitionTimer = setTimeout(() => (store.tiling = false), TRANSITION_MS);
    change();
  });
}

export function applyMaxGeom(win: WindowRecord): void {
  const { width, height } = windowViewport();
  Object.assign(win, { x: 0, y: 0, w: width, h: height });
}

export function applyTwoThirdsGeom(win: WindowRecord): void {
  Object.assign(win, twoThirdsRect(windowViewport()));
}

/** Going from one special layout to another keeps the first point of return. */
export function rememberPrevRect(win: WindowRecord): void {
  win.prevRect ??= rectOf(win);
}

export function clearWindowLayout(win: WindowRecord): void {
  win.layout = null;
  win.prevRect = null;
}

export function maximizeWindow(win: WindowRecord): void {
  enterLayout(win, 'max');
}

export function focusTwoThirds(win: WindowRecord): void {
  enterLayout(win, 'twoThirds');
}

function enterLayout(win: WindowRecord, layout: WindowLayout): void {
  withGeomTransition(() => {
    rememberPrevRect(win);
    win.minimized = false;
    win.layout = layout;
    LAYOUT_GEOMETRY[layout](win);
    focusWindow(win);
  });
  ports().scheduleSaveWindowLayout();
}

export function unmaximizeWindow(win: WindowRecord): void {
  const { prevRect } = win;
  if (!prevRect) return;
  withGeomTransition(() => {
    Object.assign(win, rectOf(prevRect));
    clearWindowLayout(win);
    win.minimized = false;
    focusWindow(win);
  });
  ports().scheduleSaveWindowLayout();
}

/** Arranges the visible windows in a grid between the menu bar and the dock. */
export function tileWindows(): void {
  const windows = visibleWindows();
  if (windows.length === 0) return;
  const cells = tileRects(windows, { width: innerWidth, height: dockTopEdge() - menubarH() });
  withGeomTransition(() => {
    for (const [win, cell] of cells) {
      clearWindowLayout(win);
      // The cell is the window's size now; one from before a squeeze would come back with the next resize or reload.
      Object.assign(win, cell, { fitFrom: null });
    }
  });
  ports().scheduleSaveWindowLayout();
}

export function isWindowFullyVisible({ x, y, w, h }: WindowRecord): boolean {
  const desk = windowViewport();
  return x >= 0 && y >= 0 && x + w <= desk.width && y + h <= desk.height;
}

/** Pulls a window that hangs over an edge back onto the desktop. */
export function ensureWindowVisible(win: WindowRecord | null | undefined): void {
  if (!win || win.layout || isWindowFullyVisible(win)) return;
  const desk = windowViewport();
  withGeomTransition(() => Object.assign(win, fittedRect(win, desk)));
}

/** Fits every window to the desktop. One that had to shrink grows back when there is room again. */
export function clampWindowsToViewport(): void {
  const desk = windowViewport();
  for (const win of store.windows) {
    if (win.layout) {
      LAYOUT_GEOMETRY[win.layout](win);
      continue;
    }
    const wanted = win.fitFrom ?? { w: win.w, h: win.h };
    Object.assign(win, fittedRect({ x: win.x, y: win.y, ...wanted }, desk));
    win.fitFrom = win.w < wanted.w || win.h < wanted.h ? wanted : null;
  }
  ports().scheduleSaveWindowLayout();
}

/** Refits the windows whenever the browser is resized or the window style, and with it the desktop's edges, changes. */
export function keepWindowsInViewport(): void {
  let resizeTimer: ReturnType<typeof setTimeout> | undefined;
  addEventListener('resize', () => {
    clearTimeout(resizeTimer);
    resizeTimer = setTimeout(clampWindowsToViewport, RESIZE_DEBOUNCE_MS);
  });
  watch(
    () => store.osStyle,
    () => requestAnimationFrame(clampWindowsToViewport),
  );
}
