/*
 * Checks how schedules are read, when a task is due and when it runs next, mostly around clock
 * changes. A simulated tick feeds each start back into `isDue`, so that repeats are judged against
 * the real last run. The final test uses `isDue` as the reference for `nextRunAt`, which has to
 * find the same minute by leaping ahead.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { clockIn, isDue, nextRunAt, parseSchedule } from './schedule.ts';

// A time zone left stubbed would shift the local times of later tests.
afterEach(() => vi.unstubAllEnvs());

test.each([
  ['every 30m', 30],
  [' EVERY 2 HR ', 120],
  ['every 1d', 1440],
  ['every 5 min', 5],
])('%j is an interval of %i minutes', (text, minutes) => {
  expect(parseSchedule(text)).toMatchObject({ ok: true, type: 'every', ms: minutes * 60_000 });
});

// A start with a step but no end runs to the top of the range: `5/20` gives 5, 25 and 45.
test.each([
  ['*/15', [0, 15, 30, 45]],
  ['5/20', [5, 25, 45]],
  ['1-5/2,0,59', [0, 1, 3, 5, 59]],
])('the minutes %j are %j', (field, minutes) => {
  const schedule = parseSchedule(`${field} * * * *`);
  expect(schedule.ok && schedule.type === 'cron' && schedule.fields.min).toEqual(new Set(minutes));
});

// `60/5` and `5-1` parse but yield no value, which counts as invalid. `every 1 day` misses the
// interval pattern and then has three words instead of five.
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
    // Two ticks fall in each minute. The second comes 30 s after a start, under the one-minute
    // floor, so it adds nothing.
    if (isDue(schedule, times.at(-1) ?? 0, now)) times.push(now);
  }
  return times.map((time) => new Date(time).toISOString().slice(5, 16));
}

// Berlin is at UTC+2 in summer and UTC+1 in winter, so 09:00 is 07:00 or 08:00 here. In autumn
// 02:30 comes at 00:30 and again at 01:30 UTC; the second is refused because the wall clock has
// not passed the last run.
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

// A start years ahead is discarded as never. One eight hours ahead is kept, but lies far enough
// off to pass both the interval and the cron floor.
test.each([
  ['every 1h', '2031-03-01T09:00Z'],
  ['* * * * *', '2031-03-01T09:00Z'],
  ['every 1h', '2027-03-01T17:00Z'],
  ['* * * * *', '2027-03-01T17:00Z'],
])('%j goes on after a clock that was ahead, at %s, has been set right', (schedule, wrong) => {
  const now = Date.parse('2027-03-01T09:00Z');
  const lastRun = Date.parse(wrong);
  expect(isDue(schedule, lastRun, now)).toBe(true);
  expect(nextRunAt(schedule, lastRun, now)).toBeLessThanOrEqual(now + 60_000);
});

test('the next run is the first later minute in which the scheduler starts the task, also seen from another zone', () => {
  // A fixed seed makes a failing schedule reproducible.
  let seed = 7;
  const random = () => (seed = (seed * 48_271) % 2_147_483_647) / 2_147_483_647;
  const field = (lowest: number, highest: number) => {
    const value = () => lowest + Math.floor(random() * (highest - lowest + 1));
    return random() < 0.5 ? '*' : `${value()},${value()}`;
  };
  // Lord Howe moves its clocks by only half an hour, and Kolkata does not move them.
  const zones = ['Europe/Berlin', 'America/New_York', 'Australia/Lord_Howe', 'Asia/Kolkata'];
  for (let run = 0; run < 60; run++) {
    const zone = zones[run % zones.length]!;
    const schedule = [field(0, 59), field(0, 23), random() < 0.3 ? field(1, 28) : '*', '*', field(0, 6)].join(' ');
    // Around the days on which the clocks change.
    const now = Date.parse(run % 2 ? '2027-03-13T17:20:30Z' : '2027-10-30T17:20:30Z') + Math.floor(random() * 2e9);
    const lastRun = random() < 0.5 ? now - 60_000 * Math.floor(random() * 90) : 0;
    vi.stubEnv('TZ', zone);
    let expected: number | null = (Math.floor(now / 60_000) + 1) * 60_000;
    const end = now + 40 * 86_400_000;
    // `isDue` enforces the one-minute floor and `nextRunAt` does not, so the last run is held at
    // least a minute before the candidate. Zero stays zero, meaning never.
    while (expected < end && !isDue(schedule, lastRun && Math.min(lastRun, expected - 60_000), expected))
      expected += 60_000;
    // The process zone now differs from the task's, so the result must come from the clock passed
    // in.
    vi.stubEnv('TZ', 'Asia/Tokyo');
    const next = nextRunAt(schedule, lastRun, now, clockIn(zone));
    // Null and times past the 40-day window both count as its end, since the reference search
    // stops there.
    expect(next === null || next >= end ? end : next, `${schedule} in ${zone}`).toBe(Math.min(expected, end));
  }
});
