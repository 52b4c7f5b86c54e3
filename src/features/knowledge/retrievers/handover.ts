// The forms in which both retrievers hand their work to a database worker.
import type { Allowed, IndexableEntry } from '../contracts.ts';
import type { ChunkOptions, IndexedEntry } from '../index/entry-text.ts';

const MAX_ENTRIES = 50;
const MAX_CHARS = 8_000_000;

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

/** The entries in groups that a worker, whose memory is tight, can take at once. */
export async function* batches<Item extends IndexableEntry>(
  items: Iterable<Item> | AsyncIterable<Item>,
): AsyncGenerator<Item[]> {
  const batch: Item[] = [];
  let chars = 0;
  for await (const item of items) {
    chars += item.body?.length ?? 0;
    if (batch.push(item) < MAX_ENTRIES && chars < MAX_CHARS) continue;
    yield batch.splice(0);
    chars = 0;
  }
  if (batch.length > 0) yield batch;
}
