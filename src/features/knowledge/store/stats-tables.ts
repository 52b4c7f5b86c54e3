/*
 * Records usage in SQLite and reads it back as statistics. An event is logged raw in `events` and,
 * if its kind has a counter and it names an entry, also added to that entry's row for the UTC day
 * in `entry_daily`. Searches go to a separate `queries` log that is trimmed to a cap. Activity is
 * read from the daily rows alone and query statistics from the query log alone, so neither reader
 * scans the raw events.
 */
import type { Activity, ActivityTotals, QueryStats } from '../../../common/knowledge/records.ts';
import { DAY_MS, daysBefore } from '../../../common/time.ts';
import { confinedTo, type Connection, rowCount } from '../sqlite/connection.ts';

export const STATS_MIGRATIONS = [
  `CREATE TABLE events (
     ts INTEGER NOT NULL,
     kind TEXT NOT NULL,
     entry_id TEXT NOT NULL DEFAULT '',
     user_id TEXT NOT NULL DEFAULT '',
     session_id TEXT NOT NULL DEFAULT '',
     meta TEXT NOT NULL DEFAULT '{}'
   );
   CREATE INDEX events_ts ON events (ts);
   CREATE INDEX events_entry ON events (entry_id, kind, user_id, ts);
   CREATE TABLE entry_daily (
     entry_id TEXT NOT NULL,
     day TEXT NOT NULL,
     views INTEGER NOT NULL DEFAULT 0,
     visitors INTEGER NOT NULL DEFAULT 0,
     edits INTEGER NOT NULL DEFAULT 0,
     search_hits INTEGER NOT NULL DEFAULT 0,
     clicks INTEGER NOT NULL DEFAULT 0,
     cites INTEGER NOT NULL DEFAULT 0,
     PRIMARY KEY (entry_id, day)
   );
   CREATE INDEX entry_daily_day ON entry_daily (day);
   CREATE TABLE queries (
     seq INTEGER PRIMARY KEY AUTOINCREMENT,
     ts TEXT NOT NULL,
     q TEXT NOT NULL,
     hits INTEGER NOT NULL DEFAULT 0
   )`,
];

export interface StatsEvent {
  ts: number;
  kind: string;
  entryId: string;
  /** For a view the viewer, which may be a session. */
  userId: string;
  sessionId: string;
  /** JSON. */
  meta: string;
}

export interface LoggedQuery {
  /**
   * ISO text, unlike the milliseconds of an event: its first ten characters serve as the day, and
   * cut-offs are compared as text.
   */
  ts: string;
  q: string;
  hits: number;
}

/**
 * These values are spliced into SQL as column names, so a kind must pass through this map first. A
 * kind without an entry here is only logged.
 */
const DAILY_COL = new Map(
  Object.entries({ view: 'views', edit: 'edits', search_hit: 'search_hits', search_click: 'clicks', cite: 'cites' }),
);

/**
 * `total` gives 0 where `sum` would give NULL for no rows.
 */
const TOTALS = `total(views) AS views, total(visitors) AS visitors, total(edits) AS edits,
  total(search_hits) AS searchHits, total(clicks) AS clicks, total(cites) AS cites`;

export function writeEvent(db: Connection, { ts, kind, entryId, userId, sessionId, meta }: StatsEvent): void {
  const column = DAILY_COL.get(kind);
  if (column && entryId) {
    // The start of the UTC day, matching the `toISOString` day below: with days of 86,400,000 ms,
    // a `ts` of 90,000,000 gives 86,400,000, which is 1970-01-02.
    const midnight = ts - (ts % DAY_MS);
    const viewsThatDay = "events WHERE entry_id = ? AND kind = 'view' AND user_id = ? AND ts >= ? AND ts < ?";
    const newVisitor = kind === 'view' && !db.has(viewsThatDay, entryId, userId, midnight, midnight + DAY_MS);
    // The first event of a day inserts the row, later ones add to it. Two views by one viewer give
    // `views` 2 and `visitors` 1.
    db.run(
      `INSERT INTO entry_daily (entry_id, day, ${column}, visitors) VALUES (?, ?, 1, ?)
       ON CONFLICT DO UPDATE SET ${column} = ${column} + 1, visitors = visitors + excluded.visitors`,
      [entryId, new Date(ts).toISOString().slice(0, 10), Number(newVisitor)],
    );
  }
  // Must follow the visitor check, which would otherwise find this very view and never count
  // anyone. The values are positional, in the column order of the table.
  db.run('INSERT INTO events VALUES (?, ?, ?, ?, ?, ?)', ts, kind, entryId, userId, sessionId, meta);
}

/** The log may outgrow its cap by a fifth, so that not every batch trims it. */
export function writeQueries(db: Connection, queries: LoggedQuery[], cap: number): void {
  for (const { ts, q, hits } of queries) db.run('INSERT INTO queries (ts, q, hits) VALUES (?, ?, ?)', ts, q, hits);
  if (queries.length === 0 || db.count('queries') <= cap * 1.2) return;
  // The subquery skips the newest `cap` rows and takes the next one, from which everything older
  // goes too. With a cap of 1000, trimming starts at 1201 rows and leaves 1000.
  db.run('DELETE FROM queries WHERE seq <= (SELECT seq FROM queries ORDER BY seq DESC LIMIT 1 OFFSET ?)', cap);
}

export interface QueryStatsOptions {
  limit?: number;
  recentN?: number;
  days?: number;
}

export function readQueryStats(
  db: Connection,
  { limit, recentN, days = 30 }: QueryStatsOptions,
  now: number,
): QueryStats {
  // `days` narrows only this count by day; the other figures cover the whole log that is kept.
  const perDay = 'SELECT substr(ts, 1, 10) AS day, count(*) FROM queries WHERE ts >= ? GROUP BY day';
  return {
    hot: db.records(
      'SELECT lower(q) AS query, count(*) AS count FROM queries GROUP BY 1 ORDER BY 2 DESC, 1 LIMIT ?',
      rowCount(limit, 20),
    ),
    query: {
      total: db.count('queries'),
      zeroHits: db.count('queries WHERE hits = 0'),
      avgHits: Math.round((db.value<number>('SELECT avg(hits) FROM queries') ?? 0) * 10) / 10,
      byDay: Object.fromEntries(db.tuples<[string, number]>(perDay, daysBefore(days, now))),
      recent: db.records('SELECT q AS query, hits, ts FROM queries ORDER BY seq DESC LIMIT ?', rowCount(recentN, 8)),
    },
  };
}

export interface ActivityOptions {
  entryIds?: readonly string[] | null;
  days?: number;
  top?: number;
}

export function readActivity(db: Connection, { entryIds, days = 30, top }: ActivityOptions, now: number): Activity {
  const [inScope, params] = confinedTo('entry_id', entryIds);
  const rows = `FROM entry_daily WHERE ${inScope}`;
  // Today is one of the days, hence the minus one: 7 days on 10 March start at 4 March. `totals`
  // and `top` ignore `days`.
  const daily = db.all<ActivityTotals & { day: string }>(
    `SELECT day, ${TOTALS} ${rows} AND day >= ? GROUP BY day`,
    ...params,
    daysBefore(Math.max(0, days - 1), now).slice(0, 10),
  );
  const busiest = db.records<Activity['top'][number]>(
    `SELECT entry_id AS id, ${TOTALS} ${rows} GROUP BY entry_id ORDER BY views DESC, clicks DESC, id LIMIT ?`,
    ...params,
    rowCount(top, 10),
  );
  const none = { views: 0, visitors: 0, edits: 0, searchHits: 0, clicks: 0, cites: 0 };
  return {
    totals: { ...none, ...db.get<ActivityTotals>(`SELECT ${TOTALS} ${rows}`, ...params) },
    byDay: Object.fromEntries(daily.map(({ day, ...totals }) => [day, totals])),
    top: busiest.filter((entry) => entry.views || entry.clicks || entry.cites || entry.edits || entry.searchHits),
  };
}
