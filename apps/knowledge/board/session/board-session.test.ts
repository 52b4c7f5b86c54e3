/*
 * Tests a board session together with its opened document and the real saving code, against a
 * small server held in memory. `open` builds all of them around one entry: edits go in through
 * `board`, show up as `document.dirty`, and reach `server.entry` through `save`. What others write
 * comes in either through `document.take` or by replacing `server.entry` before a save or refresh.
 * The clock is faked, so anything that waits for a timer happens only when a test moves the time
 * on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope } from 'vue';
import { packBody } from '../../../../src/common/board/body/body.ts';
import { addTextNode, changeNodes, translateNodes } from '../../../../src/common/board/editing/cards.ts';
import { normalizeEntry } from '../../../../src/common/knowledge/entry.ts';
import { createOpenedDocument } from '../../documents/opened-document.ts';
import { refreshDocument, saveDocument } from '../../documents/saving.ts';
import { createTr } from '../../texts/dictionary.ts';
import { createBoardSession } from './board-session.ts';

// Has to come before a test opens its board, or timers set by then would run on the real clock.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/**
 * The id 'a' is what the tests move and change; only the text differs between bodies.
 */
const memo = (text: string) => ({
  nodes: [{ id: 'a', type: 'text', x: 0, y: 0, width: 200, height: 100, text }],
  edges: [],
});
const bodyOf = (text: string) => packBody({ title: 'Plan', doc: memo(text) });

/** An opened board, and its entry on the server. */
function open(body: string, { isNew = false, isReadonly = false } = {}) {
  // The body doubles as its own hash, so other content means another hash. An empty hash marks an
  // entry that was never stored.
  const entry = normalizeEntry({ id: 'k_1', title: 'Plan', modality: 'canvas', body, contentHash: isNew ? '' : body });
  const server = { entry, whileWriting: () => {} };
  const api = {
    getEntry: async () => (server.entry.contentHash ? server.entry : undefined),
    // What a call leaves out keeps its stored value, so a save without content can't overwrite the
    // body.
    async inv({ content = server.entry.body, title = server.entry.title }: { content?: string; title?: string }) {
      server.entry = { ...server.entry, title, body: content, contentHash: content };
      // Runs after the entry is stored but before the caller has its answer, which is the gap
      // where a test can draw during a save.
      server.whileWriting();
      return { entry: server.entry };
    },
  };
  const document = createOpenedDocument('kb', entry, null, { isNew });
  const os = {
    storage: { get: async () => null, set: async () => {} },
    fileUrl: String,
    uploadPart: async () => ({}),
    // Each question is answered with no, so a save that has to ask before replacing something ends
    // as refused.
    confirm: async () => false,
  };
  // The session is made outside a component, so a detached scope owns its effects.
  const board = effectScope(true).run(() =>
    createBoardSession(document, {
      os: os as never,
      // Stands in for the save that the session may ask for itself; the tests call `saveDocument`
      // through the `save` below.
      save: async () => true,
      isReadonly: () => isReadonly,
      untitled: 'Plan',
    }),
  );
  // `run` can return undefined by its type; this narrows it for the rest.
  if (!board) throw new Error('no board');
  const save = () => saveDocument(document, { api: api as never, os, tr: createTr({ lang: 'en' }) });
  return { board, document, server, save, text: () => board.doc.value.nodes.map((node) => node.text).join() };
}

test('what is drawn is unsaved until it is undone or saved', async () => {
  const { board, document, server, save } = open(bodyOf('One'));
  board.change(({ doc }) => ({ doc: translateNodes(doc, ['a'], 5, 0) }));
  expect(document.dirty).toBe(true);
  // Back at the stored state, so nothing is left to save.
  board.undo();
  expect(document.dirty).toBe(false);

  board.redo();
  // Moves the fake clock on before the body is read, so that delayed work on it has been done.
  vi.advanceTimersByTime(5000);
  expect(document.body).toContain('"x":5');
  expect(await save()).toBe(true);
  expect([server.entry.body, document.dirty]).toEqual([document.body, false]);
});

test('a new board that another window has stored meanwhile is not replaced unasked', async () => {
  const { document, server, text } = open('', { isNew: true });
  // Any hash that isn't empty makes the server count the entry as stored.
  const stored = (text: string) => ({ ...server.entry, body: bodyOf(text), contentHash: text });
  server.entry = stored('Theirs');
  // Nothing has been drawn here, so the stored board can be taken over without a question.
  await refreshDocument(document, { getEntry: async () => server.entry as never });
  expect([text(), document.isNew]).toEqual(['Theirs', false]);

  const late = open('', { isNew: true });
  // This time there is a card of the user's own, so the save is refused and both sides keep what
  // they have.
  late.board.change(({ doc }) => ({ doc: addTextNode(doc, { x: 0, y: 0, text: 'Mine' }).doc }));
  late.server.entry = stored('Theirs');
  expect(await late.save()).toBe(false);
  expect([late.server.entry.body, late.text()]).toEqual([bodyOf('Theirs'), 'Mine']);
});

test('no undo takes back what has arrived, and a drag that is given up leaves nothing behind', () => {
  const { board, text } = open(bodyOf('One'));
  // This is the one step that undo may take back further down.
  board.change(({ doc }) => ({ doc: addTextNode(doc, { x: 0, y: 300, text: 'Two' }).doc }));
  const drag = board.begin();
  drag.update(({ doc }) => ({ doc: translateNodes(doc, ['a'], 50, 50) }));
  // Arrives while the drag is still open: the card has to show the new text and the dragged place
  // together.
  board.arrive(({ doc }) => ({ doc: changeNodes(doc, ['a'], (card) => ({ ...card, text: 'One, finished' })) }));
  expect(board.doc.value.nodes[0]).toMatchObject({ x: 50, text: 'One, finished' });
  drag.cancel();
  // Only the move is given up; x returns to 0 while the text that arrived stays.
  expect(board.doc.value.nodes[0]).toMatchObject({ x: 0, text: 'One, finished' });
  // Takes away 'Two', the user's last step, and not the text that came from elsewhere.
  board.undo();
  expect(text()).toBe('One, finished');
  board.redo();
  expect(text()).toBe('One, finished,Two');
  // One redo uses up the list, so neither the arrival nor the cancelled drag has left a step in
  // it.
  expect(board.canRedo.value).toBe(false);
});

test('the board follows what others write, unless the user has changed it', async () => {
  const { board, document, server, save, text } = open(bodyOf('One'));
  // The board has no changes of its own, so it takes this over and stays clean.
  document.take({ ...server.entry, body: bodyOf('Theirs'), contentHash: 'theirs' });
  expect([text(), document.dirty]).toEqual(['Theirs', false]);

  // From here on the user has a change to lose, so the next foreign version must not replace the
  // board by itself.
  board.change(({ doc }) => ({ doc: translateNodes(doc, ['a'], 5, 0) }));
  server.entry = { ...server.entry, body: bodyOf('Theirs again'), contentHash: 'again' };
  // The user is asked, and says no.
  expect(await save()).toBe(false);
  // Neither side has given way: the board still shows the earlier text, and the server keeps its
  // newer entry.
  expect([text(), server.entry.contentHash]).toEqual(['Theirs', 'again']);
});

test('a board whose tags are saved shows what others have drawn meanwhile', async () => {
  const { document, server, save, text } = open(bodyOf('One'));
  // Only a form field changes. The drawing is untouched, so the save goes through without a
  // conflict and brings the other body in.
  document.form.tags = 'trip';
  server.entry = { ...server.entry, body: bodyOf('Theirs'), contentHash: 'theirs' };
  expect(await save()).toBe(true);
  expect([text(), server.entry.body]).toEqual(['Theirs', bodyOf('Theirs')]);
});

test('a board that can only be read shows what others write, too', () => {
  const { board, document, server, text } = open(bodyOf('One'), { isReadonly: true });
  document.take({ ...server.entry, body: bodyOf('Theirs'), contentHash: 'theirs' });
  // With nothing of the user's own to take back, undo must not remove what was taken in.
  board.undo();
  expect([text(), document.dirty]).toEqual(['Theirs', false]);
});

test('a text that is no board stays as it is', () => {
  const { board, document } = open('Just words');
  // The change has to be ignored, as packing a board here would replace the words.
  board.change(({ doc }) => ({ doc: addTextNode(doc, { x: 0, y: 0 }).doc }));
  expect([board.isBroken.value, board.doc.value.nodes.length, document.body]).toEqual([true, 0, 'Just words']);
});

test('a new board is named once after what is on it, and what is drawn during a save is not lost', async () => {
  const { board, document, server, save } = open('', { isNew: true });
  board.change(({ doc }) => ({ doc: addTextNode(doc, { x: 0, y: 0, text: 'Trip' }).doc }));
  // Draws a second card in the middle of the save, when the body with 'Trip' is already on its
  // way.
  server.whileWriting = () => board.change(({ doc }) => ({ doc: addTextNode(doc, { x: 0, y: 9, text: 'Later' }).doc }));
  // False does not mean refused here: 'Trip' is stored, but 'Later' leaves the document dirty.
  expect(await save()).toBe(false);
  // Otherwise the second save would draw yet another card.
  server.whileWriting = () => {};
  expect([server.entry.title, document.isNew, document.dirty]).toEqual(['Trip', false, true]);
  expect(server.entry.body).not.toContain('Later');
  await save();
  expect(server.entry.body).toContain('Later');
});

test('a new board is named after the whole text of its first card, though it is looked at while that is typed', () => {
  const { board, document } = open('', { isNew: true });
  // One step stays open over both texts, as during typing, and is never ended here.
  const step = board.begin();
  for (const text of ['Plan of the qu', 'Plan of the quay']) {
    step.update(({ doc }) => ({ doc: addTextNode(doc, { x: 0, y: 0, text }).doc }));
    document.reportTyping?.();
  }
  // The call after the first text must not fix the title at 'Plan of the qu'.
  expect(document.form.title).toBe('Plan of the quay');
});

test('a board that was stored before anything had words keeps its title', async () => {
  const { board, document, server, save } = open('', { isNew: true });
  // The card has no words, so the first save stores the board as 'Plan', and the words added later
  // no longer rename it.
  board.change(({ doc }) => ({ doc: addTextNode(doc, { x: 0, y: 0 }).doc }));
  await save();
  board.change(({ doc }) => ({ doc: addTextNode(doc, { x: 0, y: 9, text: 'Later' }).doc }));
  document.reportTyping?.();
  expect([document.form.title, server.entry.title]).toEqual(['Plan', 'Plan']);
});
