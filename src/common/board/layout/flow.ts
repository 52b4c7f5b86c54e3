import { numberOf, whole } from '../model/fields.ts';
import type { Point, Size } from '../model/records.ts';

/** Hands out places from left to right, starting a new row whenever the next card would pass `maxWidth`. */
export function createFlow({
  x = 0,
  y = 0,
  maxWidth = 1040,
  gap = 24,
  gapY = gap,
}: Partial<Point & { maxWidth: number; gap: number; gapY: number }> = {}) {
  const cursor = { x, y };
  let rowHeight = 0;
  let lowest = y;
  return {
    next(size: Partial<Size>): Point {
      const [width, height] = [Math.max(0, numberOf(size.width)), Math.max(0, numberOf(size.height))];
      if (cursor.x > x && cursor.x + width > x + maxWidth) {
        cursor.x = x;
        cursor.y += rowHeight + gapY;
        rowHeight = 0;
      }
      const place = { x: whole(cursor.x), y: whole(cursor.y) };
      cursor.x += width + gap;
      rowHeight = Math.max(rowHeight, height);
      lowest = Math.max(lowest, cursor.y + height);
      return place;
    },
    /** The lowest edge so far. */
    bottom: () => lowest,
  };
}
