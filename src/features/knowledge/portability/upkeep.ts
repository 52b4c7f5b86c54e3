// Backup and check. Both only read the base, so it may be in use meanwhile.
import { cpSync, existsSync, mkdirSync, statSync } from 'node:fs';
import { basename, join, posix } from 'node:path';
import { walkFiles } from '../connectors/walk-files.ts';
import { Connection } from '../sqlite/connection.ts';
import { type BlobKey, blobPath } from '../store/blob-files.ts';
import { KB_STORE_FILE } from '../store/schema.ts';

function reading<T>(kbDir: string, read: (db: Connection) => T): T {
  const file = join(kbDir, KB_STORE_FILE);
  if (!existsSync(file)) throw new Error(`kb.sqlite not found: ${file}`);
  const db = new Connection(file, { readOnly: true });
  try {
    return read(db);
  } finally {
    db.close();
  }
}

const blobFiles = (dir: string) => [...walkFiles(join(dir, 'blobs'))];

/** Gives the path of the copy. One of the file and its log would not be consistent while others write. */
export function copyDatabase(kbDir: string, out: string): string {
  const target = join(out, KB_STORE_FILE);
  reading(kbDir, (db) => db.run('VACUUM INTO ?', target));
  return target;
}

/** Copies the database and the attachments; indexes and statistics are left out. */
export function backupKb({ kbDir, out }: { kbDir: string; out: string }) {
  const target = join(out, KB_STORE_FILE);
  if (existsSync(target)) throw new Error(`backup target exists: ${target}`);
  mkdirSync(out, { recursive: true });
  copyDatabase(kbDir, out);
  if (existsSync(join(kbDir, 'blobs'))) cpSync(join(kbDir, 'blobs'), join(out, 'blobs'), { recursive: true });
  return { path: out, bytes: statSync(target).size, blobs: blobFiles(out).length };
}

export function checkKb(kbDir: string) {
  const pathOf = (key: BlobKey) => blobPath(kbDir, key);
  return reading(kbDir, (db) => {
    const integrity = db.column('PRAGMA integrity_check');
    // Listed before the rows are read, so that a file attached in between is no orphan.
    const onDisk = blobFiles(kbDir);
    const attachments = db.all<BlobKey & { entryId: string; name: string }>(
      'SELECT entry_id AS entryId, name, blob, ext FROM attachments',
    );
    const referenced = new Set(
      [...attachments, ...db.all<BlobKey>('SELECT blob, ext FROM blob_gc')].map((key) => basename(pathOf(key))),
    );
    const problems = {
      orphanBlobs: onDisk.filter((file) => !referenced.has(posix.basename(file))).map((file) => `blobs/${file}`),
      missingBlobs: attachments
        .filter((row) => !existsSync(pathOf(row)))
        .map((row) => ({ entryId: row.entryId, name: row.name, blob: basename(pathOf(row)) })),
      badParents: db.records<{ kind: 'entry'; id: string; parentId: string }>(
        `SELECT 'entry' AS kind, id, parent_id AS parentId FROM entries
         WHERE parent_id <> '' AND parent_id NOT IN (SELECT id FROM entries)`,
      ),
    };
    const ok = integrity.join() === 'ok' && Object.values(problems).every((list) => list.length === 0);
    return { ok, integrity, ...problems };
  });
}

/** The bytes of all the files of a base. */
export function dirSize(dir: string): number {
  return [...walkFiles(dir)].reduce(
    (sum, file) => sum + (statSync(join(dir, file), { throwIfNoEntry: false })?.size ?? 0),
    0,
  );
}
