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
