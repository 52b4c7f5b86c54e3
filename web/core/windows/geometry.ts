import { clamp } from '../../../src/common/clamp.ts';
import type { Rect, Size } from '../records/window.ts';

export const MIN_WINDOW: Size = { width: 320, height: 220 };

const MARGIN = 8;
const DOCK_CLEARANCE = 60;
const NEW_WINDOW_HEIGHT_RESERVE = 86;
const CASCADE = { places: 7, step: 26, slope: 0.6 };

export function rectOf({ x, y, w, h }: Rect): Rect {
  return { x, y, w, h };
}

/** Where the page's `nth` window opens: near the centre, staggered so that it does not hide the one before. */
export function cascadeRect(size: Size, desk: Size, nth: number): Rect {
  const w = Math.min(size.width, desk.width - 2 * MARGIN);
  const h = Math.min(size.height, desk.height - NEW_WINDOW_HEIGHT_RESERVE);
  const offset = ((nth % CASCADE.places) - Math.floor(CASCADE.places / 2)) * CASCADE.step;
  const roomBelow = desk.height - h - DOCK_CLEARANCE;
  return {
    x: clamp(Math.round((desk.width - w) / 2 + offset), MARGIN, desk.width - w - MARGIN),
    y: clamp(Math.round(roomBelow / 2 + offset * CASCADE.slope), MARGIN, roomBelow),
    w,
    h,
  };
}

/** `rect`, shrunk and moved as little as it takes to lie on the desktop. */
export function fittedRect(rect: Rect, desk: Size): Rect {
  const w = Math.min(rect.w, Math.max(MIN_WINDOW.width, desk.width - 2 * MARGIN));
  const h = Math.min(rect.h, Math.max(MIN_WINDOW.height, desk.height - MARGIN));
  return { x: clamp(rect.x, MARGIN, desk.width - w - MARGIN), y: clamp(rect.y, 0, desk.height - h), w, h };
}

export function twoThirdsRect(desk: Size): Rect {
  const w = Math.max(MIN_WINDOW.width, Math.round((desk.width * 2) / 3));
  return { x: Math.round((desk.width - w) / 2), y: 0, w, h: desk.height };
}
