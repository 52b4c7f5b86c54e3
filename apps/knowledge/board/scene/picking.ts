import { distToSeg, neighbours } from '../../../../src/common/board/geometry/boxes.ts';
import { hitElement, hitNode } from '../../../../src/common/board/geometry/hit-test.ts';
import { isGroup } from '../../../../src/common/board/model/canvas.ts';
import { emptyDrawing } from '../../../../src/common/board/model/drawing.ts';
import type { Point } from '../../../../src/common/board/model/records.ts';
import type { BoardIndex, BoardItem, CardItem, DrawnItem, LinkItem } from './board-index.ts';

/** In board units, so that a section's frame is as easy to meet as it looks. */
const SECTION_TITLE = 28;
const SECTION_BORDER = 10;
/** In pixels. */
const ELEMENT_REACH = 8;
const LINK_REACH = 14;

export interface Hit {
  kind: BoardItem['kind'];
  id: string;
}

const around = ({ x, y }: Point, reach: number) => ({
  x: x - reach,
  y: y - reach,
  width: 2 * reach,
  height: 2 * reach,
});

function near(index: BoardIndex, point: Point, reach: number) {
  const items = index.inside(around(point, reach)).sort((a, b) => a.at - b.at);
  return {
    nodes: items.filter((item): item is CardItem => item.kind === 'node').map(({ record }) => record),
    elements: items.filter((item): item is DrawnItem => item.kind === 'draw').map(({ record }) => record),
    links: items.filter((item): item is LinkItem => item.kind === 'edge'),
  };
}

/** The section whose title or border lies under a point. Empty for none. */
export function sectionFrameAt(index: BoardIndex, point: Point): string {
  const isOnFrame = ({ x, y, width, height }: { x: number; y: number; width: number; height: number }) => {
    const [left, top, right, bottom] = [point.x - x, point.y - y, x + width - point.x, y + height - point.y];
    if (Math.min(left, top, right, bottom) < 0) return false;
    return top <= SECTION_TITLE || Math.min(left, right, bottom) <= SECTION_BORDER;
  };
  return near(index, point, 1).nodes.findLast((node) => isGroup(node) && isOnFrame(node))?.id ?? '';
}

/** The connector nearest to a point. Empty when none is near. */
export function linkAt(index: BoardIndex, point: Point, zoom = 1): string {
  let [best, found] = [LINK_REACH / (zoom || 1), ''];
  for (const { id, line } of near(index, point, best).links) {
    for (const [a, b] of neighbours(line?.pts ?? [])) {
      const distance = distToSeg(point.x, point.y, a.x, a.y, b.x, b.y);
      if (distance <= best) [best, found] = [distance, id];
    }
  }
  return found;
}

/**
 * What a press at a point means: a section's frame before all else, then what is drawn on top, then a connector, and
 * last the inside of a section.
 */
export function itemAt(index: BoardIndex, point: Point, zoom = 1): Hit | null {
  const section = sectionFrameAt(index, point);
  if (section) return { kind: 'node', id: section };

  const reach = ELEMENT_REACH / (zoom || 1);
  const { nodes, elements } = near(index, point, reach);
  const card = hitNode({ nodes, edges: [] }, point.x, point.y);
  const element = hitElement({ ...emptyDrawing(), elements }, point.x, point.y, reach);
  if (element && (!card || index.zOf(element) > index.zOf(card))) return { kind: 'draw', id: element };
  const isInSection = nodes.some((node) => node.id === card && isGroup(node));
  if (card && !isInSection) return { kind: 'node', id: card };

  const link = linkAt(index, point, zoom);
  if (link) return { kind: 'edge', id: link };
  return card ? { kind: 'node', id: card } : null;
}
