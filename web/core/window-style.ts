import { detectPlatformStyle, type OsStyle, prefersReducedTransparency } from './platform.ts';
import { store } from './store.ts';

/** The window style that the user chose, or the machine's own. */
export function resolveOsStyle(): OsStyle {
  const { windowStyle } = store.appearance;
  return windowStyle === 'macos' || windowStyle === 'windows' ? windowStyle : detectPlatformStyle();
}

/** Whether backdrops are blurred. The blur is costly on Windows machines, so there it has to be asked for. */
export function resolveGlass(): 'on' | 'off' {
  const { glass } = store.appearance;
  if (glass === 'on' || glass === 'off') return glass;
  return prefersReducedTransparency() || detectPlatformStyle() === 'windows' ? 'off' : 'on';
}

/** Tells the style sheets which window style to draw and whether to blur. */
export function applyWindowStyleAttributes(): void {
  const { dataset } = document.documentElement;
  dataset.os = resolveOsStyle();
  dataset.glass = resolveGlass();
}
