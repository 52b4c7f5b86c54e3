const colors = new Map<string, string>();

globalThis.window?.addEventListener('mo-look', () => colors.clear());

/** The look's value of a CSS variable, named without its two hyphens. */
export function lookColor(name: string, fallback: string): string {
  let color = colors.get(name);
  if (color === undefined) {
    color = getComputedStyle(document.documentElement).getPropertyValue(`--${name}`).trim();
    colors.set(name, color);
  }
  return color || fallback;
}

/** Calls `fn` after the look or its colours have changed. */
export function onLook(fn: () => void): void {
  window.addEventListener('mo-look', fn);
}
