// What the tokens of the light theme are on paper.
export const PAPER = '#ffffff';
export const INK = '#1b222e';
export const DIM_INK = '#4f5968';
export const HAIRLINE = '#dfe1e4';

/** An opaque colour as it looks when `share` of it is mixed into white. Only "#rrggbb" is understood. */
export function tintOf(color: string, share: number): string {
  if (!/^#[\da-f]{6}$/i.test(color)) return PAPER;
  const mixed = (channel: string) =>
    Math.round(255 - (255 - Number.parseInt(channel, 16)) * share)
      .toString(16)
      .padStart(2, '0');
  return color.replace(/[\da-f]{2}/gi, mixed);
}
