// Attachments are kept once for each content, as `blobs/ab/cd/<sha-256>.<ext>`, and never change.
import { createHash } from 'node:crypto';
import { closeSync, openSync, readdirSync, readSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { tolerating } from '../../../common/errors.ts';
import { ensureDir } from '../../../platform/foundation/paths.ts';
import { pidAlive } from '../../../platform/foundation/process/liveness.ts';
import { genUlid } from '../../../platform/foundation/ulid.ts';

export interface BlobKey {
  blob: string;
  ext: string;
}

const BLOCK_BYTES = 1024 * 1024;

/** One for all files: a new one for each of an import's thousands would keep the garbage collector busy. */
let block: Buffer | undefined;

export function blobExt(name: string): string {
  return /.\.([a-z0-9]{1,10})$/s.exec(name.toLowerCase())?.[1] ?? '';
}

export function blobPath(baseDir: string, { blob, ext }: BlobKey): string {
  return join(baseDir, 'blobs', blob.slice(0, 2), blob.slice(2, 4), ext ? `${blob}.${ext}` : blob);
}

/** The blobs on disk, whether or not anything refers to them. */
export function listBlobFiles(baseDir: string): BlobKey[] {
  const read = () => readdirSync(join(baseDir, 'blobs'), { recursive: true, withFileTypes: true });
  return (tolerating(['ENOENT'], read) ?? []).flatMap(({ name }) => {
    const [, blob, ext = ''] = /^([0-9a-f]{64})(?:\.([a-z0-9]{1,10}))?$/.exec(name) ?? [];
    return blob ? [{ blob, ext }] : [];
  });
}

/** Hashes a file block by block; with `copyTo`, writes a copy there on the way. */
export function sha256File(file: string, copyTo?: string): { sha: string; size: number } {
  const hash = createHash('sha256');
  block ??= Buffer.allocUnsafe(BLOCK_BYTES);
  const source = openSync(file, 'r');
  let copy: number | undefined;
  try {
    if (copyTo) copy = openSync(copyTo, 'w');
    let size = 0;
    for (let read = readSync(source, block); read > 0; read = readSync(source, block)) {
      const bytes = block.subarray(0, read);
      hash.update(bytes);
      if (copy !== undefined) writeFileSync(copy, bytes);
      size += read;
    }
    return { sha: hash.digest('hex'), size };
  } finally {
    closeSync(source);
    if (copy !== undefined) closeSync(copy);
  }
}

/** A free name in the base's `tmp/`. It begins with the process id, which tells others whether it is still in use. */
export function tempFile(baseDir: string): string {
  const dir = join(baseDir, 'tmp');
  ensureDir(dir);
  return join(dir, `${process.pid}.${genUlid('t')}`);
}

export function removeAbandonedTempFiles(baseDir: string): void {
  const dir = join(baseDir, 'tmp');
  try {
    for (const name of readdirSync(dir)) {
      if (!pidAlive(name.split('.')[0])) rmSync(join(dir, name), { recursive: true, force: true });
    }
  } catch {
    // There is no such folder, or a file in it is still held open and will go next time.
  }
}
