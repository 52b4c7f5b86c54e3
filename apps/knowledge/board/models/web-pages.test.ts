/*
 * Follows a web card from a typed address through the request and the yes to the note on the card,
 * and through a failed fetch. The helper keeps the document in a plain object and lets each test
 * supply its own ingest.
 */
import { expect, test } from 'vitest';
import { appendCard } from '../../../../src/common/board/editing/cards.ts';
import { emptyCanvas } from '../../../../src/common/board/model/canvas.ts';
import { createTr } from '../../texts/dictionary.ts';
import type { BoardSession } from '../session/board-session.ts';
import { createCardMaps } from '../session/card-records.ts';
import { createWebPages } from './web-pages.ts';

const url = 'HTTPS://example.org/rain';

function webCard(ingest: () => Promise<object>) {
  const { doc, id } = appendCard(emptyCanvas(), { type: 'link', url: '' });
  const state = { doc };
  const cards = createCardMaps();
  const board = {
    cards,
    makeEntry: async () => true,
    // Each change puts a new document into the state, so the card has to be read afresh after it.
    change: (edit: (board: typeof state) => typeof state) => Object.assign(state, edit(state)),
  } as unknown as BoardSession;
  const pages = createWebPages({ attachments: { ingest } as never, tr: createTr({ lang: 'en' }) });
  const card = () => state.doc.nodes[0]!;
  const type = (draft: string) => cards.patchTask(id, { kind: 'web', draft });
  return { pages, board, card, type, task: () => cards.tasks.get(id), note: () => cards.notes.get(id) };
}

test('a page is taken into the base after a yes, and shows without its address', async () => {
  const body = `> Source: ${url}\n\n# On rain\n\nIt rains.`;
  const { pages, board, card, type, task, note } = webCard(async () => ({
    id: 'k',
    title: 'On rain',
    source: url,
    body,
  }));
  // Only web addresses pass, so this one stays in editing with an error.
  type('ftp://example.org');
  pages.request(board, card());
  expect(task()).toMatchObject({ status: 'edit', error: expect.stringContaining('https://') });

  type(` ${url} `);
  pages.request(board, card());
  // Asking stores the trimmed address on the card, its capitals kept, but takes in nothing yet.
  expect([task()?.status, card().url, note()]).toEqual(['confirm', url, undefined]);
  await pages.confirm(board, card());
  expect([task(), note()]).toEqual([undefined, { title: 'On rain', excerpt: 'It rains.', entryId: 'k' }]);
});

test('a page that can not be had leaves its address to be corrected', async () => {
  const { pages, board, card, type, task } = webCard(() => Promise.reject(new Error('No such host')));
  type(url);
  pages.request(board, card());
  await pages.confirm(board, card());
  // The failure sets only status and error, so the typed draft has to survive the patch.
  expect(task()).toMatchObject({ status: 'edit', error: 'No such host', draft: url });
});
