// The shared reducer turns events into items. This adds what only a chat window has: an optimistic send to
// reconcile, side lists to keep current, and a log to scroll.

import type { Interaction } from '../../../src/common/interaction.ts';
import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import type { HistoryWindow } from '../../../src/common/protocol/payloads/session.ts';
import { nowIso } from '../../../src/common/time.ts';
import type { SendLine } from '../../../web/chat/conversation/outbox.ts';
import { lastToolItem, takeContextFigures, type ToolItem, unconfirmedQuestion } from '../../../web/chat/turn/items.ts';
import type { Workspace } from '../controls/workspace.ts';
import type { FileList } from '../log/file-list.ts';
import type { Outline } from '../log/outline.ts';
import type { Scrolling } from '../log/scrolling.ts';
import type { QuestionEdit } from '../messages/question-edit.ts';
import type { Session } from '../window/session.ts';
import type { SidebarPort } from '../window/sidebar-port.ts';
import { createDeltaBuffer, isDelta } from './delta-buffer.ts';
import type { History } from './history.ts';

interface Parts {
  scrolling: Scrolling;
  history: History;
  outline: Outline;
  fileList: FileList;
  workspace: Workspace;
  edit: QuestionEdit;
  sidebar: SidebarPort;
  line: () => SendLine;
  syncWindowTitle: (displayTitle: string) => void;
  onToolFailed: (tool: ToolItem) => void;
}

type Handlers = { [Event in EventFrame as Event['e']]?: (event: Event) => void };

export function createLiveEvents(session: Session, parts: Parts) {
  const { state, items, reducer } = session;
  const { scrolling, history, line } = parts;
  const { transcript } = reducer;
  const deltas = createDeltaBuffer(transcript, () => {
    history.trimHead();
    scrolling.scroll();
  });
  session.onLeave(deltas.dropDeltas);

  function applyEvent(event: EventFrame): void {
    const { scroll, clarifyId } = reducer.apply(event);
    if (clarifyId) scrolling.ensureClarifyTopVisible(clarifyId);
    else if (scroll) scrolling.scroll();
  }

  function applySnapshot(snapshot: HistoryWindow): void {
    deltas.dropDeltas();
    history.applyHistory(snapshot);
    parts.outline.noteUserNav(snapshot);
    parts.fileList.noteFileNav(snapshot);
    withoutDirectoryGrants();
  }

  /** The window has its own switch for wider access, so its approvals are for one call only. */
  function withoutDirectoryGrants(): void {
    for (const item of items) if (item.kind === 'confirm') item.sessionDir = '';
  }

  /** Until the server has stored the question, whatever ends is the turn before. */
  const isSent = () => line().phase.value.at === 'sent';

  /** The server has refused the question, which waits again. */
  function takeBack(): void {
    line().refused();
    state.busy = false;
    const echo = unconfirmedQuestion(items);
    if (echo) items.splice(items.lastIndexOf(echo), 1);
  }

  /** A reply that is cut off has no record yet that would tell when. */
  function noteEnd(time = ''): void {
    if (transcript.streamBubble) transcript.streamBubble.time = time || nowIso();
  }

  const handlers: Handlers = {
    turn_start(event) {
      line().turnStarted();
      applyEvent(event);
    },
    user(event) {
      const { id, source } = event.message;
      const { value } = line().phase;
      // Only the question that this window has just sent is on the screen already, unless a compaction has redrawn it.
      reducer.localEcho = value.at === 'sent' && value.id === id && !!unconfirmedQuestion(items);
      line().stored(id);
      state.busy ||= !source;
      applyEvent(event);
    },
    assistant(event) {
      const { message } = event;
      noteEnd(message.time);
      applyEvent({ ...event, message: { ...message, model: message.model || state.model } });
    },
    tool_result(event) {
      applyEvent(event);
      const tool = lastToolItem(items, event.callId);
      if (tool && !event.ok) parts.onToolFailed(tool);
      if (event.file) parts.fileList.noteDelivered(event.file);
    },
    confirm: (event) => applyEvent({ ...event, sessionDir: '' }),
    usage(event) {
      if (transcript.streamBubble && event.lastUsage) transcript.streamBubble.usage = event.lastUsage;
      applyEvent(event);
    },
    error(event) {
      noteEnd();
      applyEvent(event);
      if (!event.reqId && isSent()) takeBack();
    },
    turn_end(event) {
      noteEnd();
      reducer.endStream();
      // While a send is pending, an end is the previous turn's. And an end can arrive twice.
      if (isSent() || !reducer.closeTurn(event, state.busy)) return;
      scrolling.scroll();
      line().turnEnded(event.aborted);
    },
    session_state(event) {
      applyEvent({ ...event, busy: event.busy || isSent() });
      if (event.busy) line().turnStarted();
      else line().rested();
      if (event.displayTitle) parts.syncWindowTitle(event.displayTitle);
    },
    session_title: ({ displayTitle, title }) => parts.syncWindowTitle(displayTitle || title),
    session_compacted(event) {
      if (event.history) applySnapshot(event);
      takeContextFigures(state, event);
    },
    session_rewound(event) {
      parts.edit.cancelUserEdit();
      if (event.history) applySnapshot(event);
    },
    session_workspace: parts.workspace.applyWorkspaceSnap,
    session_access: parts.workspace.applyWorkspaceSnap,
    subagent(event) {
      applyEvent(event);
      const subIds = items.flatMap((item) => (item.kind === 'subagent' ? item.subId : []));
      parts.sidebar.raiseSideSubCountFromChips(new Set(subIds).size);
    },
  };

  return {
    applySnapshot,

    onEvent(event: EventFrame): void {
      if (isDelta(event)) return deltas.queueDelta(event);
      // Whatever was streamed before this event must stand before it.
      deltas.flushDeltas();
      const handler = (handlers[event.e] ?? applyEvent) as (event: EventFrame) => void;
      handler(event);
      history.trimHead();
    },

    /** Makes the cards that the server still waits on answerable again. */
    applyPendingInteractions(pending?: readonly Interaction[]): void {
      reducer.applyPending(pending);
      withoutDirectoryGrants();
    },
  };
}
