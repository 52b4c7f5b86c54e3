/*
 * Builds a chart record from the flat run of records in a chart's stream. partsOf first nests them
 * into a tree, and the other functions look up the parts they know in it by number. readXlsChart
 * makes the groups before the series, because each series enters its index into its group and
 * takes from it what it doesn't say itself. The series carry references to cells; their values and
 * the categories are left empty here.
 */
import type { ChartAxis, ChartGroup, ChartRecord, ChartSeries, DataLabels } from '../../../suite/charts/model.ts';
import { kindOf } from '../../../suite/charts/read.ts';
import type { Fill, Line } from '../../../suite/drawing/model.ts';
import { t } from '../../../suite/page/i18n.ts';
import { charsAt, f64, u16, u32, u8, type XlsRecord } from './records.ts';

/** A record with those between the marks that follow it. */
interface Part {
  id: number;
  data: DataView;
  parts: Part[];
}

const BEGIN = 0x1033;
const END = 0x1034;
const CHART = 0x1002;
const SERIES = 0x1003;
const FORMAT = 0x1006;
const LINE = 0x1007;
const MARKER = 0x1009;
const AREA = 0x100a;
const SLICE = 0x100b;
const LABELS = 0x100c;
const SERIES_TEXT = 0x100d;
const GROUP = 0x1014;
const LEGEND = 0x1015;
const AXIS = 0x101d;
const TICKS = 0x101e;
const VALUES = 0x101f;
const CATEGORIES = 0x1020;
const AXIS_LINE = 0x1021;
const TEXT = 0x1025;
const LINK = 0x1027;
const FRAME = 0x1032;
const PLOT = 0x1035;
const AXES = 0x1041;
const GROUP_OF_SERIES = 0x1045;
const SOURCE = 0x1051;
const SMOOTH = 0x105d;

/**
 * Nests the records by a stack of open parts. BEGIN opens the record just before it and END closes
 * it, so SERIES, BEGIN, SOURCE, END gives a SERIES with one SOURCE inside. The root is never
 * closed: an END too many is stored as an ordinary part.
 */
function partsOf(records: Iterable<XlsRecord>): Part[] {
  const root: Part = { id: 0, data: new DataView(new ArrayBuffer(0)), parts: [] };
  const open = [root];
  for (const { id, data } of records) {
    const parent = open.at(-1) ?? root;
    const last = parent.parts.at(-1);
    // With no record before it, BEGIN opens the parent once more, so that its END doesn't close
    // the parent too early.
    if (id === BEGIN) open.push(last ?? parent);
    else if (id === END && open.length > 1) open.pop();
    else parent.parts.push({ id, data, parts: [] });
  }
  return root.parts;
}

const kids = (part: Part | undefined, id: number): Part[] => part?.parts.filter((kid) => kid.id === id) ?? [];
const kid = (part: Part | undefined, id: number): Part | undefined => part?.parts.find((one) => one.id === id);
/**
 * Goes through all depths in the order of the file, and into matches as well; kids and kid see
 * only the direct parts.
 */
function* all(part: Part | undefined, id: number): Generator<Part> {
  for (const one of part?.parts ?? []) {
    if (one.id === id) yield one;
    yield* all(one, id);
  }
}

/* -------------------------------------------------------------------- looks */

const DASHES = ['solid', 'dash', 'sysDot', 'dashDot', 'lgDashDotDot', 'none'];
/**
 * Looked up by the stored number plus 1, as the thinnest line is -1: -1 gives 0.25, 0 gives 0.75
 * and 2 gives 2.25. The number must therefore be read as signed.
 */
const WIDTHS = [0.25, 0.75, 1.5, 2.25];
/**
 * The place in the list is the number in the file. Numbers 6 and 7 both become a dash.
 */
const MARKERS = ['none', 'square', 'diamond', 'triangle', 'x', 'star', 'dash', 'dash', 'circle', 'plus'];

/**
 * Three bytes from the given place, each padded to two digits: 255, 10, 0 gives #FF0A00. Without
 * the padding the 10 would shorten the colour to five digits.
 */
const rgb = (data: DataView, at: number): string =>
  `#${[0, 1, 2]
    .map((i) =>
      u8(data, at + i)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`.toUpperCase();

/** Undefined for one that the program chooses itself. */
function lineOf(part: Part | undefined): Line | undefined {
  const record = kid(part, LINE);
  if (!record || u16(record.data, 8) & 1) return undefined;
  const { data } = record;
  const dash = DASHES[u16(data, 4)] ?? 'solid';
  const w = WIDTHS[data.getInt16(6, true) + 1] ?? 0.75;
  return dash === 'none' ? { t: 'none', w } : { c: rgb(data, 0), w, dash };
}

/**
 * Undefined means that the program chooses the fill, which differs from a fill of "none". Any
 * pattern other than 0 becomes a solid fill in the first colour.
 */
function fillOf(part: Part | undefined): Fill | undefined {
  const record = kid(part, AREA);
  if (!record || u16(record.data, 10) & 1) return undefined;
  return u16(record.data, 8) === 0 ? { t: 'none' } : { t: 'solid', c: rgb(record.data, 0), a: 1 };
}

function labelsOf(part: Part | undefined): DataLabels | undefined {
  // Bits 2 and 4 both ask for percentages, and 4 together with 0x10 for categories, so 4 alone
  // shows both. Without a LABELS record the view is empty, so u16 must not throw when reading past
  // the end.
  const flags = u16(kid(part, LABELS)?.data ?? new DataView(new ArrayBuffer(0)), 0);
  const labels = {
    ...(flags & 1 && { showVal: true }),
    ...(flags & 6 && { showPercent: true }),
    ...(flags & 0x14 && { showCat: true }),
    ...(flags & 0x40 && { showSer: true }),
  };
  return Object.keys(labels).length > 0 ? labels : undefined;
}

/**
 * Gives an empty string if there is no text, which callers take as having no name or title.
 */
function textOf(part: Part | undefined): string {
  const data = kid(part, SERIES_TEXT)?.data;
  return data ? charsAt(data, 4, u8(data, 2), u8(data, 3)) : '';
}

/* ------------------------------------------------------------------- series */

const ROLES = ['name', 'vals', 'cats', 'sizes'] as const;

/**
 * What a chart needs from outside its own stream. Both may give undefined: a series then has no
 * reference for that role, or no automatic colour.
 */
export interface ChartSurroundings {
  /** The cells that a formula of the file names; none for one that does more than that. */
  reference: (tokens: DataView) => string | undefined;
  /** A colour of the file's palette. */
  color: (number: number) => string | undefined;
}

function seriesOf(
  part: Part,
  i: number,
  type: ChartGroup['type'],
  usual: Part | undefined,
  { reference, color }: ChartSurroundings,
): ChartSeries {
  const refs: NonNullable<ChartSeries['refs']> = {};
  for (const { data } of kids(part, SOURCE)) {
    // The first byte says what the source is for, as a place in ROLES. Only sources whose second
    // byte is 2 are looked up as references.
    const role = ROLES[u8(data, 0)];
    const text = role && u8(data, 1) === 2 ? reference(data) : undefined;
    if (role && text !== undefined) refs[role] = text;
  }
  const formats = kids(part, FORMAT);
  // The format numbered 0xffff is for the whole series, and others are for the point of that
  // number. In the merged parts below, those of the series come before those of its group; kid
  // takes the first match, so the series wins.
  const whole = formats.find(({ data }) => u16(data, 0) === 0xffff);
  // What the series doesn't say itself, its group does.
  const own = { ...part, parts: [...(whole?.parts ?? []), ...(usual?.parts ?? [])] };
  // Decides whether the line or the fill carries the main colour, and which row of the palette is
  // used. The third series (i = 2) gets colour 34 as a line and 26 as a bar; the ninth starts its
  // row again.
  const isLine = type === 'line' || type === 'scatter' || type === 'radar';
  // What the old program chose itself, it took from these rows of the palette.
  const automatic = color((isLine ? 32 : 24) + (i % 8));
  const [line, fill, marker, away] = [lineOf(own), fillOf(own), kid(own, MARKER)?.data, kid(own, SLICE)];
  const labels = labelsOf(own);
  const isXy = type === 'scatter' || type === 'bubble';
  // Looks of single points, by point number. The format of the whole series is left out, and so
  // are those that set nothing.
  const points = formats.flatMap((format): [number, NonNullable<ChartSeries['points']>[number]][] => {
    const [at, look] = [u16(format.data, 0), { fill: fillOf(format), line: lineOf(format) }];
    const out = kid(format, SLICE);
    const given = {
      ...(look.fill && { fill: look.fill }),
      ...(look.line && { line: look.line }),
      ...(out && u16(out.data, 0) && { out: u16(out.data, 0) }),
    };
    return format === whole || Object.keys(given).length === 0 ? [] : [[at, given]];
  });
  const usualLine: Line | undefined = isLine && automatic ? { c: automatic, w: 1.5, dash: 'solid' } : undefined;
  // Pies and doughnuts get no automatic fill for the series, as their slices differ in colour;
  // readXlsChart lists those as pieColors.
  const usualFill: Fill | undefined =
    !isLine && automatic && type !== 'pie' && type !== 'doughnut' ? { t: 'solid', c: automatic, a: 1 } : undefined;
  // A fill or line of "none" has no colour, which is why the result below tests for 'c' before
  // using it.
  const inked = isLine ? (line ?? usualLine) : (fill ?? usualFill);
  return {
    name: textOf(part) || t('Series {0}', i + 1),
    vals: [],
    idx: i,
    refs,
    ...(inked && 'c' in inked && { color: inked.c }),
    ...((line ?? usualLine) && { line: line ?? usualLine }),
    ...((fill ?? usualFill) && { fill: fill ?? usualFill }),
    ...(marker &&
      !(u16(marker, 10) & 1) && { marker: { sym: MARKERS[u16(marker, 8)] ?? 'circle', size: u32(marker, 16) / 20 } }),
    ...(labels && { lbl: labels }),
    ...(away && u16(away.data, 0) && { out: u16(away.data, 0) }),
    ...(kid(own, SMOOTH) && u16(kid(own, SMOOTH)?.data ?? part.data, 0) & 1 && { smooth: true }),
    ...(isXy && { xs: [] }),
    ...(type === 'bubble' && { sizes: [] }),
    ...(points.length > 0 && { points: Object.fromEntries(points) }),
  };
}

/* ------------------------------------------------------------------- groups */

const stacking = (flags: number, all: number, share: number): ChartGroup['grouping'] =>
  flags & share ? 'percentStacked' : flags & all ? 'stacked' : undefined;

/** How the series of a group are drawn, by the record behind it. */
const KINDS: Record<number, (data: DataView) => Omit<ChartGroup, 'si'>> = {
  // Bit 1 lays the bars flat, 2 stacks them and 4 stacks them to 100%. With 2 and 4 both set,
  // stacking gives percentStacked, because it tests the share first.
  0x1017: (data) => {
    const flags = u16(data, 4);
    return {
      type: 'bar',
      dir: flags & 1 ? 'bar' : 'col',
      grouping: stacking(flags, 2, 4) ?? 'clustered',
      // The old sign says how far bars lie apart.
      overlap: 0 - data.getInt16(0, true),
      gap: data.getInt16(2, true),
    };
  },
  0x1018: (data) => ({ type: 'line', grouping: stacking(u16(data, 0), 1, 2) ?? 'standard', marker: true }),
  // Pie and doughnut are one record in the file; a hole of 0 makes it a pie.
  0x1019: (data) => {
    const hole = u16(data, 2);
    return { type: hole ? 'doughnut' : 'pie', firstAng: u16(data, 0), hole, vary: true };
  },
  0x101a: (data) => ({ type: 'area', grouping: stacking(u16(data, 0), 1, 2) ?? 'standard' }),
  0x101b: (data) =>
    u16(data, 4) & 1
      ? { type: 'bubble', bubbleScale: u16(data, 0) || 100 }
      : { type: 'scatter', scatterStyle: 'lineMarker' },
  0x103e: () => ({ type: 'radar', radarStyle: 'marker' }),
  0x103f: () => ({ type: 'area', grouping: 'standard' }),
  0x1040: () => ({ type: 'radar', radarStyle: 'filled' }),
};

/**
 * Takes the first part that KINDS knows. A group without one is drawn as clustered columns with a
 * gap of 150.
 */
function groupOf(part: Part): ChartGroup {
  const found = part.parts.find(({ id }) => KINDS[id]);
  const kind = found && KINDS[found.id]?.(found.data);
  return { si: [], ...(kind ?? { type: 'bar', dir: 'col', grouping: 'clustered', gap: 150 }) };
}

/* --------------------------------------------------------------------- axes */

const PLACES = ['none', 'low', 'high', 'nextTo'] as const;
const MARKS = ['none', 'in', 'out', 'cross'];

/**
 * An axis that the file lacks is returned as hidden. Otherwise its scale, lines, labels and ticks
 * are gathered from the parts, with the title found by the caller.
 */
function axisOf(part: Part | undefined, title: string): ChartAxis {
  if (!part) return { hidden: true };
  const [values, categories, ticks] = [VALUES, CATEGORIES, TICKS].map((id) => kid(part, id)?.data);
  const flags = values ? u16(values, 40) : 0xffff;
  // A set bit means that the program chooses this number itself, so the stored one is ignored. The
  // minimum, for example, is used only if bit 1 is clear.
  const given = (bit: number, at: number) => (values && !(flags & bit) ? f64(values, at) : undefined);
  const numbers = {
    min: given(1, 0),
    max: given(2, 8),
    major: given(4, 16),
    minor: given(8, 24),
    crosses: given(16, 32),
  };
  const axis: ChartAxis = Object.fromEntries(Object.entries(numbers).filter(([, value]) => value !== undefined));
  // Each line of the axis is followed by how it looks.
  for (const [i, line] of part.parts.entries()) {
    if (line.id !== AXIS_LINE) continue;
    // Only the one record after the line is passed on. Given all the parts, lineOf would find the
    // first LINE and give each line of the axis the same look.
    const look = lineOf({ ...part, parts: part.parts.slice(i + 1, i + 2) });
    const kind = u16(line.data, 0);
    if (kind === 0 && look) axis.line = look;
    // Grid lines are entered even without a look of their own, since their presence alone turns
    // them on; gridY is taken from that. The axis line is entered only with a look.
    if (kind === 1) axis.grid = { ...(look && { line: look }) };
    if (kind === 2) axis.minorGrid = { ...(look && { line: look }) };
  }
  // Crossing at the far end takes precedence over a number: 'max' is spread after the numbers and
  // replaces crosses.
  const isCrossed = values ? flags & 0x80 : u16(categories ?? part.data, 6) & 2;
  return {
    ...axis,
    ...(isCrossed && { crosses: 'max' }),
    ...(values && flags & 0x20 && { log: 10 }),
    ...(((values && flags & 0x40) || (categories && u16(categories, 6) & 4)) && { reverse: true }),
    ...(title && { title, titleFont: {} }),
    labels: ticks ? (PLACES[u8(ticks, 2)] ?? 'nextTo') : 'nextTo',
    tick: ticks ? (MARKS[u8(ticks, 0)] ?? 'out') : 'out',
  };
}

/**
 * Limits the list of slice colours, whose length comes from a count in the file.
 */
const MOST_SLICES = 1000;
const LEGEND_PLACES = ['b', 'tr', 't', 'r', 'l'] as const;

/** A chart from the records of its own stream; null for one without anything to show. */
export function readXlsChart(records: Iterable<XlsRecord>, surroundings: ChartSurroundings): ChartRecord | null {
  const chart = partsOf(records).find(({ id }) => id === CHART);
  // Groups are searched at all depths. This list and groups have the same order, and the series
  // and the second axes rely on that to get from one to the other.
  const groupParts = [...all(chart, GROUP)];
  if (!chart || groupParts.length === 0) return null;
  const groups = groupParts.map(groupOf);
  // Trends and error bars belong to other series, and to no group.
  const own = kids(chart, SERIES).filter((part) => kid(part, GROUP_OF_SERIES));
  const series = own.map((part, i): ChartSeries => {
    // A group number beyond the last is drawn with the last group: 5 becomes 1 if there are two
    // groups.
    const g = Math.min(u16(kid(part, GROUP_OF_SERIES)?.data ?? part.data, 0), groups.length - 1);
    const group = groups[g];
    group?.si.push(i);
    return { ...seriesOf(part, i, group?.type ?? 'bar', kid(groupParts[g], FORMAT), surroundings), g };
  });
  const kind = kindOf(groups[0] ?? { si: [], type: 'bar' }, series[0]);
  // Each slice has the next colour of the palette, if none of its own.
  const slices = Array.from({ length: Math.min(own[0] ? u16(own[0].data, 6) : 0, MOST_SLICES) }, (_, i) => {
    // The slice's own colour comes first, then the palette from 24 to 55, which starts again at
    // the 33rd slice, then grey.
    const look = series[0]?.points?.[i]?.fill;
    return (look && 'c' in look ? look.c : surroundings.color(24 + (i % 32))) ?? '#808080';
  });
  const texts = [...all(chart, TEXT)];
  // A text says in its LINK what it belongs to: 1 is the title of the chart, and 2 and 3 are the
  // titles of the value and category axes.
  const linked = (parts: readonly Part[], place: number) =>
    textOf(parts.find((text) => kids(text, LINK).some(({ data }) => u16(data, 0) === place)));
  const title = linked(texts, 1);
  const ax: NonNullable<ChartRecord['ax']> = {};
  // The first set of axes becomes c and v, the second c2 and v2.
  for (const [i, axes] of kids(chart, AXES).entries()) {
    const axis = (type: number, place: number) =>
      axisOf(
        kids(axes, AXIS).find(({ data }) => u16(data, 0) === type),
        linked(kids(axes, TEXT), place),
      );
    const [c, v] = [axis(0, 3), axis(1, 2)];
    const categories = kid(
      kids(axes, AXIS).find(({ data }) => u16(data, 0) === 0),
      CATEGORIES,
    );
    // Whether values cross between categories is stored with the category axis in the file but
    // with the value axis in the model. Without a CATEGORIES record it is false.
    v.between = categories ? (u16(categories.data, 6) & 1) !== 0 : false;
    Object.assign(ax, i === 0 ? { c, v } : { c2: c, v2: v });
    // Groups under later axes are marked as second. indexOf works here because all gives the same
    // Part objects as in groupParts.
    if (i > 0)
      for (const part of all(axes, GROUP)) Object.assign(groups[groupParts.indexOf(part)] ?? {}, { second: true });
  }
  const [legend] = all(chart, LEGEND);
  const frame = kid(chart, FRAME);
  const plot = kids(chart, AXES)[0];
  // The frame of the plot area is recognised by its place right after PLOT; any other record there
  // means that it has no fill of its own.
  const plotFrame = plot?.parts[plot.parts.findIndex(({ id }) => id === PLOT) + 1];
  const plotFill = plotFrame?.id === FRAME ? fillOf(plotFrame) : undefined;
  const [fill, line] = [fillOf(frame), lineOf(frame)];
  // A chart whose fill is left to the program becomes white, while one set to "none" stays without
  // a fill.
  return {
    v: 2,
    kind,
    title,
    legend: legend ? (LEGEND_PLACES[u8(legend.data, 16)] ?? 'r') : 'none',
    gridY: Boolean(ax.v?.grid),
    labels: series.some(({ lbl }) => lbl !== undefined),
    cats: [],
    series,
    fsz: 10,
    groups,
    ...((kind === 'pie' || kind === 'doughnut') && { pieColors: slices }),
    ...(Object.keys(ax).length > 0 && { ax }),
    fill: fill ?? { t: 'solid', c: '#FFFFFF', a: 1 },
    ...(line && { line }),
    ...(plotFill && { plotFill }),
    blanks: 'gap',
  };
}
