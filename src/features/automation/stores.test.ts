import { execFile } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { describe, expect, test, vi } from 'vitest';
import { tempDir } from '../../../test/support/home.ts';
import { HOOK_EVENT_NAMES, HOOK_EVENTS } from '../../common/hook.ts';
import { resolveTaskNotify } from '../../common/task.ts';
import { tEnglish } from '../../platform/foundation/i18n/i18n.ts';
import {
  hookExecNetwork,
  hookRunPrompt,
  hookTemplateVars,
  renderHookTemplate,
  sampleHookPayload,
} from './hook-inputs.ts';
import { hookStoreForPaths } from './hook-store.ts';
import { normalizeHook } from './hook-validation.ts';
import { taskStoreForPaths } from './task-store.ts';

// Permissions would not stop a test that runs as root, so a full disk is played at the last step of a write.
const disk = vi.hoisted(() => ({ full: false }));
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>();
  const renameSync: typeof fs.renameSync = (from, to) => {
    if (disk.full) throw new Error('ENOSPC');
    fs.renameSync(from, to);
  };
  return { ...fs, renameSync };
});

const task = { schedule: 'every 1h', prompt: 'Check the mail' };
const hook = { event: 'turn.end', action: { type: 'exec', command: 'true' } };
const failure = { ok: false, summary: 'x'.repeat(600) };

describe.each([
  ['tasks', taskStoreForPaths, task],
  ['hooks', hookStoreForPaths, hook],
] as const)('the store of %s', (key, storeFor, input) => {
  test('keeps identity and bookkeeping across updates, and disables after three failures in a row', () => {
    const store = storeFor({ web: join(tempDir(), 'web') });
    const { id } = store.upsert({ ...input, id: 'not adopted' });
    store.markStart(id);
    const results = [failure, { ok: true }, failure, failure, failure, failure];
    expect(results.map((result) => store.markResult(id, result)?.disabled)).toEqual([
      false,
      false,
      false,
      false,
      true,
      false,
    ]);

    const updated = store.upsert({ ...input, id, name: 'New', lastRun: 0, failCount: 0 });
    expect(updated).toMatchObject({ id, name: 'New', enabled: true, failCount: 4, lastSummary: 'x'.repeat(500) });
    expect(updated.lastRun).toBeGreaterThan(0);
    expect(store.list()).toEqual([updated]);
    expect([store.remove(id), store.remove(id), store.markStart(id)]).toEqual([true, false, null]);
  });

  test('takes a hand-written record to be switched on unless it says otherwise', () => {
    const store = storeFor({ web: tempDir() });
    writeFileSync(store.file, JSON.stringify({ [key]: [input, { ...input, enabled: false }] }));
    expect(store.list()).toMatchObject([{ enabled: true }, { enabled: false }]);
  });

  test('sets a mistyped file aside instead of erasing it', () => {
    const web = tempDir();
    const store = storeFor({ web });
    writeFileSync(store.file, '{"typo": [,]}');
    expect(store.list()).toEqual([]);
    store.upsert(input);
    expect(readdirSync(web).map((name) => readFileSync(join(web, name), 'utf8'))).toContain('{"typo": [,]}');
    expect(store.list()).toHaveLength(1);
  });

  test('never passes a failed write off as a success', () => {
    const store = storeFor({ web: tempDir() });
    const { id } = store.upsert(input);
    disk.full = true;
    try {
      expect(() => store.upsert(input)).toThrow(/could not write .*: ENOSPC/);
      expect(() => store.remove(id)).toThrow('could not write');
      expect(store.markStart(id)).toMatchObject({ id, recorded: false });
    } finally {
      disk.full = false;
    }

    const unreadable = storeFor({ web: tempDir() });
    mkdirSync(unreadable.file);
    expect(() => unreadable.upsert(input)).toThrow('could not write');
  });
});

test('processes that save tasks at the same time lose none', async () => {
  const web = tempDir();
  const module = JSON.stringify(import.meta.resolve('./task-store.ts'));
  const script = `
    const { taskStoreForPaths } = await import(${module});
    const store = taskStoreForPaths({ web: ${JSON.stringify(web)} });
    for (let i = 0; i < 15; i++) store.upsert(${JSON.stringify(task)});`;
  const run = () => promisify(execFile)(process.execPath, ['--input-type=module', '-e', script]);
  await Promise.all([run(), run(), run()]);
  expect(taskStoreForPaths({ web }).list()).toHaveLength(45);
  expect(readdirSync(web)).toEqual(['tasks.json']);
});

test.each([
  [{ ...task, schedule: ' daily ' }, 'invalid schedule: daily'],
  [{ ...task, prompt: ' ' }, 'prompt required'],
])('the task %j is refused', (input, reason) => {
  expect(() => taskStoreForPaths({ web: tempDir() }).upsert(input)).toThrow(reason);
});

test('a task keeps its lists until new ones are given', () => {
  const store = taskStoreForPaths({ web: tempDir() });
  const { id } = store.upsert(task);
  const save = (fields: object) => store.upsert({ ...task, id, ...fields });
  expect(resolveTaskNotify(save({}))).toEqual({ mode: 'legacy' });
  save({ notifyChannels: ['desktop', ' desktop', '', 'no good!'], knowledge: [' b_1', '../x'] });
  expect(save({})).toMatchObject({ name: task.prompt, notify: true, notifyChannels: ['desktop'], knowledge: ['b_1'] });
  const cleared = save({ notifyChannels: [], knowledge: [] });
  expect([resolveTaskNotify(cleared).mode, 'knowledge' in cleared]).toEqual(['off', false]);
});

test.each([
  ['eventInvalid', { event: 'constructor' }],
  ['repeatInvalid', { repeat: 'twice' }],
  ['typeInvalid', { action: null }],
  ['actionNotAllowed', { event: 'os.stop', action: { type: 'notify', body: 'x' } }],
  ['commandRequired', { action: { type: 'EXEC', command: ' ' } }],
  ['inSessionOnlyTurnEnd', { event: 'task.end', action: { type: 'prompt', prompt: 'x', inSession: true } }],
  ['sessionsOnlyTurnEnd', { event: 'task.end', filter: { sessions: ['s'] } }],
])('a hook is refused with %s', (code, fields) => {
  expect(() => normalizeHook({ ...hook, ...fields })).toThrow(
    expect.objectContaining({ name: 'HookValidationError', code }),
  );
});

test('loose hook input is brought into range', () => {
  const timeoutOf = (timeout: unknown) =>
    normalizeHook({ ...hook, action: { ...hook.action, timeout } }).action.timeout;
  expect([0, null, 999, '45', 12.9, 'abc', undefined].map(timeoutOf)).toEqual([1, 1, 300, 45, 12, 30, 30]);
  const filter = { sessions: [], channel: 'web', taskId: ' t ', ok: false };
  const loose = normalizeHook({ ...hook, event: 'task.end', cooldown: 1e6, filter });
  expect([loose.cooldown, loose.filter]).toEqual([86_400, { taskId: 't', ok: false }]);
});

test('a command has the network only when granted, or when it is older than the switch', () => {
  const fresh = normalizeHook(hook);
  const storedWith = (network?: boolean) =>
    normalizeHook(hook, { ...fresh, action: { type: 'exec', command: 'x', timeout: 1, network } });
  const hooks = [fresh, storedWith(false), storedWith(true), storedWith()];
  expect(hooks.map(({ action }) => hookExecNetwork(action))).toEqual([false, false, 'outbound', 'outbound']);
});

test('a once-hook is used up by an event but not by hand, until it is enabled again', () => {
  const store = hookStoreForPaths({ web: tempDir() });
  const once = store.upsert({ ...hook, repeat: 'once' });
  for (let ms = 1; ms <= 21; ms++) store.markResult(once.id, { ok: true, trigger: 'manual', ms });
  expect(store.markResult(once.id, failure)).toMatchObject({
    enabled: false,
    consumed: true,
    disabled: false,
    fired: 22,
  });
  expect(
    store
      .get(once.id)
      ?.history.map(({ ms }) => ms)
      .join(' '),
  ).toMatch(/^0 21 20 .* 4 3$/);
  expect(store.upsert({ ...once, enabled: false }).consumed).toBe(true);
  expect(store.upsert(once).consumed).toBe(false);
});

test('actions are given the event', () => {
  const named = normalizeHook({ ...hook, name: 'Hook', action: { type: 'prompt', prompt: 'Go' } });
  const vars = hookTemplateVars(named, 'task.end', { name: 'Task', ok: false, list: [1] });
  expect(renderHookTemplate('{name} {taskName} {ok} {list} {toString}{no} { x }', vars)).toBe(
    'Hook Task false [1]  { x }',
  );
  expect(hookRunPrompt(tEnglish, named, 'os.start')).toMatch(/\nGo\n\n<hook_event>\n\{\}\n<\/hook_event>$/);
  for (const event of HOOK_EVENT_NAMES) {
    expect(Object.keys(sampleHookPayload(event)).sort()).toEqual(['manual', ...HOOK_EVENTS[event].payload].sort());
  }
});
