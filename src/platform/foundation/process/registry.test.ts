/*
 * Checks the registry through its public functions: how repeated reports merge into one record,
 * when a control request is refused, and which status remains after a stop that fails while the
 * creator is reporting. No real process is involved; the pids are mere numbers and the callbacks
 * are stubs.
 */
import { expect, test, vi } from 'vitest';
import { tempLogger } from '../../../../test/support/logs.ts';
import { createProcessRegistry } from './registry.ts';

test('registering again merges into the record and keeps its place', () => {
  const { logger, lines } = tempLogger();
  const registry = createProcessRegistry({ logger });
  registry.register({ id: ' job:1 ', kind: 'job', pid: 7, startAt: 5, stop: () => {} });
  registry.register({ id: 'knowledge' });

  // Strict equality also fails on keys that are present but undefined, so this shows that the
  // `stop` callback stays out of the view.
  expect(registry.register({ id: 'job:1', status: 'idle' })).toStrictEqual({
    id: 'job:1',
    kind: 'job',
    title: 'job:1',
    role: '',
    pid: 7,
    status: 'idle',
    startAt: 5,
    endAt: 0,
    canStop: true,
    canRestart: false,
    meta: {},
  });
  // Null clears the pid, whereas the registration above left it out and so kept 7.
  expect(registry.update('job:1', { pid: null })?.pid).toBeNull();
  expect(registry.list().map(({ id }) => id)).toEqual(['job:1', 'knowledge']);
  expect([registry.unregister('job:1'), registry.unregister('job:1')]).toEqual([true, false]);
  // Two new ids give two spawns. The repeated registration, the update and the second `unregister`
  // log nothing.
  expect(lines().map(({ event }) => event)).toEqual(['process.spawn', 'process.spawn', 'process.exit']);
  expect(() => registry.register({ id: ' ' })).toThrow('process id required');
});

test("control goes through the creator's callbacks, where it is offered", async () => {
  const registry = createProcessRegistry();
  const stop = vi.fn();
  // The `restart` callback alone is not enough, since `canRestart` starts as false.
  registry.register({ id: 'a', canStop: false, stop, restart: stop });
  expect(await registry.stop('b')).toEqual({ ok: false, notFound: true });
  expect(await registry.stop('a')).toEqual({ ok: false, notSupported: true });
  expect(await registry.restart('a')).toEqual({ ok: false, notSupported: true });
  expect(stop).not.toHaveBeenCalled();

  registry.update('a', { canStop: true });
  expect(await registry.stop('a')).toEqual({ ok: true, id: 'a' });
  expect(registry.get('a')?.status).toBe('stopping');
});

test('a failed stop shows even when the record was registered again meanwhile', async () => {
  const registry = createProcessRegistry();
  registry.register({ id: 'a', stop: () => Promise.reject(new Error('stuck')) });
  const stopping = registry.stop('a');
  // By now `stop` has already set "stopping" and called the callback. This report overwrites that
  // status, and the rejection, handled later, must still win.
  registry.register({ id: 'a', status: 'running' });
  expect(await stopping).toEqual({ ok: false, id: 'a', error: 'stuck' });
  expect(registry.get('a')?.status).toBe('error');
});
