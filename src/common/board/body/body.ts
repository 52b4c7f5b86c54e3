// A board is stored as its entry's body: a text projection for the search index, a marker line, and one line of JSON.
// The projection comes first so that an offset in it is also an offset in the body.
import { asRecord, asText, parseJson } from '../../json.ts';
import { normalizeCamera } from '../geometry/camera.ts';
import { CANVAS_MARK, payloadMarkerAt } from '../marker.ts';
import { labelOf } from '../model/canvas.ts';
import { firstLine } from '../model/fields.ts';
import { fillZ, normalizeLayers } from '../model/layers.ts';
import type { Camera, Canvas, CanvasNode, Drawing } from '../model/records.ts';

const HEADING_MAX = 80;

/** Named texts that travel with a board. */
export type Sidecars = Record<string, unknown>;

export interface BoardPayload {
  canvas: Canvas;
  drawing: Drawing;
  camera: Camera;
  sidecars: Sidecars;
}

/** The pieces of a board, normalised or not. */
interface BoardPieces {
  doc?: unknown;
  drawing?: unknown;
  camera?: unknown;
  title?: string;
  sidecars?: Sidecars;
}

export function packBody({ title, camera, sidecars = {}, ...pieces }: BoardPieces): string {
  const { doc, drawing } = normalizeLayers(pieces.doc, pieces.drawing);
  const named = Object.entries(sidecars)
    .map(([path, text]) => [path.slice(path.lastIndexOf('/') + 1), asText(text)] as const)
    .filter(([name]) => !['', '.', '..'].includes(name));
  const payload = {
    canvas: doc,
    drawing,
    camera: normalizeCamera(camera),
    ...(named.length > 0 && { sidecars: Object.fromEntries(named) }),
  };
  return joinBody(`${buildProjection({ doc, drawing, title })}\n\n`, payload);
}

/** Null when the body holds no readable board. */
export function unpackBody(body: string): BoardPayload | null {
  const payload = payloadOf(body);
  if (payload === undefined || payload === null) return null;
  const stored = asRecord(payload);
  const { doc, drawing } = fillZ(normalizeLayers(stored.canvas, stored.drawing));
  return { canvas: doc, drawing, camera: normalizeCamera(stored.camera), sidecars: asRecord(stored.sidecars) };
}

/** The parsed JSON after the marker; undefined when there is none or it does not parse. */
export function payloadOf(body: string): unknown {
  const at = payloadMarkerAt(body);
  return at < 0 ? undefined : parseJson(body.slice(at + CANVAS_MARK.length).trim());
}

export function joinBody(searchable: string, payload: object): string {
  return `${searchable}${CANVAS_MARK}\n${JSON.stringify(payload)}\n`;
}

export function isBlankBoard({ sidecars = {}, ...pieces }: BoardPieces): boolean {
  const { doc, drawing } = normalizeLayers(pieces.doc, pieces.drawing);
  return [doc.nodes, doc.edges, drawing.elements, Object.keys(sidecars)].every((list) => list.length === 0);
}

/** A board's words as Markdown. Each heading carries its item's id, so that a search hit leads back to the item. */
export function buildProjection({ title = '', ...pieces }: BoardPieces): string {
  const { doc, drawing } = normalizeLayers(pieces.doc, pieces.drawing);
  return [
    ...(title.trim() ? [`# ${title.trim()}`, ''] : []),
    ...doc.nodes.filter((node) => !node.unknown).flatMap(cardLines),
    ...doc.edges.flatMap(({ label }) => label ?? []),
    ...drawing.elements.flatMap(({ id, text }) => (text ? [`## ${id} ${firstLine(text)}`, text, ''] : [])),
  ]
    .join('\n')
    .trim();
}

function cardLines(node: CanvasNode): string[] {
  const { id, text, url, file, gen } = node;
  const heading = `## ${id} ${firstLine(labelOf(node)).slice(0, HEADING_MAX)}`.trim();
  const content = gen
    ? [firstLine(gen.text?.trim() ?? '').slice(0, HEADING_MAX), gen.root || file]
    : [text?.trim() || url || file];
  return [heading, ...content.flatMap((line) => line || []), ''];
}
