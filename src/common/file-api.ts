// What `/api/files` answers. Every `path` is in the browser's form: relative to the workspace, below `DATA_ROOT`,
// absolute, or `COMPUTER_ROOT`; always with forward slashes.

/** Stands for the data root wherever that lies; it is not a path in the home directory. */
export const DATA_ROOT = '~/.ostrel';

/** The drives on Windows, the entries of "/" elsewhere. It can only be listed. */
export const COMPUTER_ROOT = '@computer';

/** A link is described by what it points to. */
export interface FileEntry {
  name: string;
  dir: boolean;
  /** 0 for a directory. */
  size: number;
  mtime: number;
  /** Absent for a drive. */
  link?: boolean;
  linkTarget?: string;
}

export interface FileListing {
  path: string;
  dir: true;
  /** Directories first, then by name. */
  entries: FileEntry[];
  /** The directory was reached through a link that leaves its root, so nothing in it can be changed. */
  viaSymlink?: true;
  symlinkTarget?: string;
}

export interface FileStat extends FileEntry {
  path: string;
  abs: string;
  /** For a directory, the bytes of the visible files directly in it. */
  size: number;
  birthtime: number;
}

export interface FileInfo extends Omit<FileEntry, 'link' | 'linkTarget'> {
  path: string;
  abs: string;
  /** "folder", the extension in lower case, or "file". */
  kind: string;
  /** The rest is given for a directory, and counts its whole tree. */
  folders?: number;
  files?: number;
  totalSize?: number;
  truncated?: true;
}

export interface FileSearchMatch extends FileEntry {
  path: string;
}

export interface FileSearchCounts {
  /** The limit ended the walk; ask again with a larger `skip` for more. */
  truncated: boolean;
  scanned: number;
  matches: number;
  skipped: number;
}

/** One line of a search's answer. */
export type FileSearchLine =
  | { type: 'match'; entry: FileSearchMatch }
  | ({ type: 'done'; aborted?: true } & FileSearchCounts)
  | { type: 'error'; message: string };

/** Whether content that is about to be uploaded is there already. */
export type UploadCheck = { match: true; path: string } | { match: false };

/** The two segments that open a directory to the preview route. */
export interface SignedScope {
  scope: string;
  sign: string;
}

export interface FileChanged {
  ok: true;
  path: string;
}

export interface FileWritten extends FileChanged {
  /** Of the file after the write. */
  size: number;
}
