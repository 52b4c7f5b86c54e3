import { droppedShape } from '../../../../src/common/board/editing/elements.ts';
import { lineStamp } from '../../../../src/common/board/geometry/lines.ts';
import { geoStamp } from '../../../../src/common/board/model/frame-shapes.ts';
import type { Box, Point, Size } from '../../../../src/common/board/model/records.ts';
import type { Tr } from '../../texts/dictionary.ts';
import type { BoardSurface, Draft } from '../gestures/surface.ts';
import { CARD_MAKERS } from './card-makers.ts';
import { insertSection } from './inserting.ts';
import type { Kit, LineKind, ShapeKind } from './kit.ts';
import { placeMemo, placeShape } from './placing.ts';
import { placeZone } from './zones.ts';

const SIZES: Readonly<Record<string, Size>> = {
  memo: { width: 240, height: 140 },
  rect: { width: 160, height: 100 },
  ellipse: { width: 160, height: 100 },
  line: { width: 160, height: 0 },
  files: { width: 280, height: 180 },
  region: { width: 280, height: 180 },
};

/** Where an item of the toolbar lands when its top left corner is dropped at a point. Null for what is no such item. */
export function stampBox(kind: string, { x, y }: Point): Box | null {
  const shape = geoStamp(kind) ?? lineStamp(kind);
  const size =
    SIZES[kind] ?? CARD_MAKERS.find(({ id }) => id === kind)?.size ?? (shape && { width: shape.w, height: shape.h });
  return size ? { x, y, ...size } : null;
}

/** The shape or line that a tool draws now. */
export function shapeOf({ shape, line }: Kit, kind: string): string {
  if (kind === 'rect') return shape.value;
  return kind === 'line' ? line.value : kind;
}

export function stampDraft({ kit }: BoardSurface, kind: string, box: Box): Draft {
  const type = shapeOf(kit, kind);
  return droppedShape(type) ? { kind: 'shape', type, ...box } : { kind: 'region', ...box };
}

/** Places an item of the toolbar at its usual size. */
export function dropStamp(surface: BoardSurface, kind: string, at: Point, tr: Tr): void {
  const maker = CARD_MAKERS.find(({ id }) => id === kind);
  const type = shapeOf(surface.kit, kind);
  if (kind === 'memo') placeMemo(surface, at);
  else if (droppedShape(type)) placeShape(surface, type, at);
  else if (kind === 'files') void placeZone(surface, at);
  else if (kind === 'region') insertSection(surface, at, tr('canvasSection'));
  else maker?.place(surface, at);
  pickKind(surface, kind);
}

/** Makes a shape or line the one that its tool draws. False for other kinds. */
export function pickKind({ kit }: BoardSurface, kind: string): boolean {
  if (geoStamp(kind)) kit.shape.value = kind as ShapeKind;
  else if (lineStamp(kind)) kit.line.value = kind as LineKind;
  else return false;
  return true;
}

/** Takes up the tool that draws a shape or line. */
export function takeShape(surface: BoardSurface, kind: string): void {
  if (pickKind(surface, kind)) surface.setTool(lineStamp(kind) ? 'line' : 'rect');
}
