import { setLocked } from '../../../../src/common/board/editing/cards.ts';
import { addGroup, nodesInside } from '../../../../src/common/board/editing/sections.ts';
import {
  alignLayout,
  distributeLayout,
  layoutMembers,
  matchSize,
} from '../../../../src/common/board/layout/alignment.ts';
import { arrangeNodes } from '../../../../src/common/board/layout/arrange.ts';
import { isGroup } from '../../../../src/common/board/model/canvas.ts';
import { bringTo } from '../../../../src/common/board/model/layers.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import { type BoardState } from '../session/board-state.ts';
import { idsOf, selectedItems } from './selected.ts';

export type ArrangeMode = 'compact' | 'grid' | 'row' | 'column';
export type AlignEdge = Parameters<typeof alignLayout>[3];
export type SizeMode = Parameters<typeof matchSize>[3];

/** How many of the selected items take part when they are aligned, distributed or matched. */
export function layoutCount({ board }: BoardSurface): number {
  return layoutMembers(board.doc.value, board.drawing.value, board.selection.value).length;
}

export function arrange(surface: BoardSurface, mode: ArrangeMode): void {
  const { board } = surface;
  const ids = idsOf(selectedItems(surface).cards.filter(({ locked }) => !locked));
  // Pictures and videos keep their proportions.
  const rigid = ids.filter((id) => {
    const media = board.cards.media.get(id);
    return (media?.kind === 'image' || media?.kind === 'video') && !media.broken;
  });
  if (ids.length >= 2) board.change(({ doc }) => ({ doc: arrangeNodes(doc, ids, mode, undefined, { rigid }) }));
}

/** What is selected and may move. */
function movableIds(surface: BoardSurface): string[] {
  const { cards, elements } = selectedItems(surface);
  return idsOf([...cards.filter(({ locked }) => !locked), ...elements]);
}

export function align(surface: BoardSurface, edge: AlignEdge): void {
  const ids = movableIds(surface);
  surface.board.change(({ doc, drawing }) => alignLayout(doc, drawing, ids, edge));
}

export function distribute(surface: BoardSurface, direction: 'horizontal' | 'vertical'): void {
  const ids = movableIds(surface);
  surface.board.change(({ doc, drawing }) => distributeLayout(doc, drawing, ids, direction));
}

export function bringSelected(surface: BoardSurface, where: 'front' | 'back'): void {
  const { cards, elements } = selectedItems(surface);
  const ids = idsOf([...cards, ...elements]);
  if (ids.length > 0) surface.board.change(({ doc, drawing }) => bringTo(doc, drawing, ids, where));
}

/** All of the selected cards are locked. */
export function isLocked(surface: BoardSurface): boolean {
  const { cards } = selectedItems(surface);
  return cards.length > 0 && cards.every(({ locked }) => locked);
}

export function toggleLock(surface: BoardSurface): void {
  const [locked, ids] = [!isLocked(surface), idsOf(selectedItems(surface).cards)];
  if (ids.length > 0) surface.board.change(({ doc }) => ({ doc: setLocked(doc, ids, locked) }));
}

export function canGroup(surface: BoardSurface): boolean {
  return selectedItems(surface).cards.filter((card) => !isGroup(card)).length >= 2;
}

export function group(surface: BoardSurface): void {
  const { board } = surface;
  if (!canGroup(surface)) return;
  let id = '';
  board.change(({ doc }) => {
    const added = addGroup(doc, board.selection.value);
    id = added.id;
    return { doc: added.doc };
  });
  if (id) board.selection.value = [id];
}

/** The frames that ungrouping takes away. File zones and locked sections stay. */
const removableFrames = (surface: BoardSurface) =>
  selectedItems(surface).cards.filter((card) => isGroup(card) && !card.doc && !card.locked);

export const canUngroup = (surface: BoardSurface): boolean => removableFrames(surface).length > 0;

/** What ungrouping takes away is an empty section rather than the frame around a group. */
export function ungroupsSection(surface: BoardSurface): boolean {
  const frames = removableFrames(surface);
  const { value: doc } = surface.board.doc;
  return frames.length > 0 && frames.every((frame) => frame.lane || nodesInside(doc, frame).length === 0);
}

/** Takes the frames away and selects what was in them. */
export function ungroup(surface: BoardSurface): void {
  const { board } = surface;
  const frames = removableFrames(surface);
  if (frames.length === 0) return;
  const gone = new Set(idsOf(frames));
  const inside = frames.flatMap((frame) => idsOf(nodesInside(board.doc.value, frame))).filter((id) => !gone.has(id));
  board.change(({ doc }) => ({ doc: { ...doc, nodes: doc.nodes.filter(({ id }) => !gone.has(id)) } }));
  board.selection.value = [...new Set([...board.selection.value.filter((id) => !gone.has(id)), ...inside])];
}

/**
 * Matches the sizes of the selected items to the first. The same mode again gives them back their own, and another mode
 * starts from those, until something else is done in between.
 */
export function createSizeMatcher(surface: BoardSurface) {
  const { board } = surface;
  let match: { mode: SizeMode; base: BoardState; result: BoardState; ids: readonly string[] } | null = null;
  const isCurrent = () => match?.result === board.state.value && match.ids === board.selection.value;

  return {
    /** The mode that the selected items were matched by last. */
    mode: (): SizeMode | '' => (match && isCurrent() ? match.mode : ''),

    match(mode: SizeMode): void {
      const ids = board.selection.value;
      const current = isCurrent() ? match : null;
      if (current?.mode === mode) {
        board.change(() => current.base);
        match = null;
        return;
      }
      if (layoutCount(surface) < 2) return;
      const base = current?.base ?? board.state.value;
      board.change(() => matchSize(base.doc, base.drawing, ids, mode));
      match = { mode, base, result: board.state.value, ids };
    },
  };
}
