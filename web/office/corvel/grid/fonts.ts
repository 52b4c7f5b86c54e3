import { fontStack } from '../../suite/core/fonts.ts';
import { PX_PER_PT } from '../../suite/core/units.ts';
import type { Font } from '../model/style.ts';
import type { Workbook } from '../model/workbook.ts';

/** The family that a cell's font names, with the theme's in place of a scheme. */
export function fontFamily(wb: Workbook, { name, scheme }: Font): string {
  return (scheme && wb.theme?.fonts?.[scheme]) || name || 'Calibri';
}

/** The CSS of a font, `scale` times as large. */
export function fontCss(family: string, { b, i, sz = 11, va }: Font, scale = 1): string {
  const size = sz * PX_PER_PT * scale * (va ? 0.66 : 1);
  return `${i ? 'italic ' : ''}${b ? 'bold ' : ''}${Math.round(size * 100) / 100}px ${fontStack(family)}`;
}

let context: CanvasRenderingContext2D | null = null;
const widths = new Map<string, Map<string, number>>();
const MOST_TEXTS = 20_000;

/** Widths are asked for again and again while cells are painted, and measuring takes longer than painting. */
export function textWidth(font: string, text: string): number {
  let known = widths.get(font);
  if (!known || known.size > MOST_TEXTS) {
    known = new Map();
    widths.set(font, known);
  }
  const width = known.get(text);
  if (width !== undefined) return width;
  context ??= document.createElement('canvas').getContext('2d');
  if (!context) return text.length * 7;
  context.font = font;
  const measured = context.measureText(text).width;
  known.set(text, measured);
  return measured;
}

const signs = new Map<string, number[]>();

/**
 * The width of a text from those of its letters: exact for figures, and never too small by much. Most texts fit into their
 * cells, which this tells without measuring each of them.
 */
export function roughWidth(font: string, text: string): number {
  let known = signs.get(font);
  if (!known) {
    known = [];
    signs.set(font, known);
  }
  let width = 0;
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i);
    if (code > 0x2ff) return textWidth(font, text);
    width += known[code] ??= textWidth(font, String.fromCharCode(code));
  }
  return width;
}

/** For when further fonts have loaded. */
export function forgetWidths(): void {
  widths.clear();
  signs.clear();
}
