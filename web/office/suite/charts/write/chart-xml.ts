/*
 * Builds the XML text of a chart part from a chart record, reusing pieces of an older part where
 * the two still agree. `chartXml` parses the old text, compares the old and new records, and
 * decides from that whether groups and axes are kept with small changes or written anew. Either
 * way `seriesXml` writes the series, and it decides for each child element whether the old one
 * still holds. Children come out in the order that the DrawingML chart schema fixes, so calls
 * within a `tag` can't be swapped freely.
 */
import { equal } from '../../core/data.ts';
import type { Fill, Line, RunProps } from '../../drawing/model.ts';
import { kid, kids } from '../../drawing/read/elements.ts';
import { fillXml, lineXml } from '../../drawing/write/look.ts';
import { tag } from '../../drawing/write/markup.ts';
import { KNOWN_NS, NS } from '../../package/namespaces.ts';
import { parse, patch, placed } from '../../package/source-text.ts';
import { raw } from '../../package/standalone.ts';
import type { XmlElement } from '../../package/xml-tree.ts';
import type { ChartAxis, ChartGroup, ChartRecord, ChartSeries } from '../model.ts';
import { shownNumber } from '../paint/labels.ts';
import { alongAxis, type SeriesRefs } from './data-workbook.ts';

/**
 * `refs` takes a place in the new record's `series`, not a place within a group. `before` is
 * compared with the new record throughout; null means that nothing can count as the same.
 */
export interface ChartSource {
  /** The part that the chart was read from; null for a new one. */
  text: string | null;
  /** The chart as it was read. */
  before: ChartRecord | null;
  /** Where the lists of a series stand in the workbook behind the chart. */
  refs: (place: number) => SeriesRefs;
  /** The relationship to a workbook of the chart's own. */
  workbook?: string;
}

/**
 * Only undefined leaves the element out. 0 and false are settings of their own and still get
 * written, as a `firstSliceAng` of 0.
 */
const value = (name: string, val: string | number | boolean | undefined) =>
  val === undefined ? '' : tag(`c:${name}`, { val });
/**
 * The ampersand has to go first, or the one in a fresh &lt; would be escaped a second time. Quotes
 * stay as they are, so this serves element content and not attributes.
 */
const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

function look(fill: Fill | undefined, line: Line | undefined): string {
  // A picture fill is passed over, and the callback for the others gives an empty string. The fill
  // stands before the line, as the schema has it.
  const own = [fill && fill.t !== 'img' && fillXml(fill, () => ''), line && lineXml(null, undefined, line)];
  // With neither fill nor line there is no `c:spPr` at all, which leaves the look to the
  // application's defaults.
  return own.some(Boolean) ? tag('c:spPr', {}, ...own) : '';
}

const textProps = (props: RunProps | undefined, size: number | undefined) => {
  // A size in the properties wins over the fallback. The attribute counts hundredths of a point,
  // so 10.5 becomes 1050.
  const sz = props?.sz ?? size;
  // Only a solid fill is written for text; with another kind the text gets no colour here.
  const fill = props?.fill && props.fill.t === 'solid' && fillXml(props.fill, () => '');
  return tag('a:defRPr', { sz: sz === undefined ? undefined : Math.round(sz * 100), b: props?.b, i: props?.i }, fill);
};

const font = (props: RunProps | undefined, size?: number) =>
  props || size !== undefined
    ? tag(
        'c:txPr',
        {},
        tag('a:bodyPr'),
        tag('a:lstStyle'),
        tag('a:p', {}, tag('a:pPr', {}, textProps(props, size)), tag('a:endParaRPr', { lang: 'en-US' })),
      )
    : '';

/* ---------------------------------------------------------------------- lists */

function points(list: readonly (string | number | null)[]): string {
  // An empty entry gets no point, but those after it keep their index. [3, null, 5] gives points 0
  // and 2 under a count of 3, so the gap stays in its place.
  const made = list.map((one, idx) =>
    one === null || one === '' ? '' : tag('c:pt', { idx }, `<c:v>${escaped(String(one))}</c:v>`),
  );
  return value('ptCount', list.length) + made.join('');
}

function listXml(
  name: string,
  values: readonly (string | number | null)[],
  ref: string | undefined,
  format?: string,
): string {
  // A single string, even an empty one, turns the whole list into text, since a list is either of
  // numbers or of strings. [2020, 'Total'] is therefore written as two strings, the number first
  // put through `shownNumber`.
  const isText = values.some((one) => typeof one === 'string');
  // A date among words is remembered as it shows.
  const list = isText ? values.map((one) => (typeof one === 'number' ? shownNumber(one, format) : one)) : values;
  // Only number lists have a format code, and it must stand before the points.
  const code = isText || !format ? '' : `<c:formatCode>${escaped(format)}</c:formatCode>`;
  const kind = isText ? 'str' : 'num';
  // With a reference the values are the cache beside the formula; without one they are the data
  // themselves, as a literal list.
  const content = ref
    ? tag(`c:${kind}Ref`, {}, `<c:f>${escaped(ref)}</c:f>`, tag(`c:${kind}Cache`, {}, code, points(list)))
    : tag(`c:${kind}Lit`, {}, code, points(list));
  return tag(`c:${name}`, {}, content);
}

/* --------------------------------------------------------------------- series */

const LABEL_PLACES: Partial<Record<ChartGroup['type'], ReadonlySet<string>>> = {
  bar: new Set(['ctr', 'inEnd', 'inBase', 'outEnd']),
  line: new Set(['t', 'b', 'l', 'r', 'ctr']),
  scatter: new Set(['t', 'b', 'l', 'r', 'ctr']),
  bubble: new Set(['t', 'b', 'l', 'r', 'ctr']),
  pie: new Set(['bestFit', 'ctr', 'inEnd', 'outEnd']),
};

function labelsXml({ lbl }: ChartSeries, type: ChartGroup['type']): string {
  if (!lbl) return '';
  // A position that this kind of chart doesn't list is dropped, as 'outEnd' on a line. Kinds
  // without an entry in `LABEL_PLACES`, such as area or doughnut, get no position at all.
  const place = lbl.pos !== undefined && LABEL_PLACES[type]?.has(lbl.pos) ? lbl.pos : undefined;
  return tag(
    'c:dLbls',
    {},
    lbl.format !== undefined && tag('c:numFmt', { formatCode: lbl.format, sourceLinked: 0 }),
    font(lbl.font),
    value('dLblPos', place),
    value('showLegendKey', false),
    value('showVal', lbl.showVal ?? false),
    value('showCatName', lbl.showCat ?? false),
    value('showSerName', lbl.showSer ?? false),
    value('showPercent', lbl.showPercent ?? false),
    value('showBubbleSize', false),
    lbl.separator !== undefined && `<c:separator>${escaped(lbl.separator)}</c:separator>`,
  );
}

function seriesXml(
  chart: ChartRecord,
  group: ChartGroup,
  place: number,
  source: ChartSource,
  old: readonly XmlElement[],
): string {
  // A place without a series gives an empty string, so a group may name it without harm.
  const series = chart.series[place];
  if (!series) return '';
  // `was` is the series' index in the record as read, and it also picks the element from `old`.
  // Both lists must therefore be in the same order. A new series has no `was` and finds neither.
  const before = series.was === undefined ? undefined : source.before?.series[series.was];
  const element = series.was === undefined ? undefined : old[series.was];
  // Compares the kind of the group that the series came from with that of its group now; a series
  // without `g` counts as in group 0. When the kind differs, `kept` gives nothing, because many
  // children are valid in one kind of series only.
  const sameType =
    element !== undefined && before !== undefined && source.before?.groups?.[before.g ?? 0]?.type === group.type;
  const { type } = group;
  const isXy = type === 'scatter' || type === 'bubble';
  const isLine = type === 'line' || type === 'scatter' || type === 'radar';
  /** What the dialog doesn't change goes over as it was. */
  const kept = (name: string) => (sameType ? kids(element, name).map(raw).join('') : '');
  // An old list goes over only if its reference is unchanged too. Equal values whose cells have
  // moved are written anew, since the old element's formula would still name the former cells.
  const ref = source.refs(place);
  const color = series.color === undefined ? undefined : ({ t: 'solid', c: series.color, a: 1 } as const);
  // These kinds show their colour in the stroke, so it becomes a line of width 2.25; bars, areas
  // and bubbles get it as a fill.
  const colored = isLine ? look(undefined, color && { c: color.c, w: 2.25, dash: 'solid' }) : look(color, undefined);
  const marker = series.marker?.sym === undefined ? '' : tag('c:marker', {}, value('symbol', series.marker.sym));
  const cats = alongAxis(chart, series);
  /** Lists that say the same go over with all that the record doesn't know, as further levels of categories. */
  const list = (name: string, key: keyof SeriesRefs, isSame: boolean, write: () => string) =>
    (isSame && ref[key] === before?.refs?.[key] && kept(name)) || write();
  // Both sides go through `alongAxis`, so the comparison is between the categories as this series
  // has them, then and now.
  const sameCats = source.before !== null && before !== undefined && equal(cats, alongAxis(source.before, before));
  // Pies and doughnuts are coloured by the slice. When there are such colours, each gets a
  // `c:dPt`, and a rewritten series leaves out its own colour.
  const slices = type === 'pie' || type === 'doughnut' ? (chart.pieColors ?? []) : [];
  const slice = (c: string, idx: number) =>
    tag('c:dPt', {}, value('idx', idx), value('bubble3D', false), look({ t: 'solid', c, a: 1 }, undefined));
  // Only the presence of labels is compared. If the series had labels and still has them, the old
  // element goes over whole; if they were switched on or off, `labelsXml` decides.
  const sameLabels = sameType && Boolean(before.lbl) === Boolean(series.lbl);
  // `idx` stays with the series, while `order` is its present place. If the first of three is
  // taken out and the others carry idx 1 and 2, they get order 0 and 1, and colours that the
  // application picks by `idx` don't shift.
  return tag(
    'c:ser',
    {},
    value('idx', series.idx ?? place),
    value('order', place),
    list('tx', 'name', series.name === before?.name, () =>
      ref.name === undefined
        ? tag('c:tx', {}, `<c:v>${escaped(series.name)}</c:v>`)
        : listXml('tx', [series.name], ref.name),
    ),
    sameType && before.color === series.color ? kept('spPr') : slices.length > 0 ? '' : colored,
    kept('explosion'),
    type === 'bar' && (kept('invertIfNegative') || value('invertIfNegative', false)),
    kept('pictureOptions'),
    isLine && (sameType && equal(before.marker, series.marker) ? kept('marker') : marker),
    sameType ? kept('dPt') : slices.map(slice).join(''),
    sameLabels ? kept('dLbls') : labelsXml(series, type),
    kept('trendline'),
    kept('errBars'),
    list(isXy ? 'xVal' : 'cat', 'cats', sameCats, () =>
      listXml(isXy ? 'xVal' : 'cat', cats, ref.cats, chart.catFormat),
    ),
    list(isXy ? 'yVal' : 'val', 'vals', equal(series.vals, before?.vals), () =>
      listXml(isXy ? 'yVal' : 'val', series.vals, ref.vals, series.format ?? 'General'),
    ),
    type === 'bubble' && listXml('bubbleSize', series.sizes ?? series.vals.map(() => 1), ref.sizes),
    kept('bubble3D'),
    (type === 'line' || type === 'scatter') && value('smooth', series.smooth ?? false),
    kept('shape'),
    // It may name cells, too.
    ref.vals === before?.refs?.vals && kept('extLst'),
  );
}

/** A group of the file with other series. All else in it stays, also what is drawn like another kind. */
function keptGroup(chart: ChartRecord, group: ChartGroup, source: ChartSource, old: OldPlot, element: XmlElement) {
  const series = group.si.map((place) => seriesXml(chart, group, place, source, old.series)).join('');
  // The group's own label settings stay only while labels as a whole were neither switched on nor
  // off; otherwise they would contradict what the series now say.
  const sameLabels = Boolean(chart.labels) === Boolean(source.before?.labels);
  const others = element.children.filter(
    ({ localName }) => localName !== 'ser' && (sameLabels || localName !== 'dLbls'),
  );
  // The new series take the place of the old ones as one block. With barDir, grouping, ser, ser,
  // gapWidth, `at` is 2: barDir and grouping go before the block, gapWidth after it.
  const first = kid(element, 'ser');
  const at = first ? element.children.indexOf(first) : 0;
  const isBefore = (child: XmlElement) => element.children.indexOf(child) < at;
  // The element keeps its old name instead of one made from the group's type, so a `bar3DChart`
  // remains one.
  return tag(
    `c:${element.localName}`,
    {},
    ...others.filter(isBefore).map(raw),
    series,
    ...others.filter((child) => !isBefore(child)).map(raw),
  );
}

function groupXml(chart: ChartRecord, group: ChartGroup, source: ChartSource, old: readonly XmlElement[]): string {
  const { type } = group;
  // These ids must agree with the ones that `axesXml` gives out: 1 and 2 for the main pair, 3 and
  // 4 for the second.
  const [c, v] = group.second ? [3, 4] : [1, 2];
  // Round charts have no axes, so they get no `axId`, and they vary colours by point unless the
  // group says otherwise.
  const round = type === 'pie' || type === 'doughnut';
  const grouping = group.grouping ?? (type === 'bar' ? 'clustered' : 'standard');
  // Each kind accepts only some of these settings, hence the test before each. An unset overlap
  // leaves no element, and a doughnut's hole is at least 10, so 5 is written as 10.
  return tag(
    `c:${type}Chart`,
    {},
    type === 'bar' && value('barDir', group.dir ?? 'col'),
    type === 'radar' && value('radarStyle', group.radarStyle ?? 'marker'),
    type === 'scatter' && value('scatterStyle', group.scatterStyle ?? 'lineMarker'),
    (type === 'bar' || type === 'line' || type === 'area') && value('grouping', grouping),
    value('varyColors', group.vary ?? round),
    ...group.si.map((place) => seriesXml(chart, group, place, source, old)),
    type === 'bar' && value('gapWidth', group.gap ?? 150) + value('overlap', group.overlap),
    type === 'line' && (group.hiLow ? tag('c:hiLowLines') : '') + value('marker', group.marker ?? true),
    type === 'bubble' && value('bubbleScale', group.bubbleScale ?? 100),
    round && value('firstSliceAng', group.firstAng ?? 0),
    type === 'doughnut' && value('holeSize', Math.max(10, group.hole ?? 50)),
    !round && value('axId', c) + value('axId', v),
  );
}

/* ----------------------------------------------------------------------- axes */

const titleXml = (text: string, props: RunProps | undefined, over = false) => {
  // A run takes the same properties as a paragraph's default, only under another element name, so
  // the finished text is renamed. `replaceAll` also catches the closing tag.
  const run = textProps(props, undefined).replaceAll('a:defRPr', 'a:rPr');
  // Each line becomes a paragraph: 'Sales\n2020' gives two.
  const paragraphs = text.split('\n').map((line) => tag('a:p', {}, tag('a:r', {}, run, `<a:t>${escaped(line)}</a:t>`)));
  return tag('c:title', {}, tag('c:tx', {}, tag('c:rich', {}, tag('a:bodyPr'), ...paragraphs)), value('overlay', over));
};

/**
 * `id` and `crossing` work in pairs: each axis names its partner as `crossing`, as 1 with 2 and 2
 * with 1.
 */
interface AxisPlace {
  id: number;
  crossing: number;
  pos: string;
  isValue: boolean;
  /** The format of what it shows, for an axis without one of its own. */
  format?: string;
}

function axisXml(axis: ChartAxis, { id, crossing, pos, isValue, format = 'General' }: AxisPlace): string {
  // No grid means no element. A grid without a line still gives an element, which turns the
  // gridlines on in their default look.
  const lines = (name: string, grid: { line?: Line } | undefined) =>
    grid && tag(`c:${name}`, {}, look(undefined, grid.line));
  // The schema allows just one of the two: a number is a point on the other axis, a word is a rule
  // such as 'max'.
  const crosses =
    typeof axis.crosses === 'number' ? value('crossesAt', axis.crosses) : value('crosses', axis.crosses ?? 'autoZero');
  // A format of the axis's own is unlinked from the source; without one the given format is
  // written as linked. Only value axes get `crossBetween` and the units.
  return tag(
    isValue ? 'c:valAx' : axis.date ? 'c:dateAx' : 'c:catAx',
    {},
    value('axId', id),
    tag(
      'c:scaling',
      {},
      value('logBase', axis.log),
      value('orientation', axis.reverse ? 'maxMin' : 'minMax'),
      value('max', axis.max),
      value('min', axis.min),
    ),
    value('delete', axis.hidden ?? false),
    value('axPos', pos),
    lines('majorGridlines', axis.grid),
    lines('minorGridlines', axis.minorGrid),
    axis.title !== undefined && titleXml(axis.title, axis.titleFont),
    tag('c:numFmt', { formatCode: axis.format ?? format, sourceLinked: axis.format === undefined }),
    value('majorTickMark', axis.tick ?? 'out'),
    value('minorTickMark', 'none'),
    value('tickLblPos', axis.labels ?? 'nextTo'),
    look(undefined, axis.line),
    font(axis.font),
    value('crossAx', crossing),
    crosses,
    isValue &&
      value('crossBetween', axis.between === false ? 'midCat' : 'between') +
        value('majorUnit', axis.major) +
        value('minorUnit', axis.minor),
  );
}

function axesXml({ ax = {}, groups = [], catFormat: format }: ChartRecord): string {
  const [first] = groups;
  // The first group decides for the whole plot. Round charts have no axes.
  if (!first || first.type === 'pie' || first.type === 'doughnut') return '';
  // Horizontal bars swap the sides: categories stand at the left and values at the bottom.
  const across = first.type === 'bar' && first.dir === 'bar';
  // Scatter and bubble charts measure both ways, so their first axis is a value axis as well.
  const isXy = first.type === 'scatter' || first.type === 'bubble';
  const main =
    axisXml(ax.c ?? {}, { id: 1, crossing: 2, pos: across ? 'l' : 'b', isValue: isXy, format }) +
    axisXml(ax.v ?? {}, { id: 2, crossing: 1, pos: across ? 'b' : 'l', isValue: true });
  if (!groups.some(({ second }) => second)) return main;
  // The second category axis is hidden unless the record describes it. The second value axis
  // crosses at the maximum, which puts it opposite the main one; a `crosses` in `v2` overrides
  // that.
  return (
    main +
    axisXml(ax.c2 ?? { hidden: true }, { id: 3, crossing: 4, pos: across ? 'l' : 'b', isValue: isXy }) +
    axisXml({ crosses: 'max', ...ax.v2 }, { id: 4, crossing: 3, pos: across ? 't' : 'r', isValue: true })
  );
}

/* ---------------------------------------------------------------------- chart */

/** What a chart's plot was made of in its file. */
interface OldPlot {
  groups: readonly XmlElement[];
  axes: readonly XmlElement[];
  /**
   * The series of all groups in one list, in file order, which is what `was` counts through.
   */
  series: readonly XmlElement[];
}

function oldPlot(plot: XmlElement | null): OldPlot {
  // Matching the end of the name also finds kinds such as `bar3DChart`, just as 'Ax' finds
  // category, value, date and series axes alike.
  const groups = kids(plot).filter(({ localName }) => localName.endsWith('Chart'));
  const axes = kids(plot).filter(({ localName }) => localName.endsWith('Ax'));
  return { groups, axes, series: groups.flatMap((group) => kids(group, 'ser')) };
}

/**
 * Leaves out which series a group holds, so that adding or removing one doesn't count as another
 * way of drawing.
 */
const ways = ({ groups = [] }: ChartRecord) => groups.map(({ si: _, ...way }) => way);
/**
 * Blanks the main value axis's grid on both sides of the comparison, because `keptAxes` can change
 * that in the old text.
 */
const axesBut = ({ ax = {} }: ChartRecord) => ({ ...ax, v: { ...ax.v, grid: undefined } });

/** The axes as they were, with or without the gridlines that the dialog offers. */
function keptAxes({ ax }: ChartRecord, before: ChartRecord, { groups, axes }: OldPlot): string {
  // The second id in the first group is taken as the main value axis, the one whose gridlines can
  // change.
  const ids = kids(groups[0] ?? null, 'axId').map((id) => id.getAttribute('val'));
  return axes
    .map((axis) => {
      const isMain = kid(axis, 'axId')?.getAttribute('val') === ids.at(1);
      const [had, has] = [Boolean(before.ax?.v?.grid), Boolean(ax?.v?.grid)];
      if (!isMain || had === has) return raw(axis);
      // The axis is parsed again from its own text, so that the offsets from `placed` fit the
      // string that gets patched.
      const own = parse(raw(axis));
      const old = kid(own, 'majorGridlines');
      const place = kid(own, 'axPos');
      // Major gridlines must follow `axPos`; without that element they go right behind the axis's
      // start tag.
      const at = place ? placed(place).end : placed(own).openEnd;
      // Declares the prefix itself, since the old text may bind the chart namespace to another
      // one.
      const lines = tag('c:majorGridlines', { 'xmlns:c': KNOWN_NS.c });
      return patch(placed(own).text, [old ? { ...placed(old), value: '' } : { start: at, end: at, value: lines }]);
    })
    .join('');
}

/** A chart's part. Of one that was read, whatever the dialog doesn't show goes over from the old text. */
export function chartXml(chart: ChartRecord, source: ChartSource): string {
  const { before } = source;
  const root = source.text === null ? null : parse(source.text);
  const old = kid(root, 'chart');
  const plot = kid(old, 'plotArea');
  const was = oldPlot(plot);
  // Series were added or taken out at most, and the dialog shows no more of an axis than its gridlines.
  const sameWay = before !== null && equal(ways(before), ways(chart)) && equal(axesBut(before), axesBut(chart));
  // Gives elements in the order of `names`, not of the file, so callers list the names in schema
  // order. A new chart has no parent here and gets an empty string, which lets the defaults after
  // `||` apply.
  const kept = (parent: XmlElement | null, ...names: string[]) =>
    names.flatMap((name) => kids(parent, name).map(raw)).join('');
  const { title: words = '' } = chart;
  // A title without words of its own means the name of the only series.
  const hasWords = chart.series.length === 1 || kid(kid(old, 'title'), 'tx') !== null;
  // A chart titled by its only series can't rely on that once a second one is added. Its title
  // then has the same words as before, but `hasWords` is false and they are written out.
  const sameTitle = (before?.title ?? '') === words && (hasWords || words === '');
  const title = sameTitle ? kept(old, 'title') : words && titleXml(words, chart.titleFont, chart.titleOver);
  const legend = chart.legend ?? 'r';
  const namespaces = Object.entries({ c: KNOWN_NS.c, a: NS.a, r: NS.rel }).map(
    ([prefix, uri]) => ` xmlns:${prefix}="${uri}"`,
  );
  // The old `externalData` isn't among the kept names; the link to a workbook comes only from
  // `source.workbook`.
  const content = [
    kept(root, 'date1904', 'lang', 'roundedCorners') || value('roundedCorners', false),
    kept(root, 'AlternateContent', 'style', 'clrMapOvr', 'pivotSource', 'protection'),
    tag(
      'c:chart',
      {},
      title,
      value('autoTitleDeleted', !chart.title),
      sameWay && kept(old, 'pivotFmts', 'view3D', 'floor', 'sideWall', 'backWall'),
      tag(
        'c:plotArea',
        {},
        kept(plot, 'layout') || tag('c:layout'),
        ...(chart.groups ?? []).map((group, i) => {
          // Old and new groups are matched by index, which holds because `sameWay` implies equally
          // many groups in the same order.
          const element = sameWay ? was.groups[i] : undefined;
          return element ? keptGroup(chart, group, source, was, element) : groupXml(chart, group, source, was.series);
        }),
        sameWay ? keptAxes(chart, before, was) : axesXml(chart),
        kept(plot, 'dTable', 'spPr'),
      ),
      legend === 'none'
        ? ''
        : before?.legend === legend
          ? kept(old, 'legend')
          : tag(
              'c:legend',
              {},
              value('legendPos', legend),
              ...(chart.unlisted ?? []).map((i) => tag('c:legendEntry', {}, value('idx', i), value('delete', true))),
              value('overlay', false),
              font(chart.legendFont),
            ),
      kept(old, 'plotVisOnly') || value('plotVisOnly', true),
      value('dispBlanksAs', chart.blanks ?? 'gap'),
      kept(old, 'showDLblsOverMax', 'extLst'),
    ),
    kept(root, 'spPr'),
    kept(root, 'txPr') || font(chart.font, chart.fsz),
    source.workbook !== undefined && tag('c:externalData', { 'r:id': source.workbook }, value('autoUpdate', false)),
    kept(root, 'printSettings', 'userShapes', 'extLst'),
  ];
  return `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n<c:chartSpace${namespaces.join('')}>${content.filter(Boolean).join('')}</c:chartSpace>`;
}
