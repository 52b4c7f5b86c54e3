import { clamp } from '../../../src/common/clamp.ts';
import type { Painted } from './analysis.ts';

export const PRESETS = ['wave', 'mesh', 'aurora', 'nebula', 'forest', 'mono'] as const;

export interface Wallpaper extends Painted {
  kind: 'preset' | 'color' | 'gradient' | 'image';
  /** Empty for the standard one. */
  preset: string;
  /** A path or an address. */
  image: string;
}

export const newWallpaper = (): Wallpaper => ({
  kind: 'preset',
  preset: '',
  color: '#10131c',
  c1: '#1b2447',
  c2: '#2e1b47',
  angle: 160,
  image: '',
});

const rest = (value: string, kind: string) =>
  value.startsWith(`${kind}:`) ? value.slice(kind.length + 1).trim() : null;

/** What the configured text says. Fields of other kinds are left as they are. */
export function readWallpaper(value: string): Partial<Wallpaper> {
  const standard = newWallpaper();
  const [color, gradient, image] = [rest(value, 'color'), rest(value, 'gradient'), rest(value, 'image')];
  if (color !== null) return { kind: 'color', color: color || standard.color };
  if (image !== null) return { kind: 'image', image };
  if (gradient === null) return { kind: 'preset', preset: value };
  const parts = gradient.split(',').map((part) => part.trim());
  const [c1 = standard.c1, c2 = standard.c2] = parts.filter((part) => part.startsWith('#'));
  const angle = Number.parseInt(parts.find((part) => /^\d/.test(part)) ?? String(standard.angle), 10);
  return { kind: 'gradient', c1, c2, angle };
}

export function wallpaperValue({ kind, preset, color, c1, c2, angle, image }: Wallpaper): string {
  if (kind === 'color') return `color:${color}`;
  if (kind === 'gradient') return `gradient:${c1},${c2},${clamp(Number(angle) || 0, 0, 360)}`;
  if (kind === 'image') return image.trim() && `image:${image.trim()}`;
  return preset;
}
