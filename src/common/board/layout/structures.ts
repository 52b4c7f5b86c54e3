/*
 * Makes linked cards from fixed stamps, and lays out cards that are already linked. A stamp is a
 * small table of labels, grid places and links, which a sketch turns into a canvas of its own. The
 * tree layout instead returns a patch of moves together with a FreeMind outline of the same cards.
 * It walks each tree with an explicit stack, placing children before their parent, and stacks the
 * trees one below the other.
 */
import { boundsOf } from '../geometry/boxes.ts';
import { childrenByEdge, exportFreemind, wantedCards } from '../export/outline.ts';
import { normalizeCanvas } from '../model/canvas.ts';
import { whole } from '../model/fields.ts';
import type { Canvas, CanvasNode, DiagramKind, LayoutPatch } from '../model/records.ts';
import { createSketch, DOWNWARD, LEFTWARD, RIGHTWARD } from '../model/sketch.ts';
import { movePatch } from './patches.ts';

const COLUMN_WIDTH = 280;
const SIBLING_GAP = 24;
const ROOT_GAP = 36;

interface Stamp {
  labels: string[];
  /** For each card its label's index, and its column and row. */
  cards: [label: number, column: number, row: number][];
  /** Between cards, by their labels' indexes. */
  links: [from: number, to: number, sides: typeof RIGHTWARD][];
}

/**
 * The first number of a card and both ends of a link index `labels`, so reordering the labels
 * means renumbering both lists. The order of `cards` is just the order in which they are created.
 */
const STAMPS: Record<DiagramKind, Stamp> = {
  mind: {
    labels: ['主题', '分支 1', '分支 2', '分支 3', '分支 4'],
    cards: [
      [1, 0, 0],
      [2, 0, 1],
      [0, 1, 0.5],
      [3, 2, 0],
      [4, 2, 1],
    ],
    links: [
      [0, 1, LEFTWARD],
      [0, 2, LEFTWARD],
      [0, 3, RIGHTWARD],
      [0, 4, RIGHTWARD],
    ],
  },
  tree: {
    labels: ['主题', '分支 1', '分支 2', '分支 1.1'],
    cards: [
      [0, 1, 0],
      [1, 0, 1],
      [2, 2, 1],
      [3, 0, 2],
    ],
    links: [
      [0, 1, DOWNWARD],
      [0, 2, DOWNWARD],
      [1, 3, DOWNWARD],
    ],
  },
  timeline: {
    labels: ['节点 1', '节点 2', '节点 3'],
    cards: [
      [0, 0, 0],
      [1, 1, 0],
      [2, 2, 0],
    ],
    links: [
      [0, 1, RIGHTWARD],
      [1, 2, RIGHTWARD],
    ],
  },
};

/** A ready-made mind map, tree or timeline of linked cards. */
export function insertStructure(
  kind: string,
  { x = 0, y = 0, labels = [] }: { x?: number; y?: number; labels?: readonly string[] } = {},
): Canvas {
  // Any other kind, known or not, falls back to the mind map.
  const diagram = kind === 'tree' || kind === 'timeline' ? kind : 'mind';
  const stamp = STAMPS[diagram];
  const sketch = createSketch({ width: 160, height: 72, diagram });
  const cards: CanvasNode[] = [];
  for (const [label, column, row] of stamp.cards) {
    // Stored by label index, not by order of creation, because the links look their ends up that
    // way. Steps of 224 and 100 leave gaps of 64 and 28 around cards of 160 by 72. An empty label
    // takes the stamp's own.
    cards[label] = sketch.card({ x: x + column * 224, y: y + row * 100, text: labels[label] || stamp.labels[label] });
  }
  for (const [from, to, sides] of stamp.links) sketch.link(cards[from], cards[to], sides);
  return sketch.canvas;
}

/** Lays linked cards (all of the board without `ids`) out as a tree growing to the right. Empty without a link. */
export function mindmapPatch(doc: Canvas, ids: readonly string[] = []): LayoutPatch {
  const canvas = normalizeCanvas(doc);
  const wanted = new Set(wantedCards(canvas, ids));
  // Matched by identity, so `wantedCards` has to be given this same canvas; filtering its nodes
  // also puts the cards in board order.
  const cards = canvas.nodes.filter((node) => wanted.has(node));
  const { kids, roots } = childrenByEdge(cards, canvas.edges);
  // When each card is a root, no link joins any two of them and there is no tree to draw.
  if (roots.length === cards.length) return { ...movePatch([]), mm: '' };

  const corner = boundsOf(cards);
  // Shared by all the trees, so a card in a cycle or with several parents is placed once, under
  // whichever reaches it first.
  const reached = new Set<CanvasNode>();
  const placed: CanvasNode[] = [];

  function begin(card: CanvasNode, top: number) {
    reached.add(card);
    const children = kids.get(card)?.filter((child) => !reached.has(child)) ?? [];
    // Reversed so that `pop` hands out the children in their original order.
    return { card, top, isLeaf: children.length === 0, waiting: children.reverse() };
  }

  /** Gives the bottom of the block that the root and its descendants take up. A chain may be too long to recurse. */
  function place(root: CanvasNode, rootTop: number): number {
    const path = [begin(root, rootTop)];
    // One gap above the root, so that the first descendant, which starts a gap below `bottom`,
    // lines up with the top of the block.
    let bottom = rootTop - SIBLING_GAP;
    for (let block = path.at(-1); block; block = path.at(-1)) {
      const { card, top, isLeaf, waiting } = block;
      const child = waiting.pop();
      if (!child) {
        path.pop();
        // A leaf sits at its top, as `bottom` still belongs to what came before it. A parent is
        // centred on its block: with two children of 50 from 0 to 124, a card of 50 goes to (0 +
        // 124 - 50) / 2 = 37. Its own entry has already left `path`, whose length is therefore its
        // depth, 0 for a root.
        const y = isLeaf ? top : (top + bottom - card.height) / 2;
        placed.push({ ...card, x: whole(corner.x + path.length * COLUMN_WIDTH), y: whole(y) });
        bottom = Math.max(bottom, y + card.height);
      } else if (reached.has(child)) {
        bottom += SIBLING_GAP;
      } else {
        path.push(begin(child, bottom + SIBLING_GAP));
      }
    }
    return bottom;
  }

  let top = corner.y;
  // Roots come first; the pass over all cards then picks up cycles, which have no root to start
  // from.
  for (const root of [...roots, ...cards]) if (!reached.has(root)) top = place(root, top) + ROOT_GAP;
  return {
    ...movePatch(placed),
    mm: exportFreemind(
      canvas,
      cards.map(({ id }) => id),
    ),
  };
}
