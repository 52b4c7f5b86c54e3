import { isRecord } from '../../../../src/common/json.ts';

let made = 0;

/** An id that no other call gives, in this window or another. */
export function uid(prefix = 'i'): string {
  const time = Date.now().toString(36).slice(-4);
  const chance = Math.random().toString(36).slice(2, 6).padEnd(4, '0');
  return `${prefix}${time}${(made++).toString(36)}${chance}`;
}

/** A deep copy by way of JSON, so without functions, and with dates as text. */
export function clone<T>(value: T): T {
  return value === null || value === undefined ? value : (JSON.parse(JSON.stringify(value)) as T);
}

export function equal(a: unknown, b: unknown): boolean {
  return JSON.stringify(a) === JSON.stringify(b);
}

/** Lays `over` on `base`: objects merge, everything else replaces, null included. */
export function deepMerge<T>(base: T, over: unknown): T {
  if (over === null || over === undefined) return base;
  if (!isRecord(base) || !isRecord(over)) return clone(over) as T;
  const merged: Record<string, unknown> = { ...base };
  for (const [key, value] of Object.entries(over)) {
    if (value === undefined) continue;
    merged[key] = isRecord(value) && isRecord(merged[key]) ? deepMerge(merged[key], value) : clone(value);
  }
  return merged as T;
}

/** Runs `fn` at most once a frame, with what the last call gave. */
export function rafThrottle<A extends unknown[]>(fn: (...args: A) => void): (...args: A) => void {
  let latest: A | null = null;
  return (...args) => {
    const waiting = latest !== null;
    latest = args;
    if (waiting) return;
    requestAnimationFrame(() => {
      const now = latest;
      latest = null;
      if (now) fn(...now);
    });
  };
}
