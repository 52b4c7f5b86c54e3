import { darken, lighten, rgba } from '../../core/color.ts';
import { uid } from '../../core/data.ts';
import { s } from '../../core/dom.ts';
import { PX_PER_PT } from '../../core/units.ts';
import { parts } from '../geometry/geometry.ts';
import type { PathFill, ShapeDescriptor, SubPath } from '../geometry/types.ts';
import type { Fill, Line, Shadow } from '../model.ts';
import { shownColor } from '../read/colors.ts';
import { type Paint, paintOf } from './fills.ts';
import { withEnds } from './line-ends.ts';
import type { Look } from './look.ts';
import type { Surroundings } from './surroundings.ts';

/** How much lighter or darker a part of a shape is. */
const SHADES: Record<Exclude<PathFill, 'norm' | 'none'>, number> = {
  lighten: 0.4,
  lightenLess: 0.2,
  darken: -0.4,
  darkenLess: -0.2,
};

/** In widths of the line: dashes and gaps in turn. */
const DASHES: Record<string, readonly number[]> = {
  dot: [1, 3],
  sysDot: [1, 1],
  dash: [4, 3],
  sysDash: [3, 1],
  lgDash: [8, 3],
  dashDot: [4, 3, 1, 3],
  sysDashDot: [3, 1, 1, 1],
  lgDashDot: [8, 3, 1, 3],
  lgDashDotDot: [8, 3, 1, 3, 1, 3],
  sysDashDotDot: [3, 1, 1, 1, 1, 1],
};

/**
 * How much of its width a compound line leaves empty: from a stroke that wide, with another left in its middle. Around an
 * area, or beside a line, the gap may lie on one side only, which leaves a thick line on the other.
 */
const GAPS: Record<string, { empty: number; middle?: number; side?: 'in' | 'out' }> = {
  dbl: { empty: 1 / 3 },
  thickThin: { empty: 3 / 5, middle: 1 / 5, side: 'in' },
  thinThick: { empty: 3 / 5, middle: 1 / 5, side: 'out' },
  tri: { empty: 2 / 3, middle: 1 / 3 },
};

const CAPS: Record<string, string> = { rnd: 'round', sq: 'square' };

/** A line that is thinner than the screen can show is drawn this wide. */
const HAIRLINE = 0.5;

export interface Drawn {
  defs: SVGElement[];
  content: SVGElement[];
}

type DrawnLine = Exclude<Line, { t: 'none' }>;

export const isDrawn = (line: Line | undefined): line is DrawnLine => line !== undefined && line.t !== 'none';

export const lineColor = (line: DrawnLine, around: Surroundings): string => rgba(shownColor(line, around), line.a);

/** The attributes that draw a line as it is described. */
export function strokeOf(line: DrawnLine, around: Surroundings): Record<string, string | number | undefined> {
  const width = Math.max(line.w, HAIRLINE);
  const pattern = line.dashes ?? DASHES[line.dash];
  const round = line.cap === 'rnd';
  return {
    stroke: lineColor(line, around),
    'stroke-width': width,
    'stroke-linejoin': line.join ?? 'round',
    'stroke-linecap': CAPS[line.cap ?? ''],
    // Round ends add the width to a dash, which the pattern counts in already.
    'stroke-dasharray': pattern
      ?.map((part, i) => Math.max(0.01, part + (round ? (i % 2 ? 1 : -1) : 0)) * width)
      .join(' '),
  };
}

/** The strip beside an open line, as wide as the line, to the left (-1) or to the right (1) of its way. */
function strip(d: string, width: number, side: -1 | 1): string {
  const path = s('path', { d });
  const length = path.getTotalLength();
  const count = Math.min(500, Math.max(1, Math.ceil(length / 2)));
  const at = (i: number) => path.getPointAtLength((length * i) / count);
  const near: string[] = [];
  const far: string[] = [];
  for (let i = 0; i <= count; i++) {
    const [before, { x, y }, after] = [at(Math.max(0, i - 1)), at(i), at(Math.min(count, i + 1))];
    const [dx, dy] = [after.x - before.x, after.y - before.y];
    const scale = width / (Math.hypot(dx, dy) || 1);
    // Ends may reach out beyond the line itself.
    const over = i === 0 ? -scale : i === count ? scale : 0;
    const [px, py] = [x + dx * over, y + dy * over];
    near.push(`${px} ${py}`);
    far.unshift(`${px - dy * scale * side} ${py + dx * scale * side}`);
  }
  return `M${[...near, ...far].join('L')}z`;
}

/** A mask that leaves out the gaps of a compound line. */
function gapsMask(d: string, open: boolean | undefined, line: DrawnLine): { mask?: string; defs: SVGElement[] } {
  const gap = GAPS[line.cmpd ?? ''];
  if (!gap || line.w < 1.5) return { defs: [] };
  const id = uid('f');
  const stroke = (color: string, share = 0) =>
    share > 0 && s('path', { d, fill: 'none', stroke: color, 'stroke-width': share * line.w });
  const everywhere = { x: -1e4, y: -1e4, width: 2e4, height: 2e4 };
  /** An open line is thick on the side that would be the outer one, were it the upper edge of an area. */
  const area = {
    in: () => (open ? strip(d, line.w, -1) : `M-1e4 -1e4H1e4V1e4H-1e4z${d}`),
    out: () => (open ? strip(d, line.w, 1) : d),
  };
  const mask = s(
    'mask',
    { id, maskUnits: 'userSpaceOnUse', ...everywhere },
    s('rect', { ...everywhere, fill: 'white' }),
    stroke('black', gap.empty),
    stroke('white', gap.middle),
    gap.side && s('path', { d: area[gap.side](), fill: 'white', 'fill-rule': open ? 'nonzero' : 'evenodd' }),
  );
  return { mask: `url(#${id})`, defs: [mask] };
}

/** The shape's fill in a part of it, which may be lighter or darker. */
function shaded(part: SubPath, fill: Fill | undefined, paint: Paint, around: Surroundings): SVGElement[] {
  if (part.fill === 'none' || paint.value === 'none') return [];
  const area = { d: part.d, 'fill-rule': part.rule ?? 'evenodd' };
  if (part.fill === 'norm') return [s('path', { ...area, fill: paint.value })];
  const shade = SHADES[part.fill];
  if (fill?.t === 'solid') {
    const color = shownColor(fill, around);
    const mixed = shade > 0 ? lighten(color, shade) : darken(color, -shade);
    return [s('path', { ...area, fill: rgba(mixed, fill.a) })];
  }
  const veil = { fill: shade > 0 ? 'white' : 'black', opacity: Math.abs(shade) };
  return [s('path', { ...area, fill: paint.value }), s('path', { ...area, ...veil })];
}

function outline(part: SubPath, line: DrawnLine, around: Surroundings): Drawn {
  const { d, ends } = part.open ? withEnds(part.d, line.w, line) : { d: part.d, ends: [] };
  const { mask, defs } = gapsMask(d, part.open, line);
  const stroke = strokeOf(line, around);
  const { 'stroke-dasharray': _, ...solid } = stroke;
  const figures = ends.map((end) => {
    const paint = end.open ? { ...solid, fill: 'none', 'stroke-linejoin': 'miter' } : { fill: solid.stroke };
    return s('path', { d: end.d, transform: end.transform, ...paint });
  });
  return { content: [s('path', { d, fill: 'none', ...stroke, mask }), ...figures], defs };
}

export const shadowFilter = (shadow: Shadow | null | undefined, around: Surroundings): string =>
  shadow
    ? `drop-shadow(${shadow.dx}pt ${shadow.dy}pt ${shadow.blur / 2}pt ${rgba(shownColor(shadow, around), shadow.a)})`
    : '';

/** Thin lines are caught this far from their middle, in pixels. */
const REACH = 11;

export interface Frame {
  w: number;
  h: number;
  flipH?: boolean;
  flipV?: boolean;
}

/**
 * A shape with its lengths in pixels. Figures are drawn in them, as a page with thousands of pictures that the browser has
 * to stretch would take several times as long whenever anything on it moves.
 */
export function inPixels<T extends ShapeDescriptor | Frame>(shape: T): T & { unit: number } {
  const { w, h } = shape;
  const size = { w: w * PX_PER_PT, h: h * PX_PER_PT, unit: PX_PER_PT };
  const path = 'path' in shape ? shape.path : undefined;
  const paths = path?.paths.map((part) => ({ ...part, w: part.w || w, h: part.h || h }));
  return { ...shape, ...size, ...(paths && { path: { ...path, paths } }) };
}

export const lineInPixels = <T extends Line | undefined>(line: T): T =>
  line && { ...line, w: Math.max(line.w, HAIRLINE) * PX_PER_PT };

/** An SVG element of an object's size in pixels, whose content is mirrored as the object is. */
export function canvas({ w, h, flipH, flipV }: Frame, defs: readonly SVGElement[], content: readonly SVGElement[]) {
  const mirror =
    flipH || flipV
      ? `translate(${flipH ? w : 0} ${flipV ? h : 0}) scale(${flipH ? -1 : 1} ${flipV ? -1 : 1})`
      : undefined;
  // An image without any height would not be drawn, and one of broken pixels would be stretched to whole ones.
  const [width, height] = [Math.max(1, Math.ceil(w)), Math.max(1, Math.ceil(h))];
  return s(
    'svg',
    {
      class: 'drawn-figure',
      style: { width: `${width}px`, height: `${height}px` },
    },
    defs.length > 0 && s('defs', null, ...defs),
    s('g', { transform: mirror }, ...content),
  );
}

/** The areas and outlines of a shape, in its own coordinates. */
export function drawn(shape: ShapeDescriptor, { fill, line }: Look, around: Surroundings): Drawn {
  const paint = paintOf(fill, shape, around);
  const lined = isDrawn(line) ? line : undefined;
  const defs = [...paint.defs];
  const content: SVGElement[] = [];
  for (const part of parts(shape, shape.w, shape.h)) {
    content.push(...shaded(part, fill, paint, around));
    if (!part.stroke) continue;
    if (lined) {
      const edge = outline(part, lined, around);
      defs.push(...edge.defs);
      content.push(...edge.content);
    }
    if (!around.still && (part.open || paint.value === 'none')) {
      const width = Math.max(REACH, lined?.w ?? 0);
      content.push(s('path', { class: 'drawn-reach no-print', d: part.d, 'stroke-width': width }));
    }
  }
  return { defs, content };
}

/** A shape's or a connector's figure. */
export function figure(shape: ShapeDescriptor, look: Look, around: Surroundings): SVGSVGElement {
  const own = inPixels(shape);
  const { defs, content } = drawn(own, { ...look, line: lineInPixels(look.line) }, around);
  const svg = canvas(own, defs, content);
  svg.style.filter = shadowFilter(look.shadow, around);
  return svg;
}
