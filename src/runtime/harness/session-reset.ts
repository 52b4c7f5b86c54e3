/*
 * Swaps in a new session when the gap since the last turn is too long or crosses midnight. The
 * closure remembers the last turn, and the first check relies on message timestamps instead.
 */
import type { Message } from '../../common/message/record.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { AgentHarness } from './contract.ts';

/** Gives the check that starts a fresh session when a turn comes after a long pause, or on a new day. */
export function createSessionReset(harness: AgentHarness): () => void {
  let lastTurnAt = 0;

  return function maybeResetSession() {
    const { idleMinutes, daily } = harness.config.session.reset;
    if (!(idleMinutes > 0) && !daily) return;

    const { id: previous, messages } = harness.session;
    const now = Date.now();
    const last = lastTurnAt || lastActivityTime(messages);
    lastTurnAt = now;
    if (!last || messages.length === 0) return;

    // A limit of 30 gives 1,800,000 ms, and a pause of exactly that length already resets.
    const idle = idleMinutes > 0 && now - last >= idleMinutes * 60_000;
    const newDay = daily && new Date(last).toDateString() !== new Date(now).toDateString();
    if (!idle && !newDay) return;
    const { id } = harness.newSession();
    harness.logger.info(EVENTS.session.reset, { previous, id, reason: idle ? 'idle' : 'daily' });
  };
}

function lastActivityTime(messages: readonly Message[]): number {
  // Searches from the end for a timestamp that parses; 0 stands for none.
  return messages.map(({ meta }) => Date.parse(meta?.timestamp)).findLast(Number.isFinite) ?? 0;
}
