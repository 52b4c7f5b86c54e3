import { s } from '../../core/dom.ts';
import type { Fill, Line, Theme } from '../../drawing/model.ts';
import { paintOf } from '../../drawing/paint/fills.ts';
import { isDrawn, strokeOf } from '../../drawing/paint/figure.ts';

export interface Rect {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** Makes the elements of one chart, in the colours of its theme. */
export class Brush {
  readonly theme: Theme | undefined;

  constructor(theme: Theme | undefined) {
    this.theme = theme;
  }

  private get around() {
    return this.theme ? { theme: this.theme } : {};
  }

  /** The attributes of a figure of that size. What a gradient or a pattern needs goes before it. */
  look(fill: Fill | undefined, line: Line | undefined, size: { w: number; h: number }) {
    const { value, defs } = paintOf(fill, size, this.around);
    const stroke = isDrawn(line) ? strokeOf(line, this.around) : { stroke: 'none' };
    const attributes: Record<string, string | number | undefined> = { fill: value, ...stroke };
    return { attributes, defs };
  }

  rect({ x, y, w, h }: Rect, fill: Fill | undefined, line: Line | undefined): SVGElement[] {
    const { attributes, defs } = this.look(fill, line, { w, h });
    if (attributes.fill === 'none' && attributes.stroke === 'none') return [];
    return [...defs, s('rect', { x, y, width: Math.max(0, w), height: Math.max(0, h), ...attributes })];
  }

  line(x1: number, y1: number, x2: number, y2: number, line: Line | undefined): SVGElement[] {
    if (!isDrawn(line)) return [];
    return [s('line', { x1, y1, x2, y2, ...strokeOf(line, this.around) })];
  }

  path(d: string, fill: Fill | undefined, line: Line | undefined, size: { w: number; h: number }): SVGElement[] {
    const { attributes, defs } = this.look(fill, line, size);
    return [...defs, s('path', { d, ...attributes })];
  }
}

export const solid = (c: string, a = 1): Fill => ({ t: 'solid', c, a });
export const stroke = (c: string, w = 0.75, dash = 'solid'): Line => ({ c, w, dash });

/** What gridlines are where the file says nothing: the text's colour, half seen. */
export const FAINT: Line = { c: '#000000', a: 0.47, ref: { scheme: 'tx1' }, w: 0.75, dash: 'solid' };
