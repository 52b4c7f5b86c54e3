/*
 * Words a wake-up twice: as the message that the model reads and as the title of the notification.
 * Jobs and sub-agents get a translated preamble filled with facts, while messages and hooks reach
 * the model in their own text. Long commands and sub-agent results are clipped on the way.
 */
import { clip } from '../../../common/shorten.ts';
import type { SubagentSnapshot } from '../../../common/subagent.ts';
import { renderOutput } from '../../../features/exec/exec-buffer.ts';
import { type ExecJob, type JobEvent, sharedJobs } from '../../../features/exec/jobs.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { WakeItem } from '../sessions/slot.ts';

const COMMAND_CHARS = 200;
const RESULT_CHARS = 6000;

/**
 * Rounds to the nearest second: 1,499 ms gives 1 and 1,500 ms gives 2. A negative span gives 0.
 */
const wholeSeconds = (ms: number) => Math.max(0, Math.round(ms / 1000));

/** What the model reads when it is woken. A job's output counts as read from here on. */
export function wakeMessage(t: Translate, item: WakeItem): string {
  if (item.kind === 'job') return jobWakeMessage(t, item);
  return item.kind === 'subagent' ? subagentWakeMessage(t, item.snap) : item.text;
}

/** The title of the notification that reports a wake-up. */
export function wakeTitle(t: Translate, item: WakeItem): string {
  switch (item.kind) {
    case 'job':
      return t(item.type === 'done' ? 'web.jobDoneNotifyTitle' : 'web.jobRunningNotifyTitle');
    case 'subagent':
      return t('web.subagentNotifyTitle');
    case 'message':
      return t('web.messageWakeNotifyTitle');
    case 'hook':
      return t('web.hookWakeNotifyTitle', { name: item.hookName });
  }
}

function renderJobDelta(t: Translate, job: ExecJob): string {
  return renderOutput(sharedJobs.readNew(job), t).trim() || t('builtin.noOutput');
}

function jobWakeMessage(t: Translate, { type, job }: JobEvent): string {
  const facts = {
    id: job.id,
    command: clip(job.command, COMMAND_CHARS),
    elapsed: wholeSeconds((job.endAt || Date.now()) - job.startAt),
    output: renderJobDelta(t, job),
  };
  // No end status here, as the job still runs. Its output has been read above all the same, so the
  // done message will carry only what came after.
  if (type === 'watchdog') return t('web.jobWatchdogPreamble', facts);
  const status = job.status === 'killed' ? t('web.jobEndKilled') : t('web.jobEndExited', { code: job.code ?? '-' });
  return t('web.jobDonePreamble', { ...facts, status });
}

function subagentWakeMessage(t: Translate, { id, name, status, ms, result, error }: SubagentSnapshot): string {
  // An error takes the place of the result, even when both are there.
  const body = error
    ? t('web.subagentError', { error })
    : t('web.subagentResult', { result: clip(result, RESULT_CHARS) || t('builtin.noOutput') });
  return t('web.subagentDonePreamble', { name: name || id, id, status, elapsed: wholeSeconds(ms), body });
}
