/*
 * Manages which sessions a connection watches and which exist on disk. Opening and creating both
 * get a slot, add the connection to its watchers and only then reply with a snapshot. Creating and
 * deleting also schedule a new session list for the clients.
 */
import { isSessionLocked, readSessionLock } from '../../../agent/sessions/lock.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import { probe } from '../../../platform/foundation/file-probe.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Connection } from '../bus/bus.ts';
import { type OpHandlers, type OpRequest, Refusal } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import { lockSummary } from '../sessions/listing.ts';
import { sessionQuery } from '../sessions/query.ts';
import type { Sessions } from '../sessions/sessions.ts';

/** Opening, leaving, listing and deleting sessions. */
export function sessionOps({ paths, bus, settings, logger }: Core, { slots, views, listing }: Sessions): OpHandlers {
  function openSession(conn: Connection, msg: OpRequest<'session_open'>): void {
    const { sid } = msg;
    const startedAt = Date.now();
    // Read before `openSlot`, which would make the answer true for any session.
    const wasOpen = slots.table.has(sid);
    // Force counts only for a named session that has no slot here, as an open one has no lock to
    // take over.
    const stealLock = Boolean(sid && msg.force) && !wasOpen;
    if (stealLock) slots.killRunningChild(sid);
    else if (!wasOpen && isSessionLocked(paths, sid)) {
      const lock = lockSummary(readSessionLock(paths, sid));
      // Sent as a reply rather than thrown, so that the client also gets the lock's summary and
      // can offer to use force.
      return bus.reply(conn, msg, { e: 'error', sid, message: settings.t('web.sessionLocked'), locked: true, lock });
    }

    const slot = slots.openSlot(sid, { stealLock });
    slots.watch(slot, conn);
    const openedAt = Date.now();
    const snapshot = views.sessionSnapshot(slot);
    const { session, lastSkillsMs } = slot.harness;
    // An already open slot reports 0 for loading and skills. Otherwise the load time is the
    // session's own figure or, failing that, the time since the request began.
    logger.info(EVENTS.session.open, {
      id: slot.sid,
      loadMs: wasOpen ? 0 : (session._loadMs ?? openedAt - startedAt),
      skillsMs: wasOpen ? 0 : lastSkillsMs,
      snapshotMs: Date.now() - openedAt,
      jsonlBytes: probe(session.file)?.size ?? 0,
      totalMs: Date.now() - startedAt,
    });
    bus.reply(conn, msg, { e: 'session', ...snapshot });
  }

  return {
    [WS_OPS.sessionOpen]: openSession,

    [WS_OPS.sessionNew](conn, msg) {
      const slot = slots.openSlot();
      slots.watch(slot, conn);
      bus.reply(conn, msg, { e: 'session', ...views.sessionSnapshot(slot) });
      listing.scheduleSessionsBroadcast();
    },

    [WS_OPS.sessionDetach]: (conn, { sid }) => slots.unwatch(sid, conn),

    [WS_OPS.sessionList]: (conn) => bus.send(conn, listing.sessionsEvent()),

    [WS_OPS.sessionQuery]: (conn, msg) =>
      bus.reply(conn, msg, { e: 'session_page', ...sessionQuery(listing.allRows(), msg) }),

    [WS_OPS.sessionDelete](conn, msg) {
      // An empty id is refused before anything is purged.
      if (!msg.sid) throw new Refusal(settings.t('web.sessionNotFound'));
      slots.purgeSlot(msg.sid);
      bus.reply(conn, msg, { e: 'session_deleted', sid: msg.sid });
      listing.scheduleSessionsBroadcast();
    },
  };
}
