/**
 * Holds the box arithmetic for things that may be turned: turning a point, the upright box around
 * a turned one, and the box around several. A box has its top left corner at `x`, `y`, and angles
 * are in degrees.
 */
export interface Rect {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** The point turned about (cx, cy); y runs downwards, so a positive angle turns clockwise. */
export function rotPt(x: number, y: number, cx: number, cy: number, deg: number): { x: number; y: number } {
  const angle = (deg * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const [dx, dy] = [x - cx, y - cy];
  return { x: cx + dx * cos - dy * sin, y: cy + dx * sin + dy * cos };
}

/** The upright box around a turned one. */
export function rotBounds({ x, y, w, h, rot }: Rect & { rot?: number }): Rect {
  if (!rot) return { x, y, w, h };
  const [cx, cy] = [x + w / 2, y + h / 2];
  // Three corners will do, as the fourth lies opposite the first at the same distances from the
  // centre. A box of 100 by 50 turned by 90 degrees gives 50 by 100.
  const corners = [rotPt(x, y, cx, cy, rot), rotPt(x + w, y, cx, cy, rot), rotPt(x, y + h, cx, cy, rot)];
  const across = Math.max(...corners.map((corner) => Math.abs(corner.x - cx)));
  const down = Math.max(...corners.map((corner) => Math.abs(corner.y - cy)));
  return { x: cx - across, y: cy - down, w: across * 2, h: down * 2 };
}

export function unionBounds(boxes: readonly Rect[]): Rect {
  // `Math.min` of nothing is Infinity, so an empty list is answered here.
  if (boxes.length === 0) return { x: 0, y: 0, w: 0, h: 0 };
  const x = Math.min(...boxes.map((box) => box.x));
  const y = Math.min(...boxes.map((box) => box.y));
  const right = Math.max(...boxes.map((box) => box.x + box.w));
  const bottom = Math.max(...boxes.map((box) => box.y + box.h));
  return { x, y, w: right - x, h: bottom - y };
}
