// The index files that this worker thread has open.
import { existsSync, rmSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { ensureDir } from '../../../platform/foundation/paths.ts';
import { type Connection, openDatabase, useWriteAheadLog } from '../sqlite/connection.ts';
import type { TermSieve } from './fts/term-sieve.ts';
import { type RebuildLock, tryRebuildLock, waitForRebuildLock } from './rebuild-lock.ts';
import {
  KB_ADD_COLUMNS,
  KB_DDL,
  KB_SCHEMA_VERSION,
  type Role,
  VEC_DDL,
  VEC_MMAP_BYTES,
  VEC_PAGE_SIZE,
  VEC_SCHEMA_VERSION,
} from './schema.ts';

export interface IndexFile {
  path: string;
  db: Connection;
  /** Of the terms that have been looked up, the share of the chunks that hold them. */
  shares: Map<string, number>;
  sieve?: TermSieve;
  /** This worker created the file, and has not said so yet. */
  fresh: boolean;
  /** Pending while a rebuilt index is being copied over this one. Writers wait for it. */
  swap?: Promise<unknown>;
}

/** The entries that results are confined to; an empty list allows nothing. */
export interface Allowing {
  allow?: readonly string[] | null;
}

const SIDE_SUFFIX = '.rebuild';
const SQLITE_SUFFIXES = ['', '-wal', '-shm', '-journal'];
const openFiles = new Map<string, IndexFile>();
/** Those that this worker holds, by the path of the live file. */
const rebuildLocks = new Map<string, RebuildLock>();

function setUpShared(db: Connection, ddl: string, version: number): void {
  useWriteAheadLog(db);
  db.exec('PRAGMA synchronous = NORMAL; PRAGMA temp_store = MEMORY');
  db.exec(ddl);
  if (!db.value("SELECT v FROM kv WHERE k = 'schema_version'")) {
    db.run("REPLACE INTO kv VALUES ('schema_version', ?)", String(version));
  }
}

const SET_UP: Record<Role, (db: Connection, fresh: boolean) => void> = {
  kb(db) {
    setUpShared(db, KB_DDL, KB_SCHEMA_VERSION);
    db.exec('CREATE TEMP TABLE _fts_reset (x INTEGER)');
    for (const { table, column, type } of KB_ADD_COLUMNS) {
      const missing = () => !db.has('pragma_table_info(?) WHERE name = ?', table, column);
      if (missing()) db.transaction(() => missing() && db.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${type}`));
    }
  },
  vec(db, fresh) {
    if (fresh) db.exec(`PRAGMA page_size = ${VEC_PAGE_SIZE}; PRAGMA auto_vacuum = INCREMENTAL`);
    db.exec(`PRAGMA mmap_size = ${VEC_MMAP_BYTES}; PRAGMA cache_size = -16384`);
    setUpShared(db, VEC_DDL, VEC_SCHEMA_VERSION);
  },
};

export function openFile(role: Role, path: string): IndexFile {
  const known = openFiles.get(path);
  if (known) return known;
  ensureDir(dirname(path));
  const fresh = !existsSync(path);
  if (role === 'kb' && !path.endsWith(SIDE_SUFFIX)) removeAbandonedSideFile(path);
  const file = {
    path,
    fresh,
    shares: new Map<string, number>(),
    db: openDatabase(path, (db) => SET_UP[role](db, fresh)),
  };
  openFiles.set(path, file);
  return file;
}

export function closeFile(path: string): void {
  const file = openFiles.get(path);
  openFiles.delete(path);
  try {
    file?.db.close();
  } catch {
    // Whatever was committed is in the log, and the next connection recovers it.
  }
}

export function closeAllFiles(): void {
  for (const path of openFiles.keys()) closeFile(path);
}

export const fileBytes = ({ path }: IndexFile) => statSync(path, { throwIfNoEntry: false })?.size ?? 0;

/** The file into which a rebuild of the full-text file at `livePath` is being written, if one is under way. */
export const openSideFile = (livePath: string) => openFiles.get(livePath + SIDE_SUFFIX);

/** Waits for the end of a rebuild that another process has under way. A failure leaves nothing to clear up. */
export async function createSideFile(livePath: string): Promise<IndexFile> {
  const lock = rebuildLocks.get(livePath) ?? (await waitForRebuildLock(livePath, () => openFiles.has(livePath)));
  rebuildLocks.set(livePath, lock);
  try {
    deleteSideFile(livePath);
    return openFile('kb', livePath + SIDE_SUFFIX);
  } catch (error) {
    removeSideFile(livePath);
    throw error;
  }
}

/** Ends this worker's rebuild, if it has one. */
export function removeSideFile(livePath: string): void {
  const lock = rebuildLocks.get(livePath);
  rebuildLocks.delete(livePath);
  if (lock) deleteAndUnlock(livePath, lock);
  else removeAbandonedSideFile(livePath);
}

/** A side file that nobody is writing was left by an interrupted rebuild. */
function removeAbandonedSideFile(livePath: string): void {
  const present = SQLITE_SUFFIXES.some((suffix) => existsSync(livePath + SIDE_SUFFIX + suffix));
  const lock = present && tryRebuildLock(livePath);
  if (lock) deleteAndUnlock(livePath, lock);
}

function deleteAndUnlock(livePath: string, lock: RebuildLock): void {
  try {
    deleteSideFile(livePath);
  } finally {
    lock.close();
  }
}

function deleteSideFile(livePath: string): void {
  const path = livePath + SIDE_SUFFIX;
  closeFile(path);
  for (const suffix of SQLITE_SUFFIXES) rmSync(path + suffix, { force: true });
}
