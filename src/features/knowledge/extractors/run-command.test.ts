/*
 * Checks the command runner against real processes. The table covers unconfined runs: input,
 * output cap, exit code, timeout and programs that cannot start, each reported as a result rather
 * than thrown. The other tests start programs under bwrap and look at the real file system
 * afterwards, because a write inside the sandbox may succeed without reaching the host. They are
 * skipped where no sandbox can be started.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { needs } from '../../../../test/support/needs.ts';
import { toolContext } from '../../../../test/support/tool-context.ts';
import { commandSandboxAvailable } from '../../../platform/security/command-sandbox.ts';
import { commandSandbox, runCommand } from './run-command.ts';

/**
 * Uses the Node binary that runs the tests, so the scripts do not depend on the search path.
 */
const node = (script: string) => [process.execPath, '-e', script];

test.each([
  ['its input', node('process.stdin.pipe(process.stdout)'), { input: '你好' }, { ok: true, stdout: '你好', error: '' }],
  ['output up to the cap', node('process.stdout.write("abcd")'), { maxBytes: 4 }, { ok: true, stdout: 'abcd' }],
  [
    'one byte more',
    node('process.stdout.write("abcde")'),
    { maxBytes: 4 },
    { stdout: '', error: 'output exceeds 4 bytes' },
  ],
  [
    'a failure',
    node('console.error("x".repeat(999)); process.exit(3)'),
    {},
    { ok: false, code: 3, error: 'x'.repeat(300) },
  ],
  ['a hang', node('setInterval(() => {}, 99)'), { timeoutMs: 50 }, { timeout: true, error: 'timeout after 50ms' }],
  ['a missing program', ['no-such-program'], {}, { ok: false, missing: true }],
  ['an impossible argument', ['echo', '\0'], {}, { ok: false, missing: false }],
])('the runner reports %s', async (_, argv, options, result) => {
  // Only the listed fields are compared, so a row leaves out what does not matter to it.
  expect(await runCommand(argv, options)).toMatchObject(result);
});

test('a confined program writes only to its write roots, and is known to be missing', async (context) => {
  needs(context, 'bwrap');
  const { ctx, workspace, home } = toolContext({ config: { security: { sandbox: 'bwrap' } } });
  if (!commandSandboxAvailable()) context.skip('no sandbox can be started here');
  const touch = (path: string, roots: string[]) => runCommand(['touch', path], { sandbox: commandSandbox(ctx, roots) });

  expect(await touch(join(workspace, 'x'), [])).toMatchObject({ ok: false });
  expect(await touch(join(workspace, 'y'), [workspace])).toMatchObject({ ok: true });
  // The result is not checked, since the program sees a temporary home and may well succeed there;
  // what counts is that the file is absent from the real one.
  await touch(join(home, 'z'), []);
  expect([join(workspace, 'x'), join(home, 'z')].filter(existsSync)).toEqual([]);
  // Under bwrap the wrapper itself starts, so `missing` has to be recognised from its error
  // output.
  expect(await runCommand(['no-such-program'], { sandbox: commandSandbox(ctx) })).toMatchObject({ missing: true });
});

test('a confined program can be given a /var/tmp of its own', async (context) => {
  needs(context, 'bwrap');
  const { ctx } = toolContext({ config: { security: { sandbox: 'bwrap' } } });
  if (!commandSandboxAvailable()) context.skip('no sandbox can be started here');
  // The process id keeps test runs at the same time from meeting in the shared directory.
  const path = `/var/tmp/ostrel-test-${process.pid}`;
  const touch = (ownVarTmp: boolean) => runCommand(['touch', path], { sandbox: { ...commandSandbox(ctx), ownVarTmp } });

  // Without its own directory the write is refused; with one it succeeds, yet the file never
  // appears on the host.
  expect([(await touch(false)).ok, (await touch(true)).ok, existsSync(path)]).toEqual([false, true, false]);
});
