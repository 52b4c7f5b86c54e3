/*
 * Puts groups of cards on a board: diagrams, PlantUML text, materials, lanes and sections.
 * Diagrams and lanes are measured first, and the caller's spot function turns that size into a
 * place, while the others get their point directly. Each insertion is one board change, followed
 * by selecting what was added. Only PlantUML text and materials are also brought into view here.
 */
import { applyPatch } from '../../../../src/common/board/editing/cards.ts';
import { type Material, placeMaterial } from '../../../../src/common/board/editing/materials.ts';
import { addLanes, newGroup, sectionPreset } from '../../../../src/common/board/editing/sections.ts';
import { boundsOf } from '../../../../src/common/board/geometry/boxes.ts';
import { plantToCanvas } from '../../../../src/common/board/import/plantuml.ts';
import { insertStructure } from '../../../../src/common/board/layout/structures.ts';
import type { Canvas, DiagramKind, Point, Size } from '../../../../src/common/board/model/records.ts';
import { revealSelection } from '../gestures/navigating.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import type { Tr } from '../../texts/dictionary.ts';
import { idsOf } from './selected.ts';

const FRAME_SIZE = { width: 280, height: 180 };

/** Says where something of that size is to lie. */
type Spot = (size: Size) => Point;

/** Adds cards with their connectors, and selects the cards. */
export function insertCards({ board }: BoardSurface, cards: Canvas): void {
  if (cards.nodes.length === 0) return;
  board.change(({ doc }) => ({ doc: applyPatch(doc, cards) }));
  board.selection.value = idsOf(cards.nodes);
}

/**
 * Builds the structure twice: once at its default place to learn its size, then at the spot for
 * that size with the translated labels. A timeline gets three steps, other kinds a topic followed
 * by four branches.
 */
export function insertDiagram(surface: BoardSurface, kind: DiagramKind, spot: Spot, tr: Tr): void {
  const steps = [1, 2, 3].map((n) => tr('canvasTimeNode', { n }));
  const branches = [1, 2, 3, 4].map((n) => tr('canvasBranch', { n }));
  const labels = kind === 'timeline' ? steps : [tr('canvasTopic'), ...branches];
  const size = boundsOf(insertStructure(kind).nodes);
  insertCards(surface, insertStructure(kind, { ...spot(size), labels }));
}

/** False when the text describes no diagram. */
export function insertPlant(surface: BoardSurface, text: string, at: Point): boolean {
  const names = { start: surface.tr('canvasStart'), stop: surface.tr('canvasStop') };
  // The kind is taken off so that only nodes and connectors go on to insertCards. It decides the
  // answer, not whether cards are added.
  const { kind, ...cards } = plantToCanvas(text, { ...at, ...names });
  insertCards(surface, cards);
  revealSelection(surface);
  return kind !== '';
}

export function insertMaterial(surface: BoardSurface, item: Pick<Material, 'kind' | 'id' | 'text'>, at: Point): void {
  const { board } = surface;
  // Filled in while the change runs, and read right after it. If it stays empty, the selection is
  // left as it was.
  let id = '';
  board.change(({ doc }) => {
    const added = placeMaterial(doc, item, at);
    id = added.id;
    return { doc: added.doc };
  });
  if (id) board.selection.value = [id];
  revealSelection(surface);
}

export function insertLanes({ board }: BoardSurface, axis: 'v' | 'h', spot: Spot): void {
  // Lanes laid out on an empty canvas give the size without touching the board.
  const { x, y } = spot(boundsOf(addLanes({ nodes: [], edges: [] }, { axis }).doc.nodes));
  let ids: string[] = [];
  board.change(({ doc }) => {
    const added = addLanes(doc, { x, y, axis });
    ids = added.ids;
    return { doc: added.doc };
  });
  board.selection.value = ids;
}

/** Places a section, of a preset's size or a given one. Gives its id. */
export function insertSection(
  { board }: BoardSurface,
  at: Point,
  label: string,
  preset = '',
  size = FRAME_SIZE,
): string {
  const { x, y } = at;
  // A preset that is found wins over the given size, which is used otherwise.
  const section = newGroup({ x, y, ...(sectionPreset(preset) ?? size), label, color: '4' });
  // The section goes in front of the cards already in the list, not after them.
  board.change(({ doc }) => ({ doc: { ...doc, nodes: [section, ...doc.nodes] } }));
  board.selection.value = [section.id];
  return section.id;
}
