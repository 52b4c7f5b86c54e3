/*
 * Drives the turn bridge through its handlers and watches three outlets: the events emitted, the
 * interaction records written to a session, and the log. Approvals and clarifications are asked
 * through the handlers and answered through the bridge's resolve functions, by the id found in the
 * pending list. The last test covers approvals that bypass the bridge and are audited on their
 * own.
 */
import { afterEach, describe, expect, test, vi } from 'vitest';
import { tempLogger } from '../../../../test/support/logs.ts';
import type { ApprovalAnswer } from '../../../common/interaction.ts';
import { assistantMessage, toolMessage } from '../../../common/message/record.ts';
import { createI18n } from '../i18n/i18n.ts';
import { auditedConfirm } from './approval-audit.ts';
import { type BridgeOptions, createTurnEventBridge } from './bridge.ts';
import type { TurnEvent } from './handlers.ts';

const CALL = { id: 'c', name: 'read_file', arguments: { path: 'a.txt' } };
const REQUEST = { title: '', intro: '', questions: [] };

/**
 * Builds a bridge whose events, session writes and log lines are collected in arrays. `options`
 * are spread last, so a test can replace the session or add a timeout.
 */
function bridged(options: BridgeOptions = {}) {
  const { logger, lines } = tempLogger();
  const events: TurnEvent[] = [];
  const writes: object[] = [];
  // Appended records and later patches go into one array, so their order can be checked: first the
  // pending record, then its outcome.
  const session = {
    id: 's',
    appendInteraction: (interaction: object) => writes.push(interaction),
    updateInteraction: (_id: string, patch: object) => writes.push(patch),
  };
  const bridge = createTurnEventBridge((event) => events.push(event), {
    logger,
    getSession: () => session,
    ...options,
  });
  // Reads the list at each call, so it must be called after the question is asked and before it is
  // settled.
  const pendingId = () => bridge.listPendingInteractions()[0]?.id ?? '';
  return { ...bridge, events, writes, lines, pendingId };
}

// Restores the real clock even when the expiry test fails halfway.
afterEach(() => vi.useRealTimers());

// With streaming off, the same calls must give the same events except the deltas.
test.each([true, false])('a turn becomes events, with streaming %s', (stream) => {
  const { handlers, events } = bridged({ getStream: () => stream, getI18n: () => createI18n('zh-CN') });
  handlers.onThinking('Hm');
  handlers.onAssistant(
    assistantMessage('Hi', [CALL], { id: 'm', meta: { timestamp: 'T', thinking: '', model: 'p/m' } }),
  );
  handlers.onToolCalls([CALL]);
  handlers.onToolDelta(CALL, 'a');
  // 1500 characters, of which the preview keeps the first 1000 (500 repeats of two) and an
  // ellipsis. The empty name shows that the event takes its name from the call.
  handlers.onToolResult(CALL, toolMessage({ toolCallId: 'c', name: '', content: 'a\n'.repeat(750), isError: true }));
  handlers.onError(new Error('boom'));

  // The strict comparison also proves that the empty `thinking` is left out of the assistant event
  // rather than sent as an empty string or undefined.
  expect(events).toStrictEqual(
    [
      { e: 'thinking_delta', text: 'Hm' },
      { e: 'assistant', message: { id: 'm', content: 'Hi', time: 'T', toolCallCount: 1, model: 'p/m' } },
      {
        e: 'tool_calls',
        calls: [{ id: 'c', name: 'read_file', preview: 'a.txt', path: 'a.txt', title: '使用 read_file' }],
      },
      { e: 'tool_delta', callId: 'c', name: 'read_file', text: 'a', kind: 'text' },
      { e: 'tool_result', callId: 'c', name: 'read_file', ok: false, preview: `${'a\n'.repeat(500)}…` },
      { e: 'error', message: 'boom' },
    ].filter(({ e }) => stream || !e.endsWith('delta')),
  );
});

describe('an approval', () => {
  // The columns are the answer given, the directory on offer, the answer the asker receives and
  // the stored resolution. "session" without a directory has nothing to open, so it shrinks to a
  // plain true.
  test.each<[ApprovalAnswer, string, ApprovalAnswer, object]>([
    ['session', '/dir', 'session', { allow: true, reason: 'accepted', sessionDir: '/dir' }],
    ['session', '', true, { allow: true, reason: 'accepted' }],
    [true, '/dir', true, { allow: true, reason: 'accepted' }],
    [false, '/dir', false, { allow: false, reason: 'rejected' }],
  ])('answered %j with %j on offer gives %j', async (given, sessionDir, granted, resolution) => {
    const { handlers, resolveConfirm, pendingId, writes, lines } = bridged();
    const answer = handlers.confirm('login\n--token hunter2', { sessionDir });
    const id = pendingId();

    // The first answer settles the question; a second one for the same id is turned down with
    // false and changes nothing.
    expect([resolveConfirm(id, given), resolveConfirm(id, true)]).toEqual([true, false]);
    expect(await answer).toBe(granted);
    expect(writes).toEqual([expect.objectContaining({ id, status: 'pending' }), { status: 'resolved', resolution }]);
    // The log gets the question on one line with the token masked, while the asker's text had a
    // line break and the secret.
    expect(lines()).toMatchObject([
      { event: 'approval.request', detail: { id, sessionId: 's', action: 'login --token ***' } },
      { event: 'approval.result', detail: { id, allow: Boolean(granted) } },
    ]);
  });

  test('expires without an answer', async () => {
    vi.useFakeTimers();
    const { handlers, resolveConfirm, pendingId, writes } = bridged({ confirmTimeoutMs: 50 });
    const answer = handlers.confirm('Run it');
    const id = pendingId();
    // Reaches the timeout exactly, so the question is settled before the late answer below
    // arrives.
    vi.advanceTimersByTime(50);

    expect(resolveConfirm(id, true)).toBe(false);
    // Null tells an expired question from a refused one, which gives false; the stored resolution
    // says `allow: false` all the same.
    expect(await answer).toBeNull();
    expect(writes.at(-1)).toEqual({ status: 'expired', resolution: { allow: false, reason: 'timeout' } });
  });

  // `getSession` throws whenever it is called, yet the question must stay pending and take its
  // answer: keeping the record is secondary.
  test('works although the session fails', async () => {
    const { handlers, resolveConfirm, pendingId } = bridged({ getSession: () => expect.unreachable() });
    const answer = handlers.confirm('Run it');
    resolveConfirm(pendingId(), true);
    expect(await answer).toBe(true);
  });
});

// A null answer counts as a cancellation, and the asker gets the same object that is stored as the
// resolution.
test.each([
  [{ items: [] }, 'resolved', { items: [] }],
  [{ cancelled: true }, 'cancelled', { cancelled: true }],
  [null, 'cancelled', { cancelled: true }],
])('a clarification answered with %j is %s', async (answers, status, resolution) => {
  const { handlers, resolveClarify, pendingId, writes } = bridged();
  const answer = handlers.clarify(REQUEST);
  expect(resolveClarify(pendingId(), answers)).toBe(true);
  expect(await answer).toEqual(resolution);
  expect(writes.at(-1)).toEqual({ status, resolution });
});

test('disposing gives up what is pending and what is asked later', async () => {
  const { handlers, dispose, listPendingInteractions, events, writes } = bridged();
  const ask = () => Promise.all([handlers.clarify(REQUEST), handlers.confirm('Run it')]);
  const pending = ask();
  // Approvals are listed before clarifications, although the clarification was asked first.
  expect(listPendingInteractions().map(({ kind }) => kind)).toEqual(['confirm', 'clarify']);
  dispose();

  // Both rounds get the same refusal, but only the first leaves traces: the second emits no event
  // and writes no record.
  expect(await pending).toEqual([{ cancelled: true }, false]);
  expect(await ask()).toEqual([{ cancelled: true }, false]);
  expect(events.map(({ e }) => e)).toEqual(['clarify', 'confirm']);
  // The first two writes are the pending records; the rest settle them, with the approval expired
  // and the clarification cancelled.
  expect(writes.slice(2)).toMatchObject([
    { status: 'expired', resolution: { reason: 'disposed' } },
    { status: 'cancelled' },
  ]);
});

test("other channels' approvals are audited whatever becomes of them", async () => {
  const { logger, lines } = tempLogger();
  const fields = { channel: 'app_perm', principal: 'notes', reason: 'flag-allow' };
  // A word is logged as its own reason, while plain true falls back to the `reason` field. Only
  // listed words allow, so "deny" is logged as a refusal despite being a truthy string.
  for (const answer of ['deny', 'always', true])
    expect(await auditedConfirm(logger, fields, () => answer)).toBe(answer);
  // A failing decision is logged as refused with the reason "error", and the error still reaches
  // the caller.
  await expect(auditedConfirm(logger, fields, () => Promise.reject(new Error('gone')))).rejects.toThrow('gone');

  expect(lines().flatMap(({ event, detail }) => (event === 'approval.result' ? detail : []))).toMatchObject([
    { allow: false, reason: 'deny', channel: 'app_perm', principal: 'notes' },
    { allow: true, reason: 'always' },
    { allow: true, reason: 'flag-allow' },
    { allow: false, reason: 'error' },
  ]);
});
