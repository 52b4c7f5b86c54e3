const CLICK_EVENTS = ['mousedown', 'mouseup', 'click', 'dblclick'] as const;

/** Longer than any system takes two clicks for a double click. */
const DOUBLE_CLICK_MS = 1000;

/**
 * Keeps the second click of a double click from what appears where its first has closed something: a row that would open,
 * or the next question's answer.
 */
export function swallowRestOfClick(): void {
  const listening = new AbortController();
  setTimeout(() => listening.abort(), DOUBLE_CLICK_MS);
  function swallow(event: MouseEvent): void {
    // A first click has the count 1, and one by the keyboard 0.
    if (event.detail < 2) return listening.abort();
    event.preventDefault();
    event.stopImmediatePropagation();
  }
  for (const type of CLICK_EVENTS) window.addEventListener(type, swallow, { capture: true, signal: listening.signal });
}
