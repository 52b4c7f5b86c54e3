import { closeFile, fileBytes, type IndexFile } from './files.ts';

/** No full-text `optimize` here: it rewrites the whole index, and would hold up every base of the worker. */
export function checkpoint(file: IndexFile): { fileBytes: number } {
  file.db.attempt('PRAGMA wal_checkpoint(TRUNCATE)');
  return { fileBytes: fileBytes(file) };
}

/** The operations of both roles. */
export const fileOps = {
  'db.open'(file: IndexFile) {
    const created = file.fresh;
    file.fresh = false;
    return { created, fileBytes: fileBytes(file) };
  },
  'db.close'({ path }: IndexFile) {
    closeFile(path);
    return true;
  },
  'db.housekeep': checkpoint,
  'db.stats': (file: IndexFile) => ({ fileBytes: fileBytes(file) }),
  'kv.get': ({ db }: IndexFile, { k }: { k: string }) => db.value('SELECT v FROM kv WHERE k = ?', k) ?? null,
  'kv.set'({ db }: IndexFile, { k, v = '' }: { k: string; v?: string | number }) {
    db.run('REPLACE INTO kv VALUES (?, ?)', k, String(v));
    return true;
  },
};

/** Each indexed entry with the content hash that it had. */
export const indexedIds = ({ db }: IndexFile) =>
  db.tuples<[string, string]>('SELECT id, content_hash FROM entry_index');
