import { changeNodes } from '../../../../src/common/board/editing/cards.ts';
import { isGroup } from '../../../../src/common/board/model/canvas.ts';
import type { CanvasNode, Point } from '../../../../src/common/board/model/records.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import type { BoardSession } from '../session/board-session.ts';
import { insertSection } from './inserting.ts';

/** Places a zone whose files go into a document of its own, below the board. */
export async function placeZone(surface: BoardSurface, at: Point): Promise<void> {
  await bindZone(surface, insertSection(surface, at, surface.tr('canvasRegion')));
}

const zoneAt = ({ doc }: BoardSession, id: string): CanvasNode | undefined =>
  doc.value.nodes.find((card) => card.id === id && isGroup(card));

/** Gives a zone its document, unless it has one. Gives the document's id, which is empty when none could be made. */
export async function bindZone({ board, tr, addDocument }: BoardSurface, id: string): Promise<string> {
  const zone = zoneAt(board, id);
  if (!zone || zone.doc || board.readonly.value) return zone?.doc ?? '';
  const document = await addDocument(zone.label || tr('canvasRegion'));
  // Meanwhile the zone may have gone, or have got one.
  const now = zoneAt(board, id);
  if (!document || !now || now.doc) return now?.doc ?? '';
  board.arrive(({ doc }) => ({
    doc: changeNodes(doc, [id], (card) => (card.doc ? card : { ...card, doc: document })),
  }));
  return document;
}
