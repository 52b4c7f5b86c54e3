import { changeNodes } from '../../../../src/common/board/editing/cards.ts';
import { changeElements } from '../../../../src/common/board/editing/elements.ts';
import { flipShape, paintStyle, restyleShape, type ShapePatch } from '../../../../src/common/board/editing/styles.ts';
import { restyleLine } from '../../../../src/common/board/geometry/lines.ts';
import { type DrawingElement, SHAPE_COLORS } from '../../../../src/common/board/model/records.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import type { Step } from '../session/edits.ts';
import type { LineKind } from './kit.ts';
import { idsOf, isLine, isShape, selectedItems } from './selected.ts';

/** The ranges that the sliders of the selection bar offer. */
export const FONT_RANGE = { min: 12, max: 40 };
export const WIDTH_RANGE = { min: 1, max: 8 };

/** Changes the style of the selected shapes, as a step of its own or as the next moment of a drag that is going on. */
export function restyleShapes(surface: BoardSurface, patch: ShapePatch, step?: Step): void {
  const ids = idsOf(selectedItems(surface).elements.filter(isShape));
  changeStyle(surface, ids, (element) => restyleShape(element, patch), step);
}

export function restyleLines(surface: BoardSurface, kind: LineKind): void {
  const ids = idsOf(selectedItems(surface).elements.filter(isLine));
  changeStyle(surface, ids, (element) => restyleLine(element, kind));
}

/** Sets the width of the pen, and that of the selected lines, strokes and shapes. */
export function setStrokeWidth(surface: BoardSurface, width: number, step?: Step): void {
  surface.kit.inkWidth.value = width;
  const ids = idsOf(selectedItems(surface).elements);
  changeStyle(surface, ids, (el) => (isShape(el) ? restyleShape(el, { width }) : { ...el, strokeWidth: width }), step);
}

function changeStyle(
  { board }: BoardSurface,
  ids: readonly string[],
  change: (element: DrawingElement) => DrawingElement,
  step?: Step,
): void {
  if (ids.length === 0) return;
  const edit: Parameters<Step['update']>[0] = ({ drawing }) => ({ drawing: changeElements(drawing, ids, change) });
  if (step?.isOpen) step.update(edit);
  else board.change(edit);
}

/** Gives the pen, and all that is selected, one of the six colours. */
export function setColor(surface: BoardSurface, index: number): void {
  const stroke = SHAPE_COLORS[index];
  if (!stroke) return;
  surface.kit.ink.value = stroke;
  const { cards, elements } = selectedItems(surface);
  const [cardIds, elementIds] = [idsOf(cards), idsOf(elements)];
  if (cardIds.length + elementIds.length === 0) return;
  surface.board.change(({ doc, drawing }) => ({
    doc: changeNodes(doc, cardIds, (card) =>
      card.type === 'text' || card.type === 'group' ? { ...card, color: String(index + 1) } : card,
    ),
    drawing: changeElements(drawing, elementIds, (el) =>
      isShape(el) ? restyleShape(el, { strokeColor: stroke }) : { ...el, strokeColor: stroke },
    ),
  }));
}

/** Gives the pen, and the selected lines and strokes, any ink. */
export function setInk(surface: BoardSurface, ink: string): void {
  surface.kit.ink.value = ink;
  const ids = idsOf(selectedItems(surface).elements);
  changeStyle(surface, ids, (el) =>
    isShape(el) ? restyleShape(el, { strokeColor: ink }) : { ...el, strokeColor: ink },
  );
}

export function flipSelected(surface: BoardSurface, axis: 'x' | 'y'): void {
  const ids = idsOf(selectedItems(surface).elements);
  changeStyle(surface, ids, (element) => flipShape(element, axis));
}

/**
 * Paints the style of the first selected item onto the others. With a single one, the next item that is pressed takes
 * its style, unless this is asked for again.
 */
export function copyStyle(surface: BoardSurface): void {
  const { board, kit } = surface;
  const { cards, elements } = selectedItems(surface);
  const [source, ...targets] = idsOf([...cards, ...elements]);
  if (kit.brush.value || !source) kit.brush.value = '';
  else if (targets.length === 0) kit.brush.value = source;
  else board.change(({ doc, drawing }) => paintStyle(doc, drawing, source, targets));
}

/** Paints the item that was pressed while a copied style waits. False when none does. */
export function paintBrush({ board, kit }: BoardSurface, id: string): boolean {
  const { value: source } = kit.brush;
  if (!source) return false;
  kit.brush.value = '';
  if (id && id !== source) board.change(({ doc, drawing }) => paintStyle(doc, drawing, source, [id]));
  return true;
}
