// What can be done with the file or directory behind a shortcut.

import { asText } from '../../../src/common/json.ts';
import { bus } from '../../core/bus.ts';
import { t } from '../../core/i18n/translate.ts';
import type { FileShortcut } from '../../core/records/desktop.ts';
import { store } from '../../core/store.ts';
import { openWindow } from '../../core/windows/open.ts';
import { osConfirm, osPrompt } from '../../services/dialogs/dialogs.ts';
import { fileUrl } from '../../services/files/file-urls.ts';
import { statBrowserPath } from '../../services/files/stat.ts';
import { notifyError } from '../../services/notices/notify-error.ts';
import { fetchServer, jsonRecord, responseError } from '../../widgets/failed-response.ts';
import { fileGlyph } from '../../widgets/icons/file-glyph.ts';
import { baseName } from '../icons/items.ts';
import { removeFileShortcut, updateFileShortcut } from './shortcuts.ts';

type Action = (shortcut: FileShortcut) => Promise<void>;

/**
 * Turns a rejection into a notice. The returned promise then resolves, so a caller cannot tell
 * failure from success.
 */
function reportingFailure(action: Action): Action {
  return (shortcut) => action(shortcut).catch(notifyError);
}

async function offerRemoveGoneShortcut({ id, path }: FileShortcut): Promise<void> {
  if (await osConfirm(t('fileShortcutGonePrompt', { name: baseName(path) }))) removeFileShortcut(id);
}

/** The server's answer, or null when the target is gone. */
async function changeTarget(path: string, request: RequestInit): Promise<Response | null> {
  const response = await fetchServer(fileUrl(path), request);
  // Gone is an answer of its own, not an error, so that each caller can decide what it means.
  // Other failures throw.
  if (response.status === 404) return null;
  if (!response.ok) throw await responseError(response, response.statusText);
  return response;
}

/**
 * A stat that fails rejects and becomes a notice; only an answer without data counts as gone and
 * leads to the offer to remove the icon.
 */
export const openFileShortcut = reportingFailure(async (shortcut) => {
  const { id, path } = shortcut;
  const { data } = await statBrowserPath(path);
  if (!data) return offerRemoveGoneShortcut(shortcut);
  // The path may by now hold a directory where a file was, or the reverse, so the record is
  // corrected before opening.
  if (data.dir !== shortcut.dir) updateFileShortcut(id, { dir: data.dir });

  if (data.dir) openWindow('files', { path });
  else if (/\.txt$/i.test(path)) openWindow('notepad', { path });
  else openWindow('preview', { path, name: baseName(path), dedupe: path });
});

export const renameShortcutTarget = reportingFailure(async (shortcut) => {
  const { path } = shortcut;
  const name = (await osPrompt(t('fileRenamePrompt'), baseName(path)))?.trim();
  // Cancelled, blank and unchanged names end quietly. A slash would make the rename a move to
  // another directory.
  if (!name || name === baseName(path) || name.includes('/')) return;

  // Keeps everything up to the last slash: '/docs/a.txt' renamed to 'b.txt' gives '/docs/b.txt'. A
  // path without a slash becomes the bare name.
  const to = path.slice(0, path.lastIndexOf('/') + 1) + name;
  const headers = { 'Content-Type': 'application/json' };
  const response = await changeTarget(path, { method: 'PATCH', headers, body: JSON.stringify({ to }) });
  if (!response) return offerRemoveGoneShortcut(shortcut);

  // The path that the server reports wins over the one asked for.
  const renamed = { path: asText((await jsonRecord(response)).path) || to };
  // The shortcut's record is not changed here; the event carries the old and new paths for
  // whatever still holds the old one.
  bus.emit('files:moved', { from: path, to: renamed.path });
  bus.emit('files:changed', renamed);
});

export const deleteShortcutTarget = reportingFailure(async ({ id, path }) => {
  if (!(await osConfirm(t('fileDeleteConfirm', { name: baseName(path) })))) return;
  // A target that is already gone counts as deleted, so the null is ignored. Any other failure
  // throws and leaves the icon in place.
  await changeTarget(path, { method: 'DELETE' });
  removeFileShortcut(id);
  bus.emit('files:changed', { path });
});

/** When the server cannot say more, the panel shows what the shortcut itself knows. */
export async function openFileProps({ path, dir }: FileShortcut): Promise<void> {
  // A failed stat still opens the panel, with size and time at 0 and the target not marked as
  // missing.
  const stat = await statBrowserPath(path).catch(() => null);
  const title = baseName(path);
  const glyph = fileGlyph(title, dir);
  store.appProps = {
    kind: 'file',
    id: path,
    title,
    icon: '',
    logoUrl: '',
    svgIcon: glyph.icon,
    svgTint: glyph.tint,
    dir: path,
    isDir: stat?.data?.dir ?? dir,
    missing: stat?.missing ?? false,
    size: stat?.data?.size ?? 0,
    mtime: stat?.data?.mtime ?? 0,
  };
}
