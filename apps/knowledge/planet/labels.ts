import { clipLabel } from '../links/related-chart.ts';
import type { Cloud } from './clouds.ts';
import type { Point } from './layouts.ts';
import { planetDisplayTitle } from './model.ts';
import type { Star } from './stars.ts';

const LEAST_MEMBERS = 3;
const HUB_LABELS = 3;
/** Labels of groups keep this distance, in pixels. */
const APART = { x: 120, y: 18 };

export interface PlanetLabel {
  id: string;
  text: string;
  x: number;
  y: number;
  /** Of the group. */
  color?: string;
  group?: true;
  /** It matters more than others, and nothing is selected. */
  hub?: boolean;
}

interface Context {
  clouds: readonly Cloud[];
  stars: readonly Star[];
  hubs: readonly number[];
  selected: string;
  isActive(key: string): boolean;
  project(point: Point): { x: number; y: number } | null;
  colorOfGroup(group: string): string;
  nameOfGroup(group: string): string;
}

/** The names over the map as it is turned now: of groups, and of the star that is selected or else of a few. */
export function planetLabels(context: Context): PlanetLabel[] {
  const { clouds, stars, hubs, selected, isActive, project, colorOfGroup, nameOfGroup } = context;
  const groups: PlanetLabel[] = [];
  for (const { shell, presence } of clouds.toSorted((a, b) => b.shell.n - a.shell.n)) {
    const { group, n, r, x, y, z } = shell;
    const place = presence === 1 && n >= LEAST_MEMBERS ? project({ x, y: y + 0.6 * r, z }) : null;
    const isCrowded = groups.some(
      (other) => place && Math.abs(other.x - place.x) < APART.x && Math.abs(other.y - place.y) < APART.y,
    );
    if (!place || isCrowded) continue;
    const text = `${clipLabel(nameOfGroup(group), 14)} · ${n}`;
    groups.push({ id: `g:${group}`, text, ...place, color: colorOfGroup(group), group: true });
  }

  const chosen = stars.find(({ key }) => key === selected);
  const named = chosen ? [chosen] : hubs.slice(0, HUB_LABELS).flatMap((index) => stars[index] ?? []);
  const names = named.flatMap((star): PlanetLabel[] => {
    const place = isActive(star.key) ? project(star.position) : null;
    const text = clipLabel(planetDisplayTitle(star.node), 16);
    return place ? [{ id: star.key, text, x: place.x + 6, y: place.y - 4, hub: !chosen }] : [];
  });
  return [...groups, ...names];
}
