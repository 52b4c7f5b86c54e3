/*
 * Turns pointer drags into new states of the selected objects: moving, copying, resizing, turning,
 * adjusting a shape and dragging the end of a line. Each drag reads the host's objects once at the
 * press and hands the editor's follow a step function, which computes a complete state from that
 * start and the pointer's present position. Nothing here writes to the host, so a step may run any
 * number of times and a cancelled drag has nothing to take back. Except when copying, adjusting or
 * dragging an end, the result passes through followTies, so that connectors keep up with what they
 * are tied to.
 */
import { type Rect, rotBounds, rotPt } from '../../core/geometry.ts';
import { N } from '../../page/i18n.ts';
import { edited } from '../../source/origins.ts';
import { adj, handles } from '../geometry/geometry.ts';
import type { Connector, DrawingObject, Placement, Shape } from '../model.ts';
import { boundsOf, onPage } from '../placement.ts';
import { connected, type End, endsOf, followTies, hasTies, nearestSite, sitesOf, TIE_REACH } from './connectors.ts';
import { type Handles, hasEnds, inShape } from './handles.ts';
import type { DrawingHost } from './host.ts';
import { constrained } from './points.ts';
import { changeObjects, copiesFor, type Ids, placesOf, replaceObjects } from './records.ts';
import { type Grip, resized, stretched } from './resize.ts';
import { snapping } from './snap.ts';

/** What the pointer does to the selected objects while a button is held. */

/** How near, in screen pixels, something pulls. */
const REACH = 6;
/**
 * Degrees between the angles that a turn with Shift held stops at.
 */
export const TURN_STEP = 15;

/**
 * Both lists tell of the same state: near is a shorter one for showing it quickly, objects is the
 * full one that is kept on release.
 */
export interface DragStep {
  readonly objects: readonly DrawingObject[];
  /** All that differ among them, as long as none is new. */
  near?: readonly DrawingObject[];
  /** What is selected while these are shown, when that differs. */
  ids?: ReadonlySet<string>;
}

/** What such a drag needs of the editor. */
export interface Dragging {
  readonly host: DrawingHost;
  readonly handles: Handles;
  readonly ids: Ids;
  readonly selection: readonly DrawingObject[];
  /** Follows the pointer, shows each state that `step` makes of the present one, and keeps the last. */
  follow: (
    press: PointerEvent,
    label: string,
    step: (dx: number, dy: number, event: PointerEvent) => DragStep,
    click?: () => void,
  ) => void;
}

/**
 * A lone object gives its own placement, so its frame is turned with it. Several share one box
 * around them, and none gives null, on which the drags do nothing.
 */
export function frameOf(places: readonly Placement[]): Placement | null {
  const [only, ...others] = places;
  if (!only) return null;
  return others.length === 0 ? only : { ...boundsOf(places) };
}

export function shiftedBy(objects: readonly DrawingObject[], places: ReadonlyMap<string, Placement>, { x, y }: End) {
  const moved = Array.from(places, ([id, place]) => [id, { ...place, x: place.x + x, y: place.y + y }] as const);
  return replaceObjects(objects, new Map(moved));
}

/** The objects that a move can change, of a page that may have thousands, and the way to put them back among the others. */
function movable(objects: readonly DrawingObject[], ids: Ids) {
  // With ties, connectors anywhere on the page may have to follow, so every index counts. Without
  // them the selected objects and all the groups are enough, since a selected object can be a
  // member inside a group.
  const places = hasTies(objects, ids)
    ? Array.from(objects.keys())
    : Array.from(objects.entries()).flatMap(([i, { id, kind }]) => (ids.has(id) || kind === 'group' ? [i] : []));
  const among = (changed: readonly DrawingObject[]) => {
    // The changed objects go back by position: the one at k belongs at places[k]. This holds as
    // long as the steps in between keep the order and the number of the objects.
    const all = objects.slice();
    for (const [i, object] of changed.entries()) all[places[i] ?? 0] = object;
    return all;
  };
  return { near: places.flatMap((i) => objects[i] ?? []), among };
}

export function dragObjects(editor: Dragging, press: PointerEvent, click: () => void): void {
  const start = editor.host.objects();
  const places = placesOf(start, editor.ids);
  const box = boundsOf([...places.values()]);
  const { near, among } = movable(start, editor.ids);
  let snap: ReturnType<typeof snapping> | undefined;
  editor.follow(
    press,
    N('Move'),
    (dx, dy, event) => {
      // Made at the first movement and kept for the rest of the drag, so a mere click does not pay
      // for measuring the page and the objects that stay.
      snap ??= snapping([editor.host.page(), ...start.filter(({ id }) => !editor.ids.has(id)).map(rotBounds)]);
      // Shift keeps the longer direction and drops the other, which makes the move level or
      // upright; at equal lengths it is upright.
      if (event.shiftKey) [dx, dy] = Math.abs(dx) > Math.abs(dy) ? [dx, 0] : [0, dy];
      // The reach is a distance on the screen, so at scale 2 it is 3 in the page's units.
      const pulled = event.altKey
        ? { dx: 0, dy: 0, guides: [] }
        : snap({ ...box, x: box.x + dx, y: box.y + dy }, REACH / editor.handles.scale);
      editor.handles.showGuides(pulled.guides);
      const shift = { x: dx + pulled.dx, y: dy + pulled.dy };
      // Checked at each step, so pressing or releasing the key on the way switches between copying
      // and moving. The originals stay put because the copy starts from the untouched list.
      if (event.ctrlKey || event.metaKey) return copied(editor, start, shift);
      const moved = followTies(shiftedBy(near, places, shift), editor.ids);
      return {
        near: moved,
        // A page may have thousands of objects, and only the last step's are wanted.
        get objects() {
          return among(moved);
        },
      };
    },
    click,
  );
}

function copied(editor: Dragging, objects: readonly DrawingObject[], shift: End): DragStep {
  const copies = copiesFor(
    objects,
    objects.filter(({ id }) => editor.ids.has(id)),
  );
  const ids = new Set(copies.map(({ id }) => id));
  // The copies go to the end of the list, in front of the others, and are shifted from where they
  // were made. Their new ids are returned so that they become the selection.
  const all = [...objects, ...copies];
  return { objects: shiftedBy(all, placesOf(all, ids), shift), ids };
}

export function resizeObjects(editor: Dragging, press: PointerEvent, grip: Grip): void {
  const start = editor.host.objects();
  const places = placesOf(start, editor.ids);
  const frame = frameOf([...places.values()]);
  if (!frame) return;
  const [only, ...others] = editor.selection;
  const keeps = others.length === 0 && (only?.kind === 'picture' || only?.kind === 'kept');
  editor.follow(press, N('Resize'), (dx, dy, { shiftKey, ctrlKey, metaKey }) => {
    // Pictures and kept objects hold their proportions unless Shift is down, all else only while
    // it is down. In a selection of several, Shift alone decides.
    const options = { proportional: keeps !== shiftKey, centred: ctrlKey || metaKey };
    const next = resized(frame, grip, dx, dy, options);
    const isAlone = places.size === 1;
    // A lone object takes the new frame as its own placement; each of several is stretched by what
    // the shared frame went through.
    const moved = Array.from(places, ([id, place]) => [id, isAlone ? next : stretched(place, frame, next)] as const);
    const objects = replaceObjects(start, new Map(moved));
    return {
      objects: followTies(
        objects.map((object) => (editor.ids.has(object.id) ? fittedTable(object) : object)),
        editor.ids,
      ),
    };
  });
}

export function turnByPointer(editor: Dragging, press: PointerEvent): void {
  const start = editor.host.objects();
  const places = placesOf(start, editor.ids);
  const frame = frameOf([...places.values()]);
  if (!frame) return;
  const [cx, cy] = [frame.x + frame.w / 2, frame.y + frame.h / 2];
  const angleOf = ({ x, y }: End) => (Math.atan2(y - cy, x - cx) * 180) / Math.PI;
  // The angle at the press is subtracted from later ones, so the object does not jump when the
  // handle is not exactly at its own angle.
  const from = angleOf(editor.handles.pointAt(press));
  editor.follow(press, N('Rotate'), (_, __, event) => {
    const old = places.size === 1 ? (frame.rot ?? 0) : 0;
    const wanted = old + angleOf(editor.handles.pointAt(event)) - from;
    // Shift rounds the final angle, not the turn. From rot 10 with the pointer 24 further on,
    // wanted is 34, which goes to 30, so by is 20. Several objects count from 0, as they have no
    // common angle.
    const by = (event.shiftKey ? Math.round(wanted / TURN_STEP) * TURN_STEP : Math.round(wanted)) - old;
    const turned = Array.from(places, ([id, place]) => {
      // The objects turn as one body: each middle travels around the shared middle, and each
      // object turns by the same angle about its own.
      const centre = rotPt(place.x + place.w / 2, place.y + place.h / 2, cx, cy, by);
      // The remainder of a negative number is negative, so 720 is added first: rot 10 turned by
      // -30 gives 700 % 360, which is 340.
      const rot = ((place.rot ?? 0) + by + 720) % 360;
      return [id, { ...place, x: centre.x - place.w / 2, y: centre.y - place.h / 2, rot }] as const;
    });
    return { objects: followTies(replaceObjects(start, new Map(turned)), editor.ids) };
  });
}

export function adjustShape(editor: Dragging, press: PointerEvent, index: number): void {
  const start = editor.host.objects();
  editor.follow(press, N('Adjust Shape'), (_, __, event) => {
    const places = placesOf(start, editor.ids);
    const objects = changeObjects(start, editor.ids, (object) => {
      const place = places.get(object.id);
      if (!place || !(object.kind === 'shape' || object.kind === 'connector')) return object;
      const [x, y] = inShape(place, editor.handles.pointAt(event));
      // The handle gets the pointer's place inside the shape, not the distance dragged. If there
      // is no handle at that index, changed is undefined and the adjustments stay as they were.
      const changed = handles(object)[index]?.set(x, y, place.w, place.h, adj(object));
      return edited<Shape | Connector>(object, { adj: { ...object.adj, ...changed } });
    });
    return { objects };
  });
}

/** Drags one end of a line, which can be tied to whatever it comes near to. */
export function dragEnd(editor: Dragging, press: PointerEvent, which: 0 | 1): void {
  const start = editor.host.objects();
  const [line] = editor.selection;
  const place = line && placesOf(start, editor.ids).get(line.id);
  if (!place || !(line.kind === 'connector' || line.kind === 'shape')) return;
  const ends = endsOf(place);
  const other = line.kind === 'connector' ? line[which === 0 ? 'to' : 'from'] : undefined;
  // Gathered once, as these objects stand still during the drag. The line itself, groups and other
  // lines with ends offer no sites.
  const sites = Array.from(onPage(start))
    .filter(({ object }) => object.id !== line.id && object.kind !== 'group' && !hasEnds(object))
    .map(({ object, placement }) => ({ box: rotBounds(placement), sites: sitesOf(object, placement) }));
  // The end that is not dragged goes on using the site it is tied to, if that is found; otherwise
  // its bare point does.
  const otherEnd = sites.flatMap((near) => near.sites).find(({ id, site }) => id === other?.id && site === other.site);

  editor.follow(press, N('Move'), (_, __, event) => {
    const pointer = editor.handles.pointAt(event);
    const reach = TIE_REACH / editor.handles.scale;
    // Comparing boxes first spares the sites of far objects from being offered. Alt turns tying
    // off, and a line that is a shape cannot be tied at all.
    const near =
      line.kind === 'connector' && !event.altKey ? sites.filter(({ box }) => isNear(box, pointer, reach)) : [];
    const offered = near.flatMap((object) => object.sites);
    const tied = nearestSite(offered, pointer, reach);
    editor.handles.showSites(offered, tied);
    const loose = event.shiftKey ? constrained(ends[which === 0 ? 1 : 0], pointer) : pointer;
    // The pair always runs from the start of the line to its end, whichever end is dragged. A site
    // wins over the pointer, even over one held straight by Shift.
    const [from, to] = which === 0 ? [tied ?? loose, otherEnd ?? ends[1]] : [otherEnd ?? ends[0], tied ?? loose];
    const objects = changeObjects(start, editor.ids, (object) => {
      if (object.kind === 'shape') return connected(object, from, to);
      if (object.kind !== 'connector') return object;
      // Away from any site tie is undefined, and storing that is what unties an end that was tied
      // before.
      const tie = tied && { id: tied.id, site: tied.site };
      return connected(edited(object, which === 0 ? { from: tie } : { to: tie }), from, to);
    });
    return { objects };
  });
}

const isNear = ({ x, y, w, h }: Rect, point: End, reach: number): boolean =>
  point.x > x - reach && point.y > y - reach && point.x < x + w + reach && point.y < y + h + reach;

/** A table's columns and rows share the room that its frame has. */
function fittedTable(object: DrawingObject): DrawingObject {
  if (object.kind !== 'table') return object;
  const { columns, rows } = object.table;
  // With no columns or rows, or with sizes that are all 0, the sum counts as 1 to avoid a division
  // by zero.
  const sum = (list: readonly number[]) => list.reduce((total, size) => total + size, 0) || 1;
  // Columns of 100, 100 and 100 in a frame 330 wide give sx 1.1, so each becomes 110 and their
  // proportions stay.
  const [sx, sy] = [object.w / sum(columns), object.h / sum(rows.map(({ h }) => h))];
  if (Math.abs(sx - 1) < 1e-6 && Math.abs(sy - 1) < 1e-6) return object;
  const table = edited(object.table, {
    columns: columns.map((width) => width * sx),
    rows: rows.map((row) => edited(row, { h: row.h * sy })),
  });
  return edited(object, { table });
}
