/*
 * Follows a restart from the manifest to the running successor. The manifest check is tested as a
 * plain function and the failed starts by calling the respawn loop directly; the last two tests
 * run the real watcher as a process of its own. The run directory is the evidence throughout: its
 * lock and manifest must be gone at the end, and what stays behind is the error log or the record
 * of success.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { describe, expect, test, vi } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { whenDone } from '../../../../test/support/lifetime.ts';
import { entryFile, LAUNCHER_FILE } from '../install-tree.ts';
import { pidAlive } from '../process/liveness.ts';
import { validateSuccessorManifest, watchAndRespawn } from './respawn.ts';
import { acquireRestartLock } from './restart-lock.ts';
import {
  consumeRestartDone,
  readSuccessorManifest,
  restartErrorLogFile,
  runDir,
  runFile,
  type SuccessorManifest,
  writeSuccessorManifest,
} from './run-files.ts';

/**
 * Passes the check as it stands, so a refusal in a test comes from the fields changed there.
 */
const MANIFEST = {
  execPath: process.execPath,
  argv: [LAUNCHER_FILE, 'web'],
  cwd: '',
  reason: 'cli',
  parentPid: 0,
  ts: 0,
};

/**
 * Leaves the run directory as a host does before it hands over: lock held and manifest written.
 * Without the lock, the tests could not show that it is freed.
 */
function restarting(changes: Partial<SuccessorManifest>) {
  const paths = { root: tempDir() };
  const manifest = { ...MANIFEST, ...changes };
  acquireRestartLock(paths);
  writeSuccessorManifest(paths, manifest);
  return { paths, manifest, errorLog: () => readFileSync(restartErrorLogFile(paths), 'utf8') };
}

// In the fourth case the relative entry is resolved against `cwd`, giving `/tmp/bin/ostrel.js`,
// which is not the launcher.
test.each([
  [{ execPath: '/bin/sh' }, 'execPath'],
  [{ argv: [LAUNCHER_FILE] }, 'argv'],
  [{ argv: ['/tmp/bin/ostrel.js', 'web'] }, 'entry'],
  [{ argv: ['bin/ostrel.js', 'web'], cwd: '/tmp' }, 'entry'],
  [{ argv: [LAUNCHER_FILE, 'tool'] }, 'subcommand'],
])('a manifest with %j is refused for its %s', (changes, reason) => {
  expect(validateSuccessorManifest({ ...MANIFEST, ...changes })).toEqual({ ok: false, reason });
});

describe('handing over', () => {
  // Three ways to fail: the first child runs and exits, with its own error output landing in the
  // same log. For the second, `spawn` reports the missing file later through an event, logged as
  // code -1. For the third, `spawn` itself throws. The loop does not validate, so these manifests
  // get that far.
  test.each([
    [{ argv: ['-e', 'console.error("port in use"); process.exit(3)'] }, /port in use\n.*early \(code=3\) attempt 2\/2/],
    [{ execPath: '/missing/node' }, /early \(code=-1 error=.*ENOENT\) attempt 2\/2/],
    [{ execPath: '' }, /spawn failed \(attempt 2\/2\): /],
  ])('a successor that never starts leaves its reason and frees the lock (%#)', async (changes, reason) => {
    const { paths, manifest, errorLog } = restarting(changes);
    // The long observation is only a ceiling, as the child's end cuts it short. It keeps a slow
    // machine from counting a dying child as started.
    const outcome = await watchAndRespawn({ paths, manifest, observeMs: 20_000, maxAttempts: 2, retryDelayMs: 1 });
    expect(outcome).toEqual({ ok: false, attempts: 2 });
    expect(errorLog()).toMatch(reason);
    // Manifest and lock are both gone, so a new restart can be scheduled.
    expect(readdirSync(runDir(paths))).toEqual(['restart-error.log']);
  });

  test('the watcher starts nothing for a tampered manifest', () => {
    const { paths, errorLog } = restarting({ execPath: '/bin/sh' });
    // The check comes before the first attempt, so the watcher ends with status 2 and `/bin/sh` is
    // never run.
    expect(spawnSync(process.execPath, [entryFile('restart-watcher'), runFile(paths, 'successor')]).status).toBe(2);
    expect(errorLog()).toContain('invalid successor manifest (execPath); refusing to spawn');
    expect(readdirSync(runDir(paths))).toEqual(['restart-error.log']);
  });

  test('the watcher outlives its host and starts the launcher in its environment', async () => {
    // Preloaded into every process of the hand-over, this holds the launcher before it runs any of the program.
    const root = writeTree(tempDir(), {
      'hold.mjs': `
        import { writeFileSync } from 'node:fs';
        if (process.argv[2] === 'web') {
          writeFileSync('started.json', JSON.stringify({ pid: process.pid, argv: process.argv.slice(1) }));
          await new Promise((resolve) => setTimeout(resolve, 60_000));
          process.exit();
        }`,
    });
    const paths = { root };
    const argv = [LAUNCHER_FILE, 'web', '--port', '0'];
    const script = `
      import { scheduleSuccessor } from ${JSON.stringify(new URL('./successor.ts', import.meta.url))};
      scheduleSuccessor(${JSON.stringify({ paths, argv, reason: 'agent' })});`;
    const env = { ...process.env, NODE_OPTIONS: `--import=${pathToFileURL(join(root, 'hold.mjs')).href}` };
    // The scheduling process has ended once this resolves, so everything after it is the work of
    // the detached watcher. The environment passes down through both, which is how the preload
    // reaches the launcher.
    await once(spawn(process.execPath, ['-e', script], { cwd: root, env, stdio: 'ignore' }), 'exit');
    expect(statSync(runFile(paths, 'successor')).mode & 0o777).toBe(0o600);

    // The record of success is written before the manifest is cleared, so it can be read as soon
    // as the manifest is gone.
    await vi.waitUntil(() => !readSuccessorManifest(paths));
    const done = consumeRestartDone(paths);
    // The successor is detached and no child of this test, so it has to be killed by its pid.
    whenDone(() => done?.pid && process.kill(done.pid));
    expect(done).toMatchObject({ reason: 'agent', attempts: 1 });
    // Reading the record also removes it, hence null the second time.
    expect([pidAlive(done?.pid), consumeRestartDone(paths)]).toEqual([true, null]);
    // The file may be missing or half written at first; a failed read or parse is simply tried
    // again.
    const started = await vi.waitFor((): unknown => JSON.parse(readFileSync(join(root, 'started.json'), 'utf8')));
    // The same pid shows that the recorded process is the launcher itself, and the arguments came
    // through unchanged.
    expect(started).toEqual({ pid: done?.pid, argv });
  });
});
