/*
 * Checks that saves exclude each other, first across real processes and then against a lock that
 * is never released. In the first test a holder sits inside the lock while six writers are let go,
 * and is then killed so that they must take over from a dead owner. The second replaces the clock,
 * so the time limit passes without waiting.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { tempHome } from '../../../../test/support/home.ts';
import { tryProcessLock } from '../process/lock.ts';
import { loadConfig, setConfigValue } from './store.ts';

/** Runs code in a process of its own, which has loaded the store once `ready` resolves, and acts on `go`. */
function startProcess(code: string) {
  // Reading standard input blocks until it is closed, which keeps the holder inside its
  // synchronous work and so inside the lock.
  const script = `
    import { readFileSync, writeSync } from 'node:fs';
    import { setConfigValue } from '${new URL('store.ts', import.meta.url).href}';
    import { withConfigLock } from '${new URL('lock.ts', import.meta.url).href}';
    const waitForGo = () => { writeSync(1, 'ready'); readFileSync(0); };
    ${code}`;
  const child = spawn(process.execPath, ['--input-type=module', '-e', script], { stdio: ['pipe', 'pipe', 'inherit'] });
  onTestFinished(() => void child.kill('SIGKILL'));
  // The listeners are attached at once, so an early event is not missed.
  return { child, ready: once(child.stdout, 'data'), exit: once(child, 'exit'), go: () => child.stdin.end() };
}

test('six processes write at once behind a live, then a dead lock, and lose nothing', async () => {
  const { configFile } = tempHome();
  const names = ['a', 'b', 'c', 'd', 'e', 'f'];
  const holder = startProcess('withConfigLock(undefined, waitForGo);');
  const writers = names.map((name) =>
    startProcess(
      `waitForGo(); for (const key of ['token', 'secret']) setConfigValue(undefined, 'plugins.${name}.' + key, '${name}');`,
    ),
  );
  await Promise.all([holder, ...writers].map(({ ready }) => ready));

  for (const writer of writers) writer.go();
  // Seeing a claim means that a writer has met the live lock. After one second without any, the
  // test goes on regardless.
  const claims = () => readdirSync(dirname(configFile)).filter((name) => name.includes('.claim-'));
  // A claim is there only for a moment, so this looks as often as it can.
  for (const until = Date.now() + 1000; claims().length === 0 && Date.now() < until;);
  expect(existsSync(configFile)).toBe(false);
  // SIGKILL gives the holder no chance to run its `finally`, so the lock is left behind.
  holder.child.kill('SIGKILL');

  expect(await Promise.all(writers.map(({ exit }) => exit))).toEqual(names.map(() => [0, null]));
  const { plugins } = loadConfig().config;
  for (const name of names) expect(plugins[name]).toEqual({ token: name, secret: name });
  // Neither the lock nor a claim may remain.
  expect(readdirSync(dirname(configFile)).sort()).toEqual(['.secretkey', 'config-backups', 'config.json']);
});

test('a lock that stays held for five seconds fails the save', () => {
  const { configFile } = tempHome();
  // Taken directly, not through `withConfigLock`, so the save does not count as re-entrant.
  tryProcessLock(`${configFile}.lock`);
  let now = 0;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000));
  onTestFinished(() => clock.mockRestore());

  expect(() => setConfigValue(configFile, 'a', 1)).toThrow('Another process');
  // The first reading gives 1000 and the sixth 6000, which is the limit of 5000 later.
  expect(now).toBe(6000);
  expect(existsSync(configFile)).toBe(false);
});
