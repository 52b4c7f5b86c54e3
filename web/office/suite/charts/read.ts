/*
 * Turns the XML text of a chart into a plain `ChartRecord`, with `readChart` as the way in. It
 * makes one group for each known chart element in the plot area and puts the series of all groups
 * into one flat list, which groups and series refer to by index. The small readers return objects
 * that lack a key wherever the file is silent, so their results can be spread together without
 * overwriting anything with undefined. Names and colours are settled in a second pass, once all
 * series are in the list, and axes are matched to groups by their ids.
 */
import type { DrawingContext, Fill, Line, RunProps } from '../drawing/model.ts';
import { at, bool, desc, descAll, kid, kids, num, path } from '../drawing/read/elements.ts';
import { fillIn, line as readLine } from '../drawing/read/fills.ts';
import { parse } from '../drawing/read/parse.ts';
import { runProps, textBody } from '../drawing/read/text.ts';
import { t } from '../page/i18n.ts';
import type { XmlElement } from '../package/xml-tree.ts';
import { autoColor } from './colors.ts';
import {
  type ChartAxis,
  type ChartGroup,
  type ChartRecord,
  type ChartSeries,
  type DataLabels,
  type DataTable,
  FAINT,
  type GroupType,
  type Layout,
  type Marker,
  type Trend,
} from './model.ts';

/** More points than this are no chart that anybody could read, and would take the page's memory. */
const MAX_POINTS = 1_048_576;

/**
 * The keys also decide which children of the plot area count as chart groups at all.
 * Three-dimensional kinds are read as their flat counterparts, and a stock chart as lines, whose
 * high-low lines and up-down bars `groupOf` picks up.
 */
const GROUPS: Record<string, GroupType> = {
  barChart: 'bar',
  bar3DChart: 'bar',
  lineChart: 'line',
  line3DChart: 'line',
  stockChart: 'line',
  pieChart: 'pie',
  pie3DChart: 'pie',
  ofPieChart: 'pie',
  doughnutChart: 'doughnut',
  areaChart: 'area',
  area3DChart: 'area',
  surfaceChart: 'area',
  surface3DChart: 'area',
  scatterChart: 'scatter',
  bubbleChart: 'bubble',
  radarChart: 'radar',
};

const val = (element: XmlElement | null | undefined, name: string) => at(kid(element, name), 'val');
const number = (element: XmlElement | null | undefined, name: string) => num(kid(element, name), 'val');
/**
 * A missing element gives `otherwise`, but one that is there without a `val` counts as on, so
 * presence alone can switch something on.
 */
const flag = (element: XmlElement | null | undefined, name: string, otherwise = false) => {
  const found = kid(element, name);
  return found ? bool(at(found, 'val'), true) : otherwise;
};

/* -------------------------------------------------------------------- values */

const CACHES = ['multiLvlStrCache', 'strCache', 'numCache', 'strLit', 'numLit'];

/**
 * `texts` is ordered by point index, with null for a point that the file leaves out; an empty
 * string means a point that is there without a value.
 */
interface Values {
  texts: (string | null)[];
  format?: string;
  ref?: string;
}

/**
 * Serves names, categories, values and bubble sizes alike, since each holds either a reference
 * with a cache or literal values. The formula is kept as `ref`, but the texts come from what the
 * file has stored, not from the sheet.
 */
function valuesOf(element: XmlElement | null): Values {
  const cache = CACHES.map((name) => desc(element, name)).find(Boolean);
  const ref = desc(element, 'f')?.textContent?.trim();
  const shared = ref ? { ref } : {};
  // A series name may be a bare `v` without any cache around it; that becomes a list of one, and
  // an empty one becomes no texts.
  if (!cache) {
    const only = desc(element, 'v')?.textContent;
    return { texts: only ? [only] : [], ...shared };
  }
  const count = number(cache, 'ptCount') ?? 0;
  // Checked before the array is made, because the count comes from the file and would be allocated
  // in full. The error ends the reading of the whole chart.
  if (count > MAX_POINTS) throw new Error('The chart has too many points');
  const texts: (string | null)[] = Array.from({ length: Math.max(0, count) }, () => null);
  // Categories in several levels keep their points one element deeper, and just one level is taken
  // from them.
  const points = kids(cache.localName === 'multiLvlStrCache' ? kid(cache, 'lvl') : cache, 'pt');
  for (const point of points) {
    const place = num(point, 'idx', 0);
    // Points are placed by their own index, not by their order: a count of 3 with points 0 and 2
    // gives a text, null, a text. An index beyond the count makes the list longer, so it needs the
    // upper bound too.
    if (place >= 0 && place < MAX_POINTS) texts[place] = kid(point, 'v')?.textContent ?? '';
  }
  const format = kid(cache, 'formatCode')?.textContent;
  // `Array.from` visits the holes that an index beyond the end leaves behind, and turns them into
  // null; `map` would skip them.
  return { texts: Array.from(texts, (text) => text ?? null), ...(format && { format }), ...shared };
}

/**
 * Blank text needs its own check, since `Number('')` is 0 and a gap would be drawn as a zero.
 * Words such as "#N/A" become null as well.
 */
const numbersOf = ({ texts }: Values) =>
  texts.map((text) => (text === null || text.trim() === '' || Number.isNaN(Number(text)) ? null : Number(text)));

/* --------------------------------------------------------------------- looks */

/** A line that names no colour is drawn in the one that the chart gives it: `automatic`, or the painter's own. */
function spaceProps(
  element: XmlElement | null | undefined,
  context: DrawingContext,
  automatic?: string,
): { fill?: Fill; line?: Line } {
  const spPr = kid(element, 'spPr');
  if (!spPr) return {};
  const ln = kid(spPr, 'ln');
  const base = automatic === undefined ? undefined : { c: automatic, w: 2.25, dash: 'solid' };
  // With `automatic`, an `ln` that gives only a width still becomes a line, on top of `base`.
  // Without it, an `ln` that names no fill yields no line, which leaves the choice to whoever
  // draws it.
  const [fill, line] = [fillIn(spPr, context), fillIn(ln, context) || base ? readLine(ln, context, base) : undefined];
  return { ...(fill && { fill }), ...(ln && line && { line }) };
}

/** The first text properties of a part of the chart. */
function fontOf(element: XmlElement | null | undefined, context: DrawingContext): { font?: RunProps } {
  // Text properties of the part itself come first; a title with rich text keeps them inside that
  // text instead.
  const props = desc(kid(element, 'txPr') ?? path(element, 'tx', 'rich'), 'defRPr');
  return props ? { font: runProps(props, context) } : {};
}

function layoutOf(element: XmlElement | null | undefined): Layout | undefined {
  const manual = path(element, 'layout', 'manualLayout');
  if (!manual) return undefined;
  const side = (name: 'x' | 'y' | 'w' | 'h') => {
    const value = number(manual, name);
    return value === undefined ? {} : { [name]: value };
  };
  // `moved` is set when neither mode is "edge": x and y are then offsets from the automatic place
  // rather than positions in the chart. One "edge" is enough to leave it out.
  return {
    ...side('x'),
    ...side('y'),
    ...side('w'),
    ...side('h'),
    inner: val(manual, 'layoutTarget') === 'inner',
    ...(val(manual, 'xMode') !== 'edge' && val(manual, 'yMode') !== 'edge' && { moved: true }),
  };
}

/**
 * Rich text wins, one line for each paragraph; if it is empty after trimming, the first cached
 * text of the referenced cell is used. The inner `t` is an XML element and hides the imported
 * translation function.
 */
const textsOf = (element: XmlElement | null) =>
  kids(path(element, 'tx', 'rich'), 'p')
    .map((p) =>
      descAll(p, 't')
        .map((t) => t.textContent ?? '')
        .join(''),
    )
    .join('\n')
    .trim() ||
  (valuesOf(path(element, 'tx', 'strRef')).texts[0] ?? '');

function markerOf(element: XmlElement | null, context: DrawingContext): Marker | undefined {
  if (!element) return undefined;
  const [sym, size] = [val(element, 'symbol'), number(element, 'size')];
  return { ...(sym && { sym }), ...(size !== undefined && { size }), ...spaceProps(element, context) };
}

/** A label's own words. What the point shows stands in them by the name of its kind. */
function ownWords(element: XmlElement): string {
  // A field gives its type in brackets, such as "[VALUE]", instead of the text stored in it, so
  // that the actual value can be put in later.
  const pieces = (paragraph: XmlElement) =>
    kids(paragraph).map((run) =>
      run.localName === 'fld' ? `[${at(run, 'type')}]` : (kid(run, 't')?.textContent ?? ''),
    );
  return kids(path(element, 'tx', 'rich'), 'p')
    .map((paragraph) => pieces(paragraph).join(''))
    .join('\n');
}

/**
 * Undefined means that no label is shown: there is no element, it is marked as deleted, or none of
 * the four parts is switched on. `seriesOf` relies on this for whole series and for single points.
 */
function labelsOf(element: XmlElement | null, context: DrawingContext): DataLabels | undefined {
  if (!element || flag(element, 'delete')) return undefined;
  const shown = {
    showVal: flag(element, 'showVal'),
    showPercent: flag(element, 'showPercent'),
    showCat: flag(element, 'showCatName'),
    showSer: flag(element, 'showSerName'),
  };
  if (!Object.values(shown).some(Boolean)) return undefined;
  const [pos, separator] = [val(element, 'dLblPos'), kid(element, 'separator')?.textContent];
  const numFmt = kid(element, 'numFmt');
  // A format linked to the source is left out, so that the cells' own format can apply; without
  // the attribute it counts as not linked.
  const format = numFmt && !bool(at(numFmt, 'sourceLinked'), false) ? at(numFmt, 'formatCode') : null;
  const text = ownWords(element);
  const layout = layoutOf(element);
  return {
    ...shown,
    ...(layout && { layout }),
    ...(text && { text }),
    ...(pos && { pos }),
    ...(separator && { separator }),
    ...(format && { format }),
    ...fontOf(element, context),
  };
}

/* -------------------------------------------------------------------- series */

const TREND_TYPES = ['linear', 'exp', 'log', 'poly', 'power', 'movingAvg'] as const;

function trendOf(element: XmlElement, context: DrawingContext): Trend {
  const label = kid(element, 'trendlineLbl');
  const [name, format] = [kid(element, 'name')?.textContent, at(kid(label, 'numFmt'), 'formatCode')];
  const [equation, rSquared] = [flag(element, 'dispEq'), flag(element, 'dispRSqr')];
  const numbers = {
    order: number(element, 'order'),
    period: number(element, 'period'),
    forward: number(element, 'forward'),
    backward: number(element, 'backward'),
    intercept: number(element, 'intercept'),
  };
  // Black is only the base for an `ln` that names no colour; a trendline without any `ln` gets no
  // `line` here.
  const { line } = spaceProps(element, context, '#000000');
  const layout = layoutOf(label);
  const lbl = {
    equation,
    rSquared,
    ...(format && { format }),
    ...fontOf(label, context),
    ...(layout && { layout }),
  };
  // An unknown type falls back to "linear". The label is kept only if it has the equation or R² to
  // show, even when the file gives it a font or a layout.
  return {
    type: TREND_TYPES.find((type) => type === val(element, 'trendlineType')) ?? 'linear',
    ...(name && { name }),
    ...(Object.fromEntries(Object.entries(numbers).filter(([, value]) => value !== undefined)) as Partial<Trend>),
    ...(line && { line }),
    ...((equation || rSquared) && { lbl }),
  };
}

function tableOf(element: XmlElement, context: DrawingContext): DataTable {
  const { line } = spaceProps(element, context);
  return {
    rows: flag(element, 'showHorzBorder'),
    columns: flag(element, 'showVertBorder'),
    outline: flag(element, 'showOutline'),
    keys: flag(element, 'showKeys'),
    ...(line && { line }),
    ...fontOf(element, context),
  };
}

/**
 * Reads one `ser` element. `groupLabels` is what the series falls back on for labels, and
 * `automatic` the colour for a line that names none; index, group and final colour are completed
 * by `readChart`.
 */
function seriesOf(
  element: XmlElement,
  type: GroupType,
  groupLabels: XmlElement | null,
  context: DrawingContext,
  automatic: string,
): ChartSeries {
  // Scatter and bubble charts use `xVal` and `yVal` where the others have `cat` and `val`; from
  // here on both pairs are handled as one.
  const [names, cats, vals] = [
    valuesOf(kid(element, 'tx')),
    valuesOf(kid(element, 'cat') ?? kid(element, 'xVal')),
    valuesOf(kid(element, 'val') ?? kid(element, 'yVal')),
  ];
  const sizes = kid(element, 'bubbleSize') && valuesOf(kid(element, 'bubbleSize'));
  const own = kid(element, 'dLbls');
  // Labels of the series replace those of the group as a whole and are not merged with them. A
  // series that deletes its labels thus stays without any, although the group has some.
  const [lbl, marker] = [labelsOf(own ?? groupLabels, context), markerOf(kid(element, 'marker'), context)];
  const points: NonNullable<ChartSeries['points']> = {};
  // Must run before the single labels are read: this loop writes whole entries of `points`, and
  // the next one adds `lbl` to them.
  for (const point of kids(element, 'dPt')) {
    const away = number(point, 'explosion');
    points[number(point, 'idx') ?? 0] = { ...spaceProps(point, context), ...(away !== undefined && { out: away }) };
  }
  for (const label of kids(own, 'dLbl')) {
    const [i, single] = [number(label, 'idx') ?? 0, labelsOf(label, context)];
    // The font of a single label is laid over that of the series, so a label that sets only bold
    // keeps the size and colour given for all.
    if (single) points[i] = { ...points[i], lbl: { ...single, font: { ...lbl?.font, ...single.font } } };
  }
  const out = number(element, 'explosion');
  // Deleted single labels are lost in `labelsOf`, which returns undefined for them, so their
  // indexes are listed apart; otherwise nothing would tell them from points that follow the
  // series.
  const unlabelled = kids(own, 'dLbl')
    .filter((label) => flag(label, 'delete'))
    .map((label) => number(label, 'idx') ?? 0);
  const trends = kids(element, 'trendline').map((trend) => trendOf(trend, context));
  const isXy = type === 'scatter' || type === 'bubble';
  const isLine = type === 'line' || type === 'scatter' || type === 'radar';
  // Only kinds drawn as lines pass the automatic colour. For bars, areas and slices the line is an
  // outline, which should not take on the colour of the series.
  const { fill, line } = spaceProps(element, context, isLine ? automatic : undefined);
  return {
    name: names.texts[0] ?? '',
    vals: numbersOf(vals),
    idx: number(element, 'idx') ?? 0,
    ...(fill && { fill }),
    ...(line && { line }),
    ...(marker && { marker }),
    ...(lbl && { lbl }),
    ...(isXy && cats.texts.length > 0 && { xs: xValues(cats) }),
    ...(sizes && { sizes: numbersOf(sizes) }),
    ...(flag(element, 'smooth') && { smooth: true }),
    ...(Object.keys(points).length > 0 && { points }),
    ...(out !== undefined && { out }),
    ...(unlabelled.length > 0 && { unlabelled }),
    ...(trends.length > 0 && { trends }),
    ...(vals.format && { format: vals.format }),
    refs: {
      ...(names.ref && { name: names.ref }),
      ...(vals.ref && { vals: vals.ref }),
      ...(cats.ref && { cats: cats.ref }),
      ...(sizes?.ref && { sizes: sizes.ref }),
    },
  };
}

/** Points whose x values are words stand one after the other. */
function xValues(values: Values): (number | null)[] {
  const numbers = numbersOf(values);
  // One number is enough to keep them all as numbers, with null for the words between: "3", "x"
  // gives 3, null. "Jan", "Feb" gives 1, 2.
  return numbers.some((value) => value !== null) ? numbers : values.texts.map((_, i) => i + 1);
}

function groupOf(element: XmlElement, type: GroupType, context: DrawingContext): ChartGroup {
  const grouping = val(element, 'grouping') as ChartGroup['grouping'] | null;
  const upDown = kid(element, 'upDownBars');
  const bars = (name: string) => fillIn(path(upDown, name, 'spPr'), context);
  // Only the gap of bars and the hole of a doughnut have defaults here; the rest stay undefined
  // and are filtered out below.
  const numbers = {
    gap: number(element, 'gapWidth') ?? (type === 'bar' ? 150 : undefined),
    overlap: number(element, 'overlap'),
    firstAng: number(element, 'firstSliceAng'),
    hole: number(element, 'holeSize') ?? (type === 'doughnut' ? 50 : undefined),
    bubbleScale: number(element, 'bubbleScale'),
  };
  const texts = { radarStyle: val(element, 'radarStyle'), scatterStyle: val(element, 'scatterStyle') };
  const given = Object.entries({ ...numbers, ...texts }).filter(([, value]) => value !== undefined && value !== null);
  // `si` starts empty and is filled by `readChart` as it adds the series. `vary` is set only if
  // the file has the element, so "off" can be told from "not said".
  return {
    si: [],
    type,
    ...(type === 'bar' && { dir: val(element, 'barDir') === 'bar' ? 'bar' : 'col' }),
    ...(grouping && { grouping }),
    ...(Object.fromEntries(given) as Partial<ChartGroup>),
    ...(kid(element, 'varyColors') && { vary: flag(element, 'varyColors') }),
    ...(kid(element, 'hiLowLines') && { hiLow: true }),
    ...(upDown && {
      upDown: {
        up: bars('upBars'),
        down: bars('downBars'),
        gap: number(upDown, 'gapWidth') ?? 150,
      } as ChartGroup['upDown'],
    }),
  };
}

/* ---------------------------------------------------------------------- axes */

function axisOf(element: XmlElement, context: DrawingContext): ChartAxis {
  const scaling = kid(element, 'scaling');
  const [title, numFmt] = [kid(element, 'title'), kid(element, 'numFmt')];
  // A number in `crossesAt` goes before the word in `crosses`. Words other than "min" and "max",
  // such as "autoZero", find no entry and leave the key out.
  const crosses = number(element, 'crossesAt') ?? ({ min: 'min', max: 'max' } as const)[val(element, 'crosses') ?? ''];
  // `rot` counts in 60,000ths of a degree: -2700000 gives a `turned` of -45. A rotation of 0
  // becomes undefined through `||` and is dropped like a missing one.
  const numbers = {
    min: number(scaling, 'min'),
    max: number(scaling, 'max'),
    log: number(scaling, 'logBase'),
    major: number(element, 'majorUnit'),
    minor: number(element, 'minorUnit'),
    crosses,
    turned: (num(path(element, 'txPr', 'bodyPr'), 'rot') ?? 0) / 60_000 || undefined,
  };
  const grid = (name: string) => {
    const lines = kid(element, name);
    const ln = path(lines, 'spPr', 'ln');
    const line = ln ? readLine(ln, context, FAINT) : undefined;
    // An empty object still means that gridlines are there, only without a look of their own;
    // undefined means there are none.
    return lines ? { ...(line && { line }) } : undefined;
  };
  const [major, minor] = [grid('majorGridlines'), grid('minorGridlines')];
  const { line } = spaceProps(element, context);
  // An axis without `numFmt` counts as linked, and so gets no `format`.
  const linked = !numFmt || bool(at(numFmt, 'sourceLinked'), false);
  const text = title ? textsOf(title) : '';
  const titleLayout = layoutOf(title);
  // The title's font goes along only with a title that has text. `titleHoriz` needs a rotation of
  // exactly 0, because a missing one is not the same as an upright title. A deleted axis is still
  // read in full and merely marked as hidden.
  return {
    ...(Object.fromEntries(Object.entries(numbers).filter(([, value]) => value !== undefined)) as Partial<ChartAxis>),
    ...(major && { grid: major }),
    ...(minor && { minorGrid: minor }),
    ...(text && { title: text, titleFont: fontOf(title, context).font ?? {} }),
    ...(titleLayout && { titleLayout }),
    ...(num(desc(title, 'bodyPr'), 'rot') === 0 && { titleHoriz: true }),
    ...(flag(element, 'delete') && { hidden: true }),
    ...(val(scaling, 'orientation') === 'maxMin' && { reverse: true }),
    ...(!linked && { format: at(numFmt, 'formatCode') ?? 'General' }),
    labels: (val(element, 'tickLblPos') ?? 'nextTo') as NonNullable<ChartAxis['labels']>,
    tick: val(element, 'majorTickMark') ?? 'cross',
    ...(line && { line }),
    ...fontOf(element, context),
    ...(element.localName === 'dateAx' && { date: true }),
  };
}

const AXES = new Set(['catAx', 'valAx', 'dateAx', 'serAx']);

interface Axes {
  c: XmlElement;
  v: XmlElement;
}

/** The two axes of a group: of categories or x values, and of values. */
function axesOf(group: XmlElement, byId: ReadonlyMap<string, XmlElement>): Axes | null {
  // An id without a matching axis disappears here, so a group with fewer than two known axes, such
  // as a pie, ends up with null.
  const own = kids(group, 'axId').flatMap((id) => byId.get(at(id, 'val') ?? '') ?? []);
  const [c, v] = own;
  if (!c || !v) return null;
  // The ids may stand in either order, so a value axis that comes first is swapped with the other.
  // If both are value axes, as in a scatter chart, the order of the file holds: x, then y.
  return c.localName === 'valAx' && v.localName !== 'valAx' ? { c: v, v: c } : { c, v };
}

/* --------------------------------------------------------------------- chart */

/** What the dialog calls a chart, by its first group. */
export function kindOf(
  { type, dir, grouping = 'clustered', radarStyle }: ChartGroup,
  first: ChartSeries | undefined,
): string {
  // Only bars and areas carry the suffix: horizontal bars with "percentStacked" become "barPct",
  // while stacked lines are still "line" or "lineMarkers".
  const suffix = grouping === 'percentStacked' ? 'Pct' : grouping === 'stacked' ? 'Stacked' : '';
  if (type === 'bar') return (dir ?? 'col') + suffix;
  if (type === 'area') return `area${suffix}`;
  if (type === 'line') return first?.marker?.sym === 'none' ? 'line' : 'lineMarkers';
  return type === 'radar' && radarStyle === 'filled' ? 'radarFilled' : type;
}

/** The text of a chart's part as a record; null for one without a plot. */
export function readChart(text: string, context: DrawingContext = {}): ChartRecord | null {
  const root = parse(text);
  const chart = kid(root, 'chart') ?? desc(root, 'chart');
  const plot = kid(chart, 'plotArea');
  // `Object.hasOwn` keeps a name such as "constructor" from matching what every object inherits.
  // The order of this list is that of `groups`, and the loops below rely on equal indexes.
  const elements = kids(plot).filter(({ localName }) => Object.hasOwn(GROUPS, localName));
  if (!plot || elements.length === 0) return null;

  const byId = new Map(
    kids(plot)
      .filter(({ localName }) => AXES.has(localName))
      .map((axis) => [val(axis, 'axId') ?? '', axis]),
  );
  const style = number(root, 'style') ?? number(desc(root, 'AlternateContent'), 'style');
  // Automatic colours depend on the number of series in the whole chart, so they are counted
  // before the first one is read.
  const count = elements.flatMap((element) => kids(element, 'ser')).length;
  const series: ChartSeries[] = [];
  const groups = elements.map((element, g): ChartGroup => {
    const type = GROUPS[element.localName] ?? 'bar';
    const group = groupOf(element, type, context);
    for (const one of kids(element, 'ser')) {
      // Has to come before the push below, while the length is still the index of the coming
      // series. Two bar series and one line give `si` of 0, 1 and then 2.
      group.si.push(series.length);
      const automatic = autoColor(number(one, 'idx') ?? 0, count, style, context.theme);
      series.push({ ...seriesOf(one, type, kid(element, 'dLbls'), context, automatic), g, was: series.length });
    }
    return group;
  });
  const first = elements.map((element) => axesOf(element, byId)).find(Boolean) ?? null;
  // Axes are compared as elements, which works because `byId` hands out the same node for the same
  // id. Groups that share the first value axis therefore never count as a second pair.
  const second = elements.map((element) => axesOf(element, byId)).find((axes) => axes && axes.v !== first?.v);
  elements.forEach((element, g) => {
    const own = axesOf(element, byId);
    const group = groups[g];
    if (group && own && first && own.v !== first.v) group.second = true;
  });

  // Runs once the list is complete. The title further down also uses the names filled in here.
  series.forEach((one, i) => {
    one.name ||= t('Series {0}', i + 1);
    // The first look with a plain colour decides, the fill before the line. A fill without a `c`
    // of its own is passed over, and so is a line that is switched off.
    const solid = [one.fill, one.line?.t === 'none' ? undefined : one.line].find((look) => look && 'c' in look);
    one.color = solid && 'c' in solid ? solid.c : autoColor(one.idx ?? i, series.length, style, context.theme);
    const group = groups[one.g ?? 0];
    // Only series of later groups are overlays. A line switched off leaves the markers, and the
    // marker symbol "none" leaves the line.
    if ((one.g ?? 0) > 0 && group)
      one.overlay = one.line?.t === 'none' ? 'markers' : one.marker?.sym === 'none' ? 'line' : 'lineMarkers';
  });

  // All series share one list of categories, the longest that any of them has; among equally long
  // ones the first is kept.
  const catValues = elements
    .flatMap((element) => kids(element, 'ser'))
    .map((one) => valuesOf(kid(one, 'cat') ?? kid(one, 'xVal')))
    .reduce<Values>((longest, one) => (one.texts.length > longest.texts.length ? one : longest), { texts: [] });
  const length = Math.max(0, ...series.map(({ vals }) => vals.length));
  // Covers the longest series too: three values without categories get "1", "2", "3", while three
  // values with two categories get an empty third one.
  const cats = Array.from({ length: Math.max(length, catValues.texts.length) }, (_, i) =>
    catValues.texts.length > 0 ? (catValues.texts[i] ?? '') : String(i + 1),
  );

  const kind = kindOf(groups[0] ?? { si: [], type: 'bar' }, series[0]);
  const [title, legend] = [kid(chart, 'title'), kid(chart, 'legend')];
  // An entry without an index is dropped rather than read as 0, which would hide the first series
  // from the legend.
  const unlisted = kids(legend, 'legendEntry')
    .filter((entry) => flag(entry, 'delete'))
    .flatMap((entry) => number(entry, 'idx') ?? []);
  // A title element without text shows the name of the series if there is just one; with several,
  // the title stays empty.
  const shownTitle = title ? textsOf(title) || (series.length === 1 ? (series[0]?.name ?? '') : '') : '';
  const rich = path(title, 'tx', 'rich');
  const round = kind === 'pie' || kind === 'doughnut';
  const ax: NonNullable<ChartRecord['ax']> = {};
  if (first) Object.assign(ax, { c: axisOf(first.c, context), v: axisOf(first.v, context) });
  if (second) Object.assign(ax, { c2: axisOf(second.c, context), v2: axisOf(second.v, context) });
  for (const [own, axes] of [
    [ax.v, first],
    [ax.v2, second],
  ] as const) {
    // `crossBetween` is stored on the value axis but says where categories stand: between the
    // marks unless it is "midCat", so also when it is missing.
    if (own && axes) own.between = val(axes.v, 'crossBetween') !== 'midCat';
  }
  const frame = spaceProps(root, context);
  const area = spaceProps(plot, context);
  // `sz` is in hundredths of a point, so 1200 becomes an `fsz` of 12; without one the size is 10.
  const size = num(desc(root, 'defRPr'), 'sz');
  const table = kid(plot, 'dTable');
  const [titleLayout, legendLayout, plotLayout] = [layoutOf(title), layoutOf(legend), layoutOf(plot)];

  return {
    v: 2,
    kind,
    title: shownTitle,
    ...(rich && { titleTx: textBody(rich, context) }),
    ...(title && { titleFont: { ...fontOf(title, context).font, ...firstRun(rich, context) } }),
    ...(flag(title, 'overlay') && { titleOver: true }),
    legend: legend ? ((val(legend, 'legendPos') ?? 'r') as NonNullable<ChartRecord['legend']>) : 'none',
    ...(legend && { legendFont: fontOf(legend, context).font ?? {} }),
    gridY: Boolean(ax.v?.grid),
    labels: series.some(({ lbl }) => lbl !== undefined),
    cats,
    ...(catValues.format && { catFormat: catValues.format }),
    series,
    ...(round && { pieColors: cats.map((_, i) => sliceColor(series[0], i, cats.length, style, context)) }),
    fsz: size === undefined ? 10 : size / 100,
    ...fontOf(root, context),
    groups,
    ax,
    ...(style !== undefined && { style }),
    ...frame,
    ...(area.fill && { plotFill: area.fill }),
    ...(area.line && { plotLine: area.line }),
    ...(titleLayout && { titleLayout }),
    ...(legendLayout && { legendLayout }),
    ...(unlisted.length > 0 && { unlisted }),
    ...(plotLayout && { plotLayout }),
    ...(table && { dataTable: tableOf(table, context) }),
    // The schema says zero, but files of 2007 and of what imitates them leave it out where there are gaps.
    blanks: (val(chart, 'dispBlanksAs') ?? 'gap') as NonNullable<ChartRecord['blanks']>,
    date1904: flag(root, 'date1904'),
  };
}

/**
 * Properties of the first run, which `readChart` lays over the paragraph defaults from `fontOf`,
 * since what a run sets itself goes first.
 */
const firstRun = (rich: XmlElement | null, context: DrawingContext): RunProps => {
  const props = desc(rich, 'rPr');
  return props ? runProps(props, context) : {};
};

function sliceColor(
  one: ChartSeries | undefined,
  i: number,
  count: number,
  style: number | undefined,
  context: DrawingContext,
): string {
  // Only a solid fill set on the point itself is taken over as the slice's colour; any other slice
  // gets the automatic one for its place among `count` slices.
  const fill = one?.points?.[i]?.fill;
  return fill?.t === 'solid' ? fill.c : autoColor(i, count, style, context.theme);
}
