/*
 * Runs the parent watch in real child processes, because it ends the process it lives in. The
 * child prints "clean" from its clean-up, so the expected output together with exit code 0 shows
 * that the clean-up ran once and that the exit was an orderly one.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { whenDone } from '../../../../test/support/lifetime.ts';

/** A child that would run for ever, but for the watch. */
function startChild(cleanup: string, hostPid = process.pid) {
  const script = `
    import { exitWithParent } from ${JSON.stringify(new URL('./parent-watch.ts', import.meta.url))};
    exitWithParent(async () => { process.stdout.write('clean'); ${cleanup} });
    process.stdin.resume();
    setInterval(() => {}, 1000);`;
  const child = spawn(process.execPath, ['-e', script], { env: { ...process.env, OSTREL_HOST_PID: `${hostPid}` } });
  whenDone(() => child.kill('SIGKILL'));
  return { child, ending: Promise.all([text(child.stdout), once(child, 'exit')]) };
}

// A clean-up that throws ends the child at once through the rejection. One that hangs is cut off
// by the three-second timer.
test.each([
  ['fails', 'throw new Error("no")'],
  ['hangs', 'await new Promise(() => {})'],
])('the end of input ends a child whose clean-up %s', async (_, cleanup) => {
  const { child, ending } = startChild(cleanup);
  child.stdin.end();
  expect(await ending).toEqual(['clean', [0, null]]);
});

test('a child notices that its host is dead although the pipe is open', async () => {
  // `spawnSync` returns after the process has ended, so this id belongs to nobody. Standard input
  // stays open here, which leaves the two-second poll to notice.
  const deadPid = spawnSync(process.execPath, ['-v']).pid;
  expect(await startChild('', deadPid).ending).toEqual(['clean', [0, null]]);
});
