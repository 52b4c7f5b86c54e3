import { rotPt } from '../../core/geometry.ts';
import type { Placement } from '../model.ts';

/** Which side or corner is dragged: -1, 0 or 1 across and down. */
export interface Grip {
  across: -1 | 0 | 1;
  down: -1 | 0 | 1;
}

export interface ResizeOptions {
  /** Keeps the proportions. */
  proportional?: boolean;
  /** Keeps the middle instead of the opposite side. */
  centred?: boolean;
}

/** What a side drawn past its opposite one turns a size into. */
function side(size: number, grip: -1 | 0 | 1, by: number): { size: number; isMirrored: boolean } {
  const changed = size + grip * by;
  return { size: Math.abs(changed), isMirrored: changed < 0 };
}

/** A placement after its grip was dragged that far on the page. The opposite side or corner stays where it is. */
export function resized(place: Placement, grip: Grip, dx: number, dy: number, options: ResizeOptions = {}): Placement {
  const { rot = 0, flipH = false, flipV = false } = place;
  const drag = rotPt(dx, dy, 0, 0, -rot);
  const factor = options.centred ? 2 : 1;
  let across = side(place.w, grip.across, drag.x * factor);
  let down = side(place.h, grip.down, drag.y * factor);
  if (options.proportional && grip.across && grip.down && place.w && place.h) {
    const scale = Math.max(across.size / place.w, down.size / place.h);
    across = { ...across, size: place.w * scale };
    down = { ...down, size: place.h * scale };
  }
  const [w, h] = [across.size, down.size];
  // From the old middle to the new one, in the object's own directions.
  const shift = (grip_: -1 | 0 | 1, old: number, now: { size: number; isMirrored: boolean }) =>
    options.centred ? 0 : (grip_ * ((now.isMirrored ? -now.size : now.size) - old)) / 2;
  const moved = rotPt(shift(grip.across, place.w, across), shift(grip.down, place.h, down), 0, 0, rot);
  return {
    x: place.x + place.w / 2 + moved.x - w / 2,
    y: place.y + place.h / 2 + moved.y - h / 2,
    w,
    h,
    rot,
    flipH: flipH !== across.isMirrored,
    flipV: flipV !== down.isMirrored,
  };
}

/** A placement that goes along when the frame around it is stretched. */
export function stretched(place: Placement, from: Placement, to: Placement): Placement {
  const [sx, sy] = [from.w ? to.w / from.w : 1, from.h ? to.h / from.h : 1];
  const steep = Math.abs(Math.sin(((place.rot ?? 0) * Math.PI) / 180)) > Math.SQRT1_2;
  const [w, h] = [place.w * (steep ? sy : sx), place.h * (steep ? sx : sy)];
  const cx = to.x + (place.x + place.w / 2 - from.x) * sx;
  const cy = to.y + (place.y + place.h / 2 - from.y) * sy;
  return { ...place, x: cx - w / 2, y: cy - h / 2, w, h };
}
