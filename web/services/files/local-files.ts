// Files and folders of the browser's machine, as they arrive by a drop or from a picker.

import type { MountSource, PickedDirectory } from '../mounts/walk.ts';

/** The pickers that only some browsers have. */
export const nativePickers: {
  showOpenFilePicker?(options: { multiple: boolean }): Promise<FileSystemFileHandle[]>;
  showDirectoryPicker?(): Promise<PickedDirectory>;
} & Window = window;

/** Has to run within the drop event: afterwards the browser empties the drop. */
export function splitLocalDrop(transfer: DataTransfer | null | undefined): { files: File[]; dirs: FileSystemEntry[] } {
  if (!transfer?.items?.length) return { files: [...(transfer?.files ?? [])], dirs: [] };

  const drop = { files: [] as File[], dirs: [] as FileSystemEntry[] };
  for (const item of [...transfer.items].filter(({ kind }) => kind === 'file')) {
    const [entry, file] = [item.webkitGetAsEntry?.(), item.getAsFile()];
    if (entry?.isDirectory) drop.dirs.push(entry);
    else if (file) drop.files.push(file);
  }
  return drop;
}

/** The folder's name, known before anything in it has been read. */
export function dirDropName({ handle, entry, files }: MountSource): string {
  return handle?.name || entry?.name || files?.[0]?.webkitRelativePath?.split('/').find(Boolean) || '';
}
