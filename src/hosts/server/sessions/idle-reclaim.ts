import { sharedJobs } from '../../../features/exec/jobs.ts';
import type { Core } from '../core.ts';
import { hasRunningChild, isOccupied, type SessionSlot } from './slot.ts';
import type { Sessions } from './sessions.ts';

const IDLE_POLL_MS = 60_000;

/** Somebody is looking, or work is under way whose end has to find the session open. */
function isNeeded(slot: SessionSlot): boolean {
  const hasJob = () =>
    sharedJobs.list().some(({ status, sessionId }) => status === 'running' && sessionId === slot.sid);
  return slot.clients.size > 0 || isOccupied(slot) || slot.pendingWakes.length > 0 || hasRunningChild(slot) || hasJob();
}

/** Closes the slots that nobody has used for `web.sessionIdleMinutes`, so that their locks and memory are freed. */
export function reclaimIdleSlots({ settings, lifetime }: Core, { slots, listing }: Sessions): void {
  lifetime.every(IDLE_POLL_MS, async () => {
    const idleMs = settings.config.web.sessionIdleMinutes * 60_000;
    if (!(idleMs > 0)) return;
    const idle = [...slots.table.values()].filter((slot) => Date.now() - slot.lastActive >= idleMs && !isNeeded(slot));
    await Promise.all(idle.map(({ sid }) => slots.closeSlot(sid)));
    if (idle.length > 0) listing.scheduleSessionsBroadcast();
  });
}
