/*
 * Paints the grid of values below a plot, with the names of the series in a strip to its left. The
 * constructor settles the font, the series and the width of that strip. `height` tells a caller
 * how much room the table takes for a given column width, and `paint` works out the column again
 * from the plot it gets. The two agree only if the width given to `height` is the plot's width
 * divided by the number of categories, since narrower columns can wrap the heads onto more lines.
 */
import { type ChartRecord, type ChartSeries, type DataTable, FAINT } from '../model.ts';
import { type Brush, type Rect } from './frame.ts';
import { categoryText, shownNumber } from './labels.ts';
import { signOf } from './legend.ts';
import { lines, shortened, type Words, widthOf, wordsFor, write } from './words.ts';

const LINE = 1.25;
const GAP = 4;

/** The values below a plot, each under its category. */
export class ValueTable {
  private readonly brush: Brush;
  private readonly chart: ChartRecord;
  private readonly table: DataTable;
  private readonly words: Words;
  private readonly series: readonly ChartSeries[];
  /** What the names of the series take, to the left of the plot. */
  readonly names: number;

  constructor(brush: Brush, chart: ChartRecord, table: DataTable, size: number) {
    this.brush = brush;
    this.chart = chart;
    this.table = table;
    this.words = wordsFor(brush.theme, size, chart.font, table.font);
    // The rows follow the order of the groups, which can differ from that of `chart.series`. An
    // index without a series drops out.
    this.series = (chart.groups ?? []).flatMap(({ si }) => si.flatMap((i) => chart.series[i] ?? []));
    const widest = Math.max(0, ...this.series.map(({ name }) => widthOf(name, this.words)));
    // Long names get at most 30% of the chart's width: in a frame 400 wide the strip stops at 120,
    // and `paint` shortens names to fit.
    this.names = Math.min(brush.frame.w * 0.3, widest + 2 * GAP + this.sign);
  }

  private get sign(): number {
    return this.table.keys ? this.words.size * 2.2 + GAP : 0;
  }

  private heads(column: number): string[][] {
    return this.chart.cats.map((_, i) => lines(categoryText(this.chart, i), this.words, column - GAP));
  }

  private get row(): number {
    return this.words.size * 1.5;
  }

  private headHeight(column: number): number {
    // Counts at least one line, so the head keeps its height without categories. At size 10, two
    // lines take 2 * 10 * 1.25 + 4 = 29.
    const most = Math.max(1, ...this.heads(column).map(({ length }) => length));
    return most * this.words.size * LINE + GAP;
  }

  /** What it takes below the plot when its columns are that wide. */
  height(column: number): number {
    return this.headHeight(column) + this.series.length * this.row;
  }

  /** `at` gives the middle of a category, as a share of the plot's width. */
  paint(plot: Rect, at: (i: number) => number): SVGElement[] {
    const { brush, chart, table, words, series, row } = this;
    const column = plot.w / Math.max(1, chart.cats.length);
    const [top, left] = [plot.y + plot.h, plot.x - this.names];
    const [first, bottom] = [top + this.headHeight(column), top + this.height(column)];
    const line = table.line ?? FAINT;
    const out: SVGElement[] = [];
    const rule = (x1: number, y1: number, x2: number, y2: number) => out.push(...brush.line(x1, y1, x2, y2, line));

    if (table.rows)
      for (let i = 0; i < series.length; i++) rule(left, first + i * row, plot.x + plot.w, first + i * row);
    if (table.columns) {
      for (let i = 0; i <= chart.cats.length; i++) rule(plot.x + i * column, top, plot.x + i * column, bottom);
    }
    // The outline steps around the empty corner above the names: the strip starts at `first`, the
    // heads at `top`.
    if (table.outline) {
      rule(left, first, left, bottom);
      rule(left, bottom, plot.x + plot.w, bottom);
      rule(left, first, plot.x, first);
      rule(plot.x, top, plot.x, first);
      rule(plot.x + plot.w, top, plot.x + plot.w, bottom);
    }
    const middle = (i: number) => plot.x + plot.w * at(i);
    for (const [i, head] of this.heads(column).entries()) {
      for (const [n, text] of head.entries())
        out.push(write(text, words, { x: middle(i), y: top + GAP / 2 + words.size * LINE * (n + 0.5) }));
    }
    for (const [r, one] of series.entries()) {
      const y = first + (r + 0.5) * row;
      // Found by identity, because `series` is flattened over the groups and `r` is no index into
      // `chart.series`.
      const group = chart.groups?.find(({ si }) => si.some((i) => chart.series[i] === one));
      if (table.keys && group)
        out.push(...signOf(brush, chart, group, one, words.size)(left + GAP, y, words.size * 2.2));
      const name = shortened(one.name, words, this.names - this.sign - GAP);
      out.push(write(name, words, { x: left + this.sign + GAP, y, anchor: 'start' }));
      for (const [i, value] of one.vals.entries()) {
        // A null leaves its cell empty, while a zero is written.
        if (value === null) continue;
        const text = shownNumber(value, one.format, chart.date1904);
        out.push(write(shortened(text, words, column), words, { x: middle(i), y }));
      }
    }
    return out;
  }
}
