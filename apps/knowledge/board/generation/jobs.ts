import { computed, watch } from 'vue';
import { errorCode, errorMessage } from '../../../../src/common/errors.ts';
import type { GenSpec } from '../../../../src/common/board/model/records.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import { createTimer } from '../../../../web/widgets/lifetime.ts';
import type { BoardSession } from '../session/board-session.ts';
import { outcomeOf } from './requests.ts';

export type Job = NonNullable<GenSpec['job']>;

const ASK_EVERY_MS = 5000;

/** Failures to ask, which say nothing about the job. */
const PASSING = /time[d ]*out|network|fetch|econn|enotfound|socket|abort|\b(?:429|5\d\d)\b/i;
const FAILED = /fail|error|cancel/i;

interface Context {
  os: Pick<Os, 'invoke'>;
  onDone(card: string, job: Job, path: string): Promise<unknown>;
  /** The message is empty when the provider gives none. */
  onFailed(card: string, job: Job, message: string): unknown;
}

/** Asks after the jobs of a board's cards until each is done. A job is part of its card, and so outlives everything. */
export function followJobs(board: BoardSession, { os, onDone, onFailed }: Context): void {
  const waiting = computed(() =>
    board.readonly.value
      ? []
      : board.settled.value.nodes.flatMap(({ id, gen }) => (gen?.job ? { card: id, job: gen.job } : [])),
  );
  const asked = new Set<string>();
  const timer = createTimer(ASK_EVERY_MS);

  async function ask(card: string, job: Job): Promise<void> {
    if (asked.has(job.id)) return;
    asked.add(job.id);
    try {
      const call = { action: `${job.action}_status`, model: job.model, job_id: job.id };
      const { path, status } = outcomeOf(await os.invoke('llm', call, { reportError: false }));
      if (path) await onDone(card, job, path);
      else if (FAILED.test(status)) onFailed(card, job, '');
    } catch (error) {
      // Without a connection the failure has a code. What the tool itself reports has none.
      const message = errorMessage(error);
      if (!errorCode(error) && !(error instanceof Error && error.cause) && !PASSING.test(message)) {
        onFailed(card, job, message);
      }
    } finally {
      asked.delete(job.id);
    }
  }

  function askAll(): void {
    timer.cancel();
    for (const { card, job } of waiting.value) void ask(card, job);
    if (waiting.value.length > 0) timer.start(askAll);
  }
  watch(() => waiting.value.map(({ job }) => job.id).join(), askAll, { immediate: true });
}
