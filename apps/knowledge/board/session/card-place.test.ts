import { expect, test } from 'vitest';
import { packBody } from '../../../../src/common/board/body/body.ts';
import { normalizeEntry } from '../../../../src/common/knowledge/entry.ts';
import { type BoardDraft, readRecord } from '../../drafts/draft-record.ts';
import { readBoard } from './board-state.ts';
import { createCardPlaces } from './card-place.ts';

/**
 * The cards are packed without a file, which reads back as an empty one: hence `b:` below.
 */
const body = (...ids: string[]) =>
  packBody({
    title: 'Plan',
    doc: { nodes: ids.map((id) => ({ id, type: 'file', x: 0, y: 0, width: 9, height: 9 })), edges: [] },
  });
const filesIn = (text = '') => readBoard(text)?.state.doc.nodes.map(({ id, file }) => `${id}:${file}`);

/** A closed board, as it is stored, with edits that were not saved. */
function closedBoard(entryBody: string, draftBody?: string, baseHash = entryBody) {
  // A body serves as its own content hash, so a changed body is a changed hash. By default the
  // draft is based on the entry as it stands.
  const stored = {
    entry: normalizeEntry({ id: 'k_1', title: 'Plan', modality: 'canvas', body: entryBody, contentHash: entryBody }),
    draft: (draftBody === undefined
      ? null
      : readRecord({
          id: 'k_1',
          type: 'canvas',
          state: 'edit',
          title: 'Plan',
          body: draftBody,
          baseHash,
        })) as BoardDraft | null,
  };
  const places = createCardPlaces({
    documents: { all: () => [], whileClosed: async (_key, work) => work() },
    // Reached only if the board were found among the open documents, which fails the test.
    boardOf: () => expect.unreachable(),
    drafts: {
      read: async () => stored.draft,
      write: async (_kb, draft) => {
        stored.draft = draft as unknown as BoardDraft;
        return draft;
      },
    },
    api: {
      getEntry: async () => stored.entry,
      async inv({ content }: { content?: string }) {
        stored.entry = { ...stored.entry, body: String(content), contentHash: String(content) };
        return { entry: stored.entry };
      },
    } as never,
  });
  const fill = (card: string) =>
    places.change({ kb: 'kb', board: 'k_1', card }, (node) => ({ ...node, file: 'picture' }));
  return { stored, fill };
}

test('a result reaches the entry and the unsaved edits of a closed board, which still belong together', async () => {
  const { stored, fill } = closedBoard(body('a'), body('a', 'b'));
  expect(await fill('a')).toBe(true);
  expect([filesIn(stored.entry.body), filesIn(stored.draft?.body)]).toEqual([['a:picture'], ['a:picture', 'b:']]);
  // The draft was based on the hash that the entry had before, so it moves on to the new one.
  expect(stored.draft?.baseHash).toBe(stored.entry.contentHash);

  // Only the edits have this card.
  expect(await fill('b')).toBe(true);
  expect([filesIn(stored.entry.body), filesIn(stored.draft?.body)]).toEqual([
    ['a:picture'],
    ['a:picture', 'b:picture'],
  ]);
  // Neither text has the card, so nothing is written.
  expect(await fill('gone')).toBe(false);
});

test('edits that somebody else has overtaken stay so', async () => {
  const { stored, fill } = closedBoard(body('a'), body('a', 'b'), 'older');
  await fill('a');
  // `older` was not the entry's hash before the change, so the draft gets the picture but keeps
  // its base.
  expect([filesIn(stored.draft?.body), stored.draft?.baseHash]).toEqual([['a:picture', 'b:'], 'older']);
});
