/*
 * Turns stored or foreign data into canvases with predictable fields, and answers simple questions
 * about their cards. `normalizeCanvas` hands its two lists to a reader for cards and one for
 * connectors, which skip entries that are not records. A card's type selects the reader for its
 * own fields, merged with those that the known types share; other types keep their raw fields.
 * Fields with nothing to store are left out.
 */
import { clamp } from '../../clamp.ts';
import { asList, asRecord, asText, isRecord, type JsonObject } from '../../json.ts';
import { oneLine } from '../../shorten.ts';
import { filled, finite, firstLine, flag, numberOf, oneOf, present, whole } from './fields.ts';
import { normalizeGen } from './generation.ts';
import { canvasId } from './ids.ts';
import { makeOnce } from './made.ts';
import { nodeImageUrl } from './pictures.ts';
import { type Canvas, type CanvasEdge, type CanvasNode, DIAGRAM_KINDS, MATERIAL_KINDS } from './records.ts';

const AUTHOR_MAX = 40;

export const emptyCanvas = (): Canvas => ({ nodes: [], edges: [] });

export const isGroup = ({ type }: CanvasNode): boolean => type === 'group';

/** Any value as a canvas. What does not fit takes its default or is dropped, so this never fails. */
export function normalizeCanvas(raw: unknown): Canvas {
  return canvasOf(asRecord(raw));
}

const canvasOf = makeOnce(({ nodes, edges }: JsonObject): Canvas => ({
  nodes: cardsOf(asList(nodes)),
  edges: connectorsOf(asList(edges)),
}));
const cardsOf = makeOnce((list: readonly unknown[]) => list.filter(isRecord).map(nodeOf));
const connectorsOf = makeOnce((list: readonly unknown[]) =>
  list.filter(isRecord).flatMap((edge) => edgeOf(edge) ?? []),
);

type OwnFields = (raw: JsonObject) => Partial<CanvasNode>;

/**
 * Looked up with the raw value and strict equality, so a type that is not a string finds nothing.
 * A map also has no inherited keys that a stored type could hit by chance.
 */
const OWN_FIELDS = new Map<unknown, OwnFields>([
  ['text', textFields],
  ['file', fileFields],
  ['link', (raw) => ({ subpath: filled(raw.subpath), url: asText(raw.url) })],
  ['group', groupFields],
]);

export const nodeOf = makeOnce(readNode);

function readNode(raw: JsonObject): CanvasNode {
  const ownFields = OWN_FIELDS.get(raw.type);
  if (!ownFields) return unknownNode(raw);
  const group = raw.type === 'group';
  // A section is not rotated, whatever was stored.
  const angle = group ? 0 : numberOf(raw.angle);
  // The order of the fields here is the order in which they are stored. A missing width takes the
  // default, 280 for a section and 240 for others, whereas null counts as 0 and is raised to the
  // minimum of 40. An angle within 1e-6 of zero is dropped as no rotation.
  return present({
    id: asText(raw.id) || canvasId('n'),
    type: asText(raw.type),
    x: whole(numberOf(raw.x)),
    y: whole(numberOf(raw.y)),
    width: Math.max(40, whole(numberOf(raw.width, group ? 280 : 240))),
    height: Math.max(32, whole(numberOf(raw.height, group ? 180 : 140))),
    color: filled(raw.color),
    ...ownFields(raw),
    angle: Math.abs(angle) > 1e-6 ? angle : undefined,
    locked: flag(raw.locked),
    z: finite(raw.z),
  });
}

function textFields(raw: JsonObject): Partial<CanvasNode> {
  const diagram = oneOf(DIAGRAM_KINDS, raw.diagram);
  // An image is kept only on a memo that also has a known diagram kind.
  return {
    text: asText(raw.text),
    author: memoAuthor(raw.author),
    diagram,
    material: oneOf(MATERIAL_KINDS, raw.material),
    image: diagram && filled(nodeImageUrl(raw.image)),
    subpath: filled(raw.subpath),
  };
}

function fileFields(raw: JsonObject): Partial<CanvasNode> {
  const named = asText(raw.file);
  const gen = normalizeGen(raw.gen, named);
  // The card's own file name wins over the focus of its generation, which fills in when there is
  // no name. `normalizeGen` cleans the path it is given, so the name is put back as written: for
  // './a/b.md' the focus would otherwise read 'a/b.md' and differ from `file`.
  return {
    file: named || gen?.focus || '',
    entry: filled(asText(raw.entry).trim()),
    label: filled(asText(raw.label).trim()),
    gen: gen && named ? present({ ...gen, focus: named }) : gen,
    subpath: filled(raw.subpath),
  };
}

function groupFields(raw: JsonObject): Partial<CanvasNode> {
  return {
    subpath: filled(raw.subpath),
    label: filled(raw.label),
    lane: oneOf(['v', 'h'], raw.lane),
    doc: filled(raw.doc),
    background: filled(raw.background),
  };
}

/** Another program's card travels through whole, so that nothing of it is lost by opening the board here. */
function unknownNode(raw: JsonObject): CanvasNode {
  // The raw fields come first so that the checked ones override them. Position and size become
  // finite numbers but are neither rounded nor held to a minimum. A type that matches a known one
  // only after conversion to text becomes 'unknown', so that it is not taken for a card of that
  // type.
  return {
    ...raw,
    id: asText(raw.id) || canvasId('u'),
    type: OWN_FIELDS.has(asText(raw.type)) ? 'unknown' : asText(raw.type) || 'unknown',
    x: numberOf(raw.x),
    y: numberOf(raw.y),
    width: numberOf(raw.width, 160),
    height: numberOf(raw.height, 80),
    unknown: true,
  };
}

/** Undefined when an end is missing. */
export function edgeOf(raw: JsonObject): CanvasEdge | undefined {
  // Checks that both ends are named, not that cards with those ids exist.
  return asText(raw.fromNode) && asText(raw.toNode) ? readEdge(raw) : undefined;
}

const readEdge = makeOnce((raw: JsonObject): CanvasEdge => {
  // `numberOf` reads null as 0, which would fold the connector at 0.08; the default given here
  // first puts it in the middle.
  const bend = clampBend(raw.bend ?? 0.5);
  // A bend within 0.001 of the middle is left out: 0.5005 is dropped, 0.6 is kept.
  return present({
    id: asText(raw.id) || canvasId('e'),
    fromNode: asText(raw.fromNode),
    toNode: asText(raw.toNode),
    fromSide: filled(raw.fromSide),
    toSide: filled(raw.toSide),
    label: filled(raw.label),
    color: filled(raw.color),
    fromEnd: oneOf(['arrow'], raw.fromEnd),
    toEnd: oneOf(['arrow'], raw.toEnd),
    bend: Math.abs(bend - 0.5) > 0.001 ? bend : undefined,
    route: oneOf(['curve'], raw.route),
  });
});

/** A fold position that keeps clear of both ends of a connector. */
export function clampBend(bend: unknown): number {
  // So 0 gives 0.08, 2 gives 0.92, and a value that is no number gives 0.5.
  return clamp(numberOf(bend, 0.5), 0.08, 0.92);
}

/** An author's name as one short line; undefined when there is none. */
export function memoAuthor(raw: unknown): string | undefined {
  // Trimmed after the cut, which can fall just behind a space.
  return filled(oneLine(asText(raw)).slice(0, AUTHOR_MAX).trimEnd());
}

/** The words that stand for a card in search text, outlines and quotes. */
export function labelOf(node: CanvasNode | undefined): string {
  switch (node?.type) {
    case 'text':
      return node.text?.trim() ?? '';
    case 'group':
      return node.label?.trim() ?? '';
    case 'link':
      return node.url?.trim() ?? '';
    case 'file':
      // The first line of the prompt comes first, then the file, then the generation's root
      // folder. A prompt that opens with a blank line counts as having none.
      return firstLine(node.gen?.prompt ?? '').trim() || (node.file || node.gen?.root || '').trim();
    default:
      return '';
  }
}

export function nodeById(doc: Canvas, id: string): CanvasNode | undefined {
  // With duplicate ids the first card in the list is found.
  return doc.nodes.find((node) => node.id === id);
}
