/*
 * Turns what the harness reports into frames for clients, and the end of a turn into an event for
 * the hook engine. Session hooks look a slot up by session id or ask `ownSlot` at the moment of
 * the event; without a slot, frames meant for its watchers are dropped. Changes that show in the
 * session list also schedule a broadcast of that list.
 */
import type { TurnLifecycle } from '../../../agent/turn/contract.ts';
import { preview } from '../../../common/shorten.ts';
import type { HookEngine } from '../../../features/automation/hook-engine.ts';
import type { HarnessHooks } from '../../../runtime/harness/options.ts';
import type { Core } from '../core.ts';
import type { Sessions } from './sessions.ts';
import { type SessionSlot, slotChannel } from './slot.ts';

const SUMMARY_CHARS = 500;

type OwnSlot = () => SessionSlot | undefined;

/** The harness hooks through which what happens in a session reaches the clients. */
export function sessionHooks(
  { bus, settings }: Core,
  { slots, views, listing }: Sessions,
  { ownSlot, refreshApps }: { ownSlot: OwnSlot; refreshApps: () => unknown },
): HarnessHooks {
  return {
    enrichSessionListItem: listing.sessionListStatus,
    getTaskNames: listing.getTaskNames,
    reloadServerConfig: settings.reloadServerConfig,
    onModelCatalogRefreshed: settings.reloadServerConfig,

    onSessionTitle({ id, title, displayTitle }) {
      // The list is refreshed even if the session has no open slot.
      listing.scheduleSessionsBroadcast();
      const slot = slots.get(id);
      if (slot) bus.broadcastSlot(slot, { e: 'session_title', title, displayTitle });
    },

    onSessionCompact({ id }) {
      const slot = slots.get(id);
      if (slot) views.announceCompaction(slot);
    },

    onSubagentEvent(event) {
      const slot = ownSlot();
      if (!slot) return;
      bus.broadcastSlot(slot, { e: 'subagent', ...event });
      // Here `sid` is the subagent's own id, not the slot's, and every connection gets the frame,
      // whether or not it watches this slot.
      if (event.subId)
        bus.broadcastAll({ e: 'subagent_progress', sid: event.subId, phase: event.phase, name: event.name });
      listing.scheduleSessionsBroadcast();
    },

    appControl(action, app) {
      const slot = ownSlot();
      // The app may have been built, or allowed to run, just now.
      refreshApps();
      if (slot) bus.broadcastSlot(slot, { e: 'app_control', action, app });
      // Counts the slot's clients, so zero tells the caller that nobody was there to receive the
      // action.
      return slot?.clients.size ?? 0;
    },
  };
}

/** Fires `turn.end` for people's conversations only, so that hooks and tasks cannot set each other off. */
export function turnEndHook({ lifetime }: Core, engine: HookEngine, ownSlot: OwnSlot): TurnLifecycle {
  return {
    onTurnEnd({ assistant, aborted = false, error, iterations = 0 }) {
      const slot = ownSlot();
      if (!slot || slot.hookTurn || lifetime.closing) return;
      const channel = slotChannel(slot);
      if (channel !== 'web' && !channel.startsWith('plugin:')) return;
      // Not awaited, so the turn does not wait for the hooks. A turn that was aborted without an
      // error goes out with `ok` false, `aborted` true and an empty `error`.
      void engine.emit('turn.end', {
        sid: slot.sid,
        sessionTitle: slot.harness.session.title,
        channel,
        ok: !error && !aborted,
        aborted,
        error: error?.message ?? '',
        iterations,
        summary: preview(assistant?.content, SUMMARY_CHARS),
        model: slot.harness.model,
      });
    },
  };
}
