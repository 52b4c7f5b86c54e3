import { copyFileSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { walkFiles } from '../connectors/walk-files.ts';
import { StoreDatabase, writeConfigRows } from '../store/database.ts';
import { copyDatabase } from './upkeep.ts';

function copyBlobs(from: string, to: string): void {
  for (const file of walkFiles(join(from, 'blobs'))) {
    const target = join(to, 'blobs', file);
    mkdirSync(dirname(target), { recursive: true });
    copyFileSync(join(from, 'blobs', file), target);
  }
}

/**
 * Replaces all that a base holds, with its history and its trash, by what a backup holds. The rows are copied over and
 * not the file, which another process may have open.
 */
export function restoreBackup(dir: string, backup: string, config: object): void {
  const scratch = mkdtempSync(join(tmpdir(), 'ostrel-kb-restore-'));
  try {
    const copy = copyDatabase(backup, scratch);
    // Opening it brings a backup of an earlier release up to date, and leaves the backup itself as it is.
    new StoreDatabase(scratch).db.close();
    mkdirSync(dir, { recursive: true });
    // First, as no row may refer to a file that isn't there.
    copyBlobs(backup, dir);
    const { db } = new StoreDatabase(dir);
    try {
      db.run('ATTACH ? AS backup', copy);
      const tables = db.column("SELECT name FROM main.sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'");
      db.transaction(() => {
        for (const table of tables)
          db.exec(`DELETE FROM main.${table}; INSERT INTO main.${table} SELECT * FROM backup.${table}`);
        writeConfigRows(db, config);
      });
    } finally {
      db.close();
    }
  } finally {
    rmSync(scratch, { recursive: true, force: true });
  }
}
