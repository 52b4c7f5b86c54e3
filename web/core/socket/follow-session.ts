// The server knows only that the page follows a session, and not which of its parts. So one that turns away must not make
// the others deaf, and the last of them takes the page's leave.

import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import { WS_OPS } from '../../../src/common/protocol/names.ts';
import { bus, isHeard } from '../bus.ts';
import { wsSend } from './client.ts';

/** The sessions that a window has left while something else still followed them. */
const left = new Set<string>();

/** Listens to a session's events; whoever calls this has it opened, too. */
export function followSession(sid: string, listener: (event: EventFrame) => void): () => void {
  const stop = bus.on(`session:${sid}`, listener);
  return () => {
    stop();
    if (left.has(sid)) leaveSession(sid);
  };
}

/** To be called by a part of the page that no longer listens. False when the server could not be told. */
export function leaveSession(sid: string): boolean {
  if (isHeard(`session:${sid}`)) {
    left.add(sid);
    return true;
  }
  left.delete(sid);
  return wsSend({ op: WS_OPS.sessionDetach, sid });
}
