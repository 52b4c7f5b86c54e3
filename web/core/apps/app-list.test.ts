// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { freshCore, listedApp } from '../../../test/support/browser/shell-core.ts';
import { store } from '../store.ts';
import { openWindow } from '../windows/open.ts';
import { applyAppsUpdate, openAppFromUi, setAppEnabled } from './app-list.ts';
import { appIconFromRemote, remoteAppEntry } from './catalogue.ts';
import { noteSeenListLoaded } from './seen.ts';

let core: ReturnType<typeof freshCore>;

beforeEach(() => {
  core = freshCore();
});

// A plain emoji is trimmed and wins over a logo file. An `svg:` icon, in either case, needs the
// file, and without it falls back to the package emoji. `/^$/` accepts just an empty URL.
test.each([
  { icon: ' 🌱 ', hasLogo: true, emoji: '🌱', logoUrl: /^$/ },
  { icon: 'svg:logo', hasLogo: false, emoji: '📦', logoUrl: /^$/ },
  { icon: 'SVG:logo', hasLogo: true, emoji: '', logoUrl: /\/api\/apps\/a%20b\/logo\?v=1$/ },
])('the icon $icon, with a logo file: $hasLogo', ({ icon, hasLogo, emoji, logoUrl }) => {
  const found = appIconFromRemote(listedApp('a b', { icon, hasLogo }));
  expect(found).toEqual({ emoji, logoUrl: expect.stringMatching(logoUrl) });
});

// The restart needs a newer `mtime`, the user's setting and an app that is not a system one; the
// last three rows each lack one of these.
test.each([
  { name: 'notes', mtime: 2, autoReloadApps: true, restarts: true },
  { name: 'notes', mtime: 2, autoReloadApps: false, restarts: false },
  { name: 'notes', mtime: 1, autoReloadApps: true, restarts: false },
  { name: 'terminal', mtime: 2, autoReloadApps: true, restarts: false },
])('reloading %o', ({ name, mtime, autoReloadApps, restarts }) => {
  Object.assign(store, { autoReloadApps, apps: [listedApp(name)] });
  const before = [openWindow(name), openWindow(name)];
  applyAppsUpdate([listedApp(name, { mtime })]);
  // A restart puts new records in the store, so the old ones are no longer found there.
  expect(store.windows.map((win) => before.includes(win))).toEqual([!restarts, !restarts]);
  // Two windows restart, but the user gets a single notice.
  expect(core.ports.notify).toHaveBeenCalledTimes(restarts ? 1 : 0);
});

test('a disabled app opens only when the user agrees to turn it on', async () => {
  store.apps = [listedApp('a', { enabled: false }), listedApp('b')];
  core.ports.confirm.mockResolvedValueOnce(false);
  expect(await openAppFromUi('a')).toBeNull();
  setAppEnabled('b', false);
  // `chat` is a system app, so this sends nothing.
  setAppEnabled('chat', false);
  expect(await openAppFromUi('a')).toMatchObject({ appId: 'a' });
  // The refusal sent nothing either. The second list is empty, without `b`, because the store
  // still shows `b` as enabled until the server sends a new list.
  expect(core.sent).toMatchObject([{ key: 'web.disabledApps', value: ['a', 'b'] }, { value: [] }]);
});

test('only apps that come after the first run are new, until they are opened', () => {
  const fresh = () => store.apps.map((app) => remoteAppEntry(app).fresh);
  applyAppsUpdate([listedApp('old')]);
  // From here on, an app missing from the seen ones counts as new, so `old` has to be listed
  // before this call.
  noteSeenListLoaded();
  applyAppsUpdate([listedApp('old'), listedApp('new')]);
  openWindow('new', { markSeen: false });
  expect(fresh()).toEqual([false, true]);
  openWindow('new');
  expect(fresh()).toEqual([false, false]);
  expect(core.ports.osStorage.set).toHaveBeenLastCalledWith('seenApps', ['old', 'new']);
});
