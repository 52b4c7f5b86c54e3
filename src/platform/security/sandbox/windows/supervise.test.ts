/*
 * Runs the supervisor in a child Node process, because it ends the process it runs in, and judges
 * it by exit status and by whether the request's directory is gone. The last test starts the
 * runner's own entry file instead.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../../../test/support/home.ts';
import { entryFile } from '../../../foundation/install-tree.ts';

/** A runner whose container is a shell, and whose request is therefore a script. */
function supervise(script: string) {
  const root = writeTree(join(tempDir(), 'policy'), { request: script });
  // With `-e`, the first extra argument is `process.argv[1]`, here the request file. The third
  // parameter swaps the Windows tree kill for a plain signal to one pid.
  const program = `
    import { superviseContainer } from ${JSON.stringify(new URL('supervise.ts', import.meta.url))};
    superviseContainer('/bin/sh', process.argv[1], (pid) => process.kill(pid));`;
  return { root, runner: spawn(process.execPath, ['--input-type=module', '-e', program, join(root, 'request')]) };
}

// A shell killed by a signal closes with a null code, which the supervisor turns into 1.
test.each([
  ['exit 7', 7],
  ['kill -9 $$', 1],
])('after %s the runner cleans up and exits with %i', async (script, status) => {
  const { root, runner } = supervise(script);
  expect(await once(runner, 'close')).toEqual([status, null]);
  expect(existsSync(root)).toBe(false);
});

test('the container ends with its host', async () => {
  // `exec` makes `sleep` take over the shell's pid. Otherwise the kill would miss it, and it would
  // hold the output open.
  const { root, runner } = supervise('echo started; exec sleep 600');
  await once(runner.stdout, 'data');
  runner.stdin.end();
  // The container shares the runner's output, so that closes only when both have gone.
  expect(await once(runner, 'close')).toEqual([0, null]);
  expect(existsSync(root)).toBe(false);
});

test('the runner starts nothing but the verified executable', async () => {
  const request = join(writeTree(tempDir(), { request: 'exit 0' }), 'request');
  const runner = spawn(process.execPath, [entryFile('windows-mxc-runner'), '/bin/sh', request]);
  expect(await once(runner, 'close')).toEqual([1, null]);
});
