import { expect, test, vi } from 'vitest';
import { testHarness } from '../../../test/support/harness.ts';
import { call } from '../../../test/support/model.ts';
import { toolBench } from '../../../test/support/tool-context.ts';
import type { ClarifyAnswers, ClarifyRequest } from '../../common/interaction.ts';
import { createI18n } from '../../platform/foundation/i18n/i18n.ts';
import { scanText } from '../../platform/security/input-guard.ts';
import type { AgentHarness } from '../../runtime/harness/contract.ts';
import { formatClarifyForIm } from './clarify-text.ts';
import { createClarifyTool } from './clarify-tool.ts';
import { createMessageTool } from './message-tool.ts';
import type { DeliveryResult } from './messaging.ts';

const i18n = createI18n('en');
const getI18n = () => i18n;
const results = ({ session }: AgentHarness) => session.messages.filter((message) => message.role === 'tool');

test('one turn plans, asks, fans out and writes to another session', async () => {
  const send = vi.fn().mockResolvedValue({ ok: true, kind: 'session', sid: 'sess_b', pushedIm: false });
  const { harness, model } = await testHarness(
    [
      call('plan', {
        action: 'set',
        steps: [{ intent: ' ' }, { intent: 'Ask' }, { intent: 'Delegate', verify: 'Two reports' }],
      }),
      call('clarify', { questions: [{ prompt: 'Colour?', options: [{ label: 'Red' }] }] }),
      call('reflect', { passed: false }),
      call('reflect', { passed: true }),
      call('subagent', { action: 'run', tasks: [{ task: 'One' }, { task: 'Two' }] }),
      'Report',
      'Report',
      call('message', { target: 'session', session_id: ' sess_b ', text: 'All done' }),
      call('reflect', { passed: true }),
      'Finished',
    ],
    { hooks: { messaging: { send } } },
  );
  await harness.runTurn('Go', { confirm: () => true, clarify: async () => ({ items: [{ id: 'q1', choice: 'Red' }] }) });

  expect(results(harness)).toMatchObject([
    { meta: { plan: { total: 2, activeStep: 1 } } },
    { content: expect.stringContaining('1. Colour?\n   → Red') },
    { meta: { plan: { activeStep: 1, lastStep: { step: 1, passed: false } } } },
    { content: expect.stringContaining('Two reports') },
    { content: expect.stringMatching(/done[^]*Report[^]*done[^]*Report/) },
    { content: expect.stringContaining('sess_b') },
    { meta: { plan: { done: true, activeStep: null } } },
  ]);
  expect(send.mock.lastCall).toMatchObject([
    { sessionId: 'sess_b', wake: false, from: { sessionId: harness.session.id } },
  ]);
  expect(model.requests[4]?.messages[1]?.content).toContain('[x] 1. Ask\n[>] 2. Delegate');
  expect(model.requests.at(-1)?.messages[1]?.content).not.toContain('<plan_state>');
  expect(results(harness).flatMap(({ content }) => scanText(content))).toEqual([]);
});

test('questions are tidied before anyone sees them, and junk answers are survived', async () => {
  const items = [
    null,
    { id: 'q2', choices: ['A', ' '], other: 'C', note: 'soon' },
    { id: 'why', value: '', text: 'x' },
  ];
  const clarify = vi.fn(async (_request: ClarifyRequest) => ({ items }) as ClarifyAnswers);
  const { run } = toolBench([createClarifyTool({ getI18n })], { clarify });
  const { content } = await run('clarify', {
    title: 'T'.repeat(50),
    questions: [
      { prompt: 'No options' },
      {
        prompt: 'Which?',
        type: 'multi',
        allow_other: true,
        options: [{ label: '' }, { label: 'A', description: 'first' }],
      },
      { id: 'why', prompt: 'Why?', type: 'text' },
    ],
  });

  expect(content).toBe('The user answered:\n1. Which?\n   → A、other: C (note: soon)\n2. Why?\n   → (left empty)');
  expect(clarify.mock.calls.map(([request]) => formatClarifyForIm(request, i18n.t))).toEqual([
    expect.stringMatching(
      /^T{40}\n\n1\. Which\? \(choose any\)\n {3}A\. A — first\n {3}Or .*\n\n2\. Why\? .*\n\nReply here/,
    ),
  ]);
  expect(await run('clarify', { questions: [{ prompt: 'No options' }] })).toMatchObject({ isError: true });
});

test.each([
  [undefined, /Nobody can be asked/],
  [async () => ({ cancelled: true }), /not answered/],
  [async () => ({ imDeferred: true }), /End your turn/],
])('an unanswered question is no error (%#)', async (clarify, text) => {
  const { run } = toolBench([createClarifyTool({ getI18n })], { clarify });
  const result = await run('clarify', { questions: [{ prompt: 'Why?', type: 'text' }] });
  expect(result).toMatchObject({ isError: false, content: expect.stringMatching(text) });
});

test.each<[object, DeliveryResult | null, RegExp]>([
  [{ text: 'Hi' }, { ok: true, kind: 'im', plugin: 'p', sent: 2, total: 3 }, /2 of 3/],
  [{ text: '', files: ['docs/a.txt'] }, { ok: false, error: 'ambiguous-plugin', vars: { plugins: 'p, q' } }, /p, q/],
  [{ text: 'Hi' }, { ok: false, error: 'odd' }, /not sent: odd/],
  [{ text: ' ' }, null, /Give a text/],
  [{ text: 'Hi', files: ['docs'] }, null, /is a folder/],
  [{ text: 'Hi', files: ['none'] }, null, /cannot be sent/],
  [{ text: 'Hi', files: [process.execPath] }, null, /outside the workspace/],
])('the message %o, delivered as %o, reads %s', async (args, delivery, text) => {
  const send = vi.fn().mockResolvedValue(delivery);
  const { run } = toolBench([createMessageTool({ getI18n })], {
    messaging: { send },
    files: { 'docs/a.txt': 'a' },
    config: { security: { allowSendOutsideWorkspace: false } },
  });
  expect(await run('message', { target: 'im', ...args })).toMatchObject({
    isError: !delivery?.ok,
    content: expect.stringMatching(text),
  });
  expect(send).toHaveBeenCalledTimes(delivery ? 1 : 0);
});

test('the session tool finds and reads other sessions, retitles its own, and reports a failed compaction', async () => {
  const onSessionCompact = vi.fn();
  const { harness, model } = await testHarness(['It is in the shed.', 'x '.repeat(300)], {
    aside: { status: 400, text: 'No summaries' },
    config: { agent: { contextWindow: 1000 } },
    hooks: { onSessionCompact },
  });
  await harness.runTurn('Where is the ladder?');
  const { id } = harness.session;
  harness.newSession();
  await harness.runTurn('Hello');

  const calls = [
    { action: 'list' },
    { action: 'summary', id },
    { action: 'get', id, format: 'json' },
    { action: 'get', id: '../nowhere' },
    { action: 'set_title', title: 'Two\nlines' },
    { action: 'compact' },
  ];
  model.say({ calls: calls.map((args) => ({ name: 'session', args })) }, 'Done');
  await harness.runTurn('Look around', { confirm: () => true });

  expect(results(harness)).toMatchObject([
    { content: expect.stringContaining(`Where is the ladder? [${id}] idle, cli, messages: 2`) },
    { content: expect.stringContaining('Assistant: It is in the shed.') },
    { content: expect.stringContaining('"turnCount": 1') },
    { meta: { isError: true } },
    { content: 'The title is now "Two lines".' },
    { content: expect.stringContaining('No summaries'), meta: { isError: true } },
  ]);
  expect(onSessionCompact).not.toHaveBeenCalled();
});
