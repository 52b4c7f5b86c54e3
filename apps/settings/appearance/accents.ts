import { rgbToHsl } from './colour-match.ts';

interface Accent {
  /** As the configuration has it; empty for the default accent. */
  value: string;
  r: number;
  g: number;
  b: number;
  label: string;
}

const preset = (value: string, label: string, [r, g, b]: [number, number, number]) => ({
  ...({ value, r, g, b, label } satisfies Accent),
  hsl: rgbToHsl(r, g, b),
});

/** The accents that can be chosen. Where two fit a wallpaper equally well, the first is taken. */
export const WP_ACCENT_PRESETS = [
  preset('', 'accentDefault', [46, 200, 162]),
  preset('#45b87a', 'accentGreen', [69, 184, 122]),
  preset('#3aadc9', 'accentCyan', [58, 173, 201]),
  preset('#4d8fe0', 'accentBlue', [77, 143, 224]),
  preset('#6878e0', 'accentIndigo', [104, 120, 224]),
  preset('#9a7ce8', 'accentPurple', [154, 124, 232]),
  preset('#d4709a', 'accentRose', [212, 112, 154]),
  preset('#e2695a', 'accentCoral', [226, 105, 90]),
  preset('#e08a45', 'accentOrange', [224, 138, 69]),
  preset('#d9a13d', 'accentAmber', [217, 161, 61]),
  preset('#7d8798', 'accentGraphite', [125, 135, 152]),
];

export const accentLabelOf = (value: unknown): string =>
  WP_ACCENT_PRESETS.find((accent) => accent.value === value)?.label ?? 'accentDefault';
