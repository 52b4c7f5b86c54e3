/*
 * Turns pointer movement into a snapped move or a new box, and leaves its inputs unchanged. A move
 * adds the snap before it locks an axis; a resize settles both sizes before it derives the
 * position.
 */
import { whole } from '../model/fields.ts';
import type { Box } from '../model/records.ts';
import { bottomOf, rightOf } from './boxes.ts';

export interface Guide {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
}

export interface Snap {
  dx: number;
  dy: number;
  guides: Guide[];
}

/** A move with its snap applied and, with Shift, locked to its stronger axis. */
export function shiftMove(dx: number, dy: number, snap: Snap | null | undefined, shift: boolean): Snap {
  const moved = { dx: dx + (snap?.dx ?? 0), dy: dy + (snap?.dy ?? 0), guides: snap?.guides ?? [] };
  if (!shift) return moved;
  // The stronger axis is judged on the raw movement, so a snap cannot flip it. Guides for the
  // locked axis go, since their snap no longer applies.
  return Math.abs(dx) >= Math.abs(dy)
    ? { ...moved, dy: 0, guides: moved.guides.filter(({ x1, x2 }) => x1 === x2) }
    : { ...moved, dx: 0, guides: moved.guides.filter(({ y1, y2 }) => y1 === y2) };
}

/** A box with the handle `corner` ("nw", "e", …) dragged to a point in its own unrotated frame. Shift keeps its shape. */
export function fitResize(
  box: Box,
  corner: string,
  px: number,
  py: number,
  { shift = false, minW = 16, minH = 16 } = {},
): Box {
  const [west, north] = [corner.includes('w'), corner.includes('n')];
  let { width, height } = box;
  if (west || corner.includes('e')) width = Math.max(minW, west ? rightOf(box) - px : px - box.x);
  if (north || corner.includes('s')) height = Math.max(minH, north ? bottomOf(box) - py : py - box.y);

  if (shift && box.width > 0 && box.height > 0) {
    const ratio = box.width / box.height;
    // Compares relative changes: 200 by 100 dragged to 300 by 110 changes by 0.5 and 0.1, so width
    // leads and height becomes 150.
    const widthLeads = Math.abs(width - box.width) / box.width >= Math.abs(height - box.height) / box.height;
    if (widthLeads) height = Math.max(minH, width / ratio);
    else width = Math.max(minW, height * ratio);
  }
  // West and north handles measure back from the opposite edge, which thus stays put even at the
  // least size.
  return {
    x: whole(west ? rightOf(box) - width : box.x),
    y: whole(north ? bottomOf(box) - height : box.y),
    width: whole(width),
    height: whole(height),
  };
}

export const sizeLabel = (width: number, height: number): string => `${whole(width)} × ${whole(height)}`;
