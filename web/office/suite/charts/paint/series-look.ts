/*
 * Decides how series and their points look, for the painters and the legend alike, so that a sign
 * matches what it stands for. `fillAt` and `lineOf` choose between explicit looks and the colour
 * of the series, and `markerOf` settles a marker's shape and colours once for a series. `markerAt`
 * then draws that result at each place it is given.
 */
import { s } from '../../core/dom.ts';
import type { Fill, Line } from '../../drawing/model.ts';
import { colorOfSeries } from '../colors.ts';
import type { ChartGroup, ChartRecord, ChartSeries } from '../model.ts';
import { type Brush, solid, stroke } from './frame.ts';

/** Kinds whose series are lines rather than areas. */
export const isLine = ({ type, radarStyle }: ChartGroup): boolean =>
  type === 'line' || type === 'scatter' || (type === 'radar' && radarStyle !== 'filled');

/** The look of a point: its own, then that of its series, then the series' colour. */
export function fillAt(chart: ChartRecord, group: ChartGroup, series: ChartSeries, i: number): Fill {
  const own = series.points?.[i]?.fill;
  if (own) return own;
  // Colours by point apply to pies and doughnuts, and elsewhere only if the group varies them and
  // the chart has a single series.
  const each =
    group.type === 'pie' ||
    group.type === 'doughnut' ||
    (group.vary && chart.series.length === 1 && group.type !== 'area');
  const color = each ? chart.pieColors?.[i] : undefined;
  if (color) return solid(color);
  // A solid fill that differs from `series.color` gives way to `colorOfSeries`; gradients and
  // other kinds of fill are kept.
  if (series.fill && (series.fill.t !== 'solid' || !series.color || series.fill.c === series.color)) return series.fill;
  return solid(colorOfSeries(chart, series));
}

export function lineOf(chart: ChartRecord, group: ChartGroup, series: ChartSeries): Line {
  const { line } = series;
  if (line?.t === 'none') return line;
  const color = colorOfSeries(chart, series);
  if (!line)
    return group.type === 'scatter' && group.scatterStyle === 'marker' ? { t: 'none', w: 0 } : stroke(color, 2.25);
  // A line in another colour than `series.color` is recoloured but keeps its width and dash.
  return line.c === series.color || !series.color ? line : { ...line, c: color };
}

const SYMBOLS = ['diamond', 'square', 'triangle', 'x', 'star', 'circle', 'plus', 'dash'];

/** The sign at each point of a line; null for none. */
export function markerOf(
  chart: ChartRecord,
  group: ChartGroup,
  series: ChartSeries,
): { sym: string; size: number; fill: Fill; line: Line } | null {
  const { marker = {} } = series;
  // Only an explicit false turns off the markers of a line group. A symbol named by the series,
  // even 'auto', overrides this.
  const plain =
    group.type === 'line'
      ? group.marker === false && !series.marker
      : group.type === 'radar' && group.radarStyle !== 'marker';
  if (marker.sym === 'none' || (plain && !marker.sym) || !isLine(group)) return null;
  const place = chart.series.indexOf(series);
  const color = colorOfSeries(chart, series);
  // Symbols go by the place in `chart.series` and repeat after eight, so the ninth series has a
  // diamond again.
  const sym = marker.sym && marker.sym !== 'auto' ? marker.sym : (SYMBOLS[place % SYMBOLS.length] ?? 'circle');
  return { sym, size: marker.size ?? 5, fill: marker.fill ?? solid(color), line: marker.line ?? stroke(color) };
}

export function markerAt(
  brush: Brush,
  x: number,
  y: number,
  marker: NonNullable<ReturnType<typeof markerOf>>,
): SVGElement[] {
  const r = marker.size / 2;
  const { attributes, defs } = brush.look(marker.fill, marker.line, { x: x - r, y: y - r, w: 2 * r, h: 2 * r });
  if (marker.sym === 'circle' || marker.sym === 'dot')
    return [...defs, s('circle', { cx: x, cy: y, r: marker.sym === 'dot' ? r / 2 : r, ...attributes })];
  // The shapes x, star, plus and dash enclose no area, so only their line shows. An unknown symbol
  // becomes a square.
  const shapes: Record<string, string> = {
    square: `M${x - r} ${y - r}h${2 * r}v${2 * r}h${-2 * r}z`,
    diamond: `M${x} ${y - r}L${x + r} ${y}L${x} ${y + r}L${x - r} ${y}z`,
    triangle: `M${x} ${y - r}L${x + r} ${y + r}L${x - r} ${y + r}z`,
    x: `M${x - r} ${y - r}L${x + r} ${y + r}M${x + r} ${y - r}L${x - r} ${y + r}`,
    star: `M${x - r} ${y - r}L${x + r} ${y + r}M${x + r} ${y - r}L${x - r} ${y + r}M${x} ${y - r}V${y + r}`,
    plus: `M${x} ${y - r}V${y + r}M${x - r} ${y}H${x + r}`,
    dash: `M${x - r} ${y}H${x + r}`,
  };
  return [...defs, s('path', { d: shapes[marker.sym] ?? shapes.square ?? '', ...attributes })];
}
