import { type Guides, valueOf } from './guides.ts';
import type { Adjustments, HandleSpec } from './types.ts';

type GuidesFor = (w: number, h: number, adjustments: Adjustments) => Guides;

/** Adjustments without a limit are looked for in this range around zero. */
const WIDEST = 1_000_000;
const SCAN_STEPS = 48;
const REFINE_STEPS = 24;

interface Driven {
  name: string;
  min: string;
  max: string;
  /** How far the handle is from the pointer, as far as this adjustment can help it. */
  miss: (dx: number, dy: number) => number;
}

/** The value at which a function is least: a coarse scan, and then ever smaller steps around the best. */
function least(miss: (value: number) => number, from: number, to: number): number {
  let step = (to - from) / SCAN_STEPS;
  let best = from;
  let least = Infinity;
  for (let i = 0; i <= SCAN_STEPS; i++) {
    const value = from + step * i;
    const distance = miss(value);
    if (distance < least) [best, least] = [value, distance];
  }
  for (let i = 0; i < REFINE_STEPS; i++) {
    step *= 0.6;
    for (const value of [best - step, best + step]) {
      if (value < from || value > to) continue;
      const distance = miss(value);
      if (distance < least) [best, least] = [value, distance];
    }
  }
  return Math.round(best);
}

/**
 * A handle of the standard's table. The standard says where it stands for given adjustments; where it is dragged to is that
 * formula solved for the pointer.
 */
export function handleOf(text: string, defaults: Adjustments, guidesFor: GuidesFor, unit: number): HandleSpec {
  const [kind, first = '-', firstMin = '', firstMax = '', second = '-', secondMin = '', secondMax = '', x, y] =
    text.split(' ');
  const distance = (dx: number, dy: number) => Math.hypot(dx, dy);
  const driven: Driven[] = [
    { name: first, min: firstMin, max: firstMax, miss: kind === 'xy' ? (dx: number) => Math.abs(dx) : distance },
    {
      name: second,
      min: secondMin,
      max: secondMax,
      miss: kind === 'xy' ? (_: number, dy: number) => Math.abs(dy) : distance,
    },
  ].filter(({ name }) => name !== '-');

  function pos(w: number, h: number, adjustments: Adjustments): [number, number] {
    const guides = guidesFor(w, h, adjustments);
    return [valueOf(guides, x) / unit, valueOf(guides, y) / unit];
  }

  return {
    pos,
    set: (px, py, w, h, adjustments = defaults) => {
      let current: Record<string, number> = { ...defaults, ...adjustments };
      for (const { name, min, max, miss } of driven) {
        const guides = guidesFor(w, h, current);
        const from = Math.max(-WIDEST * 25, valueOf(guides, min));
        const to = Math.min(WIDEST * 25, valueOf(guides, max));
        const isAngle = kind === 'polar' && name === first;
        const range = isAngle ? [from, to] : [Math.max(from, -WIDEST), Math.min(to, WIDEST)];
        const missAt = (value: number) => {
          const [hx, hy] = pos(w, h, { ...current, [name]: value });
          return miss(hx - px, hy - py);
        };
        current = { ...current, [name]: least(missAt, range[0] ?? 0, range[1] ?? 0) };
      }
      return Object.fromEntries(driven.map(({ name }) => [name, current[name] ?? 0]));
    },
  };
}
