/*
 * Opens a store's database and builds its shared views in the order they need each other: the
 * reader takes the mirror and the tag paths.
 */
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { Connection } from '../sqlite/connection.ts';
import { StoreDatabase } from './database.ts';
import { createEntryReader, type EntryReader } from './entry-reader.ts';
import { createTagPaths, type TagPaths } from './tag-paths.ts';
import { createTreeMirror, type TreeMirror } from './tree-mirror.ts';

/** The open database and its views, on which each group of the store's operations is built. */
export interface StoreCore {
  database: StoreDatabase;
  /**
   * The same connection as `database.db`. Transactions belong to `database`, since those of the
   * bare connection cannot nest and skip its caches and watchers.
   */
  db: Connection;
  t: Translate;
  mirror: TreeMirror;
  tagPaths: TagPaths;
  reader: EntryReader;
}

export function openStoreCore(dir: string, t: Translate): StoreCore {
  const database = new StoreDatabase(dir);
  const { db } = database;
  const mirror = createTreeMirror(database);
  const tagPaths = createTagPaths(database);
  return { database, db, t, mirror, tagPaths, reader: createEntryReader(db, t, mirror, tagPaths) };
}
