// The camera: where it stands, how it frames the map, and how it turns and flies by itself.

import type { PlanetLayout, Point } from './layouts.ts';
import { prefersCalm, type Stage } from './stage.ts';

/** The map turns by itself once nobody has touched it for so long. */
const PLANET_SPIN_IDLE_MS = 4000;
const FIRST_SPIN_MS = 1500;
const FLIGHT_MS = 720;
const FARTHEST = 6.2;
const REACH = 1.15;
/** Below the bar on top of the map. */
const TOP = 52;

const HOME: Record<PlanetLayout, readonly [number, number, number]> = {
  galaxy: [0, 1.55, 2.25],
  radial: [0, 1.55, 2.25],
  helix: [0.4, 0.5, 2.9],
  shell: [0.55, 0.85, 2.85],
  ball: [0.22, 0.36, 2.7],
};

/** How much farther the camera must go, and how far the picture must move down, for the ball to fit below the bar. */
export function planetFrameFit(height: number, top: number, bottom: number): { pull: number; shift: number } {
  const floor = Math.max(TOP + 1, height - 16);
  const pull = Math.max(1, (bottom - top) / (floor - TOP));
  const centre = height / 2 + ((top + bottom) / 2 - height / 2) / pull;
  return { pull, shift: Math.round((TOP + floor) / 2 - centre) };
}

export type PlanetView = ReturnType<typeof createView>;

export function createView({ THREE, camera, renderer }: Stage, layout: PlanetLayout) {
  const controls = new THREE.OrbitControls(camera, renderer.domElement);
  const home = new THREE.Vector3(...HOME[layout]);
  const isCalm = prefersCalm();
  controls.enableDamping = true;
  controls.dampingFactor = 0.068;
  controls.minDistance = 0.9;
  controls.maxDistance = FARTHEST;
  controls.autoRotateSpeed = 0.3;

  let idleUntil = Date.now() + FIRST_SPIN_MS;
  let isHeld = false;
  let isFramed = false;
  let flight: { start: number; from: [typeof home, typeof home]; to: [typeof home, typeof home] } | null = null;
  /** What the last flight went to. */
  let visited = '';

  const wake = () => void (idleUntil = Date.now() + PLANET_SPIN_IDLE_MS);
  controls.addEventListener('start', () => {
    isHeld = true;
    flight = null;
    wake();
  });
  controls.addEventListener('end', () => {
    isHeld = false;
    wake();
  });

  function measure(width: number, height: number): { pull: number; shift: number } {
    camera.clearViewOffset();
    camera.aspect = width / height;
    camera.updateProjectionMatrix();
    camera.updateMatrixWorld();
    const up = new THREE.Vector3(0, 1, 0).applyQuaternion(camera.quaternion);
    const rowOf = (side: number) =>
      (0.5 -
        0.5 *
          up
            .clone()
            .multiplyScalar(side * REACH)
            .project(camera).y) *
      height;
    const [top, bottom] = [rowOf(1), rowOf(-1)];
    const { pull, shift } = planetFrameFit(height, top, bottom);
    // The ball is as wide as it is high, and a phone is not.
    return { pull: Math.max(pull, (bottom - top) / width), shift };
  }

  return {
    controls,
    wake,

    /** The first time it also finds the distance. A camera that the user has moved stays where it is. */
    frame(width: number, height: number): void {
      if (Math.min(width, height) < 8) return;
      if (!isFramed) {
        camera.position.copy(home);
        camera.lookAt(controls.target);
        for (let round = 0; round < 2; round++) {
          const { pull } = measure(width, height);
          if (pull <= 1.02) break;
          camera.position.setLength(Math.min(FARTHEST - 0.05, camera.position.length() * pull));
        }
        isFramed = true;
      }
      const { shift } = measure(width, height);
      camera.setViewOffset(width, height, 0, -shift, width, height);
    },

    /** Brings the points into view, unless the camera went there last. */
    flyTo(key: string, points: readonly Point[]): void {
      const goal = key && `${key}|${points.length}`;
      if (!goal || points.length === 0 || goal === visited || isHeld) {
        if (!key) visited = '';
        return;
      }
      visited = goal;
      const places = points.map(({ x, y, z }) => new THREE.Vector3(x, y, z));
      const target = places.reduce((sum, place) => sum.add(place), new THREE.Vector3()).divideScalar(places.length);
      const radius = Math.max(...places.map((place) => place.distanceTo(target)));
      const offset = camera.position.clone().sub(controls.target);
      if (offset.lengthSq() < 1e-4) offset.set(0, 0.2, 1.6);
      // A canvas higher than wide shows less to the sides.
      offset.setLength(Math.min(3.2, Math.max(1.4, 3 * radius)) / Math.min(1, camera.aspect));
      flight = {
        start: performance.now(),
        from: [camera.position.clone(), controls.target.clone()],
        to: [target.clone().add(offset), target],
      };
    },

    /** Before each frame. */
    move(isBusy: boolean): void {
      controls.autoRotate = !isCalm && !document.hidden && !isHeld && !isBusy && Date.now() >= idleUntil;
      if (flight) {
        const share = isCalm ? 1 : Math.min(1, (performance.now() - flight.start) / FLIGHT_MS);
        const eased = share * share * (3 - 2 * share);
        camera.position.lerpVectors(flight.from[0], flight.to[0], eased);
        controls.target.lerpVectors(flight.from[1], flight.to[1], eased);
        if (share === 1) flight = null;
      }
      controls.update();
    },

    dispose: () => controls.dispose(),
  };
}
