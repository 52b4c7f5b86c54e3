import { clamp } from '../../../src/common/clamp.ts';

/** The centre and size of the dock element at which a flight ends, in viewport pixels. */
export interface FlightAnchor {
  x: number;
  y: number;
  w: number;
  h: number;
}

const MIN_SCALE = 0.02;
const FADE_FROM = 0.86;

export function easeInOutCubic(t: number): number {
  return t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2;
}

export function smoothstep(from: number, to: number, x: number): number {
  const t = clamp((x - from) / (to - from), 0, 1);
  return t * t * (3 - 2 * t);
}

/**
 * A window shrinking into its dock icon. The easing is baked into the samples, because the movement and the fade
 * follow different curves: the window stays opaque until it has nearly arrived.
 */
export function minimizeFrames(
  rect: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>,
  anchor: FlightAnchor,
  steps = 64,
): Keyframe[] {
  const dx = anchor.x - (rect.left + rect.width / 2);
  const dy = anchor.y - (rect.top + rect.height / 2);
  const sx = Math.max(anchor.w / rect.width, MIN_SCALE);
  const sy = Math.max(anchor.h / rect.height, MIN_SCALE);

  return Array.from({ length: steps + 1 }, (_, step) => {
    const progress = step / steps;
    const eased = easeInOutCubic(progress);
    const shift = (distance: number) => `${(distance * eased).toFixed(2)}px`;
    const scale = (end: number) => (1 + (end - 1) * eased).toFixed(4);
    return {
      transform: `translate3d(${shift(dx)}, ${shift(dy)}, 0) scale(${scale(sx)}, ${scale(sy)})`,
      opacity: 1 - smoothstep(FADE_FROM, 1, progress),
    };
  });
}
