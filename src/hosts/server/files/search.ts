/*
 * Runs a search in a worker thread and hands its matches to the caller one at a time. Each message
 * is a match, or a line of type done or error that ends the loop. An abort terminates the worker,
 * and the finally block does so on every other way out.
 */
import { on } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { FileSearchCounts, FileSearchLine, FileSearchMatch } from '../../../common/file-api.ts';
import { entryFile } from '../../../platform/foundation/install-tree.ts';
import { resolveSearchSkip, type SearchInput } from './search-walk.ts';

export interface FilesSearchSummary extends FileSearchCounts {
  aborted: boolean;
}

export interface FilesSearch extends SearchInput {
  signal?: AbortSignal;
  /** Awaited before the next match is handed over. */
  onMatch: (entry: FileSearchMatch) => unknown;
}

/** Walks a tree in a thread of its own, so that the server stays free. */
export async function runFilesSearch({ signal, onMatch, ...input }: FilesSearch): Promise<FilesSearchSummary> {
  const cutShort = { truncated: false, scanned: 0, matches: 0, skipped: resolveSearchSkip(input.skip), aborted: true };
  if (signal?.aborted) return cutShort;

  const worker = new Worker(entryFile('files-search-worker'), { workerData: input });
  // Listened for before the loop, as the exit that ends the loop comes only once and would be
  // missed afterwards.
  const exitCode = new Promise<number>((resolve) => worker.once('exit', resolve));
  const stop = () => void worker.terminate();
  signal?.addEventListener('abort', stop);
  try {
    for await (const [line] of on(worker, 'message', { close: ['exit'] }) as AsyncIterable<[FileSearchLine]>) {
      if (line.type === 'error') throw new Error(line.message || 'search failed');
      if (line.type === 'done') {
        const { truncated, scanned, matches, skipped } = line;
        return { truncated, scanned, matches, skipped, aborted: false };
      }
      // Counted here because a terminated worker can no longer report its totals; after an abort,
      // scanned stays 0.
      cutShort.matches++;
      await onMatch(line.entry);
    }
    // Reached only when the worker has exited without a done or error line.
    if (signal?.aborted) return cutShort;
    throw new Error(`files search worker exited ${await exitCode}`);
  } finally {
    signal?.removeEventListener('abort', stop);
    stop();
  }
}
