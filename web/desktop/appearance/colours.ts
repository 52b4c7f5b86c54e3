// What can be told about a wallpaper and an accent from their descriptions alone.

import { HEX_COLOUR, hexChannels, luminance } from '../../../src/common/colour.ts';
import { fileUrl } from '../../services/files/file-urls.ts';

const DEFAULT_ANGLE = 160;
const DARK_BELOW = 0.62;

export const isAccent = (accent: string): boolean => /^#[\da-f]{6}$/i.test(accent);
export const isDark = (brightness: number): boolean => brightness < DARK_BELOW;

export function hexLuminance(hex: string): number | null {
  const channels = hexChannels(hex);
  return channels && luminance(channels);
}

function argumentOf(descriptor: string, kind: 'color' | 'gradient' | 'image'): string {
  return descriptor.startsWith(`${kind}:`) ? descriptor.slice(kind.length + 1).trim() : '';
}

function gradientOf(descriptor: string): { angle: number; colours: string[] } | null {
  const parts = argumentOf(descriptor, 'gradient')
    .split(',')
    .map((part) => part.trim());
  const colours = parts.filter((part) => HEX_COLOUR.test(part));
  const angle = parts.find((part) => /^\d{1,3}(?:deg)?$/.test(part));
  return colours.length < 2 ? null : { angle: angle ? Number.parseInt(angle) : DEFAULT_ANGLE, colours };
}

/** The address of an "image:" wallpaper; the empty text for any other. */
export function wallpaperImageUrl(descriptor: string): string {
  const source = argumentOf(descriptor, 'image');
  return !source || /^(?:https?:\/\/|data:image\/svg\+xml;)/.test(source) ? source : fileUrl(source);
}

/** The CSS background of a colour, a gradient or an image; the empty text for presets and for nonsense. */
export function customWallpaperCss(descriptor: string): string {
  const colour = argumentOf(descriptor, 'color');
  if (HEX_COLOUR.test(colour)) return colour;

  const gradient = gradientOf(descriptor);
  if (gradient) return `linear-gradient(${gradient.angle}deg, ${gradient.colours.join(', ')})`;

  const image = wallpaperImageUrl(descriptor).replace(/["\\\n\r\f]/g, encodeURIComponent);
  return image && `url("${image}") center / cover no-repeat fixed, var(--bg-0)`;
}

/** Null where only sampling could tell. */
export function wallpaperLuminance(descriptor: string): number | null {
  const colours = gradientOf(descriptor)?.colours ?? [argumentOf(descriptor, 'color')];
  const known = colours.flatMap((colour) => hexLuminance(colour) ?? []);
  return known.length > 0 ? known.reduce((sum, value) => sum + value) / known.length : null;
}

/** The degrees by which the default wallpaper, drawn at a hue of 180, has to be turned to match the accent. */
export function wallpaperThemeHue(accent: string): number {
  const [red, green, blue] = (isAccent(accent) && hexChannels(accent)) || [0, 0, 0];
  const max = Math.max(red, green, blue);
  const range = max - Math.min(red, green, blue);
  if (range === 0) return 0;

  let sector = (red - green) / range + 4;
  if (max === red) sector = (green - blue) / range;
  else if (max === green) sector = (blue - red) / range + 2;
  return Math.round((sector * 60 + 360) % 360) - 180;
}
