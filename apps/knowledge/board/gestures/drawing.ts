/*
 * Turns presses on the board into strokes, shapes, sections and memos, and rubs strokes out. The
 * three functions that start a drag give null on a read-only board, and otherwise a gesture that
 * holds the press in its closure. Moves show up in the surface's draft alone; the board itself is
 * changed once, on release. When a shape or section is let go too close to the press, the release
 * goes to dropStamp instead, with the press as the place.
 */
import { addShape, addStroke, removeElements } from '../../../../src/common/board/editing/elements.ts';
import { newGroup } from '../../../../src/common/board/editing/sections.ts';
import { boundsOf } from '../../../../src/common/board/geometry/boxes.ts';
import { hitStroke } from '../../../../src/common/board/geometry/hit-test.ts';
import type { Pair, Point } from '../../../../src/common/board/model/records.ts';
import { placeMemo } from '../commands/placing.ts';
import { dropStamp, shapeOf } from '../commands/stamps.ts';
import { bindZone } from '../commands/zones.ts';
import { type BoardPointer, DRAG_SLOP, type Gesture } from './gesture.ts';
import type { BoardSurface } from './surface.ts';

/** In pixels. */
const ERASER_REACH = 10;
/** A smaller section is taken for a click, in board units. */
const MIN_SECTION = 24;

const pairOf = ({ x, y }: Point): Pair => [x, y];

/** A freehand stroke. */
export function drawStroke({ board, kit, draft }: BoardSurface, start: BoardPointer): Gesture | null {
  if (board.readonly.value) return null;
  // Starts with the press itself, so the stroke begins there and not at the first move.
  const points = [pairOf(start)];
  let d = `M${start.x} ${start.y}`;
  const show = () => (draft.value = { kind: 'pen', d });
  show();
  return {
    move(point) {
      // Going through the trail keeps the points between two frames, without which a fast curve
      // would turn into straight pieces.
      for (const passed of point.trail()) {
        points.push(pairOf(passed));
        d += ` L${passed.x} ${passed.y}`;
      }
      show();
    },
    release() {
      // A press that never moved has just its first point, so a click leaves no dot behind.
      if (points.length < 2) return;
      const stroke = { points, color: kit.ink.value, width: kit.inkWidth.value };
      board.change(({ drawing }) => ({ drawing: addStroke(drawing, stroke).drawing }));
    },
  };
}

/** Takes away the stroke under the pointer. False when there is none. */
export function eraseStroke({ board }: BoardSurface, { x, y }: Point): boolean {
  // The reach is divided by the zoom to stay the same on screen: 10 pixels are 5 board units at
  // zoom 2 and 20 at zoom 0.5.
  const stroke = hitStroke(board.drawing.value, x, y, ERASER_REACH / board.camera.value.zoom);
  if (!stroke || board.readonly.value) return false;
  board.change(({ drawing }) => ({ drawing: removeElements(drawing, [stroke]) }));
  return true;
}

/** A shape or line between the press and the release. A click places one of the usual size. */
export function drawShape(
  surface: BoardSurface,
  start: BoardPointer,
  tool: 'rect' | 'ellipse' | 'line',
): Gesture | null {
  const { board, kit, draft } = surface;
  if (board.readonly.value) return null;
  const type = shapeOf(kit, tool);
  // A line keeps its direction, so its width and height may be negative: from (100, 100) to (40,
  // 130) they are -60 and 30. The other shapes take the box around both corners, whichever way the
  // drag went.
  const boxTo = ({ x, y }: Point) =>
    tool === 'line'
      ? { x: start.x, y: start.y, width: x - start.x, height: y - start.y }
      : boundsOf([
          { x: start.x, y: start.y },
          { x, y },
        ]);
  return {
    move: (point) => (draft.value = { kind: 'shape', type, ...boxTo(point) }),
    release(point) {
      surface.restTool();
      if (Math.hypot(point.x - start.x, point.y - start.y) < DRAG_SLOP)
        return dropStamp(surface, tool, start, surface.tr);
      const ink = { color: kit.ink.value, strokeWidth: kit.inkWidth.value };
      // The id is first known inside the change, so it is carried out in this variable for the
      // selection below.
      let id = '';
      board.change(({ drawing }) => {
        const added = addShape(drawing, { type, ...boxTo(point), ...ink });
        id = added.id;
        return { drawing: added.drawing };
      });
      if (id) board.selection.value = [id];
    },
  };
}

/** A section around what is there or is going to be. It lies beneath everything else. */
export function drawSection(surface: BoardSurface, start: BoardPointer, tool: 'region' | 'section'): Gesture | null {
  const { board, draft, tr } = surface;
  if (board.readonly.value) return null;
  const boxTo = ({ x, y }: Point) =>
    boundsOf([
      { x: start.x, y: start.y },
      { x, y },
    ]);
  return {
    move: (point) => (draft.value = { kind: tool, ...boxTo(point) }),
    release(point) {
      surface.restTool();
      const box = boxTo(point);
      const isZone = tool === 'region';
      if (Math.min(box.width, box.height) < MIN_SECTION) {
        return dropStamp(surface, isZone ? 'files' : 'region', start, tr);
      }
      const section = newGroup({ ...box, label: tr(isZone ? 'canvasRegion' : 'canvasSection'), color: '4' });
      // The section goes in front of the other nodes, since its place in the list is what puts it
      // beneath them.
      board.change(({ doc }) => ({ doc: { ...doc, nodes: [section, ...doc.nodes] } }));
      board.selection.value = [section.id];
      // Comes after the change because bindZone is given just the id, which has to be in the
      // document by then. The release doesn't wait for it.
      if (isZone) void bindZone(surface, section.id);
    },
  };
}

/** The memo comes with the release, so that a touch screen shows its keyboard. */
export function pressMemo(surface: BoardSurface, start: BoardPointer): Gesture {
  return {
    release() {
      surface.restTool();
      placeMemo(surface, start);
    },
  };
}
