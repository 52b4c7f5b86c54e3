/** `value` kept between the bounds; where they cross, the lower one holds. */
export function clamp(value: number, min: number, max: number): number {
  return Math.max(min, Math.min(max, value));
}

/** A value from an app or from storage as a finite number, else `fallback`. */
export function numberOr(value: unknown, fallback: number): number {
  const number = Number(value ?? NaN);
  return Number.isFinite(number) ? number : fallback;
}

/** A value from an app or from storage as a number above zero, else `fallback`. */
export function positiveOr(value: unknown, fallback: number): number {
  const number = numberOr(value, 0);
  return number > 0 ? number : fallback;
}
