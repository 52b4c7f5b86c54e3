import { clamp } from '../../clamp.ts';
import { centerOf, turnWith } from '../geometry/boxes.ts';
import { present } from '../model/fields.ts';
import { MIN_CROP, normalizeCrop } from '../model/pictures.ts';
import type { Box, Crop, DrawingElement } from '../model/records.ts';

const WHOLE: Crop = { x: 0, y: 0, w: 1, h: 1 };

export function setImageCrop(el: DrawingElement, crop?: Crop | null): DrawingElement {
  return present({ ...el, crop: crop ? normalizeCrop(crop) : undefined });
}

/** One axis of a cropped picture: where its frame begins and how long it is, and the same of the part that is shown. */
interface Span {
  start: number;
  size: number;
  from: number;
  share: number;
  mirrored: boolean;
}

const horizontal = ({ x, width, crop = WHOLE, flipX }: DrawingElement): Span => ({
  start: x,
  size: width,
  from: crop.x,
  share: crop.w,
  mirrored: flipX === true,
});

const vertical = ({ y, height, crop = WHOLE, flipY }: DrawingElement): Span => ({
  start: y,
  size: height,
  from: crop.y,
  share: crop.h,
  mirrored: flipY === true,
});

/** Where the whole picture would lie. */
function wholeSpan({ start, size, from, share, mirrored }: Span): { start: number; size: number } {
  const whole = size / share;
  return { start: start - (mirrored ? 1 - from - share : from) * whole, size: whole };
}

/** Moves one end of the frame over the picture, which stays where it is. */
function dragSpan(span: Span, end: 'start' | 'end' | undefined, to: number): Span {
  const whole = wholeSpan(span);
  const least = MIN_CROP * whole.size;
  let [low, high] = [span.start, span.start + span.size];
  if (end === 'start') low = clamp(to, whole.start, high - least);
  if (end === 'end') high = clamp(to, low + least, whole.start + whole.size);
  const before = span.mirrored ? whole.start + whole.size - high : low - whole.start;
  return { ...span, start: low, size: high - low, from: before / whole.size, share: (high - low) / whole.size };
}

/** A picture keeps its place on the board when its frame changes, although it turns about the frame's middle. */
function withFrame(el: DrawingElement, frame: Box, crop?: Crop): DrawingElement {
  const middle = turnWith(el, centerOf(frame));
  const place = { x: middle.x - frame.width / 2, y: middle.y - frame.height / 2 };
  return setImageCrop({ ...el, ...frame, ...place }, crop);
}

/** Drags the crop handle `corner` ("nw", "se", …) to a point in the element's unrotated frame. */
export function cropDrag(el: DrawingElement, corner: string, px: number, py: number): DrawingElement {
  const x = dragSpan(horizontal(el), corner.includes('w') ? 'start' : corner.includes('e') ? 'end' : undefined, px);
  const y = dragSpan(vertical(el), corner.includes('n') ? 'start' : corner.includes('s') ? 'end' : undefined, py);
  const frame = { x: x.start, y: y.start, width: x.size, height: y.size };
  return withFrame(el, frame, { x: x.from, y: y.from, w: x.share, h: y.share });
}

/** Shows the whole picture again, at the size that it has now. */
export function uncropImage(el: DrawingElement): DrawingElement {
  if (!el.crop) return el;
  const [x, y] = [wholeSpan(horizontal(el)), wholeSpan(vertical(el))];
  return withFrame(el, { x: x.start, y: y.start, width: x.size, height: y.size });
}

/** Where the whole picture is drawn, in the element's own coordinates, for the cropped part to fill the frame. */
export function imageView({ crop = WHOLE, ...frame }: Pick<DrawingElement, 'width' | 'height' | 'crop'>): Box {
  const [width, height] = [frame.width / crop.w, frame.height / crop.h];
  return { x: 0 - crop.x * width, y: 0 - crop.y * height, width, height };
}
