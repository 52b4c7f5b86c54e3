/*
 * Runs one file search, described by `workerData`, in a worker thread, posting each match as it is
 * found and finally a `done` or `error` line.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { errorMessage } from '../../../common/errors.ts';
import type { FileSearchLine } from '../../../common/file-api.ts';
import { searchEntriesSync, type SearchInput } from './search-walk.ts';

const post = (line: FileSearchLine) => parentPort?.postMessage(line);

try {
  post({ type: 'done', ...searchEntriesSync(workerData as SearchInput, (entry) => post({ type: 'match', entry })) });
} catch (error) {
  post({ type: 'error', message: errorMessage(error) });
}
