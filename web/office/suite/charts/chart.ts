/*
 * Binds the chart functions to a getter for the theme, so that a page can draw, colour and edit
 * charts without passing one. The getter is asked when a call needs a theme rather than once here,
 * so the next call after a change of document takes the new colours.
 */
import type { Theme } from '../drawing/model.ts';
import { autoColor } from './colors.ts';
import { type ChartHost, edit, setSeriesColor } from './edit.ts';
import { sample, syncV2 } from './kinds.ts';
import { type ChartRecord, KINDS, PALETTE } from './model.ts';
import { render } from './paint/chart.ts';
import { readChart } from './read.ts';

/** Charts as a page offers them on its `L`. `theme` gives that of the document that is shown. */
export const createChart = (theme: () => Theme | undefined) => ({
  PALETTE,
  kinds: () => KINDS,
  sample,
  read: readChart,
  render: (chart: ChartRecord, width: number, height: number, own = theme()) => render(chart, width, height, own),
  autoColor: (index: number, count: number, style?: number, own = theme()) => autoColor(index, count, style, own),
  syncV2: (chart: ChartRecord, previousKind?: string) => syncV2(chart, previousKind, theme()),
  setSeriesColor,
  edit: (host: ChartHost, onDone: (chart: ChartRecord) => void) => edit(host, onDone, theme()),
});
