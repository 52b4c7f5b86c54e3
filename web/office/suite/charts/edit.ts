import { clone } from '../core/data.ts';
import { clear, h } from '../core/dom.ts';
import type { Theme } from '../drawing/model.ts';
import { colorMenu } from '../ui/color-menu.ts';
import { dialog } from '../ui/dialog.ts';
import { button, check, field, group, select } from '../ui/fields.ts';
import { sample, syncV2 } from './kinds.ts';
import { type ChartRecord, type ChartSeries, KINDS, PALETTE } from './model.ts';
import { render } from './paint/chart.ts';

/** The object that shows the chart. It changes only when the dialog is confirmed. */
export interface ChartHost {
  chart?: ChartRecord;
  /** Points. */
  w?: number;
  h?: number;
}

const [PREVIEW_WIDTH, PREVIEW_HEIGHT] = [300, 190];

const LEGENDS = [
  ['r', 'Right'],
  ['b', 'Bottom'],
  ['t', 'Top'],
  ['l', 'Left'],
  ['none', 'None'],
] as const;

export function setSeriesColor(_chart: ChartRecord, series: ChartSeries, color: string): void {
  series.color = color;
  if (series.fill) series.fill = { t: 'solid', c: color, a: 1 };
  if (series.line && series.line.t !== 'none') series.line = { ...series.line, c: color };
}

/** An empty cell has no value; what is no number counts as 0. */
function numberFrom(text: string): number | null {
  if (text.trim() === '') return null;
  const number = Number.parseFloat(text.replace(',', '.'));
  return Number.isFinite(number) ? number : 0;
}

/** Lets the user choose what a chart looks like, and type its data. */
export function edit(host: ChartHost, onDone: (chart: ChartRecord) => void, theme?: Theme): void {
  const chart = clone(host.chart ?? sample());
  const preview = h('div', { class: 'chart-preview' });
  const sheet = h('div', { class: 'chart-data', tabindex: 0 });

  function redraw(): void {
    const isFull = chart.v === 2;
    if (isFull) syncV2(chart, undefined, theme);
    const { w = PREVIEW_WIDTH, h: height = PREVIEW_HEIGHT } = isFull ? host : {};
    const picture = render(chart, w, height, theme);
    const scale = Math.min(PREVIEW_WIDTH / w, PREVIEW_HEIGHT / height);
    picture.setAttribute('width', String(Number((w * scale).toFixed(2))));
    picture.setAttribute('height', String(Number((height * scale).toFixed(2))));
    clear(preview).append(picture);
  }

  const typed = (label: string, value: string, onInput: (text: string) => void, attributes = {}) => {
    const input = h('input', { type: 'text', class: 'field', 'aria-label': label, value, ...attributes });
    input.addEventListener('input', () => {
      onInput(input.value);
      redraw();
    });
    return input;
  };

  function seriesRow(series: ChartSeries, row: number): HTMLElement {
    const swatch = button('', () => {
      colorMenu(swatch, { mode: 'plain', scheme: false }, (color) => {
        if (typeof color !== 'string') return;
        setSeriesColor(chart, series, color);
        swatch.style.background = color;
        redraw();
      });
    });
    swatch.className = 'chart-swatch';
    swatch.setAttribute('aria-label', 'Series color');
    swatch.style.background = series.color ?? PALETTE[row % PALETTE.length] ?? '';
    const name = typed('Series name', series.name, (text) => void (series.name = text));
    const cells = chart.cats.map((cat, i) => {
      const value = series.vals[i] ?? null;
      const set = (text: string) => void (series.vals[i] = numberFrom(text));
      return h(
        'td',
        null,
        typed(`${series.name}, ${cat}`, value === null ? '' : String(value), set, { inputmode: 'decimal' }),
      );
    });
    return h('tr', null, h('th', { scope: 'row' }, swatch, name), cells);
  }

  function fillSheet(): void {
    const heads = chart.cats.map((cat, i) =>
      h(
        'th',
        { scope: 'col' },
        typed('Category', cat, (text) => void (chart.cats[i] = text)),
      ),
    );
    const rows = chart.series.map(seriesRow);
    clear(sheet).append(h('table', null, h('thead', null, h('tr', null, h('td'), heads)), h('tbody', null, rows)));
  }

  const changed = (change: () => void) => () => {
    change();
    fillSheet();
    redraw();
  };
  const addColumn = () => {
    chart.cats.push(`Col ${chart.cats.length + 1}`);
    for (const { vals } of chart.series) vals.push(0);
  };
  const deleteColumn = () => {
    if (chart.cats.length <= 1) return;
    chart.cats.pop();
    for (const { vals, xs, sizes } of chart.series)
      for (const list of [vals, xs, sizes]) list?.splice(chart.cats.length);
  };
  const addRow = () => {
    const place = chart.series.length;
    const color = PALETTE[place % PALETTE.length] ?? '';
    chart.series.push({ name: `Series ${place + 1}`, vals: chart.cats.map(() => 0), color });
  };
  const deleteRow = () => {
    if (chart.series.length > 1) chart.series.pop();
  };

  const title = typed('Chart title:', chart.title ?? '', (text) => void (chart.title = text), { id: 'chart-title' });
  title.removeAttribute('aria-label');
  const kind = select(KINDS, chart.kind, (value) => {
    const before = chart.kind;
    chart.kind = value;
    syncV2(chart, before, theme);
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
  const buttons = h(
    'div',
    { class: 'chart-buttons' },
    button('Add Column', changed(addColumn)),
    button('Delete Column', changed(deleteColumn)),
    button('Add Row', changed(addRow)),
    button('Delete Row', changed(deleteRow)),
  );
  const options = h(
    'div',
    { class: 'chart-options' },
    field('Chart type:', kind),
    field('Chart title:', title),
    field('Legend:', legend),
    h('div', { class: 'chart-checks' }, grid, labels),
    group('Datasheet', sheet, buttons),
  );

  fillSheet();
  redraw();
  dialog({
    title: 'Chart',
    width: 720,
    body: h(
      'div',
      { class: 'chart-edit' },
      options,
      h('div', null, h('div', { class: 'chart-caption' }, 'Preview'), preview),
    ),
    buttons: [
      {
        label: 'OK',
        primary: true,
        onClick: () => {
          syncV2(chart, undefined, theme);
          chart.edited = true;
          onDone(chart);
        },
      },
      { label: 'Cancel' },
    ],
  });
}
