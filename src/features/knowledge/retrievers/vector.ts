import { resolve } from 'node:path';
import { errorMessage } from '../../../common/errors.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import { normalize } from '../../../platform/llm/vectors.ts';
import type {
  Allowed,
  Embedder,
  EntrySource,
  FlushOptions,
  FlushResult,
  IndexableEntry,
  Retriever,
} from '../contracts.ts';
import { closeIndexFile, type DbBridge, sharedDbBridge } from '../index/bridge.ts';
import type { ChunkOptions } from '../index/entry-text.ts';
import { VEC_DB_FILE } from '../index/schema.ts';
import type { PendingChunk } from '../index/vec/write-ops.ts';
import { rowCount } from '../sqlite/connection.ts';
import { allowList, batches, pickChunking, pickEntries } from './handover.ts';

interface VectorSetup {
  /** The base's index directory. */
  dir: string;
  db?: DbBridge;
  /** Without one, chunks are queued but nothing is embedded or found. */
  embedder?: Pick<Embedder, 'embed' | 'info'> | null;
  options?: ChunkOptions & { batchSize?: number };
  logger?: Pick<Logger, 'warn'>;
}

const CACHED_QUERIES = 64;

const unitCopy = (vector: Float32Array | undefined) => normalize(Float32Array.from(vector ?? []));

/** Finds entries by meaning. The database worker chunks, queues and scans; here the queue and the queries are embedded. */
export function createVectorRetriever({
  dir,
  db = sharedDbBridge(),
  embedder,
  options: given = {},
  logger,
}: VectorSetup) {
  const file = resolve(dir, VEC_DB_FILE);
  const options = pickChunking(given);
  const batchSize = rowCount(given.batchSize, 48);
  /** The least recently used first. */
  const queryVectors = new Map<string, Float32Array>();
  let flushing: Promise<FlushResult> | undefined;

  const model = () => embedder?.info().model ?? '';
  const knownDims = () => embedder?.info().dims ?? 0;
  const backlog = () => db.call('vec', file, 'vec.backlog', { model: model() });

  /** The chunks' vectors at unit length, one after the other; nothing when they could not be had. */
  async function embedChunks(chunks: PendingChunk[]) {
    try {
      const embedded = (await embedder?.embed(chunks.map(({ text }) => text))) ?? [];
      const dims = embedded[0]?.length || knownDims();
      if (!dims) return undefined;
      const vectors = new Float32Array(chunks.length * dims);
      for (const row of chunks.keys()) vectors.set(unitCopy(embedded[row]).subarray(0, dims), row * dims);
      return { vectors, dims };
    } catch (error) {
      logger?.warn(EVENTS.knowledge.embed, { error: errorMessage(error), batch: chunks.length });
      return undefined;
    }
  }

  async function drainQueue({ max = Infinity, signal }: FlushOptions): Promise<FlushResult> {
    if (!embedder) return { done: 0, failed: 0, remaining: (await backlog()).pending, reason: 'no-embedder' };
    const result = { done: 0, failed: 0, remaining: 0 };
    for (let budget = max; budget > 0 && !signal?.aborted; budget -= batchSize) {
      const chunks = await db.call('vec', file, 'vec.takePending', { max: Math.min(batchSize, budget) });
      if (chunks.length === 0) break;
      const embedded = await embedChunks(chunks);
      if (!embedded) {
        result.failed = chunks.length;
        break;
      }
      const batch = { ...embedded, model: model(), rows: chunks.map(({ dockey, hash }) => ({ dockey, hash })) };
      const { done, pending = 0 } = await db.call('vec', file, 'vec.putVectors', batch, [embedded.vectors.buffer]);
      result.done += done;
      result.remaining = pending;
      if (chunks.length < batchSize) break;
    }
    if (result.done > 0) result.remaining = (await backlog()).pending;
    return result;
  }

  /** Embeds queued chunks; those that fail stay queued. While one flush runs, another call only shares its result. */
  function flush(limits: FlushOptions = {}): Promise<FlushResult> {
    return (flushing ??= drainQueue(limits).finally(() => (flushing = undefined)));
  }

  async function queryVector(query: string): Promise<Float32Array> {
    const vector = queryVectors.get(query) ?? unitCopy((await embedder?.embed([query]))?.[0]);
    queryVectors.delete(query);
    queryVectors.set(query, vector);
    const [oldest = query] = queryVectors.keys();
    if (queryVectors.size > CACHED_QUERIES) queryVectors.delete(oldest);
    return vector;
  }

  async function indexBatch(given: readonly IndexableEntry[]): Promise<{ queued: number }> {
    let queued = 0;
    for await (const entries of batches(pickEntries(given))) {
      queued += (await db.call('vec', file, 'vec.index', { entries, options, model: model() })).queued;
    }
    return { queued };
  }

  const stats = async ({ allow }: Allowed = {}) => ({
    type: 'vector',
    ...(await db.call('vec', file, 'vec.stats', { model: model(), dims: knownDims(), allow: allowList(allow) })),
  });

  /** Unless `full`, a chunk that this model has embedded before is not embedded again. */
  async function reindex(source: EntrySource, { full = false } = {}) {
    queryVectors.clear();
    if (full) await db.call('vec', file, 'vec.clear');
    let entries = 0;
    for await (const batch of batches(source)) {
      await indexBatch(batch);
      entries += batch.length;
    }
    // A search may have started a bounded flush, whose result would be no answer to this one.
    await Promise.allSettled([flushing]);
    const { done: embedded, failed } = await flush();
    const { chunks, pending, staleSegments } = await stats();
    // Stale vectors only take up room, and compaction gets another try at them.
    if (staleSegments > 0) await db.call('vec', file, 'vec.pruneStale', { model: model() }).catch(() => {});
    return { entries, chunks, pending, embedded, failed };
  }

  return {
    kind: 'retriever',
    type: 'vector',
    capabilities: () => ({ type: 'vector', modes: embedder ? ['semantic'] : [], filters: ['allow'], model: model() }),

    index: async (entry) => (await indexBatch([entry])).queued,
    indexBatch,
    remove: (id) => db.call('vec', file, 'vec.remove', { ids: [id] }),
    removeMany: (ids) => db.call('vec', file, 'vec.remove', { ids }),
    flush,
    reindex,

    async search({ query, topK = 20, allow }) {
      if (!embedder || !query.trim()) return [];
      const { pending, searchable } = await backlog();
      if (pending === 0 && !searchable) return [];
      // Enough for what was just added to be found, without stalling on a long backlog. If it fails, the rest still is.
      if (pending > 0) await flush({ max: 2 * batchSize }).catch(() => {});
      const request = { topK: Math.max(1, topK), allow: allowList(allow), model: model() };
      return db.call('vec', file, 'vec.search', { query: await queryVector(query), ...request });
    },

    similar: ({ id, topK = 10, allow }) =>
      db.call('vec', file, 'vec.similar', { id, topK: Math.max(1, topK), allow: allowList(allow), model: model() }),

    stats,
    indexedIds: async () => new Map(await db.call('vec', file, 'vec.indexedIds')),
    hasEntry: (id) => db.call('vec', file, 'vec.hasEntry', { id }),
    compact: () => db.call('vec', file, 'db.housekeep', { model: model() }),
    close: () => closeIndexFile(db, 'vec', file),
  } satisfies Retriever;
}
