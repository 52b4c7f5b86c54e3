// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshCore, listedApp } from '../../../test/support/browser/shell-core.ts';
import { store } from '../../core/store.ts';
import { openWindow } from '../../core/windows/open.ts';
import { osStorage } from '../../services/storage.ts';
import { pinDockAt } from './dock-prefs.ts';
import { loadDesktopPrefs } from './load.ts';
import { saveIconPos } from './save.ts';
import { restoreWindowLayout, snapshotWindowLayout } from './window-layout.ts';

/**
 * Stands in for the server's storage. A key that is not in `values` reads as null, as if never
 * stored, and the object is read at each call, so later changes to it show. The returned spy lets
 * a test inspect the writes.
 */
function stored(values: Record<string, unknown>) {
  vi.spyOn(osStorage, 'get').mockImplementation(async (key) => values[key] ?? null);
  return vi.spyOn(osStorage, 'set').mockResolvedValue();
}

// `void` drops the result, because Vitest would run a function returned from beforeEach as a
// cleanup.
beforeEach(() => void freshCore());
afterEach(() => vi.restoreAllMocks());

// No stored list gives the default pins, but an empty list stays empty. The 7 is dropped as it is
// no string. Only the exact legacy list is replaced, and only then is anything written back.
test.each([
  [undefined, ['chat'], false],
  [[], [], false],
  [['chat', 'files', 'settings'], ['chat', 'files', 'settings'], false],
  [['notes', 7], ['notes'], false],
  [['chat', 'sessions', 'files', 'settings', 'mivo'], ['chat'], true],
])('the pins %j load as %j', async (dockPins, pins, rewritten) => {
  const set = stored({ dockPins });
  await loadDesktopPrefs();
  expect(store.dockPins).toEqual(pins);
  // savePref passes its options on even when there are none, hence the third argument `undefined`.
  expect(set.mock.calls).toEqual(rewritten ? [['dockPins', pins, undefined]] : []);
});

// The index refers to the list before the app is taken out: for `a` at 2, the part before is `ab`,
// which leaves `b`, then come `a` and `c`. Index 99 is clamped to 3, the end of the list.
test.each([
  ['a', 2, 'bac'],
  ['c', 0, 'cab'],
  ['a', 3, 'bca'],
  ['d', 99, 'abcd'],
])('pinning %s at %d gives %s', (key, index, pins) => {
  stored({});
  store.dockPins = ['a', 'b', 'c'];
  pinDockAt(key, index);
  expect(store.dockPins.join('')).toBe(pins);
});

// The first two folders have no usable id and vanish. The third gets its creation time from its
// base 36 id, and its `mtime` from that. An id of 7 is far below the accepted range of times, so
// `createdAt` becomes 0. `constructor` is refused because only own keys of the clock formats
// count.
test('damaged preferences are repaired entry by entry', async () => {
  const born = 1_700_000_000_000;
  store.folderOpen = 'gone';
  stored({
    folders: [
      null,
      { id: '' },
      { id: born.toString(36), name: 'Work', items: ['a', 3] },
      { id: 7, name: 'Old', mtime: '5' },
    ],
    fileShortcuts: [{ id: 1 }],
    clock: { format: 'constructor' },
    dock: { autoHide: 'yes', position: 'BOTTOM' },
  });
  await loadDesktopPrefs();
  expect(store).toMatchObject({
    folders: [
      { items: ['a'], createdAt: born, mtime: born },
      { id: '7', items: [], createdAt: 0, mtime: 5 },
    ],
    folderOpen: '',
    fileShortcuts: [],
    clockPrefs: { visible: true, format: 'weekday' },
    dockAutoHide: false,
    dockPos: 'top',
    desktopPrefsLoaded: true,
  });
});

// The very first read fails, so no reader has run and the pins come from the catch branch.
test('a load without a connection stays unfinished but fills the dock', async () => {
  vi.spyOn(osStorage, 'get').mockRejectedValue(new Error('offline'));
  await loadDesktopPrefs();
  expect(store).toMatchObject({ desktopPrefsLoaded: false, dockPins: ['chat'] });
});

// The pin is changed while the old list is still being read. readPref then sees a newer write for
// the key, discards what it got and reads again.
test('a reload that was already reading does not undo a change', async () => {
  const values = { dockPins: ['chat'] };
  // Writes land in the same object that later reads are answered from.
  stored(values).mockImplementation(async (key, value) => void Object.assign(values, { [key]: value }));
  const stale = Promise.withResolvers<unknown>();
  const get = vi.spyOn(osStorage, 'get');
  // Reads follow the order of READERS, where `dockPins` is fifth: four nulls come first, then the
  // answer that is held back. Reordering READERS breaks this test.
  for (const answer of [null, null, null, null, stale.promise]) get.mockReturnValueOnce(Promise.resolve(answer));

  const reload = loadDesktopPrefs();
  await vi.waitFor(() => expect(get).toHaveBeenCalledWith('dockPins'));
  pinDockAt('notes', 0);
  stale.resolve(['chat']);
  await reload;
  expect(store.dockPins).toEqual(['notes']);
});

// The first write hangs until it is rejected, so the second must wait in the queue and still go
// out after the failure.
test('a layout is written only after the one before it, even when that failed', async () => {
  const first = Promise.withResolvers<void>();
  const set = stored({}).mockReturnValueOnce(first.promise);
  for (const col of [1, 2]) {
    store.iconPos = { a: { col, row: 0 } };
    saveIconPos();
  }
  await vi.waitFor(() => expect(set).toHaveBeenCalledTimes(1));
  first.reject(new Error('refused'));
  await vi.waitFor(() =>
    expect(set.mock.calls).toMatchObject([1, 2].map((col) => ['iconPos', { wide: { a: { col } } }])),
  );
});

// Saving leaves out the ephemeral window and the preview that has only an address; restoring bars
// the chat without a `sid` and the disabled app. The z of 300 puts the notes last, and so on top.
test('the windows that can come back do, in their order and without their one-time options', async () => {
  store.apps = [listedApp('notes'), listedApp('off', { enabled: false })];
  Object.assign(openWindow('notes', { path: 'a.md', draft: 'once', name: '', readonly: false }) ?? {}, {
    x: 40,
    z: 300,
  });
  Object.assign(openWindow('chat', { sid: 's1' }) ?? {}, { minimized: true });
  openWindow('chat', { sid: 's2', forceNew: true });
  openWindow('chat', { forceNew: true });
  openWindow('off');
  openWindow('files', { ephemeral: true });
  openWindow('preview', { url: 'https://a.test' });
  openWindow('preview', { live: true, liveSid: 's1', streamId: 'x', fps: 2, dedupe: 'live:x' });
  stored({ windowLayout: snapshotWindowLayout() });
  // Emptied after the snapshot, so that every window found below was reopened from it.
  store.windows = [];

  expect(await restoreWindowLayout()).toBe(true);
  expect(store.windows).toMatchObject([
    { appId: 'chat', minimized: true, options: { sid: 's1' } },
    { appId: 'chat', options: { sid: 's2' } },
    { appId: 'preview', options: { live: true, liveSid: 's1', streamId: 'x', fps: 2 } },
    { appId: 'notes', x: 40, z: 300, restored: true },
  ]);
  const top = store.windows.at(-1);
  // `draft` is not among the kept options and the empty `name` is dropped, but `readonly: false`
  // survives, since only null, undefined and empty text are left out. `forceNew` is added by the
  // reopening.
  expect(top?.options).toEqual({ path: 'a.md', readonly: false, forceNew: true });
  expect(top?.id).toBe(store.keyFocusId);
});

test('an app of one window that the user opens before the windows are back stays the only one', async () => {
  store.apps = [listedApp('notes', { singleton: true })];
  openWindow('notes');
  openWindow('files');
  const layout = Promise.withResolvers<unknown>();
  vi.spyOn(osStorage, 'get').mockReturnValue(layout.promise);
  const windowLayout = snapshotWindowLayout();
  store.windows = [];

  // The restore is now waiting for the layout, so the window opened next counts as the user's own.
  const restoring = restoreWindowLayout();
  const early = openWindow('notes');
  layout.resolve(windowLayout);
  expect(await restoring).toBe(true);
  expect(store.windows.map(({ appId }) => appId)).toEqual(['notes', 'files']);
  // The same id shows that the user's window was kept and the saved entry skipped.
  expect(store.windows[0]?.id).toBe(early?.id);
});
