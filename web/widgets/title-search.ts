import { clamp } from '../../src/common/clamp.ts';
import { numberOr } from '../../src/common/numbers.ts';

const TITLE_SEARCH_POP_MIN_W = 260;
const TITLE_SEARCH_POP_MAX_W = 440;
const TITLE_SEARCH_POP_MAX_H = 400;
/** The popover's inset from the window's edges. */
export const TITLE_SEARCH_POP_PAD = 8;
/** Its distance from the title bar's controls. */
export const TITLE_SEARCH_POP_GAP = 6;

const HEIGHT_RATIO = 0.55;
const MIN_HEIGHT = 80;
/** A centred popover is placed before its content is known, as if it were this high. */
const HEIGHT_GUESS = 320;

type Box = Partial<Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>> | null | undefined;

export interface TitleSearchPopOptions {
  center?: boolean;
  pad?: number;
  minW?: number;
  maxW?: number;
  maxH?: number;
  maxHRatio?: number;
  /** The room that the window's controls take on either side. */
  safeLeft?: number;
  safeRight?: number;
}

export interface TitleSearchPopBox {
  left: number;
  top: number;
  bottom: number;
  width: number;
  maxHeight: number;
  flip: false;
}

/** The popover of the title-bar search, relative to its window: centred, or covering its trigger. */
export function layoutTitleSearchPop(
  winBox: Box,
  triggerBox: Box,
  opts: TitleSearchPopOptions = {},
): TitleSearchPopBox {
  const win = measure(winBox);
  const pad = numberOr(opts.pad, TITLE_SEARCH_POP_PAD);
  const maxW = numberOr(opts.maxW, TITLE_SEARCH_POP_MAX_W);
  const tallest = Math.min(
    numberOr(opts.maxH, TITLE_SEARCH_POP_MAX_H),
    Math.max(MIN_HEIGHT, win.height * numberOr(opts.maxHRatio, HEIGHT_RATIO)),
  );

  if (opts.center) {
    const width = clamp(win.width - 2 * pad, 0, maxW);
    const left = Math.max(pad, (win.width - width) / 2);
    const top = Math.max(pad, (win.height - Math.min(tallest, HEIGHT_GUESS)) / 2);
    return { left, top, bottom: pad, width, maxHeight: tallest, flip: false };
  }

  const trigger = measure(triggerBox);
  const safeLeft = Math.max(pad, numberOr(opts.safeLeft, pad));
  const safeRight = Math.max(pad, numberOr(opts.safeRight, pad));
  const inner = Math.max(0, win.width - safeLeft - safeRight);
  const width = inner >= numberOr(opts.minW, TITLE_SEARCH_POP_MIN_W) ? Math.min(inner, maxW) : inner;
  const centre = trigger.left - win.left + trigger.width / 2;
  const left = clamp(centre - width / 2, safeLeft, win.width - width - safeRight);
  const top = Math.max(0, trigger.top - win.top);
  return { left, top, bottom: pad, width, maxHeight: clamp(win.height - top - pad, 0, tallest), flip: false };
}

/** Whether the popover is centred after a focus request; an open one stays put unless the request says. */
export function nextTitleSearchCenter(open: boolean, current: boolean, opts: { center?: boolean } = {}): boolean {
  return !open || 'center' in opts ? Boolean(opts.center) : current;
}

function measure(box: Box) {
  return {
    left: numberOr(box?.left, 0),
    top: numberOr(box?.top, 0),
    width: Math.max(0, numberOr(box?.width, 0)),
    height: Math.max(0, numberOr(box?.height, 0)),
  };
}
