// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { SessionListRow } from '../../../src/common/protocol/payloads/session.ts';
import { freshCore, listedApp } from '../../../test/support/browser/shell-core.ts';
import { store } from '../../core/store.ts';
import { fuzzyScore } from './fuzzy.ts';
import { spotlightResults } from './results.ts';

// Scattered letters earn 2 for each run of one: 's' and 'g' make 4. In 'stt' the second 't'
// extends a run and earns 4, so 2 + 2 + 4 = 8. 'ttin' is found whole at position 2, hence 100 - 2.
test.each([
  ['sg', 'Settings', 4],
  ['ttin', 'settings', 98],
  ['stt', 'settings', 8],
  ['gs t', 'settings', -1],
  ['', 'x', 0],
])('%j against %j scores %d', (query, text, score) => {
  expect(fuzzyScore(query, text)).toBe(score);
});

test('apps that are off come after the others, and of too many rows the sessions go first', () => {
  freshCore();
  const others = Array.from({ length: 20 }, (_, index) => listedApp(`x${index}`));
  store.apps = [listedApp('quiz', { enabled: false }), listedApp('my-quiz'), ...others];
  store.sessions = Array.from(
    { length: 40 },
    (_, index) => ({ displayTitle: `${index}`, lastTime: '' }) as SessionListRow,
  );

  // 'quiz' matches earlier in its text, but being switched off outweighs the better score.
  expect(spotlightResults('quiz').map(({ title }) => title)).toEqual(['my-quiz', 'quiz', 'Ask Ostrel “quiz”']);
  const counts = Object.entries(Object.groupBy(spotlightResults(''), ({ kind }) => kind)).map(([kind, rows]) => [
    kind,
    rows.length,
  ]);
  // 22 apps, 30 of the 40 sessions and 3 commands make 55 rows. The limit of 50 costs the sessions
  // 5, as they have the lowest bonus.
  expect(counts).toEqual([
    ['app', 22],
    ['session', 25],
    ['command', 3],
  ]);
});

test('a session shows the time of the clock on the wall', () => {
  freshCore();
  vi.stubEnv('TZ', 'Asia/Shanghai');

  store.sessions = [{ displayTitle: 'Trip', lastTime: '2026-03-01T18:05:00.000Z' } as SessionListRow];
  // Shanghai is eight hours ahead of UTC, so 18:05 falls on the next day.
  expect(spotlightResults('Trip')[0]?.sub).toBe('2026-03-02 02:05');
});
