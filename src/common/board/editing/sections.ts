import { clamp } from '../../clamp.ts';
import { boundsOf, elementFrame, holdsBox } from '../geometry/boxes.ts';
import { isGroup, nodeOf, normalizeCanvas } from '../model/canvas.ts';
import { drawingElements } from '../model/drawing.ts';
import { canvasId } from '../model/ids.ts';
import type { Canvas, CanvasNode, Drawing, Ids, Size } from '../model/records.ts';
import { type AddedCard, selectedNodes } from './cards.ts';

const MAX_LANES = 6;

export const SECTION_PRESETS = [
  { id: '16:9', width: 480, height: 270 },
  { id: '4:3', width: 480, height: 360 },
  { id: '1:1', width: 360, height: 360 },
  { id: 'a4', width: 420, height: 594 },
] as const;

export function sectionPreset(id: string): Size | null {
  const preset = SECTION_PRESETS.find((each) => each.id === id);
  return preset ? { width: preset.width, height: preset.height } : null;
}

/** The item that the section menu marks as current. */
export function sectionMenuCurrent(pick: string | null | undefined, tool: string): string {
  return tool === 'section' ? 'custom' : (pick ?? '');
}

export const newGroup = (fields: Partial<CanvasNode>): CanvasNode =>
  nodeOf({ ...fields, type: 'group', id: canvasId('g') });

/** A section around cards, with room above them for its title. */
function sectionAround(cards: readonly CanvasNode[], label = ''): CanvasNode {
  const { x, y, width, height } = boundsOf(cards);
  return newGroup({ x: x - 16, y: y - 28, width: width + 32, height: height + 44, label, color: '5' });
}

/** Wraps two or more cards in a section. */
export function addGroup(doc: Canvas, ids: Ids, { label = '' } = {}): AddedCard {
  const canvas = normalizeCanvas(doc);
  const cards = selectedNodes(canvas, ids).filter((node) => !isGroup(node));
  if (cards.length < 2) return { doc: canvas, id: '' };
  const section = sectionAround(cards, label);
  return { doc: { ...canvas, nodes: [section, ...canvas.nodes] }, id: section.id };
}

interface LaneOptions {
  x?: number;
  y?: number;
  axis?: 'v' | 'h';
  count?: number;
  titles?: readonly string[];
}

export function addLanes(
  doc: Canvas,
  { x = 0, y = 0, axis = 'v', count, titles = [] }: LaneOptions = {},
): { doc: Canvas; ids: string[] } {
  const { nodes, edges } = normalizeCanvas(doc);
  const lanes = Array.from({ length: clamp(titles.length || count || 3, 1, MAX_LANES) }, (_, index) => {
    const box =
      axis === 'h'
        ? { x, y: y + index * 120, width: 420, height: 120 }
        : { x: x + index * 180, y, width: 180, height: 280 };
    return newGroup({ ...box, lane: axis, label: titles[index], color: '4' });
  });
  return { doc: { nodes: [...lanes, ...nodes], edges }, ids: lanes.map(({ id }) => id) };
}

/** The cards of a section are those that lie wholly inside it, smaller sections included. */
export function nodesInside(canvas: Canvas, group: CanvasNode): CanvasNode[] {
  return canvas.nodes.filter((node) => node.id !== group.id && holdsBox(group, node));
}

/** The ids, and with each section its unlocked cards. A file zone leaves its cards behind. */
export function sectionDeleteIds(doc: Canvas, ids: readonly string[]): string[] {
  const canvas = normalizeCanvas(doc);
  const sections = selectedNodes(canvas, ids).filter((node) => isGroup(node) && !node.doc);
  const contents = sections.flatMap((section) => nodesInside(canvas, section)).filter(({ locked }) => !locked);
  return [...new Set([...ids, ...contents.map(({ id }) => id)])];
}

/** The drawing elements that lie in the listed lanes. Plain sections take no drawing with them. */
export function laneDrawIds(doc: Canvas, drawing: Drawing, ids: Ids): string[] {
  const lanes = selectedNodes(doc, ids).filter(({ lane }) => lane);
  return drawingElements(drawing)
    .filter((el) => lanes.some((lane) => holdsBox(lane, elementFrame(el))))
    .map(({ id }) => id);
}
