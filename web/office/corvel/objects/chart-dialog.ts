/*
 * Lets the user pick the cells and the look of a chart, working on a copy so that giving up leaves
 * the old one as it was. A new chart takes its series from the given range at once, while an
 * existing one keeps its own until the range or the direction is changed. Either change rebuilds
 * the series on the copy and then redraws, with values read from the cells by liveChart.
 */
import { askChartLook } from '../../suite/charts/chart-dialog.ts';
import type { ChartRecord } from '../../suite/charts/model.ts';
import { clone } from '../../suite/core/data.ts';
import { h } from '../../suite/core/dom.ts';
import type { ChartObject } from '../../suite/drawing/model.ts';
import { field, select } from '../../suite/ui/fields.ts';
import { absoluteName } from '../formula/absolute-name.ts';
import type { Workbook } from '../model/workbook.ts';
import { type Arrangement, arrangementOf, type ChartSource, seriesOf, sourceFrom, sourceOf } from './chart-data.ts';
import { drawnChart, liveChart } from './live-charts.ts';

/**
 * The series stay empty until a range is recognized; if none ever is, askChart gives null even
 * when confirmed.
 */
const newChart = (): ChartRecord => ({
  v: 2,
  kind: 'col',
  title: '',
  legend: 'b',
  gridY: true,
  labels: false,
  cats: [],
  series: [],
  fsz: 10,
});

const objectOf = (chart: ChartRecord): ChartObject => ({
  kind: 'chart',
  id: '',
  name: '',
  part: '',
  x: 0,
  y: 0,
  w: 300,
  h: 200,
  chart,
});

/** Lets the user choose the cells of a chart and what it looks like. Null when the user gives up. */
export async function askChart(
  wb: Workbook,
  { chart: old, source }: { chart?: ChartRecord; source?: ChartSource },
): Promise<ChartRecord | null> {
  const chart = clone(old ?? newChart());
  const known = old ? sourceOf(wb, old.series) : null;
  const start = known?.source ?? source;
  let arrangement: Arrangement | null = known?.arrangement ?? null;
  const before = start ? absoluteName(start.sheet, start.range) : '';

  const range = h('input', { type: 'text', class: 'wide', translate: 'no', value: before });
  const order = select(
    [
      ['columns', 'Columns|sheet'],
      ['rows', 'Rows'],
    ],
    arrangement?.columns === false ? 'rows' : 'columns',
  );

  /** Takes the series from the cells anew. */
  function read(columns?: boolean): void {
    const found = sourceFrom(wb, range.value);
    range.setAttribute('aria-invalid', String(!found && range.value !== ''));
    // While the text names no cells, the last good series stay in the preview.
    if (!found) return;
    const usual = arrangementOf(found);
    // Turned around, what named the series names the points.
    arrangement =
      columns === undefined || columns === usual.columns ? usual : { columns, names: usual.cats, cats: usual.names };
    order.value = arrangement.columns ? 'columns' : 'rows';
    chart.series = seriesOf(found, arrangement, chart.series);
    // A smaller range can leave groups pointing past the last series: with two left, [0, 1, 2]
    // becomes [0, 1].
    chart.groups?.forEach((group) => {
      group.si = group.si.filter((i) => i < chart.series.length);
    });
  }
  if (!old) read();

  const live = () => liveChart(wb, objectOf(chart));
  const confirmed = await askChartLook({
    chart,
    theme: wb.theme ?? undefined,
    width: 680,
    focus: '.dlg-foot .primary',
    shown: () => {
      const now = live();
      return now && drawnChart(now);
    },
    data: (redraw) => {
      range.addEventListener('input', () => {
        // A new range goes back to its usual direction, even if the user had turned the old one.
        read();
        redraw();
      });
      order.addEventListener('change', () => {
        read(order.value === 'columns');
        redraw();
      });
      return [field('&Data range:', range), field('&Series in:', order)];
    },
  });
  if (!confirmed || chart.series.length === 0) return null;
  // Read once more without drawnChart, so the result keeps all points that the preview may have
  // thinned out.
  const now = live();
  return range.value === before && old && !now ? chart : now;
}
