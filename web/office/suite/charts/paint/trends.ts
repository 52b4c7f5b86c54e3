import { s } from '../../core/dom.ts';
import { t } from '../../page/i18n.ts';
import type { ChartGroup, ChartRecord, ChartSeries, Trend } from '../model.ts';
import { fitTrend, movingAverage, type Term, type XY } from '../trend.ts';
import type { Brush, Rect } from './frame.ts';
import { shownNumber } from './labels.ts';
import { type Words, widthOf, wordsFor, write } from './words.ts';

const BLACK = { c: '#000000', ref: { scheme: 'tx1' }, w: 1, dash: 'solid' } as const;
/** Enough for a curve to look round. */
const STEPS = 80;

const NAMES: Record<Trend['type'], string> = {
  linear: 'Linear ({0})',
  exp: 'Exponential ({0})',
  log: 'Logarithmic ({0})',
  poly: 'Polynomial ({0})',
  power: 'Power ({0})',
  movingAvg: 'Moving average ({0})',
};

export const trendName = ({ name, type }: Trend, series: ChartSeries): string => name ?? t(NAMES[type], series.name);

export const trendLine = ({ line }: Trend) => line ?? BLACK;

/** The trends of a group's series. Those on top of one another have none of their own. */
export function trendsIn(chart: ChartRecord, { si, grouping = 'standard' }: ChartGroup) {
  const all = /stacked/i.test(grouping) ? [] : si.flatMap((i) => chart.series[i] ?? []);
  return all.flatMap((series) => (series.trends ?? []).map((trend) => ({ series, trend })));
}

/** Four digits behind the point say enough, unless all that counts comes later. */
const rounded = (value: number) =>
  Math.abs(value) < 0.001 ? Number(value.toPrecision(2)) : Number(Number(value.toPrecision(5)).toFixed(4));

interface Axes {
  plot: Rect;
  /** From an x as the trend counts it, and a value, to the page. */
  place: (x: number, value: number) => readonly [x: number, y: number];
  size: number;
}

/** Draws where a series tends to, no further than the plot goes, and gives what stands beside it. */
export function paintTrend(
  brush: Brush,
  chart: ChartRecord,
  trend: Trend,
  points: readonly XY[],
  { plot, place, size }: Axes,
): { curve: SVGElement[]; label: SVGElement[] } {
  const fitted = fitTrend(points, trend);
  const xs = points.map(([x]) => x);
  const [from, to] = [Math.min(...xs) - (trend.backward ?? 0), Math.max(...xs) + (trend.forward ?? 0)];
  const curve = fitted
    ? Array.from({ length: STEPS + 1 }, (_, i): XY => {
        const x = from + ((to - from) * i) / STEPS;
        return [x, fitted.at(x)];
      }).filter(([, y]) => Number.isFinite(y))
    : trend.type === 'movingAvg'
      ? movingAverage(points, trend.period)
      : [];
  const way = curve.map(([x, y]) => place(x, y));
  const end = way.at(-1);
  if (!end || way.length < 2) return { curve: [], label: [] };
  const d = `M${way.map((point) => point.join(' ')).join('L')}`;
  const { x, y, w, h } = plot;
  const frame = s('svg', { x, y, width: w, height: h, viewBox: `${x} ${y} ${w} ${h}` });
  frame.append(...brush.path(d, undefined, trendLine(trend), plot));

  const { lbl } = trend;
  if (!fitted || !lbl) return { curve: [frame], label: [] };
  const words = wordsFor(brush.theme, size, chart.font, lbl.font);
  const format = lbl.format && lbl.format !== 'General' ? lbl.format : undefined;
  const shown = (value: number) => shownNumber(format ? value : rounded(value), format);
  const lines: Term[][] = [
    ...(lbl.equation ? [fitted.equation(shown)] : []),
    ...(lbl.rSquared ? [[{ text: `R² = ${shown(fitted.rSquared)}` }]] : []),
  ];
  const half =
    Math.max(...lines.map((line) => widthOf(line.map(({ text, up = '' }) => text + up).join(''), words))) / 2;
  const height = lines.length * words.size * 1.2;
  // Above the end of the line, where that leaves it within the plot.
  const [dx, dy] = brush.shift(lbl.layout);
  const middle = Math.min(x + w, Math.max(x + 2 * half, end[0])) - half + dx;
  const top = Math.min(y + h - height, Math.max(y, end[1] - height - words.size)) + dy;
  const label = lines.map((line, i) => formula(line, words, middle, top + (i + 0.5) * words.size * 1.2));
  return { curve: [frame], label };
}

function formula(terms: readonly Term[], words: Words, x: number, y: number): SVGElement {
  const element = write('', words, { x, y });
  for (const { text, up } of terms) {
    element.append(s('tspan', null, text));
    if (up) element.append(s('tspan', { dy: -words.size * 0.35, 'font-size': words.size * 0.7 }, up));
  }
  return element;
}
