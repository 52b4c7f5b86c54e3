// What the tokens of the light theme are on paper.
export const PAPER = '#ffffff';
export const INK = '#1b222e';
export const DIM_INK = '#4f5968';
export const FAINT_INK = '#636d7c';
export const HAIRLINE = '#dfe1e4';

const HEX = /^#[\da-f]{6}$/i;
const channels = (color: string) => [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16));

/** `share` of a colour mixed into another. Only "#rrggbb" is understood. */
export function mixed(color: string, share: number, into = PAPER): string {
  if (!HEX.test(color)) return into;
  const base = channels(into);
  const values = channels(color).map((value, index) => Math.round(value * share + (base[index] ?? 0) * (1 - share)));
  return `#${values.map((value) => value.toString(16).padStart(2, '0')).join('')}`;
}
