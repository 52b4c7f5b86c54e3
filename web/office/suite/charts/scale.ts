import type { ChartAxis } from './model.ts';

export interface Scale {
  min: number;
  max: number;
  /** The values with a mark. */
  ticks: number[];
  /** From a value to a share of the axis, 0 at its beginning. */
  at: (value: number) => number;
}

const STEPS = [1, 2, 5, 10];

/** A round number not below `rough`. */
function niceStep(rough: number): number {
  const power = 10 ** Math.floor(Math.log10(rough));
  return (STEPS.find((step) => step * power >= rough * (1 - 1e-9)) ?? 10) * power;
}

const clean = (value: number) => Number(value.toPrecision(12));

/** Beyond the largest numbers of all, an axis would have no end. */
const bounded = (value: number) => Math.max(-Number.MAX_VALUE, Math.min(value, Number.MAX_VALUE));

/** An axis that holds all values, with about as many marks as there is room for. */
export function scaleFor(values: readonly number[], axis: ChartAxis, room: number, percent = false): Scale {
  const finite = values.filter(Number.isFinite);
  const [lowest, highest] = [
    finite.reduce((a, b) => Math.min(a, b), Infinity),
    finite.reduce((a, b) => Math.max(a, b), -Infinity),
  ];
  // No file may have a smaller base: close to 1 the marks would take all memory.
  if (axis.log && axis.log >= 2) return logarithmic(axis, axis.log, lowest, highest);
  let [low, high] = Number.isFinite(lowest) ? [lowest, highest] : [0, 1];
  if (percent) [low, high] = [low < 0 ? -1 : 0, high > 0 ? 1 : 0];
  else {
    // Values that lie close together are shown without the way from zero.
    const close = high - low < Math.max(Math.abs(high), Math.abs(low)) / 6 && low !== high;
    if (low >= 0 && !close) low = 0;
    else if (high <= 0 && !close) high = 0;
    if (low === high) high = low + 1;
    const margin = (high - low) * 0.05;
    if (high !== 0) high += high > 0 || close ? margin : 0;
    if (low !== 0) low -= low < 0 || close ? margin : 0;
  }
  [low, high] = [axis.min ?? low, axis.max ?? high];
  if (high <= low) high = low + 1;
  const marks = Math.max(2, Math.min(10, Math.floor(room)));
  const { major = 0 } = axis;
  const step = major > 0 && (high - low) / major <= 1000 ? major : niceStep((high - low) / marks);
  const min = axis.min ?? bounded(clean(Math.floor(low / step + 1e-9) * step));
  const max = axis.max ?? bounded(clean(Math.ceil(high / step - 1e-9) * step));
  const ticks: number[] = [];
  // Beside a very large number, a small step leads nowhere.
  const end = min + step > min ? bounded(max + step * 1e-6) : -Infinity;
  for (let i = 0; min + i * step <= end; i++) ticks.push(clean(min + i * step));
  return { min, max, ticks, at: (value) => turned(axis, (value - min) / (max - min)) };
}

/** The values between the marks that minor gridlines go through: a fifth of the way apart, unless the axis says how far. */
export function minorTicks({ ticks, max }: Pick<Scale, 'ticks' | 'max'>, { log, minor = 0 }: ChartAxis): number[] {
  const [first = 0, second = max] = ticks;
  if (log) {
    const parts = Array.from({ length: Math.max(0, Math.min(log, 100) - 2) }, (_, i) => i + 2);
    return ticks.flatMap((tick) => parts.map((part) => clean(tick * part))).filter((value) => value < max);
  }
  const step = minor > 0 && (max - first) / minor <= 1000 ? minor : (second - first) / 5;
  const count = step > 0 ? Math.floor(max / step - first / step + 1e-6) : 0;
  const all = Array.from({ length: count }, (_, i) => clean(first + (i + 1) * step));
  return all.filter((value) => !ticks.includes(value));
}

const turned = ({ reverse }: ChartAxis, share: number) => (reverse ? 1 - share : share);

function logarithmic(axis: ChartAxis, base: number, lowest: number, highest: number): Scale {
  const log = (value: number) => Math.log(value) / Math.log(base);
  const first = Math.floor(
    log(axis.min && axis.min > 0 ? axis.min : lowest > 0 && Number.isFinite(lowest) ? Math.min(lowest, 1) : 1) + 1e-9,
  );
  const last = Math.max(
    first + 1,
    Math.ceil(log(bounded(axis.max && axis.max > 0 ? axis.max : highest > 0 ? highest : base)) - 1e-9),
  );
  const ticks = Array.from({ length: last - first + 1 }, (_, i) => clean(base ** (first + i)));
  const at = (value: number) => turned(axis, value <= 0 ? 0 : (log(value) - first) / (last - first));
  return { min: base ** first, max: base ** last, ticks, at };
}

/** An axis of so many categories: each takes an equal part, or the first and the last stand at its ends. */
export function categoryScale(
  count: number,
  axis: ChartAxis,
  between: boolean,
): { at: (i: number) => number; part: number } {
  const parts = Math.max(1, between ? count : count - 1);
  return { part: 1 / parts, at: (i) => turned(axis, (i + (between ? 0.5 : 0)) / parts) };
}
