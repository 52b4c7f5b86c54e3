import { applyMods, darken, lighten, mix } from '../core/color.ts';
import type { Theme } from '../drawing/model.ts';
import { schemeHex } from '../drawing/read/colors.ts';
import type { ChartRecord, ChartSeries } from './model.ts';

/** How the six accents are varied when there are more series than that. */
const LAPS: readonly (readonly [mod: number, off?: number])[] = [
  [100_000],
  [60_000],
  [80_000, 20_000],
  [80_000],
  [60_000, 40_000],
  [50_000],
  [70_000, 30_000],
  [70_000],
  [50_000, 50_000],
];

const accent = (number: number, theme?: Theme) => schemeHex(`accent${number}`, theme ? { theme } : undefined);

/** The colour that a chart's style gives a series, or a slice. */
export function autoColor(index: number, count: number, style = 2, theme?: Theme): string {
  const column = ((style || 2) - 1) % 8;
  if (column === 1) {
    const [mod = 100_000, off] = LAPS[Math.floor(index / 6) % LAPS.length] ?? [];
    const base = accent((index % 6) + 1, theme);
    if (mod === 100_000) return base;
    return applyMods(base, [
      { name: 'lumMod', val: mod },
      ...(off === undefined ? [] : [{ name: 'lumOff', val: off }]),
    ]);
  }
  const t = count > 1 ? index / (count - 1) : 0.5;
  if (column === 0) return mix('#3F3F3F', '#D9D9D9', t);
  const base = accent(column - 1, theme);
  return t < 0.5 ? darken(base, (0.5 - t) * 0.7) : lighten(base, (t - 0.5) * 0.9);
}

/** A series' own colour, or else that of the chart's style. */
export const colorOfSeries = ({ series, style }: ChartRecord, one: ChartSeries, theme?: Theme): string =>
  one.color ?? autoColor(Math.max(0, series.indexOf(one)), series.length, style, theme);
