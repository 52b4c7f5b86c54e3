/*
 * Reads VML drawings: their size, their place on the page and the text of word art. The style
 * attribute is parsed once into a map, from which the box and the floating place are then taken.
 * The box in turn sets the letter size of word art, so it has to be worked out before that.
 * Lengths come out in points.
 */
import { PRESET } from '../../suite/core/preset-colors.ts';
import type { Placement, Shape } from '../../suite/drawing/model.ts';
import { at, descAll, present } from '../../suite/drawing/read/elements.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import type { FloatPlace } from '../model/blocks.ts';
import { twips } from './measures.ts';

/** Drawings in the markup of older files: where they lie, and the large letters of watermarks. */

const SHAPES = new Set(['shape', 'rect', 'roundrect', 'oval', 'line', 'group', 'image']);

export type Style = ReadonlyMap<string, string>;

/** The style of the drawing's outermost shape. */
export function styleOf(drawing: XmlElement): Style {
  const shape = drawing.children.find(({ localName }) => SHAPES.has(localName));
  // Names are lowercased and values keep their case. For a name given twice the last value stands,
  // and a missing shape or style yields no usable setting.
  const pairs = (shape?.getAttribute('style') ?? '').split(';').map((pair): [string, string] => {
    const colon = pair.indexOf(':');
    return [pair.slice(0, colon).trim().toLowerCase(), pair.slice(colon + 1).trim()];
  });
  return new Map(pairs);
}

/** In points; a number without a unit counts in pixels. */
function length(style: Style, name: string): number | undefined {
  const value = style.get(name);
  if (value === undefined || value === 'auto') return undefined;
  // A bare 100 gives 75 points, and 2in gives 144.
  return /[a-z]$/i.test(value) ? twips(value.toLowerCase()) : Number.parseFloat(value) * 0.75 || 0;
}

export function boxOf(style: Style): Placement {
  // The position stays at zero here, as floatOf tells where the drawing lies. A rotation that is
  // missing, unreadable or zero is left out.
  const rot = Number.parseFloat(style.get('rotation') ?? '') || 0;
  return { x: 0, y: 0, w: length(style, 'width') ?? 0, h: length(style, 'height') ?? 0, ...(rot && { rot }) };
}

const WRAPS: Record<string, FloatPlace['wrap']> = {
  square: 'square',
  tight: 'tight',
  through: 'through',
  topAndBottom: 'topBottom',
};
const RELATIVE: Record<string, string> = { text: 'column', char: 'column', line: 'paragraph' };

/** Undefined for a drawing that stands in the line. */
export function floatOf(drawing: XmlElement, style: Style): FloatPlace | undefined {
  if (style.get('position') !== 'absolute') return undefined;
  // An alignment takes the place of the offset, so the margin counts only when there is none or it
  // says absolute. The default reference, text, means the column across and the paragraph down.
  const axis = (name: 'horizontal' | 'vertical', margin: string): FloatPlace['x'] => {
    const align = style.get(`mso-position-${name}`);
    const relative = style.get(`mso-position-${name}-relative`) ?? 'text';
    const from = name === 'vertical' && relative === 'text' ? 'paragraph' : (RELATIVE[relative] ?? relative);
    return { from, ...(align && align !== 'absolute' ? { align } : { at: length(style, margin) ?? 0 }) };
  };
  const wrap = descAll(drawing, 'wrap')[0]?.getAttribute('type') ?? '';
  // A negative z-index puts the drawing behind the text.
  const isBehind = Number.parseInt(style.get('z-index') ?? '0', 10) < 0;
  return {
    wrap: WRAPS[wrap] ?? 'none',
    x: axis('horizontal', 'margin-left'),
    y: axis('vertical', 'margin-top'),
    gap: { top: 0, right: 9, bottom: 0, left: 9 },
    ...(isBehind && { behind: true }),
  };
}

function hex(color: string | null): string {
  // Only the part before the first space counts, so that "silver [3212]" is looked up as silver.
  // Missing and unknown names become light grey.
  const name = color?.split(/\s/)[0] ?? '';
  return name.startsWith('#') ? name : (PRESET[name.toLowerCase()] ?? '#C0C0C0');
}

/** Letters as large as their shape, as "DRAFT" behind the text of a page. */
export function wordArt(drawing: XmlElement, box: Placement): Pick<Shape, 'text' | 'fill' | 'line'> | undefined {
  const path = descAll(drawing, 'textpath').find((element) => element.hasAttribute('string'));
  const text = path?.getAttribute('string');
  // Turning away an empty text also keeps the letter count below, a divisor, above zero.
  if (!path || !text) return undefined;
  const font = /font-family:\s*(?:&quot;|["'])?([^;"'&]+)/.exec(path.getAttribute('style') ?? '')?.[1];
  const opacity = Number.parseFloat(at(descAll(drawing, 'fill')[0], 'opacity') ?? '1') || 1;
  const color = hex(path.parentElement?.getAttribute('fillcolor') ?? null);
  // Capitals are a little more than half as wide as their font is high.
  const sz = Math.min(box.h * 0.95, box.w / (Array.from(text).length * 0.56));
  // The size is bound by height or width, whichever is tighter: DRAFT in a box of 400 by 200 gets
  // min(190, 400 / 2.8), about 143 points.
  const props = { sz, ...present({ font }), fill: { t: 'solid' as const, c: color, a: opacity } };
  return {
    fill: { t: 'none' },
    line: { t: 'none', w: 0 },
    text: {
      anchor: 'ctr',
      wrap: false,
      center: true,
      insets: { l: 0, t: 0, r: 0, b: 0 },
      paragraphs: [{ props: { align: 'ctr' }, runs: [{ text, props }] }],
    },
  };
}
