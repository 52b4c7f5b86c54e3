import { store } from '../store.ts';

/** Takes a window's mark, and the mark's open menu, out of the menu bar. */
export function clearIndicatorForWin(winId: string): void {
  const others = store.indicators.filter((indicator) => indicator.winId !== winId);
  if (others.length < store.indicators.length) store.indicators = others;
  if (store.indicatorMenu?.winId === winId) store.indicatorMenu = null;
}
