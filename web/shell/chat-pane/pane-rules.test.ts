// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import * as folderRules from '../../core/chat-folders.ts';
import { type CloseAction, pickTabClosePlan } from './close-plan.ts';
import { toContextItem, withContextItem } from './context-items.ts';
import { clampPickChatWidth } from './geometry.ts';
import { hasMessage, outgoingMessage } from './outgoing.ts';
import { movePickToFolder } from './tab-folders.ts';

// Vitest hoists this above the imports. That works because folderRules is read only when
// chatFoldersApi is called, by which time it is loaded.
vi.mock('../../core/apps/loader.ts', () => ({ chatFoldersApi: async () => folderRules }));
afterEach(() => void vi.unstubAllGlobals());

// Each letter is the key of one tab. With an anchor that is not among them, x in abc, closing the
// others closes nothing, while closing all still takes all three.
test.each<[string, string, CloseAction, string, boolean]>([
  ['abc', 'b', 'one', 'b', false],
  ['abc', 'b', 'left', 'a', false],
  ['abc', 'b', 'others', 'ac', false],
  ['abc', 'x', 'others', '', false],
  ['abc', 'x', 'all', 'abc', true],
  ['a', 'a', 'one', '', true],
])('of the tabs %s at %s, "%s" closes %j and the pane: %s', (keys, anchor, which, closed, collapse) => {
  const tabs = [...keys].map((key) => ({ key }));
  expect(pickTabClosePlan(tabs, anchor, which)).toMatchObject({ keys: [...closed], collapse });
});

// At 720 the pane is held to 302, but one pixel less gives it the whole window. A width of 100 is
// raised to 240, and a missing one becomes 320.
test.each([
  [1000, 1000, 420],
  [1000, 720, 302],
  [1000, 719, 719],
  [100, 1000, 240],
  [null, 1000, 320],
])('a width of %s in a window of %d is %d', (width, window, clamped) => {
  expect(clampPickChatWidth(width, window)).toBe(clamped);
});

test('a repeated item moves to the end, and a ninth drops the oldest', () => {
  // The second b moves behind h, giving acdefghb, which is eight items. Then i makes nine and
  // pushes out a.
  const items = [...'abcdefghbi'].flatMap((text) => toContextItem({ text }) ?? []);
  expect(
    items
      .reduce(withContextItem, [])
      .map(({ text }) => text)
      .join(''),
  ).toBe('cdefghbi');
  expect([toContextItem({ text: ' ' }), toContextItem({ kind: 'entry', text: 'No id' })]).toEqual([null, null]);
});

test('picked things lead the prompt, and make no message by themselves', () => {
  const element = { kind: 'element', text: 'Save', path: 'button' } as const;
  const composition = { text: '<@element:button|Save>', mentions: [], files: [], context: [element] };
  expect(hasMessage(composition)).toBe(false);

  const context = [element, { text: 'To be', label: 'To be' }];
  const { prompt, display } = outgoingMessage({ ...composition, text: 'Why?', context }, null);
  // The order is fixed: the lead about the element, the numbered passage, then the instruction.
  expect(prompt).toMatch(/^Selected targets[^]*\n\nPassage 1:\n<<<\nTo be\n>>>\n\nUser instruction:\n\nWhy\?$/);
  expect(display).toBe('<@quote:To%20be|To%20be> Why?');
});

test('a new folder joins those on the server, and is not written when they cannot be read', async () => {
  // Answers the read and the write alike, with a new Response for each call because a body can be
  // read only once.
  const fetch = vi.fn(async (_url: string, _init?: RequestInit) =>
    Response.json({ custom: [{ id: 'f1', name: 'Old' }] }),
  );
  vi.stubGlobal('fetch', fetch);
  const folder = { id: 'f2', name: 'New', pinned: false };
  await movePickToFolder('s1', 'f2', folder);
  // The last call is the write. It must still hold f1, which the caller did not pass in.
  expect(JSON.parse(String(fetch.mock.lastCall?.[1]?.body))).toMatchObject({
    custom: [{ id: 'f1' }, folder],
    membership: { s1: 'f2' },
  });

  // The count starts again from zero, so a single call means that the failed read was not followed
  // by a write.
  fetch.mockClear().mockResolvedValue(Response.json({ error: 'disk' }, { status: 500 }));
  await expect(movePickToFolder('s1', 'f2', folder)).rejects.toThrow('disk');
  expect(fetch).toHaveBeenCalledOnce();
});
