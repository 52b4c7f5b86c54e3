import { shallowRef } from 'vue';
import { clockIn, localClock, nextRunAt, parseSchedule } from '../../../src/common/schedule.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { type Text, weekdayNames } from '../texts/texts.ts';
import { parseToBuilder } from './builder.ts';

const MINUTE_MS = 60_000;
const CACHE_MAX = 200;

export const UNIT_TEXT = { m: 'selMinutes', h: 'selHours', d: 'selDays' } as const;

export type ScheduleTexts = ReturnType<typeof createScheduleTexts>;

/** Says schedules and times in words. The server keeps the time, so all is told in its time zone. */
export function createScheduleTexts({ os, request, locale }: Shell, t: Text) {
  /** The server's time zone, where it is another than the viewer's. */
  const zone = shallowRef<string>();
  const clock = shallowRef(localClock);
  const nextTexts = new Map<string, { minute: number; text: string }>();

  async function learnZone(): Promise<void> {
    const info = await request('system_info', { scope: 'full' });
    if (info.scope !== 'full' || !info.timezone) return;
    const nameOf = (timeZone?: string) => new Intl.DateTimeFormat('en', { timeZone }).resolvedOptions().timeZone;
    if (nameOf(info.timezone) === nameOf()) return;
    clock.value = clockIn(info.timezone);
    zone.value = info.timezone;
  }
  // An older server or an unknown zone leaves the viewer's own.
  void learnZone().catch(() => undefined);

  function fmtAt(time: number): string {
    return new Date(time).toLocaleString(locale(), {
      month: 'numeric',
      day: 'numeric',
      hour: '2-digit',
      minute: '2-digit',
      ...(zone.value && { timeZone: zone.value, timeZoneName: 'short' }),
    });
  }

  function nextText(schedule: string, lastRun: number): string {
    const next = nextRunAt(schedule, lastRun, Date.now(), clock.value);
    if (next === null) return '';
    return next - Date.now() < MINUTE_MS ? t('soon') : fmtAt(next);
  }

  return {
    fmtAt,
    fmtLast: (lastRun = 0) => (lastRun ? fmtAt(lastRun) : t('never')),

    describe(schedule: string): string {
      const parsed = parseSchedule(schedule);
      if (!parsed.ok) return schedule;
      if (parsed.type === 'every') {
        const units = t(UNIT_TEXT[parsed.unit]);
        const unit = os.lang === 'zh-CN' || parsed.n !== 1 ? units : units.replace(/s$/, '');
        return t('descEvery', { n: parsed.n, unit });
      }
      const { mode, time, days, dom } = parseToBuilder(schedule);
      if (mode === 'daily') return t('descDaily', { time });
      if (mode === 'monthly') return t('descMonthly', { dom, time });
      if (mode !== 'weekly') return schedule;
      const names = weekdayNames(os.lang);
      return t('descWeekly', { days: days.map((day) => names[day]).join(os.lang === 'zh-CN' ? '、' : ', '), time });
    },

    /** Empty when no run is in sight. A search may look through a year, so a text holds for its minute. */
    nextRunText(schedule: string, lastRun = 0): string {
      const key = `${os.lang} ${zone.value} ${lastRun} ${schedule}`;
      const minute = Math.floor(Date.now() / MINUTE_MS);
      const known = nextTexts.get(key);
      if (known?.minute === minute) return known.text;
      if (nextTexts.size > CACHE_MAX) nextTexts.clear();
      const text = nextText(schedule, lastRun);
      nextTexts.set(key, { minute, text });
      return text;
    },
  };
}
