/*
 * Reads one file on a worker thread and posts the outcome back.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { readFileSyncPath } from './whole-file.ts';

const { absPath }: { absPath: string } = workerData;
parentPort?.postMessage(readFileSyncPath(absPath));
