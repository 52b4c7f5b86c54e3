/*
 * Forwards the events of the live stream registry to the watchers of the session they belong to.
 * It subscribes once for the whole server and finds the slot anew for each event, so it keeps no
 * state of its own.
 */
import { asText } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { LiveStreamEvent, LiveStreams } from '../../../features/media/live-streams.ts';
import type { OpHandlers } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import type { Slots } from './slots.ts';

/** Shows each session's live captures to its watchers, and ends them with the session. Gives the op that stops one. */
export function relayLiveStreams({ bus, lifetime }: Core, slots: Slots, streams: LiveStreams): OpHandlers {
  function onLiveEvent(event: LiveStreamEvent): void {
    const slot = slots.get(event.sessionId);
    // Leaves before a frame is encoded when the session is not open or nobody watches it.
    if (!slot?.clients.size) return;
    const { streamId } = event;
    switch (event.type) {
      case 'start':
        return bus.broadcastSlot(slot, {
          e: 'live_start',
          streamId,
          name: event.name,
          fps: event.meta.fps ?? 0,
        });
      case 'frame': {
        const data = `data:${event.mime};base64,${event.data.toString('base64')}`;
        return bus.broadcastSlot(slot, { e: 'live_frame', streamId, data });
      }
      case 'stop':
        return bus.broadcastSlot(slot, {
          e: 'live_stop',
          streamId,
          reason: event.reason,
          detail: event.detail,
        });
    }
  }

  lifetime.onClose(streams.subscribe(onLiveEvent));
  lifetime.onClose(() => streams.stopAll());
  // `closeSlot` has taken the slot out of the table by now, so a stop event finds no slot and is
  // dropped. `purgeSlot` calls this before it retires the slot, so an event raised at once still
  // reaches the watchers.
  slots.onRelease((sid) => streams.stopBySession(sid));
  return { [WS_OPS.liveStop]: (_conn, { streamId }) => streams.stop(asText(streamId)) };
}
