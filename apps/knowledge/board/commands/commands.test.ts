/*
 * Runs board commands on a real session and surface, with only the outside services stubbed, and
 * checks the cards, connectors and selection that result. openBoard builds a new board for each
 * test from cards, a drawing and the ids to select. Commands such as group and deleteSelected work
 * on that selection, so it has to be set before they are called.
 */
import { expect, test, vi } from 'vitest';
import { effectScope } from 'vue';
import { packBody } from '../../../../src/common/board/body/body.ts';
import { normalizeEntry } from '../../../../src/common/knowledge/entry.ts';
import { canvasOf, drawingOf, memo, places } from '../../../../test/support/board.ts';
import { createOpenedDocument } from '../../documents/opened-document.ts';
import { createTr } from '../../texts/dictionary.ts';
import { createSurface } from '../gestures/surface.ts';
import { createBoardSession } from '../session/board-session.ts';
import { createSizeMatcher, group, ungroup } from './arranging.ts';
import { copySelected, paste } from './clipboard.ts';
import { reverseLink } from './connecting.ts';
import { deleteSelected } from './deleting.ts';
import { createKit } from './kit.ts';
import { placeFromLink } from './placing.ts';

// Has to be in place before a test calls openBoard. It takes no callback, so it never reports a
// size.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
);

/** A board that was opened, with what is selected. */
function openBoard(doc = canvasOf([]), drawing = drawingOf(), ...selected: string[]) {
  // The board goes through its packed form and a normalized entry, so each test starts from what
  // loading gives.
  const body = packBody({ title: 'Plan', doc, drawing });
  const entry = normalizeEntry({ id: 'k_1', title: 'Plan', modality: 'canvas', body });
  const os = { storage: { get: async () => null, set: async () => {} }, fileUrl: String, uploadPart: async () => ({}) };
  const surface = effectScope(true).run(() => {
    // Not read-only, because paste and deleteSelected do nothing on a board that is.
    const context = { os: os as never, save: async () => true, isReadonly: () => false, untitled: '' };
    const board = createBoardSession(createOpenedDocument('kb', entry), context);
    const services = {
      fileEntry: () => {},
      addDocument: async () => '',
      copyEntry: async () => null,
      openFile: () => {},
    };
    return createSurface(board, { kit: createKit(), tr: createTr({ lang: 'en' }), ...services });
  });
  if (!surface) throw new Error('no surface');
  const { board } = surface;
  board.selection.value = selected;
  // These are functions because a change puts a new document in place: an array taken earlier
  // would still show the old cards.
  return { surface, board, cards: () => board.doc.value.nodes, links: () => board.doc.value.edges };
}

const sizes = (cards: readonly { width: number; height: number }[]) =>
  cards.map(({ width, height }) => [width, height]);

test('matching starts from the first sizes, gives them back, and never undoes other work', () => {
  const wide = memo('b', 200, 0, { width: 300, height: 80 });
  const { surface, board, cards } = openBoard(canvasOf([memo('a'), wide]), drawingOf(), 'a', 'b');
  const { match, mode } = createSizeMatcher(surface);
  // The first card sets the size: b takes the width of 100 from a and keeps its own height of 80.
  match('width');
  expect([sizes(cards()), mode()]).toEqual([
    [
      [100, 50],
      [100, 80],
    ],
    'width',
  ]);
  // Going from width to height starts from the first sizes again, so b is back at 300 wide and
  // only its height becomes 50.
  match('height');
  expect(sizes(cards())).toEqual([
    [100, 50],
    [300, 50],
  ]);
  // The same mode a second time ends the matching, and b is 300 by 80 as before.
  match('height');
  expect([sizes(cards()), mode()]).toEqual([
    [
      [100, 50],
      [300, 80],
    ],
    '',
  ]);

  match('both');
  // Moves both cards by 7 between the two calls. Ending the matching must not put them back.
  board.change(({ doc }) => ({ doc: { ...doc, nodes: doc.nodes.map((card) => ({ ...card, x: card.x + 7 })) } }));
  match('both');
  expect(places(cards())).toEqual(['a 7,0', 'b 207,0']);
});

test('a section takes its cards along when it is deleted, but not what is locked, nor when it is ungrouped', () => {
  const doc = canvasOf([memo('a'), memo('b', 200), memo('c', 900, 0)], ['a>b', 'b>c']);
  const { surface, board, cards, links } = openBoard(doc, drawingOf(), 'a', 'b');
  group(surface);
  ungroup(surface);
  expect(cards().map(({ id }) => id)).toEqual(['a', 'b', 'c']);
  board.selection.value = ['a', 'b'];
  group(surface);
  board.change(({ doc: { nodes, edges } }) => ({
    doc: { edges, nodes: nodes.map((card) => (card.id === 'b' ? { ...card, locked: true } : card)) },
  }));
  // Only a goes, and the connector a>b with it. The locked b stays although its section is
  // deleted, so b>c still has both ends.
  deleteSelected(surface);
  expect([cards().map(({ id }) => id), links().map(({ id }) => id)]).toEqual([['b', 'c'], ['b>c']]);
});

test('a connector dropped on blank board makes the next card, and both are one step to undo', () => {
  const drawing = drawingOf([
    { id: 's', type: 'diamond', x: 0, y: 0, width: 80, height: 60, text: 'Ready?', angle: 1 },
  ]);
  const { surface, board, links } = openBoard(canvasOf([]), drawing);
  const start = { from: 's', fromSide: 'right' as const, start: { x: 80, y: 30 } };
  expect(placeFromLink(surface, start, { x: 300, y: 30 })).toBe(true);
  // The new diamond is as large as the first and centred on the drop in height: 30 less half of 60
  // gives y 0. The angle is not taken over.
  expect(board.drawing.value.elements[1]).toMatchObject({ type: 'diamond', x: 300, y: 0, width: 80, angle: 0 });
  expect(board.editing.value?.id).toBe(links()[0]?.toNode);
  board.undo();
  expect([links(), board.drawing.value.elements.length]).toEqual([[], 1]);
});

test('what was copied last is pasted, each copy a little beside the one before', async () => {
  const doc = canvasOf([memo('a'), memo('b', 200), memo('c', 900)], ['a>b', 'b>c']);
  const { surface, board, cards, links } = openBoard(doc, drawingOf(), 'a', 'b');
  const text = copySelected(surface);
  const at = { x: 650, y: 525 };
  // The changed line breaks must not make the text count as newer than the copied cards.
  await paste(surface, at, { text: text.replaceAll('\n', '\r\n'), pictures: [] });
  await paste(surface, at, null);
  // Skips the three cards that were there before. The copies have ids of their own, so their text
  // stands in for the id.
  const copies = cards()
    .slice(3)
    .map(({ text = '', x, y }) => ({ id: text, x, y }));
  // Together a and b are 300 by 50, so centred on 650,525 they begin at 500,500. The second paste
  // is 24 further on.
  expect(places(copies)).toEqual(['a 500,500', 'b 700,500', 'a 524,524', 'b 724,524']);
  // Two connectors were there and each paste adds a copy of a>b. The one to c is left out, as c
  // was not copied.
  expect([links().length, board.selection.value.length]).toEqual([4, 2]);
  await paste(surface, at, { text: 'From elsewhere', pictures: [] });
  expect(cards().at(-1)?.text).toBe('From elsewhere');
});

test('a reversed connector keeps its way over the board', () => {
  const { board, links } = openBoard(canvasOf([memo('a'), memo('b', 200)], ['a>b']));
  reverseLink(board, 'a>b');
  expect(links()[0]).toMatchObject({ fromNode: 'b', toNode: 'a', fromSide: 'left', toSide: 'right' });
});
