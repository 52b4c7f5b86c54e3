import { resolve } from 'node:path';
import type { Allowed, BatchResult, EntrySource, IndexableEntry, ReindexResult, Retriever } from '../contracts.ts';
import { closeIndexFile, type DbBridge, sharedDbBridge } from '../index/bridge.ts';
import type { ChunkOptions } from '../index/entry-text.ts';
import { CAN_BACKUP, KB_DB_FILE } from '../index/schema.ts';
import { tokenize } from '../text/tokenize.ts';
import { allowList, batches, pickChunking, pickEntries } from './handover.ts';

interface Bm25Setup {
  /** The base's index directory. */
  dir: string;
  db?: DbBridge;
  options?: ChunkOptions;
}

/** Finds entries by their words. Chunking, tokenising, writing and ranking all happen in the database worker. */
export function createBm25Retriever({ dir, db = sharedDbBridge(), options: given = {} }: Bm25Setup) {
  const file = resolve(dir, KB_DB_FILE);
  const options = pickChunking(given);

  async function write(given: readonly IndexableEntry[], shadow: boolean): Promise<BatchResult & { chunks: number }> {
    const result = { indexed: 0, skipped: 0, chunks: 0, changedIds: new Array<string>() };
    for await (const entries of batches(pickEntries(given))) {
      const written = await db.call('kb', file, 'fts.index', { entries, options, shadow });
      result.indexed += written.indexed;
      result.skipped += written.skipped;
      result.chunks += written.chunks;
      result.changedIds.push(...written.changedIds);
    }
    return result;
  }

  async function writeAll(entries: EntrySource, shadow: boolean): Promise<ReindexResult> {
    const result = { entries: 0, chunks: 0 };
    for await (const batch of batches(entries)) {
      result.chunks += (await write(batch, shadow)).chunks;
      result.entries += pickEntries(batch).length;
    }
    return result;
  }

  /** With `shadow`, searches use the previous index until the new one is complete, and a failure leaves it as it was. */
  async function reindex(entries: EntrySource, { shadow = CAN_BACKUP }: { shadow?: boolean; full?: boolean } = {}) {
    if (!shadow) {
      await db.call('kb', file, 'fts.clear');
      return writeAll(entries, false);
    }
    // No abort follows a failed start: it would create the index anew if the base has been removed meanwhile.
    await db.call('kb', file, 'fts.rebuild.begin');
    try {
      const result = await writeAll(entries, true);
      await db.call('kb', file, 'fts.rebuild.commit');
      return result;
    } catch (error) {
      // The first failure is the one to report; a side file that stays goes when the index is next opened.
      await db.call('kb', file, 'fts.rebuild.abort').catch(() => {});
      throw error;
    }
  }

  return {
    kind: 'retriever',
    type: 'bm25',
    capabilities: () => ({ type: 'bm25', modes: ['keyword'], filters: ['allow'], pinyin: true }),

    index: async (entry) => (await write([entry], false)).chunks,
    indexBatch: (entries) => write(entries, false),
    remove: (id) => db.call('kb', file, 'fts.remove', { ids: [id] }),
    removeMany: (ids) => db.call('kb', file, 'fts.remove', { ids }),
    reindex,

    async search({ query, topK = 20, allow }) {
      const tokens = [...new Set(tokenize(query))];
      if (tokens.length === 0) return [];
      return db.call('kb', file, 'fts.search', { tokens, topK: Math.max(1, topK), allow: allowList(allow) });
    },

    similar: ({ id, topK = 10, allow }) =>
      db.call('kb', file, 'fts.similar', { id, topK: Math.max(1, topK), allow: allowList(allow) }),

    async pinyinExpand(words) {
      const tokens = words.filter(Boolean);
      return tokens.length > 0 ? db.call('kb', file, 'fts.pinyinExpand', { tokens }) : { pending: false, tokens: [] };
    },

    topTerms: (limit = 80) => db.call('kb', file, 'fts.topTerms', { limit }),

    stats: async ({ allow }: Allowed = {}) => ({
      type: 'bm25',
      ...(await db.call('kb', file, 'fts.stats', { topTerms: 120, allow: allowList(allow) })),
    }),

    indexedIds: async () => new Map(await db.call('kb', file, 'fts.indexedIds')),
    hasEntry: (id) => db.call('kb', file, 'fts.hasEntry', { id }),
    compact: () => db.call('kb', file, 'db.housekeep'),
    close: () => closeIndexFile(db, 'kb', file),
  } satisfies Retriever;
}
