import { isRecord } from '../../src/common/json.ts';

/** Series types that apps write in the short form, each drawn by the custom renderer of the same name. */
export const ECHARTS_CUSTOM_ALIASES: Readonly<Record<string, string>> = {
  wordCloud: 'wordCloud',
  liquidFill: 'liquidFill',
  segmentedDoughnut: 'segmentedDoughnut',
  barRange: 'barRange',
  lineRange: 'lineRange',
  violin: 'violin',
  stage: 'stage',
};

/** A chart must not be drawn into an element without area: renderers would compute negative radii. */
export function isChartHostSized(el?: Pick<Element, 'clientWidth' | 'clientHeight'> | null): boolean {
  return !!el && el.clientWidth > 0 && el.clientHeight > 0;
}

/** Runs `fn` once after a burst of calls; dragging a window would otherwise redraw every chart on every frame. */
export function coalesceChartResize(fn: () => void, delayMs = 80): { (): void; cancel(): void } {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const cancel = () => clearTimeout(timer);
  const schedule = () => {
    cancel();
    timer = setTimeout(fn, delayMs);
  };
  return Object.assign(schedule, { cancel });
}

/** Turns the short series types of an option into custom series, in place. */
export function rewriteEchartsCustomSeries<Option>(option: Option): Option {
  if (!isRecord(option)) return option;
  for (const series of [option.series].flat()) {
    if (!isRecord(series) || typeof series.type !== 'string') continue;
    if (!Object.hasOwn(ECHARTS_CUSTOM_ALIASES, series.type)) continue;
    series.renderItem ||= ECHARTS_CUSTOM_ALIASES[series.type];
    series.type = 'custom';
  }
  return option;
}
