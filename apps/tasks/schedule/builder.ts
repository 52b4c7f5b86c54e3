import { type IntervalUnit, parseSchedule } from '../../../src/common/schedule.ts';

export const MODES = ['every', 'daily', 'weekly', 'monthly', 'custom'] as const;
export type Mode = (typeof MODES)[number];

export const UNITS = ['m', 'h', 'd'] as const satisfies readonly IntervalUnit[];

/** Monday first, Sunday last. */
export const WEEK_ORDER = [1, 2, 3, 4, 5, 6, 0] as const;

/** A schedule as the fields of a form. Each mode reads its own, and the others keep what they had. */
export interface Builder {
  mode: Mode;
  /** As entered, so possibly no number at all. */
  n: number | string;
  unit: IntervalUnit;
  /** "09:00" */
  time: string;
  /** 0 is Sunday. */
  days: number[];
  dom: number;
  raw: string;
}

export type BuilderError = 'errInterval' | 'errWeekday' | 'errDom' | 'errTime' | 'errExpr';

export function parseToBuilder(schedule: string): Builder {
  const raw = schedule.trim();
  const builder: Builder = { mode: 'custom', n: 30, unit: 'm', time: '09:00', days: [1, 2, 3, 4, 5], dom: 1, raw };
  const parsed = parseSchedule(raw);
  if (!parsed.ok) return builder;
  if (parsed.type === 'every') return { ...builder, mode: 'every', n: parsed.n, unit: parsed.unit };

  const [min = '', hour = '', dom = '', mon = '', dow = ''] = raw.split(/\s+/);
  if (!isNumber(min) || !isNumber(hour) || mon !== '*') return builder;
  const time = `${twoDigits(hour)}:${twoDigits(min)}`;
  if (dom === '*' && dow === '*') return { ...builder, mode: 'daily', time };
  if (dow === '*') return isNumber(dom) ? { ...builder, mode: 'monthly', time, dom: Number(dom) } : builder;
  const days = parseDowList(dow);
  return dom === '*' && days ? { ...builder, mode: 'weekly', time, days } : builder;
}

export function compileBuilder({ mode, n, unit, time, days, dom, raw }: Builder): string {
  if (mode === 'custom') return raw.trim();
  if (mode === 'every') return `every ${Math.trunc(Number(n)) || 0}${unit}`;
  const [hour, minute] = time.split(':').map(Number);
  const when = { daily: '* * *', weekly: `* * ${days.toSorted((a, b) => a - b).join(',')}`, monthly: `${dom} * *` };
  return `${minute} ${hour} ${when[mode]}`;
}

/** What is wrong with the fields of the mode. */
export function builderError({ mode, n, time, days, dom, raw }: Builder): BuilderError | null {
  if (mode === 'every' && !(Number.isInteger(Number(n)) && Number(n) >= 1)) return 'errInterval';
  if (mode === 'weekly' && days.length === 0) return 'errWeekday';
  if (mode === 'monthly' && !(dom >= 1 && dom <= 31)) return 'errDom';
  if (mode !== 'every' && mode !== 'custom' && !/^\d{2}:\d{2}$/.test(time)) return 'errTime';
  return mode === 'custom' && !parseSchedule(raw).ok ? 'errExpr' : null;
}

/** What keeps the fields from being a schedule. A time like "25:99" has the right form, and is none. */
export function scheduleError(builder: Builder): BuilderError | null {
  return builderError(builder) ?? (parseSchedule(compileBuilder(builder)).ok ? null : 'errExpr');
}

/** The custom mode starts from what the other one showed. */
export function setMode(builder: Builder, mode: Mode): void {
  if (mode === 'custom' && builder.mode !== 'custom' && !scheduleError(builder)) builder.raw = compileBuilder(builder);
  builder.mode = mode;
}

export function toggleDay(builder: Builder, day: number): void {
  builder.days = builder.days.includes(day) ? builder.days.filter((other) => other !== day) : [...builder.days, day];
}

/** The weekdays of "1,3-5", in order; null for anything else, a step included. */
function parseDowList(text: string): number[] | null {
  const days = new Set<number>();
  for (const item of text.split(',')) {
    const [, from, to = from] = /^([0-6])(?:-([0-6]))?$/.exec(item) ?? [];
    if (!from || Number(from) > Number(to)) return null;
    for (let day = Number(from); day <= Number(to); day++) days.add(day);
  }
  return [...days].toSorted((a, b) => a - b);
}

const isNumber = (text: string) => /^\d+$/.test(text);
const twoDigits = (text: string) => String(Number(text)).padStart(2, '0');
