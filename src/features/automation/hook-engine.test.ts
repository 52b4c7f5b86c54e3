import { expect, test } from 'vitest';
import { tempDir } from '../../../test/support/home.ts';
import type { HookRecord } from '../../common/hook.ts';
import { tEnglish as t } from '../../platform/foundation/i18n/i18n.ts';
import { type ActionResult, createHookEngine, type HookActions, matchHook } from './hook-engine.ts';
import { hookStoreForPaths } from './hook-store.ts';

const NOW = 1_000_000;

function engineWith(actions: HookActions) {
  const store = hookStoreForPaths({ web: tempDir() });
  const add = (name: string, action: object, event = 'turn.end') => store.upsert({ name, event, action });
  return { store, add, engine: createHookEngine({ store, actions }) };
}

test.each<[Partial<HookRecord>, boolean]>([
  [{}, true],
  [{ enabled: false }, false],
  [{ event: 'task.end' }, false],
  [{ filter: { sessions: ['other'] } }, false],
  [{ filter: { sessions: ['s1'], channel: 'plugin:*', ok: false } }, true],
  [{ filter: { channel: '**' } }, true],
  [{ filter: { channel: 'web' } }, false],
  [{ filter: { ok: true } }, false],
  [{ filter: { kb: 'notes' } }, false],
  [{ cooldown: 60, lastRun: NOW - 30_000 }, false],
  [{ cooldown: 60, lastRun: NOW - 60_000 }, true],
  [{ cooldown: 60, lastRun: NOW + 3_600_000 }, true],
])('a hook with %j matches: %s', (fields, matches) => {
  const hook = { ...engineWith({}).add('A', { type: 'notify', body: 'x' }), ...fields };
  expect(matchHook(hook, 'turn.end', { sid: 's1', channel: 'plugin:feishu', ok: false }, NOW)).toBe(matches);
});

test('the hooks of an event run one after another, past a failure, and a budget only ends the waiting', async () => {
  const slow = Promise.withResolvers<ActionResult>();
  const started: string[] = [];
  const { engine, add, store } = engineWith({
    exec: async ({ name }) => (started.push(name) === 1 ? slow.promise : { ok: true, summary: '' }),
  });
  const hooks = ['slow', 'next'].map((name) => add(name, { type: 'exec', command: 'x' }, 'os.stop'));

  expect(await engine.emit('os.stop', {}, { awaitAll: true, budgetMs: 10 })).toEqual(hooks.map(({ id }) => id));
  expect([started, engine.busy, engine.runningId]).toEqual([['slow'], true, hooks[0]?.id]);
  slow.reject(new Error('Broken'));
  await expect
    .poll(() => store.list())
    .toMatchObject([{ lastStatus: 'error', lastSummary: 'Broken' }, { lastStatus: 'ok' }]);
  expect(engine.busy).toBe(false);
});

test('a hook for one event is not fired by the next one while it still runs', async () => {
  const gate = Promise.withResolvers<ActionResult>();
  const { engine, store } = engineWith({ exec: () => gate.promise });
  const hook = { name: 'A', event: 'turn.end', repeat: 'once', action: { type: 'exec', command: 'x' } };
  const { id } = store.upsert(hook);

  expect([await engine.emit('turn.end'), await engine.emit('turn.end')]).toEqual([[id], []]);
  gate.resolve({ ok: true, summary: '' });
  await expect.poll(() => store.get(id)).toMatchObject({ consumed: true, fired: 1 });
  store.upsert({ ...hook, id });
  expect(await engine.emit('turn.end')).toEqual([id]);
});

test('prompts run one at a time, with at most eight waiting', async () => {
  const gate = Promise.withResolvers<ActionResult>();
  let started = 0;
  const { engine, add } = engineWith({ prompt: () => (started++, gate.promise) });
  const { id } = add('A', { type: 'prompt', prompt: 'x', inSession: true });

  const accepted = Array.from({ length: 9 }, () => engine.runNow(id));
  expect(await engine.runNow(id)).toMatchObject({ ok: false, summary: t('hooks.err.queueFull') });
  expect(started).toBe(1);
  gate.resolve({ ok: true, summary: '' });
  expect((await Promise.all(accepted)).every(({ ok }) => ok)).toBe(true);
});

test('an action that the host lacks fails the run, and an unknown hook the call', async () => {
  const { engine, add } = engineWith({});
  expect(await engine.runNow(add('A', { type: 'notify', body: 'x' }).id)).toMatchObject({
    summary: t('hooks.err.actionUnavailable'),
  });
  await expect(engine.runNow('hook_missing')).rejects.toThrow(t('hooks.notFound', { id: 'hook_missing' }));
});
