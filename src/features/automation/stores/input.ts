import { clamp } from '../../../common/clamp.ts';
import { asTrimmed } from '../../../common/json.ts';

// Tasks and hooks are saved from forms and by models, so their fields are converted rather than refused.

const DEFAULT_NAME_CHARS = 40;

/** The distinct, non-empty texts of a list, in order. */
export function idsOf(value: unknown): string[] {
  return Array.isArray(value) ? [...new Set(value.map(asTrimmed).filter(Boolean))] : [];
}

export function wholeNumberOf(value: unknown, range: { min: number; max: number; fallback: number }): number {
  const number = Number(value);
  return Number.isFinite(number) ? clamp(Math.floor(number), range.min, range.max) : range.fallback;
}

/** The given name, else the start of what the task or hook does. */
export function nameOf(value: unknown, work: string): string {
  return asTrimmed(value) || work.slice(0, DEFAULT_NAME_CHARS);
}
