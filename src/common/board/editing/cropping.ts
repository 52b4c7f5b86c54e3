import { present } from '../model/fields.ts';
import { clampUnit, MIN_CROP, normalizeCrop } from '../model/pictures.ts';
import type { Box, Crop, DrawingElement } from '../model/records.ts';

const WHOLE: Crop = { x: 0, y: 0, w: 1, h: 1 };

export function setImageCrop(el: DrawingElement, crop?: Crop | null): DrawingElement {
  return present({ ...el, crop: crop ? normalizeCrop(crop) : undefined });
}

/** Drags the crop handle `corner` ("nw", "se", …) to a point in the element's unrotated frame. */
export function cropDrag(el: DrawingElement, corner: string, px: number, py: number): DrawingElement {
  const [nx, ny] = [clampUnit((px - el.x) / (el.width || 1)), clampUnit((py - el.y) / (el.height || 1))];
  const before = el.crop ?? WHOLE;
  const x = corner.includes('w') ? Math.min(nx, before.x + before.w - MIN_CROP) : before.x;
  const y = corner.includes('n') ? Math.min(ny, before.y + before.h - MIN_CROP) : before.y;
  const right = corner.includes('e') ? nx : before.x + before.w;
  const bottom = corner.includes('s') ? ny : before.y + before.h;
  return setImageCrop(el, { x, y, w: right - x, h: bottom - y });
}

/** Where the whole picture is drawn, in the element's own coordinates, for the cropped part to fill the frame. */
export function imageView({ crop = WHOLE, ...frame }: Pick<DrawingElement, 'width' | 'height' | 'crop'>): Box {
  const [width, height] = [frame.width / crop.w, frame.height / crop.h];
  return { x: 0 - crop.x * width, y: 0 - crop.y * height, width, height };
}
