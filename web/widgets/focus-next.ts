/** Focuses the stop after or before `current`, around the ends; from outside the stops, the first or the last. */
export function focusNext(stops: readonly HTMLElement[], current: EventTarget | null, step: 1 | -1): void {
  const at = stops.findIndex((stop) => stop === current);
  stops.at(at < 0 ? Math.min(0, step) : (at + step) % stops.length)?.focus();
}
