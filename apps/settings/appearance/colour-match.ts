/**
 * Colours are turned into hue, saturation and lightness, the last two from 0 to 1, so that hues
 * can be compared around the circle.
 */
export interface Hsl {
  /** Degrees. */
  h: number;
  s: number;
  l: number;
}

export function rgbToHsl(r: number, g: number, b: number): Hsl {
  const [red, green, blue] = [r / 255, g / 255, b / 255];
  const [max, min] = [Math.max(red, green, blue), Math.min(red, green, blue)];
  const l = (max + min) / 2;
  const d = max - min;
  // Grey has no hue, and would divide by zero below.
  if (d === 0) return { h: 0, s: 0, l };
  const s = l > 0.5 ? d / (2 - max - min) : d / (max + min);
  const sector =
    max === red
      ? (green - blue) / d + (green < blue ? 6 : 0)
      : max === green
        ? (blue - red) / d + 2
        : (red - green) / d + 4;
  return { h: sector * 60, s, l };
}

export function hueDist(a: number, b: number): number {
  const distance = Math.abs(a - b) % 360;
  // The shorter way round: 350 and 10 are 20 apart.
  return Math.min(distance, 360 - distance);
}
