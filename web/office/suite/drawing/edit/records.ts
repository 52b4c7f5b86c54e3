import { edited, editedFrom } from '../../source/origins.ts';
import type { ChartObject, DrawingObject, Group, Placement } from '../model.ts';
import { boundsOf, chosenOnPage, into, intoGroup, memberOnPage, onPage, placedAt } from '../placement.ts';

/** Steps from one list of objects to the next. Lists and records stay the same where nothing changed. */

export type Ids = ReadonlySet<string>;

/** Draws a group's frame around its members again; they stay where they are. */
export function fitted(group: Group): Group {
  const { x, y, w, h } = boundsOf(group.items);
  const { inner } = group;
  if (x === inner.x && y === inner.y && w === inner.w && h === inner.h) return group;
  const space = { x, y, w, h };
  return edited(placedAt(group, memberOnPage(group, space)), { inner: space });
}

/** Changes objects wherever they stand, in groups too; null takes one out. A group without members goes as well. */
export function changeObjects(
  objects: readonly DrawingObject[],
  ids: Ids,
  change: (object: DrawingObject, groups: readonly Group[]) => DrawingObject | null,
  groups: readonly Group[] = [],
): readonly DrawingObject[] {
  if (ids.size === 0) return objects;
  const changed: DrawingObject[] = [];
  let isSame = true;
  for (const object of objects) {
    const next = ids.has(object.id) ? change(object, groups) : changeMembers(object, ids, change, groups);
    if (next !== object) isSame = false;
    if (next) changed.push(next);
  }
  return isSame ? objects : changed;
}

function changeMembers(
  object: DrawingObject,
  ids: Ids,
  change: (object: DrawingObject, groups: readonly Group[]) => DrawingObject | null,
  groups: readonly Group[],
): DrawingObject | null {
  if (object.kind !== 'group') return object;
  const items = changeObjects(object.items, ids, change, [...groups, object]);
  if (items === object.items) return object;
  return items.length > 0 ? fitted(edited(object, { items: [...items] })) : null;
}

/** An object with other charts: it may be one, or a group that holds some. */
export function changeCharts(object: DrawingObject, change: (chart: ChartObject) => ChartObject): DrawingObject {
  const charts = Array.from(onPage([object]), (entry) => entry.object).filter(({ kind }) => kind === 'chart');
  const ids = new Set(charts.map(({ id }) => id));
  const [changed = object] = changeObjects([object], ids, (one) => (one.kind === 'chart' ? change(one) : one));
  return changed;
}

/** The object in another place on the page, whatever groups it is in. A placeholder leaves its layout's place. */
export function movedTo<T extends DrawingObject>(object: T, placement: Placement, groups: readonly Group[] = []): T {
  const inside = groups.reduce((placed, group) => intoGroup(group, into(group, placed)), placement);
  const { placed: _, ...rest } = placedAt(object, inside);
  return editedFrom(rest as T, object);
}

/** Gives objects new placements, which count on the page. */
export function replaceObjects(
  objects: readonly DrawingObject[],
  places: ReadonlyMap<string, Placement>,
): readonly DrawingObject[] {
  return changeObjects(objects, new Set(places.keys()), (object, groups) =>
    movedTo(object, places.get(object.id) ?? object, groups),
  );
}

/** Where the chosen objects lie on the page. */
export function placesOf(objects: readonly DrawingObject[], ids: Ids): Map<string, Placement> {
  return new Map(chosenOnPage(objects, ids).map(({ object, placement }) => [object.id, placement]));
}

/** The ids with those of all that is in groups among them. */
export function withMembers(objects: readonly DrawingObject[], ids: Ids): Set<string> {
  const all = new Set(ids);
  for (const { object, groups } of onPage(objects)) if (groups.some(({ id }) => all.has(id))) all.add(object.id);
  return all;
}

export function highestId(objects: readonly DrawingObject[]): number {
  let highest = 1;
  for (const { object } of onPage(objects)) highest = Math.max(highest, Number(object.id) || 0);
  return highest;
}

/**
 * Copies for a page that has these objects: with numbers of their own, and connectors tied to copies alone. They stand where
 * they were, as another page's layout may have their places elsewhere, or not at all.
 */
export function copiesFor(page: readonly DrawingObject[], objects: readonly DrawingObject[]): DrawingObject[] {
  let highest = highestId(page);
  const ids = new Map(Array.from(onPage(objects), ({ object }) => [object.id, String(++highest)]));
  const copy = (original: DrawingObject): DrawingObject => {
    const id = ids.get(original.id) ?? original.id;
    const object = original.placed ? edited(original, { placed: undefined }) : original;
    if (object.kind === 'group') return edited(object, { id, items: object.items.map(copy) });
    if (object.kind !== 'connector') return edited(object, { id });
    const { from, to, ...loose } = object;
    const tie = (end: typeof from) => (end && ids.has(end.id) ? { ...end, id: ids.get(end.id) ?? '' } : undefined);
    const [start, finish] = [tie(from), tie(to)];
    return editedFrom({ ...loose, id, ...(start && { from: start }), ...(finish && { to: finish }) }, object);
  };
  return objects.map(copy);
}
