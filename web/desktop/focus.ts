// Keyboard paths through the desktop's dialogs and menus.

import { onMounted, onScopeDispose, type Ref } from 'vue';
import { deepActiveElement } from '../widgets/active-element.ts';
import { isComposing } from '../widgets/composing.ts';
import { focusNext, TAB_STOPS } from '../widgets/focus.ts';
import { useListener } from '../widgets/use-listener.ts';

type Root = Readonly<Ref<HTMLElement | null>>;

const MENU_ROWS = '[role^="menuitem"]:not(:disabled)';

/** The modal surfaces on screen. The one that opened last has the keyboard. */
const modals: Root[] = [];

/** Gives the keyboard back to whoever had it, unless it has found a new owner meanwhile. */
function useFocusReturn(): void {
  const opener = deepActiveElement();
  const inFrame = opener instanceof HTMLIFrameElement ? opener.contentDocument?.activeElement : null;
  onScopeDispose(() =>
    queueMicrotask(() => {
      if (!(opener instanceof HTMLElement) || document.activeElement !== document.body) return;
      opener.focus({ preventScroll: true });
      if (inFrame) setTimeout(() => focusInFrame(inFrame as HTMLElement));
    }),
  );
}

/** A frame that gets the keyboard back has forgotten which of its elements had it, unless its page sees to that. */
function focusInFrame(element: HTMLElement): void {
  const frame = element.ownerDocument;
  if (frame.hasFocus() && frame.activeElement === frame.body) element.focus({ preventScroll: true });
}

/** Keeps Tab inside `root` for as long as the calling component lives. */
export function useModal(root: Root, { takeFocus = true } = {}): void {
  useFocusReturn();
  modals.push(root);
  onScopeDispose(() => modals.splice(modals.indexOf(root), 1));
  if (takeFocus) onMounted(() => root.value?.focus());

  const onKeydown = (event: KeyboardEvent) => {
    if (event.key !== 'Tab' || modals.at(-1) !== root || !root.value) return;
    event.preventDefault();
    const stops = [...root.value.querySelectorAll<HTMLElement>(TAB_STOPS)];
    focusNext(stops, document.activeElement, event.shiftKey ? -1 : 1);
  };
  useListener(window, 'keydown', onKeydown, { capture: true });
}

/**
 * Lets the arrow keys walk a menu. Until one is pressed the focus stays where it is, so that an entry such as
 * "Paste" still finds its field.
 */
export function useMenuKeys(root: Root): void {
  useFocusReturn();
  const onKeydown = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
    event.preventDefault();
    event.stopPropagation();
    const rows = [...(root.value?.querySelectorAll<HTMLElement>(MENU_ROWS) ?? [])];
    focusNext(rows, document.activeElement, event.key === 'ArrowUp' ? -1 : 1);
  };
  useListener(window, 'keydown', onKeydown, { capture: true });
}

/** Tells the keys that belong to an input method from those that are meant for the dialog around its field. */
export function useComposition() {
  let composing = false;
  const listeners = {
    compositionstart() {
      composing = true;
    },
    compositionend() {
      // Some browsers report the Enter that ends a composition only after its end.
      setTimeout(() => (composing = false));
    },
  };
  return { listeners, isComposing: (event: KeyboardEvent) => composing || isComposing(event) };
}
