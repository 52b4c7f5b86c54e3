import { onBeforeUnmount, onMounted, type Ref } from 'vue';
import { deepActiveElement } from '../../../web/core/active-element.ts';
import { focusNext } from '../../../web/widgets/focus-next.ts';

const ENABLED = 'button:not(:disabled), input:not(:disabled), [tabindex="0"]';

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

/** Moves the focus by one control within the element that listens, around the ends. */
export function stepFocus(event: KeyboardEvent, step: 1 | -1, among = ENABLED): void {
  if (!(event.currentTarget instanceof Element)) return;
  event.preventDefault();
  focusNext([...event.currentTarget.querySelectorAll<HTMLElement>(among)], event.target, step);
}

export function onArrowKey(event: KeyboardEvent): void {
  if (event.key === 'ArrowDown' || event.key === 'ArrowUp') stepFocus(event, event.key === 'ArrowDown' ? 1 : -1);
}
