/**
 * Dates as spreadsheets count them: whole days, with the time of day as the fraction. Day 1 is 1 January 1900, or day 0 is
 * 1 January 1904. The first system has a 29 February 1900, which never was, as day 60.
 */

const DAY = 86_400_000;
const DAY_SECONDS = 86_400;
/** The days on which both systems' counts are 0, after February 1900. */
const EPOCH_1900 = Date.UTC(1899, 11, 30);
const EPOCH_1904 = Date.UTC(1904, 0, 1);
const LEAP_DAY_1900 = 60;

export interface DateParts {
  y: number;
  /** 1 to 12. */
  m: number;
  d: number;
  /** 0 is Sunday. */
  wd: number;
  H: number;
  M: number;
  S: number;
  /** The fraction of a second. */
  sub: number;
  /** Whole days, and the seconds of the last one. */
  days: number;
  secs: number;
}

type CalendarDay = Pick<DateParts, 'y' | 'm' | 'd' | 'wd'>;

function calendarDay(days: number, date1904: boolean): CalendarDay {
  if (!date1904 && days === 0) return { y: 1900, m: 1, d: 0, wd: 6 };
  if (!date1904 && days === LEAP_DAY_1900) return { y: 1900, m: 2, d: 29, wd: 3 };
  const shift = !date1904 && days < LEAP_DAY_1900 ? 1 : 0;
  const date = new Date((date1904 ? EPOCH_1904 : EPOCH_1900) + (days + shift) * DAY);
  return {
    y: date.getUTCFullYear(),
    m: date.getUTCMonth() + 1,
    d: date.getUTCDate(),
    // The day that never was has a weekday too, so those before it are not the calendar's.
    wd: date1904 ? date.getUTCDay() : ((days % 7) + 13) % 7,
  };
}

/** `places` are the decimals of the seconds that are kept. */
export function serialToParts(serial: number, date1904 = false, places = 0): DateParts {
  const scale = 10 ** places;
  let days = Math.floor(serial);
  let secs = Math.round((serial - days) * DAY_SECONDS * scale) / scale;
  if (secs >= DAY_SECONDS) {
    secs = 0;
    days++;
  }
  const whole = Math.floor(secs);
  return {
    ...calendarDay(days, date1904),
    H: Math.floor(whole / 3600),
    M: Math.floor(whole / 60) % 60,
    S: whole % 60,
    sub: secs - whole,
    days,
    secs,
  };
}

/** Days beyond the month roll into the next one. */
export function dateToSerial(y: number, m: number, d: number, date1904 = false): number {
  // Date.UTC would take the years 0 to 99 for those of the 20th century.
  const midnight = new Date(0).setUTCFullYear(y, m - 1, 1) + (d - 1) * DAY;
  if (date1904) return Math.round((midnight - EPOCH_1904) / DAY);
  if (y === 1900 && m === 2 && d === 29) return LEAP_DAY_1900;
  const days = Math.round((midnight - EPOCH_1900) / DAY);
  return days <= LEAP_DAY_1900 ? days - 1 : days;
}

/** The local date and time. */
export function jsDateToSerial(date: Date, date1904 = false): number {
  const day = dateToSerial(date.getFullYear(), date.getMonth() + 1, date.getDate(), date1904);
  const seconds = date.getHours() * 3600 + date.getMinutes() * 60 + date.getSeconds() + date.getMilliseconds() / 1000;
  return day + seconds / DAY_SECONDS;
}

export function serialToJSDate(serial: number, date1904 = false): Date {
  const { y, m, d, H, M, S, sub } = serialToParts(serial, date1904, 3);
  return new Date(y, m - 1, d, H, M, S, Math.round(sub * 1000));
}
