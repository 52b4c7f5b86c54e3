/*
 * Lets a user edit a copy of a chart in a dialog, with its data in a small sheet of text fields.
 * What is typed goes straight into the copy and redraws the preview, while adding or deleting rows
 * and columns also builds the sheet anew. The host is not written to here: `edit` hands the copy
 * to `onDone` once the dialog is confirmed, and a cancelled dialog leaves no trace.
 */
import { isDate } from '../../../../src/common/number-formats/format-kind.ts';
import { parseInput } from '../../../../src/common/number-formats/typed-input.ts';
import { clone } from '../core/data.ts';
import { clear, h } from '../core/dom.ts';
import type { Theme } from '../drawing/model.ts';
import { t } from '../page/i18n.ts';
import { colorMenu } from '../ui/color-menu.ts';
import { button, group } from '../ui/fields.ts';
import { askChartLook } from './chart-dialog.ts';
import { colorOfSeries } from './colors.ts';
import { sample, setCategory } from './kinds.ts';
import type { ChartRecord, ChartSeries } from './model.ts';
import { categoryText } from './paint/labels.ts';

/** The object that shows the chart. It changes only when the dialog is confirmed. */
export interface ChartHost {
  chart?: ChartRecord;
  /** Points. */
  w?: number;
  h?: number;
}

/**
 * A fill that exists, a gradient for instance, becomes solid and opaque, and a line that is
 * switched off stays off. A series without a fill or line of its own gets none here, just the
 * colour.
 */
export function setSeriesColor(_chart: ChartRecord, series: ChartSeries, color: string): void {
  series.color = color;
  if (series.fill) series.fill = { t: 'solid', c: color, a: 1 };
  if (series.line && series.line.t !== 'none') series.line = { ...series.line, c: color };
}

/** An empty cell has no value; what is no number counts as 0. */
function numberFrom(text: string): number | null {
  if (text.trim() === '') return null;
  // Commas count as thousands marks when exactly three digits follow each: "1,234.5" is 1234.5 and
  // "1,500" is 1500. Otherwise the first comma is a decimal one, so "1,5" is 1.5.
  const isGrouped = /^\s*-?\d{1,3}(,\d{3})+(\.|\s*$)/.test(text);
  const number = Number.parseFloat(isGrouped ? text.replaceAll(',', '') : text.replace(',', '.'));
  return Number.isFinite(number) ? number : 0;
}

/** The chart's data as a small sheet to type in. */
function datasheet(chart: ChartRecord, redraw: () => void, theme?: Theme): HTMLElement {
  const sheet = h('div', { class: 'chart-data', tabindex: 0 });
  const typed = (label: string, value: string, onInput: (text: string) => void, attributes = {}) => {
    const input = h('input', { type: 'text', class: 'field', 'aria-label': label, value, ...attributes });
    // As in a sheet's cell, what is typed takes the place of what stands there.
    input.addEventListener('focus', () => input.select());
    // The sheet is not filled again while someone types, as that would replace the very field that
    // has the focus.
    input.addEventListener('input', () => {
      onInput(input.value);
      redraw();
    });
    return input;
  };

  function seriesRow(series: ChartSeries): HTMLElement {
    const swatch = button(
      '',
      () => {
        colorMenu(swatch, { mode: 'plain', scheme: false }, (color) => {
          if (typeof color !== 'string') return;
          setSeriesColor(chart, series, color);
          swatch.style.background = color;
          redraw();
        });
      },
      { class: 'chart-swatch', 'aria-label': 'Series color' },
    );
    swatch.style.background = colorOfSeries(chart, series, theme);
    const name = typed('Series name', series.name, (text) => void (series.name = text));
    const cells = chart.cats.map((cat, i) => {
      const value = series.vals[i] ?? null;
      const set = (text: string) => void (series.vals[i] = numberFrom(text));
      const attributes = { inputmode: 'decimal', translate: 'no' };
      return h('td', null, typed(`${series.name}, ${cat}`, value === null ? '' : String(value), set, attributes));
    });
    return h('tr', null, h('th', { scope: 'row' }, swatch, name), cells);
  }

  const hasDates = isDate(chart.catFormat ?? 'General');
  /** Dates are typed as such, and kept as numbers. */
  const categoryFrom = (text: string) => {
    // A date that is understood becomes its serial number as text, counted by the chart's own date
    // system. Text that gives no number stays as typed.
    const { v } = hasDates ? parseInput(text, { date1904: chart.date1904 === true }) : { v: text };
    return typeof v === 'number' ? String(v) : text;
  };

  function fillSheet(): void {
    const heads = chart.cats.map((cat, i) => {
      const shown = hasDates ? categoryText(chart, i) : cat;
      return h(
        'th',
        { scope: 'col' },
        typed('Category', shown, (text) => setCategory(chart, i, categoryFrom(text))),
      );
    });
    const rows = chart.series.map((series) => seriesRow(series));
    clear(sheet).append(h('table', null, h('thead', null, h('tr', null, h('td'), heads)), h('tbody', null, rows)));
  }

  // The fields hold on to their series and column index, so after a change in the number of either
  // they have to be made again before the redraw.
  const changed = (change: () => void) => () => {
    change();
    fillSheet();
    redraw();
  };
  const addColumn = () => {
    chart.cats.push(t('Category {0}', chart.cats.length + 1));
    for (const { vals } of chart.series) vals.push(0);
  };
  const deleteColumn = () => {
    if (chart.cats.length <= 1) return;
    chart.cats.pop();
    // The category is already gone, so the new count is the index from which the lists are cut:
    // with 3 left, index 3 and beyond go. `xs` and `sizes` may be absent.
    for (const { vals, xs, sizes } of chart.series)
      for (const list of [vals, xs, sizes]) list?.splice(chart.cats.length);
  };
  const addRow = () => {
    const place = chart.series.length;
    // The new series has no group yet; `syncV2` puts it in the first one.
    chart.series.push({ name: t('Series {0}', place + 1), vals: chart.cats.map(() => 0) });
  };
  const deleteRow = () => {
    // One series remains at least. The place of the deleted one stays in its group until `syncV2`
    // filters it out.
    if (chart.series.length > 1) chart.series.pop();
  };
  const buttons = h(
    'div',
    { class: 'chart-buttons' },
    button('Add Column', changed(addColumn)),
    button('Delete Column', changed(deleteColumn)),
    button('Add Row', changed(addRow)),
    button('Delete Row', changed(deleteRow)),
  );
  fillSheet();
  return group('Datasheet', sheet, buttons);
}

/** Lets the user choose what a chart looks like, and type its data. */
export function edit(host: ChartHost, onDone: (chart: ChartRecord) => void, theme?: Theme): void {
  const chart = clone(host.chart ?? sample());
  const { w, h: height } = host;
  // A size is passed on when both sides are known and not zero.
  const size = w && height ? { size: { w, h: height } } : {};
  const data = (redraw: () => void) => [datasheet(chart, redraw, theme)];
  void askChartLook({ chart, theme, width: 720, data, ...size }).then((confirmed) => {
    if (confirmed) onDone(chart);
  });
}
