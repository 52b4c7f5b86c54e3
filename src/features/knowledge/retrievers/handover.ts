// The forms in which both retrievers hand their work to a database worker.
import type { Allowed, IndexableEntry } from '../contracts.ts';
import type { ChunkOptions, IndexedEntry } from '../index/entry-text.ts';

export const REINDEX_BATCH = 50;

/** Only what is indexed crosses to the worker. */
export function pickEntry(entry: IndexableEntry): IndexedEntry {
  const { id = '', title = '', tags = [], summary = '', body = '', contentHash = '' } = entry;
  return { id, title, tags, summary, body, contentHash };
}

export const pickEntries = (entries: readonly IndexableEntry[]) => entries.filter(({ id }) => id).map(pickEntry);

export const pickChunking = ({ chunkChars, chunkOverlap }: ChunkOptions): ChunkOptions => ({
  chunkChars,
  chunkOverlap,
});

export const allowList = (allow: Allowed['allow']) => (allow ? [...allow] : null);

export async function* batches<T>(items: Iterable<T> | AsyncIterable<T>, size: number): AsyncGenerator<T[]> {
  const batch: T[] = [];
  for await (const item of items) if (batch.push(item) === size) yield batch.splice(0);
  if (batch.length > 0) yield batch;
}
