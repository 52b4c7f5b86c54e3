import type { Fill, Line, RunProps } from '../../drawing/model.ts';
import { kid, kids } from '../../drawing/read/elements.ts';
import { fillXml, lineXml } from '../../drawing/write/look.ts';
import { tag } from '../../drawing/write/markup.ts';
import { KNOWN_NS, NS } from '../../package/namespaces.ts';
import { parse } from '../../package/source-text.ts';
import { raw } from '../../package/standalone.ts';
import type { XmlElement } from '../../package/xml-tree.ts';
import type { ChartAxis, ChartGroup, ChartRecord, ChartSeries } from '../model.ts';
import { namesOf } from './workbook.ts';

export interface ChartSource {
  /** The part that the chart was read from; null for a new one. */
  text: string | null;
  /** The chart as it was read. */
  before: ChartRecord | null;
  /** Where the lists of a series stand in the workbook behind the chart. */
  refs: (place: number) => { name?: string; vals?: string; cats?: string; sizes?: string };
  /** The relationship to a workbook of the chart's own. */
  workbook?: string;
}

const value = (name: string, val: string | number | boolean | undefined) =>
  val === undefined ? '' : tag(`c:${name}`, { val });
const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

function look(fill: Fill | undefined, line: Line | undefined): string {
  const own = [fill && fill.t !== 'img' && fillXml(fill, () => ''), line && lineXml(null, undefined, line)];
  return own.some(Boolean) ? tag('c:spPr', {}, ...own) : '';
}

const textProps = (props: RunProps | undefined, size: number | undefined) => {
  const sz = props?.sz ?? size;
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
  const made = list.map((one, idx) =>
    one === null || one === '' ? '' : tag('c:pt', { idx }, `<c:v>${escaped(String(one))}</c:v>`),
  );
  return value('ptCount', list.length) + made.join('');
}

function listXml(
  name: string,
  list: readonly (string | number | null)[],
  ref: string | undefined,
  format?: string,
): string {
  const isText = list.some((one) => typeof one === 'string');
  const code = isText || !format ? '' : `<c:formatCode>${escaped(format)}</c:formatCode>`;
  const kind = isText ? 'str' : 'num';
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
  const series = chart.series[place];
  if (!series) return '';
  const before = series.was === undefined ? undefined : source.before?.series[series.was];
  const element = series.was === undefined ? undefined : old[series.was];
  const sameType =
    element !== undefined && before !== undefined && source.before?.groups?.[before.g ?? 0]?.type === group.type;
  const { type } = group;
  const isXy = type === 'scatter' || type === 'bubble';
  const isLine = type === 'line' || type === 'scatter' || type === 'radar';
  /** What the dialog doesn't change goes over as it was. */
  const kept = (name: string, holds = sameType) =>
    holds
      ? kids(element, name)
          .map((child) => raw(child))
          .join('')
      : '';
  const ref = source.refs(place);
  const color = series.color === undefined ? undefined : ({ t: 'solid', c: series.color, a: 1 } as const);
  const colored = isLine ? look(undefined, color && { c: color.c, w: 2.25, dash: 'solid' }) : look(color, undefined);
  const marker = series.marker?.sym === undefined ? '' : tag('c:marker', {}, value('symbol', series.marker.sym));
  const cats = isXy ? (series.xs ?? series.vals.map((_, i) => i + 1)) : namesOf(chart);
  const slices = type === 'pie' || type === 'doughnut' ? (chart.pieColors ?? []) : [];
  const slice = (c: string, idx: number) =>
    tag('c:dPt', {}, value('idx', idx), value('bubble3D', false), look({ t: 'solid', c, a: 1 }, undefined));
  const sameLabels = sameType && Boolean(before.lbl) === Boolean(series.lbl);
  return tag(
    'c:ser',
    {},
    value('idx', series.idx ?? place),
    value('order', place),
    ref.name === undefined
      ? tag('c:tx', {}, `<c:v>${escaped(series.name)}</c:v>`)
      : listXml('tx', [series.name], ref.name),
    kept('spPr', sameType && before.color === series.color) || (slices.length > 0 ? '' : colored),
    kept('explosion'),
    type === 'bar' && (kept('invertIfNegative') || value('invertIfNegative', false)),
    isLine && (kept('marker') || marker),
    kept('dPt') || slices.map(slice).join(''),
    sameLabels ? kept('dLbls') : labelsXml(series, type),
    kept('trendline'),
    kept('errBars'),
    listXml(isXy ? 'xVal' : 'cat', cats, ref.cats, chart.catFormat),
    listXml(isXy ? 'yVal' : 'val', series.vals, ref.vals, series.format ?? 'General'),
    type === 'bubble' && listXml('bubbleSize', series.sizes ?? series.vals.map(() => 1), ref.sizes),
    (type === 'line' || type === 'scatter') && value('smooth', series.smooth ?? false),
  );
}

function groupXml(chart: ChartRecord, group: ChartGroup, source: ChartSource, old: readonly XmlElement[]): string {
  const { type } = group;
  const [c, v] = group.second ? [3, 4] : [1, 2];
  const round = type === 'pie' || type === 'doughnut';
  const grouping = group.grouping ?? (type === 'bar' ? 'clustered' : 'standard');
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
  const run = textProps(props, undefined).replaceAll('a:defRPr', 'a:rPr');
  const paragraphs = text.split('\n').map((line) => tag('a:p', {}, tag('a:r', {}, run, `<a:t>${escaped(line)}</a:t>`)));
  return tag('c:title', {}, tag('c:tx', {}, tag('c:rich', {}, tag('a:bodyPr'), ...paragraphs)), value('overlay', over));
};

interface AxisPlace {
  id: number;
  crossing: number;
  pos: string;
  isValue: boolean;
  /** The format of what it shows, for an axis without one of its own. */
  format?: string;
}

function axisXml(axis: ChartAxis, { id, crossing, pos, isValue, format = 'General' }: AxisPlace): string {
  const lines = (name: string, grid: { line?: Line } | undefined) =>
    grid && tag(`c:${name}`, {}, look(undefined, grid.line));
  const crosses =
    typeof axis.crosses === 'number' ? value('crossesAt', axis.crosses) : value('crosses', axis.crosses ?? 'autoZero');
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
  if (!first || first.type === 'pie' || first.type === 'doughnut') return '';
  const across = first.type === 'bar' && first.dir === 'bar';
  const isXy = first.type === 'scatter' || first.type === 'bubble';
  const main =
    axisXml(ax.c ?? {}, { id: 1, crossing: 2, pos: across ? 'l' : 'b', isValue: isXy, format }) +
    axisXml(ax.v ?? {}, { id: 2, crossing: 1, pos: across ? 'b' : 'l', isValue: true });
  if (!groups.some(({ second }) => second)) return main;
  return (
    main +
    axisXml(ax.c2 ?? { hidden: true }, { id: 3, crossing: 4, pos: across ? 'l' : 'b', isValue: isXy }) +
    axisXml({ crosses: 'max', ...ax.v2 }, { id: 4, crossing: 3, pos: across ? 't' : 'r', isValue: true })
  );
}

/* ---------------------------------------------------------------------- chart */

/** A chart's part. Of one that was read, whatever the dialog doesn't show goes over from the old text. */
export function chartXml(chart: ChartRecord, source: ChartSource): string {
  const { before } = source;
  const root = source.text === null ? null : parse(source.text);
  const old = kid(root, 'chart');
  const plot = kid(old, 'plotArea');
  const series = kids(plot).flatMap((group) => kids(group, 'ser'));
  const kept = (parent: XmlElement | null, ...names: string[]) =>
    names.flatMap((name) => kids(parent, name).map((child) => raw(child))).join('');
  const title =
    before && before.title === chart.title
      ? kept(old, 'title')
      : chart.title
        ? titleXml(chart.title, chart.titleFont, chart.titleOver)
        : '';
  const legend = chart.legend ?? 'r';
  const namespaces = Object.entries({ c: KNOWN_NS.c, a: NS.a, r: NS.rel }).map(
    ([prefix, uri]) => ` xmlns:${prefix}="${uri}"`,
  );
  const content = [
    kept(root, 'date1904', 'lang', 'roundedCorners') || value('roundedCorners', false),
    kept(root, 'AlternateContent', 'style', 'clrMapOvr'),
    tag(
      'c:chart',
      {},
      title,
      value('autoTitleDeleted', !chart.title),
      tag(
        'c:plotArea',
        {},
        kept(plot, 'layout') || tag('c:layout'),
        ...(chart.groups ?? []).map((group) => groupXml(chart, group, source, series)),
        axesXml(chart),
        kept(plot, 'spPr'),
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
      value('plotVisOnly', true),
      value('dispBlanksAs', chart.blanks ?? 'gap'),
    ),
    kept(root, 'spPr'),
    kept(root, 'txPr') || font(chart.font, chart.fsz),
    source.workbook !== undefined && tag('c:externalData', { 'r:id': source.workbook }, value('autoUpdate', false)),
  ];
  return `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n<c:chartSpace${namespaces.join('')}>${content.filter(Boolean).join('')}</c:chartSpace>`;
}
