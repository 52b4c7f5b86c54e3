import { curvePath, elbowPath, sideAnchor } from './connectors.ts';
import type { CanvasEdge, Point, TurnedBox } from '../model/records.ts';

const HEAD_LENGTH = 12;
const HEAD_HALF_WIDTH = 5;

/** A connector as it is drawn, in board units. */
export interface LinkLine {
  id: string;
  edge: CanvasEdge;
  /** Where it leaves one end and meets the other. */
  from: Point;
  to: Point;
  pts: readonly Point[];
  /** Where its label stands. */
  middle: Point;
  /** The `points` of an SVG polygon for each arrowhead. */
  heads: string[];
}

/** The route of a connector between two boxes. */
export function linkLine(edge: CanvasEdge, fromBox: TurnedBox, toBox: TurnedBox): LinkLine {
  const { id, fromSide = 'right', toSide = 'left', route, bend } = edge;
  const [from, to] = [sideAnchor(fromBox, fromSide), sideAnchor(toBox, toSide)];
  const ends = [from, to, fromSide, toSide, fromBox.angle ?? 0, toBox.angle ?? 0] as const;
  const pts = route === 'curve' ? curvePath(...ends) : elbowPath(...ends, fromBox, toBox, bend);
  const heads = [
    ...(edge.fromEnd === 'arrow' ? [arrowHead(pts[1] ?? to, from)] : []),
    ...(edge.toEnd === 'arrow' ? [arrowHead(pts.at(-2) ?? from, to)] : []),
  ];
  return { id, edge, from, to, pts, middle: pts[Math.floor(pts.length / 2)] ?? from, heads };
}

/** A triangle whose tip is at `tip`, coming from `from`. */
export function arrowHead(from: Point, tip: Point): string {
  const length = Math.hypot(tip.x - from.x, tip.y - from.y) || 1;
  const [ux, uy] = [(tip.x - from.x) / length, (tip.y - from.y) / length];
  const [baseX, baseY] = [tip.x - HEAD_LENGTH * ux, tip.y - HEAD_LENGTH * uy];
  const [dx, dy] = [-uy * HEAD_HALF_WIDTH, ux * HEAD_HALF_WIDTH];
  return `${tip.x},${tip.y} ${baseX + dx},${baseY + dy} ${baseX - dx},${baseY - dy}`;
}

export const pointList = (points: readonly Point[]): string => points.map(({ x, y }) => `${x},${y}`).join(' ');
