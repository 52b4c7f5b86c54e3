import { syncV2 } from '../../suite/charts/kinds.ts';
import { type ChartRecord, KINDS } from '../../suite/charts/model.ts';
import { render } from '../../suite/charts/paint/chart.ts';
import { clone } from '../../suite/core/data.ts';
import { h } from '../../suite/core/dom.ts';
import type { ChartObject } from '../../suite/drawing/model.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field, select } from '../../suite/ui/fields.ts';
import { absoluteName } from '../formula/absolute-name.ts';
import type { Workbook } from '../model/workbook.ts';
import { type Arrangement, arrangementOf, type ChartSource, seriesOf, sourceFrom, sourceOf } from './chart-data.ts';
import { drawnChart, liveChart } from './live-charts.ts';

const PREVIEW = { w: 300, h: 200 };

const LEGENDS = [
  ['r', 'Right'],
  ['b', 'Bottom'],
  ['t', 'Top'],
  ['l', 'Left'],
  ['none', 'None'],
] as const;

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
  ...PREVIEW,
  x: 0,
  y: 0,
  chart,
});

/** Lets the user choose the cells of a chart and what it looks like. Null when the user gives up. */
export async function askChart(
  wb: Workbook,
  { chart: old, source }: { chart?: ChartRecord; source?: ChartSource },
): Promise<ChartRecord | null> {
  const theme = wb.theme ?? undefined;
  const chart = clone(old ?? newChart());
  const known = old ? sourceOf(wb, old.series) : null;
  const start = known?.source ?? source;
  let arrangement: Arrangement | null = known?.arrangement ?? null;
  let text = start ? absoluteName(start.sheet, start.range) : '';
  const before = text;
  const preview = h('div', { class: 'chart-preview' });

  const range = h('input', { type: 'text', class: 'wide', translate: 'no', value: text });
  const order = select(
    [
      ['columns', 'Columns|sheet'],
      ['rows', 'Rows'],
    ],
    'columns',
  );

  function redraw(): void {
    syncV2(chart, undefined, theme);
    const live = liveChart(wb, objectOf(chart));
    if (live) preview.replaceChildren(render(drawnChart(live), PREVIEW.w, PREVIEW.h, theme));
  }
  /** Takes the series from the cells anew. */
  function read(columns?: boolean): void {
    const found = sourceFrom(wb, text);
    range.setAttribute('aria-invalid', String(!found && text !== ''));
    if (!found) return;
    const usual = arrangementOf(found);
    // Turned around, what named the series names the points.
    arrangement =
      columns === undefined || columns === usual.columns ? usual : { columns, names: usual.cats, cats: usual.names };
    order.value = arrangement.columns ? 'columns' : 'rows';
    chart.series = seriesOf(found, arrangement, chart.series);
    chart.groups?.forEach((group) => {
      group.si = group.si.filter((i) => i < chart.series.length);
    });
    redraw();
  }
  range.addEventListener('input', () => {
    text = range.value;
    read();
  });
  order.addEventListener('change', () => read(order.value === 'columns'));

  const title = h('input', { type: 'text', class: 'wide', value: chart.title ?? '' });
  title.addEventListener('input', () => {
    chart.title = title.value;
    redraw();
  });
  const kind = select(KINDS, chart.kind, (value) => {
    const last = chart.kind;
    chart.kind = value;
    syncV2(chart, last, theme);
    redraw();
  });
  const legend = select(LEGENDS, chart.legend ?? 'r', (value) => {
    chart.legend = value as NonNullable<ChartRecord['legend']>;
    redraw();
  });
  const grid = check('Major gridlines', chart.gridY !== false, (on) => {
    chart.gridY = on;
    redraw();
  });
  const labels = check('Show values', chart.labels === true, (on) => {
    chart.labels = on;
    redraw();
  });
  if (!old) read();
  else {
    order.value = arrangement?.columns === false ? 'rows' : 'columns';
    redraw();
  }
  const pressed = await dialog({
    title: 'Chart',
    width: 680,
    body: h(
      'div',
      { class: 'chart-edit' },
      h(
        'div',
        { class: 'chart-options' },
        field('Chart &type:', kind),
        field('&Data range:', range),
        field('&Series in:', order),
        field('Chart t&itle:', title),
        field('&Legend:', legend),
        h('div', { class: 'chart-checks' }, grid, labels),
      ),
      h('div', null, h('div', { class: 'chart-caption' }, 'Preview'), preview),
    ),
    focus: '.dlg-foot .primary',
    buttons: [{ label: 'OK', primary: true }, { label: 'Cancel' }],
  }).done;
  if (pressed !== 0 || chart.series.length === 0) return null;
  chart.edited = true;
  const live = liveChart(wb, objectOf(chart));
  return text === before && old && !live ? chart : live;
}
