import { removeNodes } from '../../../../src/common/board/editing/cards.ts';
import { removeElements } from '../../../../src/common/board/editing/elements.ts';
import { laneDrawIds, sectionDeleteIds } from '../../../../src/common/board/editing/sections.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import { idsOf, selectedItems } from './selected.ts';

/**
 * Deletes what is selected. A section takes its cards along, a lane also what is drawn in it, and both kinds of item the
 * connectors that end at them.
 */
export function deleteSelected(surface: BoardSurface): void {
  const { board } = surface;
  const { cards, elements, links } = selectedItems(surface);
  const [doc, drawing] = [board.doc.value, board.drawing.value];
  const cardIds = sectionDeleteIds(doc, idsOf(cards.filter(({ locked }) => !locked)));
  const elementIds = new Set([...idsOf(elements), ...laneDrawIds(doc, drawing, cardIds)]);
  const linkIds = new Set(idsOf(links));
  if (cardIds.length + elementIds.size + linkIds.size === 0 || board.readonly.value) return;

  board.change((before) => {
    const { nodes, edges } = removeNodes(before.doc, cardIds);
    const isLeft = (id: string) => !elementIds.has(id);
    return {
      doc: {
        nodes,
        edges: edges.filter((edge) => !linkIds.has(edge.id) && isLeft(edge.fromNode) && isLeft(edge.toNode)),
      },
      drawing: elementIds.size > 0 ? removeElements(before.drawing, elementIds) : before.drawing,
    };
  });
  board.selection.value = [];
}
