/*
 * Finds a text on a board, in its cards and its drawing, and replaces it in both with one change.
 */
import { canvasFindHits, replaceCanvasText } from '../../../../src/common/board/body/text.ts';
import type { BoardSession } from '../session/board-session.ts';

export const findOnBoard = ({ doc, drawing }: BoardSession, query: string) =>
  canvasFindHits(doc.value, drawing.value, query);

/** Replaces a text wherever it stands on the board, and selects what was changed. */
export function replaceOnBoard(board: BoardSession, query: string, replacement: string): void {
  // Searched before the change, as the replaced text may no longer match. Without a hit, the
  // selection stays.
  const { ids, count } = findOnBoard(board, query);
  if (count === 0 || board.readonly.value) return;
  board.change(({ doc, drawing }) => {
    const replaced = replaceCanvasText(doc, drawing, query, replacement);
    return { doc: replaced.doc, drawing: replaced.drawing };
  });
  board.selection.value = ids;
}
