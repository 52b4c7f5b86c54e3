/*
 * Regroups, restacks, aligns, spaces, turns, flips and deletes the chosen objects of a drawing.
 * The operations take a list and a set of ids and give back a list instead of changing the one
 * passed in. An object's place in the list is its place in the stack, the last one on top.
 * Aligning and spacing measure the boxes that turned objects fill, shift the placements by the
 * difference and hand them to replaceObjects by id, while turning, flipping and deleting work
 * object by object through changeObjects.
 */
import type { Rect } from '../../core/geometry.ts';
import { rotBounds } from '../../core/geometry.ts';
import { edited, editedFrom } from '../../source/origins.ts';
import type { DrawingObject, Group, Placement, Tie } from '../model.ts';
import { boundsOf, memberOnPage, placementOf } from '../placement.ts';
import { changeObjects, highestId, type Ids, movedTo, placesOf, replaceObjects, withMembers } from './records.ts';

/**
 * Looks only at this level of the list, and placeholders don't count. groupObjects filters alike
 * but doesn't check that two are left, so ask this first.
 */
export const canGroup = (objects: readonly DrawingObject[], ids: Ids): boolean =>
  objects.filter(({ id, placeholder }) => ids.has(id) && !placeholder).length > 1;

/** Joins the chosen objects where the topmost of them lies. Gives the group's id, too. */
export function groupObjects(
  objects: readonly DrawingObject[],
  ids: Ids,
  name: string,
): { objects: DrawingObject[]; id: string } {
  const items = objects.filter(({ id, placeholder }) => ids.has(id) && !placeholder);
  // One above the highest id in use: after 7 comes "8", which also ends the group's name.
  const id = String(highestId(objects) + 1);
  const { x, y, w, h } = boundsOf(items);
  // The inner box equals the outer one, so the members keep their coordinates, neither scaled nor
  // moved.
  const group: Group = { kind: 'group', id, name: `${name} ${id}`, x, y, w, h, inner: { x, y, w, h }, items };
  // Filtering keeps the stacking order, so the last item is the topmost. With b and d chosen, a b
  // c d e becomes a c group e.
  const top = items.at(-1);
  return {
    objects: objects.flatMap((object) => (object === top ? [group] : items.includes(object) ? [] : [object])),
    id,
  };
}

/** Frees the members of the chosen groups. Gives their ids, too. */
export function ungroupObjects(
  objects: readonly DrawingObject[],
  ids: Ids,
): { objects: DrawingObject[]; ids: string[] } {
  const freed: string[] = [];
  // The members take the group's slot in their own order, so nothing changes its place in the
  // stack. A group within a freed group stays whole.
  const free = objects.flatMap((object): DrawingObject[] => {
    if (object.kind !== 'group' || !ids.has(object.id)) return [object];
    freed.push(...object.items.map(({ id }) => id));
    return object.items.map((item) => {
      // A member's place depends on its group's, so it is worked out on the page before the group
      // goes. What can't turn drops any rotation and flip found there.
      const place = memberOnPage(object, item);
      return movedTo(item, canTurn(item) ? place : { ...place, rot: 0, flipH: false, flipV: false });
    });
  });
  return { objects: free, ids: freed };
}

export type Order = 'front' | 'back' | 'forward' | 'backward';

/** Brings the chosen objects before or behind others. */
export function orderObjects(objects: readonly DrawingObject[], ids: Ids, order: Order): readonly DrawingObject[] {
  const isChosen = ({ id }: DrawingObject) => ids.has(id);
  // When none of the ids is at this level, the groups are searched, so a chosen member moves only
  // among its siblings.
  if (!objects.some(isChosen)) {
    return objects.map((object) => {
      if (object.kind !== 'group') return object;
      const items = orderObjects(object.items, ids, order);
      return items === object.items ? object : edited(object, { items: [...items] });
    });
  }
  // Both parts keep their own order, so several chosen objects don't swap among themselves.
  const [chosen, others] = [objects.filter(isChosen), objects.filter((object) => !isChosen(object))];
  if (order === 'front') return [...others, ...chosen];
  if (order === 'back') return [...chosen, ...others];
  // One pass moves each chosen object a step towards the start, and a reversed copy makes the same
  // pass serve for "forward". Neighbours travel together: with C and D chosen, a b C D becomes a C
  // D b. One that is already at the end stays there.
  const list = order === 'forward' ? objects.toReversed() : [...objects];
  for (let i = 1; i < list.length; i++) {
    const [before, object] = [list[i - 1], list[i]];
    if (before && object && isChosen(object) && !isChosen(before)) [list[i - 1], list[i]] = [object, before];
  }
  return order === 'forward' ? list.reverse() : list;
}

export type Alignment = 'left' | 'center' | 'right' | 'top' | 'middle' | 'bottom';

/**
 * Each gives the shift that brings a box to the frame: for "right", a box at 20, 30 wide, in a
 * frame from 0 to 100 moves by 50.
 */
const SHIFTS: Record<Alignment, (box: Rect, frame: Rect) => [dx: number, dy: number]> = {
  left: (box, frame) => [frame.x - box.x, 0],
  center: (box, frame) => [frame.x + frame.w / 2 - box.x - box.w / 2, 0],
  right: (box, frame) => [frame.x + frame.w - box.x - box.w, 0],
  top: (box, frame) => [0, frame.y - box.y],
  middle: (box, frame) => [0, frame.y + frame.h / 2 - box.y - box.h / 2],
  bottom: (box, frame) => [0, frame.y + frame.h - box.y - box.h],
};

const shifted = (place: Placement, dx: number, dy: number): Placement => ({
  ...place,
  x: place.x + dx,
  y: place.y + dy,
});

/** Lines the chosen objects up with each other, or a single one with its page. */
export function alignObjects(
  objects: readonly DrawingObject[],
  ids: Ids,
  alignment: Alignment,
  page: Rect,
): readonly DrawingObject[] {
  const places = placesOf(objects, ids);
  const frame = places.size > 1 ? boundsOf([...places.values()]) : page;
  const moved = Array.from(places, ([id, place]) => {
    // Measured on the turned box but applied to the unturned placement, which works because a
    // shift moves both alike. An object 100 by 20 at the origin, turned by 90 degrees, starts at
    // 40, so aligning it left to 0 sets its x to -40.
    const [dx, dy] = SHIFTS[alignment](rotBounds(place), frame);
    return [id, shifted(place, dx, dy)] as const;
  });
  return replaceObjects(objects, new Map(moved));
}

/** Makes the gaps between the chosen objects equal. */
export function distributeObjects(
  objects: readonly DrawingObject[],
  ids: Ids,
  way: 'across' | 'down',
): readonly DrawingObject[] {
  const [start, size] = way === 'across' ? (['x', 'w'] as const) : (['y', 'h'] as const);
  const boxes = Array.from(placesOf(objects, ids), ([id, place]) => ({ id, place, box: rotBounds(place) })).toSorted(
    (a, b) => a.box[start] - b.box[start],
  );
  // Two objects have a single gap, with nothing to match it to, and one object would make the
  // divisor below zero.
  if (boxes.length < 3) return objects;
  const whole = boundsOf(boxes.map(({ place }) => place));
  // Widths of 10, 20 and 30 across 100 leave gaps of 20, so the objects start at 0, 30 and 70. The
  // gap is negative when they don't fit, and they then overlap evenly.
  const gap = (whole[size] - boxes.reduce((sum, { box }) => sum + box[size], 0)) / (boxes.length - 1);
  let at = whole[start];
  const moved = boxes.map(({ id, place, box }) => {
    const shift = at - box[start];
    at += box[size] + gap;
    return [id, way === 'across' ? shifted(place, shift, 0) : shifted(place, 0, shift)] as const;
  });
  return replaceObjects(objects, new Map(moved));
}

/** Charts, tables and the like stand upright in every file. */
export const canTurn = ({ kind }: DrawingObject): boolean => kind !== 'chart' && kind !== 'table' && kind !== 'kept';

export function turnObjects(objects: readonly DrawingObject[], ids: Ids, degrees: number): readonly DrawingObject[] {
  // Adding 360 keeps a turn to the left in range: from 0 by -90 gives 270.
  return changeObjects(objects, ids, (object) =>
    canTurn(object)
      ? movedTo(object, { ...placementOf(object), rot: ((object.rot ?? 0) + degrees + 360) % 360 })
      : object,
  );
}

export function flipObjects(
  objects: readonly DrawingObject[],
  ids: Ids,
  way: 'across' | 'down',
): readonly DrawingObject[] {
  return changeObjects(objects, ids, (object) => {
    if (!canTurn(object)) return object;
    const { rot = 0, flipH = false, flipV = false } = object;
    const flips = way === 'across' ? { flipH: !flipH } : { flipV: !flipV };
    // Mirroring reverses the sense of a rotation, whichever way the object is flipped: 30 degrees
    // become 330. The remainder keeps 0 from becoming 360.
    return movedTo(object, { ...placementOf(object), ...flips, rot: (360 - rot) % 360 });
  });
}

/** Takes objects away. Connectors that were tied to them stay where they are, with a loose end. */
export function deleteObjects(objects: readonly DrawingObject[], ids: Ids): readonly DrawingObject[] {
  // Collected before anything is removed, since connectors may be tied to members of a deleted
  // group, which can't be found afterwards.
  const gone = withMembers(objects, ids);
  return changeObjects(objects, ids, () => null).map((object) => untied(object, gone));
}

/**
 * Objects that lose no tie come back as the same instance, groups included, so they aren't marked
 * as edited.
 */
function untied(object: DrawingObject, gone: Ids): DrawingObject {
  if (object.kind === 'group') {
    const items = object.items.map((item) => untied(item, gone));
    return items.every((item, i) => item === object.items[i]) ? object : edited(object, { items });
  }
  const isLost = (tie: Tie | undefined) => tie !== undefined && gone.has(tie.id);
  if (object.kind !== 'connector' || !(isLost(object.from) || isLost(object.to))) return object;
  // A lost tie is left out altogether rather than set to undefined, and a tie at the other end
  // survives.
  const { from, to, ...loose } = object;
  return editedFrom({ ...loose, ...(from && !isLost(from) && { from }), ...(to && !isLost(to) && { to }) }, object);
}
