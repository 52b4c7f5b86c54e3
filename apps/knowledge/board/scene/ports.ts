import { bottomOf, holdsPoint, rightOf, turnWith } from '../../../../src/common/board/geometry/boxes.ts';
import { sideAnchor } from '../../../../src/common/board/geometry/connectors.ts';
import type { Point, Side, TurnedBox } from '../../../../src/common/board/model/records.ts';
import type { BoardIndex } from './board-index.ts';

/** In pixels. */
const PORT_REACH = 28;

export const SIDES: readonly Side[] = ['top', 'right', 'bottom', 'left'];

/** The middle of a side of a card or shape, where connectors hold on. */
export interface Port extends Point {
  id: string;
  side: Side;
}

export const portsOf = (box: TurnedBox & { id: string }): Port[] =>
  SIDES.map((side) => ({ id: box.id, side, ...sideAnchor(box, side) }));

/** The side whose line, which goes on beyond the corners, is nearest to a point. */
export function nearestSide(box: TurnedBox, point: Point): Side {
  const { x, y } = turnWith(box, point, -1);
  const distances = {
    top: Math.abs(y - box.y),
    bottom: Math.abs(y - bottomOf(box)),
    left: Math.abs(x - box.x),
    right: Math.abs(x - rightOf(box)),
  };
  return (['top', 'bottom', 'left', 'right'] as const).reduce((best, side) =>
    distances[side] < distances[best] ? side : best,
  );
}

/** The port that a connector's end takes at a point: one of the item under it, or else the nearest within reach. */
export function snapPort(index: BoardIndex, point: Point, { except = '', zoom = 1 } = {}): Port | null {
  const reach = PORT_REACH / (zoom || 1);
  const area = { x: point.x - reach, y: point.y - reach, width: 2 * reach, height: 2 * reach };
  const items = index.inside(area).filter(({ id, kind }) => id !== except && kind !== 'edge');
  // Cards come before shapes, and each kind in the order of its list.
  items.sort((a, b) => (a.kind === b.kind ? a.at - b.at : a.kind === 'node' ? -1 : 1));

  let best: Port | null = null;
  let [bestInside, bestDistance] = [false, Infinity];
  for (const { id } of items) {
    const box = index.endpoint(id);
    if (!box) continue;
    const isInside = holdsPoint(box, turnWith(box, point, -1));
    if (bestInside && !isInside) continue;
    for (const port of portsOf(box)) {
      const distance = Math.hypot(port.x - point.x, port.y - point.y);
      const isBetter = isInside === bestInside ? distance < bestDistance : isInside;
      if (isBetter && (isInside || distance <= reach)) [best, bestInside, bestDistance] = [port, isInside, distance];
    }
  }
  return best;
}
