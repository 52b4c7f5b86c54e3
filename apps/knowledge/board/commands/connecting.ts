import { clampBend } from '../../../../src/common/board/model/canvas.ts';
import { present } from '../../../../src/common/board/model/fields.ts';
import type { CanvasEdge } from '../../../../src/common/board/model/records.ts';
import type { BoardSession } from '../session/board-session.ts';

export function changeLink({ change }: BoardSession, id: string, edit: (edge: CanvasEdge) => CanvasEdge): void {
  change(({ doc }) => ({
    doc: { ...doc, edges: doc.edges.map((edge) => (edge.id === id ? present(edit(edge)) : edge)) },
  }));
}

export function setLinkArrows(board: BoardSession, id: string, { from = false, to = false }): void {
  changeLink(board, id, (edge) => ({ ...edge, fromEnd: from ? 'arrow' : undefined, toEnd: to ? 'arrow' : undefined }));
}

export function setLinkRoute(board: BoardSession, id: string, route?: 'curve'): void {
  changeLink(board, id, (edge) => ({ ...edge, route }));
}

/** Turns a connector about. Its fold stays where it is on the board. */
export function reverseLink(board: BoardSession, id: string): void {
  changeLink(board, id, ({ fromNode, toNode, fromSide, toSide, fromEnd, toEnd, bend, ...edge }) => ({
    ...edge,
    fromNode: toNode,
    toNode: fromNode,
    // A side that isn't named is the right one of the start and the left one of the end.
    fromSide: toSide ?? 'left',
    toSide: fromSide ?? 'right',
    fromEnd: toEnd,
    toEnd: fromEnd,
    bend: bend === undefined ? undefined : clampBend(1 - bend),
  }));
}
