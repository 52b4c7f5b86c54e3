/*
 * Runs tasks and hooks end to end, each test against a server of its own with a scripted model.
 * `steps` are the model's answers in the order they are used up, and `heldAnswer` keeps one back:
 * `asked` tells that the run has reached the model, and `release` lets it go on. Tests look at the
 * outcome through a client's socket, the stores on disk or the log. The runners are found through
 * getters for the whole process, which give null once the server has closed, so they are fetched
 * after `startServer`.
 */
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { call, heldAnswer } from '../../../../test/support/model.ts';
import { needs } from '../../../../test/support/needs.ts';
import { startServer, type TestServer } from '../../../../test/support/server.ts';
import { hookStoreForPaths } from '../../../features/automation/hook-store.ts';
import { getHookRunner, getTaskRunner } from '../../../features/automation/runners.ts';
import { handleTasksAction } from '../../../features/automation/task-actions.ts';
import { taskStoreForPaths } from '../../../features/automation/task-store.ts';
import { tEnglish as t } from '../../../platform/foundation/i18n/i18n.ts';

/**
 * The smallest task that the tests save; they spread it and override single fields.
 */
const TASK = { name: 'Digest', schedule: 'every 1h', prompt: 'Sum up the day' };
/**
 * Writes to the store directly and needs nothing but `paths`, so it also works on the options of a
 * server that has not started yet. It returns the stored hook, whose id the tests use.
 */
const addHook = ({ paths }: Pick<TestServer, 'paths'>, event: string, action: object) =>
  hookStoreForPaths(paths).upsert({ name: 'Watcher', event, action });

describe('a task', () => {
  test('runs unattended in a session of its own, which is kept, and fires its hooks', async () => {
    // The first answer asks for a command, the second is held back, so the task is still running
    // while the test looks at it.
    const held = heldAnswer('All quiet');
    const host = await startServer({
      steps: [call('exec', { command: 'touch made' }), held.step],
      config: { security: { approval: 'ask' } },
    });
    addHook(host, 'task.end', { type: 'notify', title: '{taskName} ended', body: '{summary}' });
    // Expected to stay silent, as the two notices awaited below are the task's own and that of
    // `task.end`.
    addHook(host, 'turn.end', { type: 'notify', body: 'Never' });
    const socket = await host.connect();

    // The unknown knowledge base must lead to a logged warning, not to a failed run.
    const { id } = (await socket.ask('task_save', { task: { ...TASK, knowledge: ['missing'] } }, 'task_saved')).task;
    await socket.ask('task_run', { id }, 'task_started');
    await held.asked;
    // While the answer is held the list names the running task, and a second start is refused as
    // busy instead of being queued.
    expect((await socket.ask('task_list', {}, 'tasks')).runningId).toBe(id);
    expect(await socket.request('task_run', { id })).toMatchObject({ message: t('web.taskBusy') });
    held.release();

    // The session id is different in each run, so it is taken out of the comparison and used below
    // to find the kept session.
    const { sid, ...notice } = await socket.next('notify');
    expect(notice).toMatchObject({
      title: '⏰ Digest',
      body: 'All quiet',
      taskId: id,
      source: 'cron',
      priority: 'normal',
    });
    expect(await socket.next('notify')).toMatchObject({ title: 'Digest ended', body: 'All quiet', source: 'hook' });
    // Approval is set to 'ask' and nobody is there to answer, so the command has not run, yet the
    // task came to its end.
    expect(existsSync(join(host.workspace, 'made'))).toBe(false);
    expect(host.logged('cron.task.warn')).toMatchObject([{ knowledge: ['missing'] }]);
    expect((await socket.ask('session_query', { taskId: id }, 'session_page')).items).toMatchObject([
      { id: sid, taskName: 'Digest', status: 'idle' },
    ]);

    await socket.ask('task_remove', { id }, 'task_removed');
    expect(await socket.request('task_run', { id })).toMatchObject({ message: t('web.taskNotFound') });
  });

  test('that somebody watches can be asked about its result', async () => {
    const held = heldAnswer('All quiet');
    const host = await startServer({ steps: [held.step, 'Nothing happened'] });
    const socket = await host.connect();
    // Not awaited yet: the promise settles only after the answer has been released below.
    const ended = getTaskRunner()?.runNow(taskStoreForPaths(host.paths).upsert(TASK).id);
    await held.asked;
    // The task's session is the only one on this server, so the first key is its id.
    const [sid = ''] = host.server.slots.keys();
    // Opened while the task is still running, so that the question afterwards goes to the same
    // conversation.
    await socket.ask('session_open', { sid }, 'session');
    held.release();
    await ended;
    expect(await socket.ask('chat', { sid, content: 'Why?' }, 'chat_done')).toMatchObject({ text: 'Nothing happened' });
  });

  test('leaves a conversation with a title, although that comes after its end', async () => {
    const title = heldAnswer('A quiet day');
    // `aside` answers the request for a title apart from `steps`, so the title can be held back
    // until the run is over.
    const host = await startServer({ steps: ['All quiet'], aside: title.step });
    const socket = await host.connect();
    const { id } = taskStoreForPaths(host.paths).upsert(TASK);
    await getTaskRunner()?.runNow(id);
    title.release();
    // Polled, as nothing that the test could await tells when the late title has been stored.
    await expect
      .poll(async () => (await socket.ask('session_query', { taskId: id }, 'session_page')).items)
      .toMatchObject([{ title: 'A quiet day' }]);
  });

  test('that the agent adds shows at once', async () => {
    const host = await startServer();
    const socket = await host.connect();
    // Goes through the action that the agent's tool uses, not through the socket, and still the
    // client must receive the new list unasked.
    await handleTasksAction(taskStoreForPaths(host.paths), 'add', TASK, { t });
    expect((await socket.next('tasks')).items).toMatchObject([{ prompt: TASK.prompt }]);
  });

  test('is switched off by its third failure, which the desktop hears of whatever the settings', async () => {
    const host = await startServer();
    const socket = await host.connect();
    // An empty `notifyChannels` silences the task's ordinary notices. The server has no scripted
    // answers, so each run fails.
    const { id } = taskStoreForPaths(host.paths).upsert({ ...TASK, notifyChannels: [] });
    // One run after the other, since a running task makes the runner refuse a second.
    for (let run = 0; run < 3; run++) await getTaskRunner()?.runNow(id);
    expect((await socket.ask('task_list', {}, 'tasks')).items).toMatchObject([{ enabled: false, failCount: 3 }]);
    // Exactly one notice in all: the first two failures stay silent, and the third reports that
    // the task has been paused.
    expect(socket.all('notify')).toMatchObject([{ title: '⏸ Digest', type: 'error' }]);
  });

  test('that a shutdown cuts off has not succeeded, which does not count towards switching it off', async () => {
    const held = heldAnswer('Too late');
    const host = await startServer({ steps: [held.step] });
    const store = taskStoreForPaths(host.paths);
    const { id } = store.upsert(TASK);
    const ended = getTaskRunner()?.runNow(id);
    await held.asked;
    // The answer is never released, so it is the closing that ends the run. The store is read only
    // after `ended` has settled, when the outcome has been written.
    await host.server.close();
    await ended;
    expect(store.get(id)).toMatchObject({ lastStatus: 'error', lastSummary: t('web.taskCutOff'), failCount: 0 });
  });

  test('whose session cannot open still ends, and does not block the next', async () => {
    const host = await startServer();
    addHook(host, 'task.end', { type: 'notify', title: 'Ended', body: '{ok}' });
    const socket = await host.connect();
    const { id } = taskStoreForPaths(host.paths).upsert(TASK);
    // A plain file in place of the sessions folder makes it impossible to create a session below
    // it.
    rmSync(host.paths.sessions, { recursive: true });
    writeFileSync(host.paths.sessions, '');

    await expect(getTaskRunner()?.runNow(id)).rejects.toThrow();
    // The filter passes over other notices. `{ok}` is filled in as the text 'false'.
    expect(await socket.next('notify', ({ title }) => title === 'Ended')).toMatchObject({ body: 'false' });
    expect(host.logged('cron.task.end')).toMatchObject([{ taskId: id, ok: false }]);
    // The runner must be free again even though `runNow` was rejected, or no later task could
    // start.
    expect(getTaskRunner()?.isBusy()).toBe(false);
  });

  test('starts when it is due, one at each tick', async () => {
    // Only `setInterval` is faked, so the test drives the ticks by hand while sockets and polling
    // go on in real time. It has to happen before the server starts and sets its interval.
    vi.useFakeTimers({ toFake: ['setInterval'] });
    onTestFinished(() => void vi.useRealTimers());
    const host = await startServer({ steps: ['One', 'Two'] });
    const store = taskStoreForPaths(host.paths);
    for (const task of [{ enabled: false }, { name: 'A' }, { name: 'B' }]) store.upsert({ ...TASK, ...task });

    // Both enabled tasks have never run and are due at once. The first tick takes A alone; at the
    // second A has only just run and its hour is not over, so B follows. The disabled task keeps
    // its empty status.
    for (const statuses of [
      ['', 'ok', ''],
      ['', 'ok', 'ok'],
    ]) {
      vi.advanceTimersByTime(30_000);
      await expect.poll(() => getTaskRunner()?.isBusy()).toBe(false);
      expect(store.list().map(({ lastStatus }) => lastStatus)).toEqual(statuses);
    }
  });
});

test('of two tasks of the same minute the second follows the first, however long that takes, and only once', async () => {
  // The month counts from zero, so this is 1 March 2027, 09:00:05. `Date` is faked too, because a
  // cron schedule is compared with the clock.
  vi.useFakeTimers({ toFake: ['setInterval', 'Date'], now: new Date(2027, 2, 1, 9, 0, 5) });
  onTestFinished(() => void vi.useRealTimers());
  const held = heldAnswer('One');
  const host = await startServer({ steps: [held.step, 'Two'] });
  const store = taskStoreForPaths(host.paths);
  for (const name of ['A', 'B']) store.upsert({ ...TASK, name, schedule: '0 9 * * *' });

  // At 09:00:35 both tasks are due, and A starts. Ten more minutes pass while its answer is held,
  // so at 09:10:35 B's own minute is long over.
  vi.advanceTimersByTime(30_000);
  await held.asked;
  vi.advanceTimersByTime(600_000);
  held.release();
  // One of these ticks starts B, and the others must start nothing, although both tasks were due
  // today. Waiting for an idle runner before each tick keeps a tick from falling into a run.
  for (let tick = 0; tick < 3; tick++) {
    await expect.poll(() => getTaskRunner()?.isBusy()).toBe(false);
    vi.advanceTimersByTime(30_000);
  }
  expect(store.list().map(({ lastSummary }) => lastSummary)).toEqual(['One', 'Two']);
  // Two requests in all prove that neither task ran twice.
  expect(host.model.requests).toHaveLength(2);
});

describe('a hook', () => {
  test('continues the conversation that fired it, once, and another runs in a session of its own', async () => {
    // Used up in this order: the reply to the question, the hook within the conversation, then the
    // hook apart from it.
    const host = await startServer({ steps: ['Answer', 'Checked', 'Filed'] });
    const inSession = addHook(host, 'turn.end', { type: 'prompt', prompt: 'Check your work', inSession: true });
    const apart = addHook(host, 'turn.end', { type: 'prompt', prompt: 'File it' });
    const { socket, sid, chat } = await host.openSession();
    await chat('Question');

    // Waits for a list in which both hooks have fired, as earlier lists may show only one of them.
    const { items } = await socket.next('hooks', (event) => event.items.every(({ fired }) => fired > 0));
    expect(items).toMatchObject([
      { id: inSession.id, fired: 1, history: [{ ok: true, summary: 'Checked', sid }] },
      { id: apart.id, fired: 1, history: [{ ok: true, summary: 'Filed' }] },
    ]);
    // The first user message is the question, and the second is the hook's prompt, which carries
    // the event with the summary of the turn. The hook's own turn also ends, but `fired` stays at
    // 1, so it does not set itself off again.
    expect(socket.all('user')[1]?.message).toMatchObject({
      source: 'hook',
      content: expect.stringContaining('"summary": "Answer"'),
    });
    // The session of the other hook is no longer open once it is done.
    expect([...host.server.slots.keys()]).toEqual([sid]);

    // A session that does not exist is a failure, not a reason to open a new one.
    const manual = await getHookRunner()?.runNow?.(inSession.id, { payload: { sid: 'sess_gone' } });
    expect(manual).toMatchObject({ ok: false, summary: t('hooks.err.sessionGone', { sid: 'sess_gone' }) });
  });

  test('that a shutdown cuts off has not succeeded, which does not count towards switching it off', async () => {
    const held = heldAnswer('Too late');
    const host = await startServer({ steps: [held.step] });
    const { id } = addHook(host, 'task.end', { type: 'prompt', prompt: 'File it' });
    // Started by hand, so no task has to end first. A cut-off run resolves with `ok: false`
    // instead of rejecting.
    const ended = getHookRunner()?.runNow?.(id);
    await held.asked;
    await host.server.close();
    expect(await ended).toMatchObject({ ok: false, summary: t('web.taskCutOff') });
    expect(hookStoreForPaths(host.paths).get(id)).toMatchObject({ lastStatus: 'error', failCount: 0 });
  });

  test('that a shutdown cuts off in the conversation that fired it has not succeeded either', async () => {
    const held = heldAnswer('Too late');
    const host = await startServer({ steps: ['Answer', held.step] });
    const { id } = addHook(host, 'turn.end', { type: 'prompt', prompt: 'Check your work', inSession: true });
    const { chat } = await host.openSession();
    await chat('Question');
    await held.asked;
    await host.server.close();
    // The event fired this hook, so there is no promise to await, and the store is polled.
    await expect
      .poll(() => hookStoreForPaths(host.paths).get(id))
      .toMatchObject({ fired: 1, lastStatus: 'error', lastSummary: t('web.taskCutOff'), failCount: 0 });
  });

  test('that the agent tries out on its own session follows the turn, instead of being waited for in it', async () => {
    const host = await startServer({ config: { security: { approval: 'auto' } } });
    const action = { type: 'prompt', prompt: 'Check your work', inSession: true };
    // Disabled, so the end of the turn does not fire it by itself and 'Checked' can only come from
    // the run that the agent asks for.
    const { id } = hookStoreForPaths(host.paths).upsert({ name: 'Check', event: 'turn.end', enabled: false, action });
    host.model.say(call('hooks', { action: 'run', id, sid: 'current' }), 'Tried', 'Checked');
    const { socket, chat } = await host.openSession();

    // The turn ends with 'Tried' before the hook gets its answer. If the tool waited for the hook,
    // both would hang, as the hook waits for the turn to end.
    expect((await chat('Try the hook')).text).toBe('Tried');
    expect(await socket.next('notify')).toMatchObject({ body: 'Checked' });
  });

  test('whose turn runs another prompt hook is refused, instead of waiting for its own end', async () => {
    const host = await startServer({ config: { security: { approval: 'auto' } } });
    const outer = addHook(host, 'task.end', { type: 'prompt', prompt: 'Run the other' });
    const { id } = addHook(host, 'task.end', { type: 'prompt', prompt: 'File it' });
    host.model.say(call('hooks', { action: 'run', id }), 'Gave up', 'Filed');

    // The outer hook still succeeds: the refusal reaches its agent as a tool result, and the agent
    // answers 'Gave up'.
    expect(await getHookRunner()?.runNow?.(outer.id)).toMatchObject({ ok: true, summary: 'Gave up' });
    expect(JSON.stringify(host.model.requests.at(-1)?.messages)).toContain(`Hook ${id} was not run`);
    // The refusal holds only within the other hook's turn; on its own the same hook runs.
    expect(await getHookRunner()?.runNow?.(id)).toMatchObject({ ok: true, summary: 'Filed' });
  });

  test('runs its command in the sandbox, with the event on standard input', async (context) => {
    needs(context, 'bwrap');
    vi.stubEnv('OSTREL_SANDBOX', 'bwrap');
    onTestFinished(() => void vi.unstubAllEnvs());
    const host = await startServer();
    const outside = join(host.home.dir, 'outside');
    // Each call stores a new hook and runs it. The `sid` looks like a shell substitution, which
    // must arrive as plain text.
    const run = (action: object) =>
      getHookRunner()?.runNow?.(addHook(host, 'turn.end', { type: 'exec', ...action }).id, {
        payload: { sid: '$(x)' },
      });

    // The spaces around the variable show that the summary is trimmed.
    expect(await run({ command: 'cat > event.json; echo " $OSTREL_HOOK_EVENT "' })).toMatchObject({
      ok: true,
      summary: 'turn.end',
    });
    expect(JSON.parse(readFileSync(join(host.workspace, 'event.json'), 'utf8'))).toMatchObject({
      manual: true,
      sid: '$(x)',
    });
    await run({ command: `touch ${outside}` });
    expect(existsSync(outside)).toBe(false);

    // A command without output is summed up by its exit code.
    expect(await run({ command: 'exit 3' })).toMatchObject({ ok: false, summary: 'exit 3' });
    expect(await run({ command: 'sudo ls' })).toMatchObject({
      ok: false,
      summary: expect.stringContaining('deny list'),
    });
    expect(await run({ command: 'true', cwd: 'missing' })).toMatchObject({ ok: false });
    // The background `sleep` would hold the output open for a minute, so the timeout has to end
    // more than the shell itself.
    expect(await run({ command: 'sleep 60 & sleep 60', timeout: 1 })).toMatchObject({
      summary: t('hooks.execTimeout', { seconds: 1 }),
    });
    // 100,000 characters of output must be cut to 4,000 at most.
    expect((await run({ command: 'yes | head -c 100000' }))?.summary.length).toBeLessThanOrEqual(4000);
  });

  test('hears of the start and of the stop', async () => {
    const host = await startServer({
      options(base) {
        // Added before the server runs, since `os.start` fires while it starts. Each command
        // copies its input to a file named after the event.
        for (const event of ['os.start', 'os.stop']) addHook(base, event, { type: 'exec', command: `cat > ${event}` });
      },
    });
    const payload = (event: string): unknown => JSON.parse(readFileSync(join(host.workspace, event), 'utf8'));
    // Until the command has written its file, `payload` throws and the poll tries again.
    await expect.poll(() => payload('os.start')).toMatchObject({ pid: process.pid, restarted: false });
    await host.server.close({ reason: 'restart' });
    // Read without polling: `close` must not resolve before the command for `os.stop` has
    // finished.
    expect(payload('os.stop')).toEqual({ reason: 'restart', pid: process.pid });
    expect([getHookRunner(), getTaskRunner()]).toEqual([null, null]);
  });
});
