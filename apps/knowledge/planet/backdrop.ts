/*
 * Paints soft round textures on a canvas and uses them for the scenery behind the map. Two large
 * tinted sprites are added in either theme, while the star field exists only in a dark one. The
 * caller gets back an object whose tick must be called with the current time to make the stars
 * flicker. Each tick computes the colours anew from a fixed base array, so nothing accumulates
 * between frames.
 */
import { type Colour, dimmed, mixRgb, type SceneColours } from './colours.ts';
import { type Engine, lightLook, type Stage } from './stage.ts';

const SIZE = 128;
const FIELD_STARS = 1800;
const TINTS: readonly Colour[] = [
  [0.52, 0.69, 1],
  [1, 0.83, 0.64],
  [0.69, 0.6, 1],
];

function glow(
  { CanvasTexture, SRGBColorSpace }: Engine,
  inner: number,
  stops: readonly [at: number, colour: string][],
) {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = SIZE;
  const context = canvas.getContext('2d');
  // Without a 2D context the canvas stays blank, and a texture is still returned.
  if (context) {
    const gradient = context.createRadialGradient(SIZE / 2, SIZE / 2, inner, SIZE / 2, SIZE / 2, SIZE / 2);
    for (const [at, colour] of stops) gradient.addColorStop(at, colour);
    context.fillStyle = gradient;
    context.fillRect(0, 0, SIZE, SIZE);
  }
  const texture = new CanvasTexture(canvas);
  texture.colorSpace = SRGBColorSpace;
  return texture;
}

/** A hard core with a faint rim. */
export function makeStarTexture(engine: Engine, core = 1) {
  const white = (opacity: number) => `rgba(255, 255, 255, ${opacity})`;
  return glow(engine, 0, [
    [0, white(core)],
    [0.34, white(core)],
    [0.5, white(0.2)],
    [1, white(0)],
  ]);
}

/** A puff of gas, to be tinted. */
export function makeNebulaTexture(engine: Engine) {
  return glow(engine, 6, [
    [0, 'rgba(255, 255, 255, 0.62)'],
    [0.32, 'rgba(255, 255, 255, 0.22)'],
    [1, 'rgba(255, 255, 255, 0)'],
  ]);
}

/** Slightly dim most of the time, with a flash now and then. */
export function planetTwinkle(time: number, phase: number, speed: number): number {
  const wave = Math.sin(time * speed + phase);
  // The quiet part runs from 0.64 to about 0.74. Above 0.72 the curve steepens and is cut off at
  // 1, which it reaches at a wave of about 0.96.
  return wave > 0.72 ? Math.min(1, 0.72 + (wave - 0.72) * 1.15) : 0.7 + 0.06 * wave;
}

/** What lies far behind the map: two glows, and in a dark theme a field of stars. */
export function addPlanetBackdrop(
  { THREE, scene }: Stage,
  { dark, accent, fg }: SceneColours,
  hues: readonly Colour[],
) {
  const gas = makeNebulaTexture(THREE);
  for (const [at, [x, y]] of [[-3.6, 1.2] as const, [3.2, -1.4] as const].entries()) {
    const look = { ...lightLook(THREE, dark), map: gas, opacity: dark ? 0.05 : 0.03 };
    const sprite = new THREE.Sprite(new THREE.SpriteMaterial(look));
    // With no hues the remainder is NaN, the lookup finds nothing and the accent steps in.
    sprite.material.color.setRGB(...(hues[at % hues.length] ?? accent));
    sprite.position.set(x, y, -5.5);
    sprite.scale.set(7, 5, 1);
    scene.add(sprite);
  }
  // The same shape as below, so a caller can tick without asking for the theme.
  if (!dark) return { tick() {} };

  const tints = [...TINTS, mixRgb(fg, accent, 0.25)];
  const places = new Float32Array(3 * FIELD_STARS);
  const base = new Float32Array(3 * FIELD_STARS);
  for (let star = 0; star < FIELD_STARS; star++) {
    // The arc cosine spreads the stars evenly over the sphere; an evenly drawn angle would crowd
    // them at the poles.
    const phi = Math.acos(2 * Math.random() - 1);
    const theta = 2 * Math.PI * Math.random();
    const distance = 6 + 10 * Math.random();
    const way = [Math.sin(phi) * Math.cos(theta), Math.cos(phi), Math.sin(phi) * Math.sin(theta)];
    places.set(
      way.map((part) => part * distance),
      3 * star,
    );
    // About 6 in 100 stars are bright, the others lie between 0.22 and 0.57.
    const brightness = Math.random() < 0.06 ? 0.95 : 0.22 + 0.35 * Math.random();
    base.set(dimmed(tints[star % tints.length] ?? fg, brightness), 3 * star);
  }
  const geometry = new THREE.BufferGeometry();
  // A copy, because tick overwrites these values while base has to keep the undimmed ones.
  const colours = new THREE.BufferAttribute(base.slice(), 3);
  geometry.setAttribute('position', new THREE.BufferAttribute(places, 3));
  geometry.setAttribute('color', colours);
  const map = makeStarTexture(THREE, 0.85);
  const look = { ...lightLook(THREE, dark), map, size: 0.018, vertexColors: true, depthTest: false, opacity: 0.85 };
  scene.add(new THREE.Points(geometry, new THREE.PointsMaterial(look)));

  return {
    tick(time: number): void {
      for (let star = 0; star < FIELD_STARS; star++) {
        // Remainders give neighbours in the array different phases and one of five speeds, from
        // 0.6 to 2.4, without storing anything per star.
        const factor = planetTwinkle(time, (star % 97) * 0.37, 0.6 + (star % 5) * 0.45);
        for (let channel = 3 * star; channel < 3 * star + 3; channel++) {
          colours.array[channel] = (base[channel] ?? 0) * factor;
        }
      }
      // three.js uploads the changed array to the graphics card only when this is set.
      colours.needsUpdate = true;
    },
  };
}
