/*
 * Runs a test server against a scripted model and checks what sets a session going without the
 * user: finished jobs, sub-agents and delivered messages. The entries of steps are the model's
 * answers, used up in order. A held answer keeps its turn busy until it is released, which lets a
 * test act in the middle of it. The notification marks the end of a wake-up, which sends it only
 * after its turn.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { writeTree } from '../../../../test/support/home.ts';
import { call, heldAnswer, type Step } from '../../../../test/support/model.ts';
import { startServer, type TestServer } from '../../../../test/support/server.ts';
import type { DeliveryRequest } from '../../../features/dialogue/messaging.ts';
import { tEnglish as t } from '../../../platform/foundation/i18n/i18n.ts';

const AUTO = { security: { approval: 'auto' as const } };
/**
 * Cannot finish before a test writes the file go into the workspace, so the turn that starts it is
 * over first.
 */
const JOB = call('exec', {
  command: 'while [ ! -e go ]; do sleep 0.05; done; echo built',
  background: true,
  notify: true,
});

function deliver({ server }: TestServer, fields: Partial<DeliveryRequest>) {
  const blank = { text: '', files: [], plugin: '', peer: '', sessionId: '', wake: false };
  return server.messaging.send({
    target: 'session',
    ...blank,
    from: { sessionId: 'sess_sender', channel: 'cli' },
    ...fields,
  });
}

test('a finished background job wakes its session with its output', async () => {
  const { openSession, workspace } = await startServer({ steps: [JOB, 'Started', 'The build is done'], config: AUTO });
  const { socket, sid, chat } = await openSession();
  await chat('Build');
  writeTree(workspace, { go: '' });

  const { message } = await socket.next('user', (event) => event.message.source === 'job');
  expect(message.content).toMatch(/exited with code 0[^]*<job_output>\nbuilt\n<\/job_output>/);
  // The body is the model's reply to the wake-up, not the job's output.
  expect(await socket.next('notify')).toMatchObject({
    sid,
    title: t('web.jobDoneNotifyTitle'),
    body: 'The build is done',
    source: 'job',
  });
  expect((await socket.next('system_runtime')).jobs.at(-1)).toMatchObject({
    sessionId: sid,
    status: 'exited',
    code: 0,
  });
});

test('the job of a closed session only notifies', async () => {
  const { openSession, workspace, server } = await startServer({ steps: [JOB, 'Started'], config: AUTO });
  const { socket, sid, chat } = await openSession();
  await chat('Build');
  // The job outlives the slot. With no slot to wake, its output itself goes into the body of the
  // notification, no third model answer is needed and the session stays closed.
  await server.closeSlot(sid);
  writeTree(workspace, { go: '' });
  expect(await socket.next('notify')).toMatchObject({ sid, body: expect.stringContaining('\nbuilt\n') });
  expect(server.slots.size).toBe(0);
});

test('a sub-agent that nobody waited for wakes its parent, and is listed as busy until then', async () => {
  const child = heldAnswer('Found three');
  // The parent and the child ask the model in no fixed order, so both steps are the same function,
  // which tells them apart by the last message of the request.
  const either: Step = (request) =>
    JSON.stringify(request.messages.at(-1)).includes('Count them') ? child.step() : 'Forked';
  const steps = [
    call('subagent', { action: 'fork', name: 'counter', task: 'Count them' }),
    either,
    either,
    'There are three',
  ];
  const { openSession } = await startServer({ steps, config: AUTO });
  const { socket, sid, chat } = await openSession();
  await chat('Delegate');

  const { subId } = await socket.next('subagent');
  const { items } = await socket.ask('session_query', { parentSid: sid }, 'session_page');
  expect(items).toMatchObject([{ id: subId, status: 'locked', busy: true }]);
  const { processes } = await socket.ask('system_info', { scope: 'runtime' }, 'system_info');
  expect(processes).toContainEqual(expect.objectContaining({ id: `subagent:${sid}:${subId}`, canStop: true }));

  child.release();
  expect((await socket.next('user', ({ message }) => message.source === 'subagent')).message.content).toContain(
    'Found three',
  );
  expect(await socket.next('notify')).toMatchObject({ body: 'There are three', source: 'subagent' });
});

test('a sub-agent that an interrupt has killed does not set the agent going again', async () => {
  const [parent, child] = [heldAnswer('Never'), heldAnswer('Never')];
  const either: Step = (request) =>
    (JSON.stringify(request.messages.at(-1)).includes('Count them') ? child : parent).step();
  const steps = [call('subagent', { action: 'fork', task: 'Count them' }), either, either, 'Carrying on'];
  const { socket, sid, chat } = await (await startServer({ steps, config: AUTO })).openSession();
  const done = chat('Delegate');
  // Both must be in the middle of a request, or the interrupt might find no child to kill.
  await Promise.all([parent.asked, child.asked]);

  socket.send('interrupt', { sid });
  await Promise.all([done, socket.next('subagent', ({ phase }) => phase === 'killed')]);
  await socket.sync();
  // A wake-up would have begun a second turn and been answered with 'Carrying on'.
  expect(socket.all('turn_start')).toHaveLength(1);
});

test('queued chats go before wake-ups, of which the newest eight are kept and run well apart', async () => {
  const held = heldAnswer('First');
  const host = await startServer({ steps: [held.step, 'Second', 'Woken'] });
  const { socket, sid, chat } = await host.openSession();
  void chat('One');
  await held.asked;
  // The session is busy, so the wake-ups queue up. The ninth makes the queue too long, and Wake 1
  // is dropped from its front.
  for (let n = 1; n <= 9; n++) await deliver(host, { sessionId: sid, text: `Wake ${n}`, wake: true });
  const second = chat('Two');
  // The second chat has to be queued before the first turn ends, or a wake-up would go first.
  await socket.sync();
  held.release();

  await second;
  await socket.next('notify');
  await socket.sync();
  // Wake 2 runs at once because no wake-up came before it. Wake 3 must wait out the 30 seconds,
  // which leaves 8 - 1 = 7 in the queue.
  expect(socket.all('user').map(({ message }) => message.content)).toEqual(['One', 'Two', 'Wake 2']);
  expect(host.server.slots.get(sid)).toMatchObject({ busy: false, pendingWakes: { length: 7 } });
});

test('a message reopens its session, and with nobody watching the wake-up is refused every approval', async () => {
  const steps = ['Hello', call('exec', { command: 'touch made' }), 'Could not'];
  const host = await startServer({ steps, config: { security: { approval: 'ask' } } });
  const { socket, sid, chat } = await host.openSession();
  await chat('Hi');
  // Leaves no page watching, so the wake-up below gets the handlers for a turn that nobody
  // answers.
  await host.server.closeSlot(sid);

  // Without wake the text only joins the history and uses up no model answer.
  expect(await deliver(host, { sessionId: sid, text: 'For the record' })).toEqual({
    ok: true,
    kind: 'session',
    sid,
    pushedIm: false,
  });
  expect(await deliver(host, { sessionId: sid, text: 'Make it', wake: true })).toEqual({ ok: true, kind: 'wake', sid });
  expect(await socket.next('notify')).toMatchObject({ body: 'Could not', source: 'message' });
  expect(existsSync(join(host.workspace, 'made'))).toBe(false);
  expect(host.logged('approval.result')).toMatchObject([
    { allow: false, reason: 'unattended-deny', principal: 'message' },
  ]);

  const { history } = await socket.ask('session_peek', { sid }, 'session');
  // Entries 0 and 1 are the first chat and its reply.
  expect(history[2]).toMatchObject({ content: 'For the record', channel: 'cli', source: 'message' });
  expect(host.server.messaging.listTargets().sessions).toMatchObject([{ id: sid, channel: 'web', busy: false }]);
});

test('deliveries that cannot be made say why', async () => {
  const host = await startServer({ config: { session: { crossSessionMessaging: false } } });
  const { sid } = await host.openSession();
  // Makes the session its own sender, which the setting does not forbid. So the missing session
  // gets past that check and is reported as not found.
  const from = (sessionId: string) => ({ sessionId, from: { sessionId, channel: 'web' }, text: 'x' });
  expect(await deliver(host, { sessionId: sid, text: 'x' })).toMatchObject({ error: 'cross-disabled' });
  expect(await deliver(host, from(sid))).toMatchObject({ ok: true });
  expect(await deliver(host, from('sess_missing'))).toMatchObject({ error: 'not-found' });
  expect(await deliver(host, { target: 'im', text: 'x' })).toMatchObject({ error: 'no-plugin' });
});
