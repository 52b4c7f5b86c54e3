// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { freshCore, listedApp } from '../../../test/support/browser/shell-core.ts';
import { normalizeMenuItems } from '../../core/context-menu/rows.ts';
import { store } from '../../core/store.ts';
import { closeDialog } from '../../services/dialogs/queue.ts';
import { osStorage } from '../../services/storage.ts';
import { uninstallApp } from '../properties/app-actions.ts';
import { appMenuItems } from './entries.ts';

/**
 * Set anew before each test, so that `sent` holds only the messages of the test at hand.
 */
let core: ReturnType<typeof freshCore>;

beforeEach(() => {
  core = freshCore();
  vi.spyOn(osStorage, 'set').mockResolvedValue();
  store.apps = [
    listedApp('files', { system: true, submittable: true }),
    listedApp('own', { source: 'app', dir: '/home/ada/.ostrel/apps/own' }),
    listedApp('mivo.bought', { source: 'mivo', dir: '/home/ada/.ostrel/apps/mivo.bought', enabled: false }),
  ];
});

// The icons stand for the entries, in menu order. 'files' is submittable but belongs to the
// system, so it gets no more than the unknown key does. 'own' is enabled and offers pause;
// 'mivo.bought' is disabled and offers play.
test.each([
  ['files', 'external pin doc info'],
  ['unknown', 'external pin doc info'],
  ['own', 'external pin doc ostrel mivo pause trash info'],
  ['mivo.bought', 'external pin doc play trash info'],
])('the menu of %s offers %s', (key, icons) => {
  // Normalizing comes first because the raw list also holds false and null for entries that do not
  // apply. Separators have no icon and drop out.
  expect(
    normalizeMenuItems(appMenuItems({ key }))
      .flatMap(({ icon }) => icon ?? [])
      .join(' '),
  ).toBe(icons);
});

test.each([
  ['own', 'app_remove', 'error', ['own']],
  ['mivo.bought', 'mivo_remove', 'mivo_removed', []],
] as const)('uninstalling %s sends %s, and the reply %s leaves its folder with %j', async (name, op, reply, items) => {
  store.folders = [{ id: 'f', name: 'Tools', items: [name], createdAt: 1, mtime: 1 }];
  // Not awaited yet: the promise settles only after the dialog is confirmed and the reply has
  // arrived, so waiting here would hang. A failed removal must leave the folder as it was.
  const done = uninstallApp(name);
  closeDialog(true);
  await vi.waitFor(() => expect(core.sent).toMatchObject([{ op, name }]));
  await core.replyToLast(reply, { message: 'It is in use' });
  await done;
  expect(store.folders).toMatchObject([{ items }]);
  expect(store.toasts).toMatchObject([
    reply === 'error' ? { type: 'error', body: 'It is in use' } : { type: 'success' },
  ]);
});
