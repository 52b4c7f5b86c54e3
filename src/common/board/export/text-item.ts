import { type TextLook } from '../look.ts';
import type { Box } from '../model/records.ts';
import { INK } from './colors.ts';
import type { SceneItem } from './scene-items.ts';
import { type Measure, shortened, textLines } from './text-lines.ts';

interface Setting {
  /** What has no room is left out, and an ellipsis stands for it. */
  oneLine?: boolean;
  measure: Measure;
  color?: string;
  centered?: boolean;
}

/** A text set into a box, from its top or around its middle. What has no room is cut off. */
export function textItem(
  text: string,
  box: Box,
  look: TextLook,
  { measure, color = INK, centered = false, oneLine = false }: Setting,
): SceneItem[] {
  if (!text.trim()) return [];
  const { size, weight } = look;
  const [padY, padX] = look.pad;
  const line = size * look.line;
  const room = Math.max(size, box.width - 2 * padX);
  const widthOf = (part: string) => measure(part, size, weight);
  const lines = oneLine ? [shortened(text, room, widthOf)] : textLines(text, room, widthOf);
  const top = centered ? Math.max(padY, (box.height - lines.length * line) / 2) : padY;
  return [
    {
      kind: 'part',
      clip: { x: box.x, y: box.y, w: box.width, h: box.height },
      items: [
        {
          kind: 'text',
          x: centered ? box.x + box.width / 2 : box.x + padX,
          y: box.y + top + line / 2,
          text: lines.join('\n'),
          size,
          line,
          weight,
          color,
          centered,
        },
      ],
    },
  ];
}
