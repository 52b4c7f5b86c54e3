import { rgba } from '../../core/color.ts';
import { s } from '../../core/dom.ts';
import { uid } from '../../core/data.ts';
import { media } from '../../files/media.ts';
import { patternPath, PATTERNS } from '../geometry/patterns.ts';
import type { Fill, GradientStop, Sides } from '../model.ts';
import { shownColor } from '../read/colors.ts';
import { mediaImage } from './media-image.ts';
import type { Surroundings } from './surroundings.ts';

export interface Paint {
  /** For the `fill` of an SVG element. */
  value: string;
  /** What the value refers to. */
  defs: SVGElement[];
}

interface Size {
  w: number;
  h: number;
  /** How many of its units make a point; 1 when absent. */
  unit?: number;
}

const NONE: Paint = { value: 'none', defs: [] };

const gradientStops = (stops: readonly GradientStop[], around: Surroundings) =>
  stops
    .toSorted((a, b) => a.p - b.p)
    .map((stop) => s('stop', { offset: stop.p, 'stop-color': shownColor(stop, around), 'stop-opacity': stop.a }));

/** The line along which a gradient runs, long enough for its ends to meet the corners. */
function linear(ang: number, { w, h }: Size): Record<'x1' | 'y1' | 'x2' | 'y2', number> {
  const angle = (ang * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const half = (Math.abs(w * cos) + Math.abs(h * sin)) / 2;
  return { x1: w / 2 - cos * half, y1: h / 2 - sin * half, x2: w / 2 + cos * half, y2: h / 2 + sin * half };
}

const MIDDLE: Sides = { l: 0.5, t: 0.5, r: 0.5, b: 0.5 };

function radial(focus: Sides, { w, h }: Size) {
  const [cx, cy] = [(w * (focus.l + 1 - focus.r)) / 2, (h * (focus.t + 1 - focus.b)) / 2];
  const r = Math.hypot(Math.max(cx, w - cx), Math.max(cy, h - cy));
  return { cx, cy, r };
}

/** A gradient that grows in rectangles: one linear gradient for each side, between the focus and that side. */
function rectangular(stops: readonly GradientStop[], focus: Sides, { w, h }: Size, around: Surroundings): Paint {
  const id = uid('f');
  const [left, top, right, bottom] = [w * focus.l, h * focus.t, w * (1 - focus.r), h * (1 - focus.b)];
  // What lies above and below goes on under the sides, so that no seam shows between them.
  const edges = [
    { points: `0,0 ${w},0 ${w},${top} 0,${top}`, from: [0, top], to: [0, 0] },
    { points: `0,${bottom} ${w},${bottom} ${w},${h} 0,${h}`, from: [0, bottom], to: [0, h] },
    { points: `${w},0 ${w},${h} ${right},${bottom} ${right},${top}`, from: [right, 0], to: [w, 0] },
    { points: `0,${h} 0,0 ${left},${top} ${left},${bottom}`, from: [left, 0], to: [0, 0] },
  ];
  const gradients = edges.map(({ from: [x1, y1], to: [x2, y2] }, i) => {
    const line = { id: `${id}${i}`, gradientUnits: 'userSpaceOnUse', x1, y1, x2, y2 };
    return s('linearGradient', line, gradientStops(stops, around));
  });
  const sides = edges.map(({ points }, i) => s('polygon', { points, fill: `url(#${id}${i})` }));
  const inner = s('rect', { x: left, y: top, width: Math.max(0, right - left), height: Math.max(0, bottom - top) });
  const first = stops.reduce((before, stop) => (stop.p < before.p ? stop : before));
  inner.setAttribute('fill', rgba(shownColor(first, around), first.a));
  const pattern = s('pattern', { id, patternUnits: 'userSpaceOnUse', width: w, height: h }, ...sides, inner);
  return { value: `url(#${id})`, defs: [...gradients, pattern] };
}

function gradient(fill: Extract<Fill, { t: 'grad' }>, size: Size, around: Surroundings): Paint {
  const { stops, ang, path, focus = MIDDLE } = fill;
  if (path === 'rect' || path === 'shape') return rectangular(stops, focus, size, around);
  const id = uid('f');
  const colors = gradientStops(stops, around);
  const units = { id, gradientUnits: 'userSpaceOnUse' };
  const element =
    path === 'circle'
      ? s('radialGradient', { ...units, ...radial(focus, size) }, colors)
      : s('linearGradient', { ...units, ...linear(ang, size) }, colors);
  return { value: `url(#${id})`, defs: [element] };
}

/** The size at which a picture is repeated. */
function naturalSize(id: string, unit: number): Size | null {
  const { w, h, dpiX = 96, dpiY = 96 } = media.get(id)?.size ?? {};
  return w && h ? { w: ((w * 72) / dpiX) * unit, h: ((h * 72) / dpiY) * unit } : null;
}

function picture(fill: Extract<Fill, { t: 'img' }>, { w, h, unit = 1 }: Size): Paint {
  const id = uid('f');
  const { l, t, r, b } = fill.crop ?? { l: 0, t: 0, r: 0, b: 0 };
  const tiled = (fill.tile && naturalSize(fill.media, unit)) || { w, h };
  const shown = { w: tiled.w / Math.max(0.001, 1 - l - r), h: tiled.h / Math.max(0.001, 1 - t - b) };
  const image = mediaImage(fill.media, {
    x: -l * shown.w,
    y: -t * shown.h,
    width: shown.w,
    height: shown.h,
    style: 'image-orientation: none',
    opacity: fill.a,
  });
  const pattern = s('pattern', { id, patternUnits: 'userSpaceOnUse', width: tiled.w, height: tiled.h }, image);
  return { value: `url(#${id})`, defs: [pattern] };
}

function pattern(fill: Extract<Fill, { t: 'patt' }>, { unit = 1 }: Size, around: Surroundings): Paint {
  const id = uid('f');
  const color = (c: string, ref?: typeof fill.fgRef) => shownColor({ c, ...(ref && { ref }) }, around);
  const element = s(
    'pattern',
    // A dot of the pattern is a pixel of the page.
    { id, patternUnits: 'userSpaceOnUse', width: 8, height: 8, patternTransform: `scale(${0.75 * unit})` },
    s('rect', { width: 8, height: 8, fill: color(fill.bg, fill.bgRef) }),
    s('path', { d: patternPath(PATTERNS[fill.prst] ?? PATTERNS.pct50 ?? []), fill: color(fill.fg, fill.fgRef) }),
  );
  return { value: `url(#${id})`, defs: [element] };
}

/** What paints an area of that size. */
export function paintOf(fill: Fill | undefined, size: Size, around: Surroundings): Paint {
  switch (fill?.t) {
    case 'solid':
      return { value: rgba(shownColor(fill, around), fill.a), defs: [] };
    case 'grad':
      return gradient(fill, size, around);
    case 'img':
      return picture(fill, size);
    case 'patt':
      return pattern(fill, size, around);
    default:
      return NONE;
  }
}

/** The fill as a CSS background, for cells and text. */
export function cssFill(fill: Fill | undefined, around: Surroundings): string {
  switch (fill?.t) {
    case 'solid':
      return rgba(shownColor(fill, around), fill.a);
    case 'grad': {
      const stops = fill.stops.map((stop) => `${rgba(shownColor(stop, around), stop.a)} ${stop.p * 100}%`).join(',');
      return fill.path === 'lin' ? `linear-gradient(${fill.ang + 90}deg,${stops})` : `radial-gradient(${stops})`;
    }
    case 'img':
      return `url("${media.url(fill.media)}") ${fill.tile ? '' : '0 0 / 100% 100%'}`;
    case 'patt':
      return shownColor({ c: fill.fg, ...(fill.fgRef && { ref: fill.fgRef }) }, around);
    default:
      return 'transparent';
  }
}
