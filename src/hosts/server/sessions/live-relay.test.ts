import { expect, test } from 'vitest';
import { whenDone } from '../../../../test/support/lifetime.ts';
import { serverSetting } from '../../../../test/support/server.ts';
import { createCore } from '../core.ts';
import { type LiveEvent, relayLiveStreams } from './live-relay.ts';
import { createSlots } from './slots.ts';

test("live frames go to their session's watchers, and streams end with their session and with the server", async () => {
  const core = createCore((await serverSetting()).options);
  const slots = createSlots(core, () => ({}));
  whenDone(() => slots.closeAll());
  const listeners = new Set<(event: LiveEvent) => void>();
  const stopped: string[] = [];
  relayLiveStreams(core, slots, {
    subscribe: (listener) => (listeners.add(listener), () => listeners.delete(listener)),
    stop: (id) => stopped.push(id),
    stopBySession: (sid) => stopped.push(sid),
    stopAll: () => stopped.push('all'),
  });

  const received: unknown[] = [];
  const slot = slots.openSlot();
  slots.watch(slot, {
    id: 'c',
    watched: new Set(),
    closed: false,
    send: (text) => void received.push(JSON.parse(text)),
    close() {},
  });
  for (const sessionId of ['sess_closed', slot.sid]) {
    for (const listener of listeners) listener({ type: 'frame', streamId: 's', sessionId, data: Buffer.from('hi') });
  }
  expect(received).toEqual([{ e: 'live_frame', sid: slot.sid, streamId: 's', data: 'data:image/jpeg;base64,aGk=' }]);

  await slots.closeSlot(slot.sid);
  core.lifetime.end();
  expect([stopped, listeners.size]).toEqual([[slot.sid, 'all'], 0]);
});
