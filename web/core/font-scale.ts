import { store } from './store.ts';

/** The scale of text in windows and under icons: a tenth from 1 to 1.5, and "1" for anything else. */
export function normalizeFontScale(raw: unknown): string {
  const scale = Number(raw);
  return scale >= 1 && scale <= 1.5 ? String(Math.round(scale * 10) / 10) : '1';
}

/** How many page pixels one pixel of an app's content takes. */
export function contentZoom(): number {
  return Number(normalizeFontScale(store.appearance.fontScale));
}
