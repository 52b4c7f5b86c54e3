// Where the stars stand. y points up, and everything lies within about 1.15 around the middle.

import {
  nodeKey,
  type PlanetEdge,
  type PlanetGraph,
  planetHash01,
  planetIsGap,
  type PlanetNode,
  type Scores,
  topDocOf,
} from './model.ts';

export const PLANET_LAYOUTS = ['shell', 'galaxy', 'radial', 'helix', 'ball'] as const;
export type PlanetLayout = (typeof PLANET_LAYOUTS)[number];

const TURN = 2 * Math.PI;
/**
 * In radians, about 137.5 degrees. Multiples of it never line up, so directions stay apart however
 * many there are.
 */
const GOLDEN_ANGLE = 2.39996;
const RADIUS = 1.15;

export interface Point {
  x: number;
  y: number;
  z: number;
}

export interface PlanetPosition extends Point {
  group: string;
  /** It stands outside the others of its group. */
  halo?: boolean;
}

type Positions = Map<string, PlanetPosition>;

export interface Arrangement {
  positions: Positions;
  /** Lines of the tree, which are no relations. */
  branches: (readonly [Point, PlanetPosition])[];
}

/**
 * A fixed language, so that the order, and with it the layout, does not depend on the user's
 * settings.
 */
const inOrder = new Intl.Collator('en');
/**
 * Where an index decides the place, the order must come from the keys and not from how the
 * documents happened to arrive.
 */
const sortedByKey = (nodes: readonly PlanetNode[]) =>
  nodes.map((node) => ({ node, key: nodeKey(node) })).toSorted((a, b) => inOrder.compare(a.key, b.key));

/** Spread evenly over a sphere. */
function planetFibonacciDir(index: number, count: number): Point {
  // Equal steps in height cover equal areas of a sphere. With 4 points the heights are 0.75, 0.25,
  // -0.25 and -0.75; the half step keeps them off the poles.
  const phi = Math.acos(1 - (2 * (index + 0.5)) / Math.max(1, count));
  const theta = Math.PI * (1 + Math.sqrt(5)) * index;
  return { x: Math.sin(phi) * Math.cos(theta), y: Math.cos(phi), z: Math.sin(phi) * Math.sin(theta) };
}

const scaled = ({ x, y, z }: Point, by: number): Point => ({ x: x * by, y: y * by, z: z * by });
const lengthOf = ({ x, y, z }: Point) => Math.hypot(x, y, z);

/** Throughout a ball, with what matters a little further in. */
export function planetSphereXYZ(nodes: readonly PlanetNode[], scores: Scores): Positions {
  // The lower bound avoids a division by zero when there are no scores or all are 0.
  const most = Math.max(0.001, ...scores.values());
  return new Map(
    sortedByKey(nodes).map(({ node, key }, at) => {
      // The cube root fills the ball evenly, and the 0.04 keeps the very middle free.
      const out = Math.cbrt(0.04 + 0.96 * planetHash01(`${key}:r`));
      const pull = 0.16 * Math.min(1, (scores.get(key) ?? 0) / most);
      // For a hash of 0.5, a document without a score stands at about 0.92 and the one with the
      // highest score at about 0.78.
      const radius = RADIUS * Math.max(0.28, out * (1 - pull));
      return [key, { ...scaled(planetFibonacciDir(at, nodes.length), radius), group: topDocOf(node.path) }];
    }),
  );
}

/** An arm for each group, around a bulge of what matters. What lacks something forms the halo. */
export function planetGalaxyXYZ(nodes: readonly PlanetNode[], scores: Scores, linked: ReadonlySet<string>): Positions {
  // The largest group gets the first arm, and equal sizes go by name, so the arms do not depend on
  // the order of the input.
  const groups = [...Map.groupBy(nodes, ({ path }) => topDocOf(path))].toSorted(
    ([a, as], [b, bs]) => bs.length - as.length || inOrder.compare(a, b),
  );
  const positions: Positions = new Map();
  for (const [arm, [group, members]] of groups.entries()) {
    // The share of the stars decides how broad an arm is: a tenth gives 0.47, half or more gives
    // the full 1.35.
    const width = 0.25 + 1.1 * Math.min(1, (2 * members.length) / nodes.length);
    const ranked = members.toSorted((a, b) => (scores.get(nodeKey(b)) ?? 0) - (scores.get(nodeKey(a)) ?? 0));
    for (const [rank, node] of ranked.entries()) {
      const key = nodeKey(node);
      const halo = planetIsGap(node, linked);
      // The sum of two even draws gathers around 0 and thins out towards -1 and 1, so an arm is
      // dense along its middle.
      const spread = planetHash01(`${key}:c`) + planetHash01(`${key}:d`) - 1;
      // A lone member would divide 0 by 0, so it is put halfway.
      const along = members.length > 1 ? rank / (members.length - 1) : 0.5;
      // Rank 0, the highest score, starts near 0.1 and the last ends near 0.98; the root keeps the
      // density even over the disc. Gaps ignore their rank and lie from 1.02 to 1.24.
      const r = halo ? 1.02 + 0.22 * planetHash01(key) : 0.1 + 0.88 * Math.sqrt(along) + 0.06 * spread;
      // The arm's own direction, then the winding, which grows with the distance, then the
      // sideways scatter.
      const angle = arm * GOLDEN_ANGLE + 2.4 * r + spread * width * (0.4 + r);
      // Half the thickness at this distance: about 0.2 in the middle, falling quickly to about
      // 0.055 at the rim, and 0.12 more for the halo.
      const height = 0.16 * Math.exp((-r * r) / 0.08) + 0.035 + 0.02 * r + (halo ? 0.12 : 0);
      const y = (planetHash01(`${key}:b`) - 0.5) * 2 * height;
      positions.set(key, { x: Math.cos(angle) * r, y, z: Math.sin(angle) * r, group, halo });
    }
  }
  return positions;
}

interface Branch {
  name: string;
  documents: PlanetNode[];
  children: Map<string, Branch>;
}

/**
 * All documents in the branch and below it, which decides how wide its slice of the circle
 * becomes.
 */
const weightOf = ({ documents, children }: Branch): number =>
  [...children.values()].reduce((sum, child) => sum + weightOf(child), documents.length);
const depthOf = ({ children }: Branch): number =>
  Math.max(0, ...[...children.values()].map((child) => 1 + depthOf(child)));

/** The tree of the documents as rings on a shallow dome. */
export function planetRadialXYZ(nodes: readonly PlanetNode[]): Arrangement {
  const root: Branch = { name: '', documents: [], children: new Map() };
  for (const node of nodes) {
    let place = root;
    // A document without a path hangs under its id. Several with the same path share one branch,
    // and a branch can hold documents and children at once.
    for (const name of (node.path || node.id).split('/').filter(Boolean)) {
      const next = place.children.get(name) ?? { name, documents: [], children: new Map() };
      place.children.set(name, next);
      place = next;
    }
    place.documents.push(node);
  }
  // At least 1, since the depth is divided by it and an empty tree has depth 0.
  const deepest = Math.max(1, depthOf(root));
  const positions: Positions = new Map();
  const branches: Arrangement['branches'] = [];

  function put(branch: Branch, depth: number, [from, to]: [number, number], group: string, origin: Point | null): void {
    // The root gives each ring the same area: with 4 levels the first lies at 0.56 and the last at
    // 1.12.
    const r = 1.12 * Math.sqrt(depth / deepest);
    const middle = (from + to) / 2;
    const y = 0.32 * (1 - r / 1.12);
    const own = { x: Math.cos(middle) * r, y, z: Math.sin(middle) * r, group };
    const placed = branch.documents.map((node, at) => {
      const key = nodeKey(node);
      // Documents of one branch are fanned out around its middle; three of them stand at -0.004, 0
      // and 0.004 radians.
      const angle = middle + (at - (branch.documents.length - 1) / 2) * 0.004;
      const lift = 0.05 * (planetHash01(key) - 0.5);
      const position = { x: Math.cos(angle) * r, y: y + lift, z: Math.sin(angle) * r, group };
      positions.set(key, position);
      return position;
    });
    // A branch without documents still gets a line to its empty place, otherwise its children
    // would hang on nothing.
    if (origin) for (const end of placed.length > 0 ? placed : [own]) branches.push([origin, end]);

    const children = [...branch.children.values()]
      .map((child) => ({ child, weight: weightOf(child) }))
      .toSorted((a, b) => b.weight - a.weight || inOrder.compare(a.child.name, b.child.name));
    const total = Math.max(
      1,
      children.reduce((sum, { weight }) => sum + weight, 0),
    );
    let start = from;
    for (const { child, weight } of children) {
      // Children divide the whole slice of their parent by weight: 3 and 1 under the root get 270
      // and 90 degrees.
      const end = start + ((to - from) * weight) / total;
      const parent = depth === 0 ? { x: 0, y: 0.32, z: 0 } : (placed[0] ?? own);
      // The name on the first level becomes the group of everything below it.
      put(child, depth + 1, [start, end], depth === 0 ? child.name : group, parent);
      start = end;
    }
  }
  put(root, 0, [0, TURN], '', null);
  return { positions, branches };
}

/** The year in a document's title, or else that of its last change; 0 when it has neither. */
export function planetYearOf({ title, updatedAt }: Pick<PlanetNode, 'title' | 'updatedAt'>): number {
  // Four digits inside a longer number do not count, and of several years the first is taken.
  const named = /(?<!\d)(?:19|20)\d\d(?!\d)/.exec(title)?.[0];
  // An empty or unreadable date gives 0 or NaN; both fail the comparison below and end as 0.
  const changed = Number(updatedAt.slice(0, 4));
  return named ? Number(named) : changed > 1900 ? changed : 0;
}

/** Winds up from the oldest to the newest. */
export function planetHelixXYZ(nodes: readonly PlanetNode[]): Positions {
  // Sorting is stable, so documents of the same year stay in the order of their keys. Those
  // without a year count as 0 and stand at the bottom.
  const byYear = sortedByKey(nodes).toSorted((a, b) => planetYearOf(a.node) - planetYearOf(b.node));
  return new Map(
    byYear.map(({ node, key }, rank) => {
      const along = rank / Math.max(1, nodes.length - 1);
      // Three and a half turns from bottom to top, while the radius widens from about 0.45 to
      // 1.05.
      const angle = TURN * 3.5 * along;
      const r = 0.45 + 0.6 * along + 0.08 * (planetHash01(key) - 0.5);
      const y = 1.7 * (along - 0.5) + 0.06 * (planetHash01(`${key}:y`) - 0.5);
      return [key, { x: Math.cos(angle) * r, y, z: Math.sin(angle) * r, group: topDocOf(node.path) }];
    }),
  );
}

interface Body extends PlanetPosition {
  key: string;
  vx: number;
  vy: number;
  vz: number;
}

/**
 * Changes only the speed. Places move at the end of a round, so all forces of one round are worked
 * out from the same places.
 */
function push(body: Body, { x, y, z }: Point, by: number): void {
  body.vx += x * by;
  body.vy += y * by;
  body.vz += z * by;
}

const between = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y, z: a.z - b.z });

/** Groups hold together, and related documents draw near. Its time grows with the square of the stars. */
export function planetForceXYZ(nodes: readonly PlanetNode[], edges: readonly PlanetEdge[]): Positions {
  const groups = [...Map.groupBy(nodes, ({ path }) => topDocOf(path))].toSorted(([a], [b]) => inOrder.compare(a, b));
  const clusters = groups.map(([group, members], at) => {
    // A single group sits in the middle; several start on a sphere of radius 0.62.
    const centre = scaled(planetFibonacciDir(at, groups.length), groups.length > 1 ? 0.62 : 0);
    return members.map((node): Body => {
      const key = nodeKey(node);
      // Starting places come from hashes and not from chance, so the same graph settles the same
      // way each time.
      const out = 0.04 + 0.14 * Math.cbrt(planetHash01(key));
      const theta = TURN * planetHash01(`${key}:v`);
      const phi = Math.acos(2 * planetHash01(`${key}:w`) - 1);
      return {
        key,
        group,
        x: centre.x + out * Math.sin(phi) * Math.cos(theta),
        y: centre.y + out * Math.cos(phi),
        z: centre.z + out * Math.sin(phi) * Math.sin(theta),
        vx: 0,
        vy: 0,
        vz: 0,
      };
    });
  });
  const bodies = clusters.flat();
  const byKey = new Map(bodies.map((body) => [body.key, body]));
  const springs = edges.flatMap(({ from, to }) => {
    const [a, b] = [byKey.get(from), byKey.get(to)];
    // Lines to documents that are not shown are dropped, and so are lines from a document to
    // itself.
    return a && b && a !== b ? [[a, b] as const] : [];
  });

  // Every round compares all pairs, 31,125 of them for 250 stars, so larger maps get fewer rounds.
  for (let round = nodes.length > 250 ? 28 : 42; round > 0; round--) {
    for (const cluster of clusters.filter(({ length }) => length > 1)) {
      const centre = centroid(cluster);
      for (const body of cluster) {
        const way = between(centre, body);
        const distance = lengthOf(way) || 0.001;
        // A spring with a rest length of 0.08: farther members are drawn to the centre of their
        // group, closer ones pushed out. Dividing by the distance takes the length out of the
        // direction.
        push(body, way, (0.16 * (distance - 0.08)) / distance);
      }
    }
    for (const [at, a] of bodies.entries()) {
      for (let other = at + 1; other < bodies.length; other++) {
        const b = bodies[other] as Body;
        const way = between(a, b);
        const square = way.x * way.x + way.y * way.y + way.z * way.z;
        // Two stars on the same spot have no direction between them, so they are parted along x as
        // if they were 0.01 apart.
        const [apart, d2] = square < 1e-6 ? [{ x: 0.01, y: 0, z: 0 }, 1e-4] : [way, square];
        // Pushes apart, more strongly the closer they are; the added 0.01 keeps the force finite.
        const force = 0.018 / (d2 + 0.01) / Math.sqrt(d2);
        push(a, apart, force);
        push(b, apart, -force);
      }
    }
    for (const [a, b] of springs) {
      const way = between(b, a);
      const distance = lengthOf(way) || 0.001;
      // Linked documents settle towards a distance of 0.2, and both ends are moved by the same
      // amount.
      const force = (0.06 * (distance - 0.2)) / distance;
      push(a, way, force);
      push(b, way, -force);
    }
    for (const body of bodies) {
      // A weak pull to the middle, which keeps unlinked stars from drifting off.
      push(body, body, -0.012);
      const speed = Math.hypot(body.vx, body.vy, body.vz) * 0.72;
      // Friction, with a step of at most 0.08. A speed of 0.5 would slow to 0.36 and is cut to
      // 0.08, while 0.1 just becomes 0.072.
      const slowed = 0.72 * Math.min(1, 0.08 / (speed || 1));
      body.vx *= slowed;
      body.vy *= slowed;
      body.vz *= slowed;
      body.x += body.vx;
      body.y += body.vy;
      body.z += body.vz;
    }
  }
  // Stretches or shrinks the result so that the farthest star lies at 0.92, however the forces
  // turned out.
  const reach = 0.92 / Math.max(0.001, ...bodies.map(lengthOf));
  return new Map(bodies.map(({ key, group, ...body }) => [key, { ...scaled(body, reach), group }]));
}

/**
 * Needs at least one point, since it divides by their number.
 */
function centroid(points: readonly Point[]): Point {
  const sum = points.reduce((a, b) => ({ x: a.x + b.x, y: a.y + b.y, z: a.z + b.z }), { x: 0, y: 0, z: 0 });
  return scaled(sum, 1 / points.length);
}

/** The space that a group takes. */
export interface NebulaShell extends Point {
  group: string;
  r: number;
  /** Its stars. */
  n: number;
}

export function planetNebulaShells(positions: ReadonlyMap<string, PlanetPosition>): NebulaShell[] {
  return [...Map.groupBy(positions.values(), ({ group }) => group)].flatMap(([group, members]) => {
    // A star on its own gets no shell.
    if (members.length < 2) return [];
    const centre = centroid(members);
    const distances = members.map((member) => lengthOf(between(member, centre))).toSorted((a, b) => a - b);
    // The distance that about four fifths of the stars keep within, so a few strays do not blow up
    // the shell. Of 10 stars the ninth nearest counts.
    const core = distances[Math.min(members.length - 1, Math.floor(0.8 * members.length))] ?? 0;
    return [{ group, ...centre, r: Math.max(0.12, 1.25 * core), n: members.length }];
  });
}

export function arrange(layout: PlanetLayout, { nodes, edges }: PlanetGraph, scores: Scores): Arrangement {
  // Keys of all documents at either end of a line; the galaxy needs them to find its halo.
  const linked = new Set(edges.flatMap(({ from, to }) => [from, to]));
  const free = (positions: Positions): Arrangement => ({ positions, branches: [] });
  switch (layout) {
    case 'shell':
      return free(planetForceXYZ(nodes, edges));
    case 'galaxy':
      return free(planetGalaxyXYZ(nodes, scores, linked));
    case 'radial':
      return planetRadialXYZ(nodes);
    case 'helix':
      return free(planetHelixXYZ(nodes));
    case 'ball':
      return free(planetSphereXYZ(nodes, scores));
  }
}
