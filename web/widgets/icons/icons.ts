import { BRAND_MARKS } from './brand-marks.ts';
import { DRAWN_ICONS } from './drawn-icons.ts';
import { STOCK_ICON_FILES } from './stock-icons.ts';
import { drawingOf, lineIcon } from './svg.ts';
import { TYPE_GLYPHS } from './type-glyphs.ts';

const stockIcons = Object.fromEntries(
  Object.entries(STOCK_ICON_FILES).map(([name, file]) => [name, lineIcon(drawingOf(file))]),
) as typeof STOCK_ICON_FILES;

/** Every icon as finished SVG text, by a name that says what it means. */
export const ICONS = { ...stockIcons, ...DRAWN_ICONS, ...TYPE_GLYPHS, ...BRAND_MARKS };

export type IconName = keyof typeof ICONS;

export function isIconName(name: string): name is IconName {
  return Object.hasOwn(ICONS, name);
}

/** The SVG text of an icon; empty for an unknown name, so that callers can fall back to an emoji. */
export function icon(name: string): string {
  return isIconName(name) ? ICONS[name] : '';
}
