/*
 * Turns one card of the board into drawing items for an export scene. `cardItems` picks a builder
 * by the node's type; the builders share the paper rectangle and hand their text, with a box and a
 * look, to `textItem`. Order in the arrays matters, since later items lie over earlier ones: paper
 * first, then picture or text, then author or caption. Positions are in board units and ignore the
 * card's turn, which is put around the finished list at the end.
 */
import { centerOf } from '../geometry/boxes.ts';
import {
  AUTHOR_TEXT,
  CAPTION_INSET,
  CAPTION_TEXT,
  CARD_NOTE,
  CARD_RADIUS,
  CARD_TITLE,
  GEN_TEXT,
  GROUP_RADIUS,
  GROUP_TINT,
  GROUP_TITLE,
  GROUP_TITLE_HEIGHT,
  MEMO_CAPTION_HEIGHT,
  MEMO_TEXT,
  MEMO_TINT,
  NOTE_TINT,
  signSize,
} from '../look.ts';
import type { CanvasNode } from '../model/records.ts';
import { DIM_INK, FAINT_INK, HAIRLINE, INK, mixed, PAPER } from './colors.ts';
import type { Frame, SceneItem } from './scene-items.ts';
import { textItem } from './text-item.ts';
import type { Measure } from './text-lines.ts';

/** What a card shows that is not in the board itself. */
export interface CardFace {
  title?: string;
  note?: string;
  /** A data address. */
  picture?: string;
}

/** The signs before the titles of files and web pages, 18 units high. */
const FILE_SIGN = 'M 4.5 1.5 H 10.5 L 14 5 V 16.5 H 4.5 Z M 10.5 1.5 V 5 H 14';
/**
 * A circle of radius 7.5 around (9, 9), then its equator and two bent meridians.
 */
const PAGE_SIGN =
  'M 9 1.5 C 4.8 1.5 1.5 4.8 1.5 9 C 1.5 13.2 4.8 16.5 9 16.5 C 13.2 16.5 16.5 13.2 16.5 9 C 16.5 4.8 13.2 1.5 9 1.5 Z ' +
  'M 1.5 9 H 16.5 M 9 1.5 C 5 6 5 12 9 16.5 C 13 12 13 6 9 1.5';

export function cardItems(node: CanvasNode, measure: Measure, face: CardFace = {}): SceneItem[] {
  const items =
    node.type === 'group'
      ? groupItems(node, measure)
      : node.type === 'text'
        ? memoItems(node, measure)
        : fileItems(node, measure, face);
  // An angle of 0 or none leaves the items bare, without a part around them.
  return node.angle ? [{ kind: 'part', turn: { ...centerOf(node), angle: node.angle }, items }] : items;
}

const frameOf = ({ x, y, width: w, height: h }: CanvasNode): Frame => ({ x, y, w, h });

/** The border is drawn within the card, as on the screen. */
const paperItem = (node: CanvasNode, fill: string, stroke: string, radius: number): SceneItem => ({
  kind: 'rect',
  x: node.x + 0.5,
  y: node.y + 0.5,
  w: node.width - 1,
  h: node.height - 1,
  fill,
  stroke,
  radius: radius - 0.5,
});

function groupItems(node: CanvasNode, measure: Measure): SceneItem[] {
  // A section without a known colour gets plain paper, and the comparison below then picks the
  // hairline in place of a tinted border.
  const tint = NOTE_TINT[node.color ?? ''] ?? PAPER;
  const title = { ...node, height: GROUP_TITLE_HEIGHT };
  return [
    paperItem(node, mixed(tint, GROUP_TINT), tint === PAPER ? HAIRLINE : mixed(tint, 0.4), GROUP_RADIUS),
    ...textItem(node.label ?? '', title, GROUP_TITLE, { measure, color: mixed(tint, 0.45, INK), oneLine: true }),
  ];
}

function memoItems(node: CanvasNode, measure: Measure): SceneItem[] {
  const { text = '', author, image, x, y, width, height } = node;
  const size = signSize(node);
  // A memo with a sign size is just its centred text: no paper, picture or author is drawn.
  if (size) {
    return textItem(text, node, { size, line: 1, weight: 400, pad: [0, 0] }, { measure, centered: true });
  }
  const tint = NOTE_TINT[node.color ?? ''];
  // With a picture, the caption strip at the bottom is what remains for text; without one `top` is
  // 0 and the text has the whole card.
  const top = image ? height - MEMO_CAPTION_HEIGHT : 0;
  return [
    paperItem(node, tint ? mixed(tint, MEMO_TINT) : PAPER, HAIRLINE, CARD_RADIUS),
    ...(image ? [{ kind: 'image' as const, x, y, w: width, h: top, href: image, radius: CARD_RADIUS }] : []),
    ...textItem(text, { x, y: y + top, width, height: height - top }, MEMO_TEXT, { measure }),
    ...(author ? authorItems(node, author, measure) : []),
  ];
}

function authorItems({ x, y, width, height }: CanvasNode, author: string, measure: Measure): SceneItem[] {
  const { size, weight, pad, line } = AUTHOR_TEXT;
  // Text, the padding on both sides and one spare unit; the box is then set flush with the card's
  // right edge.
  const room = measure(author, size, weight) + 2 * pad[1] + 1;
  const box = { x: x + width - room, y: y + height - size * line - 2 * pad[0], width: room, height: size * line + 16 };
  return textItem(author, box, AUTHOR_TEXT, { measure, color: FAINT_INK });
}

function fileItems(node: CanvasNode, measure: Measure, { picture, title, note = '' }: CardFace): SceneItem[] {
  const back = paperItem(node, PAPER, HAIRLINE, CARD_RADIUS);
  const caption = captionItems(node, measure);
  // A picture replaces the paper, sign and name, but the caption still lies over it.
  if (picture)
    return [{ kind: 'image', ...frameOf(node), href: picture, fit: 'cover', radius: CARD_RADIUS }, ...caption];

  const { x, y, width, height, url, file = '', gen } = node;
  // Until there is a file, the card shows the generated text in full ink, or else its prompt
  // dimmed.
  if (gen && !file) {
    const color = gen.text ? INK : DIM_INK;
    return [back, ...textItem(gen.text ?? gen.prompt ?? '', node, GEN_TEXT, { measure, color }), ...caption];
  }
  const sign: SceneItem = {
    kind: 'path',
    x: x + 12,
    y: y + 12,
    d: url ? PAGE_SIGN : FILE_SIGN,
    stroke: DIM_INK,
    width: 1.5,
  };
  // `notes/a\b.md` gives `b.md`, since both slashes split. An address that cannot be parsed gives
  // null, and the name ends up empty.
  const name = title || (url ? URL.parse(url)?.host : file.split(/[/\\]/).at(-1)) || '';
  return [
    back,
    sign,
    ...textItem(name, { x: x + 26, y, width: width - 26, height: 34 }, CARD_TITLE, { measure, oneLine: true }),
    ...textItem(note || (url ?? ''), { x, y: y + 24, width, height: height - 24 }, CARD_NOTE, {
      measure,
      color: DIM_INK,
    }),
    ...caption,
  ];
}

function captionItems(node: CanvasNode, measure: Measure): SceneItem[] {
  if (!node.label) return [];
  const { size, line, weight, pad } = CAPTION_TEXT;
  const height = size * line + 2 * pad[0];
  // A long label is held within the insets of the card; half the remaining width on either side
  // then centres it.
  const width = Math.min(node.width - 2 * CAPTION_INSET, measure(node.label, size, weight) + 2 * pad[1] + 1);
  const x = node.x + (node.width - width) / 2;
  const y = node.y + node.height - CAPTION_INSET - height;
  return [
    { kind: 'rect', x, y, w: width, h: height, fill: PAPER, stroke: HAIRLINE, radius: height / 2 },
    ...textItem(node.label, { x, y, width, height }, CAPTION_TEXT, { measure, centered: true, oneLine: true }),
  ];
}
