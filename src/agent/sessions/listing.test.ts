/*
 * Checks session listing, lookup, deletion, locks and recent workspaces against real files. Most
 * tests take a bench with its own paths, seed session or lock files as text, and then compare what
 * the listing functions return with what is left on disk. Seeded sessions date from 2020, so they
 * sort behind those started during a test.
 */
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../test/support/home.ts';
import { sessionBench } from '../../../test/support/sessions.ts';
import { userMessage } from '../../common/message/record.ts';
import { recoverLegacySessions } from '../../platform/foundation/home/session-recovery.ts';
import { hotIndexFile } from './index-files.ts';
import {
  deleteSessionFiles,
  getSessionSummary,
  latestSession,
  listAllSessionSummaries,
  listSessionSummaries,
} from './listing.ts';
import { isSessionLocked } from './lock.ts';
import { flushSessionIndex } from './session-index.ts';
import { listRecentWorkspaces, touchRecentWorkspace } from './state-file.ts';

/** Session files `s0`, `s1`, … one hour apart from the start of 2020. */
function oldSessions(count: number): Record<string, string> {
  const file = (ts: string) =>
    [
      { type: 'meta', key: 'start', value: { model: '', channel: 'cli' }, ts },
      { type: 'message', message: { role: 'user', content: 'old' }, ts },
    ]
      .map((entry) => `${JSON.stringify(entry)}\n`)
      .join('');
  // `Date.UTC` carries hours past 23 into later days and months, so `s743` is the last session of
  // January and `s744` the first of February.
  return Object.fromEntries(
    Array.from({ length: count }, (_, hour) => [
      `s${hour}.jsonl`,
      file(new Date(Date.UTC(2020, 0, 1, hour)).toISOString()),
    ]),
  );
}

test.each(['sync', 'async'] as const)('a lost index loses no session and counts no %s entry twice', async (persist) => {
  const { paths, start } = sessionBench();
  writeTree(paths.sessions, oldSessions(1));
  const live = start({ persist });
  live.addMessage(userMessage('one'));
  await live.flush();
  flushSessionIndex(paths);

  rmSync(hotIndexFile(paths));
  // The index is flushed before the session here, so with async persistence this message may not
  // be in the file yet when the lost index is built again. The count must come out as 2 either
  // way.
  live.addMessage(userMessage('two'));
  flushSessionIndex(paths);
  await live.flush();
  expect(listSessionSummaries(paths)).toMatchObject([
    { id: live.id, messageCount: 2, lastUserMessage: 'two', channel: 'web', locked: true },
    { id: 's0', messageCount: 1, model: '', locked: false },
  ]);
});

test('old sessions move to monthly shards, and stay findable, resumable and deletable', () => {
  const { paths, load } = sessionBench();
  writeTree(paths.sessions, oldSessions(1300));
  // The newest 500, `s800` to `s1299`, stay in the hot index. Of the 800 that spill, `s0` to
  // `s743` go to the January shard and `s744` to `s799` to the February one.
  expect(listSessionSummaries(paths)).toHaveLength(500);
  expect(readdirSync(join(paths.sessions, 'index'))).toEqual(['2020-01.json', '2020-02.json']);

  // Resuming brings an archived session back into the short list, but it is no activity: the
  // session keeps its old time and so comes last. The full list must still count it once.
  load('s0').resume();
  const lastTime = '2020-01-01T00:00:00.000Z';
  expect(listSessionSummaries(paths).at(-1)).toMatchObject({ id: 's0', channel: 'cli', messageCount: 1, lastTime });
  expect(listAllSessionSummaries(paths)).toHaveLength(1300);
  expect(getSessionSummary(paths, ' s1 ')).toMatchObject({ lastUserMessage: 'old' });

  // Neither an index row nor an archived copy may bring the deleted session back, so the next
  // oldest takes its place at the end.
  expect(deleteSessionFiles(paths, 's0')).toBe(true);
  expect(listAllSessionSummaries(paths).at(-1)?.id).toBe('s1');
});

test('a session that is recovered from an older installation is listed among the others', () => {
  const { paths, start } = sessionBench();
  const { id } = start();
  // Listing first means that an index already exists when the old session arrives, so the
  // recovered file must find its way into it.
  expect(listSessionSummaries(paths)).toHaveLength(1);
  recoverLegacySessions(writeTree(tempDir(), { 'sessions/s0.jsonl': oldSessions(1)['s0.jsonl'] ?? '' }), paths.root);
  expect(listSessionSummaries(paths).map((row) => row.id)).toEqual([id, 's0']);
});

test('an id cannot reach outside the sessions directory', () => {
  const { paths } = sessionBench();
  // The lock `{}` would count as stale and be removed if `../x` were ever resolved to it, so its
  // survival shows that the path was not followed.
  writeTree(paths.root, { 'x.jsonl': '', 'x.lock': '{}', 'sessions/s.jsonl': '' });
  expect(getSessionSummary(paths, '../x')).toBeNull();
  expect(deleteSessionFiles(paths, '../x')).toBe(false);
  expect(readdirSync(paths.root)).toEqual(['sessions', 'x.jsonl', 'x.lock']);
});

test('the latest session is never a sub-agent, and one that is open elsewhere is passed over', () => {
  const { paths, start } = sessionBench();
  writeTree(paths.sessions, oldSessions(1));
  // This session keeps its lock while the two below release theirs, so only their channels can
  // rule those out.
  const open = start();
  start({ channel: `subagent:${open.id}` }).releaseLock();
  start({ channel: 'task:t' }).releaseLock();
  expect(latestSession(paths, '/work')?.id).toBe(open.id);
  expect(latestSession(paths, '/work', { skipLocked: true })?.id).toBe('s0');
  // With `lockedStateReturnsNull` a locked latest session gives null instead of falling back to
  // the older `s0`.
  expect(latestSession(paths, '/work', { skipLocked: true, lockedStateReturnsNull: true })).toBeNull();
});

// A process id from another host cannot be checked here, so that lock counts as held. On this
// machine the process has to be running, as the parent process is; 2 ** 30 lies above the ids that
// Linux hands out.
test.each([
  [{ pid: 2 ** 30, hostname: 'another-machine' }, true],
  [{ pid: process.ppid }, true],
  // Left by a run in the same container, where each has the same process id.
  [{ pid: process.pid, owner: 'lock_of_a_killed_run' }, false],
  [{ pid: 2 ** 30 }, false],
  [{}, false],
])('the lock %j is held: %s', (lock, held) => {
  const { paths } = sessionBench();
  writeTree(paths.sessions, { 's.lock': JSON.stringify(lock) });
  expect(isSessionLocked(paths, 's')).toBe(held);
  // Asking has a side effect: a lock that nobody holds is deleted, while a held one stays.
  expect(existsSync(join(paths.sessions, 's.lock'))).toBe(held);
});

test('the six most recent workspaces are remembered, each once', () => {
  const { paths } = sessionBench();
  // `/7` pushes out `/1`, the blank path is ignored, and `/x/../4` is normalized to `/4`, which
  // moves to the front instead of appearing twice.
  for (const dir of ['/1', '/2', '/3', '/4', '/5', '/6', '/7', ' ', '/x/../4']) touchRecentWorkspace(paths, dir);
  expect(listRecentWorkspaces(paths).map(({ path }) => path)).toEqual(['/4', '/7', '/6', '/5', '/3', '/2']);
});
