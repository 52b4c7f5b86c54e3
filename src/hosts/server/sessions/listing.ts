/*
 * Turns stored session summaries into list rows and adds the live state of open sessions from
 * their slots. Every row list goes through `mapSummaries` and `rowOf`, which look up slots and
 * task names afresh, so no row is kept between calls. A scheduled broadcast waits for its timer
 * and then builds the event from the rows of that moment.
 */
import { listAllSessionSummaries, listSessionSummaries } from '../../../agent/sessions/listing.ts';
import { sessionDisplayTitle } from '../../../agent/sessions/title.ts';
import type { EventFrame } from '../../../common/protocol/frames.ts';
import type { LockSummary, SessionListRow } from '../../../common/protocol/payloads/session.ts';
import type { SessionListItem, SessionLock } from '../../../common/session-summary.ts';
import type { TaskStore } from '../../../features/automation/task-store.ts';
import type { Core } from '../core.ts';
import { slotAwaiting } from './slot.ts';
import type { Slots } from './slots.ts';

/**
 * Bounds the rows of one `sessions` event, and is also the largest page that `sessionQuery` gives.
 */
export const SESSIONS_LIVE_LIMIT = 200;
const SESSIONS_BROADCAST_MS = 120;
const ROW_TEXT_MAX = 120;

/** The stored sessions as rows of the shell's lists. Sessions without a message are never listed. */
export interface SessionListing {
  sessionListStatus(summary: SessionListItem): Pick<SessionListRow, 'status' | 'busy' | 'awaiting'>;
  getTaskNames(): Record<string, string>;
  /** Most recently active first, without the archived ones. */
  recentRows(): SessionListRow[];
  allRows(): SessionListRow[];
  sessionsEvent(): EventFrame<'sessions'>;
  scheduleSessionsBroadcast(): void;
}

/** Leaves out the owner token, which never leaves the server. */
export function lockSummary(lock: SessionLock | null | undefined): LockSummary | null {
  // Copies the fields by name instead of spreading the lock, so a field added to it later stays
  // out until it is listed here.
  return lock
    ? { pid: lock.pid, hostname: lock.hostname, workspaceRoot: lock.workspaceRoot, startedAt: lock.startedAt }
    : null;
}

/**
 * `task:t1` with the prefix `task:` gives `t1`; a channel of another kind gives an empty string.
 */
const suffixAfter = (prefix: string, channel: string) =>
  channel.startsWith(prefix) ? channel.slice(prefix.length) : '';

export function createSessionListing(
  { paths, settings, bus, lifetime }: Core,
  slots: Slots,
  tasks: TaskStore,
): SessionListing {
  let broadcastDue = false;

  const taskNames = () => new Map(tasks.list().map(({ id, name }) => [id, name]));

  function sessionListStatus({ id, locked }: SessionListItem): ReturnType<SessionListing['sessionListStatus']> {
    const slot = slots.get(id);
    // An open slot settles the status, whatever lock the summary shows. Without a slot, a running
    // sub-agent counts as both locked and busy, while a lock alone gives locked but not busy.
    if (slot) return { status: 'open', busy: slot.busy, awaiting: slotAwaiting(slot) };
    const busy = slots.findRunningChild(id);
    return { status: busy || locked ? 'locked' : 'idle', busy, awaiting: '' };
  }

  function rowOf(summary: SessionListItem, names: ReadonlyMap<string, string>): SessionListRow {
    const { id, model, title, appId, appTitle, messageCount, startTime, lastTime, lastUserMessage } = summary;
    const slot = slots.get(id);
    const channel = summary.channel || (slot?.channel ?? '');
    const taskId = suffixAfter('task:', channel);
    const defaultTitle = settings.t('session.defaultTitle');
    // The display title is chosen from the full last message and cut only afterwards. An open
    // session reports no lock, in step with its `open` status.
    return {
      id,
      model,
      channel,
      parentSid: suffixAfter('subagent:', channel),
      taskId,
      taskName: names.get(taskId) ?? '',
      title,
      appId,
      appTitle,
      displayTitle: sessionDisplayTitle({ title, lastUserMessage, defaultTitle }).slice(0, ROW_TEXT_MAX),
      messageCount,
      startTime,
      lastTime,
      lastUserMessage: lastUserMessage.slice(0, ROW_TEXT_MAX),
      workspace: slot?.harness.workspaceRoot || summary.workspaceRoot || settings.workspaceRoot,
      ...sessionListStatus(summary),
      lock: slot ? null : lockSummary(summary.lock),
    };
  }

  function mapSummaries(summaries: SessionListItem[]): SessionListRow[] {
    // Read once for the whole list, not once for each row.
    const names = taskNames();
    return summaries.filter(({ messageCount }) => messageCount > 0).map((summary) => rowOf(summary, names));
  }

  const recentRows = () => mapSummaries(listSessionSummaries(paths));

  function sessionsEvent(): EventFrame<'sessions'> {
    const rows = recentRows();
    const items = rows.slice(0, SESSIONS_LIVE_LIMIT);
    // The total is taken before the cut: 250 rows give 200 items, a total of 250 and `hasMore`
    // true.
    return { e: 'sessions', items, total: rows.length, hasMore: rows.length > items.length };
  }

  return {
    sessionListStatus,
    getTaskNames: () => Object.fromEntries(taskNames()),
    recentRows,
    allRows: () => mapSummaries(listAllSessionSummaries(paths)),
    sessionsEvent,
    // Later calls join the broadcast that is due instead of putting it off, or busy sessions would starve the lists.
    scheduleSessionsBroadcast() {
      if (broadcastDue) return;
      broadcastDue = true;
      lifetime.after(SESSIONS_BROADCAST_MS, () => {
        // Cleared before the event is built, so a failure while building it cannot block later
        // broadcasts.
        broadcastDue = false;
        if (bus.conns.size > 0) bus.broadcastAll(sessionsEvent());
      });
    },
  };
}
