import { getSessionSummary } from '../../../agent/sessions/listing.ts';
import { listRecentWorkspaces } from '../../../agent/sessions/state-file.ts';
import { HISTORY_PAGE } from '../../../common/history/rows.ts';
import type { EventFrame } from '../../../common/protocol/frames.ts';
import type { HistoryWindow, SessionSnapshot } from '../../../common/protocol/payloads/session.ts';
import type { SessionState } from '../../../common/protocol/payloads/turn.ts';
import { historyView } from '../../../platform/foundation/turn/history-view.ts';
import { timestampOf } from '../../../platform/foundation/turn/message-view.ts';
import type { Core } from '../core.ts';
import { sessionContextUsage, type SessionSlot, slotAwaiting, slotChannel } from './slot.ts';

/** An open session as clients are shown it. Nothing here reads the session's file. */
export interface SessionViews {
  displayTitle(slot: SessionSlot): string;
  /** The latest rows, and where they stand in the whole stored history. */
  sessionHistory(slot: SessionSlot): HistoryWindow;
  sessionSnapshot(slot: SessionSlot): SessionSnapshot;
  /** Tells every connection the slot's `session_state`. */
  broadcastSessionState(slot: SessionSlot): void;
  /** Tells the watchers of the shortened history, and everyone of the freed context. */
  announceCompaction(slot: SessionSlot): void;
  compactedEvent(slot: SessionSlot): EventFrame<'session_compacted'>;
}

export function createSessionViews({ paths, settings, bus }: Core): SessionViews {
  // Not from the index: reading that first writes its pending rows, which is too slow for every change of state.
  const displayTitle = ({ harness }: SessionSlot) =>
    harness.session.displayTitle('', settings.t('session.defaultTitle'));

  function status(slot: SessionSlot): Omit<SessionState, 'awaiting'> {
    const { sid, busy, stopped, harness } = slot;
    const { usage, title } = harness.session;
    return {
      sid,
      busy,
      model: harness.model,
      usage,
      ...sessionContextUsage(slot),
      title,
      displayTitle: displayTitle(slot),
      ...(stopped && { stopped }),
    };
  }

  function sessionHistory(slot: SessionSlot): HistoryWindow {
    const { session } = slot.harness;
    const { messages, summary } = session;
    // The cards of the compacted part come with its pages: shown here, each would displace one of its rows.
    const since = summary && messages[0] ? timestampOf(messages[0]) : '';
    const interactions = [...session.interactions.values()].filter(({ ts }) => !ts || ts >= since);
    const history = historyView(messages, HISTORY_PAGE, {
      sessionChannel: slotChannel(slot),
      interactions,
      i18n: settings.i18n,
    });
    return { history, ...session.historyNavState(history) };
  }

  function sessionSnapshot(slot: SessionSlot): SessionSnapshot {
    const { harness, bridge, partial, pendingChatReqId, lastChatDone } = slot;
    const summary = getSessionSummary(paths, slot.sid);
    const pendingInteractions = bridge?.listPendingInteractions() ?? [];
    return {
      ...status(slot),
      channel: slotChannel(slot),
      restored: harness.sessionRestored,
      workspace: harness.workspaceRoot,
      workspaceOverride: harness.workspaceOverride,
      workspaceDefault: settings.workspaceRoot,
      access: harness.access,
      sandbox: harness.sandboxKind,
      recentWorkspaces: listRecentWorkspaces(paths).map(({ path }) => path),
      knowledge: harness.knowledgeBound,
      appId: harness.session.sourceAppId || (summary?.appId ?? ''),
      appTitle: harness.session.sourceAppTitle || (summary?.appTitle ?? ''),
      ...sessionHistory(slot),
      ...(pendingInteractions.length > 0 && { pendingInteractions }),
      ...(partial && { partial }),
      pendingChatReqId,
      lastChatDone,
    };
  }

  function sessionStateEvent(slot: SessionSlot): EventFrame<'session_state'> {
    return { e: 'session_state', ...status(slot), awaiting: slotAwaiting(slot) };
  }

  const broadcastSessionState = (slot: SessionSlot) => bus.broadcastAll(sessionStateEvent(slot));

  function compactedEvent(slot: SessionSlot): EventFrame<'session_compacted'> {
    return { e: 'session_compacted', sid: slot.sid, ...sessionContextUsage(slot), ...sessionHistory(slot) };
  }

  return {
    displayTitle,
    sessionHistory,
    sessionSnapshot,
    broadcastSessionState,
    compactedEvent,
    announceCompaction(slot) {
      bus.broadcastSlot(slot, compactedEvent(slot));
      broadcastSessionState(slot);
    },
  };
}
