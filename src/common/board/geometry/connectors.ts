/*
 * Finds where connectors touch their boxes and which way they run between them. An elbow route
 * tries the cheapest shape first, a fold in the gap between facing sides, then a single corner,
 * then a detour around both boxes, and takes the first kind that is clear of the boxes. A curve is
 * a cubic Bézier sampled into points, so both kinds of route are plain point lists.
 */
import { clamp } from '../../clamp.ts';
import { clampBend } from '../model/canvas.ts';
import type { Box, Point, TurnedBox } from '../model/records.ts';
import { bottomOf, boundsOf, centerOf, grow, neighbours, rightOf, rotateAround, turnWith } from './boxes.ts';

/**
 * How far a route runs straight out of a side before its first turn, when it doesn't fold in the
 * gap.
 */
const STUB = 28;
const DETOUR_MARGIN = 36;
const CURVE_STEPS = 16;

const RIGHT: Point = { x: 1, y: 0 };
/**
 * Unit steps away from the box; y grows downwards, so the top is -1.
 */
const SIDE_OUT = new Map<string, Point>([
  ['left', { x: -1, y: 0 }],
  ['right', RIGHT],
  ['top', { x: 0, y: -1 }],
  ['bottom', { x: 0, y: 1 }],
]);

const along = (from: Point, direction: Point, length: number): Point => ({
  x: from.x + direction.x * length,
  y: from.y + direction.y * length,
});

/**
 * A side that isn't in the map counts as right here, although its anchor is the centre.
 */
function outward(side: string, angle: number): Point {
  const { x, y } = SIDE_OUT.get(side) ?? RIGHT;
  return rotateAround(x, y, 0, 0, angle);
}

/** The middle of a side of a box as it lies on the board; the centre for what names no side. */
export function sideAnchor(node: TurnedBox, side: string): Point {
  const center = centerOf(node);
  const { x, y } = SIDE_OUT.get(side) ?? { x: 0, y: 0 };
  return turnWith(node, { x: center.x + (x * node.width) / 2, y: center.y + (y * node.height) / 2 });
}

/** The orthogonal route between two anchors. It avoids the two ends' boxes where it can, and ignores other cards. */
export function elbowPath(
  a: Point,
  b: Point,
  fromSide = 'right',
  toSide = 'left',
  fromAngle = 0,
  toAngle = 0,
  fromNode?: TurnedBox | null,
  toNode?: TurnedBox | null,
  bend?: number,
): Point[] {
  // Without nodes there is nothing to hit, and every path counts as clear.
  const boxes = [fromNode, toNode].flatMap((node) => (node ? boxOfNode(node) : []));
  const isClear = (path: Point[]) => !boxes.some((box) => pathHitsBox(path, box));

  // In radians, about one degree. Beyond that a side no longer points along an axis, so the gap
  // route, which ignores angles, would leave it askew.
  const upright = Math.abs(fromAngle) <= 0.02 && Math.abs(toAngle) <= 0.02;
  const facing = upright && facingGapPath(a, b, fromSide, toSide, clampBend(bend ?? 0.5));
  if (facing && isClear(facing)) return facing;

  const out = outward(fromSide, fromAngle);
  const [p1, p2] = [along(a, out, STUB), along(b, outward(toSide, toAngle), STUB)];
  const via = (...corners: Point[]) => dedupePath([a, p1, ...corners, p2, b]);
  const [levelFirst, uprightFirst] = [via({ x: p2.x, y: p1.y }), via({ x: p1.x, y: p2.y })];
  const corners = [levelFirst, uprightFirst].filter(isClear);
  // Both corners cover the same distance across and down, so on a tie the first one, levelFirst,
  // is kept.
  if (corners.length > 0) return shortest(corners);
  // A detour needs both boxes. With fewer, the route goes on along the axis in which it left the
  // first anchor.
  if (boxes.length < 2) return Math.abs(out.x) >= Math.abs(out.y) ? levelFirst : uprightFirst;

  // The four candidates pass above, below, left and right of both boxes. If none is clear, the
  // shortest is used anyway, so a route always comes back.
  const around = grow(boundsOf(boxes), DETOUR_MARGIN);
  const detours = [
    ...[around.y, bottomOf(around)].map((y) => via({ x: p1.x, y }, { x: p2.x, y })),
    ...[around.x, rightOf(around)].map((x) => via({ x, y: p1.y }, { x, y: p2.y })),
  ];
  return shortest(detours.some(isClear) ? detours.filter(isClear) : detours);
}

/** The curved route, lifted sideways so that it is an arc even between cards that lie level. */
export function curvePath(
  a: Point,
  b: Point,
  fromSide = 'right',
  toSide = 'left',
  fromAngle = 0,
  toAngle = 0,
): Point[] {
  const [o1, o2] = [outward(fromSide, fromAngle), outward(toSide, toAngle)];
  const distance = Math.hypot(b.x - a.x, b.y - a.y) || 1;
  const sideways = { x: (a.y - b.y) / distance, y: (b.x - a.x) / distance };
  // Bows the curve to the side the two outward directions lean to. When they cancel out, as for
  // right to left on one level, the sign is 1: from (0, 0) to (200, 0) the controls are (76, 36)
  // and (124, 36), and the middle sits at y 27.
  const sign = (o1.x + o2.x) * sideways.x + (o1.y + o2.y) * sideways.y < 0 ? -1 : 1;
  const control = (end: Point, out: Point) =>
    along(along(end, out, clamp(0.38 * distance, 36, 140)), sideways, sign * clamp(0.18 * distance, 20, 64));
  const [c1, c2] = [control(a, o1), control(b, o2)];

  // Steps 0 and 16 give exactly a and b, so the curve meets its anchors.
  return Array.from({ length: CURVE_STEPS + 1 }, (_, step) => {
    const [t, u] = [step / CURVE_STEPS, 1 - step / CURVE_STEPS];
    const at = (axis: keyof Point) =>
      u ** 3 * a[axis] + 3 * u * u * t * c1[axis] + 3 * u * t * t * c2[axis] + t ** 3 * b[axis];
    return { x: at('x'), y: at('y') };
  });
}

/** The axis along which the middle segment of a folded route can be dragged; empty when it has none. */
export function edgeFoldAxis(pts: readonly Point[]): 'x' | 'y' | '' {
  const [, p, q] = pts;
  if (pts.length !== 4 || !p || !q) return '';
  const [dx, dy] = [Math.abs(p.x - q.x), Math.abs(p.y - q.y)];
  // An upright middle segment moves sideways, hence x; one of 8 units or less is too short to
  // offer.
  if (dx < 0.5 && dy > 8) return 'x';
  return dy < 0.5 && dx > 8 ? 'y' : '';
}

/** The route through the gap between two sides that face each other; null when they don't. */
function facingGapPath(a: Point, b: Point, fromSide: string, toSide: string, fold: number): Point[] | null {
  const [out, back] = [SIDE_OUT.get(fromSide), SIDE_OUT.get(toSide)];
  if (!out || !back || out.x + back.x !== 0 || out.y + back.y !== 0) return null;
  // The other end must lie more than 6 units ahead in the direction of the first side.
  if (!((b.x - a.x) * out.x + (b.y - a.y) * out.y > 6)) return null;

  // The route folds on the axis the sides point along; an offset under 8 across it gives one
  // straight line instead of a tiny step.
  const [axis, across] = out.x === 0 ? (['y', 'x'] as const) : (['x', 'y'] as const);
  if (Math.abs(a[across] - b[across]) < 8) return dedupePath([a, b]);
  // From x 100 to x 300, a fold of 0.25 puts the crease at 150.
  const crease = { [axis]: a[axis] + (b[axis] - a[axis]) * fold };
  return dedupePath([a, { ...a, ...crease }, { ...b, ...crease }, b]);
}

function boxOfNode(node: TurnedBox): Box {
  const corners = [node.x, rightOf(node)].flatMap((x) => [node.y, bottomOf(node)].map((y) => ({ x, y })));
  return boundsOf(corners.map((corner) => turnWith(node, corner)));
}

/** Sampled, and a route may graze a border. */
function pathHitsBox(path: readonly Point[], box: Box): boolean {
  // Shrunk by 4 on each side because the anchors lie on the border. A box of 8 or less in either
  // extent has no core left and is never hit.
  const core = grow(box, -4);
  return neighbours(path).some(([p, q]) =>
    [1, 2, 3, 4, 5, 6, 7].some((eighth) => {
      const { x, y } = along(p, { x: q.x - p.x, y: q.y - p.y }, eighth / 8);
      return x > core.x && x < rightOf(core) && y > core.y && y < bottomOf(core);
    }),
  );
}

/**
 * Compares with the last point kept, so near-duplicates don't leave tiny segments that would spoil
 * the point count edgeFoldAxis relies on.
 */
function dedupePath(path: readonly Point[]): Point[] {
  const kept: Point[] = [];
  for (const { x, y } of path) {
    const last = kept.at(-1);
    if (!last || Math.abs(last.x - x) >= 0.5 || Math.abs(last.y - y) >= 0.5) kept.push({ x, y });
  }
  return kept;
}

const pathLength = (path: Point[]) =>
  neighbours(path).reduce((sum, [p, q]) => sum + Math.hypot(q.x - p.x, q.y - p.y), 0);

/**
 * The list must not be empty, as reduce has no start value and would throw.
 */
const shortest = (paths: Point[][]) =>
  paths.reduce((best, path) => (pathLength(path) < pathLength(best) ? path : best));
