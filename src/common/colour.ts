export type Rgb = [red: number, green: number, blue: number];

export const HEX_COLOUR = /^#[\da-f]{3,8}$/i;

/** From 0 to 1. The channels are not linearised: this is only to tell light from dark. */
export function luminance([red, green, blue]: Rgb): number {
  return (0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255;
}

/** The channels of "#abc" or "#aabbcc"; opacity is left out. Null for anything else. */
export function hexChannels(hex: string): Rgb | null {
  if (!HEX_COLOUR.test(hex)) return null;
  const digits = hex.length <= 5 ? hex.slice(1).replace(/./g, '$&$&') : hex.slice(1);
  const channel = (index: number) => Number.parseInt(digits.slice(index * 2, index * 2 + 2), 16);
  return digits.length < 6 ? null : [channel(0), channel(1), channel(2)];
}
