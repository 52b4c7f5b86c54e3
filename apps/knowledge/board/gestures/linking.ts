/*
 * Draws new connectors, moves their ends to other items and shifts their folds. While an end is
 * dragged, the surface's snap, hover and draft follow the pointer, and the document is changed on
 * release. A fold is different: it changes the connector during the drag, within one step that is
 * ended on release or taken back on cancel. New connectors that end on free ground are handed to
 * placeFromLink.
 */
import { connectNodes } from '../../../../src/common/board/editing/links.ts';
import { edgeFoldAxis } from '../../../../src/common/board/geometry/connectors.ts';
import { isGroup, clampBend } from '../../../../src/common/board/model/canvas.ts';
import { present } from '../../../../src/common/board/model/fields.ts';
import type { CanvasEdge, Point, Side } from '../../../../src/common/board/model/records.ts';
import { placeFromLink } from '../commands/placing.ts';
import { itemAt } from '../scene/picking.ts';
import { nearestSide, type Port, snapPort } from '../scene/ports.ts';
import type { Step } from '../session/edits.ts';
import { type BoardPointer, type Gesture, hasLeft } from './gesture.ts';
import { selectPressed } from './selecting.ts';
import type { BoardSurface } from './surface.ts';

/** A fold this near to the middle takes the middle. */
const MIDDLE = 0.01;

interface End {
  id: string;
  side: Side;
}

/** What a connector's end meets at a point: a port, or else the side of the item that lies there. */
function endAt({ scene, board }: BoardSurface, point: Point, snap: Port | null): End | null {
  // A port within snapping distance wins. Without one, the item under the point is asked for its
  // box, and the side nearest to the point is taken; an item that has no endpoint box gives null.
  const { index } = scene.value;
  if (snap) return { id: snap.id, side: snap.side };
  const box = index.endpoint(itemAt(index, point, board.camera.value.zoom)?.id ?? '');
  return box && { id: box.id, side: nearestSide(box, point) };
}

/** Follows the pointer with the free end of a connector, and gives the port that it takes. */
function dragEnd(surface: BoardSurface, fixed: Point, except: string) {
  // The excepted id keeps a new connector from snapping to the item it starts from.
  const { scene, board, draft, snap, hover } = surface;
  return (point: Point): void => {
    snap.value = snapPort(scene.value.index, point, { except, zoom: board.camera.value.zoom });
    hover.value = snap.value?.id ?? '';
    draft.value = { kind: 'link', from: fixed, to: snap.value ?? point };
  };
}

/** A new connector, from a side of a card or shape to wherever it is let go. */
export function drawLink(surface: BoardSurface, start: BoardPointer, from: Port): Gesture | null {
  const { board, linkFrom, scene } = surface;
  if (board.readonly.value) return null;
  const follow = dragEnd(surface, from, from.id);
  // Shared by release and cancel, so that the mark on the starting item and the tool are reset
  // both ways.
  const end = () => {
    linkFrom.value = '';
    surface.restTool();
  };
  linkFrom.value = from.id;
  follow(start);
  return {
    cursor: 'cursor-cross',
    move: follow,
    release(point) {
      const { index } = scene.value;
      // Snaps again at the place of release, because the last move may have been somewhere else.
      const target = endAt(surface, point, snapPort(index, point, { except: from.id, zoom: board.camera.value.zoom }));
      end();
      if (target) {
        // Let go on the item it came from, it makes no connector and no new card.
        if (target.id === from.id) return;
        const sides = { fromSide: from.side, toSide: target.side };
        board.change(({ doc }) => ({ doc: connectNodes(doc, from.id, target.id, sides) }));
        return;
      }
      // Reached when no end was found. Empty ground or a section counts as free, and there the
      // link goes on to placeFromLink, provided the pointer went at least 4 window pixels from the
      // press.
      const under = surface.item(itemAt(index, point, board.camera.value.zoom)?.id ?? '');
      const isFree = !under || (under.kind === 'node' && isGroup(under.record));
      const link = { from: from.id, fromSide: from.side, start: { x: from.x, y: from.y } };
      if (isFree && hasLeft(start, point)) placeFromLink(surface, link, point);
    },
    cancel: end,
  };
}

/** The link tool: a connector from the side that is nearest to the press. */
export function pressLink(surface: BoardSurface, start: BoardPointer, hit: string): Gesture | null {
  // A press on something that can't take a connector, or on nothing, gives the tool back at once.
  const box = surface.scene.value.index.endpoint(hit);
  if (!box) {
    surface.restTool();
    return null;
  }
  const side = nearestSide(box, start);
  const port = surface.portsOf(hit).find((each) => each.side === side);
  return port ? drawLink(surface, start, port) : null;
}

function changeEdge({ update }: Step, id: string, patch: Partial<CanvasEdge>): void {
  update(({ doc }) => ({
    doc: { ...doc, edges: doc.edges.map((edge) => (edge.id === id ? present({ ...edge, ...patch }) : edge)) },
  }));
}

/** Moves one end of a connector to another card or shape. */
export function rebindLink(
  surface: BoardSurface,
  start: BoardPointer,
  id: string,
  which: 'from' | 'to',
): Gesture | null {
  const { board, snap, scene } = surface;
  const line = scene.value.index.lineOf(id);
  if (!line || board.readonly.value) return null;
  // The end that stays is the opposite one: moving 'from' holds the line's 'to' in place.
  const follow = dragEnd(surface, which === 'from' ? line.to : line.from, '');
  return {
    cursor: 'cursor-cross',
    // A short twitch doesn't pull the end loose, but once it has snapped to a port it follows even
    // back near the press.
    move: (point) => (snap.value || hasLeft(start, point)) && follow(point),
    release(point) {
      const zoom = board.camera.value.zoom;
      const target = hasLeft(start, point) && endAt(surface, point, snapPort(scene.value.index, point, { zoom }));
      if (!target) return;
      const step = board.begin();
      changeEdge(
        step,
        id,
        which === 'from' ? { fromNode: target.id, fromSide: target.side } : { toNode: target.id, toSide: target.side },
      );
      step.end();
    },
  };
}

/** Selects a connector and, when it has a fold, moves that. */
export function pressEdge(surface: BoardSurface, start: BoardPointer, id: string): Gesture | null {
  const { board, scene } = surface;
  selectPressed(surface, id, start.additive);
  if (!start.additive) board.selection.value = [id];
  const line = scene.value.index.lineOf(id);
  const axis = line && edgeFoldAxis(line.pts);
  // An empty gesture and not null: the press did select the connector, there is just nothing to
  // drag.
  if (!axis || board.readonly.value) return {};
  // May be negative when the connector runs left or up. The division below then still gives the
  // share of the way from start to end.
  const span = line.to[axis] - line.from[axis];
  let step: Step | null = null;
  return {
    cursor: axis === 'x' ? 'cursor-col' : 'cursor-row',
    move(point) {
      // The step begins with the first real movement, so a plain click leaves none behind. Ends
      // less than 8 units apart along the axis are too close to divide by.
      if ((!step && !hasLeft(start, point)) || Math.abs(span) < 8) return;
      step ??= board.begin();
      // With ends at 100 and 300 and the pointer at 150, the bend is 50 / 200 = 0.25 before it is
      // clamped.
      const bend = clampBend((point[axis] - line.from[axis]) / span);
      const isMiddle = Math.abs(bend - 0.5) < MIDDLE;
      // A bend of 0.503 is near enough to the middle and is stored as undefined; 0.3456 is rounded
      // to 0.346.
      changeEdge(step, id, { bend: isMiddle ? undefined : Math.round(bend * 1000) / 1000 });
    },
    release: () => step?.end(),
    cancel: () => step?.cancel(),
  };
}
