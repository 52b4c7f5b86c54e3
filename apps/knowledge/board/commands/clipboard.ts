import { changeNodes } from '../../../../src/common/board/editing/cards.ts';
import { cloneElements, cloneNodes, pasteDelta } from '../../../../src/common/board/editing/copies.ts';
import { elementFrame } from '../../../../src/common/board/geometry/boxes.ts';
import { canvasSelectionText } from '../../../../src/common/board/body/text.ts';
import { labelOf } from '../../../../src/common/board/model/canvas.ts';
import type { CanvasNode, Drawing, Point } from '../../../../src/common/board/model/records.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import type { AddedPicture } from '../session/pictures.ts';
import { deleteSelected } from './deleting.ts';
import type { Clip } from './kit.ts';
import { placePicture, settlePicture } from './pictures.ts';
import { placeMemo } from './placing.ts';
import { idsOf, selectedItems } from './selected.ts';

const STAGGER = 24;

/** What the system's clipboard offers. */
export interface Pasted {
  text: string;
  pictures: readonly Blob[];
}

/** Copies what is selected. Gives the text to put on the system's clipboard, which is empty when nothing was copied. */
export function copySelected(surface: BoardSurface): string {
  const { board, kit } = surface;
  const clip = clipOf(surface);
  if (clip.nodes.length + clip.drawing.elements.length === 0) return '';
  const words = [...clip.nodes.map(labelOf), ...clip.drawing.elements.map(({ text = '' }) => text.trim())];
  const [doc, drawing] = [board.doc.value, board.drawing.value];
  clip.text = words.filter(Boolean).join('\n\n') || canvasSelectionText(doc, drawing, board.selection.value);
  kit.clip.value = clip;
  return clip.text;
}

/** The selected cards and elements, the connectors between the cards, and the pictures that are shown. */
function clipOf(surface: BoardSurface): Clip {
  const { doc, drawing, document, pictures } = surface.board;
  const { cards, elements } = selectedItems(surface);
  const [cardIds, elementIds] = [new Set(idsOf(cards)), new Set(idsOf(elements))];
  const copied = drawing.value.elements.filter(({ id }) => elementIds.has(id));
  const files = copied.flatMap(({ fileId = '' }) => {
    const file = drawing.value.files[fileId];
    return file ? [[fileId, file] as const] : [];
  });
  return {
    nodes: doc.value.nodes.filter(({ id }) => cardIds.has(id)),
    edges: doc.value.edges.filter(({ fromNode, toNode }) => cardIds.has(fromNode) && cardIds.has(toNode)),
    drawing: { ...drawing.value, elements: copied, files: Object.fromEntries(files) },
    kb: document.kb,
    board: document.key,
    pictures,
    text: '',
    pasted: 0,
  };
}

export function cutSelected(surface: BoardSurface): string {
  const text = copySelected(surface);
  if (text) deleteSelected(surface);
  return text;
}

/**
 * Pastes around a point whichever was copied last: something on a board, or a picture or text elsewhere. Without a word
 * from the system's clipboard, it is what was copied on a board.
 */
export async function paste(surface: BoardSurface, at: Point, system: Pasted | null): Promise<void> {
  if (surface.board.readonly.value) return;
  const { value: clip } = surface.kit.clip;
  const isNewer = system && (system.pictures.length > 0 || (system.text !== '' && !sameText(system.text, clip?.text)));
  if (clip && !isNewer) return pasteClip(surface, clip, at);
  for (const picture of system?.pictures ?? []) if (await placePicture(surface, picture, at)) return;
  const text = system?.text.trim();
  if (text) pasteText(surface, text, at);
}

/** Some systems change the line breaks. */
const sameText = (a: string, b = '') => a.replaceAll('\r\n', '\n').trim() === b.replaceAll('\r\n', '\n').trim();

function pasteText(surface: BoardSurface, text: string, { x, y }: Point): void {
  placeMemo(surface, { x: x - 120, y: y - 70 }, { text });
}

/** The first copy lies around the point, and each further one a little beside the last. */
async function pasteClip(surface: BoardSurface, clip: Clip, at: Point): Promise<void> {
  const boxes = [...clip.nodes, ...clip.drawing.elements.map(elementFrame)];
  const offset = pasteDelta(boxes, at, STAGGER * clip.pasted);
  surface.kit.clip.value = { ...clip, pasted: clip.pasted + 1 };
  if (clip.board === surface.board.document.key) {
    insertClip(surface, clip, offset);
    return;
  }
  const { drawing, added } = await bringPictures(surface, clip);
  const created = insertClip(surface, { ...clip, drawing }, offset);
  await Promise.all(added.map((picture) => settlePicture(surface.board, picture)));
  for (const id of created) await bringEntry(surface, id, clip.kb);
}

/** The document behind a card may belong to the other board as well. */
async function bringEntry({ board, item, copyEntry }: BoardSurface, id: string, kb: string): Promise<void> {
  const pasted = item(id);
  const entry = pasted?.kind === 'node' && pasted.record.entry;
  // One that can't be read now may be there later.
  const own = entry ? await copyEntry(kb, entry).catch(() => null) : null;
  if (own) {
    const show = (card: CanvasNode) => ({ ...card, entry: own.id, file: own.path });
    board.arrive(({ doc }) => ({ doc: changeNodes(doc, [id], show) }));
  }
}

/** The pictures belong to the other board, and would go with it. */
async function bringPictures({ board }: BoardSurface, { drawing, pictures }: Clip) {
  const added = new Map<string, AddedPicture>();
  for (const [fileId, record] of Object.entries(drawing.files)) {
    const picture = await pictures.read(fileId, record);
    const brought = picture && board.pictures.add(picture);
    if (brought) added.set(fileId, brought);
  }
  const elements = drawing.elements.map((element) => {
    const { fileId } = added.get(element.fileId ?? '') ?? element;
    return { ...element, fileId };
  });
  // One that can't be read now may be there later.
  const files = Object.entries(drawing.files).map(([fileId, record]) => {
    const picture = added.get(fileId);
    return picture ? [picture.fileId, picture.file] : [fileId, record];
  });
  const brought: Drawing = { ...drawing, elements, files: Object.fromEntries(files) };
  return { drawing: brought, added: [...added.values()] };
}

export function duplicateSelected(surface: BoardSurface): void {
  insertClip(surface, clipOf(surface), { dx: STAGGER, dy: STAGGER });
}

/** Gives the ids of the copies, which are selected. */
function insertClip({ board }: BoardSurface, clip: Clip, offset: { dx: number; dy: number }): string[] {
  if (clip.nodes.length + clip.drawing.elements.length === 0) return [];
  let created: string[] = [];
  board.change(({ doc, drawing }) => {
    const cards = cloneNodes(clip, idsOf(clip.nodes), offset);
    const elements = cloneElements(clip.drawing, idsOf(clip.drawing.elements), offset);
    created = [...cards.ids, ...elements.ids];
    return {
      doc: {
        nodes: [...doc.nodes, ...cards.doc.nodes.slice(clip.nodes.length)],
        edges: [...doc.edges, ...cards.doc.edges.slice(clip.edges.length)],
      },
      drawing: {
        ...drawing,
        elements: [...drawing.elements, ...elements.drawing.elements.slice(clip.drawing.elements.length)],
        files: { ...clip.drawing.files, ...drawing.files },
      },
    };
  });
  if (created.length > 0) board.selection.value = created;
  return created;
}
