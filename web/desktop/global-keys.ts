// Decides, for every key press on the page, whether the shell or a window's shortcut takes it.

import { runGuarded } from '../core/guarded.ts';
import { eventAccel, IS_MAC, isBareOrShiftOnlySig } from '../core/keys/accelerators.ts';
import { findAccelHandler } from '../core/keys/app-menus.ts';
import { globalHotkeys } from '../core/keys/hotkeys.ts';
import { closeMenubarPanels } from '../core/popups.ts';
import { store } from '../core/store.ts';
import { focusedWindow } from '../core/windows/focus.ts';
import { isEditableElement } from '../services/voice/editable.ts';
import { dropDictation } from '../services/voice/live.ts';
import { deepActiveElement } from '../widgets/active-element.ts';
import { openFolder } from './folders/folders.ts';
import { anyMenuOpen, closeBarMenu, dockMoreOpen, mbOpen, panelOpen } from './menubar/open-menus.ts';

type KeyHandler = (event: KeyboardEvent) => unknown;

const TEXT_EDITING = new Set(['mod+c', 'mod+x', 'mod+v', 'mod+a', 'mod+z', 'mod+shift+z', 'mod+backspace']);
// On a Mac, browsers have another use for it.
if (!IS_MAC) TEXT_EDITING.add('mod+y');

/** The window's handler for an Escape that is on its way through the page. */
const escapeHandlers = new WeakMap<KeyboardEvent, KeyHandler>();

/** What Escape closes, topmost first. */
const TRANSIENTS: [isOpen: () => unknown, close: () => unknown][] = [
  [() => store.voice, dropDictation],
  [() => store.indicatorMenu, () => (store.indicatorMenu = null)],
  [() => store.spotlightOpen, () => (store.spotlightOpen = false)],
  [() => store.appProps, () => (store.appProps = null)],
  [() => mbOpen.value !== null, closeBarMenu],
  [() => dockMoreOpen.value, () => (dockMoreOpen.value = false)],
  [() => panelOpen.value, closeMenubarPanels],
];

/** Listens in the capture phase, so that it sees the keys pressed inside apps before they do. */
export function onShellKeydown(event: KeyboardEvent): void {
  // A field that the browser fills in by itself gets a key event without a key.
  const key = event.key?.toLowerCase();
  if (key === 'k' && (event.metaKey || (event.ctrlKey && !inTerminal()))) {
    event.preventDefault();
    store.spotlightOpen = !store.spotlightOpen;
  } else if (key === 'escape') onEscape(event);
  else if (key && !keyboardIsTaken()) dispatchAccelerator(event);
}

/** Listens in the bubble phase: Escape is the window's only when nothing inside it had a use for the key. */
export function onUnusedKeydown(event: KeyboardEvent): void {
  if (!event.defaultPrevented) take(event, '[shortcut]', escapeHandlers.get(event));
}

/** There, Ctrl and a letter are a control character. */
function inTerminal(): boolean {
  return Boolean(deepActiveElement()?.closest('.xterm'));
}

function keyboardIsTaken(): boolean {
  return store.dialogs.length > 0 || store.spotlightOpen;
}

/** Keys that are pressed in a sheet of the desktop are not meant for the window behind it. */
function windowHandler(signature: string) {
  return store.feedback.open || openFolder.value ? null : findAccelHandler(focusedWindow(), signature);
}

function onEscape(event: KeyboardEvent): void {
  // It only dismisses the input method's candidates.
  if (event.isComposing) return;
  const close = TRANSIENTS.find(([isOpen]) => isOpen())?.[1];
  // Who has the key is settled here, before the page closes anything because of it.
  const handler = close || keyboardIsTaken() ? null : windowHandler('escape');
  if (handler) escapeHandlers.set(event, handler);
  close?.();
}

function dispatchAccelerator(event: KeyboardEvent): void {
  const signature = eventAccel(event);
  if (!signature) return;

  const hotkey = globalHotkeys.get(signature);
  if (hotkey) {
    store.indicatorMenu = null;
    return take(event, '[hotkey]', hotkey.fn);
  }

  const { element, inFrame } = focusedElement();
  const editing = isEditableElement(element);
  if ((editing || inFrame) && TEXT_EDITING.has(signature)) return;
  // Bare keys type text, and they walk an open menu.
  if ((editing || anyMenuOpen.value) && isBareOrShiftOnlySig(signature)) return;
  take(event, '[shortcut]', windowHandler(signature));
}

/** The element that has the keyboard, in whichever shadow root or readable frame. */
function focusedElement(root: Document = document): { element: Element | null; inFrame: boolean } {
  const element = deepActiveElement(root);
  const inner = element?.tagName === 'IFRAME' ? (element as HTMLIFrameElement).contentDocument : null;
  return inner?.activeElement ? { ...focusedElement(inner), inFrame: true } : { element, inFrame: false };
}

function take(event: KeyboardEvent, tag: string, handler: KeyHandler | null | undefined): void {
  if (!handler) return;
  event.preventDefault();
  event.stopPropagation();
  closeBarMenu();
  runGuarded(tag, handler, event);
}
