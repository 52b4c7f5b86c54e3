import { join, resolve } from 'node:path';
import type { JsonObject } from '../../../common/json.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { ensureDir } from '../../../platform/foundation/paths.ts';
import { createAssets } from './assets.ts';
import { createAwaitingText } from './awaiting-text.ts';
import { removeAbandonedTempFiles } from './blob-files.ts';
import { openStoreCore } from './core.ts';
import { readConfigRows, writeConfigRows } from './database.ts';
import { createEntries } from './entries.ts';
import { createListing } from './listing.ts';
import { createRevisions, type HistoryPolicy } from './revisions.ts';
import { createSideTables } from './side-tables.ts';
import { createStatistics } from './statistics.ts';
import { createTags } from './tags.ts';
import { createTrash } from './trash.ts';
import { createTreeListing } from './tree-listing.ts';
import { createTree } from './tree.ts';

export interface StoreOptions {
  history?: Partial<HistoryPolicy>;
  /** A retention of 0 never empties the trash. */
  trash?: { retentionDays?: number };
}

interface StoreSetup {
  /** The base's directory; it is created when missing. */
  dir: string;
  options?: StoreOptions;
  t?: Translate;
}

const setting = (value: number | undefined, fallback: number) => Math.max(0, Number(value ?? fallback) || 0);

export type SqliteStore = ReturnType<typeof createSqliteStore>;

/**
 * Opens the truth of one base: entries, tree, tags, history, trash and attachments. Every operation is synchronous,
 * and other stores, in this process or another, may have the same base open.
 */
export function createSqliteStore({ dir: givenDir, options = {}, t = (key, ..._vars) => key }: StoreSetup) {
  const dir = resolve(givenDir);
  ensureDir(join(dir, 'index'));
  removeAbandonedTempFiles(dir);

  const core = openStoreCore(dir, t);
  const { database, db } = core;
  const tree = createTree(core);
  const tags = createTags(core);
  const assets = createAssets(core, dir);
  const trash = createTrash(core, tree, assets, setting(options.trash?.retentionDays, 30));
  const revisions = createRevisions(core, {
    keep: setting(options.history?.keep, 20),
    maxAgeDays: setting(options.history?.maxAgeDays, 180),
    coalesceMs: setting(options.history?.coalesceMs, 600_000),
  });

  return {
    kind: 'store' as const,
    type: 'sqlite',
    dir,
    ready: Promise.resolve(),
    ...createEntries(core, tree, revisions, trash),
    ...revisions.operations,
    ...trash.operations,
    ...tree.operations,
    listTree: createTreeListing(core, tree),
    ...tags,
    ...assets.operations,
    ...createListing(core, tree),
    ...createStatistics(core, tags.listTags),
    ...createAwaitingText(db),
    ...createSideTables(core),

    /** Grows with every change to entries, tree, tags or attachments, by this store or another. */
    get metaVersion(): number {
      if (db.isOpen) database.syncExternal();
      return database.metaVersion;
    },

    /** Calls back after each of this store's own changes, until the returned function is called. */
    watch: (callback: () => void) => database.watch(callback),

    /** Calls back when `noticeOthers`, or any read, finds that another process or store has changed the base. */
    watchOthers: (callback: () => void): void => void (database.onForeignChange = callback),
    noticeOthers: (): void => database.syncExternal(),

    /** Runs synchronous `work` in one transaction. */
    withLock: <T>(work: () => T): T => database.transaction(work),

    getConfig: (): JsonObject => readConfigRows(db),

    /** Replaces the base's whole configuration. */
    setConfig: (config: object): void => database.transaction(() => writeConfigRows(db, config)),

    close(): void {
      db.attempt('PRAGMA optimize');
      db.close();
    },
  };
}
