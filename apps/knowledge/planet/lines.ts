/*
 * Chooses which relations of the map get a line and puts them on the scene as thin coloured lines,
 * with wider ones for whatever is highlighted. The choice needs the positions of the stars, so the
 * layout has to be worked out first. Between calls, the handle returned by `addLines` keeps the
 * material of the relations, to dim them, and the current wide lines, to replace them.
 */
import type { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import type { LineSegments2 } from 'three/addons/lines/LineSegments2.js';
import type { Colour } from './colours.ts';
import type { Arrangement, PlanetLayout, PlanetPosition, Point } from './layouts.ts';
import type { PlanetEdge } from './model.ts';
import { lightLook, type Stage } from './stage.ts';

/** Where groups don't hold together, only short lines are drawn, and few of them. */
const NEAR = 0.85;
const NEAR_PER_STAR = 3;
const NEAR_MAX = 180;
const HIGHLIGHTED_MAX = 40;

export type Ends = readonly [Point, Point];

/** The sampled lines that the layout has room for. */
export function drawnEdges(
  edges: readonly PlanetEdge[],
  positions: ReadonlyMap<string, PlanetPosition>,
  layout: PlanetLayout,
): PlanetEdge[] {
  const placed = edges.flatMap((edge) => {
    const [a, b] = [positions.get(edge.from), positions.get(edge.to)];
    return a && b ? [{ edge, length: Math.hypot(a.x - b.x, a.y - b.y, a.z - b.z) }] : [];
  });
  if (layout === 'shell' || layout === 'radial') return placed.map(({ edge }) => edge);
  // The shortest lines go first, so a star spends its three places on its nearest neighbours. If
  // lines of 0.2, 0.3 and 0.4 are taken at a star, one of 0.5 falls out even when its other end is
  // free, and it uses up no place there.
  const taken = new Map<string, number>();
  return placed
    .filter(({ length }) => length <= NEAR)
    .toSorted((a, b) => a.length - b.length)
    .flatMap(({ edge }) => {
      const ends = [edge.from, edge.to];
      if (ends.some((key) => (taken.get(key) ?? 0) >= NEAR_PER_STAR)) return [];
      for (const key of ends) taken.set(key, (taken.get(key) ?? 0) + 1);
      return [edge];
    })
    .slice(0, NEAR_MAX);
}

/**
 * Six numbers for each line, x, y and z of both ends: the points are read in pairs, not as one
 * joined chain.
 */
const coordinates = (lines: readonly Ends[]) => lines.flatMap((ends) => ends.flatMap(({ x, y, z }) => [x, y, z]));

export function addLines(
  { THREE, scene }: Stage,
  {
    edges,
    arrangement,
    colourOfGroup,
    layout,
    dark,
    accent,
  }: {
    edges: readonly PlanetEdge[];
    arrangement: Arrangement;
    colourOfGroup(group: string): Colour;
    layout: PlanetLayout;
    dark: boolean;
    accent: Colour;
  },
) {
  function add(lines: readonly (readonly [PlanetPosition | Point, PlanetPosition])[], opacity: number) {
    const geometry = new THREE.BufferGeometry();
    // Each end has its own colour, so a line between two groups blends from one to the other. A
    // branch may start at a bare point without a group, which then takes the colour of the other
    // end.
    const colours = lines.flatMap(([from, to]) => [
      ...colourOfGroup('group' in from ? from.group : to.group),
      ...colourOfGroup(to.group),
    ]);
    geometry.setAttribute('position', new THREE.Float32BufferAttribute(coordinates(lines), 3));
    geometry.setAttribute('color', new THREE.Float32BufferAttribute(colours, 3));
    const material = new THREE.LineBasicMaterial({ ...lightLook(THREE, dark), vertexColors: true, opacity });
    scene.add(new THREE.LineSegments(geometry, material));
    return material;
  }

  const { positions, branches } = arrangement;
  const opacity = layout === 'shell' ? (dark ? 0.1 : 0.45) : dark ? 0.16 : 0.28;
  const relations = add(
    edges.flatMap(({ from, to }) => {
      const [a, b] = [positions.get(from), positions.get(to)];
      return a && b ? [[a, b] as const] : [];
    }),
    opacity,
  );
  if (branches.length > 0) add(branches, dark ? 0.08 : 0.18);

  let wide: LineSegments2 | null = null;
  const wideMaterial: LineMaterial = new THREE.LineMaterial({
    ...lightLook(THREE, false),
    linewidth: 1.4,
    opacity: dark ? 0.55 : 0.8,
  });
  wideMaterial.color.setRGB(...accent);

  function clearHighlight(): void {
    if (wide) scene.remove(wide);
    // The geometry belongs to one highlight, while the material is kept for the next.
    wide?.geometry.dispose();
    wide = null;
  }

  return {
    /** The relations step back while something is highlighted. */
    highlight(lines: readonly Ends[] | null): void {
      // An empty list dims the relations too, though no wide line follows; only null brings them
      // back. On a dark shell 0.1 goes down to 0.022.
      relations.opacity = lines ? opacity * 0.22 : opacity;
      clearHighlight();
      if (!lines || lines.length === 0) return;
      const geometry = new THREE.LineSegmentsGeometry().setPositions(coordinates(lines.slice(0, HIGHLIGHTED_MAX)));
      wide = new THREE.LineSegments2(geometry, wideMaterial);
      scene.add(wide);
    },

    /** Wide lines are as wide on any canvas. */
    resize: (width: number, height: number): void => void wideMaterial.resolution.set(width, height),

    dispose(): void {
      clearHighlight();
      wideMaterial.dispose();
    },
  };
}
