/*
 * Lets lengths be shown and typed in centimetres or inches, by locale, while callers work in
 * points.
 */
import { locale } from '../../suite/page/locale.ts';
import { type Spin, spin } from '../../suite/ui/fields.ts';

/** Lengths as people in this language measure them. */
export function lengths(): { factor: number; unit: string; step: number } {
  return locale.get().unit === 'cm'
    ? { factor: 28.3465, unit: ' cm', step: 0.1 }
    : { factor: 72, unit: '"', step: 0.1 };
}

export function lengthField(points: number, { min = 0, max = 1584 } = {}): Spin & { points: () => number } {
  const { factor, unit, step } = lengths();
  const element = spin({ value: points / factor, min: min / factor, max: max / factor, step, dec: 2, unit });
  // Rounds to twentieths of a point, so 2.54 cm, 72.0001 points by the factor, comes back as 72.
  return Object.assign(element, { points: () => Math.round(element.get() * factor * 20) / 20 });
}
