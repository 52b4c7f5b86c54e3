import type katex from 'katex';
import { canvasBytes, loadSvg, SCALE, whiteCanvas } from './canvas.ts';
import { formulaStyles } from './formula-styles.ts';
import type { Picture } from './pictures.ts';

const DEFAULT_SIZE = 16;
const LINE_HEIGHT = 1.2;
/** A pixel whose colours are all above it is white. */
const WHITE = 244;
/** Kept around the ink, in pixels. */
const MARGIN = 2;

export const texOf = ({ dataset, textContent }: HTMLElement) => (dataset.math ?? textContent).trim();

export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The box around all that isn't white in a drawing on white ground; null when there is nothing. */
export function inkBounds(data: Uint8ClampedArray, width: number, height: number): Box | null {
  let [left, top, right, bottom] = [width, height, -1, -1];
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = (y * width + x) * 4;
      if (data[at]! > WHITE && data[at + 1]! > WHITE && data[at + 2]! > WHITE) continue;
      left = Math.min(left, x);
      right = Math.max(right, x);
      top = Math.min(top, y);
      bottom = y;
    }
  }
  return right < 0 ? null : { x: left, y: top, width: right - left + 1, height: bottom - top + 1 };
}

/**
 * A formula as a picture. It is typeset anew, as the preview cuts wide ones off. Rejects when its source has a mistake
 * or it can't be drawn.
 */
export async function formulaPicture(node: HTMLElement, typesetter: typeof katex): Promise<Picture> {
  const shown = node.querySelector('.katex') ?? node;
  const size = Number.parseFloat(getComputedStyle(shown).fontSize) || DEFAULT_SIZE;
  const host = document.createElement('div');
  host.style.cssText = `position: absolute; top: 0; left: -100000px; width: max-content; max-width: none; overflow: visible; font-size: ${size}px; line-height: ${LINE_HEIGHT}; text-indent: 0`;
  host.innerHTML = typesetter.renderToString(texOf(node), {
    displayMode: true,
    output: 'html',
    throwOnError: true,
    strict: 'ignore',
  });
  const formula = host.querySelector<HTMLElement>('.katex-display');
  if (!formula) throw new Error('There is no formula');
  formula.style.cssText = `display: inline-block; width: max-content; margin: 0; line-height: ${LINE_HEIGHT}`;
  const root = node.getRootNode();
  (root instanceof ShadowRoot ? root : document.body).append(host);
  try {
    // The layout asks for the fonts.
    formula.getBoundingClientRect();
    await document.fonts.ready;
    return await drawn(formula, size, await formulaStyles());
  } finally {
    host.remove();
  }
}

/** The room that a formula takes. Fractions and their bars can reach beyond its own box. */
function frameOf(formula: Element): Box {
  const own = formula.getBoundingClientRect();
  let { left, top, right, bottom } = own;
  for (const part of formula.querySelectorAll('*')) {
    const box = part.getBoundingClientRect();
    if (box.width === 0 && box.height === 0) continue;
    left = Math.min(left, box.left);
    top = Math.min(top, box.top);
    right = Math.max(right, box.right);
    bottom = Math.max(bottom, box.bottom);
  }
  return { x: left - own.left, y: top - own.top, width: right - left, height: bottom - top };
}

/** From the top of the formula's own box to the line on which its letters stand. */
function baselineOf(formula: Element): number {
  const strut = formula.querySelector('.katex-strut');
  if (!strut) return 0;
  const below = Number.parseFloat(getComputedStyle(strut).verticalAlign) || 0;
  return strut.getBoundingClientRect().bottom + below - formula.getBoundingClientRect().top;
}

async function drawn(formula: HTMLElement, size: number, styles: string): Promise<Picture> {
  const frame = frameOf(formula);
  const [beside, above] = [Math.ceil(size), 3 * Math.ceil(size)];
  const width = Math.ceil(frame.width) + 2 * beside;
  const height = Math.ceil(frame.height) + 2 * above;
  const copy = new XMLSerializer().serializeToString(formula);
  const image = await loadSvg(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">` +
      `<foreignObject width="${width}" height="${height}"><div xmlns="http://www.w3.org/1999/xhtml" ` +
      `style="display: inline-block; margin: 0; padding: ${above}px ${beside}px; white-space: nowrap; font-size: ${size}px; line-height: ${LINE_HEIGHT}; color: #000">` +
      `<style>${styles}</style><div style="display: inline-block; transform: translate(${-frame.x}px, ${-frame.y}px)">` +
      `${copy}</div></div></foreignObject></svg>`,
  );
  const { canvas, context } = whiteCanvas(width * SCALE, height * SCALE);
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  const ink = inkBounds(context.getImageData(0, 0, canvas.width, canvas.height).data, canvas.width, canvas.height);
  if (!ink) throw new Error('The formula is empty');

  const margin = MARGIN * SCALE;
  const [left, top] = [Math.max(0, ink.x - margin), Math.max(0, ink.y - margin)];
  const right = Math.min(canvas.width, ink.x + ink.width + margin);
  const bottom = Math.min(canvas.height, ink.y + ink.height + margin);
  const baseline = above - frame.y + baselineOf(formula);
  const cut = whiteCanvas(right - left, bottom - top);
  cut.context.drawImage(canvas, -left, -top);
  const bytes = await canvasBytes(cut.canvas);
  return {
    bytes,
    type: 'png',
    width: Math.round(cut.canvas.width / SCALE),
    height: Math.round(cut.canvas.height / SCALE),
    depth: Math.max(0, bottom / SCALE - baseline),
  };
}
