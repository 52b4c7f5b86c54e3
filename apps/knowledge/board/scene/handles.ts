/*
 * Works out where the resize handles and the turning knob of a board item lie, in board units.
 * Both `handlesOf` and `knobOf` take the item's box from `boxOf` and give nothing back without
 * one, so a connector gets neither. Corner handles and the knob are placed on the box as if it
 * were upright, then moved by `turnWith`, while the ends of a line come straight from its points.
 * Nothing is kept between calls, so the results hold only for the record they were made from.
 */
import { centerOf, elementFrame, turnWith } from '../../../../src/common/board/geometry/boxes.ts';
import { isGroup } from '../../../../src/common/board/model/canvas.ts';
import { isFrameShape, isLineType } from '../../../../src/common/board/model/frame-shapes.ts';
import type { Box, Pair, Point, TurnedBox } from '../../../../src/common/board/model/records.ts';
import { CARD_RADIUS } from '../../../../src/common/board/look.ts';
import type { BoardItem } from './board-index.ts';

/**
 * Measured from the top edge before the turn, so the knob travels round with the item.
 */
const KNOB_DISTANCE = 22;

export type Corner = 'nw' | 'ne' | 'sw' | 'se';
const CORNERS: readonly Corner[] = ['nw', 'ne', 'sw', 'se'];

/** Something at the edge of the selected item that resizes it. In board units. */
export type Handle = Point & { id: string; cursor: string } & (
    | { kind: 'box' | 'crop'; corner: Corner; box: TurnedBox; least: { minW: number; minH: number } }
    | { kind: 'end'; which: 0 | 1 }
  );

/** What turns an item, and the point on its edge where the knob's stem begins. */
export interface Knob extends Point {
  stem: Point;
  center: Point;
  angle: number;
}

/**
 * A card's record serves as its own box; an element's frame is worked out, and its angle has to be
 * added for `turnWith`.
 */
const boxOf = (item: BoardItem): TurnedBox | null => {
  if (item.kind === 'node') return item.record;
  return item.kind === 'draw' ? { ...elementFrame(item.record), angle: item.record.angle } : null;
};

/** The ends of a line, on the board. */
export function lineEnds({ x, y, width, height, points }: Box & { points?: readonly Pair[] }): [Point, Point] {
  // Points count from the element's own x and y: with the element at 100, 50 the point [30, -10]
  // lies at 130, 40.
  const onBoard = ([px, py]: Pair): Point => ({ x: x + px, y: y + py });
  // Without points the line runs from the box's top left to its bottom right. A single point makes
  // both ends fall together.
  return [onBoard(points?.[0] ?? [0, 0]), onBoard(points?.at(-1) ?? [width, height])];
}

function minimumOf(item: BoardItem): { minW: number; minH: number } {
  if (item.kind !== 'node') return { minW: 16, minH: 16 };
  return item.record.type === 'text' ? { minW: 160, minH: 72 } : { minW: 48, minH: 36 };
}

/** The handles of the one selected item. */
export function handlesOf(item: BoardItem, { cropping = false } = {}): Handle[] {
  const box = boxOf(item);
  // A locked card keeps its size, so it offers no handles at all.
  if (!box || (item.kind === 'node' && item.record.locked)) return [];
  if (item.kind === 'draw') {
    if (item.record.type === 'freedraw') return [];
    if (isLineType(item.record.type)) {
      return lineEnds(item.record).map((end, which) => ({
        ...end,
        id: item.id,
        kind: 'end',
        which: which === 0 ? 0 : 1,
        cursor: 'crosshair',
      }));
    }
  }
  // On a rounded card the handle sits on the arc.
  const inset = item.kind === 'node' && !isGroup(item.record) ? CARD_RADIUS * (1 - Math.SQRT1_2) : 0;
  return CORNERS.map((corner) => {
    // A radius of 10 gives an inset of about 2.9, where the arc crosses the corner's diagonal; the
    // inset is added on the west and north sides and taken off on the others.
    const x = corner.includes('w') ? box.x + inset : box.x + box.width - inset;
    const y = corner.includes('n') ? box.y + inset : box.y + box.height - inset;
    return {
      ...turnWith(box, { x, y }),
      id: item.id,
      kind: cropping ? 'crop' : 'box',
      corner,
      box,
      least: minimumOf(item),
      cursor: corner === 'nw' || corner === 'se' ? 'nwse-resize' : 'nesw-resize',
    };
  });
}

/** Sections, strokes, lines and pictures can't be turned. */
export function knobOf(item: BoardItem): Knob | null {
  const canTurn =
    item.kind === 'node'
      ? !item.record.locked && !isGroup(item.record) && !item.record.unknown
      : item.kind === 'draw' && isFrameShape(item.record.type);
  // This is false when turning is ruled out and null when there is no box, so the one check below
  // covers both.
  const box = canTurn && boxOf(item);
  if (!box) return null;
  const center = centerOf(box);
  // For an upright box at 0, 0 that is 100 wide, the stem begins at 50, 0 and the knob sits at 50,
  // -22.
  return {
    ...turnWith(box, { x: center.x, y: box.y - KNOB_DISTANCE }),
    stem: turnWith(box, { x: center.x, y: box.y }),
    center,
    angle: box.angle ?? 0,
  };
}
