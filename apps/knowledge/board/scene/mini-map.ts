import { boundsOf, grow } from '../../../../src/common/board/geometry/boxes.ts';
import type { Box, Size } from '../../../../src/common/board/model/records.ts';

const MAX: Size = { width: 168, height: 112 };
const MARGIN = 40;
const MIN_ITEM = 2;
const MIN_VIEW = 6;

/** The whole board and what is in view, made small. */
export interface MiniMap extends Size {
  /** Map pixels for each board unit. */
  scale: number;
  world: Box;
}

/** `content` holds everything on the board; null when there is nothing. */
export function miniMap(content: Box | null, view: Box): MiniMap {
  const { x, y, width, height } = boundsOf(content ? [content, view] : [view]);
  const world = grow({ x, y, width: Math.max(1, width), height: Math.max(1, height) }, MARGIN);
  const scale = Math.min(MAX.width / world.width, MAX.height / world.height);
  return { width: world.width * scale, height: world.height * scale, scale, world };
}

function onMap({ scale, world }: MiniMap, box: Box, least: number): Box {
  return {
    x: (box.x - world.x) * scale,
    y: (box.y - world.y) * scale,
    width: Math.max(least, box.width * scale),
    height: Math.max(least, box.height * scale),
  };
}

export const itemOnMap = (map: MiniMap, box: Box): Box => onMap(map, box, MIN_ITEM);
export const viewOnMap = (map: MiniMap, box: Box): Box => onMap(map, box, MIN_VIEW);
