import { existsSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import type { AssetFile } from '../../../common/knowledge/records.ts';
import { DAY_MS, nowIso } from '../../../common/time.ts';
import { sha256Hex } from '../../../platform/foundation/digest.ts';
import { ensureDir } from '../../../platform/foundation/paths.ts';
import { blobExt, type BlobKey, blobPath, listBlobFiles, sha256File, tempFile } from './blob-files.ts';
import type { StoreCore } from './core.ts';

/** Bytes, text, or a file to copy. */
export type AssetContent = Uint8Array | string | { path: string };

/** How long a blob that nothing refers to is kept. */
export const BLOB_GRACE_MS = DAY_MS;

function writeDraft(draft: string, content: AssetContent): { sha: string; size: number } {
  if (typeof content === 'object' && 'path' in content) return sha256File(content.path, draft);
  writeFileSync(draft, content);
  return { sha: sha256Hex(content), size: Buffer.byteLength(content) };
}

export type Assets = ReturnType<typeof createAssets>;

export function createAssets({ database, db, t, reader }: StoreCore, dir: string) {
  const blobOf = (id: string, name: string) =>
    db.get<BlobKey>('SELECT blob, ext FROM attachments WHERE entry_id = ? AND name = ?', id, name);
  const isReferenced = ({ blob, ext }: BlobKey) => db.has('attachments WHERE blob = ? AND ext = ?', blob, ext);

  function safeAssetName(given: string): string {
    const name = basename(given).replace(/[\u0000-\u001f]/g, '');
    if (name === '' || name === '.' || name === '..') throw new Error(t('knowledge.badAssetName'));
    return name;
  }

  function markBlobMaybeOrphan(key: BlobKey, since = nowIso()): void {
    if (!isReferenced(key)) db.run('INSERT OR IGNORE INTO blob_gc VALUES (?, ?, ?)', key.blob, key.ext, since);
  }

  const operations = {
    /** Gives the path of the blob. The file is in place before any row refers to it. */
    putAsset(id: string, givenName: string, content: AssetContent): string {
      reader.requireLive(id);
      const name = safeAssetName(givenName);
      const draft = tempFile(dir);
      try {
        const { sha, size } = writeDraft(draft, content);
        const key = { blob: sha, ext: blobExt(name) };
        const path = blobPath(dir, key);
        database.transaction(() => {
          // Under the write lock, so that no sweep can delete the file between this test and the new row.
          if (!existsSync(path)) {
            ensureDir(dirname(path));
            renameSync(draft, path);
          }
          const replaced = blobOf(id, name);
          db.run(
            `INSERT INTO attachments (entry_id, name, blob, ext, size, created_at) VALUES (?, ?, ?, ?, ?, ?)
             ON CONFLICT DO UPDATE SET blob = excluded.blob, ext = excluded.ext, size = excluded.size`,
            [id, name, key.blob, key.ext, size, nowIso()],
          );
          if (replaced) markBlobMaybeOrphan(replaced);
          database.markChanged();
        });
        return path;
      } finally {
        rmSync(draft, { force: true });
      }
    },

    /** The path of the blob, when its file is there. */
    getAsset(id: string, name: string): string | null {
      const key = blobOf(id, name);
      const path = key && blobPath(dir, key);
      return path && existsSync(path) ? path : null;
    },

    listAssets(id: string): AssetFile[] {
      const rows = db.all<BlobKey & { name: string; size: number }>(
        'SELECT name, size, blob, ext FROM attachments WHERE entry_id = ? ORDER BY created_at, name',
        id,
      );
      return rows.map((row) => ({ name: row.name, size: row.size, path: blobPath(dir, row), blob: row.blob }));
    },

    /** False when the new name is taken or the old one does not exist. */
    renameAsset(id: string, oldName: string, newName: string): boolean {
      const [from, to] = [safeAssetName(oldName), safeAssetName(newName)];
      if (from === to) return true;
      if (!db.run('UPDATE OR IGNORE attachments SET name = ? WHERE entry_id = ? AND name = ?', to, id, from))
        return false;
      database.markChanged();
      return true;
    },
  };

  return {
    operations,

    /** To be called in a transaction. */
    removeAllOf(id: string): void {
      for (const key of db.all<BlobKey>('DELETE FROM attachments WHERE entry_id = ? RETURNING blob, ext', id)) {
        markBlobMaybeOrphan(key);
      }
    },

    /** Deletes the blobs whose grace is over, also those that an interrupted write left without a row. */
    sweepBlobs(): void {
      const strays = listBlobFiles(dir).filter((key) => !isReferenced(key));
      database.transaction(() => {
        for (const key of strays) {
          markBlobMaybeOrphan(key, statSync(blobPath(dir, key), { throwIfNoEntry: false })?.mtime.toISOString());
        }
        for (const row of db.all<BlobKey & { since: string }>('SELECT * FROM blob_gc')) {
          if (!isReferenced(row)) {
            if (Date.now() - Date.parse(row.since) < BLOB_GRACE_MS) continue;
            rmSync(blobPath(dir, row), { force: true });
          }
          db.run('DELETE FROM blob_gc WHERE blob = ? AND ext = ?', row.blob, row.ext);
        }
      });
    },
  };
}
