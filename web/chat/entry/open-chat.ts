// The desktop's ways to begin a chat about something. Each opens a window with the things already attached.

import type { ComposeFile } from '../../../src/common/compose-refs.ts';
import { errorMessage } from '../../../src/common/errors.ts';
import { t } from '../../core/i18n/translate.ts';
import { serverIsLocal } from '../../core/server-is-local.ts';
import { openWindow } from '../../core/windows/open.ts';
import { pickDir } from '../../services/dialogs/pickers.ts';
import { nativePickers, splitLocalDrop } from '../../services/files/local-files.ts';
import { mountDirectory } from '../../services/mounts/mounts.ts';
import type { MountSource } from '../../services/mounts/walk.ts';
import { notifyError, notifyUnlessCancelled } from '../../services/notices/notify-error.ts';
import { notify } from '../../services/notices/notify.ts';
import { UploadCancelledError } from '../../services/uploads/raw-upload.ts';
import { uploadFile } from '../../services/uploads/upload.ts';
import { makeComposeFile, mountedFolderFile } from '../wire/compose-file.ts';
import { OSTREL_ENTRY_MIME, parseEntryDragData } from './drag-payloads.ts';
import { chatGuideForImage } from './guides.ts';

/** A workspace entry becomes a shortcut; the first local folder, or else all local files, open a chat. */
export async function desktopDropData(
  transfer: DataTransfer | null,
  addShortcut: (path: string, isDir: boolean) => unknown,
): Promise<void> {
  // An entry drag ends in this branch even when its payload gives no path, so it never goes on to
  // open a chat.
  if (transfer?.getData(OSTREL_ENTRY_MIME)) {
    const dragged = parseEntryDragData(transfer);
    if (dragged) addShortcut(dragged.path, dragged.dir === true);
    return;
  }
  // The transfer has to be read before the first await, since browsers empty it once the drop
  // event has been handled. If it holds a folder, files dropped beside it are left out.
  const { files, dirs } = splitLocalDrop(transfer);
  await (dirs[0] ? openDirChat({ entry: dirs[0] }) : openFilesChat(files));
}

/**
 * Uploads the files one after another and opens a single chat with those that arrived, in the
 * given order. A file that fails is reported and left out while the loop goes on; if none arrives,
 * no window opens.
 */
export async function openFilesChat(files: Iterable<File>): Promise<void> {
  const composeFiles: ComposeFile[] = [];
  for (const file of files) {
    try {
      const { path } = await uploadFile(file);
      composeFiles.push(makeComposeFile(path, file.name, file.size, 'upload', file.type.startsWith('image/')));
    } catch (error) {
      reportUploadFailure(error);
    }
  }
  if (composeFiles.length === 0) return;
  // Counts what arrived, not what was given: of three files with two failures one is left, so the
  // chat opens with an empty hint and `multiLead` false.
  const multiLead = composeFiles.length > 1;
  openWindow('chat', { composeFiles, composeHint: multiLead ? t('filesDraftLead') : '', multiLead });
}

/** An upload that the user cancelled is no failure. */
export function reportUploadFailure(error: unknown): void {
  if (!(error instanceof UploadCancelledError)) notify(t('uploadFailed'), errorMessage(error), { type: 'error' });
}

/**
 * Mounts the directory first, because the chat refers to it by the name that the mount was given.
 * A failed mount is reported and leaves `mount` without a value, so no window opens.
 */
export async function openDirChat(source: MountSource): Promise<void> {
  const mount = await mountDirectory(source).catch(notifyError);
  if (!mount) return;
  notify(t('dirMounted', { name: mount.name, count: mount.files.size }), '', { type: 'success' });
  openWindow('chat', { dirMount: mount.name, composeFiles: [mountedFolderFile(mount.name)] });
}

/**
 * Uses the browser's own picker where there is one, and otherwise a file input that is never added
 * to the page. With the input, the promise resolves right after the click, before anything has
 * been chosen; the change listener carries on from there.
 */
export async function pickFileChat(): Promise<void> {
  if (!nativePickers.showOpenFilePicker) {
    const input = Object.assign(document.createElement('input'), { type: 'file', multiple: true });
    input.addEventListener('change', () => void openFilesChat([...(input.files ?? [])]));
    input.click();
    return;
  }
  // A closed picker rejects, which leaves `handles` without a value and ends the function.
  const handles = await nativePickers.showOpenFilePicker({ multiple: true }).catch(notifyUnlessCancelled);
  // `Promise.all` keeps the order of the handles, but a single one that can't give its file
  // rejects them all, and then nothing is uploaded.
  if (handles) await Promise.all(handles.map((handle) => handle.getFile())).then(openFilesChat, notifyError);
}

/** On a local server the chat works in the chosen folder itself; a remote one can only borrow it from the browser. */
export async function pickDirChat(): Promise<void> {
  // Only the path goes to the new window here; nothing is mounted, unlike in the branch below.
  if (serverIsLocal()) {
    const chosen = await pickDir({ title: t('workspacePickTitle') });
    if (chosen) openWindow('chat', { workspacePath: chosen.path });
  } else if (nativePickers.showDirectoryPicker) {
    const handle = await nativePickers.showDirectoryPicker().catch(notifyUnlessCancelled);
    if (handle) await openDirChat({ handle });
  } else {
    notifyError(t('dirPickUnsupported'));
  }
}

/** Hands one workspace file to the agent. */
export function openAskOstrelChat(path: string, name?: string, size?: number): void {
  // For a path that is no image the guide is an empty object, so the options get no `composeHint`
  // at all.
  openWindow('chat', { composeFiles: [makeComposeFile(path, name, size, 'ask')], ...chatGuideForImage(path) });
}
