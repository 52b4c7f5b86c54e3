import type { Entry } from '../../../common/knowledge/entry.ts';
import type { TrashItem } from '../../../common/knowledge/records.ts';
import { daysBefore, nowIso } from '../../../common/time.ts';
import type { Assets } from './assets.ts';
import type { StoreCore } from './core.ts';
import type { Tree } from './tree.ts';

export interface Removal {
  id: string;
  /** The display path that the entry had. */
  path: string;
  trashed: boolean;
  /** The entry and all that was live below it. */
  removed: string[];
}

/** The SQL condition for the entries that the trash shows. */
export const IN_TRASH = 'trash_root IS NOT NULL AND trashed_at IS NOT NULL AND embedded = 0';

const OWNED_ROWS = [
  'entry_tags WHERE entry_id',
  'entry_links WHERE from_id',
  'revisions WHERE entry_id',
  'entry_bodies WHERE id',
  'entries WHERE id',
];

export type Trash = ReturnType<typeof createTrash>;

/** One removal trashes a whole subtree as a batch, which is restored and purged by the id of its root. */
export function createTrash(
  { database, db, t, mirror, reader }: StoreCore,
  tree: Tree,
  assets: Assets,
  retentionDays: number,
) {
  /** Deletes the entries and everything below them, live or trashed, for good. To be called in a transaction. */
  function hardDeleteEntries(ids: string[]): string[] {
    const doomed = new Set(ids);
    for (const id of doomed) {
      for (const child of db.column('SELECT id FROM entries WHERE parent_id = ?', id)) doomed.add(child);
      assets.removeAllOf(id);
      for (const rows of OWNED_ROWS) db.run(`DELETE FROM ${rows} = ?`, id);
      mirror.rowChanged(id);
    }
    return [...doomed];
  }

  /** Purges the batches that meet a condition, and counts those of their entries that the trash showed. */
  function purgeWhere(condition: string, ...params: string[]): number {
    return database.transaction(() => {
      const shown = db.count(`entries WHERE ${IN_TRASH}`);
      hardDeleteEntries(db.column(`SELECT id FROM entries WHERE trash_root IS NOT NULL AND ${condition}`, ...params));
      return shown - db.count(`entries WHERE ${IN_TRASH}`);
    });
  }

  const operations = {
    removeEntry(id: string, { trash = true } = {}): Removal {
      return database.transaction(() => {
        const { path } = reader.requireMeta(id);
        const removed = tree.subtreeEntryIds(id);
        if (trash) {
          const now = nowIso();
          for (const member of removed) {
            db.run('UPDATE entries SET trashed_at = ?, trash_root = ? WHERE id = ?', now, id, member);
            mirror.rowChanged(member);
          }
        } else {
          hardDeleteEntries([id]);
        }
        return { id, path, trashed: trash, removed };
      });
    },

    listTrash(): TrashItem[] {
      const shape = mirror.shape();
      const rows = db.all<Omit<TrashItem, 'key' | 'path'>>(
        `SELECT id, title, trashed_at AS trashedAt, size FROM entries WHERE ${IN_TRASH} ORDER BY trashed_at DESC, id`,
      );
      return rows.map(({ id, title, ...rest }) => ({ key: id, id, title, path: shape.entryPath(id), ...rest }));
    },

    /** Brings back a batch by its root, or one entry of it. `restored` names all that must be indexed again. */
    restoreTrash(key: string): { entry: Entry; path: string; restored: string[] } {
      return database.transaction(() => {
        const row = db.get<{ trash_root: string }>(
          'SELECT trash_root FROM entries WHERE id = ? AND trashed_at IS NOT NULL',
          key,
        );
        if (!row) throw new Error(t('knowledge.trashNotFound', { key }));
        const restored = db.column(
          `UPDATE entries SET trashed_at = NULL, trash_root = NULL, updated_at = ?
           WHERE ${row.trash_root === key ? 'trash_root' : 'id'} = ? RETURNING id`,
          nowIso(),
          key,
        );
        for (const id of restored) {
          db.run(
            `UPDATE entries AS e SET parent_id = '' WHERE id = ?
             AND NOT EXISTS (SELECT 1 FROM entries WHERE id = e.parent_id AND trashed_at IS NULL)`,
            id,
          );
          mirror.rowChanged(id);
        }
        const entry = reader.requireEntry(key);
        return { entry, path: entry.path, restored };
      });
    },

    /** Deletes the batch with this root for good; without a key, the whole trash. */
    purge: (key?: string): { purged: number } => ({
      purged: key ? purgeWhere('trash_root = ?', key) : purgeWhere('1'),
    }),

    purgeExpiredTrash(): number {
      const purged = retentionDays > 0 ? purgeWhere('trashed_at < ?', daysBefore(retentionDays)) : 0;
      assets.sweepBlobs();
      return purged;
    },
  };

  return { operations, hardDeleteEntries };
}
