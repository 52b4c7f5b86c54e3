// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { freshCore, listedApp } from '../../../test/support/browser/shell-core.ts';
import { bus } from '../../core/bus.ts';
import { pendingChats } from '../../core/socket/client.ts';
import { leaveSession } from '../../core/socket/follow-session.ts';
import { store } from '../../core/store.ts';
import { closeDialog } from '../dialogs/queue.ts';
import { askAgent, type AskOptions } from './ask.ts';
import { invokeTool } from './invoke.ts';

const sid = 's';
/**
 * The fields that `turn_end` and `chat_done` have in common; the latter is sent with a `reqId`
 * added.
 */
const ending = (text: string, error = '') => ({ sid, text, error, aborted: false, maxIterations: false });
const fileAt = (path: string) => ({ path, name: path, size: 1 });

let core: ReturnType<typeof freshCore>;

// The fake clock is set before the core is made, so that timers started from then on can be
// advanced and counted. Vitest runs the returned function after the test.
beforeEach(() => {
  vi.useFakeTimers();
  core = freshCore();
  return () => vi.useRealTimers();
});

/**
 * Starts an ask and answers its request for a session. A failure is caught and becomes the value
 * of `outcome`, so tests match errors and results alike. `outcome` is wrapped in an object because
 * an async function that returned the bare promise would wait for the whole turn. `reqId` is that
 * of the last message sent, which is not the question if another request has to come first.
 */
async function ask(options?: AskOptions, newSid = sid) {
  const outcome = askAgent('mine', options).catch((error: unknown) => error);
  await core.replyToLast('session', { sid: newSid, model: 'p/m' });
  return { outcome, reqId: core.sent.at(-1)?.reqId };
}

/**
 * Plays a turn up to its answer but not its end, which the tests send themselves. The question is
 * what tells whose turn it is.
 */
async function runTurn(question: string, ...paths: string[]) {
  await core.receive('turn_start', { sid });
  await core.receive('user', { sid, message: { content: question } });
  for (const path of paths) await core.receive('tool_result', { sid, name: 'draw', ok: true, file: fileAt(path) });
  await core.receive('assistant', { sid, message: { content: `about ${question}` } });
}

// Three turns end, but the listener hears of two: the end of the foreign turn is withheld. The
// endings of the own turn have no text, so "about mine" comes from the assistant's message. The
// file drawn twice is listed once, though both tool calls are kept.
test('an ask queued behind another turn returns only what its own turn produced', async () => {
  const ends: unknown[] = [];
  const { outcome, reqId } = await ask({ onEvent: ({ e }) => e === 'turn_end' && ends.push(e) });
  await runTurn('theirs', 'theirs.png');
  await core.receive('turn_end', ending('about theirs'));
  await runTurn('mine', 'a.png', 'a.png');
  await core.receive('turn_end', ending(''));
  await core.receive('turn_end', ending(''));
  await core.receive('chat_done', { reqId, ...ending('') });

  expect(await outcome).toMatchObject({
    text: 'about mine',
    files: [{ path: 'a.png', url: expect.stringContaining('path=a.png') }],
    tools: [{ name: 'draw' }, { name: 'draw' }],
  });
  expect([ends.length, pendingChats.size, vi.getTimerCount()]).toEqual([2, 0, 0]);
});

test('a refusal is not hidden by the text of the turn that is running', async () => {
  const { outcome, reqId } = await ask();
  await runTurn('theirs');
  await core.receive('chat_done', { reqId, ...ending('', 'busy') });
  expect(await outcome).toMatchObject({ message: 'busy', sid, reqId });
});

// The text comes from the snapshot after the reconnection, matched by `reqId`. The files can only
// come from events seen before it, and count if the turn was the asker's own.
test.each([
  ['mine', [{ path: 'a.png' }]],
  ['theirs', []],
])('an answer that came while offline is fetched, with the files seen only if they were %s', async (seen, files) => {
  const { outcome, reqId } = await ask();
  await runTurn(seen, 'a.png');
  bus.emit('ws:open');
  await core.replyToLast('session', { sid, lastChatDone: { reqId, ...ending('done') } });
  expect(await outcome).toMatchObject({ text: 'done', files });
});

test('a question that went down with its connection is sent again, and known to the server by its id', async () => {
  const { outcome, reqId } = await ask();
  const question = core.sent.at(-1);
  bus.emit('ws:open');
  // The snapshot names no finished chat, so the same message goes out again, with its `messageId`
  // unchanged.
  await core.replyToLast('session', { sid });
  expect(core.sent.at(-1)).toEqual(question);
  expect(question).toMatchObject({ op: 'chat', messageId: expect.stringMatching(/^msg_/) });
  await core.receive('chat_done', { reqId, ...ending('Heard') });
  expect(await outcome).toMatchObject({ text: 'Heard' });
});

test('after a reconnection every end of a turn is checked, even once the next turn has begun', async () => {
  const { outcome, reqId } = await ask();
  bus.emit('ws:open');
  // This ending has another `reqId`, so the ask stays open. The end of its own turn then makes it
  // request the session again, and the reply settles it although a foreign turn has begun by then;
  // that turn's file is left out.
  await core.replyToLast('session', { sid, lastChatDone: { reqId: 'c0', ...ending('earlier') } });
  await runTurn('mine', 'a.png');
  await core.receive('turn_end', ending('done'));
  await runTurn('theirs', 'theirs.png');
  await core.replyToLast('session', { sid, lastChatDone: { reqId, ...ending('done') } });
  expect(await outcome).toMatchObject({ text: 'done', files: [{ path: 'a.png' }] });
});

// The event at 900 starts the limit of 1000 afresh: at 1800 the ask is still pending, and at 1900
// it fails.
test('any event of the session postpones the time-out', async () => {
  const { outcome, reqId } = await ask({ timeoutMs: 1000 });
  vi.advanceTimersByTime(900);
  await core.receive('delta', { sid });
  vi.advanceTimersByTime(900);
  expect(pendingChats.size).toBe(1);
  vi.advanceTimersByTime(100);
  expect(await outcome).toMatchObject({ message: 'ask timeout', sid, reqId });
});

test('the model is switched only when it differs, and an echo sends the prompt apart', async () => {
  // Trimmed, the model equals the "p/m" of the session, so just two messages are sent and none of
  // them switches it.
  await ask({ model: ' p/m ', echo: 'shown', app: { id: 'notes', title: 'Notes' } });
  expect(core.sent).toMatchObject([{ op: 'session_new' }, { content: 'shown', prompt: 'mine', app: { id: 'notes' } }]);

  const { outcome } = await ask({ model: 'p/other' });
  await core.replyToLast('error', { message: 'unknown model' });
  expect(await outcome).toMatchObject({ message: 'unknown model' });
});

test('knowledge bases are bound before the question is sent, and a refusal is only reported', async () => {
  const { outcome } = await ask({ knowledge: ['kb'] });
  expect(core.sent.at(-1)).toMatchObject({ op: 'knowledge_bind', sid, ids: ['kb'] });
  await core.replyToLast('error', { message: 'busy' });
  // The `reqId` is read again here, since the last message when `ask` returned was the binding and
  // not the question.
  const { reqId } = core.sent.at(-1) ?? {};
  await core.receive('chat_done', { reqId, ...ending('ok') });
  expect(await outcome).toMatchObject({ text: 'ok', knowledgeBound: false });
});

// Two asks share the session and only the first names an app, yet one dialog appears, with that
// name. Allowing it once sends the answer. The second approval is settled elsewhere: the empty
// `awaiting` closes its dialog, and the unchanged count of messages shows that no answer was sent
// for it.
test('an approval that no chat shows is asked for in the app’s name, until the server no longer waits', async () => {
  const sid = 'approving';
  await ask({ app: { id: 'notes', title: 'Notes' } }, sid);
  await ask({}, sid);
  await core.receive('confirm', { sid, id: 'a', text: 'rm x' });
  expect(store.dialogs).toMatchObject([{ type: 'perm', message: expect.stringMatching(/Notes.*rm x/s) }]);
  closeDialog('once');
  await vi.advanceTimersByTimeAsync(0);
  expect(core.sent.at(-1)).toEqual({ op: 'confirm', sid, id: 'a', allow: true });
  await core.receive('session_state', { sid, awaiting: '' });

  // After a reconnection the snapshot tells what is still open, and no event comes for it.
  await core.receive('session', { sid, pendingInteractions: [{ kind: 'confirm', id: 'b', text: 'rm y' }] });
  expect(store.dialogs).toHaveLength(1);
  const sentBefore = core.sent.length;
  await core.receive('session_state', { sid, awaiting: '' });
  expect([store.dialogs.length, core.sent.length]).toEqual([0, sentBefore]);
});

// The chat app has to be listed for its window to open. Once it shows the session, the approval
// that follows raises no dialog.
test('a question with a form opens the session in a chat, which then shows the approvals too', async () => {
  store.apps = [listedApp('chat')];
  const sid = 'clarifying';
  await ask({}, sid);
  await core.receive('clarify', { sid, id: 'q', request: {} });
  await core.receive('confirm', { sid, id: 'a', text: 'rm x' });
  expect(store.windows).toMatchObject([{ appId: 'chat', options: { sid } }]);
  expect(store.dialogs).toEqual([]);
});

test('a chat window that closes leaves the session only when nobody else follows it', async () => {
  const sid = 'shown';
  const detached = () => core.sent.filter(({ op }) => op === 'session_detach').length;
  const { outcome, reqId } = await ask({}, sid);
  // Stands for the closing window. The ask still follows the session, so the detachment comes when
  // its turn is done, and just once.
  leaveSession(sid);
  expect(detached()).toBe(0);
  await core.receive('chat_done', { reqId, ...ending('done') });
  await outcome;
  expect(detached()).toBe(1);
});

test('an asker that takes the questions upon itself is left alone with them', async () => {
  const sid = 'with cards';
  // Returning true from `onEvent` claims the event, so no dialog is raised for it.
  await ask({ onEvent: () => true }, sid);
  await core.receive('confirm', { sid, id: 'a', text: 'rm x' });
  expect(store.dialogs).toEqual([]);
});

// Data that is false is kept, while missing data becomes null, and a file gains a `url`. A refusal
// by the tool passes on its own error, but an `error` event gives a general message with the name
// of the tool instead of "boom".
test.each([
  ['invoke_result', { ok: true, result: 'hi', data: false }, { text: 'hi', data: false }],
  ['invoke_result', { ok: true, result: '', file: fileAt('a') }, { data: null, file: { url: expect.any(String) } }],
  ['invoke_result', { ok: false, error: 'denied' }, { message: 'denied' }],
  ['error', { message: 'boom' }, { message: 'invoke grep failed' }],
] as const)('an invoke answered with %s %j', async (event, fields, expected) => {
  const outcome = invokeTool('grep').catch((error: unknown) => error);
  await core.replyToLast(event, fields);
  expect(await outcome).toMatchObject(expected);
});
