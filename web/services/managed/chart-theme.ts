/*
 * Builds a chart theme from the page's CSS custom properties and registers it with the chart
 * library under one fixed name. Getting the library registers the theme on the way; a later change
 * of appearance compares a fingerprint and, if it differs, registers again and has each live chart
 * redraw itself. Stripping the theme's colours from an option lets that option be replayed under
 * the next theme.
 */
import { asRecord, isPlainObject, type JsonObject } from '../../../src/common/json.ts';
import type { Libraries } from '../libs/library-types.ts';
import { loadLib } from '../libs/load-lib.ts';

export const ECHARTS_THEME = 'ostrel';

/** The managed charts. A chart paints its colours into a canvas, so a new theme means drawing it again. */
export const liveCharts = new Set<{ _retheme(): void }>();

/**
 * What was registered last, and for which appearance. Undefined until the library has first been
 * asked for.
 */
let registered: { echarts: Libraries['echarts']; echartsThemeKey: string } | undefined;

/** The chart library, with the shell's theme registered. */
export async function getEcharts(): Promise<Libraries['echarts']> {
  const echarts = await loadLib('echarts');
  ensureEchartsTheme(echarts);
  return echarts;
}

/** To be called after every change of the appearance. It costs nothing unless the theme or the accent is new. */
export function refreshEchartsTheme(): void {
  // Before the first registration there is nothing to refresh. The theme must be registered before
  // the charts are redrawn, as they look it up by its name.
  if (!registered || !ensureEchartsTheme(registered.echarts)) return;
  for (const chart of liveCharts) chart._retheme();
}

/** A chart's complete option without the colours that the theme put into it, for the next theme to put in its own. */
export function withoutThemeColours(option: JsonObject): JsonObject {
  // Series and dataset are set aside and put back untouched, so colours given there stay and the
  // data is not walked through.
  const { color: _palette, backgroundColor: _background, series, dataset, ...components } = option;
  const themed = new Set(leavesOf(buildChartTheme()));
  const strip = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(strip);
    if (!isPlainObject(value)) return value;
    // Both the name and the value must fit: with '#e9ecf1' as the theme's `--fg`, a `borderColor`
    // of that value goes, while one of '#ff0000' stays, as does a `text` that reads '#e9ecf1'.
    const own = Object.entries(value).filter(([name, member]) => !(/color$/i.test(name) && themed.has(member)));
    return Object.fromEntries(own.map(([name, member]) => [name, strip(member)]));
  };
  return { ...asRecord(strip(components)), series, dataset };
}

function leavesOf(value: unknown): unknown[] {
  return isPlainObject(value) ? Object.values(value).flatMap(leavesOf) : [value];
}

/** Tells whether the theme had to be registered anew. */
function ensureEchartsTheme(echarts: Libraries['echarts']): boolean {
  const echartsThemeKey = echartsThemeFingerprint();
  if (echartsThemeKey === registered?.echartsThemeKey) return false;
  echarts.registerTheme(ECHARTS_THEME, buildChartTheme());
  // Noted only after registering, so that a registration that throws is tried again next time.
  registered = { echarts, echartsThemeKey };
  return true;
}

function echartsThemeFingerprint(): string {
  // A page without a theme mark counts as dark, for example 'dark|#2ec8a2'.
  return `${document.documentElement.dataset.theme ?? 'dark'}|${token('--accent', '')}`;
}

function token(name: string, fallback: string): string {
  // A property that is not set reads as an empty string, which is what brings in the fallback.
  return getComputedStyle(document.documentElement).getPropertyValue(name).trim() || fallback;
}

/**
 * The tokens are read at the time of the call, so the result is a snapshot and has to be built
 * anew for another appearance.
 */
function buildChartTheme() {
  const primary = { color: token('--fg', '#e9ecf1') };
  const secondary = { color: token('--fg-dim', '#99a1ad') };
  const faint = { color: token('--fg-faint', '#5f6673') };
  const lightRule = { color: token('--line', 'rgba(255,255,255,0.08)') };
  const strongRule = { color: token('--line-strong', 'rgba(255,255,255,0.15)') };
  const accent = token('--accent', '#2ec8a2');
  const secondAccent = token('--accent-2', '#3fd0c0');
  const backgroundColor = token('--bg-glass-drop', 'rgba(21,24,31,0.92)');

  // One object serves all four kinds of axis below, so an edit here changes each of them.
  const axis = {
    axisLine: { lineStyle: strongRule },
    axisTick: { lineStyle: strongRule },
    axisLabel: secondary,
    nameTextStyle: secondary,
    splitLine: { lineStyle: lightRule },
    splitArea: { areaStyle: { color: ['transparent', lightRule.color] } },
  };
  return {
    color: [accent, '#6f8bf5', '#e2a94c', '#e2708a', '#8f7cf0', '#4fb3d9', '#d98f5b', secondAccent, '#a3b358'],
    backgroundColor: 'transparent',
    textStyle: { ...secondary, fontFamily: token('--font', 'sans-serif') },
    title: { textStyle: primary, subtextStyle: faint },
    legend: {
      textStyle: secondary,
      inactiveColor: faint.color,
      pageTextStyle: secondary,
      pageIconColor: secondary.color,
      pageIconInactiveColor: faint.color,
    },
    tooltip: {
      backgroundColor,
      borderColor: strongRule.color,
      textStyle: primary,
      axisPointer: { lineStyle: strongRule, crossStyle: strongRule, label: { ...primary, backgroundColor } },
    },
    categoryAxis: axis,
    valueAxis: axis,
    timeAxis: axis,
    logAxis: axis,
    grid: { outerBoundsMode: 'same', outerBoundsContain: 'axisLabel' },
    toolbox: { iconStyle: { borderColor: secondary.color } },
    dataZoom: { textStyle: faint },
    visualMap: { textStyle: secondary },
    timeline: { lineStyle: strongRule, label: secondary, itemStyle: secondary },
    markPoint: { label: primary },
  };
}
