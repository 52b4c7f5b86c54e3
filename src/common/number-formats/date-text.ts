/*
 * Turns a serial date value into text by walking the tokens of a parsed format section. The value
 * is range-checked and split into date parts once; each token then picks its piece from those
 * parts, and the text goes to the caller's Runs in token order. Tokens that yield no text are
 * handed to Runs as they are. Weekday names come from a small language table, chosen by the
 * section's locale.
 */
import type { Section, Token } from './format-code.ts';
import type { Runs } from './runs.ts';
import { type DateParts, serialToParts } from './serial-dates.ts';

export const MONTHS: readonly string[] =
  'January February March April May June July August September October November December'.split(' ');
/**
 * Sunday must stay first, here and in the WEEKDAYS lists, because all of them are indexed by the
 * same weekday number.
 */
export const DAYS: readonly string[] = 'Sunday Monday Tuesday Wednesday Thursday Friday Saturday'.split(' ');

/** The day after 31 December 9999. */
const END_OF_TIME = 2_958_466;

interface Weekdays {
  /** The language's part of a Windows locale id. */
  id: number;
  short: readonly string[];
  long: readonly string[];
}

const CJK_DAYS = Array.from('日月火水木金土');
const CHINESE_DAYS = Array.from('日一二三四五六');
const KOREAN_DAYS = Array.from('일월화수목금토');
const ENGLISH: Weekdays = { id: 9, short: DAYS.map((day) => day.slice(0, 3)), long: DAYS };

const WEEKDAYS: Readonly<Record<string, Weekdays>> = {
  ZH: { id: 4, short: CHINESE_DAYS, long: CHINESE_DAYS.map((day) => `星期${day}`) },
  DE: {
    id: 7,
    short: 'So Mo Di Mi Do Fr Sa'.split(' '),
    long: 'Sonntag Montag Dienstag Mittwoch Donnerstag Freitag Samstag'.split(' '),
  },
  EN: ENGLISH,
  FR: {
    id: 12,
    short: 'dim. lun. mar. mer. jeu. ven. sam.'.split(' '),
    long: 'dimanche lundi mardi mercredi jeudi vendredi samedi'.split(' '),
  },
  JA: { id: 17, short: CJK_DAYS, long: CJK_DAYS.map((day) => `${day}曜日`) },
  KO: { id: 18, short: KOREAN_DAYS, long: KOREAN_DAYS.map((day) => `${day}요일`) },
};

/** By Windows locale id, such as 804, or by language tag. */
function weekdaysOf(locale: string | null): Weekdays {
  if (!locale) return ENGLISH;
  // Hex ids have at least three digits, which keeps the tag "DE" from being read as one. A tag is
  // cut at its dash, so "ZH-CN" finds ZH; unknown languages fall back to English.
  if (!/^[\dA-F]{3,8}$/.test(locale)) return WEEKDAYS[locale.split('-')[0] ?? ''] ?? ENGLISH;
  // The low ten bits hold the language and the higher ones the region: 0x804 & 0x3ff is 4, which
  // is Chinese.
  const language = Number.parseInt(locale, 16) & 0x3ff;
  return Object.values(WEEKDAYS).find(({ id }) => id === language) ?? ENGLISH;
}

const two = (value: number): string => String(value).padStart(2, '0');

function dateToken(
  name: string,
  { y, m, d, wd, H, S }: DateParts,
  twelveHours: boolean,
  locale: string | null,
): string {
  // Maps 0 to 12, 12 to 12 and 13 to 1, so a twelve-hour clock has no hour 0.
  const hour = twelveHours ? ((H + 11) % 12) + 1 : H;
  switch (name) {
    case 'y':
    case 'yy':
      return two(y % 100);
    case 'yyy':
    case 'yyyy':
    case 'e':
    case 'ee':
      return String(y);
    case 'b':
    case 'bb':
      return two((y + 543) % 100);
    case 'bbbb':
      return String(y + 543);
    case 'm':
      return String(m);
    case 'mm':
      return two(m);
    case 'mmm':
      return MONTHS[m - 1]?.slice(0, 3) ?? '';
    case 'mmmm':
      return MONTHS[m - 1] ?? '';
    case 'mmmmm':
      return MONTHS[m - 1]?.charAt(0) ?? '';
    case 'd':
      return String(d);
    case 'dd':
      return two(d);
    case 'ddd':
      return DAYS[wd]?.slice(0, 3) ?? '';
    case 'dddd':
      return DAYS[wd] ?? '';
    // Unlike ddd and dddd, which are English whatever the locale, these two follow the section's
    // locale.
    case 'aaa':
      return weekdaysOf(locale).short[wd] ?? '';
    case 'aaaa':
      return weekdaysOf(locale).long[wd] ?? '';
    case 'h':
      return String(hour);
    case 'hh':
      return two(hour);
    case 's':
      return String(S);
    case 'ss':
      return two(S);
    default:
      // Era names show nothing.
      return '';
  }
}

/** "AM/PM" and "上午/下午" show one of their two words, "A/P" a letter as the code has it. */
function halfOfDay(code: string, hour: number): string {
  // The longer forms are put in capitals, so "am/pm" shows AM or PM, while "a/p" keeps its own
  // case.
  const words = code.length > 3 ? code.toUpperCase() : code;
  return words.split('/')[hour < 12 ? 0 : 1] ?? '';
}

const SECONDS = { h: 3600, m: 60, s: 1 };

function tokenText(
  token: Token,
  parts: DateParts,
  places: number,
  twelveHours: boolean,
  locale: string | null,
): string {
  switch (token.t) {
    case 'dt':
      if (token.min) return token.s === 'mm' ? two(parts.M) : String(parts.M);
      return dateToken(token.s, parts, twelveHours, locale);
    case 'el':
      // Elapsed units count the whole span and do not wrap: 1 day and 43,200 seconds give 36
      // hours.
      return String(Math.floor((parts.days * 86_400 + parts.secs) / SECONDS[token.u])).padStart(token.len, '0');
    case 'ampm':
      return halfOfDay(token.s, parts.H);
    case 'sub':
      // The fraction is scaled to the section's precision, then fitted to this token: 0.05 at two
      // places becomes 5, then "05", and shows as ".05". Without the left padding it would read as
      // ".5".
      return `.${Math.round(parts.sub * 10 ** places)
        .toString()
        .padStart(places, '0')
        .slice(0, token.len)
        .padEnd(token.len, '0')}`;
    case 'd':
      return token.ch === '0' ? '0' : '';
    default:
      return '';
  }
}

/** False for a value that is no date. */
export function writeDate(out: Runs, section: Section, value: number, date1904: boolean): boolean {
  const { toks, elapsed, lcid } = section;
  // A negative value is no date, but it can be a span, so it passes only when the section shows
  // elapsed time.
  if (value >= END_OF_TIME || value <= -END_OF_TIME || (value < 0 && !elapsed)) return false;
  // The sign is written once up front, since the parts are taken from the absolute value.
  if (value < 0) out.add('-');
  const places = toks.find((token) => token.t === 'sub')?.len ?? 0;
  const parts = serialToParts(Math.abs(value), date1904, places);
  // One AM/PM token anywhere puts every hour of the section on the twelve-hour clock, even an hour
  // that stands before it.
  const twelveHours = toks.some(({ t }) => t === 'ampm');
  for (const token of toks) {
    const text = tokenText(token, parts, places, twelveHours, lcid);
    if (text) out.add(text);
    else out.show(token);
  }
  return true;
}
