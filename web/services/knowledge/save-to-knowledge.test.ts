// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { freshCore } from '../../../test/support/browser/shell-core.ts';
import { store } from '../../core/store.ts';
import { closeDialog } from '../dialogs/queue.ts';
import { osStorage } from '../storage.ts';
import { type ChatPiece, chatSavePayload } from './save-payload.ts';
import { saveToKnowledge } from './save-to-knowledge.ts';

const [a, b] = [
  { id: 'a', title: 'A' },
  { id: 'b', title: 'B' },
];

let core: ReturnType<typeof freshCore>;
let recent: unknown;

beforeEach(() => {
  core = freshCore();
  // The first row names a base that the server lists as read-only, so it must be absent from the
  // dialog and yet survive in storage.
  recent = [{ kb: 'locked' }, { kb: 'a', parentId: 'k', title: 'Doc' }];
  vi.spyOn(osStorage, 'get').mockImplementation(async () => recent);
  // Writes land in `recent`, where the next read finds them and a test can check their order.
  vi.spyOn(osStorage, 'set').mockImplementation(async (_, value) => void (recent = value));
});

/**
 * Plays one save from start to end: the list of bases is answered first, then the dialog, then the
 * write, which gets `data` as its result.
 */
async function saveUnderDoc(piece: ChatPiece, data: unknown) {
  const done = saveToKnowledge(piece, null, 'b');
  await core.replyToLast('invoke_result', {
    ok: true,
    data: { kbs: [a, { id: 'locked', visibility: 'readonly' }, b] },
  });
  // The preferred base b has moved ahead of a.
  await expect.poll(() => store.dialogs).toMatchObject([{ kbs: [b, a], recent: [{ label: 'A / Doc' }] }]);
  closeDialog({ kb: a, parent: { id: 'k', title: 'Doc' } });
  // Closing the dialog leads to the write only after further promises settle, so the second
  // request has to be awaited before it is answered.
  await expect.poll(() => core.sent).toHaveLength(2);
  await core.replyToLast('invoke_result', { ok: true, data });
  await done;
}

test.each<[ChatPiece, object | null]>([
  [{ text: ' \n' }, null],
  [
    { path: 'a.pdf', text: 'ignored' },
    { text: '', path: 'a.pdf', name: '', title: '' },
  ],
  [{ content: '\n## **Big** [news]\nmore' }, expect.objectContaining({ title: 'Big news' })],
  [{ text: 'x'.repeat(100) }, expect.objectContaining({ title: 'x'.repeat(60) })],
])('the payload of %j', (piece, payload) => {
  expect(chatSavePayload(piece)).toEqual(payload);
});

test('a text becomes an entry, and its destination moves to the front of the recent ones', async () => {
  // Backticks are text to save but leave an empty title, so the fallback title is used.
  await saveUnderDoc({ text: '```' }, {});
  expect(core.sent[1]).toMatchObject({ args: { action: 'create', kb: 'a', parent: 'k', title: 'Saved from a chat' } });
  expect(store.toasts).toMatchObject([{ type: 'success', body: 'A / Doc' }]);
  // The save does not wait for the list to be stored, hence the poll.
  await expect.poll(() => recent).toMatchObject([{ kb: 'a', parentId: 'k' }, { kb: 'locked' }]);
});

test('a file that could not be taken in is not announced as saved', async () => {
  await saveUnderDoc({ path: 'a.bin' }, { summary: { failed: 1 }, results: [{ error: 'unsupported' }] });
  expect(store.toasts).toMatchObject([{ type: 'error', body: 'unsupported' }]);
});
