/*
 * Two drags change which part of a picture shows: one moves the sides of the frame while the
 * picture stays put on the page, the other slides the picture while the frame stays put. Both go
 * through one helper, which takes the placement and crop at the press, finds the rectangle of the
 * uncut picture in the frame's own unturned coordinates, and turns what each step returns back
 * into shares of that rectangle. Each step starts again from the objects at the press, so rounding
 * does not pile up during a drag.
 */
import { type Rect, rotPt } from '../../core/geometry.ts';
import { N } from '../../page/i18n.ts';
import { edited } from '../../source/origins.ts';
import type { Picture, Placement, Sides } from '../model.ts';
import type { Dragging } from './drags.ts';
import { changeObjects, movedTo, placesOf } from './records.ts';
import type { Grip } from './resize.ts';

/** Cutting a picture: its frame moves over the whole, or the whole behind its frame. */

const UNCUT: Sides = { l: 0, t: 0, r: 0, b: 0 };

/** Where the whole of a cut picture would lie, seen from its frame. */
export function wholeOf({ w, h }: Placement, { l, t, r, b }: Sides = UNCUT): Rect {
  // A frame 150 wide with l 0.1 and r 0.15 shows 0.75 of a whole that is 200 wide and begins at
  // -20. The floor of 0.001 keeps the divisor positive when the cuts add up to 1 or more.
  const [width, height] = [w / Math.max(0.001, 1 - l - r), h / Math.max(0.001, 1 - t - b)];
  return { x: -l * width, y: -t * height, w: width, h: height };
}

function cropOf({ w, h }: Placement, whole: Rect): Sides {
  // Adding 0 turns the negative zero that an uncut side can give into a plain 0.
  const share = (value: number) => Math.round(value * 100_000) / 100_000 + 0;
  return {
    l: share(-whole.x / whole.w),
    t: share(-whole.y / whole.h),
    r: share((whole.x + whole.w - w) / whole.w),
    b: share((whole.y + whole.h - h) / whole.h),
  };
}

function changeCut(
  editor: Dragging,
  press: PointerEvent,
  step: (place: Placement, whole: Rect, dx: number, dy: number) => Placement & { whole: Rect },
): void {
  const start = editor.host.objects();
  const [picture] = editor.selection;
  const place = picture && placesOf(start, editor.ids).get(picture.id);
  if (picture?.kind !== 'picture' || !place) return;
  const whole = wholeOf(place, picture.crop);
  editor.follow(press, N('Crop'), (dx, dy) => {
    // The pointer moves along the page, the sides along the frame. At rot 90, a drag of 10 down
    // becomes 10 along the frame's width.
    const drag_ = rotPt(dx, dy, 0, 0, -(place.rot ?? 0));
    const next = step(place, whole, drag_.x, drag_.y);
    const objects = changeObjects(start, editor.ids, (object, groups) => {
      const cropped = edited<Picture>(object as Picture, { crop: cropOf(next, next.whole) });
      return movedTo(cropped, next, groups);
    });
    return { objects };
  });
}

export function moveCut(editor: Dragging, press: PointerEvent, grip: Grip): void {
  changeCut(editor, press, (place, whole, dx, dy) => {
    const [left, top] = [grip.across < 0 ? dx : 0, grip.down < 0 ? dy : 0];
    const [right, bottom] = [grip.across > 0 ? dx : 0, grip.down > 0 ? dy : 0];
    // No side leaves the picture, nor passes the one opposite.
    const l = Math.min(Math.max(left, whole.x), place.w - 1);
    const t = Math.min(Math.max(top, whole.y), place.h - 1);
    // The width is measured from the new left side and never falls below 1. An uncut frame 200
    // wide whose left side is dragged by 250 gets l 199 and w 1.
    const w = Math.max(1, Math.min(place.w + right, whole.x + whole.w) - l);
    const h = Math.max(1, Math.min(place.h + bottom, whole.y + whole.h) - t);
    const { rot = 0 } = place;
    // Moving one side moves the middle that the frame is turned around. Turning the new middle
    // around the old one keeps the opposite side in place on the page.
    const centre = rotPt(place.x + l + w / 2, place.y + t + h / 2, place.x + place.w / 2, place.y + place.h / 2, rot);
    const rest = { ...whole, x: whole.x - l, y: whole.y - t };
    return { ...place, x: centre.x - w / 2, y: centre.y - h / 2, w, h, whole: rest };
  });
}

/** Moves the picture behind its frame. */
export function shiftCut(editor: Dragging, press: PointerEvent): void {
  changeCut(editor, press, (place, whole, dx, dy) => {
    // The picture has to go on covering the frame: with a frame of 200 and a whole of 300, x stays
    // between -100 and 0.
    const x = Math.min(0, Math.max(place.w - whole.w, whole.x + dx));
    const y = Math.min(0, Math.max(place.h - whole.h, whole.y + dy));
    return { ...place, whole: { ...whole, x, y } };
  });
}
