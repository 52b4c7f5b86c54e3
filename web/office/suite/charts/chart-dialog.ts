import { clear, h } from '../core/dom.ts';
import type { Theme } from '../drawing/model.ts';
import { dialog } from '../ui/dialog.ts';
import { check, field, select } from '../ui/fields.ts';
import { syncV2 } from './kinds.ts';
import { type ChartRecord, KINDS } from './model.ts';
import { render } from './paint/chart.ts';

const PREVIEW = { w: 300, h: 190 };

const LEGENDS = [
  ['r', 'Right|part'],
  ['b', 'Bottom|part'],
  ['t', 'Top|part'],
  ['l', 'Left|part'],
  ['none', 'None'],
] as const;

export interface ChartQuestion {
  /** Changed while the dialog is open, whether the user confirms it or not. */
  chart: ChartRecord;
  theme?: Theme | undefined;
  width: number;
  /** How large the chart is in the document, in points. */
  size?: { w: number; h: number };
  /** What the data are chosen or typed in. `redraw` shows what became of the chart. */
  data: (redraw: () => void) => Node[];
  /** The chart with its data as they are now; null while there are none. */
  shown?: () => ChartRecord | null;
  focus?: string;
}

/** Asks what a chart looks like, beside a picture of it. True when the user confirms. */
export async function askChartLook(question: ChartQuestion): Promise<boolean> {
  const { chart, theme, width, size = PREVIEW, data, shown = () => chart, focus } = question;
  const preview = h('div', { class: 'chart-preview' });

  function redraw(): void {
    syncV2(chart, undefined, theme);
    const now = shown();
    if (!now) return;
    const { w, h: height } = chart.v === 2 ? size : PREVIEW;
    const picture = render(now, w, height, theme);
    const scale = Math.min(PREVIEW.w / w, PREVIEW.h / height);
    picture.setAttribute('width', String(Number((w * scale).toFixed(2))));
    picture.setAttribute('height', String(Number((height * scale).toFixed(2))));
    clear(preview).append(picture);
  }
  const changing =
    <Value>(change: (value: Value) => void) =>
    (value: Value) => {
      change(value);
      redraw();
    };

  const title = h('input', { type: 'text', class: 'wide', value: chart.title ?? '' });
  const setTitle = changing((text: string) => (chart.title = text));
  title.addEventListener('input', () => setTitle(title.value));
  const kind = select(KINDS, chart.kind, (value) => {
    const before = chart.kind;
    chart.kind = value;
    syncV2(chart, before, theme);
    redraw();
  });
  const legend = select(
    LEGENDS,
    chart.legend ?? 'r',
    changing((value) => (chart.legend = value as NonNullable<ChartRecord['legend']>)),
  );
  const grid = check(
    'Major gridlines',
    chart.gridY !== false,
    changing((on) => (chart.gridY = on)),
  );
  const labels = check(
    'Show values',
    chart.labels === true,
    changing((on) => (chart.labels = on)),
  );
  const options = h(
    'div',
    { class: 'chart-options' },
    field('Chart &type:', kind),
    field('Chart t&itle:', title),
    field('&Legend:', legend),
    h('div', { class: 'chart-checks' }, grid, labels),
    data(redraw),
  );
  redraw();
  const picture = h('div', null, h('div', { class: 'chart-caption' }, 'Preview'), preview);
  const pressed = await dialog({
    title: 'Chart',
    width,
    body: h('div', { class: 'chart-edit' }, options, picture),
    ...(focus !== undefined && { focus }),
    buttons: [{ label: 'OK', primary: true }, { label: 'Cancel' }],
  }).done;
  if (pressed !== 0) return false;
  syncV2(chart, undefined, theme);
  chart.edited = true;
  return true;
}
