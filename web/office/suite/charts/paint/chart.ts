/*
 * Turns a chart record into a finished SVG element. The record is first completed with groups and
 * colours. Then ground, title, legend and plot follow in this order, because title and legend each
 * take their part of the room and leave the rest to what comes next. The type of the first group
 * picks the painter for the whole plot.
 */
import { s } from '../../core/dom.ts';
import { t } from '../../page/i18n.ts';
import type { Fill, Line, Theme } from '../../drawing/model.ts';
import { colorOfSeries } from '../colors.ts';
import { groupForKind } from '../kinds.ts';
import type { ChartRecord, Layout } from '../model.ts';
import { paintCartesian } from './cartesian.ts';
import { Brush, type Rect, solid, stroke } from './frame.ts';
import { paintLegend } from './legend.ts';
import { paintPie, paintRadar } from './round.ts';
import { lines, wordsFor, write } from './words.ts';

/** Series that say no colour of their own have those of the chart's style. */
const colored = (chart: ChartRecord, theme: Theme | undefined): ChartRecord => ({
  ...chart,
  series: chart.series.map((series) => ({ ...series, color: colorOfSeries(chart, series, theme) })),
});

/** Records without groups show all series in the way that their kind says. */
function grouped(chart: ChartRecord): ChartRecord {
  if (chart.groups?.length) return chart;
  const group = groupForKind(chart.kind);
  group.si = chart.series.map((_, i) => i);
  // The record's own settings for the value axis are spread last, so they win over the grid added
  // here.
  return {
    ...chart,
    groups: [group],
    ax: { ...chart.ax, v: { ...(chart.gridY !== false && { grid: {} }), ...chart.ax?.v } },
  };
}

/**
 * Shares count from the whole drawing, not from what title and legend leave: 0.5 of a width of 400
 * is 200.
 */
const placed = (layout: Layout, w: number, h: number): Rect => ({
  x: (layout.x ?? 0) * w,
  y: (layout.y ?? 0) * h,
  w: (layout.w ?? 1) * w,
  h: (layout.h ?? 1) * h,
});

/** What a chart lies on where its file says nothing else. */
export interface Ground {
  fill: Fill;
  line: Line;
}

/**
 * Stands in when no ground is passed. Null is different: the chart then has only its own fill and
 * line, if any.
 */
const SHEET: Ground = { fill: solid('#FFFFFF'), line: stroke('#D9D9D9') };

/** Draws a chart for a size in points, as an SVG element that may be scaled. */
export function render(
  record: ChartRecord,
  width: number,
  height: number,
  theme?: Theme,
  ground: Ground | null = SHEET,
): SVGSVGElement {
  // Groups come first, so that colours are chosen from a record that has them.
  const chart = colored(grouped(record), theme);
  const brush = new Brush(theme, { w: width, h: height });
  const size = chart.fsz ?? 10;
  const svg = s('svg', { width, height, viewBox: `0 0 ${width} ${height}`, role: 'img', class: 'drawn-chart' });
  // Without a title, it is known by what it compares.
  const names = chart.series.map(({ name }) => name).filter(Boolean);
  svg.setAttribute('aria-label', chart.title || names.join(', ') || t('Chart'));
  const frame = { fill: chart.fill ?? ground?.fill, line: chart.line ?? ground?.line };
  svg.append(...brush.rect({ x: 0, y: 0, w: width, h: height }, frame.fill, frame.line));

  let room: Rect = { x: 6, y: 6, w: Math.max(1, width - 12), h: Math.max(1, height - 12) };
  if (chart.title) {
    const words = wordsFor(
      theme,
      size * 1.4,
      { b: true, ...chart.font, sz: (chart.font?.sz ?? size) * 1.2 },
      chart.titleFont,
    );
    const texts = lines(chart.title, words, room.w);
    const layout = chart.titleLayout;
    const [dx, dy] = brush.shift(layout);
    const isPlaced = layout?.x !== undefined && !layout.moved;
    const [x, y] = isPlaced ? [dx, dy] : [width / 2 + dx, room.y + dy];
    const anchor = isPlaced ? 'start' : 'middle';
    texts.forEach((text, i) => svg.append(write(text, words, { x, y: y + words.size * (0.6 + 1.2 * i), anchor })));
    // Two lines at size 14 take 14 * 1.2 * 2 + 6 = 39.6. A title over the plot takes nothing.
    const taken = chart.titleOver ? 0 : words.size * 1.2 * texts.length + 6;
    room = { ...room, y: room.y + taken, h: Math.max(1, room.h - taken) };
  }
  const { elements, rest } = paintLegend(brush, chart, room, size);
  svg.append(...elements);

  const own = chart.plotLayout;
  const inner = own?.w !== undefined && own.inner === true;
  // A layout counts only if it has a width; otherwise the plot gets what the legend left.
  const plot = own?.w === undefined ? rest : placed(own, width, height);
  const [group] = chart.groups ?? [];
  if (group?.type === 'pie' || group?.type === 'doughnut') svg.append(...paintPie(brush, chart, group, plot, size));
  else if (group?.type === 'radar') svg.append(...paintRadar(brush, chart, group, plot, size));
  else svg.append(...paintCartesian(brush, chart, plot, inner, size));
  return svg;
}
