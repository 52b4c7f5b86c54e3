/*
 * Writes a scene as the text of an SVG document. boardSvg sets up the page from the plan and hands
 * each item to itemSvg, which calls itself for the items inside a part. All markup passes through
 * one function that escapes attribute values, while content is inserted as it is, so text must be
 * escaped before it gets there.
 */
import { escapeXml } from '../../xml.ts';
import { CONNECTOR_COLOR } from '../look.ts';
import type { ExportPlan } from './plan.ts';
import type { Frame, Scene, SceneItem, Turn } from './scene-items.ts';

type Attributes = Record<string, string | number | undefined>;

/** Every value is escaped, since even a colour may come from an imported file. */
function element(name: string, attributes: Attributes, content?: string): string {
  // An undefined or empty value drops the whole attribute, which lets callers pass optional ones
  // freely. Zero is still written.
  const written = Object.entries(attributes).map(([key, value]) =>
    value === undefined || value === '' ? '' : ` ${key}="${escapeXml(String(value))}"`,
  );
  return `<${name}${written.join('')}${content === undefined ? '/>' : `>${content}</${name}>`}`;
}

/** `font` is the CSS font family of all text. */
export function boardSvg({ items }: Pick<Scene, 'items'>, plan: ExportPlan, font = 'sans-serif'): string {
  const { x, y, width, height, background, pixelWidth, pixelHeight } = plan;
  // The viewBox is in board units and the size in pixels, so the scaling comes from their ratio
  // and items keep their board coordinates: 400 units at scale 2 fill 800 pixels. An empty
  // background adds no rectangle.
  return element(
    'svg',
    {
      xmlns: 'http://www.w3.org/2000/svg',
      width: pixelWidth,
      height: pixelHeight,
      viewBox: `${x} ${y} ${width} ${height}`,
      'font-family': font,
    },
    (background && element('rect', { x, y, width, height, fill: background })) + items.map(itemSvg).join(''),
  );
}

const frameOf = ({ x, y, w, h }: Frame) => ({ x, y, width: w, height: h });

function itemSvg(item: SceneItem): string {
  switch (item.kind) {
    case 'rect': {
      const { fill, stroke, width = 1, radius: rx } = item;
      return element('rect', { ...frameOf(item), rx, fill, stroke, 'stroke-width': stroke && width });
    }
    case 'path': {
      const { x, y, d, fill, stroke, width = 1, dash } = item;
      // SVG fills a path with black unless told otherwise, hence the explicit none.
      return element('path', {
        transform: x || y ? `translate(${x} ${y})` : '',
        d,
        fill: fill || 'none',
        stroke,
        'stroke-width': stroke && width,
        'stroke-dasharray': dash,
        'stroke-linecap': 'round',
        'stroke-linejoin': 'round',
      });
    }
    case 'text':
      return textSvg(item);
    case 'image':
      return imageSvg(item);
    // The clip's viewBox equals its frame, so the items inside keep their coordinates. The turn
    // goes on the group outside the clip, and so the cut edge turns along with the content.
    case 'part': {
      const inside = item.items.map(itemSvg).join('');
      const content = item.clip
        ? // A nested viewport shows nothing outside itself.
          element(
            'svg',
            { ...frameOf(item.clip), viewBox: `${item.clip.x} ${item.clip.y} ${item.clip.w} ${item.clip.h}` },
            inside,
          )
        : inside;
      // Full opacity needs no group, but 0 must stay, so the test below is against undefined and
      // not for truth.
      const opacity = item.opacity === 1 ? undefined : item.opacity;
      return item.turn || opacity !== undefined
        ? element('g', { transform: item.turn && transformOf(item.turn), opacity }, content)
        : content;
    }
  }
}

/**
 * SVG applies the rightmost step first: the turning point moves to the origin, then come the
 * mirroring, the rotation and the way back. Mirroring after the rotation would reverse its sense
 * for a single flip. The angle is in radians, and SVG wants degrees.
 */
function transformOf({ x, y, angle, flipX, flipY }: Turn): string {
  const mirror = flipX || flipY ? ` scale(${flipX ? -1 : 1} ${flipY ? -1 : 1})` : '';
  return `translate(${x} ${y}) rotate(${(angle * 180) / Math.PI})${mirror} translate(${-x} ${-y})`;
}

function textSvg({ x, y, text, size, line, weight, color, centered }: SceneItem & { kind: 'text' }): string {
  const lines = text
    .split('\n')
    .map((content, index) => content && element('tspan', { x, y: y + index * line }, escapeXml(content)));
  return element(
    'text',
    {
      'font-size': size,
      'font-weight': weight === 400 ? undefined : weight,
      fill: color,
      'dominant-baseline': 'central',
      'text-anchor': centered ? 'middle' : undefined,
      'xml:space': 'preserve',
    },
    lines.join(''),
  );
}

function imageSvg(item: SceneItem & { kind: 'image' }): string {
  const { href, box, fit, radius } = item;
  if (!href) return element('rect', { ...frameOf(item), fill: 'none', stroke: CONNECTOR_COLOR });
  const size = { width: item.w, height: item.h };
  // The box, when given, overrides the position and size set before it, and the picture is
  // stretched to fill it. With neither box nor cover, the attribute is left out and SVG's default
  // fits the whole picture inside, centred.
  const picture = element('image', {
    href,
    x: 0,
    y: 0,
    ...size,
    ...box,
    preserveAspectRatio: fit === 'cover' ? 'xMidYMid slice' : box && 'none',
  });
  // The nested viewport starts at 0, 0, so the box is relative to the frame, and whatever sticks
  // out is cut off.
  return element(
    'svg',
    { ...frameOf(item), viewBox: `0 0 ${item.w} ${item.h}`, 'clip-path': radius && `inset(0 round ${radius}px)` },
    picture,
  );
}
