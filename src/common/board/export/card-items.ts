import { centerOf } from '../geometry/boxes.ts';
import {
  CAPTION_INSET,
  CAPTION_TEXT,
  CARD_NOTE,
  CARD_RADIUS,
  CARD_TITLE,
  GROUP_RADIUS,
  GROUP_TINT,
  GROUP_TITLE,
  GROUP_TITLE_HEIGHT,
  MEMO_TEXT,
  MEMO_TINT,
  NOTE_TINT,
} from '../look.ts';
import type { CanvasNode } from '../model/records.ts';
import { DIM_INK, HAIRLINE, PAPER, tintOf } from './colors.ts';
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

export function cardItems(node: CanvasNode, measure: Measure, face: CardFace = {}): SceneItem[] {
  const items = node.type === 'group' ? groupItems(node, measure) : contentItems(node, measure, face);
  return node.angle ? [{ kind: 'part', turn: { ...centerOf(node), angle: node.angle }, items }] : items;
}

const frameOf = ({ x, y, width: w, height: h }: CanvasNode): Frame => ({ x, y, w, h });

function groupItems(node: CanvasNode, measure: Measure): SceneItem[] {
  const tint = NOTE_TINT[node.color ?? ''] ?? DIM_INK;
  return [
    {
      kind: 'rect',
      ...frameOf(node),
      fill: tintOf(tint, GROUP_TINT),
      stroke: tintOf(tint, 0.4),
      radius: GROUP_RADIUS,
    },
    ...textItem(node.label ?? '', { ...node, height: GROUP_TITLE_HEIGHT }, GROUP_TITLE, { measure, color: DIM_INK }),
  ];
}

function contentItems(node: CanvasNode, measure: Measure, face: CardFace): SceneItem[] {
  const tint = node.type === 'text' ? NOTE_TINT[node.color ?? ''] : undefined;
  const back: SceneItem = {
    kind: 'rect',
    ...frameOf(node),
    fill: tint ? tintOf(tint, MEMO_TINT) : PAPER,
    stroke: HAIRLINE,
    radius: CARD_RADIUS,
  };
  if (node.type === 'text') return [back, ...textItem(node.text ?? '', node, MEMO_TEXT, { measure })];

  const picture = face.picture ? pictureItems(face.picture, node) : undefined;
  const title = face.title ?? (node.file || node.url || '');
  const below = { ...node, y: node.y + CARD_TITLE.size * CARD_TITLE.line, height: node.height - 18 };
  return [
    back,
    ...(picture ?? [
      ...textItem(title, node, CARD_TITLE, { measure }),
      ...textItem(face.note ?? '', below, CARD_NOTE, { measure, color: DIM_INK }),
    ]),
    ...captionItems(node, measure),
  ];
}

const pictureItems = (href: string, node: CanvasNode): SceneItem[] => [
  { kind: 'image', ...frameOf(node), href, radius: CARD_RADIUS },
];

function captionItems(node: CanvasNode, measure: Measure): SceneItem[] {
  if (!node.label) return [];
  const height = CAPTION_TEXT.size * CAPTION_TEXT.line + 2 * CAPTION_TEXT.pad[0];
  const width = Math.min(
    node.width - 2 * CAPTION_INSET,
    measure(node.label, CAPTION_TEXT.size, CAPTION_TEXT.weight) + 2 * CAPTION_TEXT.pad[1] + 1,
  );
  const box = {
    x: node.x + (node.width - width) / 2,
    y: node.y + node.height - CAPTION_INSET - height,
    width,
    height,
  };
  return [
    { kind: 'rect', x: box.x, y: box.y, w: width, h: height, fill: PAPER, stroke: HAIRLINE, radius: height / 2 },
    ...textItem(node.label, box, CAPTION_TEXT, { measure, centered: true }),
  ];
}
