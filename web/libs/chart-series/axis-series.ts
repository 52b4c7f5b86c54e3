/*
 * Draws custom ECharts series that lie on a chart's axes. ECharts calls a renderer once for each
 * item; the renderer reads values through `api`, turns them into pixels with `point` and returns
 * shapes, or undefined to draw nothing. In `barRange` and `stage` each item has its own shape,
 * whereas `lineRange` and `violin` make one shape from many items, so a single item reads the
 * others by index and the rest return undefined. Settings come from the series' payload, with a
 * default for each one that is absent.
 */
import type { CustomSeriesRenderItem, CustomSeriesRenderItemAPI } from 'echarts';
import { itemColour, itemIndexes, lengthOf, oncePerPass, payloadOf, textColour } from './render-pass.ts';

/**
 * The number of intervals, so each side of a violin has 49 points and the whole outline 98.
 */
const VIOLIN_STEPS = 48;

function point(api: CustomSeriesRenderItemAPI, x: string | number, y: string | number): [number, number] {
  const [left = 0, top = 0] = api.coord([x, y]);
  return [left, top];
}

/** The pixels that one category takes along each axis. */
function bandSize(api: CustomSeriesRenderItemAPI): { width: number; height: number } {
  // `size` may give one number or a pair, and `flat` makes a list of either. A missing part counts
  // as 0.
  const [width = 0, height = 0] = [api.size?.([1, 1]) ?? []].flat();
  return { width, height };
}

/** A floating bar with its bounds written at its ends; items are [x, low, high]. */
export const barRange: CustomSeriesRenderItem = (params, api) => {
  const settings = payloadOf<{ barWidth: number | string; borderRadius: number; margin: number }>(params);
  const { barWidth = '60%', borderRadius = 4, margin = 10 } = settings;
  // A percentage is a share of the category's band: '60%' of a band 50 pixels wide gives a bar of
  // 30.
  const width = lengthOf(barWidth, bandSize(api).width);
  const [x, bottom] = point(api, api.value(0), api.value(1));
  // Pixels count downward, so the high value has the smaller y. That is why the height is `bottom
  // - top`, and why the margin is added below and subtracted above.
  const [, top] = point(api, api.value(0), api.value(2));
  const bound = (dimension: number, y: number) => ({
    type: 'text' as const,
    style: {
      x,
      y,
      text: String(api.value(dimension)),
      fill: textColour(),
      align: 'center',
      verticalAlign: 'middle',
    } as const,
  });
  return {
    type: 'group',
    children: [
      {
        type: 'rect',
        shape: { x: x - width / 2, y: top, width, height: bottom - top, r: borderRadius },
        style: { fill: itemColour(api) },
      },
      bound(1, bottom + margin),
      bound(2, top - margin),
    ],
  };
};

/** A band between two lines; items are [x, low, high]. The first item draws it all, so that it has no seams. */
export const lineRange: CustomSeriesRenderItem = (params, api) => {
  if (params.dataIndexInside > 0) return undefined;
  const { lineStyle = {}, areaStyle = {} } = payloadOf<{
    lineStyle: { color?: string; width?: number };
    areaStyle: { color?: string; opacity?: number };
  }>(params);
  const edge = (dimension: number) =>
    itemIndexes(params).map((index) => point(api, api.value(0, index), api.value(dimension, index)));
  // Both edges run in data order. The polygon follows the highs forward and the lows backward, or
  // its outline would cross itself. `toReversed` makes a copy, so the lower line below still gets
  // its points in order.
  const [low, high] = [edge(1), edge(2)];
  const line = { fill: 'none', stroke: lineStyle.color ?? itemColour(api), lineWidth: lineStyle.width ?? 1.5 };
  return {
    type: 'group',
    children: [
      {
        type: 'polygon',
        shape: { points: [...high, ...low.toReversed()] },
        style: { fill: areaStyle.color ?? itemColour(api), opacity: areaStyle.opacity ?? 0.2 },
      },
      { type: 'polyline', shape: { points: high }, style: line },
      { type: 'polyline', shape: { points: low }, style: line },
    ],
  };
};

/** The distribution of samples in each category; items are [category, value]. */
export const violin: CustomSeriesRenderItem = (params, api) => {
  const { bandWidthScale = 1, areaOpacity = 0.5 } = payloadOf<{ bandWidthScale: number; areaOpacity: number }>(params);
  // Grouping reads every item, so it is done once and shared; otherwise each item would repeat it.
  const categories = oncePerPass(params, () => Map.groupBy(itemIndexes(params), (index) => api.value(0, index)));
  const category = api.value(0);
  const members = categories.get(category) ?? [];
  // The indexes in a group ascend, so the category's first item draws the violin for all its
  // members.
  if (members[0] !== params.dataIndexInside) return undefined;

  const profile = densityProfile(members.map((index) => Number(api.value(1, index))).filter(Number.isFinite));
  // The half-width at the peak. With a band of 100 pixels and a scale of 1 it is 40, so the violin
  // takes up 80 at its widest.
  const reach = 0.4 * bandSize(api).width * bandWidthScale;
  const side = (direction: number) =>
    profile.map(({ value, density }) => {
      const [x, y] = point(api, category, value);
      return [x + direction * density * reach, y];
    });
  return {
    type: 'polygon',
    shape: { points: [...side(1), ...side(-1).toReversed()] },
    style: { fill: itemColour(api), fillOpacity: areaOpacity, stroke: itemColour(api), lineWidth: 1 },
  };
};

/** A Gaussian kernel estimate over the samples' range, with Silverman's bandwidth, scaled to a peak of 1. */
function densityProfile(samples: number[]): { value: number; density: number }[] {
  // The kernel sums are left without the usual constant factor, since dividing by the peak at the
  // end would cancel it.
  const sumOf = (term: (sample: number) => number) => samples.reduce((sum, sample) => sum + term(sample), 0);
  const mean = sumOf((sample) => sample) / samples.length;
  const deviation = Math.sqrt(sumOf((sample) => (sample - mean) ** 2) / samples.length);
  // Samples 1 to 5 have a deviation of 1.41 and get a bandwidth of about 1.09. A single sample, or
  // equal ones, would give 0 and a division by zero below, hence the 1.
  const bandwidth = 1.06 * deviation * samples.length ** -0.2 || 1;
  // Folding instead of spreading the samples into `Math.min` avoids the engine's limit on the
  // number of arguments.
  const least = samples.reduce((a, b) => Math.min(a, b), Infinity);
  const greatest = samples.reduce((a, b) => Math.max(a, b), -Infinity);
  const profile = Array.from({ length: VIOLIN_STEPS + 1 }, (_, step) => {
    const value = least + ((greatest - least) * step) / VIOLIN_STEPS;
    return { value, density: sumOf((sample) => Math.exp(-0.5 * ((value - sample) / bandwidth) ** 2)) };
  });
  const peak = Math.max(...profile.map(({ density }) => density));
  return profile.map(({ value, density }) => ({ value, density: density / peak }));
}

/** Phases over time, as in a sleep chart; items are [start, end, stage], with the stages on the y axis. */
export const stage: CustomSeriesRenderItem = (params, api) => {
  const { borderRadius = 6, verticalMargin = 8 } = payloadOf<{ borderRadius: number; verticalMargin: number }>(params);
  const [left, middle] = point(api, api.value(0), api.value(2));
  const [right] = point(api, api.value(1), api.value(2));
  // A band of 40 pixels with margins of 8 leaves 24. The minimum keeps a bar visible in a narrow
  // band.
  const height = Math.max(2, bandSize(api).height - 2 * verticalMargin);
  // The last item takes itself as the next, so its connecting line has no length.
  const next = Math.min(params.dataIndexInside + 1, params.dataInsideLength - 1);
  const [, nextMiddle] = point(api, api.value(0, next), api.value(2, next));
  return {
    type: 'group',
    children: [
      {
        type: 'line',
        shape: { x1: right, y1: middle, x2: right, y2: nextMiddle },
        style: { stroke: itemColour(api), opacity: 0.4 },
      },
      {
        type: 'rect',
        shape: { x: left, y: middle - height / 2, width: Math.max(2, right - left), height, r: borderRadius },
        style: { fill: itemColour(api) },
      },
    ],
  };
};
