/*
 * Keeps track of the element that fills the screen and prepares it to show dialogs. Each change of
 * the fullscreen state runs the same sync, which updates the shared ref that the rest is derived
 * from.
 */
import { computed, onScopeDispose, shallowRef } from 'vue';
import { fullscreenElement, isDocFullscreen, onFullscreenChange, setDocFullscreen } from '../../core/fullscreen.ts';

/** The element that fills the screen. Dialogs have to be inside it to be seen. */
export const fsHost = shallowRef<Element | null>(null);
export const fullscreen = computed(() => fsHost.value !== null);

export function toggleFullscreen(): void {
  setDocFullscreen(!isDocFullscreen()).catch((error: unknown) => console.warn('[fullscreen]', error));
}

function syncFullscreen(): void {
  const element = fullscreenElement();
  const shadow = element?.shadowRoot;
  // Children of a shadow host are rendered only through a slot. The check keeps repeated changes
  // from adding a second one.
  if (shadow && !shadow.querySelector('slot[name="sys-dialog"]')) {
    const slot = Object.assign(document.createElement('slot'), { name: 'sys-dialog' });
    slot.style.cssText = 'display: block; position: absolute; inset: 0; z-index: var(--z-front); pointer-events: none';
    shadow.append(slot);
  }
  fsHost.value = element;
}

export function useFullscreen(): void {
  // The first sync picks up an element that is already fullscreen, for which no event would come.
  syncFullscreen();
  const listening = new AbortController();
  onFullscreenChange(syncFullscreen, listening.signal);
  onScopeDispose(() => listening.abort());
}
