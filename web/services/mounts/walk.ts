// The browser has three ways to hand over a directory. Each is walked for its names; no file is read yet.

/** The most keys that one mount holds. */
export const DIR_FILE_LIMIT = 600;

/** Build output and dependencies: listed, but not entered. The chosen directory itself may have any name. */
export const SKIP_DIRS: ReadonlySet<string> = new Set([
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

/** "<directory>/<path in it>" and the way to read that file. A skipped directory ends in "/" and has no reader. */
export type ListedFile = readonly [path: string, read: (() => Promise<File>) | null];
export type MountFiles = Map<string, ListedFile[1]>;

interface WalkOptions {
  /** Leaves out all whose names begin with a dot. */
  visibleOnly?: boolean;
}

/** The permission calls are not standard, and not in every browser. */
export type PickedDirectory = FileSystemDirectoryHandle &
  Partial<Record<'queryPermission' | 'requestPermission', (access: { mode: 'read' }) => Promise<PermissionState>>>;

/** A dropped directory, one from the directory picker, or the files of a directory input. */
export interface MountSource {
  entry?: FileSystemEntry;
  handle?: PickedDirectory;
  files?: ArrayLike<File | null | undefined>;
}

/** The directory's name, which is empty when it has none, and its files. */
export async function walkSource(source: MountSource): Promise<{ name: string; files: MountFiles }> {
  const files: MountFiles = new Map();
  if (source.handle) {
    await ensureDirRead(source.handle);
    await walkHandle(source.handle, `${source.handle.name}/`, files);
    return { name: source.handle.name, files };
  }
  if (source.entry) {
    for await (const [path, read] of filesOfEntry(source.entry)) {
      files.set(path, read);
      if (isFull(files)) break;
    }
    return { name: source.entry.name, files };
  }
  const list = Array.from(source.files ?? []).filter((file) => !!file);
  for (const [path, read] of filesOfList(list)) {
    if (isFull(files)) break;
    if (path.includes('/')) files.set(path, read);
  }
  return { name: segmentsOf(list[0]?.webkitRelativePath ?? '')[0] ?? '', files };
}

export function isFull(files: MountFiles): boolean {
  return files.size >= DIR_FILE_LIMIT;
}

function isLeftOut(name: string, { visibleOnly = false }: WalkOptions): boolean {
  return visibleOnly ? name.startsWith('.') : name === '.' || name === '..';
}

function segmentsOf(path: string): string[] {
  return path.split(/[/\\]/).filter(Boolean);
}

const isFileEntry = (entry: FileSystemEntry): entry is FileSystemFileEntry => entry.isFile;
const isDirectoryEntry = (entry: FileSystemEntry): entry is FileSystemDirectoryEntry => entry.isDirectory;

const readerOf = (entry: FileSystemFileEntry) => () =>
  new Promise<File>((resolve, reject) => entry.file(resolve, reject));

/** All that lies in a dropped directory, or a dropped file by itself. */
export async function* filesOfEntry(
  entry: FileSystemEntry,
  options: WalkOptions = {},
  prefix = '',
): AsyncGenerator<ListedFile> {
  if (isLeftOut(entry.name, options)) return;
  const path = prefix + entry.name;
  if (isFileEntry(entry)) yield [path, readerOf(entry)];
  else if (prefix && SKIP_DIRS.has(entry.name)) yield [`${path}/`, null];
  else if (isDirectoryEntry(entry)) {
    for await (const child of childrenOf(entry)) yield* filesOfEntry(child, options, `${path}/`);
  }
}

/** Everything below a dropped directory, with the names that lead there. A directory comes before what is in it. */
export async function* entriesBelow(
  directory: FileSystemEntry,
  above: readonly string[] = [],
): AsyncGenerator<{ names: readonly string[]; read: ListedFile[1] }> {
  if (!isDirectoryEntry(directory)) return;
  for await (const child of childrenOf(directory)) {
    const names = [...above, child.name];
    yield { names, read: isFileEntry(child) ? readerOf(child) : null };
    yield* entriesBelow(child, names);
  }
}

/** The browser gives about a hundred children at a time, and an empty batch at the end. */
async function* childrenOf(directory: FileSystemDirectoryEntry): AsyncGenerator<FileSystemEntry> {
  const reader = directory.createReader();
  for (;;) {
    const batch = await new Promise<FileSystemEntry[]>((resolve, reject) => reader.readEntries(resolve, reject));
    if (batch.length === 0) return;
    yield* batch;
  }
}

async function ensureDirRead(handle: PickedDirectory): Promise<void> {
  try {
    if ((await handle.queryPermission?.({ mode: 'read' })) === 'denied') {
      await handle.requestPermission?.({ mode: 'read' });
    }
  } catch {
    // A picker that has only just closed can still report a refusal. The walk will show what can be read.
  }
}

async function walkHandle(directory: FileSystemDirectoryHandle, prefix: string, files: MountFiles): Promise<void> {
  for await (const child of directory.values()) {
    if (isFull(files)) return;
    if (isLeftOut(child.name, {})) continue;
    const key = prefix + child.name;
    if (child.kind === 'file') files.set(key, () => child.getFile());
    else if (SKIP_DIRS.has(child.name)) files.set(`${key}/`, null);
    // One unreadable directory is no reason to go without all the others.
    else await walkHandle(child, `${key}/`, files).catch(() => {});
  }
}

/** What a file dialog gave: the files of a directory, or files by themselves. */
export function* filesOfList(list: Iterable<File>, options: WalkOptions = {}): Generator<ListedFile> {
  for (const file of list) {
    const segments = segmentsOf(file.webkitRelativePath || file.name);
    const isSkipped = segments.slice(1, -1).some((directory) => SKIP_DIRS.has(directory));
    if (segments.length === 0 || isSkipped || segments.some((name) => isLeftOut(name, options))) continue;
    yield [segments.join('/'), async () => file];
  }
}
