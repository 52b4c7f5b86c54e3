/*
 * Builds a cloud of overlapping tinted sprites around each shell, all sharing one texture. Place,
 * size, turn and strength of a puff come from hashes of its group and index, so the same shells
 * give the same clouds again. The caller may change the presence of a cloud, and the next drift
 * turns that into opacity.
 */
import type { Sprite } from 'three';
import { makeNebulaTexture } from './backdrop.ts';
import type { Colour } from './colours.ts';
import type { NebulaShell } from './layouts.ts';
import { planetHash01 } from './model.ts';
import { lightLook, type Stage } from './stage.ts';

interface Puff {
  sprite: Sprite;
  opacity: number;
  spin: number;
}

export interface Cloud {
  shell: NebulaShell;
  puffs: Puff[];
  /** 1, or less while other groups are looked at. */
  presence: number;
}

/** Gas around each group. */
export function addClouds(
  { THREE, scene }: Stage,
  shells: readonly NebulaShell[],
  colourOfGroup: (group: string) => Colour,
  dark: boolean,
) {
  const map = makeNebulaTexture(THREE);
  const clouds = shells.map((shell): Cloud => {
    const { group, cx, cy, cz, r, n } = { ...shell, cx: shell.x, cy: shell.y, cz: shell.z };
    // Grows with the root of the stars: 4 stars get 8 puffs, and from 36 on it stays at 14.
    const count = Math.min(14, Math.round(5 + 1.5 * Math.sqrt(n)));
    const puffs = Array.from({ length: count }, (_, at): Puff => {
      // Each suffix gives a property its own number, so that width, for example, does not follow
      // from position.
      const chance = (what = '') => planetHash01(`${group}:${at}${what}`);
      // The cube root fills the ball evenly instead of crowding its middle.
      const out = 0.55 * r * Math.cbrt(chance());
      const theta = 2 * Math.PI * chance('t');
      const phi = Math.acos(2 * chance('p') - 1);
      const sprite = new THREE.Sprite(new THREE.SpriteMaterial({ ...lightLook(THREE, dark), map }));
      sprite.material.color.setRGB(...colourOfGroup(group));
      sprite.material.rotation = 2 * Math.PI * chance('r');
      sprite.position.set(
        cx + out * Math.sin(phi) * Math.cos(theta),
        cy + out * Math.cos(phi),
        cz + out * Math.sin(phi) * Math.sin(theta),
      );
      const width = r * (0.9 + 1.1 * chance('s'));
      sprite.scale.set(width, width * (0.7 + 0.5 * chance('y')), 1);
      scene.add(sprite);
      // More puffs overlap more, so each gets fainter: 8 puffs are scaled by 0.75, 14 by about
      // 0.43.
      const opacity = (0.025 + 0.035 * chance('o')) * (dark ? 1 : 0.45) * Math.min(1.6, 6 / count);
      return { sprite, opacity, spin: 0.08 * (chance('w') - 0.5) };
    });
    return { shell, puffs, presence: 1 };
  });

  return {
    clouds,
    /** Without a time they stand still. */
    drift(time?: number): void {
      for (const { puffs, presence } of clouds) {
        for (const { sprite, opacity, spin } of puffs) {
          // Swings between 0.8 and 1; the spin doubles as a phase, so the puffs do not breathe in
          // step.
          const breath = time === undefined ? 1 : 0.9 + 0.1 * Math.sin(0.4 * time + 40 * spin);
          if (time !== undefined) sprite.material.rotation += spin * 0.016;
          sprite.material.opacity = opacity * presence * breath;
        }
      }
    },
  };
}
