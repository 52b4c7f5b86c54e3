// Files of the user's own computer, on their way into a base.

import { filesOfEntry, filesOfList, type ListedFile } from '../../../web/services/mounts/walk.ts';

/** The most files that one pick, or the folders of one drop, bring along. */
export const IMPORT_FILE_LIMIT = 400;

export interface CollectedFile {
  /** Its path from the chosen folder on, that folder's name included. */
  rel: string;
  read(): Promise<File>;
}

export interface Collected {
  files: CollectedFile[];
  /** How many there are beyond the limit. */
  omitted: number;
}

function createCollector(limit: number) {
  const collected: Collected = { files: [], omitted: 0 };
  return {
    collected,
    /** Skipped directories have no reader. */
    add([rel, read]: ListedFile): void {
      if (read && collected.files.length < limit) collected.files.push({ rel, read });
      else if (read) collected.omitted++;
    },
  };
}

/** What a file dialog gave, without hidden files and what programs made. */
export function collectPickedFiles(files: Iterable<File>, limit = IMPORT_FILE_LIMIT): Collected {
  const { collected, add } = createCollector(limit);
  for (const file of filesOfList(files, { visibleOnly: true })) add(file);
  return collected;
}

/** The files of dropped folders, up to the limit, and those that were dropped by themselves. */
export async function collectDroppedFiles(
  { files, dirs }: { files: readonly File[]; dirs: readonly FileSystemEntry[] },
  limit = IMPORT_FILE_LIMIT,
): Promise<Collected> {
  const { collected, add } = createCollector(limit);
  for (const dir of dirs) {
    for await (const file of filesOfEntry(dir, { visibleOnly: true })) add(file);
  }
  const loose = files.map((file): CollectedFile => ({ rel: file.name, read: async () => file }));
  return { ...collected, files: [...collected.files, ...loose] };
}

const cleanName = (name: string) =>
  // eslint-disable-next-line no-control-regex -- these are what file systems refuse
  name.replaceAll(/[\\/:*?"<>|\u0000-\u001f]/g, '_') || 'file';

/** Where a file's copy goes, so that it keeps its name beside others of the same name. */
export const uploadFolder = (top: string, rel: string): string =>
  [top, ...dropDirPath(rel).split('/').filter(Boolean).map(cleanName)].join('/');

/** A place in the workspace that no other file of this import has. `taken` holds their places in lower case. */
export function uniqueUploadDest(fileName: string, taken: Set<string>, folder = 'uploads'): string {
  const name = cleanName(fileName.split(/[\\/]/).at(-1) ?? '');
  const dot = name.lastIndexOf('.');
  const [stem, ext] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ''];
  let dest = `${folder}/${name}`;
  for (let count = 2; taken.has(dest.toLowerCase()); count++) dest = `${folder}/${stem}-${count}${ext}`;
  taken.add(dest.toLowerCase());
  return dest;
}

/** The folders of a relative path. */
export const dropDirPath = (rel: string) => rel.slice(0, Math.max(0, rel.lastIndexOf('/')));

/** A file's name without folders and extension. */
export function fileStem(path: string): string {
  const leaf = path.split(/[\\/]/).at(-1) ?? '';
  const dot = leaf.lastIndexOf('.');
  return dot > 0 ? leaf.slice(0, dot) : leaf;
}
