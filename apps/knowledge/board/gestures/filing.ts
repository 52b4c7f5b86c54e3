import { docRowAtPoint } from '../../../../web/widgets/board/doc-row.ts';
import type { BoardPointer } from './gesture.ts';
import type { BoardSurface } from './surface.ts';

/**
 * Files the document of a card that was dropped on a row of the tree below that row. False when it was dropped
 * elsewhere, and only moved.
 */
export function dropOnTree(
  { board, item, fileEntry }: BoardSurface,
  { cx, cy }: BoardPointer,
  ids: readonly string[],
): boolean {
  const [id = '', ...others] = ids;
  const card = item(id);
  const entry = card?.kind === 'node' && others.length === 0 ? (card.record.entry ?? card.record.doc) : undefined;
  const parent = entry && docRowAtPoint(document, cx, cy)?.getAttribute('data-doc-id');
  if (!parent || parent === entry || parent === board.document.id) return false;
  fileEntry(entry, parent);
  return true;
}
