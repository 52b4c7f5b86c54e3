// What the pointer does on the map: picks stars and lines, opens menus, and draws a link from one star to another.

import type { Object3D } from 'three';
import type { Point } from './layouts.ts';
import { type PlanetEdge, planetHoverText, type PlanetNode, topDocOf } from './model.ts';
import type { Star } from './stars.ts';
import type { Stage } from './stage.ts';
import type { PlanetView } from './view.ts';

/** How near a ray must pass to a star, in the map's own measure, and the pointer to a line, in pixels. */
const STAR_REACH = 0.05;
const LINE_REACH = 10;
/**
 * Pixels a press on a star must travel before it draws a link. It is more than `CLICK_REACH`, so a
 * press that moved 6 pixels is neither a click nor a link.
 */
const LINK_AFTER = 8;
const CLICK_REACH = 5;

export interface PlanetTip {
  text: string;
  x: number;
  y: number;
}

export interface PlanetActions {
  onPick(key: string): void;
  onOpen(node: PlanetNode): void;
  onHover(tip: PlanetTip | null): void;
  onMenu(node: PlanetNode, event: MouseEvent): void;
  onSpaceMenu(event: MouseEvent): void;
  onEdge(edge: PlanetEdge): void;
  onEdgeMenu(edge: PlanetEdge, event: MouseEvent): void;
  /**
   * The two ends are never the same star; a link dropped on its own origin is not reported.
   */
  onLink(from: PlanetNode, to: PlanetNode): void;
}

interface Context {
  stage: Stage;
  view: PlanetView;
  /**
   * Must keep the order of the vertices in `points`, because a hit is turned into its star by
   * index.
   */
  stars: readonly Star[];
  points: Object3D;
  edges: readonly PlanetEdge[];
  positionOf(key: string): Point | undefined;
  /** Some stars only form the ground for others. */
  isActive(key: string): boolean;
  nameOfGroup(group: string): string;
  /** Shown while a link leads to no other star. */
  dropHint: string;
  actions: PlanetActions;
}

/** Where a point is on the canvas; null when it is behind the camera. */
export function projector({ THREE, camera, renderer }: Stage) {
  // One vector serves every call. The answer is a fresh object, so an earlier answer is not
  // overwritten.
  const place = new THREE.Vector3();
  return ({ x, y, z }: Point): { x: number; y: number } | null => {
    const { clientWidth, clientHeight } = renderer.domElement;
    place.set(x, y, z).project(camera);
    // Within the camera's depth range z lies between -1 and 1. Points behind the camera, before
    // the near plane or past the far one fall outside it, while points off to the side still get a
    // place beyond the canvas.
    if (Math.abs(place.z) > 1) return null;
    // Turns -1 to 1 into pixels and flips y, which grows downwards on a canvas: on 800 by 600,
    // (0.5, 0.5) becomes (600, 150).
    return { x: ((place.x + 1) / 2) * clientWidth, y: ((1 - place.y) / 2) * clientHeight };
  };
}

type Flat = Pick<Point, 'x' | 'y'>;

function distanceToLine(point: Flat, a: Flat, b: Flat): number {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  // `|| 1` covers two ends on the same spot: `along` is then 0 and the distance to `a` is the
  // answer.
  const along = ((point.x - a.x) * dx + (point.y - a.y) * dy) / (dx * dx + dy * dy || 1);
  // Holds the nearest place between the ends. For a line from (0, 0) to (100, 0) and a pointer at
  // (130, 40), `along` is 1.3, the share is 1 and the distance is 50.
  const share = Math.min(1, Math.max(0, along));
  return Math.hypot(point.x - a.x - share * dx, point.y - a.y - share * dy);
}

/** Listens until the answer's `dispose`. */
export function listenToPointer({
  stage,
  view,
  stars,
  points,
  edges,
  positionOf,
  isActive,
  nameOfGroup,
  dropHint,
  actions,
}: Context) {
  const { THREE, camera, renderer } = stage;
  const { domElement: canvas } = renderer;
  const caster = new THREE.Raycaster();
  caster.params.Points = { threshold: STAR_REACH };
  const project = projector(stage);
  // The last press of the main button. It outlives `pointerup`, since the click that follows still
  // needs it, unless a link was drawn.
  let press: { x: number; y: number; star: Star | undefined } | null = null;
  let isLinking = false;
  let isHovering = false;

  const placeOf = ({ clientX, clientY }: MouseEvent) => {
    const { left, top } = canvas.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  };

  function starAt(event: MouseEvent): Star | undefined {
    const { clientWidth: width, clientHeight: height } = canvas;
    // A canvas without a size would lead to a division by zero below.
    if (!width || !height) return undefined;
    const { x, y } = placeOf(event);
    caster.setFromCamera(new THREE.Vector2((2 * x) / width - 1, 1 - (2 * y) / height), camera);
    const hits = caster
      .intersectObject(points)
      .map(({ index = -1, distanceToRay = 0 }) => ({ star: stars[index], distanceToRay }));
    // Of several in reach the one nearest to the pointer is meant, not the one nearest to the camera.
    return hits.toSorted((a, b) => a.distanceToRay - b.distanceToRay).find(({ star }) => star && isActive(star.key))
      ?.star;
  }

  function edgeAt(event: MouseEvent): PlanetEdge | undefined {
    const pointer = placeOf(event);
    // Measures to the straight line between the projected ends. An edge with an end that has no
    // place or cannot be projected is left out.
    const near = edges.flatMap((edge) => {
      const [from, to] = [positionOf(edge.from), positionOf(edge.to)];
      const [a, b] = [from && project(from), to && project(to)];
      return a && b ? [{ edge, distance: distanceToLine(pointer, a, b) }] : [];
    });
    const [nearest] = near.toSorted((a, b) => a.distance - b.distance);
    return nearest && nearest.distance < LINE_REACH ? nearest.edge : undefined;
  }

  function tipFor(star: Star): PlanetTip {
    // The tip hangs on the star and not on the pointer, so it stays put while the pointer moves
    // within the star's reach.
    const { x = 0, y = 0 } = project(star.position) ?? {};
    return { text: planetHoverText(star.node, nameOfGroup(topDocOf(star.node.path))), x: x + 10, y: y - 6 };
  }

  function onMove(event: PointerEvent): void {
    const star = starAt(event);
    const way = press ? Math.hypot(event.clientX - press.x, event.clientY - press.y) : 0;
    // Only a press that began on a star becomes a link; from empty ground the controls go on
    // turning the map. They are switched off here so that the map does not turn along with the
    // link.
    if (press?.star && !isLinking && way > LINK_AFTER) {
      isLinking = true;
      view.controls.enabled = false;
    }
    if (isLinking) {
      const isTarget = star && star !== press?.star;
      actions.onHover(isTarget ? tipFor(star) : { text: dropHint, ...placeOf(event) });
      return;
    }
    isHovering = star !== undefined;
    canvas.style.cursor = star ? 'pointer' : '';
    // Puts off the map's own turning.
    if (star) view.wake();
    actions.onHover(star ? tipFor(star) : null);
  }

  function endLink(event?: PointerEvent): void {
    const origin = press?.star;
    // Has to be read before `isLinking` is reset below. Without an event, as on `pointercancel`,
    // there is no target and so no link.
    const target = event && isLinking ? starAt(event) : undefined;
    view.controls.enabled = true;
    if (isLinking) {
      // Forgetting the press keeps the click after `pointerup` from picking a star. When no link
      // was drawn the press stays for that click.
      press = null;
      actions.onHover(null);
    }
    isLinking = false;
    if (origin && target && origin !== target) actions.onLink(origin.node, target.node);
  }

  const listening = new AbortController();
  const options = { signal: listening.signal };
  canvas.addEventListener(
    'pointerdown',
    (event) => {
      view.wake();
      if (event.button === 0) press = { x: event.clientX, y: event.clientY, star: starAt(event) };
    },
    options,
  );
  canvas.addEventListener('pointermove', onMove, options);
  canvas.addEventListener('pointerup', endLink, options);
  canvas.addEventListener('pointercancel', () => endLink(), options);
  canvas.addEventListener(
    'pointerleave',
    () => {
      isHovering = false;
      actions.onHover(null);
    },
    options,
  );
  canvas.addEventListener(
    'click',
    (event) => {
      const pressed = press;
      press = null;
      // The user has turned the map, or drawn a link.
      if (!pressed || Math.hypot(event.clientX - pressed.x, event.clientY - pressed.y) > CLICK_REACH) return;
      const star = starAt(event);
      // Stars sit on the ends of lines, so a line counts only where no star is in reach.
      const edge = star ? undefined : edgeAt(event);
      if (star) actions.onPick(star.key);
      else if (edge) actions.onEdge(edge);
    },
    options,
  );
  canvas.addEventListener(
    'dblclick',
    (event) => {
      const star = starAt(event);
      if (star) actions.onOpen(star.node);
    },
    options,
  );
  canvas.addEventListener(
    'contextmenu',
    (event) => {
      event.preventDefault();
      const star = starAt(event);
      const edge = star ? undefined : edgeAt(event);
      if (star) actions.onMenu(star.node, event);
      else if (edge) actions.onEdgeMenu(edge, event);
      else actions.onSpaceMenu(event);
    },
    options,
  );

  return {
    // While this is true the scene keeps the map from turning by itself.
    isBusy: () => isLinking || isHovering,
    dispose: () => listening.abort(),
  };
}
