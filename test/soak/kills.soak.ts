// SIGKILL at random moments of work: every start succeeds, nothing acknowledged is lost and no child lives on.
import assert from 'node:assert/strict';
import { randomInt } from 'node:crypto';
import { sleep } from '../../src/common/time.ts';
import { cleanUp } from '../support/lifetime.ts';
import { startProgram } from '../support/program.ts';
import { createLedger } from './ledger.ts';
import { processesIn, survivors } from './processes.ts';
import { ALL_JOBS, nextMark, startWork, taskOf, type User, workingHome } from './workload.ts';

const KILLS = Number(process.argv[2] ?? 50);
const MOST_FRAMES = 300;

/** Counted in frames rather than in time, so that a slow machine gets as deep into the work as a fast one. */
async function randomMoment({ ws }: User): Promise<void> {
  let left = randomInt(MOST_FRAMES);
  await new Promise<void>((resolve) => ws.on('message', () => left-- === 0 && resolve()));
  await sleep(randomInt(20));
}

async function chatOn(user: User, sid: string): Promise<never> {
  for (;;) {
    const done = await user.chat(sid, ALL_JOBS[randomInt(ALL_JOBS.length)] ?? 'talk');
    assert.ok(done.e === 'chat_done' && !done.error, `A turn failed: ${JSON.stringify(done)}`);
  }
}

async function changeSettings(user: User): Promise<never> {
  for (;;) {
    await user.ask('config_set', { key: 'web.sessionIdleMinutes', value: randomInt(30, 90) }, 'config_saved');
    if (randomInt(8) === 0) await user.ask('task_save', { task: taskOf(nextMark()) }, 'task_saved');
    await sleep(randomInt(300));
  }
}

try {
  const home = await workingHome();
  const ledger = createLedger(home);
  let sids: string[] = [];
  let orphans: number[] = [];
  let children = 0;

  for (let kills = 0; ; kills++) {
    // Some starts are cut short too, the very first among them.
    if (kills % 5 === 0) {
      const starting = startProgram(home, ['web', '--port', '0']);
      await sleep(randomInt(100, 1200));
      await starting.stop('SIGKILL');
      orphans = [...processesIn(home.dir).keys()];
    }

    const { server, user } = await startWork(home);
    await ledger.verify(user, kills < KILLS ? sids : undefined);
    assert.deepEqual(await survivors(home.dir, orphans), [], 'Children outlived the server');
    if (kills === KILLS) break;

    // One conversation goes on across the crash, and one is new.
    const resumed = sids.findLast((sid) => user.all('session').some((opened) => opened.sid === sid));
    sids = [await user.newSession(), resumed ?? (await user.newSession())];
    await Promise.race([randomMoment(user), changeSettings(user), ...sids.map((sid) => chatOn(user, sid))]);
    // A kill between a log line and its checkpoint looks like a cut log, and the next start says so.
    assert.equal(server.output.stderr.replace('ostrel logkey tail\n', ''), '');
    await server.stop('SIGKILL');
    orphans = [...processesIn(home.dir).keys()];
    children += orphans.length;

    await user.closed;
    ledger.record(user.frames);
    const failed = user.all('tool_result').filter(({ ok }) => !ok);
    assert.deepEqual(failed, [], 'Tools failed');
  }
  console.log(`${KILLS} kills: ${ledger.summary()} kept; all ${children} children ended by themselves`);
} finally {
  await cleanUp();
}
