/*
 * Drives chats through a test server with a scripted model, and checks what each connected client
 * receives. `startServer` takes the model's answers as `steps`; a test then opens a session, sends
 * chats and looks at the frames that the sockets have gathered. Where timing matters, an answer is
 * held back until the test releases it, so that the turn is still running while something else
 * happens to it.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { call, type ChatRequest, heldAnswer } from '../../../../test/support/model.ts';
import { startServer } from '../../../../test/support/server.ts';
import { tEnglish as t } from '../../../platform/foundation/i18n/i18n.ts';

/**
 * A tool call by which the model puts a question to the user, so the turn waits until somebody
 * answers or interrupts.
 */
const CLARIFY = call('clarify', { questions: [{ id: 'q', prompt: 'Which one?', type: 'text' }] });
const ASKING = { security: { approval: 'ask' as const } };

test('a chat streams to every watcher in order, and only its asker gets chat_done', async () => {
  const { openSession, connect } = await startServer({ steps: [{ text: ['Hello ', 'there'] }] });
  const { socket, sid, chat } = await openSession();
  // The watcher goes on to open the session, whereas the bystander is merely connected; the
  // difference shows in the last assertion.
  const [watcher, bystander] = [await connect(), await connect()];
  await watcher.ask('session_open', { sid }, 'session');

  expect(await chat(' Hi ')).toMatchObject({
    sid,
    text: 'Hello there',
    error: '',
    aborted: false,
    maxIterations: false,
  });
  // The asker's answer and the watcher's frames travel over different connections, so the watcher
  // may still lack the last frames when `chat` resolves.
  await watcher.next('session_state', ({ busy }) => !busy);

  const seen = watcher.frames.filter((frame) => frame.sid === sid && frame.e !== 'session_title').map(({ e }) => e);
  // Runs of the same event are folded into one, so the number of deltas does not matter: user
  // delta delta assistant becomes user delta assistant.
  expect(seen.filter((e, at) => e !== seen[at - 1]).join(' ')).toMatch(
    /^session turn_start session_state user delta .*assistant turn_end session_state$/,
  );
  expect(
    watcher
      .all('delta')
      .map(({ text }) => text)
      .join(''),
  ).toBe('Hello there');
  expect(watcher.all('user')).toMatchObject([{ message: { content: 'Hi', channel: 'web' } }]);
  expect(watcher.all('usage')[0]).toMatchObject({ contextTokens: 110, contextWindow: expect.any(Number) });
  expect(socket.all('turn_end')).toHaveLength(2);

  const { items } = await bystander.next('sessions', (list) => list.items[0]?.title);
  expect(items).toMatchObject([{ id: sid, status: 'open', lastUserMessage: 'Hi', title: 'A short title', lock: null }]);
  // Without having opened the session, the bystander learns that its state changed but gets none
  // of its text.
  expect(new Set(bystander.frames.filter((frame) => frame.sid).map(({ e }) => e))).toEqual(new Set(['session_state']));
});

// The 400 comes back as the error, and `text` must be empty instead of `First answer`.
test('a failed turn does not pass off the previous answer as its own', async () => {
  const { openSession } = await startServer({ steps: ['First answer', { status: 400, text: 'No such luck' }] });
  const { chat } = await openSession();
  await chat('One');
  expect(await chat('Two')).toMatchObject({ text: '', error: expect.stringContaining('No such luck') });
});

test('an approval waits for a watcher, survives a reconnect, and counts only an explicit yes', async () => {
  const steps = [call('exec', { command: 'touch refused' }), call('exec', { command: 'touch allowed' }), 'Done'];
  const { openSession, connect, workspace } = await startServer({ steps, config: ASKING });
  const { socket, sid, chat } = await openSession();
  const done = chat('Go');
  const { id } = await socket.next('confirm');
  await socket.next('session_state', ({ awaiting }) => awaiting === 'confirm');

  const other = await connect();
  await other.ask('session_peek', { sid }, 'session');
  // Peeking does not make this client a watcher, so its yes must have no effect: the question is
  // still pending in the reply to `session_open`.
  other.send('confirm', { sid, id, allow: true });
  expect(await other.ask('session_open', { sid }, 'session')).toMatchObject({
    busy: true,
    pendingChatReqId: expect.any(String),
    pendingInteractions: [{ kind: 'confirm', id, status: 'pending' }],
  });

  // The string `'true'` is not the boolean, so it counts as a refusal and the file `refused` must
  // not appear.
  other.send('confirm', { sid, id, allow: 'true' });
  // Here `next` waits for the second question, which the model's next command raises.
  other.send('confirm', { sid, id: (await socket.next('confirm')).id, allow: true, scope: 'session' });
  const { reqId } = await done;
  expect([existsSync(join(workspace, 'refused')), existsSync(join(workspace, 'allowed'))]).toEqual([false, true]);

  const after = await other.ask('session_open', { sid }, 'session');
  expect(after.lastChatDone).toMatchObject({ reqId, text: 'Done' });
  expect(after).not.toHaveProperty('pendingInteractions');
  expect(after).not.toHaveProperty('pendingChatReqId');
});

test('an approval that nobody answers is no longer awaited, and the model does not take it for a no', async () => {
  const held = heldAnswer('Done');
  // The confirmation lapses after one second, and the model's second step is held so that the turn
  // is still open when the states are counted.
  const { openSession, model } = await startServer({
    steps: [call('exec', { command: 'touch made' }), held.step],
    config: { security: { approval: 'ask', confirmTimeoutSec: 1 } },
  });
  const { socket, chat } = await openSession();
  const done = chat('Go');
  await held.asked;
  await socket.sync();
  // The last '' shows that the wait was given up while the turn went on.
  expect(socket.all('session_state').map(({ awaiting }) => awaiting)).toEqual(['', 'confirm', '']);
  expect(model.requests[1]?.messages.at(-1)?.content).toBe(t('tools.unanswered'));
  held.release();
  await done;
});

test('the question of a sub-agent that is stopped does not hold up the next', async () => {
  const steps = [call('subagent', { action: 'fork', task: 'Touch' })];
  const { openSession, model } = await startServer({ steps, config: ASKING });
  const { socket, sid, chat } = await openSession();
  // Parent and child ask the model at the same moment, in either order.
  const either = async ({ messages }: ChatRequest) => {
    // At this point the parent has a tool result in its messages, that of the fork, and the child
    // has none, which tells the two apart.
    const forked = messages.find(({ role }) => role === 'tool');
    if (!forked) return call('exec', { command: 'touch child' });
    // The kill waits until the child's question is out; otherwise there would be no open question
    // to leave behind.
    await socket.next('confirm', ({ text }) => text.includes('touch child'));
    return call('subagent', { action: 'kill', id: /sess_\w+/.exec(JSON.stringify(forked.content))?.[0] });
  };
  // `either` is given twice, once for the parent and once for the child. The two steps after it
  // belong to the parent.
  model.say(either, either, call('exec', { command: 'touch parent' }), 'Done');

  const done = chat('Go');
  socket.send('confirm', { sid, id: (await socket.next('confirm')).id, allow: true });
  const { id } = await socket.next('confirm', ({ text }) => text.includes('touch parent'));
  socket.send('confirm', { sid, id, allow: true });
  expect(await done).toMatchObject({ text: 'Done' });
});

test('sixteen chats wait their turn in order, and the seventeenth is refused', async () => {
  const first = heldAnswer('Answer 0');
  const queued = Array.from({ length: 16 }, (_, at) => at + 1);
  const { openSession } = await startServer({ steps: [first.step, ...queued.map((n) => `Answer ${n}`)] });
  const { socket, chat } = await openSession();

  // Question 0 occupies the model while 1 to 16 queue up, so 17 chats are accepted and the next
  // would be the seventeenth to wait.
  const answers = [0, ...queued].map((n) => chat(`Question ${n}`));
  expect(await chat('One too many')).toMatchObject({ text: '', error: t('harness.busy', { phase: 'turn' }) });
  first.release();

  expect((await Promise.all(answers)).map(({ text }) => text)).toEqual([0, ...queued].map((n) => `Answer ${n}`));
  expect(socket.all('user').map(({ message }) => message.content)).toEqual([0, ...queued].map((n) => `Question ${n}`));
});

test('a question that is delivered again is not asked again, not even after it has been answered', async () => {
  const held = heldAnswer('One.');
  const { openSession, server } = await startServer({ steps: [held.step, 'Two.'] });
  const { socket, sid } = await openSession();
  const say = (content: string, messageId: string) => socket.send('chat', { sid, content, messageId });
  // Sent twice in a row here, and a third time below after the answer; the message id marks it as
  // the same question.
  for (const _ of ['once', 'again']) say('First', 'msg_first1');
  await held.asked;
  for (const _ of ['once', 'again']) say('Second', 'msg_second');
  held.release();
  await socket.next('assistant', ({ message }) => message.content === 'Two.');
  say('First', 'msg_first1');

  await socket.sync();
  expect(socket.all('user').map(({ message }) => message.id)).toEqual(['msg_first1', 'msg_second']);

  // With the session closed, nobody knows any more how the turn has ended, and its asker must not wait for ever.
  await server.closeSlot(sid);
  await socket.ask('session_open', { sid }, 'session');
  const again = { sid, content: 'First', messageId: 'msg_first1' };
  expect(await socket.ask('chat', again, 'chat_done')).toMatchObject({ aborted: true });
});

test('whoever opens a session in mid-answer gets what has been streamed, and later whether it was stopped', async () => {
  // The model's text stops after one paragraph until `resolve` is called, which keeps the turn in
  // mid-answer.
  const { promise, resolve } = Promise.withResolvers<void>();
  async function* text() {
    yield 'The first paragraph.\n\n';
    await promise;
  }
  const { openSession, connect } = await startServer({ steps: [{ thinking: 'Well.', text: text() }] });
  const { socket, sid, chat } = await openSession();
  const done = chat('Go');
  await socket.next('delta');
  const other = await connect();
  const open = () => other.ask('session_open', { sid }, 'session');
  expect((await open()).partial).toEqual({ thinking: 'Well.', content: expect.stringContaining('first paragraph') });

  other.send('interrupt', { sid });
  await done;
  resolve();
  const { stopped, partial } = await open();
  expect([stopped, partial]).toEqual([true, undefined]);
});

test('anyone can interrupt a turn that waits for an answer, and its asker hears of it after detaching', async () => {
  const { openSession, connect } = await startServer({ steps: [CLARIFY, CLARIFY, 'Thanks'] });
  const { socket, sid, chat } = await openSession();
  const interrupted = chat('Ask me');
  await socket.next('clarify');
  socket.send('session_detach', { sid });
  await socket.sync();
  // This client has not opened the session, and its interrupt still counts.
  (await connect()).send('interrupt', { sid });
  // The asker has detached, yet its request is answered. An interrupt is no error, so `error`
  // stays empty.
  expect(await interrupted).toMatchObject({ aborted: true, error: '' });

  await socket.ask('session_open', { sid }, 'session');
  const answered = chat('Ask again');
  socket.send('clarify_answer', {
    sid,
    id: (await socket.next('clarify')).id,
    answers: { items: [{ id: 'q', text: 'Blue' }] },
  });
  expect((await answered).text).toBe('Thanks');
  expect(socket.all('tool_result').at(-1)?.preview).toContain('Blue');
});

test('chats are answered when their session is not open, or closes under them', async () => {
  const held = heldAnswer('Never');
  const { openSession, server } = await startServer({ steps: [held.step] });
  const { socket, sid, chat } = await openSession();
  // One chat is running and one is queued when the session closes, and they are answered
  // differently: the first as aborted, the second with an error.
  const [running, waiting] = [chat('One'), chat('Two')];
  await held.asked;
  await socket.sync();
  await server.closeSlot(sid);

  expect(await running).toMatchObject({ aborted: true });
  expect(await waiting).toMatchObject({ error: t('web.sessionBusy') });
  expect(await chat('Three')).toMatchObject({ sid, text: '', error: t('web.sessionNotOpen') });
  expect(await socket.ask('session_open', { sid }, 'session')).toMatchObject({ sid, restored: true });
});

test("a user's app is introduced to the model once, and a system app never", async () => {
  const { openSession, model } = await startServer({ steps: ['1', '2', '3'] });
  const { socket, sid, chat } = await openSession();
  const app = { id: 'todo', title: 'To do' };
  await chat('Shown', { prompt: 'Read', app });
  await chat('Again', { app });
  // A fresh session, so the count of 0 cannot be due to an earlier introduction.
  await (await openSession()).chat('System', { app: { id: 'files' } });

  const preamble = t('web.appAskPreamble', app);
  const introductions = model.requests.map(({ messages }) =>
    messages.filter(({ content }) => typeof content === 'string' && content.includes('comes from the app')),
  );
  // The second request carries the first message as history, so 1 there means that no second
  // introduction was added.
  expect(introductions.map(({ length }) => length)).toEqual([1, 1, 0]);
  // The model reads the introduction, a blank line and the `prompt`, while the history keeps
  // `Shown`, the text of the chat itself.
  expect(introductions[0]?.[0]?.content).toContain(`${preamble}\n\nRead`);
  expect(await socket.ask('session_peek', { sid }, 'session')).toMatchObject({
    appId: 'todo',
    history: { 0: { content: 'Shown' } },
  });
});

test('without streaming, the answer arrives whole', async () => {
  const { openSession } = await startServer({ steps: [{ text: ['a ', 'b'] }], config: { ui: { stream: false } } });
  const { socket, chat } = await openSession();
  await chat('Hi');
  // The model's two pieces must be joined before they are sent: no delta, and one message `a b`.
  expect(socket.all('delta')).toEqual([]);
  expect(socket.all('assistant')).toMatchObject([{ message: { content: 'a b' } }]);
});
