import { changeNodes } from '../../../../src/common/board/editing/cards.ts';
import { changeElements } from '../../../../src/common/board/editing/elements.ts';
import { isGroup } from '../../../../src/common/board/model/canvas.ts';
import { present } from '../../../../src/common/board/model/fields.ts';
import { isFrameShape } from '../../../../src/common/board/model/frame-shapes.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import type { BoardItem } from '../scene/board-index.ts';
import type { BoardState } from '../session/board-state.ts';
import type { TextEdit } from '../session/board-session.ts';

/** Where a text stands on the board, which says how it looks and how it is stored. */
export type TextKind = 'memo' | 'section' | 'shape' | 'link' | 'caption';

/** Null for what has no text to edit. */
export function textKind(item: BoardItem | undefined, field: TextEdit['field']): TextKind | null {
  if (item?.kind === 'edge') return 'link';
  if (item?.kind === 'draw') return isFrameShape(item.record.type) ? 'shape' : null;
  if (!item) return null;
  if (isGroup(item.record)) return 'section';
  if (item.record.type === 'text') return 'memo';
  return item.record.type === 'file' && field === 'label' ? 'caption' : null;
}

export function textOf(item: BoardItem): string {
  if (item.kind === 'edge') return item.record.label ?? '';
  const { record } = item;
  return (item.kind === 'node' && record.type !== 'text' ? (item.record.label ?? '') : record.text) ?? '';
}

/** Opens the text of a memo, section, shape or connector. False for what has none. */
export function editText({ board, item }: BoardSurface, id: string): boolean {
  const kind = textKind(item(id), 'text');
  if (!kind || board.readonly.value) return false;
  board.selection.value = [id];
  if (board.editing.value?.id !== id)
    board.editing.value = { id, field: kind === 'memo' || kind === 'shape' ? 'text' : 'label' };
  return true;
}

/** Opens the caption of a file's card. */
export function editCaption({ board, item }: BoardSurface, id: string): void {
  if (textKind(item(id), 'label') !== 'caption' || board.readonly.value) return;
  board.selection.value = [id];
  board.editing.value = { id, field: 'label' };
}

/** The board with another text in one of its items. A memo may grow to `height`. */
export function withText(
  { doc, drawing }: BoardState,
  id: string,
  kind: TextKind,
  text: string,
  height = 0,
): Partial<BoardState> {
  switch (kind) {
    case 'memo':
      return { doc: changeNodes(doc, [id], (card) => ({ ...card, text, height: Math.max(card.height, height) })) };
    case 'section':
      return { doc: changeNodes(doc, [id], (card) => ({ ...card, label: text })) };
    case 'caption':
      return { doc: changeNodes(doc, [id], (card) => ({ ...card, label: text || undefined })) };
    case 'shape':
      return { drawing: changeElements(drawing, [id], (element) => ({ ...element, text })) };
    case 'link': {
      const edges = doc.edges.map((edge) => (edge.id === id ? present({ ...edge, label: text || undefined }) : edge));
      return { doc: { ...doc, edges } };
    }
  }
}
