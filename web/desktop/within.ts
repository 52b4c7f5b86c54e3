/** Whether an event's target lies in an element that matches `selector`. */
export function isWithin(target: EventTarget | null | undefined, selector: string): boolean {
  return target instanceof Element && target.closest(selector) !== null;
}
