import type { AccountState } from '../../../src/common/protocol/payloads/state.ts';

const two = (value: number) => String(value).padStart(2, '0');

export function formatMoment(date: Date, separator: '-' | '/'): string {
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join(separator);
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')}`;
}

/** A whole number in plain digits, another with two decimals at most. */
export const formatAmount = (amount: number): string => String(Number(amount.toFixed(2)));

export function formatExpiry(text = ''): string {
  const trimmed = text.trim();
  if (/^\d{4}-\d{2}-\d{2}(?: \d{2}:\d{2}:\d{2})?$/.test(trimmed)) return trimmed;
  if (/^\d{4}-\d{2}-\d{2} \d{2}:\d{2}$/.test(trimmed)) return `${trimmed}:00`;
  const time = Date.parse(trimmed);
  return trimmed && !Number.isNaN(time) ? formatMoment(new Date(time), '-') : trimmed;
}

/** The letter or digit that stands for whoever has no picture. */
export function accountGlyph({ nickname = '', phone = '', email = '' }: Partial<AccountState>): string {
  const [first = ''] = nickname.trim() || phone.replace(/\D/g, '') || email.trim();
  return /^[a-z]$/.test(first) ? first.toUpperCase() : first;
}
