import { resolve } from 'node:path';
import { DAY_MS } from '../../../common/time.ts';
import { ensureDir } from '../../../platform/foundation/paths.ts';
import { isBusyError, migrate, openDatabase, rowCount, useWriteAheadLog } from '../sqlite/connection.ts';
import {
  type ActivityOptions,
  type LoggedQuery,
  type QueryStatsOptions,
  readActivity,
  readQueryStats,
  STATS_MIGRATIONS,
  type StatsEvent,
  writeEvent,
  writeQueries,
} from './stats-tables.ts';

export const STATS_DB_FILE = 'stats.sqlite';

const DEFAULT_QUERY_CAP = 5000;
const MAX_REMEMBERED_VIEWS = 10_000;

interface StatsOptions {
  /** The base's directory. */
  dir: string;
  flushMs?: number;
  /** Within this time one viewer's views of one entry count once. */
  viewWindowMs?: number;
  /** For raw events; the daily counters stay for ever. */
  retainDays?: number;
  now?: () => number;
}

interface EventDetails {
  userId?: string;
  sessionId?: string;
  meta?: object;
}

export type StatsDb = ReturnType<typeof createStatsDb>;

/** How a base is used. Writes gather in memory and go out in batches that never wait for a lock. */
export function createStatsDb(options: StatsOptions) {
  const { dir, flushMs = 3000, viewWindowMs = 1_800_000, retainDays = 90, now = Date.now } = options;
  const file = resolve(dir, STATS_DB_FILE);
  ensureDir(dir);
  const db = openDatabase(file, (opened) => {
    useWriteAheadLog(opened);
    opened.exec('PRAGMA synchronous = NORMAL');
    migrate(opened, STATS_MIGRATIONS);
    opened.exec('PRAGMA busy_timeout = 0');
  });

  const events: StatsEvent[] = [];
  const queries: LoggedQuery[] = [];
  const lastViews = new Map<string, number>();
  let queryCap = DEFAULT_QUERY_CAP;
  let timer: NodeJS.Timeout | undefined;

  function schedule(): void {
    timer ??= setTimeout(() => {
      timer = undefined;
      try {
        flush();
      } catch {
        // The rows are still queued, and the timer is armed again.
      }
    }, flushMs).unref();
  }

  /** Gives the number of rows written. After a failure they stay queued. */
  function flush({ deferOnBusy = false } = {}): number {
    if (events.length + queries.length === 0) return 0;
    try {
      db.transaction(() => {
        for (const event of events) writeEvent(db, event);
        writeQueries(db, queries, queryCap);
        db.run('DELETE FROM events WHERE ts < ?', now() - retainDays * DAY_MS);
      });
    } catch (error) {
      schedule();
      if (deferOnBusy && isBusyError(error)) return 0;
      throw error;
    }
    return events.splice(0).length + queries.splice(0).length;
  }

  function countsAsView(viewer: string, entryId: string, time: number): boolean {
    const key = `${viewer}\0${entryId}`;
    if (time - (lastViews.get(key) ?? -Infinity) < viewWindowMs) return false;
    lastViews.set(key, time);
    if (lastViews.size > MAX_REMEMBERED_VIEWS) {
      for (const [other, seen] of lastViews) if (time - seen >= viewWindowMs) lastViews.delete(other);
    }
    return true;
  }

  return {
    file,
    flush,

    /** Tells whether the event was queued; a repeated view is not. */
    record(kind: string, entryId = '', { userId = '', sessionId = '', meta = {} }: EventDetails = {}): boolean {
      if (!db.isOpen || !kind) return false;
      const ts = now();
      const user = kind === 'view' ? userId || sessionId : userId;
      if (kind === 'view' && !countsAsView(user, entryId, ts)) return false;
      events.push({ ts, kind, entryId, userId: user, sessionId, meta: JSON.stringify(meta) });
      schedule();
      return true;
    },

    /** `max` is how many queries the log keeps. */
    appendQuery(q: string, hits = 0, max = DEFAULT_QUERY_CAP): void {
      if (!db.isOpen) return;
      queryCap = Math.max(100, rowCount(max, DEFAULT_QUERY_CAP));
      queries.push({ ts: new Date(now()).toISOString(), q: q.slice(0, 200), hits: hits || 0 });
      schedule();
    },

    queryStats(wanted: QueryStatsOptions & { now?: number } = {}) {
      flush({ deferOnBusy: true });
      return readQueryStats(db, wanted, wanted.now ?? now());
    },

    activity(wanted: ActivityOptions = {}) {
      flush({ deferOnBusy: true });
      return readActivity(db, wanted, now());
    },

    /** When the last rows cannot be written it throws and stays open, so that it can be tried again. */
    close(): void {
      flush();
      clearTimeout(timer);
      db.close();
    },
  };
}
