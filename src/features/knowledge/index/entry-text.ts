// What both indexes make of an entry.
import { indexBody } from '../../../common/board/marker.ts';
import type { Entry } from '../../../common/knowledge/entry.ts';
import { type Chunk, chunkMarkdown, DEFAULT_CHUNK_CHARS, DEFAULT_CHUNK_OVERLAP } from '../text/chunk.ts';

export type IndexedEntry = Pick<Entry, 'id' | 'title' | 'tags' | 'summary' | 'body' | 'contentHash'>;

export interface ChunkOptions {
  chunkChars?: number;
  chunkOverlap?: number;
}

export function chunking({ chunkChars, chunkOverlap = DEFAULT_CHUNK_OVERLAP }: ChunkOptions = {}) {
  return { maxChars: chunkChars || DEFAULT_CHUNK_CHARS, overlap: chunkOverlap };
}

/** Title, tags and summary, which count as part of the first chunk. */
export function headText({ title, tags, summary }: IndexedEntry): string {
  return [title, ...tags, summary].filter(Boolean).join(' ');
}

/** Never none: an entry without text has one empty chunk, to carry its head. */
export function entryChunks({ body }: IndexedEntry, options?: ChunkOptions): Chunk[] {
  const chunks = chunkMarkdown(indexBody(body), chunking(options));
  return chunks.length > 0 ? chunks : [{ idx: 0, heading: '', offset: 0, length: 0, text: '' }];
}

export const dockeyOf = (id: string, chunkIdx: number) => `${id}#${chunkIdx}`;
