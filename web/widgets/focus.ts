import { onBeforeUnmount, onMounted, type Ref } from 'vue';
import { deepActiveElement } from './active-element.ts';

const ENABLED = 'button:not(:disabled), input:not(:disabled), [tabindex="0"]';

/** What Tab stops at. Of a group of radio buttons, that is the one which is chosen. */
export const TAB_STOPS =
  ':is(a[href], button, input, select, textarea, [contenteditable="true"], [tabindex])' +
  ':not(:disabled, [tabindex="-1"], [hidden], [type="radio"]:not(:checked))';

/** Moves the focus into a panel when it opens, and gives it back when the panel closes while it has it. */
export function borrowFocus(panel: Readonly<Ref<HTMLElement | null>>, first?: string): void {
  const before = deepActiveElement();
  onMounted(() => {
    const target = (first && panel.value?.querySelector<HTMLElement>(first)) || panel.value;
    target?.focus({ preventScroll: true });
  });
  onBeforeUnmount(() => {
    if (before instanceof HTMLElement && panel.value?.contains(deepActiveElement()))
      before.focus({ preventScroll: true });
  });
}

/** Focuses the stop after or before `current`, around the ends; from outside the stops, the first or the last. */
export function focusNext(stops: readonly HTMLElement[], current: EventTarget | null, step: 1 | -1): void {
  const at = stops.findIndex((stop) => stop === current);
  stops.at(at < 0 ? Math.min(0, step) : (at + step) % stops.length)?.focus();
}

/** Moves the focus by one control within the element that listens, around the ends. */
export function stepFocus(event: KeyboardEvent, step: 1 | -1, among = ENABLED): void {
  if (!(event.currentTarget instanceof Element)) return;
  event.preventDefault();
  focusNext([...event.currentTarget.querySelectorAll<HTMLElement>(among)], event.target, step);
}

/** Tab goes round within the element that listens. */
export function keepTabInside(event: KeyboardEvent): void {
  const { currentTarget: within, target, shiftKey } = event;
  if (event.defaultPrevented || !(within instanceof Element)) return;
  const stops = [...within.querySelectorAll<HTMLElement>(TAB_STOPS)].filter((stop) => stop.checkVisibility());
  const last = shiftKey ? stops[0] : stops.at(-1);
  // Between the ends the browser knows the order best.
  if (stops.length > 0 && target !== last && target !== within) return;
  event.preventDefault();
  (shiftKey ? stops.at(-1) : stops[0])?.focus();
}

export function onArrowKey(event: KeyboardEvent): void {
  if (event.key === 'ArrowDown' || event.key === 'ArrowUp') stepFocus(event, event.key === 'ArrowDown' ? 1 : -1);
}
