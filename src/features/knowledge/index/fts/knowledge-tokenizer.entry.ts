// A thread of the tokenizer pool. A failure ends it, and the pool passes that on.
import { parentPort } from 'node:worker_threads';
import { rowsFromChunks, type TokenizerJob } from './rows.ts';

parentPort?.on('message', (job: TokenizerJob) => parentPort?.postMessage(rowsFromChunks(job)));
