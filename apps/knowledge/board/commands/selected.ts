/*
 * Turns the ids of the selection into their records, split into cards, drawn elements and links,
 * and offers small helpers for ids and shape types.
 */
import { isFrameShape, isLineType } from '../../../../src/common/board/model/frame-shapes.ts';
import type { CanvasEdge, CanvasNode, DrawingElement } from '../../../../src/common/board/model/records.ts';
import type { BoardSurface } from '../gestures/surface.ts';

export interface Selected {
  cards: CanvasNode[];
  elements: DrawingElement[];
  links: CanvasEdge[];
}

/** What is selected, in the order in which it was. */
export function selectedItems({ board, item }: Pick<BoardSurface, 'board' | 'item'>): Selected {
  // Order holds within each list only: selecting card a, link k, card b gives cards a, b and links
  // k.
  const selected: Selected = { cards: [], elements: [], links: [] };
  for (const id of board.selection.value) {
    // Ids without an item are skipped, so the lists can hold less than the selection.
    const found = item(id);
    if (found?.kind === 'node') selected.cards.push(found.record);
    else if (found?.kind === 'draw') selected.elements.push(found.record);
    else if (found) selected.links.push(found.record);
  }
  return selected;
}

export const idsOf = (items: readonly { id: string }[]): string[] => items.map(({ id }) => id);

export const isShape = ({ type }: DrawingElement): boolean => isFrameShape(type);
export const isLine = ({ type }: DrawingElement): boolean => isLineType(type);
