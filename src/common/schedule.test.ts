import { afterEach, expect, test, vi } from 'vitest';
import { isDue, parseSchedule } from './schedule.ts';

afterEach(() => vi.unstubAllEnvs());

test.each([
  ['every 30m', 30],
  [' EVERY 2 HR ', 120],
  ['every 1d', 1440],
  ['every 5 min', 5],
])('%j is an interval of %i minutes', (text, minutes) => {
  expect(parseSchedule(text)).toEqual({ ok: true, type: 'every', ms: minutes * 60_000 });
});

test.each([
  ['*/15', [0, 15, 30, 45]],
  ['5/20', [5, 25, 45]],
  ['1-5/2,0,59', [0, 1, 3, 5, 59]],
])('the minutes %j are %j', (field, minutes) => {
  const schedule = parseSchedule(`${field} * * * *`);
  expect(schedule.ok && schedule.type === 'cron' && schedule.fields.min).toEqual(new Set(minutes));
});

test.each(
  [
    ['', 'every 0m', 'every 1 day', 'every 2 hours', 'every1m', '30m', 'every 1.5h', '@daily', '* * * * * *'],
    ['0 0 * * 7', '60 * * * *', '60/5 * * * *', '0 0 0 * *', '5-1 * * * *', '*/0 * * * *', '0 0 * JAN *', '1, * * * *'],
  ].flat(),
)('%j is refused', (text) => {
  expect(parseSchedule(text)).toEqual({ ok: false });
});

/** The starts that the server's 30 s tick makes between two local times, as UTC. */
function starts(schedule: string, from: string, to: string): string[] {
  vi.stubEnv('TZ', 'Europe/Berlin');
  const times: number[] = [];
  for (let now = Date.parse(from); now < Date.parse(to); now += 30_000) {
    if (isDue(schedule, times.at(-1) ?? 0, now)) times.push(now);
  }
  return times.map((time) => new Date(time).toISOString().slice(5, 16));
}

test.each([
  ['skips a month without the day', '0 9 31 * *', '2027-04-29', '2027-05-02', []],
  ['runs on the last day', '0 9 31 * *', '2027-05-30', '2027-06-02', ['05-31T07:00']],
  ['finds the leap day', '0 9 29 2 *', '2028-02-28', '2028-03-02', ['02-29T08:00']],
  ['needs both day and weekday', '0 9 1,2 * 1', '2027-03-01', '2027-03-09', ['03-01T08:00']],
  ['keeps to local time', '0 9 * * *', '2027-03-27', '2027-03-29', ['03-27T08:00', '03-28T07:00']],
  ['misses the hour that spring skips', '30 2 * * *', '2027-03-28', '2027-03-29', []],
  [
    'runs once in the hour that autumn repeats',
    '0,30 2 * * *',
    '2027-10-31',
    '2027-11-01',
    ['10-31T00:00', '10-31T00:30'],
  ],
  ['goes on after that hour', '30 2,3 * * *', '2027-10-31', '2027-11-01', ['10-31T00:30', '10-31T02:30']],
  ['counts intervals in real time', 'every 1d', '2027-03-27', '2027-03-29', ['03-27T00:00', '03-28T00:00']],
])('a schedule %s', (_, schedule, from, to, expected) => {
  expect(starts(schedule, `${from}T00:00Z`, `${to}T00:00Z`)).toEqual(expected);
});

test.each(['30 * * * *', '30 */1 * * *'])('the hourly %j also runs in the hour that autumn repeats', (schedule) => {
  expect(starts(schedule, '2027-10-31T00:00Z', '2027-10-31T02:00Z')).toEqual(['10-31T00:30', '10-31T01:30']);
});
