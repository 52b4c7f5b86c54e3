// An index has one side file, and the server and the command line may both have the index open.
import { setTimeout as sleep } from 'node:timers/promises';
import { isBusyError, sqlite } from '../sqlite/connection.ts';

const RETRY_MS = 100;
const PATIENCE_MS = 120_000;

export interface RebuildLock {
  close(): void;
}

/** Null while another holds it. It is SQLite's lock on an empty file, so it ends with its holder, even a killed one. */
export function tryRebuildLock(livePath: string): RebuildLock | null {
  const db = new (sqlite().DatabaseSync)(`${livePath}.lock`);
  try {
    db.exec('PRAGMA journal_mode = MEMORY; BEGIN IMMEDIATE');
    return db;
  } catch (error) {
    db.close();
    if (isBusyError(error)) return null;
    throw error;
  }
}

export async function waitForRebuildLock(livePath: string, stillWanted: () => boolean): Promise<RebuildLock> {
  const deadline = Date.now() + PATIENCE_MS;
  while (Date.now() < deadline) {
    const lock = tryRebuildLock(livePath);
    if (lock) return lock;
    await sleep(RETRY_MS);
    if (!stillWanted()) throw new Error('the index was closed before its rebuild began');
  }
  throw new Error('another process is still rebuilding this index');
}
