/*
 * Runs one finalizing job for each opened channel. The arguments given at opening name the
 * operation and the folder; progress, result or error return as JSON, followed by exit code 0 or
 * 1. Closing a channel aborts its job. The channels share `taken`, which keeps two jobs out of the
 * same folder.
 */
import { errorMessage } from '../../src/common/errors.ts';
import { asRecord, asText } from '../../src/common/json.ts';
import type { ServiceContext } from '../../src/features/app-services/runner/sdk.ts';
import { finalizeSession } from './service/finalize.ts';

/** Finishes recordings: one for each channel, whose end also ends the work. */
export function start({ createService }: ServiceContext): void {
  const service = createService();
  const jobs = new Map<string, AbortController>();
  /** The folders that are being worked in. */
  const taken = new Set<string>();

  const tell = (ch: string, message: object) => service.send(ch, JSON.stringify(message));

  async function finish(ch: string, args: ReturnType<typeof asRecord>, signal: AbortSignal): Promise<void> {
    const dir = asText(args.dir);
    if (args.op !== 'finalize') throw new Error(`unsupported op: ${asText(args.op) || '(none)'}`);
    // Nothing waits between this check and the `add`, so two channels cannot both pass. A refused
    // job throws before the `try` and so does not free the other's folder.
    if (taken.has(dir)) throw new Error('the recording is being saved already');
    taken.add(dir);
    try {
      const report = (phase: string, message: string, percent?: number) =>
        tell(ch, { type: 'progress', phase, message, percent });
      const result = await finalizeSession(args, process.env.OSTREL_WORKSPACE ?? '', report, signal);
      tell(ch, { type: 'done', ...result });
    } finally {
      taken.delete(dir);
    }
  }

  service.onOpen((ch, given) => {
    const job = new AbortController();
    jobs.set(ch, job);
    // The channel is open at once; the work reports over it.
    void finish(ch, asRecord(given), job.signal)
      .then(() => 0)
      .catch((error: unknown) => {
        if (!job.signal.aborted) tell(ch, { type: 'error', message: errorMessage(error) });
        return 1;
      })
      .then((code) => {
        // After a close the entry is already gone, `delete` returns false and no exit is sent.
        if (jobs.delete(ch)) service.exit(ch, code);
      });
  });

  service.onClose((ch) => {
    const job = jobs.get(ch);
    jobs.delete(ch);
    job?.abort();
  });
}
