import { parentPort, workerData } from 'node:worker_threads';
import { scan } from './scan.ts';

// A failure reaches the host as the worker's error event.
parentPort?.postMessage(scan(workerData));
