import type { ECharts, EChartsCoreOption, EChartsInitOpts, SetOptionOpts } from 'echarts';
import { resolveUiLanguage } from '../../core/i18n/translate.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { manage, type Managed } from '../../core/windows/resources.ts';
import { coalesceChartResize, isChartHostSized, rewriteEchartsCustomSeries } from '../../widgets/chart-host.ts';
import { loadLib } from '../libs/load-lib.ts';
import { ECHARTS_THEME, getEcharts, liveCharts, withoutThemeColours } from './chart-theme.ts';

const REPLAY_LOG_MAX = 64;

export type ChartOptions = Pick<EChartsInitOpts, 'renderer' | 'locale' | 'devicePixelRatio'>;

export interface ManagedChart extends Managed {
  /** The same instance for as long as the chart lives, so that listeners on it stay. */
  readonly chart: ECharts;
  /** `mode` true replaces what the chart shows instead of merging into it. */
  setOption(option: EChartsCoreOption | null | undefined, mode?: boolean | SetOptionOpts): void;
  resize(): void;
}

/** A chart in the shell's colours that follows its element's size and the theme. */
export async function createManagedChart(
  win: WindowRecord | null,
  el: HTMLElement | null | undefined,
  firstOption?: EChartsCoreOption | null,
  { renderer = 'canvas', locale, devicePixelRatio }: ChartOptions = {},
): Promise<ManagedChart> {
  if (!el) throw new Error('os.chart: missing container element');
  const [echarts] = await Promise.all([getEcharts(), loadLib('echartsExtras')]);
  const settings = {
    renderer,
    locale: locale ?? (resolveUiLanguage() === 'zh-CN' ? 'ZH' : 'EN'),
    ...(devicePixelRatio && { devicePixelRatio }),
  };

  const chart = echarts.init(el, ECHARTS_THEME, settings);
  // The library gives a new theme only to a chart that has an option.
  chart.setOption({});
  /** Everything applied so far: played again after a change of theme, or when the element first has a size. */
  let log: [option: EChartsCoreOption, mode: SetOptionOpts][] = [];
  let painted = false;
  /** As the chart last saw its element. One that was only hidden for a while need not be drawn again. */
  let size = '';

  function setOption(option: EChartsCoreOption | null | undefined, given: boolean | SetOptionOpts = false): void {
    if (handle.disposed || !option) return;
    const mode = given && typeof given === 'object' ? given : { notMerge: Boolean(given) };
    if (mode.notMerge) log = [];
    if (painted && log.length >= REPLAY_LOG_MAX) log = [[withoutThemeColours(chart.getOption()), { notMerge: true }]];
    log.push([rewriteEchartsCustomSeries(option), mode]);

    if (!isChartHostSized(el)) painted = false;
    else if (painted) chart.setOption(option, mode);
    else resize();
  }

  function resize(): void {
    if (handle.disposed || !isChartHostSized(el)) return;
    const present = `${el?.clientWidth}x${el?.clientHeight}`;
    if (painted && present === size) return;
    size = present;
    chart.resize();
    if (painted) return;
    for (const [index, [option, mode]] of log.entries()) {
      chart.setOption(option, index === 0 ? { ...mode, notMerge: true } : mode);
    }
    painted = true;
  }

  const members = {
    chart,
    setOption,
    resize,
    _retheme() {
      // It falls back to the first option of all.
      chart.setTheme(ECHARTS_THEME);
      painted = false;
      resize();
    },
  };
  const scheduleResize = coalesceChartResize(resize);
  const observer = new ResizeObserver(scheduleResize);
  const handle = manage(win, members, () => {
    scheduleResize.cancel();
    observer.disconnect();
    liveCharts.delete(members);
    chart.dispose();
  });
  observer.observe(el);
  liveCharts.add(members);
  setOption(firstOption);
  return handle;
}
