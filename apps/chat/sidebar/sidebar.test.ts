// @vitest-environment happy-dom

import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { effectScope, reactive } from 'vue';
import type { SessionQuery } from '../../../src/common/protocol/payloads/session.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { bus } from '../../../web/core/bus.ts';
import type { SidebarHost } from '../window/sidebar-port.ts';
import { clampSideWidth } from './prefs.ts';
import { createSidebar, type Sidebar } from './sidebar.ts';
import { blankItem, type SideItem } from './state.ts';

// Noon leaves room on both sides: sessions of 1 to 6 hours ago still fall on today, and one of 24
// hours ago falls on yesterday.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2030, 5, 15, 12) }));
afterEach(() => void vi.useRealTimers());

/**
 * One second outlasts both the 220 ms wait before a query and the 300 ms wait before the
 * preferences are saved. The async form also lets the promises in between resolve.
 */
const settle = () => vi.advanceTimersByTimeAsync(1000);
const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
const session = (id: string, hours: number, fields: Partial<SideItem> = {}) =>
  blankItem(id, { displayTitle: id, lastTime: hoursAgo(hours), ...fields });
const folder = (id: string, pinned = false) => ({ id, name: id, pinned });
/**
 * Imitates the server's event over the same bus that the sidebar listens to, so its handlers run
 * before this returns.
 */
const push = (items: SideItem[]) => bus.emit('ev:sessions', { e: 'sessions', items, total: 0, hasMore: false });

/** The rows as text: indented by depth, folders with their counts. */
function outline({ sideRows }: Sidebar): string[] {
  return sideRows.value.map(
    (row) => ' '.repeat(row.depth) + (row.type === 'folder' ? `${row.folder.id} (${row.folder.count})` : row.key),
  );
}

/**
 * Plays the server's part in a session query. It narrows in three steps, and the counts come from
 * the middle one: excluded ids lower them, but the search text and the channel filters do not.
 */
function pageOf(all: SideItem[], { offset = 0, limit = 0, ...query }: SessionQuery) {
  // With roots, only sessions without a parent pass; with parentSid, only its children; with
  // neither, all of them, as a search needs.
  const scoped = all.filter(({ parentSid }) =>
    query.roots || query.parentSid ? parentSid === (query.parentSid ?? '') : true,
  );
  const counted = scoped.filter(({ id }) => !query.excludeIds?.includes(id));
  const found = counted.filter(
    ({ id, channel, appId }) =>
      id.includes(query.q ?? '') &&
      (query.ids?.includes(id) ?? true) &&
      (query.appIds?.includes(appId) ?? !(query.excludeHasApp && appId)) &&
      (!query.channels?.length || query.channels.includes(channel)) &&
      !query.excludeChannels?.includes(channel),
  );
  const apps = counted.filter(({ appId }) => appId);
  // The items are copied, as an answer over the wire would be, so that edits to the sidebar's rows
  // leave the test's own list alone.
  return {
    items: structuredClone(found.slice(offset, offset + limit)),
    total: found.length,
    hasMore: offset + limit < found.length,
    channelCounts: { 'plugin:slack': counted.filter(({ channel }) => channel === 'plugin:slack').length },
    appCounts: Object.fromEntries(apps.map(({ appId, lastTime }) => [appId, { title: appId, count: 1, lastTime }])),
  };
}

/**
 * Starts a real sidebar on a fake shell and returns once its first loads are done. Tests read what
 * was saved from the stored object they pass in.
 */
async function openSidebar(all: SideItem[], stored: Record<string, unknown> = {}, winId = 'w1') {
  const plugins = { items: [{ name: 'slack', enabled: true }] };
  const shell = {
    win: { id: winId, options: {} },
    t: (key: string) => key,
    request: async (op: string, query: SessionQuery) => (op === 'plugins_list' ? plugins : pageOf(all, query)),
    os: {
      bus,
      state: { sessions: [] },
      ws: { send: () => push(all) },
      prompt: async () => `by ${winId}`,
      confirm: async () => true,
      resolveAppChip: () => null,
      storage: {
        get: async (key: string) => structuredClone(stored[key]),
        // The round trip through JSON turns reactive proxies into plain data, which
        // structuredClone could not copy when the value is read again.
        set: async (key: string, value: unknown) => void (stored[key] = JSON.parse(JSON.stringify(value))),
      },
    },
  };
  // Reactive, so that the sidebar notices when a test changes the session or lets the conversation
  // begin.
  const window = reactive({ sid: 'blank', talked: false });
  const host = {
    session: window,
    hasConversation: () => window.talked,
    narrow: () => false,
    // An empty sid asks for a new chat, which gets the id fresh and has no conversation yet.
    switchSession: async (sid: string) => void Object.assign(window, { sid: sid || 'fresh', talked: !!sid }),
  };
  // The sidebar registers watchers and bus handlers. Stopping the scope after the test keeps them
  // from hearing the events of the next one, since the bus is shared.
  const scope = effectScope();
  onTestFinished(() => scope.stop());
  const sidebar = scope.run(() => createSidebar(shell as unknown as Shell, host as unknown as SidebarHost)) as Sidebar;
  await settle();
  return { sidebar, window };
}

/**
 * One session for each kind of place. The plugin of off is not in the list of enabled ones, so off
 * stands among the ordinary chats.
 */
const mixed = () => [
  session('tomorrow', -30),
  session('child', 1, { parentSid: 'parent' }),
  session('slack1', 2, { channel: 'plugin:slack' }),
  session('slack2', 3, { channel: 'plugin:slack' }),
  session('off', 4, { channel: 'plugin:feishu' }),
  session('byApp', 5, { appId: 'notes' }),
  session('parent', 24, { subCount: 1 }),
  session('undated', 0, { lastTime: '' }),
];

test('a session stands in its own folder, else in its plugin’s or app’s, else under its day', async () => {
  const chatFolders = { custom: [folder('b'), folder('a', true)], membership: { slack2: 'b', gone: 'a' } };
  const stored = { chatFolders, sidebar: { folderOpen: { b: true, mivos: true, 'mivo:notes': true } } };
  const { sidebar } = await openSidebar(mixed(), stored);
  sidebar.root.toggleSubs('parent');
  // Read before the query has answered, while the unfolded list is still empty.
  expect(outline(sidebar)).toContain(' parent:loading');
  sidebar.touchSideStub('unlisted', { lastTime: hoursAgo(6) });
  await settle();

  // The pinned a precedes the plugin's folder and b follows it. With slack2 filed in b, the plugin
  // counts 1 of its 2 sessions. The time of tomorrow lies ahead, yet it goes under today, and the
  // stub of 6 hours ago sorts behind off with its 4.
  expect(outline(sidebar).join('|')).toBe(
    'mivos (1)| mivo:notes (1)|  byApp|a (0)|plugin:slack (1)|b (1)| slack2|' +
      'day:today|tomorrow|off|unlisted|day:yesterday|parent| child|day:earlier|undated',
  );
  // The entry for gone is removed, because the server knows no such session.
  expect(stored.chatFolders.membership).toEqual({ slack2: 'b' });

  // The spaces are trimmed, so the query is for l. The id unlisted has one too, but a stub takes
  // no part in a search.
  sidebar.side.q = ' l ';
  sidebar.root.requery();
  await settle();
  expect(outline(sidebar)).toEqual(['child', 'slack1', 'slack2']);
});

test('a push counts a new session once, and none that is merely not held', async () => {
  const all = mixed();
  const { sidebar } = await openSidebar(all);
  // This closes the sidebar, where a push leads to no new query. The counts below must therefore
  // come from the pushed items alone.
  sidebar.toggleSide();
  const fresh = [session('slack3', 0, { channel: 'plugin:slack' }), session('child2', 0, { parentSid: 'parent' })];
  // Repeating the push shows that a session is counted once: the plugin goes from 2 to 3 and not
  // to 5. The first six of the old sessions come along and must add nothing.
  for (let round = 0; round < 3; round++) push([...fresh, session('new', 0), ...all.slice(0, 6)]);

  expect(outline(sidebar).join('|')).toMatch(/^mivos \(1\)\|plugin:slack \(3\)\|day:today\|tomorrow\|new\|off\|/);
  expect(sidebar.side.items.find(({ id }) => id === 'parent')?.subCount).toBe(2);
});

test('beyond the first page a push updates the rows in place, also of a session that has a stub', async () => {
  const all = Array.from({ length: 100 }, (_, n) => session(`s${n}`, n));
  const { sidebar } = await openSidebar(all);
  // Takes the second page, from offset 40, so that 80 rows are held and s50 is among them.
  await sidebar.root.loadSessions(false);
  sidebar.touchSideStub('s50', {});
  push([session('s50', 50, { displayTitle: 'Renamed', awaiting: 'confirm' })]);
  await settle();

  // A new query from the start would have cut the list back to the 40 rows of one page.
  expect(sidebar.side.items).toHaveLength(80);
  expect(sidebar.side.items[50]).toMatchObject({ displayTitle: 'Renamed', awaiting: 'confirm' });
});

test('a plugin’s session that leaves a folder returns to the plugin’s', async () => {
  const { sidebar } = await openSidebar(mixed(), {
    chatFolders: { custom: [folder('a')], membership: { slack1: 'a' } },
  });
  sidebar.filing.moveSessionToFolder(session('slack1', 2, { channel: 'plugin:slack' }), '');
  // Right after the move the row and the count are already in place, with no answer from the
  // server yet; slack2 appears only once the folder has loaded.
  expect(outline(sidebar).slice(1, 4)).toEqual(['plugin:slack (2)', ' slack1', 'a (0)']);
  await settle();
  expect(outline(sidebar).slice(1, 4)).toEqual(['plugin:slack (2)', ' slack1', ' slack2']);
});

test('a chat begun in a folder is filed with its first message, and not before', async () => {
  const stored = { chatFolders: { custom: [folder('a')], membership: { off: 'a' } } };
  const { sidebar, window } = await openSidebar(mixed(), stored);
  // The chat opened here is filed in a, which makes a the folder for the chat begun next.
  await sidebar.current.openSideItem(session('off', 4));
  await sidebar.current.newSideChat();
  await settle();
  expect([sidebar.current.newChatFolderName.value, stored.chatFolders.membership]).toEqual(['a', { off: 'a' }]);

  window.talked = true;
  await settle();
  expect(stored.chatFolders.membership).toEqual({ off: 'a', fresh: 'a' });
});

// A star marks a pinned folder. Pinned ones stand first, and a drop takes on the state of its
// target: c becomes pinned next to a, and a loses its pin next to c.
test.each<[string, (filing: Sidebar['filing']) => unknown, string]>([
  ['dropping c before a', (filing) => filing.moveFolder('c', 'a', 'before'), 'c* a* b* d'],
  ['dropping a after c', (filing) => filing.moveFolder('a', 'c', 'after'), 'b* c a d'],
  ['unpinning a', (filing) => filing.togglePinFolder(folder('a', true)), 'b* a c d'],
  ['pinning d', (filing) => filing.togglePinFolder(folder('d')), 'd* a* b* c'],
  ['deleting b', (filing) => filing.deleteSideFolder(folder('b')), 'a* c d'],
])('%s is stored', async (_, act, expected) => {
  const stored = { chatFolders: { custom: [folder('a', true), folder('b', true), folder('c'), folder('d')] } };
  act((await openSidebar([], stored)).sidebar.filing);
  await settle();
  expect(stored.chatFolders.custom.map(({ id, pinned }) => id + (pinned ? '*' : '')).join(' ')).toBe(expected);
});

test('two windows keep and see each other’s folders', async () => {
  // Both windows share this object and the bus, as two windows on one desktop would.
  const stored = {};
  const windows = [await openSidebar([], stored, 'w1'), await openSidebar([], stored, 'w2')];
  for (const { sidebar } of windows) {
    await sidebar.filing.createSideFolder();
    // The first folder must be stored and seen before the second window adds its own to the list.
    await settle();
  }
  for (const { sidebar } of windows)
    expect(sidebar.side.customFolders.map(({ name }) => name)).toEqual(['by w1', 'by w2']);
});

test('a stored width is brought within bounds', () => {
  // 500 is cut to the maximum of 360. Zero, undefined and text that is no number fall back to the
  // default of 240, and 179.6 is rounded up to 180, the minimum.
  expect([500, 0, undefined, 179.6, 'wide'].map(clampSideWidth)).toEqual([360, 240, 240, 180, 240]);
});

test('a chat that is filed while its folder is loading stays in sight', async () => {
  const chat = session('a', 1);
  const { sidebar } = await openSidebar([chat], { chatFolders: { custom: [folder('f')], membership: {} } });
  sidebar.lists.openFolder('f');
  // Called in the same tick as the opening, so the chat is filed before an answer can arrive. An
  // answer that lacks the chat must not remove its row.
  sidebar.filing.moveSessionToFolder(chat, 'f');
  await settle();
  expect(sidebar.side.folderData.get('f')?.items).toMatchObject([{ id: 'a' }]);
});
