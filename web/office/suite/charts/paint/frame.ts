import { s } from '../../core/dom.ts';
import type { Fill, Line, Theme } from '../../drawing/model.ts';
import { paintOf } from '../../drawing/paint/fills.ts';
import { isDrawn, strokeOf } from '../../drawing/paint/figure.ts';
import type { Layout } from '../model.ts';

export interface Rect {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** Makes the elements of one chart, in the colours of its theme. */
export class Brush {
  readonly theme: Theme | undefined;
  /** The size of the whole chart, of which layouts give shares. */
  readonly frame: { w: number; h: number };

  constructor(theme: Theme | undefined, frame: { w: number; h: number }) {
    this.theme = theme;
    this.frame = frame;
  }

  /** By how much somebody has moved a text from where it would lie by itself. */
  shift({ x = 0, y = 0 }: Layout = {}): [dx: number, dy: number] {
    return [x * this.frame.w, y * this.frame.h];
  }

  private get around() {
    return this.theme ? { theme: this.theme } : {};
  }

  /** The attributes of a figure that fills that box. What a gradient or a pattern needs goes before it. */
  look(fill: Fill | undefined, line: Line | undefined, box: Rect) {
    const { value, defs } = paintOf(fill, box, this.around);
    // They are made for a figure at the origin. The last one is what the figure is filled with.
    const filling = defs.at(-1);
    const transform = filling?.localName === 'pattern' ? 'patternTransform' : 'gradientTransform';
    filling?.setAttribute(transform, `translate(${box.x} ${box.y}) ${filling.getAttribute(transform) ?? ''}`.trim());
    const stroke = isDrawn(line) ? strokeOf(line, this.around) : { stroke: 'none' };
    const attributes: Record<string, string | number | undefined> = { fill: value, ...stroke };
    return { attributes, defs };
  }

  rect(box: Rect, fill: Fill | undefined, line: Line | undefined): SVGElement[] {
    const { x, y, w, h } = box;
    const { attributes, defs } = this.look(fill, line, box);
    if (attributes.fill === 'none' && attributes.stroke === 'none') return [];
    return [...defs, s('rect', { x, y, width: Math.max(0, w), height: Math.max(0, h), ...attributes })];
  }

  line(x1: number, y1: number, x2: number, y2: number, line: Line | undefined): SVGElement[] {
    if (!isDrawn(line)) return [];
    return [s('line', { x1, y1, x2, y2, ...strokeOf(line, this.around) })];
  }

  path(d: string, fill: Fill | undefined, line: Line | undefined, box: Rect): SVGElement[] {
    const { attributes, defs } = this.look(fill, line, box);
    return [...defs, s('path', { d, ...attributes })];
  }
}

export const solid = (c: string, a = 1): Fill => ({ t: 'solid', c, a });
export const stroke = (c: string, w = 0.75, dash = 'solid'): Line => ({ c, w, dash });
