/** Pixels of the window that the text stands in. */
export interface LineBox {
  left: number;
  top: number;
  right: number;
  bottom: number;
  width: number;
  height: number;
}

/** A rectangle by its corners, its size, or both. */
export type LooseBox = { left: number; top: number } & Partial<LineBox>;

export interface BarPlace {
  place: 'above' | 'below';
  /** From the corner of the bounds. */
  left: number;
  top: number;
}

const GAP = 8;
const PAD = 8;
/** A selection that touches the edge by less than this has left. */
const TOLERANCE = 0.5;

export function lineBox({ left, top, right = left, bottom = top, width, height }: LooseBox): LineBox {
  const [w, h] = [Number(width ?? right - left) || 0, Number(height ?? bottom - top) || 0];
  const [x, y] = [Number(left) || 0, Number(top) || 0];
  return { left: x, top: y, right: x + w, bottom: y + h, width: w, height: h };
}

/** Where a floating bar stands next to some lines of text: above the first, or below the last. Null when none shows. */
export function placeAnchoredBar(
  { lines = [] }: { lines?: readonly LooseBox[] },
  bounds: LooseBox | null | undefined,
  size: { width: number; height: number } | null | undefined,
  { gap = GAP, pad = PAD, align = 'center' }: { gap?: number; pad?: number; align?: 'center' | 'start' } = {},
): BarPlace | null {
  const boxes = lines.map(lineBox).filter(({ width, height }) => width > 0 || height > 0);
  const [any] = boxes;
  if (!any || !bounds || !size || size.width <= 0 || size.height <= 0) return null;

  const area = lineBox(bounds);
  const right = bounds.right ?? area.right;
  const bottom = bounds.bottom ?? area.bottom;
  const isOutside =
    Math.max(...boxes.map((box) => box.bottom)) <= area.top + TOLERANCE ||
    Math.min(...boxes.map((box) => box.top)) >= bottom - TOLERANCE ||
    Math.max(...boxes.map((box) => box.right)) <= area.left + TOLERANCE ||
    Math.min(...boxes.map((box) => box.left)) >= right - TOLERANCE;
  if (isOutside) return null;

  const first = boxes.reduce((a, b) => (b.top < a.top ? b : a), any);
  const last = boxes.reduce((a, b) => (b.bottom > a.bottom ? b : a), any);
  const above = first.top - size.height - gap;
  const place = above < area.top + pad ? 'below' : 'above';
  const edge = place === 'above' ? first : last;

  const middle = edge.top + edge.height / 2;
  const row = boxes.filter(({ top, height }) => Math.abs(top + height / 2 - middle) < edge.height / 2);
  const start = Math.min(edge.left, ...row.map((box) => box.left));
  const end = Math.max(edge.right, ...row.map((box) => box.right));
  const wanted = align === 'start' ? start : start + (end - start - size.width) / 2;
  const x = Math.max(area.left + pad, Math.min(wanted, right - size.width - pad));
  const y = place === 'above' ? above : last.bottom + gap;
  return { place, left: Math.round(x - area.left), top: Math.round(y - area.top) };
}
