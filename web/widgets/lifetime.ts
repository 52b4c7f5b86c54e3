// Timers and listeners that end with the window, or with the component that made them.

import { onScopeDispose, type Ref } from 'vue';
import { useListener } from './use-listener.ts';

/** Calls `action` when a press lands outside the element. */
export function onPressOutside(element: Readonly<Ref<Element | null>>, action: () => void): void {
  // Outside a shadow tree an event's target is the tree's host, so only the composed path tells where it began.
  useListener(window, 'pointerdown', (event) => {
    if (!element.value || !event.composedPath().includes(element.value)) action();
  });
}

/** One timer, of which at most one run is pending. */
export function createTimer(delayMs: number) {
  let handle: ReturnType<typeof setTimeout> | undefined;

  function cancel(): void {
    clearTimeout(handle);
    handle = undefined;
  }

  /** Does nothing while a run is pending. */
  function start(action: () => void): void {
    handle ??= setTimeout(() => {
      handle = undefined;
      action();
    }, delayMs);
  }

  onScopeDispose(cancel);
  return {
    start,
    cancel,
    pending: () => handle !== undefined,
    restart(action: () => void): void {
      cancel();
      start(action);
    },
  };
}
