/*
 * Writes the accent, the wallpaper's tints and the desktop labels' colours as custom properties
 * onto the style it is given. Names and values are paired by position, so a list of keys and its
 * lists of values must keep the same order. An empty list of values clears the whole group, which
 * is what happens for an accent that is not # with six hex digits and for a brightness that is not
 * known.
 */
import { hexChannels } from '../../../src/common/colour.ts';
import { isAccent, isDark } from './colours.ts';

const ACCENT_TOKEN_KEYS = ['--accent', '--accent-rgb', '--accent-soft'];
const WALLPAPER_TOKEN_KEYS = [
  '--wallpaper-bg',
  '--wallpaper-mist',
  '--wallpaper-wave',
  '--wallpaper-deep',
  '--wallpaper-light',
  '--wallpaper-logo',
];
const LABEL_TOKEN_KEYS = ['--desktop-label-fg', '--desktop-label-shadow', '--dicon-tile-bg', '--dicon-tile-hover'];

const LABELS_ON_DARK = ['#e9ecf1', '0 1px 3px rgba(0, 0, 0, 0.7)', 'rgba(26, 29, 37, 0.85)', 'rgba(34, 38, 48, 0.92)'];
const LABELS_ON_LIGHT = ['#1b222e', 'none', 'rgba(255, 255, 255, 0.92)', 'rgba(255, 255, 255, 0.98)'];

/** A token without a value is removed, which gives the style sheet its say again. */
function setTokens(style: CSSStyleDeclaration, keys: readonly string[], values: readonly string[]): void {
  keys.forEach((key, index) => style.setProperty(key, values[index] ?? ''));
}

export function applyAccentTokens(accent: string, rootStyle: CSSStyleDeclaration): void {
  // '#6e8bff' gives '110, 139, 255', which also serves inside the rgba() of the soft accent.
  const rgb = isAccent(accent) && hexChannels(accent)?.join(', ');
  setTokens(rootStyle, ACCENT_TOKEN_KEYS, rgb ? [accent, rgb, `rgba(${rgb}, 0.14)`] : []);
}

export function applyWallpaperTokens(theme: string, accent: string, rootStyle: CSSStyleDeclaration): void {
  // The percentage is the accent's share, so 8 over white is a faint tint and 82 over black is a
  // slightly darkened accent.
  const tinted = (base: string, percent: number) => `color-mix(in srgb, ${accent} ${percent}%, ${base})`;
  const [bg, mist, light] =
    theme === 'light'
      ? [tinted('#ffffff', 8), tinted('#ffffff', 18), '#ffffff']
      : [tinted('#0b0d11', 12), tinted('#0b0d11', 30), tinted('#ffffff', 18)];
  const values = [bg, mist, accent, tinted('#000000', 82), light, accent];
  setTokens(rootStyle, WALLPAPER_TOKEN_KEYS, isAccent(accent) ? values : []);
}

/**
 * Null stands for a wallpaper whose description does not tell its brightness, such as an image.
 */
export function applyLabelTokens(brightness: number | null, rootStyle: CSSStyleDeclaration): void {
  if (brightness === null) setTokens(rootStyle, LABEL_TOKEN_KEYS, []);
  else setTokens(rootStyle, LABEL_TOKEN_KEYS, isDark(brightness) ? LABELS_ON_DARK : LABELS_ON_LIGHT);
}
