/*
 * Turns a cell's fill into something that a canvas takes as its fillStyle. Gradients are laid out
 * in the cell's own box, grey patterns become one mixed colour, and the other known patterns
 * become a tile of eight by eight pixels that repeats. A pattern found in neither table ends as
 * the front colour. Pattern colours that give no hex value fall back to black in front and white
 * behind.
 */
import { mix } from '../../suite/core/color.ts';
import { hexOf } from '../model/colors.ts';
import type { Fill } from '../model/style.ts';
import type { Workbook } from '../model/workbook.ts';

/** Rows of eight pixels each, the pattern's own colour where a bit is set. */
const PATTERNS: Readonly<Record<string, readonly number[]>> = {
  darkHorizontal: [0xff, 0xff, 0, 0, 0xff, 0xff, 0, 0],
  darkVertical: Array.from({ length: 8 }, () => 0xcc),
  darkDown: [0xcc, 0x66, 0x33, 0x99, 0xcc, 0x66, 0x33, 0x99],
  darkUp: [0x33, 0x66, 0xcc, 0x99, 0x33, 0x66, 0xcc, 0x99],
  darkGrid: [0xcc, 0xcc, 0x33, 0x33, 0xcc, 0xcc, 0x33, 0x33],
  darkTrellis: [0xff, 0x66, 0xff, 0x99, 0xff, 0x66, 0xff, 0x99],
  lightHorizontal: [0xff, 0, 0, 0, 0xff, 0, 0, 0],
  lightVertical: Array.from({ length: 8 }, () => 0x88),
  lightDown: [0x88, 0x44, 0x22, 0x11, 0x88, 0x44, 0x22, 0x11],
  lightUp: [0x11, 0x22, 0x44, 0x88, 0x11, 0x22, 0x44, 0x88],
  lightGrid: [0xff, 0x88, 0x88, 0x88, 0xff, 0x88, 0x88, 0x88],
  lightTrellis: [0x88, 0x55, 0x22, 0x55, 0x88, 0x55, 0x22, 0x55],
};

/** Grey patterns are so fine that they look like a mixture. */
const SHARES: Readonly<Record<string, number>> = {
  gray0625: 0.0625,
  gray125: 0.125,
  lightGray: 0.25,
  mediumGray: 0.5,
  darkGray: 0.75,
};

/** What a cell is filled with that has more than one colour. */
export function fillPattern(
  context: CanvasRenderingContext2D,
  wb: Workbook,
  fill: Fill | null,
  { x, y, w, h }: { x: number; y: number; w: number; h: number },
): string | CanvasPattern | CanvasGradient {
  if (!fill) return '#FFFFFF';
  if ('gradient' in fill) {
    const angle = ((fill.degree ?? 0) * Math.PI) / 180;
    const [cx, cy] = [x + w / 2, y + h / 2];
    // Half of the box's extent along the gradient's direction, so that the colours span the whole
    // cell: w 100 and h 20 give 50 at 0 degrees, 10 at 90 and about 42.4 at 45.
    const reach = (Math.abs(Math.cos(angle)) * w + Math.abs(Math.sin(angle)) * h) / 2;
    const [dx, dy] = [Math.cos(angle) * reach, Math.sin(angle) * reach];
    const { l, t, r, b } = fill.box ?? { l: 0, t: 0, r: 0, b: 0 };
    // The middle of an inner box, given by its insets as shares of the cell. All 0 gives the
    // cell's middle; l 0 and r 1 give its left edge.
    const [fx, fy] = [x + (w * (l + 1 - r)) / 2, y + (h * (t + 1 - b)) / 2];
    const gradient =
      fill.gradient === 'linear'
        ? context.createLinearGradient(cx - dx, cy - dy, cx + dx, cy + dy)
        : context.createRadialGradient(fx, fy, 0, fx, fy, Math.hypot(w, h));
    for (const { at, color } of fill.stops) gradient.addColorStop(at, hexOf(wb, color) ?? '#FFFFFF');
    return gradient;
  }
  const [front, back] = [hexOf(wb, fill.fg) ?? '#000000', hexOf(wb, fill.bg) ?? '#FFFFFF'];
  const share = SHARES[fill.pattern];
  if (share !== undefined) return mix(back, front, share);
  const rows = PATTERNS[fill.pattern];
  if (!rows) return front;
  const tile = document.createElement('canvas');
  [tile.width, tile.height] = [8, 8];
  const drawing = tile.getContext('2d');
  if (!drawing) return back;
  drawing.fillStyle = back;
  drawing.fillRect(0, 0, 8, 8);
  drawing.fillStyle = front;
  rows.forEach((bits, row) => {
    // The highest bit is the leftmost pixel, the lowest the rightmost.
    for (let column = 0; column < 8; column++) if (bits & (0x80 >> column)) drawing.fillRect(column, row, 1, 1);
  });
  // The tile repeats from the context's origin and not from x and y, so the pattern runs on across
  // neighbouring cells.
  return context.createPattern(tile, 'repeat') ?? back;
}
