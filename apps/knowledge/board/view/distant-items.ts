/*
 * Paints board items in simplified form on a 2D canvas, in board units; the transform from board
 * to screen must already be set on the context. One entry point picks the painter by the kind of
 * item, and all painters share the same look. Cards and drawn elements change the transform, so
 * their painters save the context first and restore it at the end.
 */
import { centerOf, elementFrame } from '../../../../src/common/board/geometry/boxes.ts';
import { drawShape } from '../../../../src/common/board/geometry/shape-drawing.ts';
import { CARD_RADIUS, CONNECTOR_WIDTH, GROUP_RADIUS } from '../../../../src/common/board/look.ts';
import { isGroup } from '../../../../src/common/board/model/canvas.ts';
import { firstLine } from '../../../../src/common/board/model/fields.ts';
import type { CanvasNode, DrawingElement, TurnedBox } from '../../../../src/common/board/model/records.ts';
import type { BoardItem, LinkItem } from '../scene/board-index.ts';
import type { Inks } from './distant-inks.ts';

interface Look {
  inks: Inks;
  isSelected: boolean;
  /** Null while it is loading. */
  imageOf(fileId?: string): HTMLImageElement | null;
}

const LINE_WIDTH = 2;

/** Draws an item so that it is known again from afar. Words are bars. */
export function paintItem(context: CanvasRenderingContext2D, item: BoardItem, look: Look): void {
  if (item.kind === 'edge') paintLink(context, item, look);
  else if (item.kind === 'node') paintCard(context, item.record, look);
  else paintElement(context, item.record, look);
}

function paintLink(context: CanvasRenderingContext2D, { line, record }: LinkItem, { inks, isSelected }: Look): void {
  // A connector without a computed line, or with no points on it, is left out.
  const [start, ...rest] = line?.pts ?? [];
  if (!start) return;
  context.beginPath();
  context.moveTo(start.x, start.y);
  for (const { x, y } of rest) context.lineTo(x, y);
  context.strokeStyle = isSelected ? inks.accent : inks.linkOf(record.color);
  // Never thinner than one pixel: at a scale of 0.1 the hairline is 10 units, and so the line is
  // at least 10 units wide.
  context.lineWidth = Math.max(CONNECTOR_WIDTH, inks.hairline);
  context.stroke();
}

/**
 * Turns what is drawn next about the middle of the box, which stays in place: the origin moves
 * there, the axes turn, and the origin moves back. The context stays turned, so callers must save
 * before and restore after.
 */
function turn(context: CanvasRenderingContext2D, box: TurnedBox): void {
  if (!box.angle) return;
  const { x, y } = centerOf(box);
  context.translate(x, y);
  context.rotate(box.angle);
  context.translate(-x, -y);
}

function paintCard(context: CanvasRenderingContext2D, card: CanvasNode, { inks, isSelected }: Look): void {
  const { x, y, width, height, color, type } = card;
  context.save();
  turn(context, card);
  context.beginPath();
  context.roundRect(x, y, width, height, isGroup(card) ? GROUP_RADIUS : CARD_RADIUS);
  context.fillStyle = isGroup(card) ? inks.section(color) : type === 'text' ? inks.memo(color) : inks.paper;
  context.fill();
  context.strokeStyle = isSelected ? inks.accent : inks.border;
  context.lineWidth = isSelected ? 2 * inks.hairline : inks.hairline;
  context.stroke();
  // Each character counts as 8 units, and the bar keeps 12 units free on either side. In a card
  // 200 wide, 30 characters would take 240 and are cut to 176.
  const words = firstLine(card.text ?? '').length * 8;
  context.fillStyle = inks.border;
  context.fillRect(x + 12, y + 17, Math.min(words, width - 24), 8);
  context.restore();
}

function paintElement(context: CanvasRenderingContext2D, element: DrawingElement, look: Look): void {
  const { inks, isSelected } = look;
  const frame = elementFrame(element);
  context.save();
  context.globalAlpha = element.opacity / 100;
  // Must come before the move to the element's own origin below, since the frame is given in board
  // units.
  turn(context, { ...frame, angle: element.angle });
  if (element.type === 'image') {
    paintPicture(context, element, look);
  } else {
    const { d, geo, fill, geoFill } = drawShape(element, {});
    context.translate(element.x, element.y);
    // `d` has precedence over `geo`. With neither, the path starts empty and gets an ellipse or a
    // rectangle of the frame's size.
    const outline = new Path2D(d || geo);
    if (!d && !geo) {
      const { width, height } = frame;
      const isRound = element.type === 'ellipse' || element.type === 'circle';
      if (isRound) outline.ellipse(width / 2, height / 2, width / 2, height / 2, 0, 0, 2 * Math.PI);
      else outline.rect(0, 0, width, height);
    }
    context.fillStyle = fill;
    // An outline that comes from `d` is stroked but never filled.
    if (fill && geoFill && !d) context.fill(outline);
    context.strokeStyle = isSelected ? inks.accent : inks.stroke(element.strokeColor);
    context.lineWidth = Math.max(element.strokeWidth || LINE_WIDTH, inks.hairline);
    context.stroke(outline);
  }
  context.restore();
}

function paintPicture(context: CanvasRenderingContext2D, element: DrawingElement, { inks, imageOf }: Look): void {
  const { x, y, width, height, fileId, crop = { x: 0, y: 0, w: 1, h: 1 } } = element;
  const image = imageOf(fileId);
  // A plain box holds the place of a picture that isn't there yet.
  if (!image) {
    context.fillStyle = inks.border;
    context.fillRect(x, y, width, height);
    return;
  }
  const { naturalWidth, naturalHeight } = image;
  // The crop is in fractions of the picture, and without one the whole picture shows. With x 0.25
  // and w 0.5, a picture 800 pixels wide is read from pixel 200 on, 400 wide.
  const part = [crop.x * naturalWidth, crop.y * naturalHeight, crop.w * naturalWidth, crop.h * naturalHeight] as const;
  context.drawImage(image, ...part, x, y, width, height);
}
