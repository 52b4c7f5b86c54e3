// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { freshCore, listedApp } from '../../../test/support/browser/shell-core.ts';
import { store } from '../../core/store.ts';
import { resolveAppChip, setAppDragData } from './app-drag.ts';
import { parseAppDragData, setEntryDrag } from './drag-payloads.ts';
import { desktopDropData } from './open-chat.ts';

test('an app travels with its current facts, and a desktop folder not at all', () => {
  freshCore();
  store.apps = [listedApp('notes', { title: 'Notes', dir: '/apps/notes' })];
  const transfer = new DataTransfer();
  // The folder is refused before anything is written, so the transfer stays empty and parsing it
  // gives null as well.
  expect([setAppDragData(transfer, { key: 'folder:1' }), parseAppDragData(transfer)]).toEqual([null, null]);

  // The tile's own title loses to the one in the app list.
  setAppDragData(transfer, { app: { key: 'notes', title: 'Stale' } });
  expect(parseAppDragData(transfer)).toMatchObject({ key: 'notes', title: 'Notes', kind: 'user' });
  // For a stored chip it is the other way round: its title wins. The directory '-' counts as none,
  // so the listed one fills it.
  expect(resolveAppChip({ key: 'notes', title: 'Old', dir: '-' })).toMatchObject({ title: 'Old', dir: '/apps/notes' });
});

test('a workspace entry dropped on the desktop becomes a shortcut', async () => {
  const [transfer, addShortcut] = [new DataTransfer(), vi.fn()];
  // Without a `mount` the payload derives one from the path, but the drop hands on only the path
  // and the directory flag.
  setEntryDrag(transfer, { path: 'mounts/src', dir: true });
  await desktopDropData(transfer, addShortcut);
  expect(addShortcut).toHaveBeenCalledWith('mounts/src', true);
});
