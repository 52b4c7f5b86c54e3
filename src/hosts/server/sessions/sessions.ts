import type { TaskStore } from '../../../features/automation/task-store.ts';
import type { Core } from '../core.ts';
import { createSessionListing, type SessionListing } from './listing.ts';
import { createSlots, type HarnessWiring, type Slots } from './slots.ts';
import { createSessionViews, type SessionViews } from './views.ts';

/** The open sessions, and the two ways in which clients see sessions: one at a time, and as a list. */
export interface Sessions {
  slots: Slots;
  views: SessionViews;
  listing: SessionListing;
}

export function createSessions(core: Core, tasks: TaskStore, wiring: HarnessWiring): Sessions {
  const slots = createSlots(core, wiring);
  const views = createSessionViews(core);
  const listing = createSessionListing(core, slots, tasks);
  slots.onOccupation(views.broadcastSessionState);
  slots.onOccupation(listing.scheduleSessionsBroadcast);
  return { slots, views, listing };
}
