/*
 * Draws the data bar first, so that the icon lies on top of it, and places both by the cell's box.
 */
import type { CellExtras } from './extras.ts';
import { paintIcon } from './icon-sets.ts';
import type { Look } from './looks.ts';

/** Paints a rule's bar and icon behind and before a cell's text. Gives the room that the icon takes. */
export function paintExtras(
  context: CanvasRenderingContext2D,
  { bar, icon }: CellExtras,
  box: { x: number; y: number; w: number; h: number },
  scale: number,
  look: Look,
): number {
  if (bar && bar.to > bar.from) {
    const [left, width] = [box.x + 2 + bar.from * (box.w - 5), (bar.to - bar.from) * (box.w - 5)];
    if (bar.gradient) {
      // The colour is full at the axis and fades away from it, so a bar that ends at the axis has
      // its stops the other way round.
      const isNegative = bar.axis !== undefined && bar.to <= bar.axis;
      const gradient = context.createLinearGradient(left, 0, left + width, 0);
      gradient.addColorStop(isNegative ? 1 : 0, bar.color);
      // The two digits are added as the alpha, which needs a colour written with six hex digits.
      gradient.addColorStop(isNegative ? 0 : 1, `${bar.color}20`);
      context.fillStyle = gradient;
    } else {
      context.fillStyle = bar.color;
    }
    context.fillRect(left, box.y + 1, width, box.h - 3);
  }
  if (!icon) return 0;
  // A font size of 11 at scale 1 gives 15, unless the row is too low for it.
  const size = Math.min(box.h - 2, Math.round((look.font.sz ?? 11) * 1.35 * scale));
  paintIcon(context, icon.set, icon.index, box.x + 2 * scale, box.y + box.h - size - 2, size);
  return size + 2 * scale;
}
