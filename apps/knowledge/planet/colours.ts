// Colours are three numbers from 0 to 1, in linear light: that is how they are mixed, and how the 3D engine takes them.

export type Colour = readonly [red: number, green: number, blue: number];

const PLANET_COLOR_TOP = ['#4cc9f0', '#f72585', '#9d7bff', '#ffb703', '#2ee6c5', '#ff7a5c'];
/** Of all groups beyond the palette. */
const PLANET_COLOR_REST = '#8d99ae';

/** A theme's ground and text stand in the style sheet, under the class "pt-" and its name. */
export const PLANET_THEMES = [
  { key: 'auto', palette: PLANET_COLOR_TOP },
  { key: 'deep', palette: PLANET_COLOR_TOP },
  { key: 'aurora', palette: ['#3cf2b4', '#4cc9f0', '#a78bfa', '#d9f99d', '#22d3ee', '#f0abfc'] },
  { key: 'dusk', palette: ['#ff7eb6', '#ffb86b', '#c084fc', '#fb7185', '#fde68a', '#f472b6'] },
  { key: 'paper', palette: ['#2563eb', '#dc2626', '#0f766e', '#7c3aed', '#d97706', '#db2777'] },
] as const;
export type PlanetTheme = (typeof PLANET_THEMES)[number]['key'];

export const planetThemeOf = (key: unknown) => PLANET_THEMES.find((theme) => theme.key === key) ?? PLANET_THEMES[0];

const inOrder = new Intl.Collator('en');

/** The largest groups have colours of their own. */
export function planetGroupColorMap(
  counts: ReadonlyMap<string, number>,
  palette: readonly string[] = PLANET_COLOR_TOP,
): Map<string, string> {
  const ranked = [...counts].toSorted(([a, as], [b, bs]) => bs - as || inOrder.compare(a, b));
  return new Map(ranked.map(([group], rank) => [group, palette[rank] ?? PLANET_COLOR_REST]));
}

const toLinear = (channel: number) => (channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4);

/** Reads `#rgb`, `#rrggbb` and `rgb()`. */
export function parseColour(value: string): Colour | null {
  const text = value.trim();
  const hex = /^#([\da-f]{3}|[\da-f]{6})$/i.exec(text)?.[1];
  const pairs = hex?.length === 3 ? [...hex].map((digit) => digit + digit) : hex?.match(/../g);
  const numbers = pairs?.map((pair) => parseInt(pair, 16)) ?? (/^rgba?\(/i.test(text) ? text.match(/[\d.]+/g) : null);
  const [red, green, blue] = (numbers ?? []).map((channel) => toLinear(Number(channel) / 255));
  return red === undefined || green === undefined || blue === undefined ? null : [red, green, blue];
}

export const colourOf = (hex: string): Colour => parseColour(hex) ?? [1, 1, 1];

export function mixRgb([r, g, b]: Colour, [r2, g2, b2]: Colour, share: number): Colour {
  return [r + (r2 - r) * share, g + (g2 - g) * share, b + (b2 - b) * share];
}

export const dimmed = ([r, g, b]: Colour, by: number): Colour => [r * by, g * by, b * by];

/** Below this, a ground counts as dark: half way between black and white to the eye. */
const DARK_LUMA = 0.18;

export interface SceneColours {
  bg: Colour;
  accent: Colour;
  fg: Colour;
  dark: boolean;
}

/** What the style sheet says at the place of the map. */
export function readPlanetTheme(element: Element): SceneColours {
  const style = getComputedStyle(element);
  const read = (name: string, fallback: string) => parseColour(style.getPropertyValue(name)) ?? colourOf(fallback);
  const bg = read('--bg-0', '#0b0d11');
  const [r, g, b] = bg;
  return {
    bg,
    accent: read('--accent', '#2ec8a2'),
    fg: read('--fg', '#e9ecf1'),
    dark: 0.2126 * r + 0.7152 * g + 0.0722 * b < DARK_LUMA,
  };
}
