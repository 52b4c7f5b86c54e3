import { rotPt } from '../../core/geometry.ts';
import { edited } from '../../source/origins.ts';
import { connectionSites, lineEnds } from '../geometry/geometry.ts';
import type { Connector, DrawingObject, Placement, Shape, Tie } from '../model.ts';
import { onPage, outOfGroups } from '../placement.ts';
import { changeObjects, type Ids, movedTo, withMembers } from './records.ts';

/** Connectors end where they are tied, and find their way anew when that moves. */

export interface End {
  x: number;
  y: number;
  /** In which direction the line leaves what it is tied to, in degrees; unknown at a loose end. */
  angle?: number;
}

export interface Site extends End, Tie {
  angle: number;
}

const turn = (degrees: number): number => ((degrees % 360) + 360) % 360;

/** Where connectors can be tied to an object, on its page. */
export function sitesOf(object: DrawingObject, placement: Placement): Site[] {
  const geometry = 'geom' in object && object.kind !== 'connector' ? object : { geom: 'rect' };
  const { x, y, w, h, rot = 0, flipH, flipV } = placement;
  return connectionSites({ ...geometry, w, h }).map((site, i) => {
    const [across, down] = [flipH ? w - site.x : site.x, flipV ? h - site.y : site.y];
    const point = rotPt(x + across, y + down, x + w / 2, y + h / 2, rot);
    const mirrored = flipH ? 180 - site.angle : site.angle;
    return { ...point, id: object.id, site: i, angle: turn((flipV ? -mirrored : mirrored) + rot) };
  });
}

/** Both ends of a line or connector on its page. */
export function endsOf(line: Placement): [End, End] {
  const { x, y, w, h, rot = 0, flipH = false, flipV = false } = line;
  const centre = [x + w / 2, y + h / 2] as const;
  const [start, end] = lineEnds({ geom: 'line', x, y, w, h, flipH, flipV });
  return [rotPt(...start, ...centre, rot), rotPt(...end, ...centre, rot)];
}

/** How far a line goes on from an object before it turns. */
const CLEARANCE = 18;

interface Route {
  /** How many pieces the line has. */
  pieces: 2 | 3 | 4 | 5;
  /** Where it turns, in the line's own space. */
  turns: Partial<Record<'adj1' | 'adj2' | 'adj3', number>>;
}

/** The way from the origin, to the right at first, to a point at which it arrives in a direction. */
function route(dx: number, dy: number, arrival: 0 | 90 | 180 | 270): Route {
  if (arrival === 0) {
    if (dx >= 0) return { pieces: 3, turns: { adj1: dx / 2 } };
    return { pieces: 5, turns: { adj1: CLEARANCE, adj2: dy / 2, adj3: dx - CLEARANCE } };
  }
  if (arrival === 180) return { pieces: 3, turns: { adj1: Math.max(0, dx) + CLEARANCE } };
  const isStraight = arrival === 90 ? dy > 0 : dy < 0;
  if (dx > 0 && isStraight) return { pieces: 2, turns: {} };
  const before = arrival === 90 ? Math.min(0, dy) - CLEARANCE : Math.max(0, dy) + CLEARANCE;
  return { pieces: 4, turns: { adj1: dx > 2 * CLEARANCE ? dx / 2 : CLEARANCE, adj2: isStraight ? dy / 2 : before } };
}

const quarter = (degrees: number) => ((Math.round(turn(degrees) / 90) * 90) % 360) as 0 | 90 | 180 | 270;

/** The direction from one point to another, along the longer way. */
function towards(from: End, to: End): number {
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  if (Math.abs(dx) >= Math.abs(dy)) return dx < 0 ? 180 : 0;
  return dy < 0 ? 270 : 90;
}

/** A share that a line of no extent could not have. */
const inShares = (value: number, extent: number): number => Math.round((value / (extent || 1)) * 100_000);

/** Lays a line or connector between two ends. Bent and curved ones get the form that leads there. */
export function connected<T extends Connector | Shape>(line: T, from: End, to: End): T {
  const [, way] = /^(bent|curved)Connector\d$/.exec(line.geom) ?? [];
  const leaves = way ? quarter(from.angle ?? towards(from, to)) : 0;
  const target = rotPt(to.x, to.y, from.x, from.y, -leaves);
  const [dx, dy] = [target.x - from.x, target.y - from.y];
  const centre = rotPt(from.x + dx / 2, from.y + dy / 2, from.x, from.y, leaves);
  const [w, h] = [Math.abs(dx), Math.abs(dy)];
  const placement = { x: centre.x - w / 2, y: centre.y - h / 2, w, h, rot: leaves, flipH: dx < 0, flipV: dy < 0 };
  const laid = movedTo(line, placement);
  if (!way) return laid;
  const arrives = to.angle === undefined ? (line.geom.endsWith('2') ? 90 : 0) : quarter(to.angle + 180 - leaves);
  const { pieces, turns } = route(dx, dy, arrives);
  const geom = `${way}Connector${pieces}`;
  // Whoever has bent the line elsewhere keeps the bend as long as the way stays alike.
  if (geom === line.geom && line.adj && pieces === 3 && arrives === 0) return laid;
  const { adj1, adj2, adj3 } = turns;
  const adj = {
    ...(adj1 !== undefined && { adj1: inShares(adj1, dx) }),
    ...(adj2 !== undefined && { adj2: inShares(adj2, dy) }),
    ...(adj3 !== undefined && { adj3: inShares(adj3, dx) }),
  };
  return edited<Connector | Shape>(laid, { geom, adj }) as T;
}

/** How near an end comes to a connection site before it is tied there, in pixels of the screen. */
export const TIE_REACH = 14;

export function nearestSite(sites: readonly Site[], point: End, reach: number): Site | undefined {
  const distance = (site: Site) => Math.hypot(site.x - point.x, site.y - point.y);
  const best = sites.toSorted((a, b) => distance(a) - distance(b))[0];
  return best && distance(best) < reach ? best : undefined;
}

/** A new connector, tied to the objects whose connection sites its ends have come near to. */
export function tiedNearby(line: Connector, objects: readonly DrawingObject[], reach: number): Connector {
  const sites = Array.from(onPage(objects))
    .filter(({ object }) => object.kind !== 'group' && object.kind !== 'connector')
    .flatMap(({ object, placement }) => sitesOf(object, placement));
  const [start, end] = endsOf(line);
  const [from, to] = [nearestSite(sites, start, reach), nearestSite(sites, end, reach)];
  if (!from && !to) return line;
  const tie = ({ id, site }: Site) => ({ id, site });
  return connected({ ...line, ...(from && { from: tie(from) }), ...(to && { to: tie(to) }) }, from ?? start, to ?? end);
}

/** The tied connectors, but for those in a group that moves as a whole, and its members with it. */
function* tiedLines(objects: readonly DrawingObject[], moved: Ids): Generator<Connector> {
  for (const object of objects) {
    if (object.kind === 'connector' && (object.from ?? object.to)) yield object;
    else if (object.kind === 'group' && !moved.has(object.id)) yield* tiedLines(object.items, moved);
  }
}

export const hasTies = (objects: readonly DrawingObject[], moved: Ids): boolean =>
  tiedLines(objects, moved).next().done !== true;

/** Brings the connectors that are tied to any of these objects, or to members of them, up to date. */
export function followTies(objects: readonly DrawingObject[], moved: Ids): readonly DrawingObject[] {
  const lines = Array.from(tiedLines(objects, moved));
  if (lines.length === 0) return objects;
  const touched = withMembers(objects, moved);
  const isTouched = (tie: Tie | undefined) => tie !== undefined && touched.has(tie.id);
  const following = lines.filter((line) => isTouched(line.from) || isTouched(line.to));
  if (following.length === 0) return objects;

  const wanted = new Set(following.flatMap(({ from, to }) => [from?.id, to?.id]));
  const sites = new Map<string, Site[]>();
  for (const { object, placement } of onPage(objects)) {
    if (wanted.has(object.id)) sites.set(object.id, sitesOf(object, placement));
  }
  return changeObjects(objects, new Set(following.map(({ id }) => id)), (object, groups) => {
    if (object.kind !== 'connector') return object;
    const [start, end] = endsOf(outOfGroups(object, groups));
    const siteOf = (tie: Tie | undefined) => tie && sites.get(tie.id)?.[tie.site];
    const line = connected(object, siteOf(object.from) ?? start, siteOf(object.to) ?? end);
    return movedTo(line, line, groups);
  });
}
