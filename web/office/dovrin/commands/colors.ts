import { applyMods } from '../../suite/core/color.ts';
import type { Color, ColorRef, Theme } from '../../suite/drawing/model.ts';
import { shownColor } from '../../suite/drawing/read/colors.ts';
import { t } from '../../suite/page/i18n.ts';
import { type ColorPick, scheme, type SchemeColor } from '../../suite/ui/color-menu.ts';

/** The theme's colours, each with what it is called. */
const NAMES = [
  ['bg1', 'Background 1'],
  ['tx1', 'Text 1'],
  ['bg2', 'Background 2'],
  ['tx2', 'Text 2'],
  ['accent1', 'Accent 1'],
  ['accent2', 'Accent 2'],
  ['accent3', 'Accent 3'],
  ['accent4', 'Accent 4'],
  ['accent5', 'Accent 5'],
  ['accent6', 'Accent 6'],
] as const;

/** Lighter and darker kinds of each of them. */
const SHADES: readonly (readonly [name: string, mods: ColorRef['mods']])[] = [
  ['', undefined],
  [
    'lighter 60%',
    [
      { name: 'lumMod', val: 40_000 },
      { name: 'lumOff', val: 60_000 },
    ],
  ],
  [
    'lighter 40%',
    [
      { name: 'lumMod', val: 60_000 },
      { name: 'lumOff', val: 40_000 },
    ],
  ],
  ['darker 25%', [{ name: 'lumMod', val: 75_000 }]],
  ['darker 50%', [{ name: 'lumMod', val: 50_000 }]],
];

const THEME_NAMES: Readonly<Record<string, string>> = { bg1: 'lt1', tx1: 'dk1', bg2: 'lt2', tx2: 'dk2' };

function schemeColors(theme: Theme | undefined): SchemeColor[] {
  if (!theme) return [];
  return SHADES.flatMap(([shade, mods]) =>
    NAMES.map(([name, label]) => {
      const hex = theme.colors[name] ?? theme.colors[THEME_NAMES[name] ?? ''] ?? '#000000';
      const ref: ColorRef = { scheme: name, ...(mods && { mods }) };
      const color: Color = { c: applyMods(hex, mods), a: 1, ref };
      return { hex: color.c, tip: shade ? `${t(label)}, ${t(shade)}` : t(label), ref: color };
    }),
  );
}

let shownTheme: () => Theme | undefined = () => undefined;

/** A colour as it shows in the theme of the slide. */
export function themed(color: Color): string {
  const theme = shownTheme();
  return shownColor(color, theme && { theme });
}

/** Offers the colours of the theme that shows in every colour menu. */
export function offerThemeColors(theme: () => Theme | undefined): void {
  shownTheme = theme;
  scheme.schemeColors = () => schemeColors(theme());
}

const isColor = (pick: unknown): pick is Color => typeof pick === 'object' && pick !== null && 'c' in pick;

/** What was picked in a colour menu; null for none. */
export function colorFrom(pick: ColorPick): Color | null {
  if (typeof pick === 'string') return { c: pick.toUpperCase(), a: 1 };
  return isColor(pick) ? pick : null;
}

/** Where a colour menu opens: below its button, or over the slide when the command was chosen in a menu. */
export function anchorFor(context: unknown, slide: HTMLElement): HTMLElement | { left: number; bottom: number } {
  const button = context instanceof Event && context.currentTarget;
  if (button instanceof HTMLElement) return button;
  const { left, top } = slide.getBoundingClientRect();
  return { left: left + 24, bottom: top + 24 };
}
