// Local files and folders on their way into the composer. Files are uploaded by the host; folders are mounted.

import { type EmitFn, watch } from 'vue';
import type { ComposeFile } from '../../../src/common/compose-refs.ts';
import { fileNameOf } from '../../../src/common/ref-markers.ts';
import { openCtxMenu } from '../../core/context-menu/context-menu.ts';
import { t } from '../../core/i18n/translate.ts';
import { mountsApi } from '../../services/mounts/mounts.ts';
import type { MountSource } from '../../services/mounts/walk.ts';
import { notifyError, notifyUnlessCancelled } from '../../services/notices/notify-error.ts';
import { dirDropName, nativePickers, splitLocalDrop } from '../../services/files/local-files.ts';
import { dirChipPath, mountedFolderFile } from '../wire/compose-file.ts';
import type { ComposerEvents, ComposerProps } from './contract.ts';

/**
 * Turns drops, pastes, chosen files and picked folders into uploads or mounts. Folders from a
 * drop, the native picker or the input meet in `mountSource`, which mounts them, updates the list
 * and then tells the session and the host. No list is held here: `files()` reads the prop and
 * changes leave as `update:files`, so a later step builds on what the host has passed back by
 * then.
 */
type Files = readonly ComposeFile[];

/**
 * Matches by mount name or by chip path, so an entry without `mount` is still recognised. A plain
 * file with the same path does not count.
 */
const isFolder = (name: string) => (file: ComposeFile) =>
  file.dir && (file.mount === name || file.path === dirChipPath(name));

/**
 * An empty or already listed name adds nothing, but the result is a new array even then.
 */
export function withDirChip(files: Files, name: string): ComposeFile[] {
  return name && !files.some(isFolder(name)) ? [...files, mountedFolderFile(name)] : [...files];
}

export function withoutDirChip(files: Files, name: string): ComposeFile[] {
  return files.filter((file) => !isFolder(name)(file));
}

interface Surface {
  fileInput(): HTMLInputElement | null;
  dirInput(): HTMLInputElement | null;
  focus(): void;
}

export function useAttachments(props: ComposerProps, emit: EmitFn<ComposerEvents>, surface: Surface) {
  const files = () => props.files ?? [];
  const accepts = () => props.attach && !props.disabled;

  /** The chip shows at once, since a large folder takes a while to read, and goes again if that fails. */
  async function mountSource(source: MountSource): Promise<void> {
    const guess = dirDropName(source);
    // False when the folder is already listed, so that a failed second mount does not take away
    // the chip that was there before.
    const optimistic = guess !== '' && !files().some(isFolder(guess));
    // Reads the list when called, not when defined, so files added during a slow mount are kept.
    const withoutGuess = () => (optimistic ? withoutDirChip(files(), guess) : [...files()]);
    if (optimistic) emit('update:files', withDirChip(files(), guess));
    try {
      const name = (await mountsApi.mount(source))?.name ?? guess;
      if (!mountsApi.has(name)) throw new Error(t('dirMountFailed'));
      // The mount may come back under another name. With a guess of `docs` and a result of
      // `docs-2`, the `docs` chip goes and `docs-2` is added; when the names agree, the chip
      // already listed is not doubled.
      emit('update:files', withDirChip(name === guess ? files() : withoutGuess(), name));
      // Without a session this step is left to the watcher below, which runs once the id arrives.
      if (props.sessionId) await mountsApi.attach(props.sessionId, name);
      await props.onDir?.(name);
      surface.focus();
    } catch (error) {
      if (optimistic) emit('update:files', withoutGuess());
      notifyUnlessCancelled(error);
    }
  }

  async function ingestDrop(transfer: DataTransfer | null): Promise<boolean> {
    if (!accepts()) return false;
    // Must run before the first `await`: the browser lets a drop's data be read only while its
    // event is being handled.
    const dropped = splitLocalDrop(transfer);
    if (dropped.files.length > 0) await props.upload?.(dropped.files);
    // One folder at a time, since each mount derives its new list from the current one.
    // `mountSource` reports its own failures, so a folder that fails does not hold up the next.
    for (const entry of dropped.dirs) await mountSource({ entry });
    return dropped.files.length + dropped.dirs.length > 0;
  }

  /** Drags without local files, such as apps and knowledge entries, are the host's. */
  const takes = (event: DragEvent) => accepts() && event.dataTransfer?.types.includes('Files');

  function onDragOver(event: DragEvent): void {
    // Browsers refuse a drop unless the dragover event is cancelled.
    if (takes(event)) event.preventDefault();
  }

  function onDrop(event: DragEvent): void {
    if (!takes(event)) return;
    event.preventDefault();
    event.stopPropagation();
    emit('drop-handled');
    void ingestDrop(event.dataTransfer);
  }

  function takePasted(pasted: File[]): void {
    if (props.attach && props.upload) props.upload(pasted);
    else emit('paste-files', pasted);
  }

  function pickFile(): void {
    if (!props.disabled) surface.fileInput()?.click();
  }

  function pickFolder(): void {
    if (props.disabled) return;
    const input = surface.dirInput();
    if (nativePickers.showDirectoryPicker) {
      // The second argument handles only the picker's own rejection, such as a dismissed dialog;
      // errors in mounting are dealt with inside `mountSource`.
      nativePickers.showDirectoryPicker().then((handle) => mountSource({ handle }), notifyUnlessCancelled);
    } else if (input) input.click();
    else notifyError(t('dirPickUnsupported'));
  }

  function openAttachMenu(event: MouseEvent): void {
    if (!(event.currentTarget instanceof Element)) return;
    const { top, left } = event.currentTarget.getBoundingClientRect();
    const items = [
      { icon: 'file', label: t('attachPickFile'), fn: pickFile, gesture: true },
      { icon: 'folder', label: t('attachPickFolder'), fn: pickFolder, gesture: true },
    ];
    openCtxMenu(event, items, { above: top, x: left });
  }

  function onFilesChosen(): void {
    const chosen = takeChosen(surface.fileInput());
    if (chosen.length > 0) props.upload?.(chosen);
  }

  function onFolderChosen(): void {
    const chosen = takeChosen(surface.dirInput());
    if (chosen.length > 0) void mountSource({ files: chosen });
  }

  // A folder may have been attached before the session existed.
  watch(
    () => props.sessionId,
    (sid) => {
      if (!sid || !props.attach) return;
      for (const { dir, mount, path } of files()) if (dir) void mountsApi.attach(sid, mount || fileNameOf(path));
    },
  );

  return {
    mountSource,
    ingestDrop,
    pickFile,
    pickFolder,
    takePasted,
    onDragOver,
    onDrop,
    openAttachMenu,
    onFilesChosen,
    onFolderChosen,
  };
}

/** Empties the input, so that the same file can be chosen again. */
function takeChosen(input: HTMLInputElement | null): File[] {
  // Copied before the reset, because clearing the value also empties the input's file list.
  const chosen = [...(input?.files ?? [])];
  if (input) input.value = '';
  return chosen;
}
