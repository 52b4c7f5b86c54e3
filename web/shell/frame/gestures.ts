// Moving and resizing a window with the pointer.

import { ports } from '../../core/ports.ts';
import type { Rect, WindowRecord } from '../../core/records/window.ts';
import { menubarH, titlebarH } from '../../core/windows/desktop-area.ts';
import { focusWindow } from '../../core/windows/focus.ts';
import { MIN_WINDOW, rectOf } from '../../core/windows/geometry.ts';
import { clearWindowLayout } from '../../core/windows/layout.ts';
import { followPointer } from '../../widgets/follow-pointer.ts';
import { clamp } from '../../../src/common/clamp.ts';

export const RESIZE_DIRS = ['n', 's', 'e', 'w', 'ne', 'nw', 'se', 'sw'] as const;

type ResizeDir = (typeof RESIZE_DIRS)[number];

/** How much of a dragged window stays on screen at either side. */
const KEEP_VISIBLE = { left: 80, right: 40 };
const TAB_HOLD_MS = 300;
const TAB_HOLD_SLOP = 6;

function followWith(handle: Element, { pointerId }: PointerEvent, onMove: (event: PointerEvent) => void): void {
  try {
    // Or a quick move over an embedded frame would be lost to that frame. The release ends the capture.
    handle.setPointerCapture(pointerId);
  } catch {
    // The page's own pointer events still carry the gesture.
  }
  followPointer(onMove, () => ports().scheduleSaveWindowLayout());
}

export function dragWindow(win: WindowRecord, press: PointerEvent, handle: Element): void {
  focusWindow(win);
  let grip = { x: press.clientX - win.x, y: press.clientY - win.y };
  followWith(handle, press, ({ clientX, clientY }) => {
    if (win.layout) {
      // Browsers also report moves that go nowhere, and those must not undo a double click's maximising.
      if (clientX === press.clientX && clientY === press.clientY) return;
      leaveLayout(win, clientX, clientY);
      grip = { x: clientX - win.x, y: clientY - win.y };
    } else {
      win.x = clamp(clientX - grip.x, KEEP_VISIBLE.left - win.w, innerWidth - KEEP_VISIBLE.right);
      win.y = clamp(clientY - grip.y, 0, innerHeight - menubarH() - titlebarH());
    }
  });
}

/** The window takes its old size under the pointer, which keeps its place along the title bar. */
function leaveLayout(win: WindowRecord, pointerX: number, pointerY: number): void {
  const { w, h } = win.prevRect ?? win;
  const x = Math.round(pointerX - ((pointerX - win.x) / win.w) * w);
  clearWindowLayout(win);
  Object.assign(win, { x, y: Math.max(0, pointerY - menubarH() - titlebarH() / 2), w, h });
}

/** Tabs can fill the whole title bar, so holding one still turns the press into a drag of the window. */
export function dragWindowAfterHold(win: WindowRecord, press: PointerEvent, handle: Element): void {
  const timer = setTimeout(() => {
    stopFollowing();
    dragWindow(win, press, handle);
  }, TAB_HOLD_MS);
  const cancel = () => {
    clearTimeout(timer);
    stopFollowing();
  };
  const stopFollowing = followPointer(({ clientX, clientY }) => {
    if (Math.hypot(clientX - press.clientX, clientY - press.clientY) > TAB_HOLD_SLOP) cancel();
  }, cancel);
}

export function resizeWindow(win: WindowRecord, press: PointerEvent, dir: ResizeDir): void {
  if (win.layout || press.button !== 0 || !(press.target instanceof Element)) return;
  press.preventDefault();
  press.stopPropagation();
  focusWindow(win);
  win.fitFrom = null;
  const start = rectOf(win);
  followWith(press.target, press, ({ clientX, clientY }) => {
    Object.assign(win, resizedRect(start, dir, clientX - press.clientX, clientY - press.clientY));
  });
}

/** The opposite edges stay where they are, and the top edge stops at the menu bar. */
function resizedRect(start: Rect, dir: ResizeDir, dx: number, dy: number): Rect {
  const rect = { ...start };
  if (dir.includes('e')) rect.w = Math.max(MIN_WINDOW.width, start.w + dx);
  if (dir.includes('s')) rect.h = Math.max(MIN_WINDOW.height, start.h + dy);
  if (dir.includes('w')) {
    rect.w = Math.max(MIN_WINDOW.width, start.w - dx);
    rect.x = start.x + start.w - rect.w;
  }
  if (dir.includes('n')) {
    rect.h = clamp(start.h - dy, MIN_WINDOW.height, start.y + start.h);
    rect.y = start.y + start.h - rect.h;
  }
  return rect;
}
