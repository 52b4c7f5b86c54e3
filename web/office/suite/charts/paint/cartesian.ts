/*
 * Draws bar, line, area, scatter and bubble charts, with their axes, grids, names, titles and
 * trends, as a flat list of SVG elements. Values first become from-to pairs, which give each side
 * its scale; the names and value texts then settle how much room is left for the plot. After that,
 * painters work in shares of either axis, and one `place` function turns these into page
 * coordinates, so upright and lying charts share their code. Texts at points go into one shared
 * `labels` list, which has to be read after the painters have run.
 */
import { s } from '../../core/dom.ts';
import type { Line } from '../../drawing/model.ts';
import { type ChartAxis, type ChartGroup, type ChartRecord, type ChartSeries, FAINT } from '../model.ts';
import { categoryScale, minorTicks, type Scale, scaleFor } from '../scale.ts';
import type { XY } from '../trend.ts';
import { ValueTable } from './data-table.ts';
import { type Brush, type Rect, solid, stroke } from './frame.ts';
import { categoryText, labelAt, labelText, shownNumber } from './labels.ts';
import { fillAt, lineOf, markerAt, markerOf } from './series-look.ts';
import { paintTrend, trendsIn } from './trends.ts';
import { lines, shortened, type Words, widthOf, wordsFor, write, writeAll } from './words.ts';

/** One pair of axes with what is drawn on it. */
interface Side {
  groups: ChartGroup[];
  value: ChartAxis;
  category: ChartAxis;
  scale: Scale;
  second: boolean;
}

/**
 * Works in two ways. With x values there is a `scale`, and `at` takes an x value; without them
 * `at` takes the index of a category. Code that calls `at` has to know which of the two it is
 * dealing with.
 */
interface Categories {
  /** The middle of a category, as a share of its axis. */
  at: (i: number) => number;
  /** The share that each one takes. */
  part: number;
  /** How trends count them: from 1, or by their x values. */
  x: (series: ChartSeries, i: number) => number | null;
  /** From there to a share of the axis. */
  along: (x: number) => number;
  /** Of points with x values. */
  scale?: Scale;
}

type Point = readonly [x: number, y: number];

/** What everything on a plot is painted with. */
interface Frame {
  brush: Brush;
  chart: ChartRecord;
  cats: Categories;
  /** From shares of the category axis and of the value axis to the page. */
  place: (c: number, v: number) => Point;
  /** The values run from left to right. */
  across: boolean;
  plot: Rect;
  /** Of the text. */
  size: number;
  /** Lie above everything else. */
  labels: SVGElement[];
}

const AXIS_LINE = stroke('#8C8C8C');
const isXy = ({ type }: ChartGroup) => type === 'scatter' || type === 'bubble';
const seriesIn = (chart: ChartRecord, { si }: ChartGroup) => si.flatMap((i) => chart.series[i] ?? []);
const isStacked = ({ grouping }: ChartGroup) => grouping === 'stacked' || grouping === 'percentStacked';

/* ------------------------------------------------------------------- stacking */

/** From where to where each value of a series reaches, on top of those before it. */
function reaches(chart: ChartRecord, group: ChartGroup): Map<ChartSeries, ([from: number, to: number] | null)[]> {
  // All lists get the length of the longest series, so shorter ones are padded with blanks. The
  // sums below are shared and grow in the order of the series, so that order decides what lies on
  // what.
  const all = seriesIn(chart, group);
  const stacked = isStacked(group);
  const length = Math.max(0, ...all.map(({ vals }) => vals.length));
  const [above, below] = [Array.from({ length }, () => 0), Array.from({ length }, () => 0)];
  // Totals add magnitudes: 30 and -10 count as 40, and become 75% and -25%.
  const totals = Array.from({ length }, (_, i) => all.reduce((sum, { vals }) => sum + Math.abs(vals[i] ?? 0), 0));
  // Areas take blanks as zero whatever the chart says, so their outline runs on. Elsewhere a blank
  // gives a null reach, which leaves the sums untouched and lets painters skip it.
  const missing = chart.blanks === 'zero' || group.type === 'area' ? 0 : null;
  return new Map(
    all.map((series) => [
      series,
      Array.from({ length }, (_, i) => {
        const given = series.vals[i] ?? missing;
        if (given === null) return null;
        if (!stacked) return [0, given];
        const value = group.grouping === 'percentStacked' ? given / (totals[i] || 1) : given;
        // Lines and areas add up whatever their signs; bars grow from zero to both sides.
        const sums = value < 0 && group.type === 'bar' ? below : above;
        // Bars of 2, 3 and -1 give [0, 2], [2, 5] and [0, -1]; for lines the last would be [5, 4].
        const from = sums[i] ?? 0;
        sums[i] = from + value;
        return [from, from + value];
      }),
    ]),
  );
}

/* ---------------------------------------------------------------------- dates */

const DAY = 864e5;

/** Days, months or years since the first, whichever keeps the dates apart. */
function dateSteps(cats: readonly string[]): number[] | null {
  const days = cats.map(Number);
  if (days.length < 2 || days.some((day) => !Number.isFinite(day))) return null;
  const sorted = [...new Set(days)].sort((a, b) => a - b);
  // Duplicates are gone by now, or the least distance would be 0. Because of `slice(1)`,
  // `sorted[i]` is the value just before `day`.
  const closest = sorted.slice(1).reduce((least, day, i) => Math.min(least, day - (sorted[i] ?? 0)), Infinity);
  // Counted from the earliest day, so the names may come in any order. Parts of a day are cut off:
  // 45292 and 45292.5 both give 0.
  if (closest < 28) return days.map((day) => Math.floor(day - (sorted[0] ?? 0)));
  const months = days.map((day) => {
    // Day 25569 becomes the start of 1970, where JavaScript dates begin. Reading the parts in UTC
    // keeps the viewer's time zone from moving a day into another month.
    const date = new Date(Math.round((day - 25_569) * DAY));
    return date.getUTCFullYear() * 12 + date.getUTCMonth();
  });
  const first = Math.min(...months);
  // The days 45292 and 45323 are 1 January and 1 February 2024. They lie 31 apart, so months are
  // counted, which gives 0 and 1. From 365 on it is calendar years. If all days are equal the
  // distance is Infinity, and each gets 0.
  return closest < 365
    ? months.map((month) => month - first)
    : months.map((month) => Math.floor(month / 12) - Math.floor(first / 12));
}

function categoriesOf(chart: ChartRecord, side: Omit<Side, 'scale'>, room: number): Categories {
  const { groups, category, value } = side;
  if (groups.some(isXy)) {
    const xs = groups.flatMap((group) =>
      seriesIn(chart, group).flatMap(({ xs: own, vals, trends = [] }) => {
        const known = (own ?? vals.map((_, i) => i + 1)).flatMap((x) => x ?? []);
        // Trends may look ahead of the last point.
        const ends = trends.flatMap(({ forward = 0, backward = 0 }) => [
          known.reduce((a, b) => Math.min(a, b), Infinity) - backward,
          known.reduce((a, b) => Math.max(a, b), -Infinity) + forward,
        ]);
        return [...known, ...ends];
      }),
    );
    const scale = scaleFor(xs, category, room);
    const x = (series: ChartSeries, i: number) => (series.xs ? (series.xs[i] ?? null) : i + 1);
    return { at: scale.at, along: scale.at, x, part: 0, scale };
  }
  // Bars need a slot with room on both sides, so a single bar group overrides an axis that wants
  // its points on the ends.
  const between = groups.some(({ type }) => type === 'bar') || value.between !== false;
  const steps = category.date ? dateSteps(chart.cats) : null;
  // Dates get slots up to the last step, filled or not: steps 0, 1 and 4 make five slots, so gaps
  // in time stay visible.
  const scale = categoryScale(steps ? Math.max(...steps) + 1 : chart.cats.length, category, between);
  const step = (i: number) => steps?.[i] ?? i;
  return {
    part: scale.part,
    at: (i) => scale.at(step(i)),
    // Trends count from 1, and `along` takes that 1 off again: step 0 is x = 1, which leads back
    // to `scale.at(0)`. The two have to change together.
    x: (_series, i) => step(i) + 1,
    along: (x) => scale.at(x - 1),
  };
}

const fontOf = ({ brush, chart, size }: Pick<Frame, 'brush' | 'chart' | 'size'>, axis: ChartAxis): Words =>
  wordsFor(brush.theme, size, chart.font, axis.font);

const isShown = (axis: ChartAxis) => !axis.hidden && axis.labels !== 'none';
const widest = (texts: readonly string[], words: Words) => Math.max(0, ...texts.map((text) => widthOf(text, words)));

/* ----------------------------------------------------------------- value axes */

/** `most` ticks have room on its axis. */
function sideOf(chart: ChartRecord, second: boolean, most: number): Side | null {
  const { ax = {}, groups = [] } = chart;
  const own = groups.filter((group) => Boolean(group.second) === second && group.si.length > 0);
  if (own.length === 0) return null;
  const value = (second ? ax.v2 : ax.v) ?? {};
  const category = (second ? ax.c2 : ax.c) ?? {};
  const ends = own.flatMap((group) =>
    [...reaches(chart, group).values()].flatMap((list) => list.flatMap((reach) => reach ?? [])),
  );
  // The flat list runs from, to, from, to, so odd places hold the ends. Bars and areas must show
  // where they start, but lines need not: 50 and 60 arrive as 0, 50, 0, 60, and only 50 and 60 go
  // on to the scale. A 0 at an odd place is a real value and stays.
  const values = own.some(({ type }) => type === 'bar' || type === 'area')
    ? ends
    : ends.filter((end, i) => i % 2 === 1 || end !== 0);
  return { groups: own, value, category, second, scale: scaleFor(values, value, most, isPercent(own)) };
}

const isPercent = (groups: readonly ChartGroup[]) => groups.every(({ grouping }) => grouping === 'percentStacked');

function valueTexts(chart: ChartRecord, { groups, value, scale }: Side): string[] {
  const ofSeries = groups.flatMap((group) => seriesIn(chart, group)).find(({ format }) => format)?.format;
  const format = value.format ?? (isPercent(groups) ? '0%' : ofSeries);
  return scale.ticks.map((tick) => shownNumber(tick, format, chart.date1904));
}

/**
 * `scale` belongs to the other axis, the one being crossed. The crossing is at 0 unless given, and
 * moves to the nearest end when it lies outside: a scale from 10 to 20 is then crossed at 10.
 */
function crossing(axis: ChartAxis, scale: Scale): number {
  if (axis.crosses === 'max') return scale.at(scale.max);
  if (axis.crosses === 'min') return scale.at(scale.min);
  return scale.at(Math.min(scale.max, Math.max(scale.min, axis.crosses ?? 0)));
}

/** A value axis lies where the categories begin, and a second one where they end, unless it says so itself. */
const isFar = ({ second, value: { crosses } }: Side, categories: ChartAxis) =>
  (crosses === undefined ? second : crosses === 'max') !== (categories.reverse === true);

/** Where a value axis stands, as a share of the category axis. */
function standOf(side: Side, categories: ChartAxis, cats: Categories): number {
  const { value, second } = side;
  // With x values the main value axis crosses at a true x. Among categories, crossing at 3 asks
  // for index 1.5, halfway from the second to the third, or for index 2 when points begin on the
  // axis.
  if (cats.scale && !second) return crossing(value, cats.scale);
  // Categories count from 1. The axis stands before one, or on it where points begin there.
  if (typeof value.crosses === 'number' && !cats.scale)
    return clamp(cats.at(value.crosses - (value.between === false ? 1 : 1.5)));
  // Share 0 is the left or the bottom of the plot, share 1 the right or the top. Reversed
  // categories swap the two.
  return Number(isFar(side, categories));
}

function valueAxis(frame: Frame, side: Side, at: number): SVGElement[] {
  const { chart, place, across } = frame;
  const { value, scale } = side;
  if (value.hidden) return [];
  const line = lineBetween(frame, place(at, 0), place(at, 1), value.line ?? (value.grid ? undefined : AXIS_LINE));
  if (!isShown(value)) return line;
  const words = fontOf(frame, value);
  // Texts may stand apart from their axis: `low` and `high` send them to an end of the plot even
  // when the axis crosses in the middle.
  const edge = value.labels === 'low' ? 0 : value.labels === 'high' ? 1 : at;
  const beyond = edge > 1 - 1e-9;
  const texts = valueTexts(chart, side);
  return [
    ...line,
    ...scale.ticks.map((tick, i) => {
      const [x, y] = place(edge, scale.at(tick));
      const where = across
        ? { x, y: y + (beyond ? -1 : 1) * words.size }
        : { x: x + (beyond ? 5 : -5), y, anchor: beyond ? ('start' as const) : ('end' as const) };
      return write(texts[i] ?? '', words, where);
    }),
  ];
}

/* ------------------------------------------------------------ category names */

/** What stands along the category axis, and how it fits there. */
interface Names {
  texts: readonly string[];
  words: Words;
  /** What each has for itself along the axis. */
  each: number;
  /** Each text in lines. */
  wrapped: readonly (readonly string[])[];
  /** In degrees. */
  turn: number;
  /** What they take from the plot. */
  depth: number;
}

function namesOf(
  chart: ChartRecord,
  axis: ChartAxis,
  cats: Categories,
  { words, across, room }: { words: Words; across: boolean; room: Rect },
): Names {
  const format = axis.format ?? chart.catFormat;
  const texts = cats.scale
    ? cats.scale.ticks.map((tick) => shownNumber(tick, format))
    : chart.cats.map((_, i) => categoryText(chart, i, format));
  // Only an estimate, because the plot's size depends on the depth worked out here. Upright charts
  // set a tenth of the width aside: 4 names in a room 200 wide get 45 each.
  const each = ((across ? room.h : room.w * 0.9) / Math.max(1, texts.length)) * (cats.scale ? 0.9 : 1);
  const wrapped = across ? [] : texts.map((text) => lines(text, words, each - 4));
  // Names stay level if each single word fits its slot with 4 to spare, since lines can break
  // between words. Otherwise they turn by 45 degrees while the slot is wider than 1.6 times the
  // text size, which is 16 at size 10, and by 90 below that. An angle set on the axis wins over
  // both.
  const breaks = texts.every((text) => text.split(/\s+/).every((word) => widthOf(word, words) <= each - 4));
  const turn = across ? 0 : (axis.turned ?? (breaks ? 0 : each > words.size * 1.6 ? -45 : -90));

  function depth(): number {
    if (!isShown(axis)) return 0;
    if (across) return Math.min(widest(texts, words), room.w * 0.4) + 7;
    if (turn === 0) return Math.max(1, ...wrapped.map(({ length }) => length)) * words.size * 1.25 + 5;
    // A turned text reaches down by its length times the sine of the angle, plus its own height.
    // The cap below keeps long names from taking over the plot, and `paintNames` shortens them to
    // suit.
    const height = Math.abs(Math.sin((turn * Math.PI) / 180)) * widest(texts, words) + words.size;
    return Math.min(room.h * 0.35, height) + 5;
  }
  return { texts, words, each, wrapped, turn, depth: depth() };
}

/** `edge` is the share of the value axis that they stand at. */
function paintNames(frame: Frame, names: Names, axis: ChartAxis, edge: number, room: Rect): SVGElement[] {
  const { cats, place, across } = frame;
  const { texts, words, each, wrapped, turn, depth } = names;
  const isUpright = !across && turn === 0;
  // Level names are already broken into lines, so dividing by Infinity leaves none out. Others
  // need 1.15 times their size: at size 10 with 4 for each, 11.5 / 4 rounds up to 3, and two of
  // three names are skipped.
  const every = Math.max(1, Math.ceil((words.size * 1.15) / Math.max(0.1, isUpright ? Infinity : each)));
  let end = -Infinity;
  return texts.flatMap((text, i) => {
    if (i % every !== 0) return [];
    const [x, y] = place(cats.scale ? cats.at(cats.scale.ticks[i] ?? 0) : cats.at(i), edge);
    if (axis.date && !across) {
      // Days lie as close as they are, and their labels may not.
      const half = (turn === 0 ? widthOf(text, words) : words.size) / 2;
      if (x - half < end) return [];
      end = x + half;
    }
    if (across) return write(shortened(text, words, room.w * 0.4), words, { x: x - 5, y, anchor: 'end' });
    if (isUpright) {
      return (wrapped[i] ?? [text]).map((line, n) =>
        write(line, words, { x, y: y + 4 + words.size * (0.6 + 1.2 * n) }),
      );
    }
    const where = { x: x + 2, y: y + 5 + words.size / 2, anchor: turn < 0 ? ('end' as const) : ('start' as const) };
    // At 45 degrees, a depth has room for a text about 1.4 times as long, as 1 / sin 45° is 1.41.
    return write(shortened(text, words, depth * 1.4), words, { ...where, turn });
  });
}

/* ----------------------------------------------------------------------- plot */

/** Charts with a category axis and a value axis, or two of each. */
export function paintCartesian(
  brush: Brush,
  chart: ChartRecord,
  room: Rect,
  inner: boolean,
  size: number,
): SVGElement[] {
  const { ax = {}, groups = [] } = chart;
  const across = groups.some(({ type, dir }) => type === 'bar' && dir === 'bar');
  const ticks = across ? room.w / (size * 4.5) : room.h / (size * 2);
  const sides = [false, true].flatMap((second) => sideOf(chart, second, ticks) ?? []);
  // If the first side has no series, the second one becomes the main side. Its category axis
  // serves the whole chart, also for groups on the other side.
  const [main] = sides;
  if (!main) return [];
  const { category } = main;
  const cats = categoriesOf(chart, main, (across ? room.h : room.w) / 40);
  const words = fontOf({ brush, chart, size }, category);
  const names = namesOf(chart, category, cats, { words, across, room });
  // The table takes the place of the names below the plot, so it needs categories that run from
  // left to right and have no x scale.
  const table = chart.dataTable && !across && !cats.scale ? new ValueTable(brush, chart, chart.dataTable, size) : null;

  function plotWithin(): Rect {
    const titles = titleRoom(ax, (axis) => wordsFor(brush.theme, size, chart.font, axis.titleFont), across);
    const edges = { near: 0, far: 0 };
    for (const side of sides.filter(({ value }) => isShown(value))) {
      const own = fontOf({ brush, chart, size }, side.value);
      const depth = across ? own.size * 1.7 : widest(valueTexts(chart, side), own) + 7;
      edges[isFar(side, category) ? 'far' : 'near'] += depth;
    }
    // The first name begins before the plot when it is turned.
    const longest = Math.min(widthOf(names.texts[0] ?? '', words), names.depth * 1.4);
    const isTurned = names.turn < 0 && isShown(category);
    // At -45 degrees, a first name 60 long reaches 42 to the left of its category, whose middle
    // lies about half a slot inside the plot. With slots of 20, that leaves 32 to keep free.
    const ahead = isTurned ? Math.cos((names.turn * Math.PI) / 180) * longest - names.each / 2 : 0;
    // Value texts, the table's names and a turned first name use the same strip, so the widest of
    // them counts and not their sum.
    const left = titles.left + (across ? names.depth : Math.max(edges.near, table?.names ?? 0, ahead));
    // The table's height depends on the width of its columns, so the left side has to be settled
    // before the bottom.
    const columns = (room.w - left - titles.right - (edges.far || 8)) / Math.max(1, chart.cats.length);
    const bottom = titles.bottom + (across ? edges.near : (table?.height(columns) ?? names.depth));
    const right = titles.right + (across ? 4 : edges.far || 8);
    const top = titles.top + (across ? edges.far || 4 : size * 0.6);
    return {
      x: room.x + left,
      y: room.y + top,
      w: Math.max(10, room.w - left - right),
      h: Math.max(10, room.h - top - bottom),
    };
  }
  // With `inner`, the room is the plot itself and the texts of the axes fall outside it. Otherwise
  // the room has to hold both.
  const plot = inner ? room : plotWithin();
  // In a plot of 200 by 100 at the origin, shares 0.25 and 0.5 give (50, 50), or (100, 75) when
  // the values run across. Heights are turned round because y grows downwards on the page.
  const place = (c: number, v: number): Point =>
    across ? [plot.x + plot.w * v, plot.y + plot.h * (1 - c)] : [plot.x + plot.w * c, plot.y + plot.h * (1 - v)];
  // Painters get copies of this frame, but the copies still hold the same `labels` array, so what
  // they push arrives here.
  const frame: Frame = { brush, chart, cats, place, across, plot, size, labels: [] };

  const base = crossing(category, main.scale);
  const edge = category.labels === 'low' ? 0 : category.labels === 'high' ? 1 : base;
  const titleWords = (axis: ChartAxis) => wordsFor(brush.theme, size, chart.font, { b: true }, axis.titleFont);
  // The parts are worked out from top to bottom, and later ones cover earlier ones. `frame.labels`
  // has to stay after the groups: read sooner, it would still be empty and the labels would be
  // lost.
  return [
    ...brush.rect(plot, chart.plotFill, chart.plotLine),
    ...sides.flatMap((side) => valueGrid(frame, side)),
    ...categoryGrid(frame, category),
    ...paintGroups(frame, sides),
    ...(category.hidden ? [] : lineBetween(frame, place(0, base), place(1, base), category.line ?? AXIS_LINE)),
    ...sides.flatMap((side) => valueAxis(frame, side, standOf(side, category, cats))),
    ...(table?.paint(plot, cats.at) ?? (isShown(category) ? paintNames(frame, names, category, edge, room) : [])),
    ...axisTitles(brush, ax, room, plot, across, titleWords),
    ...frame.labels,
  ];
}

const lineBetween = ({ brush }: Frame, [ax, ay]: Point, [bx, by]: Point, line: Line | undefined): SVGElement[] =>
  brush.line(ax, ay, bx, by, line);

function valueGrid(frame: Frame, { scale, value }: Side): SVGElement[] {
  const { place } = frame;
  const at = (ticks: readonly number[], line = FAINT) =>
    ticks.flatMap((tick) => lineBetween(frame, place(0, scale.at(tick)), place(1, scale.at(tick)), line));
  return [
    ...(value.minorGrid ? at(minorTicks(scale, value), value.minorGrid.line) : []),
    ...(value.grid ? at(scale.ticks, value.grid.line) : []),
  ];
}

function categoryGrid(frame: Frame, axis: ChartAxis): SVGElement[] {
  const { chart, cats, place } = frame;
  const at = (shares: readonly number[], line = FAINT) =>
    shares.flatMap((share) => lineBetween(frame, place(share, 0), place(share, 1), line));
  // Without x values, lines stand between the slots and at both ends: 4 categories with a part of
  // 0.25 give 0, 0.25, 0.5, 0.75 and 1. With a larger part the last ones pass 1 and are dropped
  // below, with some slack for rounding.
  const ends = cats.scale?.ticks.map(cats.at) ?? Array.from({ length: chart.cats.length + 1 }, (_, i) => i * cats.part);
  const within = ends.filter((share) => share <= 1 + 1e-9);
  return [
    ...(axis.minorGrid && cats.scale ? at(minorTicks(cats.scale, axis).map(cats.at), axis.minorGrid.line) : []),
    ...(axis.grid ? at(within, axis.grid.line) : []),
  ];
}

/** What is drawn first lies behind the rest. */
const LAYERS: Partial<Record<string, number>> = { area: 0, bar: 1, line: 2, scatter: 3, bubble: 3 };

function paintGroups(frame: Frame, sides: readonly Side[]): SVGElement[] {
  const painters = sides.flatMap(({ groups, category, scale }) =>
    groups.map((group): Painter => ({ ...frame, group, scale, base: crossing(category, scale) })),
  );
  // The sort is stable, so groups of one type keep their order, those of the main side first.
  // Types without a layer come last, on top.
  painters.sort((a, b) => (LAYERS[a.group.type] ?? 4) - (LAYERS[b.group.type] ?? 4));
  return painters.flatMap((painter) => [...seriesOf(painter), ...trends(painter)]);
}

function seriesOf(painter: Painter): SVGElement[] {
  switch (painter.group.type) {
    case 'bar':
      return bars(painter);
    case 'area':
      return areas(painter);
    case 'bubble':
      return bubbles(painter);
    default:
      return graphs(painter);
  }
}

/* --------------------------------------------------------------------- series */

interface Painter extends Frame {
  group: ChartGroup;
  scale: Scale;
  /** Where the category axis lies. */
  base: number;
}

const clamp = (share: number) => Math.min(1, Math.max(0, share));

/**
 * Returns nothing: the text waits in `labels`, since a group painted later could cover it.
 */
function label(
  { brush, chart, size, labels }: Painter,
  series: ChartSeries,
  i: number,
  x: number,
  y: number,
  anchor: 'start' | 'middle' | 'end' = 'middle',
) {
  const text = labelText(chart, series, i);
  if (!text) return;
  const own = labelAt(series, i);
  const [dx, dy] = brush.shift(own?.layout);
  labels.push(...writeAll(text, wordsFor(brush.theme, size, chart.font, own?.font), { x: x + dx, y: y + dy, anchor }));
}

/** Where the series of a group tend to. */
function trends({ brush, chart, group, scale, cats, place, plot, size, labels }: Painter): SVGElement[] {
  return trendsIn(chart, group).flatMap(({ series, trend }) => {
    const points = series.vals.flatMap((value, i): XY[] => {
      const x = cats.x(series, i);
      return value === null || x === null ? [] : [[x, value]];
    });
    // Goes through `along` and not `at`, because the x values from `cats.x` count categories from
    // 1.
    const axes = { plot, size, place: (x: number, value: number) => place(cats.along(x), scale.at(value)) };
    const { curve, label: words } = paintTrend(brush, chart, trend, points, axes);
    labels.push(...words);
    return curve;
  });
}

function bars(painter: Painter): SVGElement[] {
  const { brush, chart, group, scale, cats, place, base, across, size } = painter;
  const all = seriesIn(chart, group);
  const stacked = isStacked(group);
  const count = stacked ? 1 : all.length;
  const [gap, overlap] = [(group.gap ?? 150) / 100, stacked ? 1 : (group.overlap ?? 0) / 100];
  // A slot holds the bars and the gap, which is measured in bar widths. With a part of 0.25, two
  // series, no overlap and a gap of 150, a bar is 0.25 / (2 + 1.5) = 0.071 wide.
  const width = cats.part / (count - (count - 1) * overlap + gap);
  const out: SVGElement[] = [];
  // Slots are filled from low shares to high ones. On a reversed axis the series are therefore
  // numbered from the other end, so that they follow the direction of the axis.
  const backwards = cats.at(1) < cats.at(0);
  let at = 0;
  for (const [series, list] of reaches(chart, group)) {
    const nth = stacked ? 0 : backwards ? all.length - 1 - at++ : at++;
    list.forEach((reach, i) => {
      // Where blanks count as zero, a null value still has a reach, but it gets neither a bar nor
      // a label.
      if (!reach || series.vals[i] === null) return;
      const start = cats.at(i) - cats.part / 2 + (gap * width) / 2 + nth * width * (1 - overlap);
      // The first bar of a stack starts at the category axis, which need not lie at 0; the next
      // ones start at the sum so far. Clamping ends a bar at the edge of the plot when its value
      // lies beyond the scale.
      const from = stacked && reach[0] !== 0 ? clamp(scale.at(reach[0])) : base;
      const to = clamp(scale.at(reach[1]));
      const [a, b] = [place(start, from), place(start + width, to)];
      // For falling bars the corners come in the other order, and SVG allows no negative width or
      // height, so the lesser corner and the plain distances are taken.
      const rect = {
        x: Math.min(a[0], b[0]),
        y: Math.min(a[1], b[1]),
        w: Math.abs(b[0] - a[0]),
        h: Math.abs(b[1] - a[1]),
      };
      out.push(...brush.rect(rect, fillAt(chart, group, series, i), series.points?.[i]?.line ?? series.line));
      const own = labelAt(series, i);
      const pos = own?.pos ?? (stacked ? 'ctr' : 'outEnd');
      const middle = place(start + width / 2, (from + to) / 2);
      const end = place(start + width / 2, to);
      // Tells which way to move from the bar's end: onwards in the direction of the bar, or back
      // into it for `inEnd`. At size 10, an `outEnd` label stands 8 above a rising bar.
      const away = (to < from ? -1 : 1) * (pos === 'inEnd' ? -1 : 1);
      const text = labelText(chart, series, i);
      const half = across ? widthOf(text, wordsFor(brush.theme, size, chart.font, own?.font)) / 2 + 4 : size * 0.8;
      const foot = place(start + width / 2, from);
      if (pos === 'ctr') label(painter, series, i, middle[0], middle[1]);
      else if (pos === 'inBase')
        label(painter, series, i, foot[0] + (across ? half : 0), foot[1] - (across ? 0 : half));
      else label(painter, series, i, end[0] + (across ? away * half : 0), end[1] - (across ? 0 : away * half));
    });
  }
  return out;
}

/** A line through points: straight, or bent so that it runs on smoothly. */
function pathThrough(points: readonly Point[], smooth = false): string {
  const [first] = points;
  if (!first) return '';
  let d = `M${first[0]} ${first[1]}`;
  for (let i = 1; i < points.length; i++) {
    // The first and the last stretch lack a neighbour, so their own end point is used twice.
    const [before, from, to, after] = [
      points[i - 2] ?? points[i - 1],
      points[i - 1],
      points[i],
      points[i + 1] ?? points[i],
    ];
    if (!from || !to) continue;
    if (!smooth || !before || !after) d += `L${to[0]} ${to[1]}`;
    else {
      // Each control point lies off its end by a sixth of the way between that end's neighbours,
      // so the direction agrees where two stretches meet. From (0, 0) to (6, 6) with (12, 0) next,
      // they are (1, 1) and (4, 6).
      const [ax, ay] = [from[0] + (to[0] - before[0]) / 6, from[1] + (to[1] - before[1]) / 6];
      const [bx, by] = [to[0] - (after[0] - from[0]) / 6, to[1] - (after[1] - from[1]) / 6];
      d += `C${ax} ${ay} ${bx} ${by} ${to[0]} ${to[1]}`;
    }
  }
  return d;
}

function areas({ brush, chart, group, scale, cats, place, base, plot }: Painter): SVGElement[] {
  const out: SVGElement[] = [];
  for (const [series, list] of reaches(chart, group)) {
    const points = list.flatMap((reach, i) => (reach ? [{ c: cats.at(i), reach }] : []));
    const upper = points.map(({ c, reach }) => place(c, clamp(scale.at(reach[1]))));
    // The lower edge is reversed so that the outline runs out along the top and back along the
    // bottom without crossing itself. Stacked areas rest on the one before, others on the category
    // axis.
    const lower = points.map(({ c, reach }) => place(c, isStacked(group) ? clamp(scale.at(reach[0])) : base)).reverse();
    const d = `${pathThrough(upper)}L${lower.map((point) => point.join(' ')).join('L')}z`;
    // One shape stands for the whole series, so its fill is asked for with index -1, which no
    // point has. Without points the path would have no start, and nothing is drawn.
    if (points.length > 0) out.push(...brush.path(d, fillAt(chart, group, series, -1), series.line, plot));
  }
  return out;
}

/** Lines and points, with categories or x values. */
function graphs(painter: Painter): SVGElement[] {
  const { brush, chart, group, scale, cats, place, plot, size } = painter;
  const out: SVGElement[] = [];
  // An index where no series has a point stays a hole in this array. `flatMap` skips holes, so the
  // hi-low lines need no test for it.
  const tops: { low: number; high: number }[] = [];
  for (const [series, list] of reaches(chart, group)) {
    const marker = markerOf(chart, group, series);
    const line = lineOf(chart, group, series);
    const points = list.map((reach, i): Point | null => {
      const x = cats.scale ? (series.xs ? series.xs[i] : i + 1) : i;
      if (!reach || x === null || x === undefined) return null;
      const known = (tops[i] ??= { low: Infinity, high: -Infinity });
      Object.assign(known, { low: Math.min(known.low, reach[1]), high: Math.max(known.high, reach[1]) });
      return place(cats.at(x), scale.at(reach[1]));
    });
    // A blank ends a run unless blanks are spanned: 1, blank, 3, 4 gives the runs 1 and 3-4. A run
    // of one point gets no line, though its marker and label are still drawn.
    const runs: Point[][] = [[]];
    for (const point of points) {
      if (point) runs.at(-1)?.push(point);
      else if (chart.blanks !== 'span') runs.push([]);
    }
    for (const run of runs)
      if (run.length > 1) out.push(...brush.path(pathThrough(run, series.smooth), undefined, line, plot));
    points.forEach((point, i) => {
      if (!point) return;
      const [x, y] = point;
      if (marker) out.push(...markerAt(brush, x, y, marker));
      const pos = labelAt(series, i)?.pos ?? 'r';
      const sideways = pos === 'r' ? 6 : pos === 'l' ? -6 : 0;
      const anchor = pos === 'r' ? 'start' : pos === 'l' ? 'end' : 'middle';
      label(painter, series, i, x + sideways, y + (pos === 't' ? -size : pos === 'b' ? size : 0), anchor);
    });
  }
  if (group.upDown) out.unshift(...upDownBars(painter, group.upDown));
  if (group.hiLow) {
    const lines = tops.flatMap(({ low, high }, i) => {
      const [a, b] = [place(cats.at(i), scale.at(low)), place(cats.at(i), scale.at(high))];
      return brush.line(a[0], a[1], b[0], b[1], AXIS_LINE);
    });
    // Put in front after the boxes were, so these lines lie behind the boxes, and both lie behind
    // the series.
    out.unshift(...lines);
  }
  return out;
}

/** Boxes from the first series to the last, as prices open and close. */
function upDownBars(
  { brush, chart, group, scale, cats, place }: Painter,
  bars_: NonNullable<ChartGroup['upDown']>,
): SVGElement[] {
  const all = seriesIn(chart, group);
  const [open, close] = [all[0], all.at(-1)];
  // The same measure as for bars, with one in each slot: a part of 0.25 and a gap of 150 give 0.1.
  const width = cats.part / (1 + (bars_.gap ?? 150) / 100);
  return (open?.vals ?? []).flatMap((from, i) => {
    const to = close?.vals[i];
    if (from === null || to === null || to === undefined) return [];
    const [a, b] = [place(cats.at(i) - width / 2, scale.at(from)), place(cats.at(i) + width / 2, scale.at(to))];
    const rect = { x: a[0], y: Math.min(a[1], b[1]), w: b[0] - a[0], h: Math.abs(b[1] - a[1]) };
    return brush.rect(rect, to >= from ? (bars_.up ?? solid('#FFFFFF')) : (bars_.down ?? solid('#404040')), AXIS_LINE);
  });
}

function bubbles(painter: Painter): SVGElement[] {
  const { brush, chart, group, scale, cats, place, plot } = painter;
  const all = seriesIn(chart, group);
  // Sizes are compared across all series of the group. The 1 avoids dividing by 0 when there are
  // no sizes or they are all 0.
  const largest = Math.max(...all.flatMap(({ sizes = [] }) => sizes.map((one) => Math.abs(one ?? 0))), 0) || 1;
  const most = (Math.min(plot.w, plot.h) / 8) * ((group.bubbleScale ?? 100) / 100);
  return all.flatMap((series) =>
    series.vals.flatMap((value, i) => {
      const x = series.xs ? series.xs[i] : i + 1;
      if (value === null || x === null || x === undefined) return [];
      const [cx, cy] = place(cats.at(x), scale.at(value));
      // The square root makes the area follow the size, not the radius: with a largest size of 100
      // and a `most` of 30, a size of 25 gets a radius of 15, which is a quarter of the area.
      const r = most * Math.sqrt(Math.abs(series.sizes?.[i] ?? 1) / largest);
      const { attributes, defs } = brush.look(fillAt(chart, group, series, i), series.line, {
        x: cx - r,
        y: cy - r,
        w: 2 * r,
        h: 2 * r,
      });
      const isInside = labelAt(series, i)?.pos === 'ctr';
      label(painter, series, i, cx + (isInside ? 0 : r + 4), cy, isInside ? 'middle' : 'start');
      // `attributes` come last, so an opacity that the brush sets wins over 0.75.
      return [...defs, s('circle', { cx, cy, r, 'fill-opacity': 0.75, ...attributes })];
    }),
  );
}

/* --------------------------------------------------------------- axes' titles */

type Ax = NonNullable<ChartRecord['ax']>;

/** Which side of the plot an axis' title stands at. */
const titleSides = ({ c, v, c2, v2 }: Ax, across: boolean) =>
  ({ left: across ? c : v, bottom: across ? v : c, right: across ? c2 : v2, top: across ? v2 : undefined }) as const;

function titleRoom(ax: Ax, words: (axis: ChartAxis) => Words, across: boolean) {
  const room = { left: 0, bottom: 0, right: 0, top: 0 };
  for (const [side, axis] of Object.entries(titleSides(ax, across)) as [keyof typeof room, ChartAxis | undefined][]) {
    if (axis?.title && !axis.hidden) room[side] = words(axis).size * 1.6;
  }
  return room;
}

function axisTitles(
  brush: Brush,
  ax: Ax,
  room: Rect,
  plot: Rect,
  across: boolean,
  words: (axis: ChartAxis) => Words,
): SVGElement[] {
  const { left, bottom, right, top } = titleSides(ax, across);
  // The middle of the plot and not of the room, so that a title is centred on its axis.
  const [x, y] = [plot.x + plot.w / 2, plot.y + plot.h / 2];
  const title = (axis: ChartAxis | undefined, where: { x: number; y: number }, turn: number) => {
    if (!axis?.title || axis.hidden) return [];
    const own = words(axis);
    const text = shortened(axis.title.replace(/\s+/g, ' '), own, turn === 0 ? room.w : room.h);
    const turned = axis.titleHoriz ? 0 : turn;
    const layout = axis.titleLayout;
    const [dx, dy] = brush.shift(layout);
    // A place of its own is that of the upper left corner.
    const [long, high] = [widthOf(text, own) / 2, own.size * 0.6];
    // Half the text's extent leads from the corner to its middle: a text 80 long at size 10 adds
    // (40, 6), or (6, 40) when it is turned.
    const corner = turned === 0 ? [dx + long, dy + high] : [dx + high, dy + long];
    // With `moved`, the shift counts from the usual place; without it, a given x is that of the
    // corner. These x and y hide the outer ones, which the callers have already put into `where`.
    const [x = 0, y = 0] = layout?.x === undefined || layout.moved ? [where.x + dx, where.y + dy] : corner;
    return [write(text, own, { x, y, turn: turned })];
  };
  const half = (axis: ChartAxis | undefined) => (axis ? words(axis).size * 0.7 : 0);
  return [
    ...title(left, { x: room.x + half(left), y }, -90),
    ...title(right, { x: room.x + room.w - half(right), y }, 90),
    ...title(bottom, { x, y: room.y + room.h - half(bottom) }, 0),
    ...title(top, { x, y: room.y + half(top) }, 0),
  ];
}
