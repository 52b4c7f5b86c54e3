/*
 * Checks what following a job reports for each kind of answer, and that the asking repeats until
 * its scope is stopped. Each row supplies a fake call and the reports expected after the first
 * round; fake timers then step through the later rounds.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { computed, effectScope } from 'vue';
import { codedError } from '../../../../src/common/errors.ts';
import { WS_DISCONNECTED } from '../../../../src/common/protocol/request.ts';
import type { BoardSession } from '../session/board-session.ts';
import { followJobs } from './jobs.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const job = { action: 'video', model: 'p/film', id: 'j1' };
const answer = (data: object) => async () => ({ data });
const failure = (error: Error) => () => Promise.reject(error);

// The cancelled job arrives as a normal answer without a message, so its report ends in a bare
// space. Of the rejections, only the last has neither a code nor wording that counts as passing.
test.each([
  ['a film', answer({ path: 'generated/a.mp4' }), ['done generated/a.mp4']],
  ['a job that goes on', answer({ jobId: 'j1', status: 'running' }), []],
  ['a job that was cancelled', answer({ status: 'Cancelled' }), ['failed ']],
  ['no connection', failure(codedError(WS_DISCONNECTED, 'Not connected')), []],
  ['a provider that can not be reached', failure(new Error('socket hang up')), []],
  ['a provider that is overloaded', failure(new Error('HTTP 503')), []],
  ['a failed job', failure(new Error('The video failed: quota exceeded')), ['failed The video failed: quota exceeded']],
])('%s', async (_name, invoke, told) => {
  const heard: string[] = [];
  const asked = vi.fn(invoke);
  // The job stays on this card even after a report, so every row is asked about again.
  const board = {
    readonly: computed(() => false),
    settled: computed(() => ({ nodes: [{ id: 'a', gen: { v: 1, mode: 'video', job } }], edges: [] })),
  } as unknown as BoardSession;
  const scope = effectScope();
  scope.run(() =>
    followJobs(board, {
      os: { invoke: asked as never },
      onDone: async (_card, _job, path) => heard.push(`done ${path}`),
      onFailed: (_card, _job, message) => heard.push(`failed ${message}`),
    }),
  );
  // Advancing by zero settles the first answer without reaching the next round.
  await vi.advanceTimersByTimeAsync(0);
  expect([heard, asked.mock.lastCall]).toEqual([
    told,
    ['llm', { action: 'video_status', model: 'p/film', job_id: 'j1' }, { reportError: false }],
  ]);

  // A board that is closed asks no more.
  await vi.advanceTimersByTimeAsync(5000);
  // One call came at the start and one after 5000 ms.
  expect(asked).toHaveBeenCalledTimes(2);
  scope.stop();
  // Without the stop, 20 seconds would bring further rounds.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(asked).toHaveBeenCalledTimes(2);
});
