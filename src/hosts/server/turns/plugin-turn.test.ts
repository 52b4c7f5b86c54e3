/*
 * Runs plugin messages through an assembled server whose model follows scripted steps, with a fake
 * channel that records each push in `pushed`. The tests compare that record with the returned
 * reply, so they check both what reaches the chat and in which order. They also cover a message
 * without a peer and two messages competing for one session.
 */
import { expect, test } from 'vitest';
import { writeTree } from '../../../../test/support/home.ts';
import { whenDone } from '../../../../test/support/lifetime.ts';
import { call, heldAnswer, type Step } from '../../../../test/support/model.ts';
import { serverSetting } from '../../../../test/support/server.ts';
import { sleep } from '../../../common/time.ts';
import type { ImMessage, PluginTurnRequest } from '../../../features/channels/contract.ts';
import { assemble } from '../assembly.ts';
import { createCore } from '../core.ts';
import type { ImChannels } from './im-channels.ts';
import { createPluginTurns } from './plugin-turn.ts';

/**
 * `arrival` delays a push: the message is recorded only after it resolves, as on a slow platform.
 * `push` returns the new length, which is at least 1, so each recorded push reports success.
 */
async function chatPlatform(steps: Step[], arrival = async () => {}) {
  const { options, workspace } = await serverSetting({ steps });
  const core = createCore(options);
  const { sessions, turns } = assemble(core);
  whenDone(() => (core.lifetime.end(), sessions.slots.closeAll()));

  const pushed: ImMessage[] = [];
  const channels = {
    pushPeer: async (_plugin, _peer, message) => (await arrival(), pushed.push(message) > 0),
  } as ImChannels;
  const runPluginTurn = createPluginTurns(core, { slots: sessions.slots, turns, getChannels: () => channels });
  const say = (fields: Partial<PluginTurnRequest>) =>
    runPluginTurn({ plugin: 'irc', content: 'Hi', confirm: async () => false, ...fields });
  writeTree(workspace, { 'report.txt': 'x' });
  return { say, pushed, slots: sessions.slots };
}

const SEND = call('send_file', { path: 'report.txt' });

test('a peer gets interim text, each file and questions at once, and no apology for the empty end', async () => {
  const clarify = call('clarify', { questions: [{ id: 'q', prompt: 'Which year?', type: 'text' }] });
  // The same file is sent twice, yet one file entry is expected below, because a path already
  // pushed in this turn is skipped.
  const { say, pushed } = await chatPlatform([{ ...SEND, text: 'Here it is' }, SEND, clarify, '', '', '']);
  expect(await say({ peer: 'ann' })).toMatchObject({ text: '', files: [], suppressEmptyReply: true });
  expect(pushed).toMatchObject([
    { text: 'Here it is' },
    { files: [{ name: 'report.txt' }] },
    { text: expect.stringContaining('Which year?') },
  ]);
});

test('a question and the answer wait until what was said before them has arrived', async () => {
  const steps = [
    { ...call('exec', { command: 'touch x' }), text: 'First' },
    { ...call('plan', { action: 'show' }), text: 'Then' },
    'Done',
  ];
  // Each push takes 200 ms, while `confirm` writes to `pushed` without delay. If the question did
  // not wait, 'May I?' would land before 'First'.
  const { say, pushed } = await chatPlatform(steps, () => sleep(200));
  const confirm = async () => (pushed.push({ text: 'May I?' }), false);
  // The returned text is recorded as soon as the reply resolves, so 'Done' would precede 'Then' if
  // the turn returned before its last push had arrived.
  pushed.push({ text: (await say({ peer: 'ann', confirm })).text });
  expect(pushed.map(({ text }) => text)).toEqual(['First', 'May I?', 'Then', 'Done']);
});

test('without a peer the reply carries the files, and a mistyped model is ignored', async () => {
  const { say, pushed, slots } = await chatPlatform([SEND, 'Attached']);
  const reply = await say({ model: 'nobody/nothing' });
  expect(reply).toMatchObject({
    text: 'Attached',
    files: [{ name: 'report.txt' }],
    error: '',
    suppressEmptyReply: false,
  });
  expect(pushed).toEqual([]);
  expect(slots.get(reply.sid)?.harness).toMatchObject({ model: 'test/model', session: { channel: 'plugin:irc' } });
});

test('a message waits for the turn that is running in its session, and does not inherit full access', async () => {
  const held = heldAnswer('First');
  const { say, slots } = await chatPlatform([held.step, 'Second']);
  const { sid, harness } = slots.openSlot();
  const replies = [say({ sid }), say({ sid, model: 'test/other' })];
  await held.asked;
  // Full access is granted while the first turn is already running, so only the start of the
  // second, unattended turn can take it away again. The second message's model likewise takes
  // effect once the slot is free.
  harness.setAccessMode('full');
  held.release();
  expect(await Promise.all(replies)).toMatchObject([{ text: 'First' }, { text: 'Second' }]);
  expect(harness).toMatchObject({ access: 'default', model: 'test/other' });
});
