/*
 * Turns a fill from the model into what SVG or CSS can paint with. For SVG, the kind of fill
 * decides: a solid color becomes the value itself, while gradients, pictures and patterns become
 * elements under a fresh id, to which the value points as url(#id). The caller has to put these
 * elements into the document as well, or the reference finds nothing. Their coordinates are those
 * of the area to paint, with 0,0 at its top left corner. For CSS there is a separate, simpler way
 * that gives just a string.
 */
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

type PictureFill = Extract<Fill, { t: 'img' }>;

/**
 * Shared by the fills that paint nothing, so nobody may add to its defs.
 */
const NONE: Paint = { value: 'none', defs: [] };

/**
 * Sorted because SVG raises an offset that is smaller than the one before it: 0.5 after 1 would
 * count as 1. The fill's own array keeps its order.
 */
const gradientStops = (stops: readonly GradientStop[], around: Surroundings) =>
  stops
    .toSorted((a, b) => a.p - b.p)
    .map((stop) => s('stop', { offset: stop.p, 'stop-color': shownColor(stop, around), 'stop-opacity': stop.a }));

/** The line along which a gradient runs, long enough for its ends to meet the corners. */
function linear(ang: number, { w, h }: Size): Record<'x1' | 'y1' | 'x2' | 'y2', number> {
  const angle = (ang * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  // Half the length of the area's shadow on the gradient's direction. For 200 by 100 at 45 degrees
  // it is about 106, so the line runs from 25,-25 to 175,125 and its ends lie level with two
  // opposite corners. At 0 degrees it is 100, from 0,50 to 200,50.
  const half = (Math.abs(w * cos) + Math.abs(h * sin)) / 2;
  return { x1: w / 2 - cos * half, y1: h / 2 - sin * half, x2: w / 2 + cos * half, y2: h / 2 + sin * half };
}

/**
 * Insets from each side as shares of the size. Here they meet in a single point at the center.
 */
const MIDDLE: Sides = { l: 0.5, t: 0.5, r: 0.5, b: 0.5 };

function radial(focus: Sides, { w, h }: Size) {
  // The center of the focus rectangle. With l and t at 0 and r and b at 1 that is the top left
  // corner.
  const [cx, cy] = [(w * (focus.l + 1 - focus.r)) / 2, (h * (focus.t + 1 - focus.b)) / 2];
  // Reaches the corner farthest from the center, so the last stop falls on that corner.
  const r = Math.hypot(Math.max(cx, w - cx), Math.max(cy, h - cy));
  return { cx, cy, r };
}

/** A gradient that grows in rectangles: one linear gradient for each side, between the focus and that side. */
function rectangular(stops: readonly GradientStop[], focus: Sides, { w, h }: Size, around: Surroundings): Paint {
  const id = uid('f');
  // Right and bottom are insets too, so they count from the far side: with a width of 200 and 0.25
  // on both sides, the focus goes from 50 to 150.
  const [left, top, right, bottom] = [w * focus.l, h * focus.t, w * (1 - focus.r), h * (1 - focus.b)];
  // What lies above and below goes on under the sides, so that no seam shows between them.
  const edges = [
    { points: `0,0 ${w},0 ${w},${top} 0,${top}`, from: [0, top], to: [0, 0] },
    { points: `0,${bottom} ${w},${bottom} ${w},${h} 0,${h}`, from: [0, bottom], to: [0, h] },
    { points: `${w},0 ${w},${h} ${right},${bottom} ${right},${top}`, from: [right, 0], to: [w, 0] },
    { points: `0,${h} 0,0 ${left},${top} ${left},${bottom}`, from: [left, 0], to: [0, 0] },
  ];
  // Offset 0 lies at the focus and offset 1 at the outer side. The stops are made anew for each
  // side, since an element can have just one parent.
  const gradients = edges.map(({ from: [x1, y1], to: [x2, y2] }, i) => {
    const line = { id: `${id}${i}`, gradientUnits: 'userSpaceOnUse', x1, y1, x2, y2 };
    return s('linearGradient', line, gradientStops(stops, around));
  });
  const sides = edges.map(({ points }, i) => s('polygon', { points, fill: `url(#${id}${i})` }));
  // Insets that add up to more than 1 would give a negative size, which SVG doesn't allow.
  const inner = s('rect', { x: left, y: top, width: Math.max(0, right - left), height: Math.max(0, bottom - top) });
  // The stop with the smallest position, wherever it stands in the list, as it is the color at the
  // focus. There must be at least one stop, since reduce has no initial value here.
  const first = stops.reduce((before, stop) => (stop.p < before.p ? stop : before));
  inner.setAttribute('fill', rgba(shownColor(first, around), first.a));
  // One pattern as large as the area gathers the pieces, so that a single url can stand for them.
  // The inner rectangle comes last and lies on top.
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
  // From pixels to points, then to the units of the area: 300 pixels at 150 dpi are 144 points.
  // Null when the size is unknown, and then the picture is stretched instead of repeated.
  return w && h ? { w: ((w * 72) / dpiX) * unit, h: ((h * 72) / dpiY) * unit } : null;
}

const WHOLE: Sides = { l: 0, t: 0, r: 0, b: 0 };

/** What shows of a picture, as large as that. */
function cutPicture({ media: id, a, crop = WHOLE }: PictureFill, w: number, h: number): SVGImageElement {
  // The whole picture is larger than what shows of it. With a quarter cropped at the left and
  // right and a width of 100, it is 200 wide and starts at -50. The caller's svg frame cuts off
  // the rest. The lower limit keeps the divisor above zero.
  const [width, height] = [w / Math.max(0.001, 1 - crop.l - crop.r), h / Math.max(0.001, 1 - crop.t - crop.b)];
  const [x, y] = [-crop.l * width, -crop.t * height];
  return mediaImage(id, { x, y, width, height, style: 'image-orientation: none', opacity: a });
}

/** Where the first tile begins, which lies at one end of the area (0), in its middle or at the other end (1). */
const tilesFrom = (align: string, [start, end]: readonly [string, string], room: number): number =>
  room * (align === 'ctr' ? 0.5 : align.includes(start) ? 0 : align.includes(end) ? 1 : 0.5);

function tiles(fill: PictureFill, area: Size, natural: Size): Paint {
  const id = uid('f');
  const { unit = 1 } = area;
  const { x, y, w, h, align, flip } = fill.tiling ?? { x: 0, y: 0, w: 1, h: 1, align: 'tl', flip: 'none' };
  const [width, height] = [Math.max(0.5, natural.w * w), Math.max(0.5, natural.h * h)];
  // A mirrored direction needs two copies in the repeated cell, the picture and its mirror image,
  // so flipping both ways makes four.
  const [columns, rows] = [flip.includes('x') ? [1, -1] : [1], flip.includes('y') ? [1, -1] : [1]];
  const images = rows.flatMap((down) =>
    columns.map((right) => {
      // Each in a frame of its own, as what is cut off would show beside it.
      const frame = s('svg', { width, height }, cutPicture(fill, width, height));
      // Mirroring turns 0 to 40 into -40 to 0, and moving that by 80 puts it at 40 to 80, right
      // behind the first copy.
      const place = `translate(${right < 0 ? 2 * width : 0} ${down < 0 ? 2 * height : 0}) scale(${right} ${down})`;
      return s('g', { transform: place }, frame);
    }),
  );
  // The room is what one tile leaves free: a tile of 40 in an area of 100 starts at 60 when
  // aligned to the right, and at 30 in the middle. The offsets are in points and still need the
  // unit, which the natural size already has in it.
  const place = {
    x: tilesFrom(align, ['l', 'r'], area.w - width) + x * unit,
    y: tilesFrom(align, ['t', 'b'], area.h - height) + y * unit,
    width: width * columns.length,
    height: height * rows.length,
  };
  return {
    value: `url(#${id})`,
    defs: [s('pattern', { id, patternUnits: 'userSpaceOnUse', ...place }, images)],
  };
}

function picture(fill: PictureFill, area: Size): Paint {
  const natural = fill.tile ? naturalSize(fill.media, area.unit ?? 1) : null;
  if (natural) return tiles(fill, area, natural);
  const id = uid('f');
  const { w, h } = area;
  // Shares of the area that stay empty around the picture: 0.1 at the left and right of 200 leaves
  // 160, starting at 20.
  const { l, t, r, b } = fill.inset ?? WHOLE;
  const [width, height] = [Math.max(0, w * (1 - l - r)), Math.max(0, h * (1 - t - b))];
  const frame = s('svg', { x: w * l, y: h * t, width, height }, cutPicture(fill, width, height));
  const pattern = s('pattern', { id, patternUnits: 'userSpaceOnUse', width: w, height: h }, frame);
  return { value: `url(#${id})`, defs: [pattern] };
}

function pattern(fill: Extract<Fill, { t: 'patt' }>, { unit = 1 }: Size, around: Surroundings): Paint {
  const id = uid('f');
  const color = (c: string, ref?: typeof fill.fgRef) => shownColor({ c, ...(ref && { ref }) }, around);
  // Eight dots of 0.75 points make a tile of 6 points. The background fills the tile first, and
  // the dots lie on it. A preset without an entry is drawn as pct50.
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
      // CSS counts angles from the upward direction, the model from the rightward one: 0 becomes
      // 90deg, from left to right.
      return fill.path === 'lin' ? `linear-gradient(${fill.ang + 90}deg,${stops})` : `radial-gradient(${stops})`;
    }
    case 'img':
      // A size has to follow a position in this shorthand, hence the 0 0. Without a size the
      // browser repeats the picture as large as it is.
      return `url("${media.url(fill.media)}") ${fill.tile ? '' : '0 0 / 100% 100%'}`;
    case 'patt':
      // Just the foreground color stands for the pattern here.
      return shownColor({ c: fill.fg, ...(fill.fgRef && { ref: fill.fgRef }) }, around);
    default:
      return 'transparent';
  }
}
