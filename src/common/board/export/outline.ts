// A board as a FreeMind map or an OPML outline, with its connectors read as links from parent to child.
import { escapeXml } from '../../xml.ts';
import { isGroup, labelOf, normalizeCanvas } from '../model/canvas.ts';
import { firstLine } from '../model/fields.ts';
import type { Canvas, CanvasEdge, CanvasNode } from '../model/records.ts';

export function exportFreemind(doc: Canvas, ids: readonly string[] = []): string {
  return `<map version="1.0.1">${writeTree(doc, ids, 'node', 'TEXT') || '<node TEXT=" "></node>'}</map>`;
}

export function exportOpml(doc: Canvas, ids: readonly string[] = []): string {
  const body = writeTree(doc, ids, 'outline', 'text');
  return `<?xml version="1.0" encoding="UTF-8"?><opml version="2.0"><head></head><body>${body}</body></opml>`;
}

/** The listed cards in the order of the list, or all without one; never sections. */
export function wantedCards({ nodes }: Canvas, ids: readonly string[]): CanvasNode[] {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const listed = ids.length > 0 ? [...new Set(ids)].flatMap((id) => byId.get(id) ?? []) : nodes;
  return listed.filter((node) => !isGroup(node));
}

/** Each card's children, and the cards that are nobody's child. */
export function childrenByEdge(cards: readonly CanvasNode[], edges: readonly CanvasEdge[]) {
  const byId = new Map(cards.map((card) => [card.id, card]));
  const kids = new Map(cards.map((card): [CanvasNode, CanvasNode[]] => [card, []]));
  const roots = new Set(cards);
  for (const { fromNode, toNode } of edges) {
    const [parent, child] = [byId.get(fromNode), byId.get(toNode)];
    if (!parent || !child || parent === child) continue;
    kids.get(parent)?.push(child);
    roots.delete(child);
  }
  return { kids, roots: [...roots] };
}

/** Every card is written once, under the parent that reaches it first. */
function writeTree(doc: Canvas, ids: readonly string[], tag: string, attribute: string): string {
  const canvas = normalizeCanvas(doc);
  const cards = wantedCards(canvas, ids);
  const { kids, roots } = childrenByEdge(cards, canvas.edges);
  const [first] = cards;
  if (first && roots.length === 0) kids.set(first, [...(kids.get(first) ?? []), ...cards]);

  const written = new Set<CanvasNode>();
  // A stack in place of recursion, because a chain may be as long as the board. Cards in a ring that no root leads to
  // follow as further roots.
  const pending: (CanvasNode | 'close')[] = [...roots, ...cards].reverse();
  let xml = '';
  for (let next = pending.pop(); next; next = pending.pop()) {
    if (next === 'close') {
      xml += `</${tag}>`;
    } else if (!written.has(next)) {
      written.add(next);
      xml += `<${tag} ${attribute}="${escapeXml(firstLine(labelOf(next)) || ' ')}">`;
      pending.push('close');
      for (const child of kids.get(next)?.toReversed() ?? []) pending.push(child);
    }
  }
  return xml;
}
