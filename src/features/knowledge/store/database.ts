import { join } from 'node:path';
import { type JsonObject, parseJson } from '../../../common/json.ts';
import { type Connection, migrate, openDatabase, useWriteAheadLog } from '../sqlite/connection.ts';
import { KB_STORE_FILE, MIGRATIONS } from './schema.ts';

export interface Cache<T> {
  get(): T;
  /** The value if it has been built, for keeping it current. */
  peek(): T | undefined;
  drop(): void;
}

export function readConfigRows(db: Connection): JsonObject {
  const rows = db.tuples<[string, string]>('SELECT key, value FROM config');
  return Object.fromEntries(rows.map(([key, value]) => [key, parseJson(value) ?? null]));
}

/** Replaces the whole configuration. To be called in a transaction. */
export function writeConfigRows(db: Connection, config: object): void {
  db.run('DELETE FROM config');
  for (const [key, value] of Object.entries(config)) {
    if (value !== undefined) db.run('INSERT INTO config VALUES (?, ?)', key, JSON.stringify(value));
  }
}

/** A base's `kb.sqlite`, with re-entrant transactions and the caches that follow what any connection commits. */
export class StoreDatabase {
  readonly db: Connection;
  /** Grows with every change to what the store reports. */
  metaVersion = 0;
  #inTransaction = false;
  #dirty = false;
  #dataVersion: number;
  readonly #caches: Cache<unknown>[] = [];
  readonly #watchers = new Set<() => void>();
  /** Hears of commits by other connections, as soon as anything here notices them. */
  onForeignChange: () => void = () => {};

  constructor(dir: string) {
    this.db = openDatabase(join(dir, KB_STORE_FILE), (db) => {
      // It only has an effect on an empty file, and on any other it would wait for the write lock.
      if (!db.value<number>('PRAGMA page_count')) db.exec('PRAGMA auto_vacuum = INCREMENTAL');
      useWriteAheadLog(db);
      db.exec('PRAGMA synchronous = NORMAL; PRAGMA foreign_keys = ON');
      db.exec('PRAGMA temp_store = MEMORY; PRAGMA cache_size = -65536');
      migrate(db, MIGRATIONS);
    });
    this.#dataVersion = this.db.dataVersion();
  }

  /** Only the outermost level commits, and a failure that reaches it undoes every level. */
  transaction<T>(work: () => T): T {
    if (this.#inTransaction) return work();
    let result: T;
    try {
      result = this.db.transaction(() => {
        this.syncExternal();
        this.#inTransaction = true;
        return work();
      });
    } catch (error) {
      this.#dirty = false;
      this.#dropCaches();
      throw error;
    } finally {
      this.#inTransaction = false;
    }
    if (this.#dirty) this.#announce();
    return result;
  }

  /** Entries, tree, tags or attachments have changed; watchers hear of it once that is committed. */
  markChanged(): void {
    this.#dirty = true;
    // Outside a transaction it is committed already. Waiting for the next one would have everything computed anew.
    if (!this.#inTransaction) this.#announce();
  }

  watch(callback: () => void): () => void {
    this.#watchers.add(callback);
    return () => void this.#watchers.delete(callback);
  }

  /** Notices commits of other connections. Inside a transaction the write lock keeps them out. */
  syncExternal(): void {
    if (this.#inTransaction) return;
    const version = this.db.dataVersion();
    if (version === this.#dataVersion) return;
    this.#dataVersion = version;
    this.metaVersion++;
    this.#dropCaches();
    this.onForeignChange();
  }

  /** Built on first use and kept current by its owner; dropped on a rollback and on another connection's commit. */
  cache<T>(build: () => T): Cache<T> {
    let value: T | undefined;
    const cache: Cache<T> = {
      get: () => {
        this.syncExternal();
        return (value ??= build());
      },
      peek: () => value,
      drop: () => (value = undefined),
    };
    this.#caches.push(cache);
    return cache;
  }

  /** Computed once for each committed state of the store. */
  perVersion<T>(compute: () => T): () => T {
    let kept: { version: number; value: T } | undefined;
    return () => {
      if (this.#inTransaction || this.#dirty) return compute();
      this.syncExternal();
      if (kept?.version !== this.metaVersion) kept = { version: this.metaVersion, value: compute() };
      return kept.value;
    };
  }

  #dropCaches(): void {
    for (const cache of this.#caches) cache.drop();
  }

  #announce(): void {
    this.#dirty = false;
    this.metaVersion++;
    for (const watcher of this.#watchers) {
      try {
        watcher();
      } catch {
        // The change is committed; a watcher's trouble must not make the writer think otherwise.
      }
    }
  }
}
