import { Worker } from 'node:worker_threads';
import { fail, type ToolResult } from '../../agent/tools/result.ts';
import { errorMessage } from '../../common/errors.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';

const FILE_SOFT_BYTES = 2 * 1024 * 1024;
export const FILE_IO_TIMEOUT_MS = 30_000;
/** Lets a worker that watches the clock itself report what it has before it is stopped. */
const WORKER_GRACE_MS = 500;

/** Files up to this size are read and edited on the event loop; larger ones in a worker. */
export function fileSoftBytes(): number {
  if (process.env.OSTREL_FILE_IO_FORCE === 'worker') return 0;
  const configured = Number(process.env.OSTREL_FILE_SOFT_BYTES);
  return Number.isInteger(configured) && configured >= 0 ? configured : FILE_SOFT_BYTES;
}

export type Interruption = { aborted: true } | { timedOut: true } | { err: string };
export type WorkerOutcome<Message> = { msg: Message } | Interruption;

interface WorkerOptions {
  signal?: AbortSignal;
  /** Asked before the worker is stopped; false lets it finish and be heard. */
  mayStop?: () => boolean;
}

/** Runs a worker for its single message, stopping it on an abort or when its time is up. */
export async function runWorker<Message>(
  workerPath: string,
  workerData: unknown,
  { signal, mayStop = () => true }: WorkerOptions,
): Promise<WorkerOutcome<Message>> {
  if (signal?.aborted) return { aborted: true };
  const worker = new Worker(workerPath, { workerData });
  const { promise, resolve } = Promise.withResolvers<WorkerOutcome<Message>>();
  const stop = (why: Interruption) => {
    if (!mayStop()) return;
    resolve(why);
    void worker.terminate();
  };
  const onAbort = () => stop({ aborted: true });
  const timer = setTimeout(stop, FILE_IO_TIMEOUT_MS + WORKER_GRACE_MS, { timedOut: true });
  signal?.addEventListener('abort', onAbort);
  worker.once('message', (msg: Message) => resolve({ msg }));
  worker.on('error', (error) => resolve({ err: errorMessage(error) }));
  worker.once('exit', (code) => resolve({ err: `file worker exited ${code}` }));
  try {
    return await promise;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', onAbort);
  }
}

export function interruptedResult(outcome: Interruption, t: Translate): ToolResult {
  if ('aborted' in outcome) return fail(t('tools.aborted'));
  return 'timedOut' in outcome ? fail(t('builtin.fileIoTimeout')) : readFailed(outcome.err, t);
}

export function readFailed(error: unknown, t: Translate): ToolResult {
  return fail(t('builtin.readFailed', { message: errorMessage(error) }));
}
