// The disk fills up under a working server: the user is told, nothing stored is harmed, and work goes on once there is room.
import assert from 'node:assert/strict';
import { appendFileSync, readFileSync, rmSync, statfsSync, statSync, truncateSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { hasErrorCode } from '../../src/common/errors.ts';
import { cleanUp } from '../support/lifetime.ts';
import { createLedger } from './ledger.ts';
import { connectUser, type Job, nextMark, startWork, taskOf, type User, workingHome } from './workload.ts';

const BALLAST = join(tmpdir(), 'ballast');
const JOBS: Job[] = ['talk', 'file', 'entry', 'task', 'command', 'mcp', 'search'];
const TOLD = /no (space|room) left|disk is full/i;

/** Takes all the room but `spareBlocks`, so that writes fail at different depths of a turn. */
function fillDisk(spareBlocks: number): void {
  const { bavail, bsize } = statfsSync(tmpdir());
  assert.ok(bavail * bsize < 100e6, 'This needs a small disk of its own: use `npm run soak full-disk`');
  try {
    appendFileSync(BALLAST, Buffer.alloc(bavail * bsize));
  } catch (error) {
    // The server took some of the room meanwhile, so the disk is full all the same.
    if (!hasErrorCode(error, 'ENOSPC')) throw error;
  }
  truncateSync(BALLAST, statSync(BALLAST).size - spareBlocks * bsize);
}

/** Does a job, and gives the failures that the user was shown. */
async function failuresOf(user: User, sid: string, job: Job): Promise<string[]> {
  const from = user.frames.length;
  await user.chat(sid, job);
  return user.frames.slice(from).flatMap((frame) => {
    if (frame.e === 'error') return [frame.message];
    if (frame.e === 'chat_done' && frame.error) return [frame.error];
    return frame.e === 'tool_result' && !frame.ok ? [frame.preview] : [];
  });
}

async function workWithRoom(user: User, sid: string): Promise<void> {
  rmSync(BALLAST, { force: true });
  for (const job of JOBS)
    assert.deepEqual(await failuresOf(user, sid, job), [], `"${job}" fails although there is room`);
}

try {
  const home = await workingHome();
  const ledger = createLedger(home);
  const first = await startWork(home);
  const { user } = first;
  const sid = await user.newSession();
  await workWithRoom(user, sid);
  ledger.record(user.frames);

  let told = 0;
  for (const spareBlocks of [0, 1, 2, 3, 5, 8]) {
    let from = user.frames.length;
    for (const job of JOBS) {
      fillDisk(spareBlocks);
      const failures = await failuresOf(user, sid, job);
      for (const failure of failures) assert.match(failure, TOLD);
      if (failures.length > 0) told++;
    }
    // A conversation goes on from memory when its file takes no more; a notification says so.
    ledger.record(user.frames.slice(from), { messages: false });
    from = user.frames.length;
    await workWithRoom(user, sid);
    ledger.record(user.frames.slice(from));
  }
  await user.next('notify', (notice) => TOLD.test(JSON.stringify(notice)));
  assert.ok(told > 0, 'No turn met the full disk');

  const config = readFileSync(home.configFile, 'utf8');
  const writes = [
    () => user.request('config_set', { key: 'web.sessionIdleMinutes', value: 45 }),
    () => user.request('task_save', { task: taskOf(nextMark()) }),
    () => user.knowledge({ action: 'create', title: nextMark(), content: 'No room for this.' }),
  ];
  for (const write of writes) {
    fillDisk(0);
    assert.match(JSON.stringify(await write()), TOLD);
  }
  assert.equal(readFileSync(home.configFile, 'utf8'), config);
  await ledger.verify(await connectUser(first.server));

  // A start on the full disk either works or says why it cannot.
  await first.server.stop();
  fillDisk(0);
  await startWork(home).then(
    ({ server }) => server.stop(),
    (error: Error) => assert.match(error.message, TOLD),
  );

  rmSync(BALLAST);
  const second = await startWork(home);
  await ledger.verify(second.user);
  await workWithRoom(second.user, sid);
  console.log(`${told} turns and ${writes.length} other writes failed and said why; ${ledger.summary()} kept`);
} finally {
  await cleanUp();
}
