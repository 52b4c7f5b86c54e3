import { icon, type IconName } from './icons.ts';

/** Older names and symbols that installed apps still use. */
const ICON_ALIASES = new Map<string, IconName>([
  ['menu', 'dots'],
  ['restart', 'refresh'],
  ['⇩', 'download'],
  ['↓', 'download'],
  ['⏹', 'stop'],
  ['✚', 'plus'],
  ['✕', 'close'],
]);

/** The icon of that name or alias. Null tells the caller to show the name itself, which may be an emoji. */
export function iconSvg(name: string | null | undefined): string | null {
  return (name && (icon(name) || icon(ICON_ALIASES.get(name) ?? ''))) || null;
}
