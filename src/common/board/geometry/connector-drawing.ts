/*
 * Works out all that is needed to draw one connector between two boxes: its anchors, route, label
 * position and arrow heads. The anchors are found first, since the route runs between them and the
 * heads have their tips on them.
 */
import type { CanvasEdge, Point, TurnedBox } from '../model/records.ts';
import { curvePath, elbowPath, sideAnchor } from './connectors.ts';

/**
 * Both sizes are in board units.
 */
const HEAD_LENGTH = 12;
const HEAD_HALF_WIDTH = 5;

/** How a connector is drawn, on the board. */
export interface ConnectorDrawing {
  id: string;
  x1: number;
  y1: number;
  x2: number;
  y2: number;
  pts: Point[];
  /** `pts` in the notation of an SVG polyline. */
  points: string;
  label: string;
  /** The middle of the label. */
  lx: number;
  ly: number;
  fromEnd: string;
  toEnd: string;
  /** The `points` of an SVG polygon, or the empty text for a plain end. */
  fromHead: string;
  toHead: string;
}

export function drawConnector(edge: CanvasEdge, from: TurnedBox, to: TurnedBox): ConnectorDrawing {
  const { id, fromSide = 'right', toSide = 'left', fromEnd = '', toEnd = '', label = '' } = edge;
  const [a, b] = [sideAnchor(from, fromSide), sideAnchor(to, toSide)];
  const pts =
    edge.route === 'curve'
      ? curvePath(a, b, fromSide, toSide, from.angle, to.angle)
      : elbowPath(a, b, fromSide, toSide, from.angle, to.angle, from, to, edge.bend);
  // Chosen by index, not by length along the route; the 17 points of a curve give index 8, where t
  // is one half.
  const middle = pts[Math.floor(pts.length / 2)] ?? a;
  return {
    id,
    x1: a.x,
    y1: a.y,
    x2: b.x,
    y2: b.y,
    pts,
    points: pairs(pts),
    label,
    lx: middle.x,
    ly: middle.y,
    fromEnd,
    toEnd,
    fromHead: fromEnd === 'arrow' ? arrowHead(pts[1] ?? b, a) : '',
    toHead: toEnd === 'arrow' ? arrowHead(pts.at(-2) ?? a, b) : '',
  };
}

const pairs = (points: readonly Point[]) => points.map(({ x, y }) => `${x},${y}`).join(' ');

/**
 * Builds a triangle whose base lies behind the tip, square to the last stretch of the route. From
 * (0, 0) to a tip at (100, 0) it gives 100,0 88,5 88,-5. If both points coincide, the length of 1
 * avoids a division by zero and the triangle shrinks to the tip.
 */
function arrowHead(from: Point, tip: Point): string {
  const length = Math.hypot(tip.x - from.x, tip.y - from.y) || 1;
  const [ux, uy] = [(tip.x - from.x) / length, (tip.y - from.y) / length];
  const base = { x: tip.x - HEAD_LENGTH * ux, y: tip.y - HEAD_LENGTH * uy };
  const half = { x: -uy * HEAD_HALF_WIDTH, y: ux * HEAD_HALF_WIDTH };
  return pairs([tip, { x: base.x + half.x, y: base.y + half.y }, { x: base.x - half.x, y: base.y - half.y }]);
}
