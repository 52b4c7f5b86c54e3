/*
 * Draws a round gauge filled with waves, without using any axes. Each item becomes a polygon with
 * a sine curve as its upper edge, clipped to the gauge's circle and, if motion is allowed, slid
 * sideways in a loop. The first item also draws the background, the rim and the label around its
 * own wave; later items return just their clipped wave. Sizes are worked out from the outside
 * inward: chart, outer radius, rim, then the liquid's radius `r`, on which the wave's measures
 * depend.
 */
import type { CustomSeriesRenderItem } from 'echarts';
import { clamp } from '../../../src/common/clamp.ts';
import { itemColour, lengthOf, payloadOf, textColour } from './render-pass.ts';

type Length = number | string;

interface Settings {
  /** The gauge's diameter, as a share of the chart's shorter side. */
  radius: Length;
  center: [x: Length, y: Length];
  amplitude: Length;
  waveLength: Length;
  waveAnimation: boolean;
  itemStyle: { color?: string; opacity?: number };
  backgroundStyle: { color?: string };
  outline: { show?: boolean; borderDistance?: number; itemStyle?: { borderColor?: string; borderWidth?: number } };
  label: {
    show?: boolean;
    formatter?: string | ((item: { value: number }) => string);
    color?: string;
    fontSize?: number;
    fontWeight?: Length;
  };
}

const WAVE_PERIOD_MS = 3200;

/** A round gauge with one wave for each item, a level from 0 to 1. The first item gives the label. */
export const liquidFill: CustomSeriesRenderItem = (params, api) => {
  const settings = payloadOf<Settings>(params);
  const { radius = '70%', center = ['50%', '50%'], outline = {}, label = {}, itemStyle = {} } = settings;
  const [width, height] = [api.getWidth(), api.getHeight()];
  const [cx, cy] = [lengthOf(center[0], width), lengthOf(center[1], height)];
  const outer = lengthOf(radius, Math.min(width, height)) / 2;
  const rim = outline.show === false ? 0 : (outline.itemStyle?.borderWidth ?? 3);
  // An outer radius of 100 with a rim of 3 and a distance of 4 leaves 93 for the liquid. Without a
  // rim the distance is dropped too.
  const r = Math.max(1, outer - (rim && rim + (outline.borderDistance ?? 4)));

  const order = params.dataIndexInside;
  const value = Number(api.value(0)) || 0;
  const colour = itemStyle.color ?? itemColour(api);
  const waveLength = Math.max(8, lengthOf(settings.waveLength ?? '80%', 2 * r));
  // An empty or full gauge gets a flat surface, since a wave would show liquid at level 0 and gaps
  // at level 1.
  const amplitude = value > 0 && value < 1 ? lengthOf(settings.amplitude ?? '4%', 2 * r) : 0;
  // Level 0 lies at the circle's bottom and level 1 at its top. With `cy` and `r` both 100, a
  // level of 0.25 gives y = 150.
  const surface = cy + r - 2 * r * clamp(value, 0, 1);

  // One wavelength longer than the gauge, so that sliding it by that much loops without a seam.
  const [left, right] = [cx - r - waveLength, cx + r];
  // The outline starts with the two bottom corners, right then left, so that the surface can
  // follow from left to right.
  const points = [
    [right, cy + r],
    [left, cy + r],
  ];
  for (let x = left; x <= right + 2; x += 2) {
    points.push([x, surface + amplitude * Math.sin((2 * Math.PI * x) / waveLength + 2 * order)]);
  }
  const moves = settings.waveAnimation !== false && !matchMedia('(prefers-reduced-motion: reduce)').matches;
  // Each further wave is slower, at 3200, 4800 and 6400 ms, and starts at another phase, so the
  // waves do not move as one.
  const slide = {
    duration: WAVE_PERIOD_MS * (1 + order / 2),
    loop: true,
    keyframes: [{ percent: 1, x: waveLength, shape: {} }],
  };
  const wave = {
    type: 'polygon' as const,
    x: 0,
    shape: { points },
    style: { fill: colour, opacity: itemStyle.opacity ?? 0.55 },
    keyframeAnimation: moves ? slide : [],
  };
  // The clip belongs to the group and not to the wave, so the circle stays put while the wave
  // slides beneath it.
  const liquid = {
    type: 'group' as const,
    clipPath: { type: 'circle' as const, shape: { cx, cy, r } },
    children: [wave],
  };
  if (order > 0) return liquid;

  // The label shows the unclamped value, so 1.2 reads 120% although the gauge is just full. A
  // formatter given as a string is shown as it is.
  const { formatter = `${Math.round(value * 100)}%` } = label;
  const text = typeof formatter === 'function' ? formatter({ value }) : formatter;
  return {
    type: 'group',
    children: [
      {
        type: 'circle',
        shape: { cx, cy, r },
        style: { fill: settings.backgroundStyle?.color ?? 'rgba(128,128,128,0.1)' },
      },
      {
        type: 'circle',
        shape: { cx, cy, r: Math.max(1, outer - rim / 2) },
        style: { fill: 'none', stroke: outline.itemStyle?.borderColor ?? colour, lineWidth: rim },
      },
      liquid,
      {
        type: 'text',
        z2: 10,
        invisible: label.show === false,
        style: {
          x: cx,
          y: cy,
          text,
          font: `${label.fontWeight ?? 'bold'} ${label.fontSize ?? Math.round(r / 2.6)}px sans-serif`,
          fill: label.color ?? textColour(),
          align: 'center',
          verticalAlign: 'middle',
        },
      },
    ],
  };
};
