import { translateNodes } from '../../../../src/common/board/editing/cards.ts';
import { translateElements } from '../../../../src/common/board/editing/elements.ts';
import { nodesInside } from '../../../../src/common/board/editing/sections.ts';
import { shiftMove } from '../../../../src/common/board/geometry/dragging.ts';
import { isGroup } from '../../../../src/common/board/model/canvas.ts';
import { isFrameShape } from '../../../../src/common/board/model/frame-shapes.ts';
import { paintBrush } from '../commands/styles.ts';
import type { BoardItem } from '../scene/board-index.ts';
import type { Step } from '../session/edits.ts';
import { editText } from '../text/edited-text.ts';
import { dropOnTree } from './filing.ts';
import { type BoardPointer, type Gesture, hasLeft } from './gesture.ts';
import type { BoardSurface } from './surface.ts';

/** What is selected after a press on an item. */
export function selectPressed({ board }: BoardSurface, id: string, additive: boolean): readonly string[] {
  const { selection } = board;
  const isSelected = selection.value.includes(id);
  if (additive) {
    selection.value = isSelected ? selection.value.filter((other) => other !== id) : [...selection.value, id];
  } else if (!isSelected) {
    selection.value = [id];
  }
  return selection.value;
}

/** The selected items, and with a section that is dragged its cards. Locked cards stay where they are. */
function movedIds({ board, item }: BoardSurface, pressed: string): string[] {
  const section = item(pressed);
  const inside =
    section?.kind === 'node' && isGroup(section.record) ? nodesInside(board.doc.value, section.record) : [];
  const ids = new Set([...board.selection.value, ...inside.map(({ id }) => id)]);
  return [...ids].filter((id) => {
    const moved = item(id);
    return moved && !(moved.kind === 'node' && moved.record.locked);
  });
}

/** A click on it, when it is selected already, opens its text. */
function opensAtSecondClick({ board }: BoardSurface, item: BoardItem | undefined): boolean {
  if (item?.kind === 'draw') return isFrameShape(item.record.type);
  return item?.kind === 'node' && item.record.type === 'text' && !board.cards.tasks.has(item.id);
}

/** Paints the pressed item with the copied style that waits for one. False when none does, or not for this press. */
export function takeBrush(surface: BoardSurface, { additive }: Pick<BoardPointer, 'additive'>, id: string): boolean {
  const { brush } = surface.kit;
  if (additive || brush.value === id || !paintBrush(surface, id)) return false;
  surface.board.selection.value = [id];
  return true;
}

/** Selects the pressed item and, when it is dragged, moves all that is selected. */
export function pressItem(surface: BoardSurface, start: BoardPointer, id: string): Gesture | null {
  const { board, item } = surface;
  if (takeBrush(surface, start, id)) return null;
  const opens = !start.additive && board.selection.value.includes(id) && opensAtSecondClick(surface, item(id));
  const selected = selectPressed(surface, id, start.additive);
  const ids = selected.includes(id) && !board.readonly.value ? movedIds(surface, id) : [];
  if (ids.length === 0 && !opens) return null;
  return moveItems(surface, start, ids, { onClick: () => opens && editText(surface, id) });
}

interface MoveOptions {
  /** The step that the move belongs to, when it began with something else. */
  step?: Step;
  onClick?(): unknown;
}

export function moveItems(
  surface: BoardSurface,
  start: BoardPointer,
  ids: readonly string[],
  { step, onClick }: MoveOptions = {},
): Gesture {
  const { board } = surface;
  step?.keep();
  return {
    cursor: 'cursor-move',
    move(point) {
      if (!step && !hasLeft(start, point)) return;
      step ??= board.begin();
      const { dx, dy } = shiftMove(point.x - start.x, point.y - start.y, null, point.shift);
      step.update(({ doc, drawing }) => ({
        doc: translateNodes(doc, ids, dx, dy),
        drawing: translateElements(drawing, ids, dx, dy),
      }));
    },
    release(point) {
      if (!step) onClick?.();
      // The card itself stays where it was.
      else if (dropOnTree(surface, point, ids)) step.cancel();
      else step.end();
    },
    cancel: () => step?.cancel(),
  };
}
