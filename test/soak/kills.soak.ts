// SIGKILL at random moments of work: every start succeeds, nothing acknowledged is lost and no child lives on
// but the browser, which the next start takes over.
import assert from 'node:assert/strict';
import { randomInt } from 'node:crypto';
import { sleep } from '../../src/common/time.ts';
import { cleanUp, whenDone } from '../support/lifetime.ts';
import { startProgram } from '../support/program.ts';
import { createLedger } from './ledger.ts';
import { browsersIn, dependantsIn, processesIn, survivors } from './processes.ts';
import { ALL_JOBS, nextMark, SERVICE_APP, startWork, taskOf, type User, workingHome } from './workload.ts';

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
  whenDone(async () => {
    for (const pid of browsersIn(home.dir)) process.kill(pid);
    await survivors(home.dir, [...processesIn(home.dir).keys()]);
  });
  const ledger = createLedger(home);
  let sids: string[] = [];
  let orphans: number[] = [];
  let children = 0;
  const browsers = new Set<number>();

  for (let kills = 0; ; kills++) {
    // Some starts are cut short too, the very first among them.
    if (kills % 5 === 0) {
      const starting = startProgram(home, ['web', '--port', '0']);
      await sleep(randomInt(100, 1200));
      await starting.stop('SIGKILL');
      orphans = dependantsIn(home.dir);
    }

    const { server, user } = await startWork(home);
    await ledger.verify(user, kills < KILLS ? sids : undefined);
    assert.deepEqual(await survivors(home.dir, orphans), [], 'Children outlived the server');
    if (kills === KILLS) break;

    // One conversation goes on across the crash, and one is new.
    const resumed = sids.findLast((sid) => user.all('session').some((opened) => opened.sid === sid));
    sids = [await user.newSession(), resumed ?? (await user.newSession())];
    user.send('service_open', { name: SERVICE_APP });
    await Promise.race([randomMoment(user), changeSettings(user), ...sids.map((sid) => chatOn(user, sid))]);
    // A kill between a log line and its checkpoint looks like a cut log, and the next start says so.
    assert.equal(server.output.stderr.replace('ostrel logkey tail\n', ''), '');
    await server.stop('SIGKILL');
    orphans = dependantsIn(home.dir);
    children += orphans.length;
    for (const pid of browsersIn(home.dir)) browsers.add(pid);

    await user.closed;
    ledger.record(user.frames);
    const failed = [...user.all('tool_result').filter(({ ok }) => !ok), ...user.all('service_error')];
    assert.deepEqual(failed, [], 'Tools or the service failed');
  }
  assert.ok(browsersIn(home.dir).length <= 1, 'A second browser was started beside the one left over');
  console.log(`${KILLS} kills: ${ledger.summary()} kept; all ${children} children ended by themselves`);
  console.log(`Browsers started in all: ${browsers.size}`);
} finally {
  await cleanUp();
}
