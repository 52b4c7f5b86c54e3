// Charts are built without colours. A skin gives them those of the system's theme, or the dashboard's own.

import { isRecord, type JsonObject } from '../../../src/common/json.ts';

type Part = Record<string, unknown>;

/** The dashboard's palette, blue and gold on a dark ground whatever the theme. */
export const DASH_CHART_COLORS = ['#3eb6ff', '#e8c36a', '#7eb6d9', '#3dcea5', '#e85d4c'];
export const DASH_CHART_INK = '#d7e6f4';
const DASH_CHART_AXIS = 'rgba(62, 182, 255, 0.28)';
const DASH_CHART_SPLIT = 'rgba(62, 182, 255, 0.10)';
const DASH_GROUND = '#071422';

/**
 * Custom properties can keep the white space around their value, hence the trim. Where there is no
 * document, and for a property that is not set, the result is an empty string.
 */
function pageToken(name: string): string {
  return typeof document === 'undefined'
    ? ''
    : getComputedStyle(document.documentElement).getPropertyValue(name).trim();
}

/**
 * Tokens the page does not set are dropped, so the list can hold fewer than five colours, or none.
 * `statChartSkin` takes an empty list as the sign to leave a chart alone.
 */
export function readCloudPalette(): string[] {
  return ['--accent', '--accent-2', '--ok', '--warn', '--hl-title'].map(pageToken).filter(Boolean);
}

export interface StatTheme {
  colors: readonly string[];
  ink: string;
  axis: string;
  split: string;
  accent: string;
  accent2: string;
  warn: string;
}

export function readStatTheme(): StatTheme {
  const accent = pageToken('--accent-rgb');
  // The token has to hold bare channels: "62, 182, 255" becomes "rgba(62, 182, 255, .28)". Without
  // it the tint stays empty instead of turning into a malformed colour.
  const tint = (opacity: string) => (accent ? `rgba(${accent}, ${opacity})` : '');
  return {
    colors: readCloudPalette(),
    ink: pageToken('--fg-dim'),
    axis: tint('.28'),
    split: tint('.10'),
    accent: pageToken('--accent'),
    accent2: pageToken('--accent-2'),
    warn: pageToken('--warn'),
  };
}

/**
 * Whatever is no record becomes an empty part, so the code below can spread and read nested
 * settings without checking each level.
 */
const partOf = (value: unknown): Part => (isRecord(value) ? value : {});
/**
 * The colour is spread last and so replaces one already given. Titles and series labels do it the
 * other way round: there the ink comes first and a given colour wins.
 */
const inked = (value: unknown, color: string) => ({ ...partOf(value), color });

/** Applies `change` to one part or to each of a list, and leaves out what is not there. */
function eachPart(value: unknown, change: (part: Part) => Part): unknown {
  // A list comes back as a list and a single part as a part. A missing value would come back as a
  // changed empty part, which is why the callers test for undefined first.
  return Array.isArray(value) ? value.map((part) => change(partOf(part))) : change(partOf(value));
}

interface Colours {
  colors: readonly string[];
  ink: string;
  axis: string;
  split: string;
}

/** What both skins have in common. The option itself stays as it is. */
function skinned(
  option: object,
  { colors, ink, axis, split }: Colours,
  skinSeries: (series: Part) => Part,
): JsonObject {
  const given = partOf(option);
  // Lines and ticks are replaced as a whole, whereas the label and the name keep their other
  // settings and only change colour.
  const skinAxis = (part: Part): Part => ({
    ...part,
    axisLine: { lineStyle: { color: axis } },
    axisTick: { lineStyle: { color: axis } },
    splitLine: { lineStyle: { color: split } },
    axisLabel: inked(part.axisLabel, ink),
    nameTextStyle: inked(part.nameTextStyle, ink),
  });
  const skinRadar = (part: Part): Part => ({
    ...part,
    axisName: inked(part.axisName, ink),
    splitLine: { lineStyle: { color: split } },
    axisLine: { lineStyle: { color: split } },
  });
  // Only a series marked with `cloud` is coloured word by word; the other settings of each word's
  // `itemStyle` stay.
  const skinWords = (series: Part): Part =>
    series.cloud && Array.isArray(series.data)
      ? {
          ...series,
          data: series.data.map((item: unknown, at) => {
            // The palette goes round by position: with five colours the words 0 and 5 share the
            // first. The list must not be empty, since a remainder by zero gives no index.
            const color = colors[at % colors.length];
            return { ...partOf(item), itemStyle: { ...partOf(partOf(item).itemStyle), color } };
          }),
        }
      : series;

  // The last slice lies beside the first, whose colour it would have when the colours begin anew with it.
  const skinRing = (series: Part): Part =>
    series.type === 'pie' &&
    Array.isArray(series.data) &&
    series.data.length > 1 &&
    series.data.length % colors.length === 1
      ? { ...series, data: series.data.with(-1, { ...partOf(series.data.at(-1)), itemStyle: { color: colors[2] } }) }
      : series;

  // Without a colour of their own, labels would be outlined.
  const skinLabel = (series: Part): Part =>
    series.label || series.type === 'pie' ? { ...series, label: { color: ink, ...partOf(series.label) } } : series;

  // Keys the option lacks stay absent, so that a pie does not suddenly get axes. For each series
  // the steps run from the inside out: words, ring, label, and then the caller's `skinSeries`,
  // which therefore has the last say. In the ring step, six slices on five colours would end with
  // the first colour again, so the sixth takes the third colour instead. Parts that are not
  // skinned are shared with the given option, not copied.
  return {
    ...given,
    color: [...colors],
    backgroundColor: 'transparent',
    textStyle: inked(given.textStyle, ink),
    ...(given.title !== undefined && {
      title: eachPart(given.title, (title) => ({ ...title, textStyle: { color: ink, ...partOf(title.textStyle) } })),
    }),
    ...(given.legend !== undefined && {
      legend: eachPart(given.legend, (legend) => ({ ...legend, textStyle: inked(legend.textStyle, ink) })),
    }),
    ...(given.xAxis !== undefined && { xAxis: eachPart(given.xAxis, skinAxis) }),
    ...(given.yAxis !== undefined && { yAxis: eachPart(given.yAxis, skinAxis) }),
    ...(given.radar !== undefined && { radar: eachPart(given.radar, skinRadar) }),
    ...(Array.isArray(given.series) && {
      series: given.series.map((series) => skinSeries(skinLabel(skinRing(skinWords(partOf(series)))))),
    }),
  } as JsonObject;
}

/** The option in the colours of the page. */
export function statChartSkin(option: object | null, theme: StatTheme = readStatTheme()): object | null {
  // An empty palette returns the very same object, and it also keeps the remainders by
  // `colors.length` in `skinned` from dividing by zero.
  if (!option || theme.colors.length === 0) return option;
  return skinned(option, theme, (series) => series);
}

/** The option in the dashboard's colours. */
export function dashChartSkin(option: object | null): object | null {
  if (!option) return option;
  const colours = { colors: DASH_CHART_COLORS, ink: DASH_CHART_INK, axis: DASH_CHART_AXIS, split: DASH_CHART_SPLIT };
  // The callback sees each series after the common steps. A gauge is known by its `renderItem` and
  // handled apart; pie slices get a thin border in the ground colour, which looks like a gap
  // between them.
  const skin = skinned(option, colours, (series) => {
    if (series.renderItem === 'liquidFill') return skinGauge(series);
    if (series.type !== 'pie') return series;
    const itemStyle = { ...partOf(series.itemStyle), borderColor: DASH_GROUND, borderWidth: 1 };
    return { ...series, itemStyle };
  });
  // `skinned` passes a tooltip through unchanged, so it is coloured here, and only if the option
  // has one.
  const { tooltip } = partOf(option);
  const look = { backgroundColor: DASH_GROUND, borderColor: 'rgba(62, 182, 255, 0.35)' };
  return {
    ...skin,
    ...(tooltip !== undefined && {
      tooltip: { ...partOf(tooltip), ...look, textStyle: inked(partOf(tooltip).textStyle, DASH_CHART_INK) },
    }),
  };
}

/**
 * The gauge keeps its colours inside `itemPayload`, out of reach of the common steps, so they are
 * set there.
 */
function skinGauge(series: Part): Part {
  const payload = partOf(series.itemPayload);
  const outline = partOf(payload.outline);
  // The width is the one thing kept from the old outline style, with 2 when none is given. The
  // amplitude is kept too, but raised to at least 10: a missing or unreadable one counts as 0 and
  // becomes 10, while 25 stays 25.
  const { borderWidth = 2 } = partOf(outline.itemStyle);
  return {
    ...series,
    itemPayload: {
      ...payload,
      itemStyle: { color: 'rgba(62, 182, 255, 0.55)' },
      label: inked(payload.label, DASH_CHART_INK),
      outline: { ...outline, itemStyle: { borderColor: '#e8c36a', borderWidth } },
      backgroundStyle: { color: 'transparent' },
      amplitude: Math.max(10, Number(payload.amplitude) || 0),
    },
  };
}
