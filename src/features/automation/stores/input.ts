import { asText } from '../../../common/json.ts';

// Tasks and hooks are saved from forms and by models, so their fields are converted rather than refused.

const DEFAULT_NAME_CHARS = 40;

export function textOf(value: unknown): string {
  return asText(value).trim();
}

/** The distinct, non-empty texts of a list, in order. */
export function idsOf(value: unknown): string[] {
  return Array.isArray(value) ? [...new Set(value.map(textOf).filter(Boolean))] : [];
}

export function wholeNumberOf(value: unknown, range: { min: number; max: number; fallback: number }): number {
  const number = Number(value);
  return Number.isFinite(number) ? Math.min(range.max, Math.max(range.min, Math.floor(number))) : range.fallback;
}

/** The given name, else the start of what the task or hook does. */
export function nameOf(value: unknown, work: string): string {
  return textOf(value) || work.slice(0, DEFAULT_NAME_CHARS);
}
