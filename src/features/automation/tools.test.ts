import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test, vi } from 'vitest';
import { tempDir } from '../../../test/support/home.ts';
import { toolBench, type ToolSetup } from '../../../test/support/tool-context.ts';
import { tEnglish as t } from '../../platform/foundation/i18n/i18n.ts';
import { handleHooksAction } from './hook-actions.ts';
import { hookStoreForPaths } from './hook-store.ts';
import { createHooksTool } from './hooks-tool.ts';
import { handleTaskSlash } from './task-slash.ts';
import { taskStoreForPaths } from './task-store.ts';
import { createTasksTool } from './tasks-tool.ts';

const TASK = { schedule: 'every 1h', prompt: 'Read the news' };
const HOOK = { event: 'turn.end', type: 'notify', body: 'Done' };

function setUp(setup: ToolSetup = {}, paths = { web: tempDir() }) {
  const { run, questions } = toolBench([createTasksTool(paths), createHooksTool(paths)], { answer: true, ...setup });
  return { run, questions, tasks: taskStoreForPaths(paths), hooks: hookStoreForPaths(paths) };
}

test('reading is free, a change is asked for, and a failed write is an error', async () => {
  const web = join(tempDir(), 'web');
  const { run, questions } = setUp({}, { web });
  expect((await run('tasks', { action: 'list', format: 'json' })).content).toBe(t('tasks.listEmpty'));
  expect(JSON.parse((await run('hooks', { action: 'list', format: 'json' })).content)).toEqual({
    hooks: [],
    runningId: null,
  });
  expect(questions).toEqual([]);

  writeFileSync(web, 'in the way');
  expect((await run('tasks', { action: 'add', ...TASK })).isError).toBe(true);
  expect((await run('hooks', { action: 'add', ...HOOK })).isError).toBe(true);
  expect(questions).toHaveLength(2);
});

test('the question says which task or hook it is about, and what that will do', async () => {
  const { run, questions, tasks } = setUp({ answer: false });
  await run('tasks', { action: 'remove', id: tasks.upsert({ ...TASK, name: 'News' }).id });
  await run('hooks', { action: 'add', event: 'os.start', type: 'exec', command: 'make backup' });
  expect(questions.map(({ text }) => text)).toEqual([
    'Remove a scheduled task · name: News',
    'Add a hook · event: os.start · command: make backup',
  ]);
});

describe('tasks', () => {
  test('an update changes only what it names', async () => {
    const { run, tasks } = setUp();
    const { id } = tasks.upsert({ ...TASK, knowledge: ['b_1'] });
    await run('tasks', { action: 'update', id, notifyChannels: [] });
    expect(tasks.get(id)).toMatchObject({ ...TASK, notify: false, knowledge: ['b_1'] });
    expect((await run('tasks', { action: 'get', id })).content).toContain('Notify through: -\nKnowledge bases: b_1');
    await run('tasks', { action: 'update', id, knowledge: [] });
    expect(tasks.get(id)).not.toHaveProperty('knowledge');
  });

  test.each([
    [{ notifyChannels: ['irc'] }, { notify: true, notifyChannels: ['irc'] }],
    [{ notify: true }, { notify: true, notifyChannels: ['desktop'] }],
    [
      { notifyChannels: ['irc'], notify: false },
      { notify: false, notifyChannels: ['irc'] },
    ],
    [{ name: 'News' }, { notify: false, notifyChannels: [] }],
  ])('a task that notifies nobody is updated with %j', async (change, expected) => {
    const { run, tasks } = setUp();
    const { id } = tasks.upsert({ ...TASK, notifyChannels: [] });
    await run('tasks', { action: 'update', id, ...change });
    expect(tasks.get(id)).toMatchObject(expected);
  });

  test.each<[string, object | string]>([
    ['add 0 9 * * * | | a | b', { name: 'a|b', prompt: 'a|b', schedule: '0 9 * * *' }],
    [
      'update ID --schedule "0 9 * * *" --notify off --enabled YES',
      { schedule: '0 9 * * *', notify: false, enabled: true },
    ],
    ['OFF ID', { enabled: false }],
    ['add every 1h | name', t('tasks.addUsage')],
    ['update ID --schedule 0 9 * * *', t('tasks.invalidSchedule')],
    ['update ID', t('tasks.nothingToUpdate')],
    ['get', t('tasks.idRequired')],
    ['rm x', t('tasks.notFound', { id: 'x' })],
    ['run ID', t('tasks.webRequired')],
  ])('the line %j', async (line, expected) => {
    const { tasks: store } = setUp();
    const result = await handleTaskSlash(line.replace('ID', store.upsert(TASK).id), { store, t });
    if (typeof expected === 'string') expect(result).toEqual({ content: expected, isError: true });
    else expect(store.list().at(-1)).toMatchObject(expected);
  });

  test('a run goes to the runner unless it is busy', async () => {
    const { tasks: store } = setUp();
    const { id } = store.upsert(TASK);
    const runNow = vi.fn(async () => {});
    for (const busy of [true, false])
      await handleTaskSlash(`run ${id}`, { store, t, runner: { isBusy: () => busy, runNow } });
    expect(runNow.mock.calls).toEqual([[id, { trigger: 'cli' }]]);
  });
});

describe('hooks', () => {
  test('flat arguments set, keep and clear the filter', async () => {
    const { run, hooks } = setUp();
    await run('hooks', { action: 'add', ...HOOK, once: true, sessions: ['current'], result: 'error' });
    const id = hooks.list()[0]?.id ?? '';
    await run('hooks', { action: 'update', id, title: 'Hi' });
    const filter = { sessions: ['sess_test'], ok: false };
    expect(hooks.get(id)).toMatchObject({ repeat: 'once', action: { title: 'Hi', body: 'Done' }, filter });
    expect((await run('hooks', { action: 'get', id })).content).toContain('Scope: sessions: 1, ok=false');
    await run('hooks', { action: 'update', id, sessions: [], result: 'any' });
    expect(hooks.get(id)?.filter).toEqual({});
  });

  test.each([
    [{ event: 'os.stop' }, t('hooks.err.actionNotAllowed', { event: 'os.stop', type: 'notify' })],
    [{ sessions: ['current'] }, t('hooks.noCurrentSession')],
  ])('%j is refused', async (args, content) => {
    const { run } = setUp({ sessionId: '' });
    expect(await run('hooks', { action: 'add', ...HOOK, ...args })).toMatchObject({
      content: expect.stringContaining(content),
      isError: true,
    });
  });

  test('a failed run is an error for the model, and data for an app', async () => {
    const { hooks } = setUp();
    const { id } = hooks.upsert({ event: 'turn.end', action: HOOK });
    const runNow = vi.fn(async () => ({ ok: false, summary: 'boom', ms: 1 }));
    const run = (structured: boolean) =>
      handleHooksAction(hooks, 'run', { id, sid: 'current' }, { t, runner: { runNow }, sessionId: 's1', structured });
    expect(await run(false)).toMatchObject({ isError: true });
    expect(await run(true)).toEqual({
      content: expect.stringContaining('boom'),
      data: { id, ok: false, summary: 'boom', ms: 1 },
    });
    expect(runNow).toHaveBeenCalledWith(id, { payload: { sid: 's1' } });
  });
});
