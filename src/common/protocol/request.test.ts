/*
 * Tests how a request settles, using a fake sender that records each frame and returns a prepared
 * reply. The matching event resolves the request; an error event or an unrelated one rejects it.
 */
import { expect, test } from 'vitest';
import type { EventFrame, OpFrame } from './frames.ts';
import { createRequest } from './request.ts';

function asking(reply: EventFrame) {
  const sent: OpFrame[] = [];
  const request = createRequest((frame) => {
    sent.push(frame);
    return Promise.resolve(reply);
  });
  return { sent, request };
}

test('a request resolves with the event that answers its op', async () => {
  const { sent, request } = asking({ e: 'session_export', sid: 's', markdown: '# Hi' });
  expect((await request('session_export', { sid: 's' })).markdown).toBe('# Hi');
  expect(sent).toEqual([{ op: 'session_export', sid: 's' }]);
});

// Each row pairs a reply with the expected error. A code in the reply wins over REFUSED, as "busy"
// does, and the fallback text stands in when the message is empty or the event is not the answer.
test.each<[EventFrame, object]>([
  [
    { e: 'error', message: 'busy' },
    { code: 'REFUSED', message: 'busy' },
  ],
  [
    { e: 'error', message: '' },
    { code: 'REFUSED', message: 'no luck' },
  ],
  [
    { e: 'asr_error', error: 'taken', code: 'busy' },
    { code: 'busy', message: 'taken' },
  ],
  [
    { e: 'service_error', error: 'gone' },
    { code: 'REFUSED', message: 'gone' },
  ],
  [
    { e: 'session_deleted', sid: 's' },
    { code: 'REFUSED', message: 'no luck' },
  ],
])('%o is no answer', async (reply, error) => {
  const { request } = asking(reply);
  await expect(request('skills_list', {}, { fallback: 'no luck' })).rejects.toMatchObject(error);
});
