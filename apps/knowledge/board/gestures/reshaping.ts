/*
 * Builds the gestures that resize, crop, turn and copy items and that drag the ends of a line. All
 * but copying run through one path: a step opens once the press has become a drag, each move gives
 * it an edit worked out from the geometry at the press, and release or cancel closes it. Copying
 * opens its own step and hands it to `moveItems`, which closes it instead. On a read-only board
 * none of them starts.
 */
import { changeNodes } from '../../../../src/common/board/editing/cards.ts';
import { cloneElements, copyBeside } from '../../../../src/common/board/editing/copies.ts';
import { cropDrag } from '../../../../src/common/board/editing/cropping.ts';
import { changeElements } from '../../../../src/common/board/editing/elements.ts';
import { bottomOf, elementFrame, rightOf, turnWith } from '../../../../src/common/board/geometry/boxes.ts';
import { fitResize, sizeLabel } from '../../../../src/common/board/geometry/dragging.ts';
import type { Box, DrawingElement, Point, Side } from '../../../../src/common/board/model/records.ts';
import { type Handle, type Knob, lineEnds } from '../scene/handles.ts';
import type { Edit, Step } from '../session/edits.ts';
import { type BoardPointer, type Gesture, hasLeft } from './gesture.ts';
import { moveItems } from './selecting.ts';
import type { BoardSurface } from './surface.ts';

const TURN_STEP = Math.PI / 12;

/** A gesture that changes the board with every move, once the press has become a drag. */
function dragging(
  { board }: BoardSurface,
  start: BoardPointer,
  edit: (point: BoardPointer) => Edit,
  cursor = '',
): Gesture {
  let step: Step | null = null;
  return {
    cursor,
    move(point) {
      // Distance counts only until the step is open, so a drag that comes back to its start still
      // updates the board.
      if (!step && !hasLeft(start, point)) return;
      step ??= board.begin();
      step.update(edit(point));
    },
    // A press that never became a drag has no step, so it leaves the board unchanged.
    release: () => step?.end(),
    cancel: () => step?.cancel(),
  };
}

function withLineEnd(line: DrawingElement, which: 0 | 1, { x, y }: Point): DrawingElement {
  const ends = lineEnds(line).with(which, { x, y }) as [Point, Point];
  // End 0 becomes the line's origin and the other is stored relative to it, so moving either
  // rewrites both points. Ends (10, 20) and (4, 50) give x 10, y 20, points [0, 0] and [-6, 30],
  // width 6 and height 30.
  const [dx, dy] = [ends[1].x - ends[0].x, ends[1].y - ends[0].y];
  return {
    ...line,
    ...ends[0],
    points: [
      [0, 0],
      [dx, dy],
    ],
    width: Math.abs(dx),
    height: Math.abs(dy),
  };
}

export function dragHandle(surface: BoardSurface, start: BoardPointer, handle: Handle): Gesture | null {
  const { board, sizeTip, kit } = surface;
  const { id } = handle;
  if (board.readonly.value) return null;
  if (handle.kind === 'end') {
    return dragging(surface, start, (point) => ({ drawing }) => ({
      drawing: changeElements(drawing, [id], (line) => withLineEnd(line, handle.which, point)),
    }));
  }
  const { box, corner, least } = handle;
  if (handle.kind === 'crop') {
    return dragging(surface, start, (point) => ({ drawing }) => {
      const { x, y } = turnWith(box, point, -1);
      return { drawing: changeElements(drawing, [id], (picture) => cropDrag(picture, corner, x, y)) };
    });
  }

  const showSize = ({ width, height, ...at }: Box) => {
    const label = {
      text: sizeLabel(width, height),
      at: { x: rightOf({ ...at, width, height }), y: bottomOf({ ...at, width, height }) },
    };
    // The label is cleared by the stage pointer when the gesture ends, not here.
    sizeTip.value = kit.showSize.value ? label : null;
  };
  return dragging(surface, start, (point) => ({ doc, drawing }) => {
    const local = turnWith(box, point, -1);
    // `box` stays as it was at the press, so sizes don't add up from move to move.
    const next = fitResize(box, corner, local.x, local.y, { shift: point.shift, ...least });
    showSize(next);
    return surface.item(id)?.kind === 'node'
      ? { doc: changeNodes(doc, [id], (card) => ({ ...card, ...next })) }
      : { drawing: changeElements(drawing, [id], (element) => ({ ...element, ...next })) };
  });
}

/** Turns an item around its middle. With Shift it stops at every 15 degrees. */
export function dragKnob(
  surface: BoardSurface,
  start: BoardPointer,
  id: string,
  { center, angle }: Knob,
): Gesture | null {
  if (surface.board.readonly.value) return null;
  const directionOf = ({ x, y }: Point) => Math.atan2(y - center.y, x - center.x);
  // Only the change from this direction turns the item, so it doesn't jump when the knob is
  // gripped off its middle.
  const first = directionOf(start);
  return dragging(
    surface,
    start,
    (point) =>
      ({ doc, drawing }) => {
        // From angle 0.5, a pointer going from direction -1.5 to -1.2 gives 0.8; with Shift that
        // rounds to three steps, about 0.785.
        const turned = angle + directionOf(point) - first;
        const exact = point.shift ? Math.round(turned / TURN_STEP) * TURN_STEP : turned;
        // An angle this close to zero counts as upright, which a card stores as no angle and a
        // drawing as 0.
        const next = Math.abs(exact) < 0.0001 ? 0 : exact;
        return surface.item(id)?.kind === 'node'
          ? { doc: changeNodes(doc, [id], (card) => ({ ...card, angle: next || undefined })) }
          : { drawing: changeElements(drawing, [id], (element) => ({ ...element, angle: next })) };
      },
    'cursor-grabbing',
  );
}

/** Copies a shape to one side of it. Dragged on, the copy follows the pointer. */
export function dragCopy(surface: BoardSurface, start: BoardPointer, id: string, side: Side): Gesture | null {
  const { board, item } = surface;
  const source = item(id);
  if (source?.kind !== 'draw' || board.readonly.value) return null;
  const offset = copyBeside(elementFrame(source.record), side);

  function copy(): { step: Step; ids: string[] } {
    const step = board.begin();
    let ids: string[] = [];
    step.update(({ drawing }) => {
      const copied = cloneElements(drawing, [id], offset);
      ids = copied.ids;
      return { drawing: copied.drawing };
    });
    board.selection.value = ids;
    return { step, ids };
  }

  let move: Gesture | null = null;
  return {
    cursor: 'cursor-move',
    move(point) {
      if (!move && !hasLeft(start, point)) return;
      if (!move) {
        const { step, ids } = copy();
        // Measured from this point and not from `start`, so the copy first appears exactly at its
        // offset.
        move = moveItems(surface, point, ids, { step });
      }
      move.move?.(point);
    },
    release(point) {
      // A press without a drag still makes the copy, and leaves it beside the source.
      if (move) move.release?.(point);
      else copy().step.end();
    },
    cancel: () => move?.cancel?.(),
  };
}
