import type { ChartObject, Theme } from '../drawing/model.ts';
import { partContext } from '../drawing/read/context.ts';
import { registeredPackage, type SourcePackage } from '../package/source-package.ts';
import { basisPlaceOf } from '../source/origins.ts';
import type { ChartRecord } from './model.ts';
import { render } from './paint/chart.ts';
import { readChart } from './read.ts';

const read = new WeakMap<SourcePackage, Map<string, { chart: ChartRecord | null; theme: Theme | undefined }>>();

/** A chart as its file has it, in the colours of the theme, or as it was read last. Null for one that can't be read. */
export function chartIn(pkg: SourcePackage, part: string, theme?: Theme): ChartRecord | null {
  const parts = read.get(pkg) ?? new Map<string, { chart: ChartRecord | null; theme: Theme | undefined }>();
  read.set(pkg, parts);
  const known = parts.get(part);
  if (known && (theme === undefined || known.theme === theme)) return known.chart;
  let chart: ChartRecord | null = null;
  try {
    chart = readChart(pkg.text(part) ?? '', partContext(pkg, part, theme));
  } catch {
    // Its place stays empty; the part itself is kept as it is.
  }
  parts.set(part, { chart, theme });
  return chart;
}

/** The document that has a chart's part. One that was copied here has it in another, maybe under a name that is taken here. */
export function homeOf(object: ChartObject, pkg: SourcePackage | null): SourcePackage | null {
  return object.source ? (registeredPackage(object.source) ?? null) : (basisPlaceOf(object)?.from?.pkg ?? pkg);
}

/** What draws the charts of a document among its other objects. Without a ground, what lies behind them shows through. */
export const chartPainter =
  (pkg: SourcePackage | null, theme?: Theme, ground?: null) =>
  (object: ChartObject): Element | null => {
    const home = homeOf(object, pkg);
    const chart =
      (object.chart as ChartRecord | undefined) ?? (home && object.part ? chartIn(home, object.part, theme) : null);
    return chart && render(chart, object.w, object.h, theme, ground);
  };
