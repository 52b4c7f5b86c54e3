/** An outside value as a finite number, else `fallback`. */
export function numberOr(value: unknown, fallback: number): number {
  const number = Number(value ?? NaN);
  return Number.isFinite(number) ? number : fallback;
}

/** An outside value as a number above zero, else `fallback`. */
export function positiveOr(value: unknown, fallback: number): number {
  const number = numberOr(value, 0);
  return number > 0 ? number : fallback;
}

export function isWholeNumber(value: unknown, min = 0, max = Number.MAX_SAFE_INTEGER): boolean {
  return typeof value === 'number' && Number.isInteger(value) && value >= min && value <= max;
}
