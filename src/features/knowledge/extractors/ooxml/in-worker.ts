/*
 * Reads the text of Office packages in a worker thread, so that a slow or huge file neither blocks
 * the main thread nor fills its heap. `ooxmlTextAsync` starts the worker through `runWorker`,
 * which waits for the first of several endings: an answer, an error, an exit, the timeout or an
 * abort. The ending becomes a text for the caller and, if something went wrong, a debug entry in
 * the log.
 */
import { Worker } from 'node:worker_threads';
import { errorMessage } from '../../../../common/errors.ts';
import { entryFile } from '../../../../platform/foundation/install-tree.ts';
import { EVENTS } from '../../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../../platform/foundation/log/logger.ts';
import type { PackageText } from './package-text.ts';

export const OOXML_EXTS: ReadonlySet<string> = new Set(['xlsx', 'xlsm', 'pptx', 'pptm']);

const OOXML_TIMEOUT_MS = 20_000;
const HEAP_LIMIT_MB = 256;
/**
 * Shared by all failed calls, so a caller must not change it.
 */
const NO_TEXT: PackageText = { text: '', skipped: false };

interface Ending {
  answer?: PackageText;
  /** What went wrong, for the log. */
  phase?: 'spawn' | 'empty' | 'timeout' | 'abort' | 'error' | 'exit';
  error?: string;
}

async function runWorker(workerData: object, timeoutMs: number, signal: AbortSignal | undefined): Promise<Ending> {
  const worker = new Worker(entryFile('ooxml-worker'), {
    workerData,
    resourceLimits: { maxOldGenerationSizeMb: HEAP_LIMIT_MB },
  });
  // A promise settles once, so the first event wins and later ones do nothing, such as the exit
  // that follows an answer.
  const { promise, resolve } = Promise.withResolvers<Ending>();
  const timer = setTimeout(() => resolve({ phase: 'timeout' }), timeoutMs);
  const onAbort = () => resolve({ phase: 'abort' });
  signal?.addEventListener('abort', onAbort);
  worker.on('message', (answer: PackageText) => {
    // An empty text with `skipped` set is no failure to log, since the reader has already said
    // that it left something out.
    resolve(answer.text.trim() || answer.skipped ? { answer } : { answer, phase: 'empty' });
  });
  worker.on('error', (error) => resolve({ phase: 'error', error: errorMessage(error) }));
  worker.on('exit', (code) => resolve(code === 0 ? {} : { phase: 'exit', error: `worker exited with code ${code}` }));

  const ending = await promise;
  clearTimeout(timer);
  signal?.removeEventListener('abort', onAbort);
  // Ends a worker that is still reading after a timeout or an abort.
  void worker.terminate();
  return ending;
}

/** Reads a workbook or presentation in a thread of its own. Whatever goes wrong gives an empty text. */
export async function ooxmlTextAsync(
  path: string,
  ext: string,
  { timeoutMs = OOXML_TIMEOUT_MS, signal, logger }: { timeoutMs?: number; signal?: AbortSignal; logger?: Logger } = {},
): Promise<PackageText> {
  // A signal that has already been aborted sends no further event, so the listener would miss it.
  if (signal?.aborted) return NO_TEXT;
  // The `Worker` constructor may throw; inside the async function that becomes a rejection, which
  // is caught here as `spawn`.
  const { answer, phase, error } = await runWorker({ path, ext }, timeoutMs, signal).catch(
    (failure: unknown): Ending => ({ phase: 'spawn', error: errorMessage(failure) }),
  );
  if (phase)
    logger?.debug(EVENTS.knowledge.providerError, { kind: 'extractor', type: 'ooxml', phase, path, timeoutMs, error });
  return answer ?? NO_TEXT;
}
