import { translateNodes } from '../../../../src/common/board/editing/cards.ts';
import { translateElements } from '../../../../src/common/board/editing/elements.ts';
import { nodesInside } from '../../../../src/common/board/editing/sections.ts';
import { shiftMove } from '../../../../src/common/board/geometry/dragging.ts';
import { isGroup } from '../../../../src/common/board/model/canvas.ts';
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
  const { value: doc } = board.doc;
  const section = item(pressed);
  const inside = section?.kind === 'node' && isGroup(section.record) ? nodesInside(doc, section.record) : [];
  const ids = new Set([...board.selection.value, ...inside.map(({ id }) => id)]);
  return [...ids].filter((id) => {
    const moved = item(id);
    return moved?.kind !== 'node' || !moved.record.locked;
  });
}

/** Selects the pressed item and, when it is dragged, moves all that is selected. */
export function pressItem(surface: BoardSurface, start: BoardPointer, id: string): Gesture | null {
  const selected = selectPressed(surface, id, start.additive);
  const ids = selected.includes(id) ? movedIds(surface, id) : [];
  return ids.length > 0 ? moveItems(surface, start, ids) : null;
}

export function moveItems({ board }: BoardSurface, start: BoardPointer, ids: readonly string[]): Gesture {
  const step = { current: null as ReturnType<typeof board.begin> | null };
  return {
    cursor: 'cursor-move',
    move(point) {
      if (!step.current && !hasLeft(start, point)) return;
      step.current ??= board.begin();
      const { dx, dy } = shiftMove(point.x - start.x, point.y - start.y, null, point.shift);
      step.current.update(({ doc, drawing }) => ({
        doc: translateNodes(doc, ids, dx, dy),
        drawing: translateElements(drawing, ids, dx, dy),
      }));
    },
    release: () => step.current?.end(),
    cancel: () => step.current?.cancel(),
  };
}
