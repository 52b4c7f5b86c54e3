/*
 * Puts new cards on the board for generating, for a web address and for recording. The three
 * makers each hand placeCard a size and a function that adds the node, and placeCard runs it
 * inside one board change. The id it returns then lets the web and recording makers attach a task
 * to the new card.
 */
import {
  addFileNode,
  type AddedCard,
  addLinkNode,
  addTextNode,
  changeNodes,
} from '../../../../src/common/board/editing/cards.ts';
import { memoColor } from '../../../../src/common/board/editing/input-rules.ts';
import type { Canvas, Point, Size } from '../../../../src/common/board/model/records.ts';
import { GEN_SIZE } from '../generation/sizes.ts';
import { revealSelection } from '../gestures/navigating.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import { REC_SIZE } from '../recording/file-recording.ts';
import { freeSpot } from './free-spot.ts';

export const WEB_SIZE: Size = { width: 280, height: 120 };

/** Places a card, by default in the middle of the view, and selects it. Gives its id; empty when nothing may change. */
export function placeCard(
  surface: BoardSurface,
  size: Size,
  at: Point | undefined,
  add: (doc: Canvas, place: Point & Size) => AddedCard,
): string {
  const { board } = surface;
  const { x, y } = at ?? freeSpot(surface, size);
  // Filled in by the callback below. It stays empty when the board doesn't run that callback, and
  // callers take this as no card made.
  let id = '';
  board.change(({ doc }) => {
    const added = add(doc, { x, y, ...size });
    id = added.id;
    return { doc: added.doc };
  });
  if (id) board.selection.value = [id];
  // A point given by the caller is left where it is; only a spot found by freeSpot is brought into
  // view.
  if (!at) revealSelection(surface);
  return id;
}

/** It makes what the last one has made, until the user chooses something else. */
export function placeGenerationCard(surface: BoardSurface, at?: Point): void {
  const { value: mode } = surface.kit.genMode;
  placeCard(surface, GEN_SIZE[mode], at, (doc, place) => {
    const { doc: added, id } = addFileNode(doc, place);
    // The mode goes in within the same change, so the card never stands in the document without
    // it.
    return { id, doc: changeNodes(added, [id], (card) => ({ ...card, gen: { v: 1, mode } })) };
  });
}

export function placeWebCard(surface: BoardSurface, at?: Point): void {
  const id = placeCard(surface, WEB_SIZE, at, (doc, place) => addLinkNode(doc, { ...place, url: '' }));
  if (id) surface.board.cards.patchTask(id, { kind: 'web', status: 'edit' });
}

export function placeRecordingCard(surface: BoardSurface, at?: Point): void {
  const { board, kit } = surface;
  const color = memoColor(kit.memoCount.value);
  const id = placeCard(surface, REC_SIZE, at, (doc, place) => addTextNode(doc, { ...place, text: '', color }));
  if (!id) return;
  // Counted only after a card was made, so a refused placement uses up no colour.
  kit.memoCount.value++;
  board.cards.patchTask(id, { kind: 'record', status: 'ready' });
}
