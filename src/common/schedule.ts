/** The values a cron field allows; null allows any. */
type CronField = ReadonlySet<number> | null;
type CronFields = Record<'min' | 'hour' | 'dom' | 'mon' | 'dow', CronField>;

export type Schedule =
  | { ok: false }
  | { ok: true; type: 'every'; ms: number }
  | { ok: true; type: 'cron'; fields: CronFields };

const MINUTE_MS = 60_000;

/** The least time between the starts of two runs of one task, whatever its schedule. */
export const MIN_RUN_INTERVAL_MS = MINUTE_MS;

const UNIT_MINUTES: Record<string, number> = { m: 1, min: 1, h: 60, hr: 60, d: 24 * 60 };

const CRON_RANGES = [
  ['min', 0, 59],
  ['hour', 0, 23],
  ['dom', 1, 31],
  ['mon', 1, 12],
  ['dow', 0, 6],
] as const;

/** Reads `every 30m` (units m, min, h, hr, d) or five numeric cron fields. */
export function parseSchedule(text: string): Schedule {
  const [, count, unit] = /^every\s+(\d+)\s*(min|m|hr|h|d)$/.exec(text.trim().toLowerCase()) ?? [];
  if (unit) {
    const ms = Number(count) * (UNIT_MINUTES[unit] ?? 0) * MINUTE_MS;
    return ms > 0 ? { ok: true, type: 'every', ms } : { ok: false };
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

/** Whether a local minute matches. Day of month and weekday must both match. */
export function cronMatches({ min, hour, dom, mon, dow }: CronFields, date: Date): boolean {
  const allows = (field: CronField, value: number) => field === null || field.has(value);
  return (
    allows(min, date.getMinutes()) &&
    allows(hour, date.getHours()) &&
    allows(dom, date.getDate()) &&
    allows(mon, date.getMonth() + 1) &&
    allows(dow, date.getDay())
  );
}

/** Whether a task last started at `lastRun` (0 for never) should start now. */
export function isDue(schedule: string, lastRun: number, now = Date.now()): boolean {
  const parsed = parseSchedule(schedule);
  const elapsed = lastRun ? now - lastRun : Infinity;
  // The floor also keeps the two ticks of one cron minute from starting the task twice.
  if (!parsed.ok || elapsed < MIN_RUN_INTERVAL_MS) return false;
  if (parsed.type === 'every') return elapsed >= parsed.ms;
  // When the clocks go back, a time of day comes twice and is meant once. What runs every hour goes on running.
  const everyHour = (parsed.fields.hour?.size ?? 24) === 24;
  if (!everyHour && clockMinute(now) <= clockMinute(lastRun)) return false;
  return cronMatches(parsed.fields, new Date(now));
}

/** The minute that the local clock shows, counted from the epoch. */
function clockMinute(time: number): number {
  return Math.floor(time / MINUTE_MS) - new Date(time).getTimezoneOffset();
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
