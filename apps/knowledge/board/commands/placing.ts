import { addTextNode } from '../../../../src/common/board/editing/cards.ts';
import { addShape } from '../../../../src/common/board/editing/elements.ts';
import { memoColor } from '../../../../src/common/board/editing/input-rules.ts';
import { connectNodes, linkedShape, memoAtLinkDrop } from '../../../../src/common/board/editing/links.ts';
import { elementFrame } from '../../../../src/common/board/geometry/boxes.ts';
import { lineStamp } from '../../../../src/common/board/geometry/lines.ts';
import { isGroup } from '../../../../src/common/board/model/canvas.ts';
import { geoStamp, isFrameShape } from '../../../../src/common/board/model/frame-shapes.ts';
import type { CanvasNode, Point, Side, Size } from '../../../../src/common/board/model/records.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import type { Edit, Step } from '../session/edits.ts';

/** The end of a connector that was drawn from a card or shape. */
export interface LinkStart {
  from: string;
  fromSide: Side;
  /** Where it leaves that side. */
  start: Point;
}

interface MemoOptions extends Partial<Size> {
  text?: string;
  color?: string;
  link?: { from: string; fromSide: Side; toSide: Side };
}

/** Places something and opens its text. Both together are one step to undo. */
function placeAndWrite({ board }: BoardSurface, edit: Edit, idOf: () => string): string {
  const step: Step = board.begin();
  step.update(edit);
  const id = idOf();
  if (!id) {
    step.cancel();
    return '';
  }
  board.selection.value = [id];
  board.editing.value = { id, field: 'text', step };
  return id;
}

/** The next colour of those that memos take in turn. */
function nextColor({ kit }: BoardSurface): string {
  const color = memoColor(kit.memoCount.value);
  kit.memoCount.value++;
  return color;
}

/** Gives the memo's id, which is empty when nothing may be changed. */
export function placeMemo(
  surface: BoardSurface,
  { x, y }: Point,
  { color, link, text = '', ...size }: MemoOptions = {},
): string {
  let id = '';
  const shade = color ?? nextColor(surface);
  return placeAndWrite(
    surface,
    ({ doc }) => {
      const added = addTextNode(doc, { x, y, ...size, text, color: shade });
      id = added.id;
      return { doc: link ? connectNodes(added.doc, link.from, id, link) : added.doc };
    },
    () => id,
  );
}

/** The size at which a basic shape or a line of the menu is placed. */
export function stampSize(kind: string): Size {
  const { w: width, h: height } = lineStamp(kind) ?? geoStamp(kind) ?? { w: 160, h: 100 };
  return { width, height };
}

/** Places a basic shape, or a line of the menu, with its top left corner at the point. */
export function placeShape({ board, kit }: BoardSurface, kind: string, { x, y }: Point, size = stampSize(kind)): void {
  let id = '';
  board.change(({ drawing }) => {
    const ink = { color: kit.ink.value, strokeWidth: kit.inkWidth.value };
    const added = addShape(drawing, { type: kind, x, y, ...size, ...ink });
    id = added.id;
    return { drawing: added.drawing };
  });
  if (id) board.selection.value = [id];
}

/**
 * A connector was released on blank board: what it leads to is made there, in the likeness of what it comes from, and
 * opened for writing. False when the connector has no such start.
 */
export function placeFromLink(surface: BoardSurface, { from, fromSide, start }: LinkStart, point: Point): boolean {
  const source = surface.item(from);
  if (!source || source.kind === 'edge' || surface.board.readonly.value) return false;
  const color = memoColor(surface.kit.memoCount.value);

  if (source.kind === 'node') {
    if (isGroup(source.record)) return false;
    const { inherited, toSide, ...box } = memoAtLinkDrop(source.record, start, point, { color });
    if (!inherited) surface.kit.memoCount.value++;
    return placeMemo(surface, box, { ...box, link: { from, fromSide, toSide } }) !== '';
  }

  const { record } = source;
  if (!isFrameShape(record.type)) return false;
  const shape: CanvasNode = { id: from, type: record.type, ...elementFrame(record) };
  const { toSide, ...spot } = memoAtLinkDrop(shape, start, point, { color });
  let id = '';
  const placed = placeAndWrite(
    surface,
    ({ doc, drawing }) => {
      const added = linkedShape(drawing, record, spot);
      id = added.id;
      return { drawing: added.drawing, doc: connectNodes(doc, from, id, { fromSide, toSide }) };
    },
    () => id,
  );
  return placed !== '';
}
