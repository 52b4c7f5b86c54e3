/*
 * Checks how usage is counted, using a clock set by hand and a second connection to the same file.
 * That connection can hold the write lock or look at the rows directly.
 */
import { expect, onTestFinished, test } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { Connection } from '../sqlite/connection.ts';
import { createStatsDb } from './stats-db.ts';

/**
 * The clock starts an hour before midnight UTC, so a test can cross into the next day.
 */
function openStats(flushMs?: number) {
  const clock = { time: Date.parse('2026-03-01T23:00:00Z') };
  const stats = createStatsDb({ dir: tempDir(), now: () => clock.time, flushMs });
  const other = new Connection(stats.file);
  // The second connection closes first, which frees a lock it may still hold before the last
  // flush.
  onTestFinished(() => [other, stats].forEach((db) => db.close()));
  return { stats, clock, other };
}

test('a viewer counts once in half an hour as a view, and once a day as a visitor', () => {
  const { stats, clock } = openStats();
  // The steps add up to 23:00, 23:10, 23:31 and 00:02. Only 23:10 lies within 30 minutes of the
  // last counted view.
  const counted = [0, 10, 21, 31].map((minutes) => {
    clock.time += minutes * 60_000;
    return stats.record('view', 'a', { userId: 'u' });
  });
  stats.record('cite', 'b');
  stats.record('other', 'c');
  expect(counted).toEqual([true, false, true, true]);
  expect(stats.activity()).toMatchObject({
    totals: { views: 3, visitors: 2, cites: 1 },
    byDay: { '2026-03-01': { views: 2, visitors: 1 }, '2026-03-02': { views: 1, visitors: 1 } },
    top: [{ id: 'a' }, { id: 'b' }],
  });
  expect(stats.activity({ entryIds: [] })).toMatchObject({ totals: { views: 0 }, top: [] });
});

test('the query log is summarised, and cut back to its cap when it has outgrown it', () => {
  const { stats } = openStats();
  for (let n = 0; n < 120; n++) stats.appendQuery(n % 2 ? 'Foo' : 'foo', n % 2, 10);
  expect(stats.queryStats()).toMatchObject({
    hot: [{ query: 'foo', count: 120 }],
    query: { zeroHits: 60, avgHits: 0.5 },
  });
  // The cap of 10 is raised to the minimum of 100.
  stats.appendQuery('last', 0, 10);
  expect(stats.queryStats({ recentN: 1 }).query).toMatchObject({
    total: 100,
    recent: [{ query: 'last' }],
    byDay: { '2026-03-01': 100 },
  });
});

test('a lock holds nobody up and loses nothing', async () => {
  const { stats, other } = openStats(5);
  other.exec('BEGIN IMMEDIATE');
  stats.record('edit', 'a');
  expect(stats.activity().totals.edits).toBe(0);
  // The failed close keeps the row queued, and the timer writes it after the commit.
  expect(() => stats.close()).toThrow('locked');
  other.exec('COMMIT');
  await expect.poll(() => other.count('events')).toBe(1);
  stats.close();
  expect(stats.record('edit', 'a')).toBe(false);
});
