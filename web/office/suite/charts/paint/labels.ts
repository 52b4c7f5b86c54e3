import { text } from '../../../../../src/common/number-formats/format-value.ts';
import type { ChartRecord, ChartSeries, DataLabels } from '../model.ts';

/** A number without the dust behind its tenth digit. */
export const shownNumber = (value: number, format?: string, date1904 = false): string =>
  text(format ?? 'General', Number(value.toPrecision(10)), { date1904 });

/** The text at an axis for one of its categories. */
export function categoryText({ cats, catFormat, date1904 }: ChartRecord, i: number, format = catFormat): string {
  const own = cats[i] ?? '';
  const number = own.trim() === '' ? NaN : Number(own);
  return Number.isFinite(number) && format ? shownNumber(number, format, date1904) : own;
}

/** How the label of a point looks: as its own says, or like all of its series. */
export const labelAt = ({ lbl, points, unlabelled }: ChartSeries, i: number): DataLabels | undefined =>
  unlabelled?.includes(i) ? undefined : (points?.[i]?.lbl ?? lbl);

/** What stands beside a point; empty for nothing. */
export function labelText(chart: ChartRecord, series: ChartSeries, i: number, share?: number): string {
  const lbl = labelAt(series, i);
  const value = series.vals[i];
  if (!lbl || value === null || value === undefined) return '';
  const percent = share === undefined ? null : shownNumber(share, /%/.test(lbl.format ?? '') ? lbl.format : '0%');
  const number = shownNumber(
    value,
    lbl.format && !(lbl.showPercent && /%/.test(lbl.format)) ? lbl.format : series.format,
    chart.date1904,
  );
  const known: Record<string, string | null> = {
    SERIESNAME: series.name,
    CATEGORYNAME: categoryText(chart, i),
    XVALUE: String(series.xs?.[i] ?? ''),
    VALUE: number,
    YVALUE: number,
    PERCENTAGE: percent,
  };
  if (lbl.text !== undefined)
    return lbl.text.replace(/\[([A-Z]+)\]/g, (written, kind: string) => known[kind] ?? written);
  const parts = [
    lbl.showSer ? series.name : null,
    lbl.showCat ? categoryText(chart, i) : null,
    lbl.showVal ? number : null,
    lbl.showPercent ? percent : null,
  ];
  return parts.filter((part) => part !== null).join(lbl.separator ?? (lbl.showPercent || lbl.showCat ? '; ' : ', '));
}
