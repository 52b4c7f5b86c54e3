/*
 * Checks that malformed folder data is reduced to a sound store, and that sorting puts pinned
 * folders first.
 */
import { expect, test } from 'vitest';
import { normalizeChatFolders, orderedChatFolders } from './chat-folders.ts';

test.each([[null], ['text'], [[]], [{ custom: 1, membership: [] }]])('%j holds no folders', (stored) => {
  expect(normalizeChatFolders(stored)).toEqual({ custom: [], membership: {} });
});

test('repeated, nameless and reserved folders go, and their members with them', () => {
  const reserved = ['plugin:x', 'mivo:x', 'mivos'].map((id) => ({ id, name: 'X' }));
  // The number 7 becomes the text "7", so the second entry is a repeat and the first keeps its
  // place, with its name trimmed. Only the boolean true pins a folder, not the text.
  const custom = [{ id: 7, name: ' A ', pinned: 'true' }, { id: '7', name: 'B' }, { id: 'c', name: ' ' }, null];
  expect(normalizeChatFolders({ custom: [...custom, ...reserved], membership: { a: 7, b: 'c', c: 'mivos' } })).toEqual({
    custom: [{ id: '7', name: 'A', pinned: false }],
    membership: { a: '7' },
  });
});

test('pinned folders come first, in their own order', () => {
  const folders = [...'ABCD'].map((name) => ({ name, pinned: 'BD'.includes(name) }));
  expect(orderedChatFolders([null, ...folders]).map(({ name }) => name)).toEqual([...'BDAC']);
});
