// The browser has three ways to hand over a directory. Each is walked for its names; no file is read yet.

/** The most keys that one mount holds. */
export const DIR_FILE_LIMIT = 600;

/** Build output and dependencies: listed, but not entered. The mounted directory itself may have any name. */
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

/** "<directory>/<path in it>" to the way to read that file. A skipped directory ends in "/" and has no reader. */
export type MountFiles = Map<string, (() => Promise<File>) | null>;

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
    await walkEntry(source.entry, '', files);
    return { name: source.entry.name, files };
  }
  const list = Array.from(source.files ?? []).filter((file) => !!file);
  walkFileList(list, files);
  return { name: segmentsOf(list[0]?.webkitRelativePath ?? '')[0] ?? '', files };
}

export function isFull(files: MountFiles): boolean {
  return files.size >= DIR_FILE_LIMIT;
}

function isDotName(name: string): boolean {
  return name === '.' || name === '..';
}

function segmentsOf(path: string): string[] {
  return path.split(/[/\\]/).filter(Boolean);
}

const isFileEntry = (entry: FileSystemEntry): entry is FileSystemFileEntry => entry.isFile;
const isDirectoryEntry = (entry: FileSystemEntry): entry is FileSystemDirectoryEntry => entry.isDirectory;

async function walkEntry(entry: FileSystemEntry, prefix: string, files: MountFiles): Promise<void> {
  if (isDotName(entry.name)) return;
  const key = prefix + entry.name;
  if (isFileEntry(entry)) {
    files.set(key, () => new Promise((resolve, reject) => entry.file(resolve, reject)));
  } else if (prefix && SKIP_DIRS.has(entry.name)) {
    files.set(`${key}/`, null);
  } else if (isDirectoryEntry(entry)) {
    for await (const child of childrenOf(entry)) {
      if (isFull(files)) return;
      await walkEntry(child, `${key}/`, files);
    }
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
    if (isDotName(child.name)) continue;
    const key = prefix + child.name;
    if (child.kind === 'file') files.set(key, () => child.getFile());
    else if (SKIP_DIRS.has(child.name)) files.set(`${key}/`, null);
    // One unreadable directory is no reason to go without all the others.
    else await walkHandle(child, `${key}/`, files).catch(() => {});
  }
}

function walkFileList(list: readonly File[], files: MountFiles): void {
  for (const file of list) {
    if (isFull(files)) return;
    const segments = segmentsOf(file.webkitRelativePath || file.name);
    const skipped = segments.slice(1, -1).some((directory) => SKIP_DIRS.has(directory));
    if (segments.length >= 2 && !skipped && !segments.some(isDotName)) files.set(segments.join('/'), async () => file);
  }
}
