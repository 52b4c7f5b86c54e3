// Popovers are laid out above or below their anchor by the style sheet. This keeps them inside the window.

import { clamp } from '../../../src/common/clamp.ts';

type Rect = Pick<DOMRect, 'top' | 'bottom' | 'left' | 'right' | 'width' | 'height'>;

export type Side = 'above' | 'below';

const OTHER_SIDE = { above: 'below', below: 'above' } as const;

export interface FitOptions {
  prefer?: Side;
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

/** The class "below" says on which side the popover is. That is decided once; the second measurement only sizes it. */
export function applyFitPop(popover: HTMLElement, bound: Element, { prefer = 'above', margin = 8 }: FitOptions): void {
  const { style } = popover;
  // Rectangles are in the page's pixels, which a larger font scale makes smaller than the app's.
  const px = (length: number) => `${length / popover.currentCSSZoom}px`;

  function fitOn(side: Side): Fit {
    popover.classList.toggle('below', side === 'below');
    return fitPopBox(popover.getBoundingClientRect(), bound.getBoundingClientRect(), { prefer: side, margin });
  }

  style.minWidth = style.maxWidth = style.maxHeight = style.transform = '';
  const { flip, maxWidth } = fitOn(prefer);
  style.maxWidth = px(maxWidth);
  if (parseFloat(getComputedStyle(popover).minWidth) > maxWidth) style.minWidth = px(maxWidth);

  const { maxHeight, dx } = fitOn(flip ? OTHER_SIDE[prefer] : prefer);
  style.maxHeight = px(maxHeight);
  if (dx) style.transform = `translateX(${px(dx)})`;
}
