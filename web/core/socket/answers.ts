import type { EventFrame, EventName } from '../../../src/common/protocol/frames.ts';
import { TURN_EVENTS } from '../../../src/common/protocol/names.ts';

/** The reply to a request when it is the awaited event. A refusal is thrown, so that it cannot pass for success. */
export function expectEvent<Name extends EventName>(name: Name, reply: EventFrame): EventFrame<Name> {
  if (reply.e === name) return reply as EventFrame<Name>;
  throw new Error((reply.e === TURN_EVENTS.error && reply.message) || `unexpected reply "${reply.e}"`);
}
