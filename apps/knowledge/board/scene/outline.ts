/*
 * Turns the cards of a board into a flat list of rows, two levels deep, in which each section is
 * followed by the cards it holds. `outlineRows` sorts and groups the cards, then makes each row
 * with a label and with the type key that `outlineTypeKey` picks. Titles and media kinds come from
 * the caller's maps, looked up by card id.
 */
import { holdsBox, inReadingOrder } from '../../../../src/common/board/geometry/boxes.ts';
import { isGroup, labelOf } from '../../../../src/common/board/model/canvas.ts';
import { firstLine } from '../../../../src/common/board/model/fields.ts';
import type { Canvas, CanvasNode } from '../../../../src/common/board/model/records.ts';
import type { CardMedia } from '../session/card-records.ts';

export interface OutlineRow {
  id: string;
  /** The card's own words, or empty. */
  label: string;
  /** Names its type. */
  type: TypeKey;
  isSection: boolean;
  depth: 0 | 1;
}

/** The keys of the names of all types. */
type TypeKey =
  | 'canvasMemo'
  | 'canvasWeb'
  | 'canvasRegion'
  | 'canvasGroup'
  | 'canvasGen'
  | (typeof MEDIA_NAMES)[CardMedia['kind']];

/**
 * `TypeKey` is built from these values, so without `as const` it would widen to any string.
 */
const MEDIA_NAMES = {
  image: 'canvasImageName',
  audio: 'canvasAudio',
  video: 'canvasVideo',
  file: 'canvasFile',
} as const;

export function outlineTypeKey({ type, doc, gen }: CanvasNode, media?: Pick<CardMedia, 'kind'>): TypeKey {
  if (type === 'text') return 'canvasMemo';
  if (type === 'link') return 'canvasWeb';
  if (type === 'group') return doc ? 'canvasRegion' : 'canvasGroup';
  // A type that is not known here is named like a plain file.
  if (type !== 'file') return 'canvasFile';
  // `gen` goes before the kind of media, and a file whose media is not known counts as 'file'.
  return gen ? 'canvasGen' : MEDIA_NAMES[media?.kind ?? 'file'];
}

interface Known {
  titles: ReadonlyMap<string, string>;
  media: ReadonlyMap<string, Pick<CardMedia, 'kind'>>;
}

/** The cards in reading order, those of a section below it. */
export function outlineRows({ nodes }: Canvas, { titles, media }: Known): OutlineRow[] {
  const sections = nodes.filter(isGroup);
  // Sorted before the grouping, which keeps this order inside each section. `filter` makes a new
  // list, so the board's own is not reordered.
  const cards = nodes.filter((node) => !isGroup(node)).sort(inReadingOrder);
  // A card that lies in two overlapping sections goes to the later one in the list, so it gets one
  // row. Cards in no section are kept under `undefined`.
  const inside = Map.groupBy(cards, (card) => sections.findLast((section) => holdsBox(section, card)));
  // An empty label falls through to the title, and an empty title to `labelOf`.
  const rowOf = (node: CanvasNode, depth: 0 | 1): OutlineRow => ({
    id: node.id,
    label: firstLine(node.label || titles.get(node.id) || labelOf(node)),
    type: outlineTypeKey(node, media.get(node.id)),
    isSection: isGroup(node),
    depth,
  });
  // Sections are sorted among the loose cards. One that lies within another still gets depth 0, as
  // only cards are grouped.
  return [...sections, ...(inside.get(undefined) ?? [])]
    .sort(inReadingOrder)
    .flatMap((node) => [
      rowOf(node, 0),
      ...(isGroup(node) ? (inside.get(node) ?? []) : []).map((card) => rowOf(card, 1)),
    ]);
}
