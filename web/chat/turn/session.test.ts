/*
 * Runs a chat session against stubbed dependencies, with the test playing the server: it sends
 * events through `hear` and settles the ask by hand. Events reach the session through the ask,
 * through a watch, or through both. The tests check that each is folded once, and that a turn
 * finds its end after a time-out, a failure or a gap in the connection.
 */
import { expect, test, vi } from 'vitest';
import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import type { AskOptions, AskResult } from '../../services/agent/ask.ts';
import type { ClarifyItem, ConfirmItem } from './items.ts';
import { createChatSession } from './session.ts';

/** A session whose ask stays open until the test settles it. */
function setUp() {
  const listeners = new Set<(event: EventFrame) => void>();
  const turn = Promise.withResolvers<AskResult>();
  const deps = {
    send: vi.fn(() => true),
    request: vi.fn(),
    ask: vi.fn((_prompt: string, { onEvent }: AskOptions) => {
      // The wrapper gives each ask an entry of its own in the set. It is never removed, so an ask
      // goes on hearing events after it has settled.
      if (onEvent) listeners.add((event) => onEvent(event));
      return turn.promise;
    }),
    watchSession(_sid: string, listener: (event: EventFrame) => void) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
  function hear(e: string, fields: object = {}): void {
    // One object goes to all listeners, because the session recognises a repeated event by
    // identity and not by its content.
    const event = { e, sid: 's1', ...fields } as EventFrame;
    for (const listener of listeners) listener(event);
  }
  return { session: createChatSession(deps), deps, turn, hear };
}

test('an event that comes through both the ask and a watch is folded once', () => {
  const { session, deps, hear } = setUp();
  void session.ask('wire', { echo: 'shown' });
  hear('turn_start');
  // Needs no id, since `turn_start` has already brought "s1". From here on the watch handles the
  // events and the ask's copies are dropped.
  session.attach();
  hear('delta', { text: 'Hi' });
  expect(deps.ask).toHaveBeenCalledWith('wire', expect.objectContaining({ echo: 'shown' }));
  expect(session.items).toMatchObject([{ content: 'shown' }, { content: 'Hi' }]);
  expect(session).toMatchObject({ sid: 's1', busy: true });
});

test('an ask that times out goes on waiting for the end of its turn', async () => {
  const { session, turn, hear } = setUp();
  const asked = session.ask('Work');
  // Both the code and the `sid` are needed for the session to wait on; without either the ask
  // would fail.
  turn.reject(Object.assign(new Error('ask timeout'), { sid: 's1', code: 'ASK_TIMEOUT' }));
  // The rejection is handled asynchronously. An end heard before the session has attached would
  // find nobody waiting, and `asked` would never settle.
  await vi.waitUntil(() => session.attached);
  hear('turn_end', { text: 'Finally' });
  expect(await asked).toEqual({ sid: 's1', text: 'Finally', aborted: false, error: '', resumed: true });
});

test('a failed turn is reported once', async () => {
  const { session, turn, hear } = setUp();
  const asked = session.ask('Work');
  hear('error', { message: 'No credit' });
  // The error event has already left a notice with this text as the last item, so the rejection
  // adds no second one.
  turn.reject(new Error('No credit'));
  await expect(asked).rejects.toThrow('No credit');
  expect(session).toMatchObject({ busy: false, error: 'No credit', items: [{ kind: 'user' }, { kind: 'notice' }] });
});

test('a card stays open while its answer cannot be sent', () => {
  const { session, deps, hear } = setUp();
  session.attach('s1');
  hear('confirm', { id: 'c', text: 'May I?' });
  hear('clarify', { id: 'q', request: { questions: [] } });
  const [confirm, clarify] = session.items as [ConfirmItem, ClarifyItem];
  const answerBoth = () => {
    session.answerConfirm(confirm, true, 'session');
    session.skipClarify(clarify);
    return [confirm.resolved, clarify.resolved];
  };

  deps.send.mockReturnValue(false);
  expect(answerBoth()).toEqual(['', '']);
  deps.send.mockClear().mockReturnValue(true);
  // The second round finds both cards resolved and sends nothing more, so the calls below hold one
  // frame for each card.
  expect([answerBoth(), answerBoth()].at(-1)).toEqual(['session', 'skipped']);
  expect(deps.send.mock.calls).toEqual([
    [{ op: 'confirm', sid: 's1', id: 'c', allow: true, scope: 'session' }],
    [{ op: 'clarify_answer', sid: 's1', id: 'q', answers: { cancelled: true } }],
  ]);
});

test('after a gap in the connection the snapshot brings a missed card, or the missed end', () => {
  const { session, hear } = setUp();
  void session.ask('Work');
  hear('turn_start');
  hear('delta', { text: 'I wo' });
  const partial = { content: 'I wonder', thinking: '' };
  hear('session', { busy: true, partial, pendingInteractions: [{ kind: 'confirm', id: 'c', text: 'May I?' }] });
  expect(session.items.slice(1)).toMatchObject([{ content: 'I wonder' }, { kind: 'confirm', resolved: '' }]);

  // The turn is over, so the stored history replaces the whole list, the user's bubble included.
  hear('session', { busy: false, history: [{ role: 'assistant', id: 'm', content: 'Done' }] });
  expect(session).toMatchObject({ busy: false, items: [{ content: 'Done' }] });
});

test('a turn that was joined halfway also ends when the server comes back without it', async () => {
  const { session, deps, hear } = setUp();
  // The reducer sees no start of this turn. The reply's `busy` marks the session as joined, which
  // lets the later snapshot end it.
  deps.request.mockResolvedValue({ e: 'session', sid: 's1', busy: true, history: [] });
  session.sid = 's1';
  await session.loadHistory({ attach: true });
  expect(session.busy).toBe(true);

  hear('session', { busy: false, history: [] });
  expect(session.busy).toBe(false);
});
