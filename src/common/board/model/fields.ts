import { asText } from '../../json.ts';

/** A stored value as a finite number. Null, false and blank text are 0; what is no number at all is `fallback`. */
export function numberOf(value: unknown, fallback = 0): number {
  const number = typeof value === 'object' && value !== null ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : fallback;
}

/** Halves go up, and the result is never negative zero. */
export const whole = (value: number): number => Math.round(value) + 0;

/** Undefined for a field that has nothing to store. */
export const filled = (value: unknown): string | undefined => (value ? asText(value) : '') || undefined;

export const flag = (value: unknown): true | undefined => (value ? true : undefined);

export const oneOf = <const T>(choices: readonly T[], value: unknown): T | undefined =>
  choices.find((choice) => choice === value);

export const finite = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined;

export const firstLine = (text: string): string => text.split(/\r?\n/, 1)[0] ?? '';

/** The record without its undefined fields. The others keep their order, which is the order they are stored in. */
export function present<T extends object>(record: T): T {
  const kept = { ...record };
  for (const key in kept) if (kept[key] === undefined) delete kept[key];
  return kept;
}
