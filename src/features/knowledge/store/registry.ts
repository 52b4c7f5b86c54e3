/*
 * Keeps a small SQLite database under the given root with one row for each base and a table of
 * settings. Opening it creates the directory, switches on the write-ahead log and runs the
 * migrations before any query. Trashing only stamps a row, so that a later put can revive the base
 * with its old place in the order.
 */
import { join } from 'node:path';
import { nowIso } from '../../../common/time.ts';
import { ensureDir } from '../../../platform/foundation/paths.ts';
import { migrate, openDatabase, useWriteAheadLog } from '../sqlite/connection.ts';

export const REGISTRY_FILE = 'registry.sqlite';

const MIGRATIONS = [
  `CREATE TABLE kbs (
     id TEXT PRIMARY KEY,
     title TEXT NOT NULL DEFAULT '',
     owner TEXT NOT NULL DEFAULT '',
     created_at TEXT NOT NULL DEFAULT '',
     updated_at TEXT NOT NULL DEFAULT '',
     trashed_at TEXT
   );
   CREATE TABLE settings (key TEXT PRIMARY KEY, value TEXT NOT NULL DEFAULT '')`,
];

interface Registration {
  id: string;
  title?: string;
  owner?: string;
  createdAt?: string;
  updatedAt?: string;
}

export type KbRegistry = ReturnType<typeof openKbRegistry>;

/** The list of all bases, and the few settings that concern none in particular. Each base's own file is the truth. */
export function openKbRegistry(root: string) {
  ensureDir(root);
  const db = openDatabase(join(root, REGISTRY_FILE), (opened) => {
    useWriteAheadLog(opened);
    migrate(opened, MIGRATIONS);
  });

  return {
    /** The live bases, oldest first. */
    ids: () => db.column('SELECT id FROM kbs WHERE trashed_at IS NULL ORDER BY created_at, id'),

    all: () =>
      db.records<{ id: string; title: string; trashed_at: string | null }>('SELECT id, title, trashed_at FROM kbs'),

    /** Registers, refreshes or revives a base. Its first owner and creation time stay. */
    put({ id, title = '', owner = '', createdAt, updatedAt }: Registration): void {
      const now = nowIso();
      // Owner and created_at are missing from the update part, so they count only on the first
      // insert. The title is always overwritten, with the empty string if none is given. An empty
      // time is replaced by the present one.
      db.run(
        `INSERT INTO kbs (id, title, owner, created_at, updated_at) VALUES (?, ?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET title = excluded.title, updated_at = excluded.updated_at, trashed_at = NULL`,
        [id, title, owner, createdAt || now, updatedAt || now],
      );
    },

    trash: (id: string) => void db.run('UPDATE kbs SET trashed_at = ? WHERE id = ?', nowIso(), id),
    // An unset key gives undefined, while a stored empty string comes back as such.
    get: (key: string) => db.value('SELECT value FROM settings WHERE key = ?', key),
    set: (key: string, value: string | number) =>
      void db.run('REPLACE INTO settings VALUES (?, ?)', key, String(value)),
    close: () => db.close(),
  };
}
