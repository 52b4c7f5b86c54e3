/** The values a cron field allows; null allows any. */
type CronField = ReadonlySet<number> | null;
type CronFields = Record<'min' | 'hour' | 'dom' | 'mon' | 'dow', CronField>;

export type IntervalUnit = 'm' | 'h' | 'd';

export type Schedule =
  | { ok: false }
  | { ok: true; type: 'every'; n: number; unit: IntervalUnit; ms: number }
  | { ok: true; type: 'cron'; fields: CronFields };

/** Gives a time as a clock on the wall shows it; the UTC fields of the date hold what it shows. */
export type Clock = (time: number) => Date;

const MINUTE_MS = 60_000;
const HOUR_MINUTES = 60;

/** How far ahead the next run is looked for. */
const SEARCH_MS = 366 * 24 * HOUR_MINUTES * MINUTE_MS;

/** The least time between the starts of two runs of one task, whatever its schedule. */
export const MIN_RUN_INTERVAL_MS = MINUTE_MS;

const UNIT_MINUTES: Record<IntervalUnit, number> = { m: 1, h: HOUR_MINUTES, d: 24 * HOUR_MINUTES };

const CRON_RANGES = [
  ['min', 0, 59],
  ['hour', 0, 23],
  ['dom', 1, 31],
  ['mon', 1, 12],
  ['dow', 0, 6],
] as const;

/** Reads `every 30m` (units m, min, h, hr, d) or five numeric cron fields. */
export function parseSchedule(text: string): Schedule {
  const [, count, word] = /^every\s+(\d+)\s*(min|m|hr|h|d)$/.exec(text.trim().toLowerCase()) ?? [];
  if (word) {
    const n = Number(count);
    const unit = word.charAt(0) as IntervalUnit;
    return n > 0 ? { ok: true, type: 'every', n, unit, ms: n * UNIT_MINUTES[unit] * MINUTE_MS } : { ok: false };
  }

  const words = text.trim().split(/\s+/);
  if (words.length !== CRON_RANGES.length) return { ok: false };
  const fields: CronFields = { min: null, hour: null, dom: null, mon: null, dow: null };
  for (const [index, [name, lowest, highest]] of CRON_RANGES.entries()) {
    const word = words[index] ?? '';
    if (word === '*') continue;
    const pieces = word.split(',').map((piece) => valuesOf(piece, lowest, highest));
    if (pieces.some((values) => values.length === 0)) return { ok: false };
    fields[name] = new Set(pieces.flat());
  }
  return { ok: true, type: 'cron', fields };
}

/** The clock of this process. */
export const localClock: Clock = (time) => new Date(time - new Date(time).getTimezoneOffset() * MINUTE_MS);

/** A clock in another time zone. Throws when there is no such zone. */
export function clockIn(timeZone: string): Clock {
  // Sweden writes "2027-03-28 03:00:00".
  const format = new Intl.DateTimeFormat('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'medium' });
  return (time) => new Date(`${format.format(time).replace(' ', 'T')}Z`);
}

/** Whether a task last started at `lastStart` (0 for never) should start now. */
export function isDue(schedule: string, lastStart: number, now = Date.now()): boolean {
  const parsed = parseSchedule(schedule);
  const lastRun = credible(lastStart, now);
  const elapsed = lastRun ? now - lastRun : Infinity;
  if (!parsed.ok) return false;
  // Where the clock was ahead at the last start, and has been set right, the task must not wait for that time to come.
  if (parsed.type === 'every') return Math.abs(elapsed) >= parsed.ms;
  // The floor also keeps the two ticks of one cron minute, or a clock set back a little, from starting the task twice.
  if (elapsed < MIN_RUN_INTERVAL_MS && elapsed > -HOUR_MINUTES * MINUTE_MS) return false;
  return minutesToWait(parsed.fields, localClock(now)) === 0 && !isRepeated(parsed.fields, lastRun, now, localClock);
}

/** When a task last started at `lastStart` (0 for never) starts next; null when that is more than a year away. */
export function nextRunAt(schedule: string, lastStart = 0, now = Date.now(), clock = localClock): number | null {
  const parsed = parseSchedule(schedule);
  if (!parsed.ok) return null;
  const lastRun = credible(lastStart, now);
  if (parsed.type === 'every') return lastRun && Math.abs(now - lastRun) < parsed.ms ? lastRun + parsed.ms : now;
  const { fields } = parsed;
  let time = (Math.floor(now / MINUTE_MS) + 1) * MINUTE_MS;
  for (const end = now + SEARCH_MS; time <= end;) {
    const wait = minutesToWait(fields, clock(time));
    if (wait === 0 && !isRepeated(fields, lastRun, time, clock)) return time;
    time += Math.max(1, wait) * MINUTE_MS;
  }
  return null;
}

/** A start that is days ahead was noted by a wrong clock, and would keep the task from running until then. */
function credible(lastStart: number, now: number): number {
  return lastStart > now + UNIT_MINUTES.d * MINUTE_MS ? 0 : lastStart;
}

/** When the clocks go back, a time of day comes twice and is meant once. What runs every hour goes on running. */
function isRepeated({ hour }: CronFields, lastRun: number, now: number, clock: Clock): boolean {
  const minute = (time: number) => Math.floor(clock(time).getTime() / MINUTE_MS);
  return (hour?.size ?? 24) < 24 && minute(now) <= minute(lastRun);
}

/**
 * 0 when the minute matches; day of month and weekday must both match. Otherwise the number of minutes in which none can:
 * never past an hour's end on a matching day, nor into the next day, so that no change of the clocks is skipped.
 */
function minutesToWait({ min, hour, dom, mon, dow }: CronFields, wall: Date): number {
  const allows = (field: CronField, value: number) => field === null || field.has(value);
  const toNextHour = HOUR_MINUTES - wall.getUTCMinutes();
  const isDay = allows(dom, wall.getUTCDate()) && allows(mon, wall.getUTCMonth() + 1) && allows(dow, wall.getUTCDay());
  if (!isDay) return toNextHour + Math.max(0, 21 - wall.getUTCHours()) * HOUR_MINUTES;
  if (!allows(hour, wall.getUTCHours())) return toNextHour;
  return allows(min, wall.getUTCMinutes()) ? 0 : 1;
}

/** The values of one piece of a field; none when the piece is invalid. */
function valuesOf(piece: string, lowest: number, highest: number): number[] {
  const match = /^(?:\*|(\d+)(?:-(\d+))?)(?:\/(\d+))?$/.exec(piece);
  if (!match) return [];
  const [, from, to, every] = match;
  const first = Number(from ?? lowest);
  const last = Number(to ?? (from && !every ? from : highest));
  const step = Number(every ?? 1);
  if (first < lowest || last > highest || step < 1) return [];

  const values: number[] = [];
  for (let value = first; value <= last; value += step) values.push(value);
  return values;
}
