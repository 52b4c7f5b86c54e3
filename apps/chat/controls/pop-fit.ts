// Popovers are laid out above their anchor by the style sheet. This keeps them inside the window.

import { clamp } from '../../../src/common/clamp.ts';

type Rect = Pick<DOMRect, 'top' | 'bottom' | 'left' | 'right' | 'width' | 'height'>;

export interface FitOptions {
  prefer?: 'above' | 'below';
  margin?: number;
}

export interface Fit {
  /** The popover should go to the other side of its anchor. */
  flip: boolean;
  /** To the right. */
  dx: number;
  maxWidth: number;
  maxHeight: number;
}

export function fitPopBox(pop: Rect, bound: Rect, { prefer = 'above', margin = 8 }: FitOptions = {}): Fit {
  const [top, bottom] = [bound.top + margin, bound.bottom - margin];
  const [left, right] = [bound.left + margin, bound.right - margin];
  const [overflows, room, otherRoom] =
    prefer === 'above'
      ? [pop.top < top, pop.bottom - top, bottom - pop.bottom]
      : [pop.bottom > bottom, bottom - pop.top, pop.top - top];
  const flip = overflows && otherRoom > room;
  return {
    flip,
    dx: pop.left < left ? left - pop.left : Math.min(0, right - pop.right),
    maxWidth: Math.max(120, right - left),
    maxHeight: clamp(flip ? otherRoom : room, 80, bottom - top),
  };
}

/** The class "below" flips the popover. That is decided once; the second measurement only sizes and shifts it. */
export function applyFitPop(popover: HTMLElement, bound: Element, margin = 8): void {
  const { style } = popover;
  // Rectangles are in the page's pixels, which a larger font scale makes smaller than the app's.
  const px = (length: number) => `${length / popover.currentCSSZoom}px`;
  const fit = (prefer: FitOptions['prefer']) =>
    fitPopBox(popover.getBoundingClientRect(), bound.getBoundingClientRect(), { prefer, margin });

  popover.classList.remove('below');
  style.minWidth = style.maxWidth = style.maxHeight = style.transform = '';
  const { flip, maxWidth } = fit('above');
  style.maxWidth = px(maxWidth);
  if (parseFloat(getComputedStyle(popover).minWidth) > maxWidth) style.minWidth = px(maxWidth);
  popover.classList.toggle('below', flip);

  const { maxHeight, dx } = fit(flip ? 'below' : 'above');
  style.maxHeight = px(maxHeight);
  if (dx) style.transform = `translateX(${px(dx)})`;
}
