import { GROUP_TITLE_HEIGHT } from '../../../../src/common/board/look.ts';
import type { Point } from '../../../../src/common/board/model/records.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import { editText } from '../text/edited-text.ts';
import { placeMemo } from './placing.ts';

/**
 * What a double click or double tap does: it shows a file, writes into what else lies there, or begins a memo on blank
 * board.
 */
export function openAt(surface: BoardSurface, point: Point, hit: string): void {
  const { board, item, tool } = surface;
  const found = item(hit);
  if (found?.kind === 'node' && found.record.type === 'file' && !found.record.gen && tool.value === 'select') {
    surface.openFile(found.record);
    return;
  }
  if (board.readonly.value || (tool.value !== 'select' && tool.value !== 'memo')) return;
  if (!found) {
    placeMemo(surface, point);
    return;
  }
  const isBelowTitle =
    found.kind === 'node' && found.record.type === 'group' && point.y > found.record.y + GROUP_TITLE_HEIGHT;
  const { status } = board.cards.tasks.get(hit) ?? {};
  if (!isBelowTitle && (!status || status === 'done' || status === 'error')) editText(surface, hit);
}
