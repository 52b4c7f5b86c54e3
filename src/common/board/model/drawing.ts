/*
 * Turns any stored value into a drawing whose elements have checked fields and defaults.
 * `normalizeDrawing` and `drawingElements` share one path: the list is stripped of non-records and
 * deleted elements, and the rest go through `elementOf`. The type decides which extra fields are
 * read, for lines, text or pictures. An element of an unknown type carries its raw record along.
 */
import { asList, asRecord, asText, isRecord, type JsonObject } from '../../json.ts';
import { filled, finite, flag, numberOf, oneOf, present } from './fields.ts';
import { isFrameShape, isLineType } from './frame-shapes.ts';
import { canvasId } from './ids.ts';
import { makeOnce } from './made.ts';
import { normalizeCrop } from './pictures.ts';
import { DEFAULT_INK, type Drawing, type DrawingElement, type Pair } from './records.ts';

const DRAWING_SOURCE = 'ostrel://board';
/**
 * Together with the frame shapes these are the types that count as known. A type missing from both
 * is still kept, but flagged and with its raw record attached.
 */
const OTHER_KNOWN_TYPES = ['freedraw', 'line', 'arrow', 'text', 'image'];

/** A style can name a picture in place of a colour, and opening a board contacts nobody. */
const COLOUR = /^(?:#?[\w-]+|(?:rgb|hsl)a?\([\w\s.,%/]*\)|var\(--[\w-]+\))$/i;
/**
 * Undefined for anything but a plain name, a hex value, an rgb or hsl call or a CSS variable, so a
 * `url(...)` stroke ends up in the default ink.
 */
const colourOf = (value: unknown) => (COLOUR.test(asText(value)) ? asText(value) : undefined);

export const emptyDrawing = (): Drawing => normalizeDrawing({});

/** Any value as a drawing. Its `files` pass through as they are. */
export function normalizeDrawing(raw: unknown): Drawing {
  return drawingOf(asRecord(raw));
}

const drawingOf = makeOnce((raw: JsonObject): Drawing => {
  const files = asRecord(raw.files) as Drawing['files'];
  return { type: 'excalidraw', version: 2, source: DRAWING_SOURCE, elements: drawingElements(raw), files };
});

/** The live elements, normalised. */
export function drawingElements(drawing: unknown): DrawingElement[] {
  return elementsOf(asList(asRecord(drawing).elements));
}

const elementsOf = makeOnce((list: readonly unknown[]) =>
  list
    .filter(isRecord)
    .filter(({ isDeleted }) => !isDeleted)
    .map(elementOf),
);

export const elementOf = makeOnce(readElement);

function readElement(raw: JsonObject): DrawingElement {
  const type = asText(raw.type) || 'unknown';
  // An unknown element that was normalized before already holds its source in `raw`. That inner
  // record is taken over, so repeated passes do not wrap it again and again.
  const known = isFrameShape(type) || OTHER_KNOWN_TYPES.includes(type);
  // A stroke width or opacity of 0 counts as not given and becomes 2 or 100. The extra fields are
  // spread in by type, and `present` then removes those that are undefined.
  return present({
    id: asText(raw.id) || canvasId('d'),
    type,
    x: numberOf(raw.x),
    y: numberOf(raw.y),
    width: numberOf(raw.width),
    height: numberOf(raw.height),
    strokeColor: colourOf(raw.strokeColor) ?? DEFAULT_INK,
    strokeWidth: numberOf(raw.strokeWidth) || 2,
    backgroundColor: colourOf(raw.backgroundColor) ?? 'transparent',
    strokeStyle: oneOf(['dash', 'dot'], raw.strokeStyle),
    strokeAuto: flag(raw.strokeAuto),
    opacity: numberOf(raw.opacity) || 100,
    angle: numberOf(raw.angle),
    flipX: flag(raw.flipX),
    flipY: flag(raw.flipY),
    roughness: numberOf(raw.roughness),
    known,
    points: Array.isArray(raw.points) ? raw.points.map(pairOf) : undefined,
    ...(isLineType(type) && lineFields(type, raw)),
    ...(holdsText(type) && textFields(raw)),
    ...(type === 'image' && {
      fileId: asText(raw.fileId),
      crop: isRecord(raw.crop) ? normalizeCrop(raw.crop) : undefined,
    }),
    z: finite(raw.z),
    raw: known ? undefined : raw.known === false && isRecord(raw.raw) ? raw.raw : raw,
  });
}

export function pairOf(raw: unknown): Pair {
  const [x, y] = asList(raw);
  // A missing or unreadable coordinate becomes 0, so [5] gives [5, 0] and the number of points
  // stays the same.
  return [numberOf(x), numberOf(y)];
}

export function fontSizeOf(raw: unknown): number | undefined {
  const size = numberOf(raw);
  // A size outside 8 to 96 is dropped, not pulled to the nearer limit: 200 gives undefined.
  return size >= 8 && size <= 96 ? size : undefined;
}

const holdsText = (type: string) => type === 'text' || isFrameShape(type);

function lineFields(type: string, { route, heads }: JsonObject) {
  // A straight route is stored as no route at all. Without `heads` an arrow gets 'end' and a line
  // gets nothing.
  return {
    route: route === 'straight' ? undefined : filled(route),
    heads: (heads === 'none' ? undefined : filled(heads)) ?? (type === 'arrow' ? 'end' : undefined),
  };
}

function textFields({ text, fontSize, fontColor }: JsonObject) {
  return { text: filled(text), fontSize: fontSizeOf(fontSize), fontColor: colourOf(fontColor) };
}
