// Files of the user's own computer, on their way into a base.

import type { PickedFile } from './drag-payloads.ts';

/** The most files that one pick, or the folders of one drop, bring along. */
export const IMPORT_FILE_LIMIT = 400;

/** Folders that hold what programs made. */
const SKIP_DROP_DIRS: ReadonlySet<string> = new Set([
  '.git',
  'node_modules',
  '.venv',
  'venv',
  '__pycache__',
  'dist',
  'build',
  'out',
  '.next',
  '.cache',
  'target',
  'coverage',
]);

const isSkippedDir = (name: string) => name.startsWith('.') || SKIP_DROP_DIRS.has(name);

/** A place in the workspace that no other file of this import has. `taken` holds their places in lower case. */
export function uniqueUploadDest(fileName: string, taken: Set<string>): string {
  const leaf = fileName.split(/[\\/]/).at(-1) || 'file';
  // eslint-disable-next-line no-control-regex -- these are what file systems refuse
  const name = leaf.replaceAll(/[\\/:*?"<>|\u0000-\u001f]/g, '_');
  const dot = name.lastIndexOf('.');
  const [stem, ext] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ''];
  let dest = `uploads/${name}`;
  for (let count = 2; taken.has(dest.toLowerCase()); count++) dest = `uploads/${stem}-${count}${ext}`;
  taken.add(dest.toLowerCase());
  return dest;
}

/** What a file dialog gave, without hidden files and what programs made. */
export function collectPickedFiles(files: Iterable<File>, limit = IMPORT_FILE_LIMIT): PickedFile[] {
  const picked: PickedFile[] = [];
  for (const file of files) {
    if (picked.length >= limit) break;
    const segments = (file.webkitRelativePath || file.name).split(/[\\/]/).filter(Boolean);
    const name = segments.at(-1);
    if (!name || name.startsWith('.') || segments.slice(0, -1).some(isSkippedDir)) continue;
    picked.push({ file, rel: segments.join('/') });
  }
  return picked;
}

/** Adds the files of a dropped folder to `found`, which holds no more than `limit` in the end. */
export async function walkDroppedEntry(
  entry: FileSystemEntry | null,
  prefix: string,
  found: PickedFile[],
  limit = IMPORT_FILE_LIMIT,
): Promise<void> {
  if (!entry || entry.name.startsWith('.') || found.length >= limit) return;
  const rel = prefix + entry.name;
  if (isFile(entry)) {
    found.push({ file: await new Promise<File>((resolve, reject) => entry.file(resolve, reject)), rel });
    return;
  }
  // The folder that the user chose comes along whatever it is called.
  if (!isDirectory(entry) || (prefix && isSkippedDir(entry.name))) return;
  const reader = entry.createReader();
  const nextBatch = () => new Promise<FileSystemEntry[]>((resolve, reject) => reader.readEntries(resolve, reject));
  for (let batch = await nextBatch(); batch.length > 0 && found.length < limit; batch = await nextBatch()) {
    for (const child of batch) await walkDroppedEntry(child, `${rel}/`, found, limit);
  }
}

const isFile = (entry: FileSystemEntry): entry is FileSystemFileEntry => entry.isFile;
const isDirectory = (entry: FileSystemEntry): entry is FileSystemDirectoryEntry => entry.isDirectory;

/** The folders of a relative path. */
export const dropDirPath = (rel: string) => rel.slice(0, Math.max(0, rel.lastIndexOf('/')));

/** A file's name without folders and extension. */
export function fileStem(path: string): string {
  const leaf = path.split(/[\\/]/).at(-1) ?? '';
  const dot = leaf.lastIndexOf('.');
  return dot > 0 ? leaf.slice(0, dot) : leaf;
}
