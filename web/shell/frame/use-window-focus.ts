import { computed, watch } from 'vue';
import { store } from '../../core/store.ts';
import { focusedWindow, focusWindow } from '../../core/windows/focus.ts';
import { useListener } from '../../widgets/use-listener.ts';
import { closestTo, type Frame, SEARCH_PARTS } from './frame.ts';

/** Where the user goes on writing. A button would be pressed by the next key instead. */
const WRITABLE = 'iframe, input, textarea, [contenteditable]:not([contenteditable="false"])';

/** Hands the keyboard to the app whenever its window becomes the focused one, so that keys work without a click. */
export function useWindowFocus({ win, windowEl, body }: Frame) {
  /** What last had the keyboard in the app, such as a field or the frame of a document. */
  let lastFocused: EventTarget | null | undefined = null;

  const isFocused = computed(() => focusedWindow() === win);
  const mayTakeKeys = computed(
    () => isFocused.value && (win.options.activate !== false || store.keyFocusId === win.id),
  );

  function focusAppRoot(): void {
    // A dialog may have opened since the press, and the keyboard is its own until it closes.
    if (store.dialogs.length > 0) return;
    // The document names the outermost shadow host of the focused element, which is enough to tell whose it is.
    if (!mayTakeKeys.value || windowEl.value?.contains(document.activeElement)) return;
    // What a dialog of the app covers takes no keys.
    const dialog = win.appOs?.modalTarget.querySelector<HTMLElement>('[aria-modal="true"]');
    const root = body.value?.shadowRoot?.querySelector<HTMLElement>('.app-root');
    const last = lastFocused instanceof HTMLElement && lastFocused.matches(WRITABLE) ? lastFocused : null;
    (dialog ?? last ?? root)?.focus({ preventScroll: true });
    // It may have been hidden or switched off since.
    if (last && !windowEl.value?.contains(document.activeElement)) root?.focus({ preventScroll: true });
  }

  // Also once the app is there, and when a drop-down that had the focus has gone.
  const occasions = [mayTakeKeys, () => win.cleanup, () => win.titleMenuOpen || win.titleSearchOpen];
  watch(occasions, focusAppRoot, { flush: 'post' });

  useListener(window, 'focusout', (event) => {
    const path = event.composedPath();
    if (body.value && path.includes(body.value)) [lastFocused] = path;
  });
  // All that is heard of a frame that takes the keyboard.
  useListener(window, 'blur', () => {
    const active = body.value?.shadowRoot?.activeElement;
    if (active instanceof HTMLIFrameElement) lastFocused = active;
  });

  return {
    isFocused,

    /** For the capture phase, because much inside a window stops its presses from bubbling. */
    raiseWindow(): void {
      if (!mayTakeKeys.value || win.z < store.zTop) focusWindow(win);
    },

    /** When the Tab key has walked in from another window, whose commands would still get the shortcuts. */
    enterByTab(): void {
      if (!isFocused.value) focusWindow(win);
    },

    winPointerdown(event: PointerEvent): void {
      // Later, when the browser has done its own focusing for this press.
      if (!closestTo(event, SEARCH_PARTS)) setTimeout(focusAppRoot);
    },
  };
}
