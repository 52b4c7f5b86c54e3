import type { RunState } from '../../../common/task.ts';

/** Failed runs in a row after which a task or hook disables itself. */
const MAX_CONSECUTIVE_FAILS = 3;
const SUMMARY_CHARS = 500;

export interface RunResult {
  ok: boolean;
  summary?: string;
  /** The program was closed in the middle, which says nothing against the task. */
  cutOff?: boolean;
}

export function neverRun(createdAt: number): RunState {
  return { createdAt, lastRun: 0, lastStatus: '', lastSummary: '', failCount: 0 };
}

export function noteStart(state: RunState): object {
  state.lastRun = Date.now();
  return {};
}

export function noteResult(state: RunState, { ok, summary = '', cutOff }: RunResult): void {
  state.lastStatus = ok ? 'ok' : 'error';
  state.lastSummary = summary.slice(0, SUMMARY_CHARS);
  if (!cutOff) state.failCount = ok ? 0 : state.failCount + 1;
}

/** True when this call has disabled it. Only a success resets the count, so re-enabling grants one more try. */
export function disableIfFailing(record: RunState & { enabled: boolean }): boolean {
  const failing = record.enabled && record.failCount >= MAX_CONSECUTIVE_FAILS;
  if (failing) record.enabled = false;
  return failing;
}
