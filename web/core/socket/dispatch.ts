/*
 * Routes a parsed server frame by its request id, its session id and its event name. Progress ends
 * at the stream callback of its request, while other frames that carry a request id go on to the
 * store and the bus as well, so one frame can be both an answer and an event. The store is written
 * before the bus emits, which lets listeners read the new state. The pending maps are shared with
 * the client module, and the connection module feeds this one.
 */
import type { Progress } from '../../../src/common/protocol/answers.ts';
import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import { TURN_EVENTS, WS_EVENTS } from '../../../src/common/protocol/names.ts';
import { applyAppsUpdate } from '../apps/app-list.ts';
import { bus } from '../bus.ts';
import { ports } from '../ports.ts';
import { store } from '../store.ts';
import { pendingChats, pendingRequests, pendingStreams } from './client.ts';
import { applyServerState } from './server-state.ts';

/** Takes one frame from the server to whoever waits for it, then into the store, then onto the bus. */
export function handleEvent(frame: EventFrame): void {
  const { reqId, sid } = frame;
  if (reqId) {
    if (frame.e === WS_EVENTS.invoke.invokeDelta || frame.e === WS_EVENTS.market.marketProgress) {
      deliverProgress(reqId, frame);
      return;
    }
    deliverReply(reqId, frame);
  }
  updateStore(frame);
  // A `session_state` for session `s` is emitted twice: as `session:s`, then as
  // `ev:session_state`.
  if (sid) bus.emit(`session:${sid}`, frame);
  bus.emit(`ev:${frame.e}`, frame);
}

function deliverProgress(reqId: string, frame: Progress): void {
  // Done before the callback is looked up, so progress keeps a request alive even if nobody
  // streams it.
  pendingRequests.get(reqId)?.touch();
  const onStream = pendingStreams.get(reqId);
  if (!onStream) {
    console.warn('[ws] nobody is waiting for', frame.e, reqId);
    return;
  }
  try {
    onStream(frame);
  } catch (error) {
    console.error('[invoke onDelta]', error);
  }
}

function deliverReply(reqId: string, frame: EventFrame): void {
  const chat = pendingChats.get(reqId);
  // Only the final frame settles a chat. Another frame with the same id falls through to the plain
  // request and leaves the chat pending.
  if (chat && frame.e === TURN_EVENTS.chatDone) {
    pendingChats.delete(reqId);
    chat.resolve(frame);
  } else {
    pendingRequests.get(reqId)?.resolve(frame);
  }
}

function updateStore(frame: EventFrame): void {
  switch (frame.e) {
    case TURN_EVENTS.state:
      applyServerState(frame);
      break;
    case TURN_EVENTS.sessionState: {
      const { sid, busy, model, usage, contextPct } = frame;
      // The session's entry is replaced, not merged: a frame without `model` leaves it undefined
      // even if the previous one had it.
      store.sessionStates = { ...store.sessionStates, [sid]: { busy, model, usage, contextPct } };
      break;
    }
    case WS_EVENTS.session.sessions:
      store.sessions = frame.items;
      store.sessionsTotal = frame.total;
      store.sessionsHasMore = frame.hasMore;
      break;
    case WS_EVENTS.app.apps:
      applyAppsUpdate(frame.apps);
      break;
    case WS_EVENTS.config.llmSetupBrowserResult:
      store.setupBrowserResult = frame;
      break;
    case WS_EVENTS.system.notify: {
      const { title, body, type, sid, taskId, category, priority, channel, source } = frame;
      ports().notify(title, body, { type, sid, taskId, category, priority, channel, source, fromServer: true });
      break;
    }
    // Frames without a case leave the store alone but still reach the bus.
    default:
      break;
  }
}
