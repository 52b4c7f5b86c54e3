/*
 * Builds the entries of a legend, arranges them in rows and works out the room left for the rest
 * of the chart. `entriesOf` pairs each text with a `Sign`, a function that draws later, because
 * positions are known only once all texts are measured. `paintLegend` then handles entries by
 * their index, which ties together `entries`, `texts` and `widths`. `signOf` also serves the value
 * table, so a change to it shows in both places.
 */
import type { ChartGroup, ChartRecord, ChartSeries } from '../model.ts';
import { type Brush, type Rect } from './frame.ts';
import { categoryText } from './labels.ts';
import { fillAt, isLine, lineOf, markerAt, markerOf } from './series-look.ts';
import { trendLine, trendName, trendsIn } from './trends.ts';
import { shortened, widthOf, wordsFor, write } from './words.ts';

/** Draws what stands for a series, in a place that is so wide. */
type Sign = (x: number, y: number, width: number) => SVGElement[];

interface Entry {
  text: string;
  sign: Sign;
}

/**
 * The square is centred in the width it is given and on `y`, so it lines up with line signs in
 * wider places. `i` picks the point whose fill it shows.
 */
const boxOf =
  (brush: Brush, chart: ChartRecord, group: ChartGroup, series: ChartSeries, i: number, size: number): Sign =>
  (x, y, width) => {
    const side = Math.min(width, size * 0.7);
    return brush.rect(
      { x: x + (width - side) / 2, y: y - side / 2, w: side, h: side },
      fillAt(chart, group, series, i),
      undefined,
    );
  };

/** What tells a series from the others: its colour, or its line with a marker. */
export function signOf(brush: Brush, chart: ChartRecord, group: ChartGroup, series: ChartSeries, size: number): Sign {
  // No point has the index -1, so `fillAt` passes over the looks of single points and gives that
  // of the series.
  if (!isLine(group)) return boxOf(brush, chart, group, series, -1, size);
  const marker = markerOf(chart, group, series);
  return (x, y, width) => [
    ...brush.line(x, y, x + width, y, lineOf(chart, group, series)),
    ...(marker ? markerAt(brush, x + width / 2, y, marker) : []),
  ];
}

function entriesOf(brush: Brush, chart: ChartRecord, size: number): Entry[] {
  const groups = chart.groups ?? [];
  const [only] = groups;
  const [first] = chart.series;
  // Where the points of one series differ in colour, the categories are listed instead of the
  // series. That takes a single group, and for bars also a single series in the chart.
  const each =
    only &&
    groups.length === 1 &&
    first &&
    (only.type === 'pie' ||
      only.type === 'doughnut' ||
      (only.vary && chart.series.length === 1 && only.type === 'bar'));
  if (each)
    return chart.cats.map((_, i) => ({
      text: categoryText(chart, i),
      sign: boxOf(brush, chart, only, first, i, size),
    }));
  const all = groups.flatMap((group) =>
    group.si.flatMap((i) => {
      const series = chart.series[i];
      return series ? [{ group, series }] : [];
    }),
  );
  // Trends come after all series, and `unlisted` counts in that order: with three series, index 3
  // is the first trend.
  const trends = groups.flatMap((group) =>
    trendsIn(chart, group).map(({ trend, series }): Entry => {
      const sign: Sign = (x, y, width) => brush.line(x, y, x + width, y, trendLine(trend));
      return { text: trendName(trend, series), sign };
    }),
  );
  return [
    ...all.map(({ group, series }) => ({ text: series.name, sign: signOf(brush, chart, group, series, size) })),
    ...trends,
  ];
}

/** Paints the legend at its side, and gives the room that it leaves. */
export function paintLegend(
  brush: Brush,
  chart: ChartRecord,
  room: Rect,
  size: number,
): { elements: SVGElement[]; rest: Rect } {
  const side = chart.legend ?? 'r';
  if (side === 'none') return { elements: [], rest: room };
  const words = wordsFor(brush.theme, size, chart.font, chart.legendFont);
  // Filtering comes before any measuring, so later indices count only the entries that are left.
  const entries = entriesOf(brush, chart, words.size).filter((_, i) => !chart.unlisted?.includes(i));
  const hasLines = chart.groups?.some((group) => isLine(group) || trendsIn(chart, group).length > 0);
  // One line or trend widens the place of every sign, so that the texts of an upright legend still
  // start at the same x.
  const [sign, line] = [words.size * (hasLines ? 2.2 : 0.9), words.size * 1.5];
  const { x, y, w: share, h: part = 1, moved = false } = chart.legendLayout ?? {};
  const own = share === undefined ? null : { w: share * brush.frame.w, h: part * brush.frame.h };
  const beside = side === 'r' || side === 'l' || side === 'tr';
  // One that somebody drew wide and low has its entries side by side.
  const upright = beside && !(own && own.h < entries.length * line * 0.8);
  const most = own?.w ?? (upright ? room.w * 0.35 : room.w - 8);
  const texts = entries.map(({ text }) => shortened(text.replace(/\s+/g, ' '), words, most - sign - 8));
  const widths = texts.map((text) => sign + 4 + widthOf(text, words) + 10);

  const rows: number[][] = [];
  if (upright) for (const i of entries.keys()) rows.push([i]);
  else {
    // Starting at Infinity makes the first entry open a row. With `most` at 200, widths of 90, 80
    // and 60 give two rows, as 170 + 60 is too much. An entry wider than `most` gets a row to
    // itself.
    let used = Infinity;
    widths.forEach((width, i) => {
      if (used + width > most) {
        rows.push([]);
        used = 0;
      }
      rows.at(-1)?.push(i);
      used += width;
    });
  }
  // Rows that don't fit are left out, but one stays however low the room is. With a room 200 high
  // and lines of 15, an upright legend shows 13 rows and a flat one 4, from 35% of the height.
  const shown = rows.slice(0, Math.max(1, Math.floor((upright ? room.h : room.h * 0.35) / line)));
  const lengths = shown.map((row) => row.reduce((sum, i) => sum + (widths[i] ?? 0), 0));
  const [w, h] = [Math.max(0, ...lengths), shown.length * line];

  // A stored position counts only if it has both x and y and isn't marked `moved`; otherwise the
  // side decides.
  const given = x === undefined || y === undefined || moved ? null : { x: x * brush.frame.w, y: y * brush.frame.h };
  const place =
    given ??
    {
      r: { x: room.x + room.w - w, y: room.y + (room.h - h) / 2 },
      tr: { x: room.x + room.w - w, y: room.y },
      l: { x: room.x + 4, y: room.y + (room.h - h) / 2 },
      t: { x: room.x + (room.w - w) / 2, y: room.y },
      b: { x: room.x + (room.w - w) / 2, y: room.y + room.h - h },
    }[side];
  const elements = shown.flatMap((row, r) => {
    // Rows side by side are centred against the longest one, while upright entries share their
    // left edge.
    let x = place.x + (upright ? 0 : (w - (lengths[r] ?? 0)) / 2);
    const y = place.y + (r + 0.5) * line;
    return row.flatMap((i) => {
      const made = [
        ...(entries[i]?.sign(x, y, sign) ?? []),
        write(texts[i] ?? '', words, { x: x + sign + 4, y, anchor: 'start' }),
      ];
      x += widths[i] ?? 0;
      return made;
    });
  });
  // Works on a copy, so the caller's `room` stays as it was. The side is cut off even if the
  // legend has a position of its own. On the left, 8 covers the 4 before the legend and 4 after
  // it.
  const rest = { ...room };
  if (side === 'r' || side === 'tr') rest.w -= w + 4;
  if (side === 'l') Object.assign(rest, { x: room.x + w + 8, w: room.w - w - 8 });
  if (side === 't') Object.assign(rest, { y: room.y + h + 4, h: room.h - h - 4 });
  if (side === 'b') rest.h -= h + 4;
  return { elements, rest };
}
