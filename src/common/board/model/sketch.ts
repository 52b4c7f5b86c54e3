import { edgeOf, nodeOf } from './canvas.ts';
import type { Canvas, CanvasEdge, CanvasNode } from './records.ts';

/** Builds a diagram of plain text cards, as stamps and importers make them. Nothing in it has a layer yet. */
export function createSketch(cardDefaults: Partial<CanvasNode> = {}) {
  const canvas: Canvas = { nodes: [], edges: [] };
  return {
    canvas,
    card(fields: Partial<CanvasNode>): CanvasNode {
      const node = nodeOf({ type: 'text', color: '3', ...cardDefaults, ...fields });
      canvas.nodes.push(node);
      return node;
    },
    link(from: CanvasNode | undefined, to: CanvasNode | undefined, fields: Partial<CanvasEdge>): void {
      const edge = edgeOf({ ...fields, fromNode: from?.id, toNode: to?.id });
      if (edge) canvas.edges.push(edge);
    },
  };
}

export const RIGHTWARD = { fromSide: 'right', toSide: 'left' };
export const LEFTWARD = { fromSide: 'left', toSide: 'right' };
export const DOWNWARD = { fromSide: 'bottom', toSide: 'top' };
