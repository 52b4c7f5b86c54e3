import {
  bottomOf,
  boundsOf,
  elementFrame,
  grow,
  rightOf,
  turnWith,
} from '../../../../src/common/board/geometry/boxes.ts';
import { lineGeometry } from '../../../../src/common/board/geometry/lines.ts';
import { type LinkLine, linkLine } from '../../../../src/common/board/geometry/link-line.ts';
import { isGroup } from '../../../../src/common/board/model/canvas.ts';
import { isFrameShape } from '../../../../src/common/board/model/frame-shapes.ts';
import type {
  Box,
  Canvas,
  CanvasEdge,
  CanvasNode,
  Drawing,
  DrawingElement,
  TurnedBox,
} from '../../../../src/common/board/model/records.ts';
import { createGrid } from './grid.ts';

/** Room for what is drawn outside an item's box: arrowheads, wide strokes and shadows. */
const MARGIN = 16;

/** There is a new one for each record. */
interface Item<Kind, Record> {
  readonly kind: Kind;
  readonly id: string;
  readonly record: Record;
  /** What it covers on the board, turned as it is, and a little more. */
  readonly bounds: Box;
  /** Its place in the list of its kind, which changes when others come or go. */
  at: number;
}

export type CardItem = Item<'node', CanvasNode>;
export type DrawnItem = Item<'draw', DrawingElement>;
/** `line` is null while an end is missing. */
export type LinkItem = Item<'edge', CanvasEdge> & { readonly line: LinkLine | null };
export type BoardItem = CardItem | DrawnItem | LinkItem;

export type BoardIndex = ReturnType<typeof createBoardIndex>;

const NOWHERE: Box = { x: 0, y: 0, width: 0, height: 0 };

/**
 * Everything on a board by id and by place. `update` takes in a changed board at a cost that depends on what is new:
 * records that are the same objects as before are passed over.
 */
export function createBoardIndex() {
  const items = new Map<string, BoardItem>();
  const grid = createGrid<BoardItem>();
  /** The ids of the connectors at each end. */
  const linksAt = new Map<string, Set<string>>();
  let nodes: readonly CanvasNode[] = [];
  let elements: readonly DrawingElement[] = [];
  let edges: readonly CanvasEdge[] = [];
  let ranks: Map<string, number> | null = null;
  /** Ids of connectors whose way has to be found anew. */
  const stale = new Set<string>();

  function put(item: BoardItem): void {
    const before = items.get(item.id);
    if (before) grid.remove(before);
    items.set(item.id, item);
    if (item.kind !== 'edge' || item.line) grid.add(item);
  }

  const markLinks = (id: string) => linksAt.get(id)?.forEach((link) => stale.add(link));

  function unlink({ id, fromNode, toNode }: CanvasEdge): void {
    for (const end of [fromNode, toNode]) linksAt.get(end)?.delete(id);
  }

  function link({ id, fromNode, toNode }: CanvasEdge): void {
    for (const end of [fromNode, toNode]) {
      const links = linksAt.get(end);
      if (links) links.add(id);
      else linksAt.set(end, new Set([id]));
    }
    stale.add(id);
  }

  function drop(id: string): void {
    const item = items.get(id);
    if (!item) return;
    items.delete(id);
    grid.remove(item);
    stale.delete(id);
    if (item.kind === 'edge') unlink(item.record);
    else markLinks(id);
  }

  /** Brings one of the lists up to date. True when the order of drawing may have changed. */
  function follow<Record extends { id: string; z?: number }>(
    before: readonly Record[],
    after: readonly Record[],
    set: (record: Record, at: number) => void,
  ): boolean {
    if (before === after) return false;
    const isSameList = before.length === after.length && after.every(({ id }, at) => before[at]?.id === id);
    if (!isSameList) {
      const there = new Set(after.map(({ id }) => id));
      for (const { id } of before) if (!there.has(id)) drop(id);
    }
    let isReordered = !isSameList;
    after.forEach((record, at) => {
      const known = isSameList ? before[at] : (items.get(record.id)?.record as Record | undefined);
      if (known === record) {
        const item = isSameList ? undefined : items.get(record.id);
        if (item) item.at = at;
        return;
      }
      isReordered ||= known?.z !== record.z;
      set(record, at);
    });
    return isReordered;
  }

  function setNode(record: CanvasNode, at: number): void {
    put({ kind: 'node', id: record.id, record, at, bounds: turnedBounds(record) });
    markLinks(record.id);
  }

  function setElement(record: DrawingElement, at: number): void {
    const bounds = turnedBounds({ ...drawnBox(record), angle: record.angle });
    put({ kind: 'draw', id: record.id, record, at, bounds });
    markLinks(record.id);
  }

  function setEdge(record: CanvasEdge, at: number): void {
    const before = items.get(record.id);
    if (before?.kind === 'edge') unlink(before.record);
    put({ kind: 'edge', id: record.id, record, at, bounds: NOWHERE, line: null });
    link(record);
  }

  function endpoint(id: string): (TurnedBox & { id: string; type: string }) | null {
    const item = items.get(id);
    if (item?.kind === 'node') return isGroup(item.record) ? null : item.record;
    if (item?.kind !== 'draw' || !isFrameShape(item.record.type)) return null;
    const { type, angle } = item.record;
    return { id, type, ...elementFrame(item.record), angle };
  }

  function route(id: string): void {
    const item = items.get(id);
    if (item?.kind !== 'edge') return;
    const [from, to] = [endpoint(item.record.fromNode), endpoint(item.record.toNode)];
    const line = from && to ? linkLine(item.record, from, to) : null;
    put({ ...item, line, bounds: line ? grow(boundsOf(line.pts), MARGIN) : NOWHERE });
  }

  const index = {
    update({ doc, drawing }: { doc: Canvas; drawing: Drawing }): void {
      const isReordered = [
        follow(nodes, doc.nodes, setNode),
        follow(elements, drawing.elements, setElement),
        follow(edges, doc.edges, setEdge),
      ].some(Boolean);
      [nodes, elements, edges] = [doc.nodes, drawing.elements, doc.edges];
      if (isReordered) ranks = null;
      stale.forEach(route);
      stale.clear();
    },

    at: (id: string): BoardItem | undefined => items.get(id),
    inside: grid.inside,
    /** The box that connectors hold on to. Sections, strokes, lines and pictures have none. */
    endpoint,

    lineOf(id: string): LinkLine | null {
      const item = items.get(id);
      return item?.kind === 'edge' ? item.line : null;
    },

    /** Higher is drawn above. Sections lie beneath everything else, and connectors between the two. */
    zOf(id: string): number {
      ranks ??= new Map(stackAll(nodes, elements).map((each, at) => [each, at + 1]));
      return ranks.get(id) ?? 0;
    },

    /** Everything from the bottom up. */
    stacked(): BoardItem[] {
      index.zOf('');
      const links = () => edges.flatMap(({ id }) => items.get(id) ?? []);
      return [...(ranks?.keys() ?? [])].flatMap((id) => (id === '' ? links() : (items.get(id) ?? [])));
    },
  };
  return index;
}

/** The ids of all cards and elements from the bottom up, with an empty one for the layer of the connectors. */
function stackAll(nodes: readonly CanvasNode[], elements: readonly DrawingElement[]): string[] {
  const layerOf = ({ z = Number.MAX_VALUE }: { z?: number }) => z;
  const fromBottom = (list: (CanvasNode | DrawingElement)[]) =>
    list.sort((a, b) => layerOf(a) - layerOf(b)).map(({ id }) => id);
  const others = nodes.filter((node) => !isGroup(node));
  return [...fromBottom(nodes.filter(isGroup)), '', ...fromBottom([...elements, ...others])];
}

/** The box that an element is drawn in, in which a line may reach beyond its ends. */
function drawnBox(element: DrawingElement): Box {
  const line = lineGeometry(element);
  if (!line) return elementFrame(element);
  return boundsOf(line.poly.map(([x, y]) => ({ x: element.x + x, y: element.y + y })));
}

function turnedBounds(box: TurnedBox): Box {
  if (!box.angle) return grow(box, MARGIN);
  const corners = [box.x, rightOf(box)].flatMap((x) => [box.y, bottomOf(box)].map((y) => turnWith(box, { x, y })));
  return grow(boundsOf(corners), MARGIN);
}
