/*
 * Runs the web restarter against a temporary data root under fake timers, so that the idle
 * polling, the grace period and the lock file can be checked to the millisecond. Each test builds
 * its case with `host`, which joins real run files to a mocked `performRestart` and lets the test
 * steer idleness. The last cases have the mock call the real `scheduleSuccessor`, to see that a
 * failed hand-over leaves the host ready for another restart.
 */
import { existsSync } from 'node:fs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { LAUNCHER_FILE } from '../install-tree.ts';
import { createWebRestarter, type PerformRestart } from './restarter.ts';
import { readRestartRequest, runFile, writeRestartRequest } from './run-files.ts';
import { scheduleSuccessor } from './successor.ts';

function host({ idle = true, files = {} } = {}) {
  const paths = { root: writeTree(tempDir(), files) };
  // An object rather than a plain boolean, so that a test can flip it after the restarter has
  // captured `isIdle`.
  const system = { idle };
  const performRestart = vi.fn<PerformRestart>();
  const notices: string[] = [];
  const restarter = createWebRestarter({
    paths,
    performRestart,
    isIdle: () => system.idle,
    notify: (title) => notices.push(title),
  });
  return { paths, system, performRestart, notices, restarter, locked: () => existsSync(runFile(paths, 'lock')) };
}

// The fake clock moves `Date.now()` as well, from which the restarter computes how long a request
// has waited.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('a restart waits until the system is idle, then for the grace period', async () => {
  const { restarter, system, performRestart, notices, locked } = host({ idle: false });
  expect(restarter.request({ reason: 'agent' })).toEqual({ ok: true, status: 'queued', warnings: [] });
  expect(restarter.request().status).toBe('pending');
  await vi.advanceTimersByTimeAsync(3000);
  expect(restarter.status()).toEqual({ pending: true, executing: false, queuedMs: 3000, idle: false });

  system.idle = true;
  // The next poll comes 1000 ms later and starts the grace period of 800 ms, so the restart is due
  // after 1800 ms; this stops one short.
  await vi.advanceTimersByTimeAsync(1799);
  expect(restarter.request({ force: true }).status).toBe('pending');
  expect(performRestart).not.toHaveBeenCalled();
  expect(locked()).toBe(true);

  // Far longer than needed, to show that the poll was cleared and the restart happens once.
  await vi.advanceTimersByTimeAsync(5000);
  expect(performRestart.mock.calls).toEqual([[{ force: false, reason: 'agent' }]]);
  expect(notices).toEqual(['web.restartQueuedTitle', 'web.restartingTitle']);
  expect([locked(), restarter.executing]).toEqual([false, false]);
});

test('force overtakes a queued request and keeps its reason', async () => {
  const { restarter, paths, performRestart } = host({ idle: false });
  writeRestartRequest(paths);
  restarter.checkTrigger();
  expect([restarter.pending, readRestartRequest(paths)]).toEqual([true, null]);

  // The dropped request had no reason, so `checkTrigger` put `cli` in its place, and that is what
  // the forced restart inherits.
  expect(restarter.request({ force: true }).status).toBe('restarting');
  await vi.runAllTimersAsync();
  expect(performRestart.mock.calls).toEqual([[{ force: true, reason: 'cli' }]]);
});

test('a system that stays busy cancels the restart after five minutes', async () => {
  const { restarter, notices, locked } = host({ idle: false });
  restarter.request();
  // The poll at exactly 300,000 ms still waits, since the limit must be exceeded; the one at
  // 301,000 ms cancels.
  await vi.advanceTimersByTimeAsync(300_000);
  expect(restarter.pending).toBe(true);
  await vi.advanceTimersByTimeAsync(1000);
  expect([restarter.pending, locked(), notices.at(-1)]).toEqual([false, false, 'web.restartCancelledTitle']);
});

test.each([
  ['queued', false, false],
  ['being carried out', true, true],
])('shutting down with a restart %s', (_, idle, keepsLock) => {
  const { restarter, notices, locked } = host({ idle });
  restarter.request();
  restarter.dispose();
  expect([locked(), notices.length, restarter.request().status]).toEqual([keepsLock, 1, 'pending']);
});

test.each([
  ['a live rival', process.ppid, 0, 'locked'],
  ['a live rival, long ago', process.ppid, 31, 'restarting'],
  ['a dead process', 2 ** 30, 0, 'restarting'],
  ['nobody', 'garbage', 0, 'restarting'],
  ['this process', process.pid, 0, 'restarting'],
])('a lock taken by %s', (_, pid, minutes, status) => {
  // Staleness begins after 30 minutes, so an age of 31 loses even with a live owner. An unreadable
  // pid reads as 0, which counts as no holder.
  const files = { 'run/restarting.json': JSON.stringify({ pid, ts: Date.now() - minutes * 60_000 }) };
  expect(host({ files }).restarter.request().status).toBe(status);
});

test('a lock that cannot be created is an error', () => {
  expect(host({ files: { run: '' } }).restarter.request()).toMatchObject({
    status: 'error',
    error: expect.any(String),
  });
});

test.each([
  ['its manifest cannot be written', { 'run/restart.json/in-the-way': '' }, process.execPath],
  ['its watcher cannot start', {}, '/missing/node'],
])('the host stays up, and says so, when %s', async (_, files, execPath) => {
  const { restarter, paths, performRestart, notices, locked } = host({ files });
  // The real scheduler throws before this process would have to exit, and the restarter turns that
  // into the failure notice.
  performRestart.mockImplementation(() => scheduleSuccessor({ paths, execPath, argv: [LAUNCHER_FILE, 'web'] }));
  restarter.request();
  await vi.runAllTimersAsync();
  expect([notices.at(-1), locked(), restarter.executing]).toEqual(['web.restartFailedTitle', false, false]);
});
