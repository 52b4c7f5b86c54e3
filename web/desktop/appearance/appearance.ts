/*
 * Carries the appearance settings from the store to the page: theme, tokens, wallpaper, charts and
 * diagrams. The theme toggle and the listeners for the system's preferences both end in
 * applyAppearance, which compares a key of its inputs with the last one and returns early when
 * they match. A new setting that affects the look therefore has to join that key. A resize leaves
 * the tokens alone and only has the contrast against the wallpaper judged again.
 */
import { WS_OPS } from '../../../src/common/protocol/names.ts';
import { bus } from '../../core/bus.ts';
import { normalizeFontScale } from '../../core/font-scale.ts';
import { wsSend } from '../../core/socket/client.ts';
import { store } from '../../core/store.ts';
import { applyWindowStyleAttributes, resolveGlass, resolveOsStyle } from '../../core/window-style.ts';
import { refreshEchartsTheme } from '../../services/managed/chart-theme.ts';
import { refreshDiagramTheme } from '../../services/typeset/diagrams.ts';
import { useListener } from '../../widgets/use-listener.ts';
import { customWallpaperCss } from './colours.ts';
import { applyAccentTokens, applyWallpaperTokens } from './tokens.ts';
import { mountDefaultWallpaper, refreshContrast } from './wallpaper.ts';

const PREFERS_DARK = '(prefers-color-scheme: dark)';
const PREFERS_OPAQUE = '(prefers-reduced-transparency: reduce)';

let lastAppliedKey = '';

function resolveTheme(): string {
  const { theme } = store.appearance;
  if (theme === 'auto') return matchMedia(PREFERS_DARK).matches ? 'dark' : 'light';
  return theme || 'dark';
}

/** Turns the store's appearance into tokens and attributes. When nothing has changed it costs nothing. */
export function applyAppearance(): void {
  const { accent, wallpaper, mermaidCurve } = store.appearance;
  const theme = resolveTheme();
  const fontScale = normalizeFontScale(store.appearance.fontScale);
  // The theme goes in as resolved, so under 'auto' a system that turns from light to dark still
  // changes the key.
  const key = [theme, wallpaper, accent, resolveOsStyle(), resolveGlass(), fontScale, mermaidCurve].join('\0');
  if (key === lastAppliedKey) return;
  // Set before the work, so a listener of the event below that calls this again with the same
  // settings returns at once.
  lastAppliedKey = key;

  const { documentElement: root, body } = document;
  root.dataset.theme = theme;
  root.style.colorScheme = theme;
  root.style.setProperty('--font-scale', fontScale);
  applyAccentTokens(accent, root.style);
  applyWallpaperTokens(theme, accent, root.style);
  // This and the root's theme must be in place before the wallpaper is mounted, because the
  // contrast check reads both to decide whether and how the menu bar is toned.
  store.osStyle = resolveOsStyle();
  applyWindowStyleAttributes();

  const background = customWallpaperCss(wallpaper);
  // Presets give no CSS, so their name goes into the attribute and the inline background is
  // cleared.
  body.dataset.wallpaper = background ? 'custom' : wallpaper;
  body.style.background = background;
  // Not awaited. A later call overtakes a drawing that is still loading.
  void mountDefaultWallpaper(wallpaper, accent);

  refreshEchartsTheme();
  bus.emit('appearance:changed');
  // A diagram that cannot be drawn again keeps its old colours.
  refreshDiagramTheme().catch(() => {});
}

export function toggleTheme(): void {
  // Starts from the theme on the page and not from the setting, so 'auto' shown as dark becomes a
  // fixed 'light'.
  const theme = (document.documentElement.dataset.theme ?? 'dark') === 'dark' ? 'light' : 'dark';
  store.appearance.theme = theme;
  applyAppearance();
  wsSend({ op: WS_OPS.configSet, key: 'web.appearance.theme', value: theme });
}

/** Follows the system's preferences, where the settings leave the choice to them, and the size of the viewport. */
export function useSystemAppearance(): void {
  for (const query of [PREFERS_DARK, PREFERS_OPAQUE]) useListener(matchMedia(query), 'change', applyAppearance);
  useListener(window, 'resize', refreshContrast);
}
