import { type Rect, rotBounds, rotPt, unionBounds } from '../core/geometry.ts';
import type { DrawingObject, Group, Placement } from './model.ts';

/** Where objects lie, in groups and out of them. */

const turned = (degrees: number): number => {
  const turn = ((degrees % 360) + 360) % 360;
  return Math.abs(turn - 360) < 1e-9 ? 0 : turn;
};

/** An object that lies on its side is stretched across by what stretches its surroundings down. */
const isSteep = (rot = 0): boolean => Math.abs(Math.sin((rot * Math.PI) / 180)) > Math.SQRT1_2;

/** The placement of any object, with only those of its fields that say something. */
export function placementOf({ x, y, w, h, rot, flipH, flipV }: Placement): Placement {
  return { x, y, w, h, ...(rot && { rot }), ...(flipH && { flipH }), ...(flipV && { flipV }) };
}

/** The object in another place, size or turn. */
export function placedAt<T extends Placement>(object: T, placement: Placement): T {
  const { x, y, w, h, rot = 0, flipH = false, flipV = false } = placement;
  return { ...object, x, y, w, h, rot, flipH, flipV };
}

type Frame = Pick<Group, 'inner' | 'w' | 'h' | 'flipH' | 'flipV'>;

/** Where a member lies in its group's box, before the group is turned. */
export function inGroup({ inner, w, h, flipH, flipV }: Frame, item: Placement): Placement {
  const [sx, sy] = [inner.w ? w / inner.w : 1, inner.h ? h / inner.h : 1];
  const [across, down] = isSteep(item.rot) ? [sy, sx] : [sx, sy];
  const [itemW, itemH] = [item.w * across, item.h * down];
  const cx = (item.x + item.w / 2 - inner.x) * sx;
  const cy = (item.y + item.h / 2 - inner.y) * sy;
  const mirrored = Boolean(flipH) !== Boolean(flipV);
  return placementOf({
    x: (flipH ? w - cx : cx) - itemW / 2,
    y: (flipV ? h - cy : cy) - itemH / 2,
    w: itemW,
    h: itemH,
    rot: turned(mirrored ? -(item.rot ?? 0) : (item.rot ?? 0)),
    flipH: Boolean(item.flipH) !== Boolean(flipH),
    flipV: Boolean(item.flipV) !== Boolean(flipV),
  });
}

/** What a member's placement is in its group's own space, from where it lies in the group's box. */
export function intoGroup({ inner, w, h, flipH, flipV }: Frame, placed: Placement): Placement {
  const [sx, sy] = [inner.w ? w / inner.w : 1, inner.h ? h / inner.h : 1];
  const [across, down] = isSteep(placed.rot) ? [sy, sx] : [sx, sy];
  const [cx, cy] = [placed.x + placed.w / 2, placed.y + placed.h / 2];
  const [itemW, itemH] = [placed.w / (across || 1), placed.h / (down || 1)];
  const mirrored = Boolean(flipH) !== Boolean(flipV);
  return placementOf({
    x: (flipH ? w - cx : cx) / (sx || 1) + inner.x - itemW / 2,
    y: (flipV ? h - cy : cy) / (sy || 1) + inner.y - itemH / 2,
    w: itemW,
    h: itemH,
    rot: turned(mirrored ? -(placed.rot ?? 0) : (placed.rot ?? 0)),
    flipH: Boolean(placed.flipH) !== Boolean(flipH),
    flipV: Boolean(placed.flipV) !== Boolean(flipV),
  });
}

/** A placement in an object's box as it is on the page around that object. */
export function outOf(box: Placement, placed: Placement): Placement {
  const { rot = 0 } = box;
  const moved = { ...placed, x: placed.x + box.x, y: placed.y + box.y };
  if (!rot) return moved;
  const centre = rotPt(moved.x + moved.w / 2, moved.y + moved.h / 2, box.x + box.w / 2, box.y + box.h / 2, rot);
  return placementOf({
    ...moved,
    x: centre.x - moved.w / 2,
    y: centre.y - moved.h / 2,
    rot: turned((moved.rot ?? 0) + rot),
  });
}

/** The reverse of `outOf`. */
export function into(box: Placement, placed: Placement): Placement {
  const { rot = 0 } = box;
  const centre = rotPt(placed.x + placed.w / 2, placed.y + placed.h / 2, box.x + box.w / 2, box.y + box.h / 2, -rot);
  return placementOf({
    ...placed,
    x: centre.x - placed.w / 2 - box.x,
    y: centre.y - placed.h / 2 - box.y,
    rot: turned((placed.rot ?? 0) - rot),
  });
}

/** Where a member lies on the page that its group lies on. */
export const memberOnPage = (group: Group, item: Placement): Placement => outOf(group, inGroup(group, item));

/** Where a member lies on the page, out of all the groups around it; the outermost comes first. */
export const outOfGroups = (item: Placement, groups: readonly Group[]): Placement =>
  groups.reduceRight((placed, group) => memberOnPage(group, placed), item);

/** The upright box around objects, turned ones included. */
export const boundsOf = (objects: readonly Placement[]): Rect => unionBounds(objects.map(rotBounds));

/** Every object with the placement that it has on the page, groups before their members. */
export function* onPage(
  objects: readonly DrawingObject[],
  groups: readonly Group[] = [],
): Generator<{ object: DrawingObject; placement: Placement; groups: readonly Group[] }> {
  for (const object of objects) {
    yield { object, placement: placementOf(outOfGroups(object, groups)), groups };
    if (object.kind === 'group') yield* onPage(object.items, [...groups, object]);
  }
}

/** Some objects with their placements on the page, without a look into groups that hold none of them. */
export function chosenOnPage(
  objects: readonly DrawingObject[],
  ids: ReadonlySet<string>,
): { object: DrawingObject; placement: Placement }[] {
  const found: { object: DrawingObject; placement: Placement }[] = [];
  for (const object of objects) {
    if (ids.has(object.id)) found.push({ object, placement: placementOf(object) });
    if (object.kind !== 'group') continue;
    for (const inner of chosenOnPage(object.items, ids)) {
      found.push({ object: inner.object, placement: memberOnPage(object, inner.placement) });
    }
  }
  return found;
}

export function findObject(objects: readonly DrawingObject[], id: string): DrawingObject | undefined {
  for (const object of objects) {
    if (object.id === id) return object;
    const inside = object.kind === 'group' ? findObject(object.items, id) : undefined;
    if (inside) return inside;
  }
  return undefined;
}
