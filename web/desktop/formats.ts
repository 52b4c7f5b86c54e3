import { KIB, MIB } from '../../src/common/human-size.ts';
import { resolveUiLanguage } from '../core/i18n/translate.ts';

const GIB = MIB * KIB;

export const UNKNOWN = '—';
export const HOUR_AND_MINUTE = { hour: '2-digit', minute: '2-digit' } as const;
export const NUMERIC_DATE = { year: 'numeric', month: 'numeric', day: 'numeric' } as const;

const formatters = new Map<string, Intl.DateTimeFormat>();

/** A time in the user's language; a dash for none. */
export function formatTime(time: number | undefined, options: Intl.DateTimeFormatOptions): string {
  if (!time) return UNKNOWN;
  const locale = resolveUiLanguage() === 'zh-CN' ? 'zh-CN' : 'en-US';
  // Making a formatter costs far more than using one, and a listing formats thousands of times.
  const key = locale + JSON.stringify(options);
  const formatter = formatters.get(key) ?? new Intl.DateTimeFormat(locale, options);
  formatters.set(key, formatter);
  return formatter.format(time);
}

/** `compact` drops the decimal from 10 KB on, as suits a narrow column. */
export function formatSize(bytes = 0, { compact = false } = {}): string {
  if (bytes < KIB) return `${bytes} B`;
  if (bytes < MIB) return `${(bytes / KIB).toFixed(compact && bytes >= 10 * KIB ? 0 : 1)} KB`;
  return bytes < GIB ? `${(bytes / MIB).toFixed(1)} MB` : `${(bytes / GIB).toFixed(2)} GB`;
}
