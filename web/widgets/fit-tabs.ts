/** Widths in pixels, spacing included. */
const TAB = 66;
const CURRENT_TAB = 112;
const OVERFLOW_BUTTON = 44;

/** The tabs that fit into a strip, always with the current one. The caller lists the rest behind a button. */
export function fitTabs<Tab>(items: readonly Tab[], isOn: (tab: Tab) => unknown, avail: number): Tab[] {
  if (!(avail > 0) || (items.length - 1) * TAB + CURRENT_TAB <= avail) return [...items];
  const count = Math.max(1, 1 + Math.floor((avail - OVERFLOW_BUTTON - CURRENT_TAB) / TAB));
  const shown = items.slice(0, count);
  const current = items.find(isOn);
  return current === undefined || shown.includes(current) ? shown : shown.with(-1, current);
}
