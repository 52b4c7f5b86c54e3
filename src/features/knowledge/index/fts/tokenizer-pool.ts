import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';
import { clamp } from '../../../../common/clamp.ts';
import { entryFile } from '../../../../platform/foundation/install-tree.ts';
import type { FtsRow, TokenizerJob } from './rows.ts';

export const POOL_SIZE = clamp(availableParallelism() - 1, 2, 8);

type Task = PromiseWithResolvers<FtsRow[]> & { job: TokenizerJob };

const queue: Task[] = [];
/** Each thread, with the task that it is working on. */
const threads = new Map<Worker, Task | undefined>();

function startThread(): Worker {
  const thread = new Worker(entryFile('knowledge-tokenizer'));
  function fail(error: unknown): void {
    if (!threads.has(thread)) return;
    // Those that wait fail with it, or a thread that cannot start would be started again for each of them.
    for (const task of [threads.get(thread), ...queue.splice(0)]) task?.reject(error);
    threads.delete(thread);
  }
  thread.on('message', (rows: FtsRow[]) => {
    threads.get(thread)?.resolve(rows);
    threads.set(thread, undefined);
    dispatch();
  });
  thread.on('error', fail);
  thread.on('exit', (code) => fail(new Error(`knowledge tokenizer exited (code ${code})`)));
  thread.unref();
  return thread;
}

function freeThread(): Worker | undefined {
  for (const [thread, task] of threads) if (!task) return thread;
  return threads.size < POOL_SIZE ? startThread() : undefined;
}

function dispatch(): void {
  for (let task = queue[0]; task; task = queue[0]) {
    const thread = freeThread();
    if (!thread) return;
    threads.set(thread, queue.shift());
    thread.postMessage(task.job);
  }
}

/** Tokenises on another thread. Threads start as they are needed and live as long as this worker. */
export function tokenizeInPool(job: TokenizerJob): Promise<FtsRow[]> {
  const task = { ...Promise.withResolvers<FtsRow[]>(), job };
  queue.push(task);
  dispatch();
  return task.promise;
}
