/*
 * Draws the documents as two clouds of points: one holds every star, the other lays a larger point
 * over those with the highest scores. `paint` works out the resting colour of each star from its
 * brightness, the selection and its distance. `twinkle` then varies these resting colours over
 * time, and both write through `show` into the colour buffers.
 */
import { planetTwinkle, makeStarTexture } from './backdrop.ts';
import { type Colour, dimmed, mixRgb, type SceneColours } from './colours.ts';
import type { PlanetPosition } from './layouts.ts';
import { planetHash01, type PlanetNode, type Scores } from './model.ts';
import { lightLook, type Stage } from './stage.ts';

const HUBS = 12;
/** Fewer stars than these are drawn larger. */
const FEW = 80;

export interface Star {
  key: string;
  node: PlanetNode;
  position: PlanetPosition;
  /** Of its group. */
  colour: Colour;
  brightness: number;
  phase: number;
  speed: number;
}

/** The documents. Those that matter most have a second, larger point. */
export function addStars(
  { THREE, scene }: Stage,
  placed: readonly { key: string; node: PlanetNode; position: PlanetPosition; colour: Colour }[],
  scores: Scores,
  { dark, bg }: SceneColours,
) {
  // The floor keeps the division below sound when there are no scores or all are 0.
  const most = Math.max(0.001, ...scores.values());
  const stars = placed.map((star): Star => {
    // Scores change the weight only a little: half the highest score gives 0.96, and with a halo
    // the brightness is 0.864.
    const weight = 0.92 + 0.08 * Math.min(1, (scores.get(star.key) ?? 0) / most);
    return {
      ...star,
      brightness: weight * (star.position.halo ? 0.9 : 1),
      phase: 2 * Math.PI * planetHash01(star.key),
      speed: 0.9 + 2.4 * planetHash01(`${star.key}:w`),
    };
  });
  // Indexes into `stars`, not stars; there are fewer than `HUBS` when the graph is small.
  const hubs = stars
    .map((star, index) => ({ index, score: scores.get(star.key) ?? 0 }))
    .toSorted((a, b) => b.score - a.score)
    .slice(0, HUBS)
    .map(({ index }) => index);

  const map = makeStarTexture(THREE);
  function addPoints(indexes: readonly number[], size: number) {
    const geometry = new THREE.BufferGeometry();
    const places = indexes.flatMap((index) => {
      const { x = 0, y = 0, z = 0 } = stars[index]?.position ?? {};
      return [x, y, z];
    });
    geometry.setAttribute('position', new THREE.Float32BufferAttribute(places, 3));
    const colours = new THREE.BufferAttribute(new Float32Array(3 * indexes.length), 3);
    geometry.setAttribute('color', colours);
    const look = { ...lightLook(THREE, dark), map, vertexColors: true, size: stars.length < FEW ? 2 * size : size };
    const points = new THREE.Points(geometry, new THREE.PointsMaterial(look));
    scene.add(points);
    return { points, colours };
  }
  // Takes the stars in their own order, so vertex 7 is `stars[7]`, which the pointer relies on.
  const all = addPoints([...stars.keys()], dark ? 0.04 : 0.12);
  const great = addPoints(hubs, dark ? 0.068 : 0.16);

  /** The colours without the twinkle. */
  let rest: Colour[] = [];

  // Starts from `rest` each time and not from the buffer, so the twinkle does not add up from
  // frame to frame.
  function show(factorOf: (star: Star) => number): void {
    for (const [index, star] of stars.entries()) {
      const colour = rest[index] ?? star.colour;
      const factor = factorOf(star);
      // On a light ground a fainter star is a lighter one.
      all.colours.array.set(dark ? dimmed(colour, factor) : mixRgb(colour, bg, 0.6 * (1 - factor)), 3 * index);
    }
    // Copies the colours just written, so it must follow the loop above.
    for (const [place, index] of hubs.entries()) {
      great.colours.array.set(all.colours.array.subarray(3 * index, 3 * index + 3), 3 * place);
    }
    all.colours.needsUpdate = great.colours.needsUpdate = true;
  }

  return {
    stars,
    hubs,
    points: all.points,

    /** `distanceOf` says how far a star steps back into the ground, from 0 to 1. */
    paint(distanceOf: (star: Star) => number, selected: string): void {
      rest = stars.map((star) => {
        const lit = dimmed(star.colour, star.brightness * (star.key === selected ? 1.15 : 1));
        return mixRgb(lit, bg, distanceOf(star));
      });
      // Shows the new colours at once, even where nothing twinkles.
      show(() => 1);
    },

    twinkle: (time: number): void => show(({ phase, speed }) => planetTwinkle(time, phase, speed)),
  };
}
