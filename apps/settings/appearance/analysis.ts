/*
 * Suggests a theme and an accent for a wallpaper. Pictures and gradients are drawn on a small
 * canvas and read back as pixels, while a plain colour is passed on as a single pixel, so one
 * analysis serves all three. Brightness over the visible pixels decides the theme, and the mean of
 * the colourful ones is compared with the accent presets.
 */
import { clamp } from '../../../src/common/clamp.ts';
import { hexChannels, luminance } from '../../../src/common/colour.ts';
import { WP_ACCENT_PRESETS } from './accents.ts';
import { hueDist, rgbToHsl } from './colour-match.ts';

export interface Match {
  theme: 'dark' | 'light';
  /** Not there when the wallpaper has too little colour to go by. */
  accent?: string;
  accentLabel?: string;
}

/**
 * Bounds the work to 64 x 64 = 4096 pixels, whatever the size of the picture.
 */
const SIDE = 64;

/** The theme and the accent that suit a picture, from its pixels of four bytes. Null without any that can be seen. */
export function analyzeWallpaperPixels(data: ArrayLike<number>): Match | null {
  let [seen, brightness, colourful] = [0, 0, 0];
  const sums = [0, 0, 0];
  for (let at = 0; at + 3 < data.length; at += 4) {
    // Pixels that are more than half transparent count for nothing.
    if ((data[at + 3] ?? 0) < 128) continue;
    const [r, g, b] = [data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0];
    const light = luminance([r, g, b]);
    const chroma = (Math.max(r, g, b) - Math.min(r, g, b)) / 255;
    seen++;
    brightness += light;
    // Nearly black, nearly white and greyish pixels count towards the brightness, but would only
    // muddy the mean colour.
    if (light < 0.08 || light > 0.88 || chroma < 0.12) continue;
    colourful++;
    [r, g, b].forEach((channel, i) => (sums[i] = (sums[i] ?? 0) + channel));
  }
  if (seen === 0) return null;
  const theme = brightness / seen < 0.48 ? 'dark' : 'light';
  // Eight colourful pixels are enough. With fewer visible ones all must be colourful, which lets a
  // single pixel of a plain colour have an accent.
  if (colourful < Math.min(8, seen)) return { theme };
  const [r = 0, g = 0, b = 0] = sums.map((sum) => sum / colourful);
  const sample = rgbToHsl(r, g, b);
  // Hue decides; the other part keeps dark but colourful pictures from being taken for grey ones.
  const score = ({ hsl }: (typeof WP_ACCENT_PRESETS)[number]) =>
    hueDist(sample.h, hsl.h) + 80 * Math.abs(sample.s - hsl.s);
  // A difference of 0.25 in saturation weighs as much as 20 degrees of hue. The strict comparison
  // leaves a tie to the earlier preset.
  const best = WP_ACCENT_PRESETS.reduce((a, other) => (score(other) < score(a) ? other : a));
  return { theme, accent: best.value, accentLabel: best.label };
}

function surface(): CanvasRenderingContext2D | null {
  const canvas = document.createElement('canvas');
  canvas.width = SIDE;
  canvas.height = SIDE;
  return canvas.getContext('2d', { willReadFrequently: true });
}

export async function sampleWallpaperImage(url: string): Promise<Match | null> {
  const image = new Image();
  // Must be set before the source: without it, a picture from another origin taints the canvas and
  // getImageData throws.
  if (/^https?:\/\//i.test(url)) image.crossOrigin = 'anonymous';
  await new Promise((resolve, reject) => {
    image.addEventListener('load', resolve);
    image.addEventListener('error', () => reject(new Error('load')));
    image.src = url;
  });
  const context = surface();
  if (!context) throw new Error('canvas');
  // The picture is stretched to the square, so its proportions are lost but all its parts count.
  context.drawImage(image, 0, 0, SIDE, SIDE);
  return analyzeWallpaperPixels(context.getImageData(0, 0, SIDE, SIDE).data);
}

export interface Painted {
  kind: string;
  color: string;
  c1: string;
  c2: string;
  angle: number;
}

export function analyzeSolidOrGradient({ kind, color, c1, c2, angle }: Painted): Match | null {
  if (kind === 'color') {
    const channels = hexChannels(color.trim());
    return channels && analyzeWallpaperPixels([...channels, 255]);
  }
  const context = kind === 'gradient' && hexChannels(c1.trim()) && hexChannels(c2.trim()) ? surface() : null;
  if (!context) return null;
  // As CSS has it: 0 degrees run upwards, and more turn clockwise.
  const turn = ((clamp(Number(angle) || 0, 0, 360) - 90) * Math.PI) / 180;
  const half = SIDE / 2;
  // Half a diagonal to each side of the centre: 45 degrees give dx = 32 and dy = -32, from the
  // bottom left corner to the top right.
  const [dx, dy] = [Math.cos(turn) * half * Math.SQRT2, Math.sin(turn) * half * Math.SQRT2];
  const gradient = context.createLinearGradient(half - dx, half - dy, half + dx, half + dy);
  // Cuts off the alpha digits, so the gradient is painted opaque: "#11223344" becomes "#112233",
  // and "#1234" becomes "#123".
  gradient.addColorStop(0, c1.trim().slice(0, c1.trim().length > 5 ? 7 : 4));
  gradient.addColorStop(1, c2.trim().slice(0, c2.trim().length > 5 ? 7 : 4));
  context.fillStyle = gradient;
  context.fillRect(0, 0, SIDE, SIDE);
  return analyzeWallpaperPixels(context.getImageData(0, 0, SIDE, SIDE).data);
}
