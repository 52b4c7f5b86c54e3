import { clamp } from '../../clamp.ts';
import { finite, whole } from '../model/fields.ts';

export const POP_GAP = 8;
const BAR_HEIGHT = 44;

/** In screen pixels. */
export interface ScreenRect {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** Without `right` or `bottom`, it is unbounded on that side. */
type Host = Pick<ScreenRect, 'left' | 'top'> & Partial<ScreenRect>;
type Maybe<T> = T | null | undefined;
type PopSize = { w: number; h: number };
type Placement = { left: number; top: number } | null;

/**
 * Where a popover goes in `host`: on axis "y" beside a vertical toolbar's button, on axis "x" under or over a
 * horizontal bar's, on the side away from `avoid`. Null when something has not been measured yet.
 */
export function popByButton(
  button: Maybe<ScreenRect>,
  host: Maybe<Host>,
  size: Maybe<PopSize>,
  { axis = 'y', avoid }: { axis?: 'x' | 'y'; avoid?: Maybe<Pick<ScreenRect, 'top' | 'bottom'>> } = {},
): Placement {
  if (!button || !host || !size) return null;
  const { w, h } = size;
  if (![button.left, button.top, button.right, button.bottom, host.left, host.top, w, h].every(Number.isFinite))
    return null;

  const [right, bottom] = [finite(host.right), finite(host.bottom)];
  const place = (left: number, top: number) => ({ left: whole(left - host.left), top: whole(top - host.top) });
  const [minLeft, minTop] = [host.left + POP_GAP, host.top + POP_GAP];

  if (axis === 'x') {
    const above =
      avoid && Number.isFinite(avoid.top + avoid.bottom)
        ? avoid.top + avoid.bottom >= button.top + button.bottom
        : bottom === undefined || bottom - button.bottom < h + POP_GAP;
    const left = right === undefined ? button.left : clamp(button.left, minLeft, right - POP_GAP - w);
    return place(left, above ? button.top - POP_GAP - h : button.bottom + POP_GAP);
  }
  const fitsRight = button.right + POP_GAP + w <= (right ?? Infinity) - POP_GAP;
  const fitsBelow = button.top + h <= (bottom ?? Infinity) - POP_GAP;
  const left = fitsRight ? button.right + POP_GAP : button.left - POP_GAP - w;
  return place(Math.max(minLeft, left), Math.max(minTop, fitsBelow ? button.top : button.bottom - h));
}

/** Beside the whole selection bar, level with one of its buttons. */
export function popBesideBar(
  bar: Maybe<Partial<ScreenRect>>,
  button: Maybe<ScreenRect>,
  host: Maybe<Host>,
  size: Maybe<PopSize>,
): Placement {
  if (!button) return null;
  const [left, right] = [finite(bar?.left), finite(bar?.right)];
  const anchor =
    left === undefined || right === undefined ? button : { left, right, top: button.top, bottom: button.bottom };
  return popByButton(anchor, host, size);
}

/** Under or over the button that lies `left` pixels into a bar. */
export function popUnderBar(
  left: number,
  bar: Maybe<Pick<ScreenRect, 'left' | 'bottom'> & Partial<ScreenRect>>,
  stage: Maybe<Pick<ScreenRect, 'left'> & Partial<ScreenRect>>,
  size: Maybe<PopSize>,
  avoid?: Maybe<ScreenRect>,
): Placement {
  if (!bar || !stage) return null;
  const x = bar.left + left;
  const anchor = { left: x, right: x, top: finite(bar.top) ?? bar.bottom - BAR_HEIGHT, bottom: bar.bottom };
  const host = { left: stage.left, top: finite(stage.top) ?? 0, right: stage.right, bottom: stage.bottom };
  return popByButton(anchor, host, size, { axis: 'x', avoid });
}

/** The window position of a toolbar menu of `rows` rows. */
export function menuAnchor(
  rect: Maybe<Pick<ScreenRect, 'right' | 'top'> & Partial<ScreenRect>>,
  rows: number,
  viewH?: number,
) {
  if (!rect) return null;
  const { right, top } = rect;
  const button = { right, top, left: finite(rect.left) ?? right, bottom: finite(rect.bottom) ?? top };
  const host = { left: 0, top: 0, right: 100_000, bottom: finite(viewH) ?? 800 };
  const placed = popByButton(button, host, { w: 200, h: Math.max(1, rows) * 34 + 10 }, { axis: 'x' });
  return placed && { x: placed.left, y: placed.top };
}
