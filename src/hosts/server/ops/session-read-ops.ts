/*
 * Answers four read requests about a session: a peek, a page of history, a Markdown export and its
 * figures. Each handler turns the sid into data and replies on the asking connection. An open
 * session is peeked at through its live slot, a closed one through disk. History and export read
 * the file in both cases, by way of `stored`, which refuses an sid without messages. The info
 * request joins the two sources: the stored meta gives titles and times, the slot the current
 * counts.
 */
import { getSessionSummary } from '../../../agent/sessions/listing.ts';
import { readSessionDisk, readSessionMeta } from '../../../agent/sessions/readers.ts';
import { sessionDisplayTitle } from '../../../agent/sessions/title.ts';
import { clamp } from '../../../common/clamp.ts';
import type { BreakdownEntry } from '../../../common/context-breakdown.ts';
import { HISTORY_PAGE } from '../../../common/history/rows.ts';
import { asNumber, asText } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { SessionInfo, SessionPeek } from '../../../common/protocol/payloads/session.ts';
import { historyViewPage, type PageOptions } from '../../../platform/foundation/turn/history-view.ts';
import { type OpHandlers, Refusal } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import { lockSummary } from '../sessions/listing.ts';
import { sessionToMarkdown } from '../sessions/markdown.ts';
import type { Sessions } from '../sessions/sessions.ts';
import { sessionContextUsage, type SessionSlot } from '../sessions/slot.ts';

/** Looking at a session, open or not, without taking its lock or watching it. */
export function sessionReadOps({ paths, bus, settings }: Core, { slots, views }: Sessions): OpHandlers {
  const { t } = settings;

  /** The whole history, which only the file has once a compaction has trimmed the context. */
  function stored(sid: string) {
    // With a slot, the newest messages may still be in memory, so the flush has to come before the
    // read or the page and the export would miss them. `expirePending` is set only when there is
    // no slot, since in an open session a question may still be waiting for its answer.
    const slot = slots.get(sid);
    slot?.harness.session.flushSync();
    const disk = readSessionDisk(paths, sid, { expirePending: !slot });
    // A session that exists but holds no messages is refused just like an unknown sid.
    if (disk.messages.length === 0) throw new Refusal(t('web.sessionNotFound'));
    return disk;
  }

  function sessionHistoryPage(sid: string, page: PageOptions = {}) {
    const { messages, interactions, navUsers, navFiles } = stored(sid);
    const summary = getSessionSummary(paths, sid);
    // The page options are spread first, so a caller cannot replace the interactions, channel or
    // language set here.
    const options = { ...page, interactions, sessionChannel: summary?.channel, i18n: settings.i18n };
    return { page: historyViewPage(messages, options), summary, userNav: navUsers, fileNav: navFiles };
  }

  function displayTitle(title: string, lastUserMessage = ''): string {
    return sessionDisplayTitle({ title, lastUserMessage, defaultTitle: t('session.defaultTitle') });
  }

  function peekClosed(sid: string): SessionPeek {
    const { page, summary, userNav, fileNav } = sessionHistoryPage(sid);
    // These defaults cover a missing summary as well as single missing fields. `lastUserMessage`
    // and `lock` stay undefined and are left to `displayTitle` and `lockSummary`.
    const { model = '', channel = '', appId = '', appTitle = '', title = '', lastUserMessage, lock } = summary ?? {};
    // With no slot there is no harness to ask, so `busy` comes from a look for a running child.
    // The history is the default page, because no page options were passed.
    return {
      sid,
      readonly: true,
      model,
      channel,
      appId,
      appTitle,
      busy: slots.findRunningChild(sid),
      title,
      displayTitle: displayTitle(title, lastUserMessage),
      lock: lockSummary(lock),
      history: page.history,
      historyHasMore: page.hasOlder,
      historyBeforeCursor: page.beforeCursor,
      userNav,
      fileNav,
    };
  }

  function sessionInfo(sid: string): SessionInfo {
    const slot = slots.get(sid);
    const meta = readSessionMeta(paths, sid);
    // One source is enough: an open session without stored meta is answered with the defaults
    // below.
    if (!slot && !meta) throw new Refusal(t('web.sessionNotFound'));
    const {
      title = '',
      startTime = '',
      lastTime = '',
      messageCount = 0,
      turnCount = 0,
      compactionCount = 0,
    } = meta ?? {};
    // The `||` lets an empty live summary fall back to the stored one. A summary of blanks is
    // still sent, but `hasSummary` is then false.
    const summary = slot?.harness.session.summary || (meta?.summary ?? '');
    // `compactionCount` is the stored one even for an open session, while its message and turn
    // counts come from the live context.
    return {
      sid,
      title,
      displayTitle: displayTitle(title, getSessionSummary(paths, sid)?.lastUserMessage),
      startTime,
      lastTime,
      summary,
      hasSummary: summary.trim() !== '',
      compactionCount,
      ...(slot ? liveFigures(slot) : { messageCount, turnCount, breakdown: null }),
    };
  }

  return {
    [WS_OPS.sessionPeek](conn, msg) {
      const slot = slots.get(msg.sid);
      // `readonly` stands after the spread so that it wins over whatever the snapshot says.
      const look = slot ? { ...views.sessionSnapshot(slot), readonly: true as const } : peekClosed(msg.sid);
      bus.reply(conn, msg, { e: 'session', ...look });
    },

    [WS_OPS.sessionHistory](conn, msg) {
      // A limit that is missing or 0 becomes a full page, a negative one becomes 1, and one above
      // HISTORY_PAGE is cut to it.
      const { page } = sessionHistoryPage(msg.sid, {
        before: asText(msg.before),
        until: asText(msg.until),
        beforeCursor: asText(msg.beforeCursor),
        limit: clamp(asNumber(msg.limit) || HISTORY_PAGE, 1, HISTORY_PAGE),
      });
      bus.reply(conn, msg, { e: 'session_history', sid: msg.sid, ...page });
    },

    [WS_OPS.sessionExport](conn, msg) {
      const { messages, interactions } = stored(msg.sid);
      bus.reply(conn, msg, {
        e: 'session_export',
        sid: msg.sid,
        markdown: sessionToMarkdown(msg.sid, messages, interactions),
      });
    },

    [WS_OPS.sessionInfo]: (conn, msg) => bus.reply(conn, msg, { e: 'session_info', ...sessionInfo(msg.sid) }),
  };
}

/**
 * Counts what the context holds now: for user, assistant, user, assistant it gives 4 messages and
 * 2 turns.
 */
function liveFigures(slot: SessionSlot) {
  const { messages } = slot.harness.session;
  return {
    messageCount: messages.length,
    turnCount: messages.filter(({ role }) => role === 'user').length,
    ...sessionContextUsage(slot),
    breakdown: breakdownOf(slot),
  };
}

/**
 * A failure gives null, the same value that a closed session reports, so a client needs one check
 * for both.
 */
function breakdownOf({ harness }: SessionSlot): BreakdownEntry[] | null {
  try {
    return harness.contextBreakdown();
  } catch {
    // It is only an estimate; the other figures are worth having without it.
    return null;
  }
}
