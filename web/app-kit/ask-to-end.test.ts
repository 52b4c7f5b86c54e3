// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { EventFrame } from '../../src/common/protocol/frames.ts';
import { AskError } from '../services/agent/ask-error.ts';
import type { AskOptions } from '../services/agent/ask.ts';
import { askToEnd } from './ask-to-end.ts';

/**
 * The payload that both ways of ending share, so the two cases can expect the same result.
 */
const end = { sid: 's', text: 'Done', error: '', aborted: false, maxIterations: false };
/**
 * The `reqId` must equal the one in the `AskError` below: a snapshot about another request ends
 * the turn without its text.
 */
const lastChatDone = { ...end, reqId: 'c1' };

test.each<[string, object]>([
  ['the end of the turn', { e: 'turn_end', ...end }],
  ['a snapshot that tells of the end', { e: 'session', busy: false, lastChatDone }],
])('a turn that outlasts the ask is followed to %s', async (_, last) => {
  const stop = vi.fn();
  const hear = (event: object) => event as EventFrame;
  const os = {
    async ask(_prompt: string, { onEvent }: AskOptions = {}) {
      // The file arrives before the time-out, so finding it in the result shows that what was
      // gathered survives the change from asking to watching.
      onEvent?.(hear({ e: 'tool_result', name: 'draw', ok: true, file: { path: 'a.png' } }));
      throw new AskError('ask timeout', { sid: 's', reqId: 'c1' }, 'ASK_TIMEOUT');
    },
    watchSession(_sid: string, listener: (event: EventFrame) => void) {
      // The events come in a microtask, once `watchSession` has returned. The busy snapshot goes
      // first and must leave the turn open.
      queueMicrotask(() => [{ e: 'session', busy: true }, last].map(hear).forEach(listener));
      return stop;
    },
  };
  expect(await askToEnd(os, 'Draw')).toMatchObject({ sid: 's', text: 'Done', files: [{ path: 'a.png' }] });
  expect(stop).toHaveBeenCalledOnce();
});

test('any other failure ends the turn', async () => {
  const watchSession = vi.fn();
  // The error has the same ids as above but is given no time-out code, and the code alone decides
  // whether the turn is followed.
  const ask = () => Promise.reject(new AskError('no credit', { sid: 's', reqId: 'c1' }));
  await expect(askToEnd({ ask, watchSession }, 'Draw')).rejects.toThrow('no credit');
  expect(watchSession).not.toHaveBeenCalled();
});
