import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import { bus } from '../../core/bus.ts';
import { request } from '../../core/socket/client.ts';
import { followSession } from '../../core/socket/follow-session.ts';
import { store } from '../../core/store.ts';

/** Passes a session's events to `listener`, beginning with a snapshot and with another after every reconnection. */
export function watchSession(sid: string, listener: (event: EventFrame) => void): () => void {
  // A request that fails has lost its connection or met a busy server; the next connection attaches again.
  const attach = () => void request('session_open', { sid: String(sid) }).catch(() => {});
  const stopListening = followSession(sid, listener);
  const stopAttaching = bus.on('ws:open', attach);
  if (store.connected) attach();
  return () => {
    stopListening();
    stopAttaching();
  };
}
