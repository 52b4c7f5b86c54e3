import { newGroup } from '../editing/sections.ts';
import { boundsOf, grow } from '../geometry/boxes.ts';
import type { Canvas, CanvasNode } from '../model/records.ts';
import { createSketch, RIGHTWARD } from '../model/sketch.ts';
import { attr, tagsOf } from '../model/xml.ts';

const CARD = { width: 200, height: 72 };
const COLUMN_STEP = CARD.width + 64;
const SIBLING_GAP = 24;
const ROOT_GAP = 36;

export interface OutlineItem {
  text: string;
  children: OutlineItem[];
}

/** The top-level items of an OPML outline (kind "opml") or a FreeMind map. */
export function parseOutlineXml(xml: string, kind: string): OutlineItem[] {
  return kind === 'opml' ? readOutline(contentOf(xml, 'body'), 'outline') : readOutline(contentOf(xml, 'map'), 'node');
}

/** All of the text when it has no such element. */
function contentOf(xml: string, name: string): string {
  const tags = [...tagsOf(xml, name)];
  const [open, close] = [tags.find(({ closing }) => !closing), tags.findLast(({ closing }) => closing)];
  return open && close ? xml.slice(open.end, close.start) : xml;
}

function readOutline(xml: string, name: string): OutlineItem[] {
  const roots: OutlineItem[] = [];
  const open: OutlineItem[] = [];
  for (const { closing, selfClosing, text: tag } of tagsOf(xml, name)) {
    if (closing) {
      open.pop();
      continue;
    }
    const item = { text: attr(tag, 'text') || attr(tag, 'title'), children: [] };
    (open.at(-1)?.children ?? roots).push(item);
    if (!selfClosing) open.push(item);
  }
  return roots;
}

/** Lays an outline out as a tree in a section, each parent level with its first child. */
export function outlineToCanvas(roots: readonly OutlineItem[], { x = 80, y = 80 } = {}): Canvas & { groupId: string } {
  const sketch = createSketch(CARD);
  let top = y + 24;
  for (const root of roots) {
    // A stack in place of recursion, because a file may nest as deep as it likes.
    const pending: { item: OutlineItem; parent?: CanvasNode }[] = [{ item: root }];
    for (let next = pending.pop(); next; next = pending.pop()) {
      const { item, parent } = next;
      const card = sketch.card({ x: parent ? parent.x + COLUMN_STEP : x + 24, y: top, text: item.text });
      sketch.link(parent, card, RIGHTWARD);
      for (const child of item.children.toReversed()) pending.push({ item: child, parent: card });
      if (item.children.length === 0) top += CARD.height + SIBLING_GAP;
    }
    top += ROOT_GAP - SIBLING_GAP;
  }

  const { nodes, edges } = sketch.canvas;
  if (nodes.length === 0) return { nodes, edges, groupId: '' };
  const group = newGroup({ ...grow(boundsOf(nodes), 16), label: roots[0]?.text, color: '4' });
  return { nodes: [group, ...nodes], edges, groupId: group.id };
}
