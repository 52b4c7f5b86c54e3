/*
 * Carries out one action on a background job and turns the result into text for the agent. Listing
 * needs no job id; the other actions look the job up first, then optionally stop it or wait for
 * it, and all end in the same report. The report is built after the wait, so it shows the state
 * the job has reached by then.
 */
import type { ToolContext } from '../../agent/tools/context.ts';
import { fail, ok, type ToolResult } from '../../agent/tools/result.ts';
import { clip } from '../../common/shorten.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { renderOutput } from './exec-buffer.ts';
import { KILL_GRACE_MS, sharedJobs, type ExecJob, type JobManager } from './jobs.ts';

const EXEC_WAIT_DEFAULT = 60_000;
/** Long enough for the report to show a job that only SIGKILL could end as ended. */
const KILL_WAIT_MS = KILL_GRACE_MS + 500;

interface JobArgs {
  action?: string;
  job_id?: string;
  timeout?: number;
}

/** The actions `list`, `status`, `wait` and `kill`. */
export async function actOnJobs({ action, job_id: jobId, timeout }: JobArgs, ctx: ToolContext): Promise<ToolResult> {
  const { jobs = sharedJobs, signal, t } = ctx;
  if (action === 'list') return jobList(jobs.list(), t);
  if (!jobId) return fail(t('builtin.jobNeedId'));
  const job = jobs.get(jobId);
  if (!job) return fail(t('builtin.jobNotFound', { jobId }));

  if (action === 'kill') {
    jobs.kill(jobId);
    // `kill` only sends the first signal and returns at once, hence the wait. Its result is
    // ignored: even on an abort or a time-out the report follows, and shows whatever state the job
    // is in.
    await jobs.wait(job, KILL_WAIT_MS, signal);
  } else if (action === 'wait' && (await jobs.wait(job, timeout || EXEC_WAIT_DEFAULT, signal)) === 'aborted') {
    return fail(t('builtin.commandAborted'));
  }
  return jobReport(job, jobs, t);
}

const STATE_TEXTS = {
  running: { long: 'builtin.jobStateRunning', short: 'builtin.jobStateShortRunning' },
  killed: { long: 'builtin.jobStateKilled', short: 'builtin.jobStateShortKilled' },
  exited: { long: 'builtin.jobStateExited', short: 'builtin.jobStateShortExited' },
} as const;

function stateText({ status, code, startAt, endAt }: ExecJob, form: 'long' | 'short', t: Translate): string {
  // `endAt` is 0 while the job runs, so `||` falls back to the present. A start at 10000 and an
  // end at 12600 give 2.6, shown as 3; a clock set back gives 0, not a negative number.
  const elapsed = Math.max(0, Math.round(((endAt || Date.now()) - startAt) / 1000));
  return t(STATE_TEXTS[status][form], { elapsed, code });
}

function jobReport(job: ExecJob, jobs: JobManager, t: Translate): ToolResult {
  // Reading moves the job's mark forward and restarts its watchdog, so a second read here would
  // find the text already handed out.
  const output = renderOutput(jobs.readNew(job), t);
  const text = [
    t('builtin.jobStatusLine', { jobId: job.id, command: clip(job.command, 120), state: stateText(job, 'long', t) }),
    output ? `${t('builtin.jobNewOutput')}\n${output}` : t('builtin.jobNoNewOutput'),
    ...(job.buf.sandboxBlocked ? [t('builtin.sandboxBlocked')] : []),
  ].join('\n');
  return job.status === 'exited' && job.code !== 0 ? fail(text) : ok(text);
}

function jobList(jobs: readonly ExecJob[], t: Translate): ToolResult {
  if (jobs.length === 0) return ok(t('builtin.jobListEmpty'));
  const rows = jobs.map((job) => `${job.id}  ${stateText(job, 'short', t)}  ${clip(job.command, 60)}`);
  return ok([t('builtin.jobListHeader', { count: jobs.length }), ...rows].join('\n'));
}
