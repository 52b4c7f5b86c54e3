// The two files that a board becomes in an export: `board.canvas` and `drawing.excalidraw`.
import { normalizeCanvas } from '../model/canvas.ts';
import { normalizeDrawing } from '../model/drawing.ts';
import type { Canvas, Drawing, DrawingElement } from '../model/records.ts';

/**
 * An exported element has these fields first, then `fillStyle`, then SHAPE_FIELDS, so the two
 * lists also fix the order of keys in the JSON.
 */
const STYLE_FIELDS = [
  'id',
  'type',
  'x',
  'y',
  'width',
  'height',
  'strokeColor',
  'strokeWidth',
  'backgroundColor',
  'strokeStyle',
  'strokeAuto',
] as const;
const SHAPE_FIELDS = [
  'opacity',
  'angle',
  'flipX',
  'flipY',
  'roughness',
  'points',
  'text',
  'fontSize',
  'fontColor',
  'fileId',
  'crop',
  'route',
  'heads',
  'z',
] as const;

export function serializeCanvas(doc: Canvas): string {
  const { nodes, edges } = normalizeCanvas(doc);
  // Only cards are filtered: a connector to a card left out here stays in the export.
  return JSON.stringify({ nodes: nodes.filter((node) => !node.unknown), edges });
}

export function serializeDrawing(drawing: Drawing): string {
  const { elements, files, ...head } = normalizeDrawing(drawing);
  const appState = { viewBackgroundColor: 'transparent' };
  return JSON.stringify({ ...head, elements: elements.flatMap(exportedElement), appState, files });
}

/** Throws when the text is not JSON. */
export const parseCanvasText = (text: string): Canvas => normalizeCanvas(JSON.parse(text));

function exportedElement(element: DrawingElement): object[] {
  const { raw, type } = element;
  // Elements with `raw` go out untouched, without the field lists. One of unknown type that has no
  // id either is dropped.
  if (raw) return type === 'unknown' && !raw.id ? [] : [raw];
  const pick = (fields: readonly (keyof DrawingElement)[]) =>
    Object.fromEntries(fields.flatMap((field) => (element[field] === '' ? [] : [[field, element[field]]])));
  return [{ ...pick(STYLE_FIELDS), fillStyle: 'solid', ...pick(SHAPE_FIELDS) }];
}
