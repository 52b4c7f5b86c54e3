/*
 * Builds dialogs, puts them on the page and gives the caller a handle whose `done` promise settles
 * with the result. Modal ones go on a stack, and the top one handles the keys that `dialogKey`
 * passes on; modeless ones listen on their own element. Buttons, keys and the cross share one
 * `close`, of which the first call counts. Opening records the focus and closing gives it back.
 */
import type { DialogButton, DialogHandle, DialogSpec } from '../contract.ts';
import { isComposing } from '../../../widgets/composing.ts';
import { clamp } from '../../../../src/common/clamp.ts';
import { h } from '../core/dom.ts';
import { hooks } from './hooks.ts';
import { ampHTML } from './labels.ts';
import { menuHostFor } from './menu-host.ts';

type KeyHandler = (event: KeyboardEvent) => void;

const CROSS = '<svg viewBox="0 0 10 10" width="10" height="10" aria-hidden="true"><path d="m1 1 8 8M9 1 1 9"/></svg>';
const FOCUSABLE = 'input,select,textarea,button,[tabindex="0"]';

/** The open modal dialogs. The last one gets the keys. */
const modals: { element: HTMLElement; onKey: KeyHandler }[] = [];
const openListeners = new Set<() => void>();

/** Hears that a dialog is about to open. */
export function onDialogOpen(listener: () => void): void {
  openListeners.add(listener);
}

export function dialogOpen(): boolean {
  return modals.length > 0;
}

/** True while a modal dialog is open, so that the app runs none of its own shortcuts. */
export function dialogKey(event: KeyboardEvent): boolean {
  const top = modals.at(-1);
  top?.onKey(event);
  return top !== undefined;
}

export function dialog(spec: DialogSpec): DialogHandle {
  // Listeners run before the focus is recorded, so if one of them moves it, the new place is what
  // the dialog later returns to.
  for (const listener of openListeners) listener();
  const giveFocusBack = rememberFocus();
  const specs: DialogButton[] = spec.buttons ?? [{ label: 'OK', primary: true }];
  const finished = Promise.withResolvers<unknown>();
  let isOpen = true;

  // The dialog is off the stack and the page before `onClose` runs, so that callback may open
  // another. Code awaiting `done` goes on after the focus is back, as promise reactions wait until
  // this function has returned.
  function close(result: unknown = null): void {
    if (!isOpen) return;
    isOpen = false;
    const at = modals.findIndex((modal) => modal.element === element);
    // A modeless dialog isn't on the stack, and a splice at -1 would take away the last modal one.
    if (at >= 0) modals.splice(at, 1);
    overlay.remove();
    spec.onClose?.(result);
    finished.resolve(result);
    giveFocusBack();
  }

  const buttons = specs.map((button, i) => {
    const element = h('button', { type: 'button', class: `btn${button.primary ? ' primary' : ''}` });
    element.innerHTML = ampHTML(button.label);
    element.addEventListener('click', () => {
      // The result is the button's index. A handler returning false keeps the dialog open; one
      // that calls `close` itself sets its own result, as the second call does nothing. A promise
      // isn't waited for.
      if (button.onClick?.(close, element) !== false) close(i);
    });
    return element;
  });
  const body = h('div', { class: 'dlg-body' }, spec.body);
  const title = h('div', { class: 'dlg-title' }, h('span', { class: 'dlg-ttl' }, spec.title));
  if (spec.help) title.append(h('button', { type: 'button', 'aria-label': 'Help', onclick: spec.help }, '?'));
  title.append(
    h('button', { type: 'button', class: 'dlg-x', 'aria-label': 'Close', html: CROSS, onclick: () => close() }),
  );
  const element = h(
    'div',
    { class: 'dlg', role: 'dialog', 'aria-modal': spec.modeless ? null : 'true', 'aria-label': spec.title },
    title,
    body,
    h('div', { class: 'dlg-foot' }, buttons),
  );
  // Leaves 16 pixels of a narrow window free: 360 pixels give a dialog of 344 instead of 380.
  element.style.width = `${Math.min(spec.width ?? 380, innerWidth - 16)}px`;
  const overlay = h('div', { class: `dlg-overlay${spec.modeless ? ' modeless' : ''}` }, element);
  (menuHostFor() ?? document.body).append(overlay);

  // Measured after the overlay is in the page, as an element outside it has no size.
  const { offsetWidth: width, offsetHeight: height } = element;
  element.style.left = `${Math.max(4, (innerWidth - width) / 2)}px`;
  // Dividing by 2.4 puts it a little above the middle: 480 free pixels give a top of 200, not 240.
  element.style.top = `${Math.max(4, (innerHeight - height) / 2.4)}px`;
  letDrag(title, element);

  const onKey: KeyHandler = (event) => handleKey(event, { element, specs, buttons, close });
  // A modeless dialog leaves the app's shortcuts working elsewhere, but keys pressed inside it
  // stop here and don't reach the document's listener.
  if (spec.modeless) {
    element.addEventListener('keydown', (event) => {
      onKey(event);
      event.stopPropagation();
    });
  } else modals.push({ element, onKey });

  // Focus moves in a later task, after `onOpen` and the caller's own code, by when the dialog may
  // already be closed.
  setTimeout(() => {
    if (isOpen) focusFirst(spec.focus, element, body);
  });
  spec.onOpen?.(element);
  return { el: element, body, buttons, close, done: finished.promise };
}

/** Gives a function that brings back what has the focus now, and the selection in it. */
export function rememberFocus(): () => void {
  const before = document.activeElement as HTMLElement | null;
  const selection = getSelection();
  // A clone, because the selection's own range could change while the dialog is open.
  const range =
    before?.isContentEditable && selection?.rangeCount && before.contains(selection.anchorNode)
      ? selection.getRangeAt(0).cloneRange()
      : null;
  return () => {
    // The document's own text gets its focus through the hook, as does the case where the old
    // element is gone or was just the body.
    const isDocuments = before?.isContentEditable && hooks.ownsText(before);
    if (!before?.isConnected || before === document.body || isDocuments) {
      hooks.refocus();
      return;
    }
    before.focus({ preventScroll: true });
    // The text may have been rebuilt meanwhile, and a range with detached ends can't be shown.
    if (range?.startContainer.isConnected && range.endContainer.isConnected) {
      selection?.removeAllRanges();
      selection?.addRange(range);
    }
  };
}

function focusFirst(focus: DialogSpec['focus'], element: HTMLElement, body: HTMLElement): void {
  const fields = 'input:not([type="checkbox"],[type="radio"]),select,textarea';
  // By default the first text field or list of the body gets the focus, then the primary button,
  // then the first button of the footer. A string is a selector inside the dialog.
  const target =
    focus === undefined
      ? (body.querySelector<HTMLElement>(fields) ??
        element.querySelector<HTMLElement>('.dlg-foot .primary') ??
        element.querySelector<HTMLElement>('.dlg-foot button'))
      : typeof focus === 'string'
        ? element.querySelector<HTMLElement>(focus)
        : focus;
  // Whoever opened the dialog may have been faster, and the user be writing already.
  if (target === document.activeElement) return;
  target?.focus();
  if (target instanceof HTMLInputElement) target.select();
}

function letDrag(title: HTMLElement, element: HTMLElement): void {
  title.addEventListener('pointerdown', (event) => {
    if ((event.target as Element).closest('button') || event.button !== 0) return;
    const { offsetLeft: left, offsetTop: top, offsetWidth: width } = element;
    const move = ({ clientX, clientY }: PointerEvent) => {
      // At least 60 pixels stay in view at either side: a dialog 380 wide can go left to -320. The
      // top stops at 0, so the title can still be grabbed.
      element.style.left = `${clamp(left + clientX - event.clientX, 60 - width, innerWidth - 60)}px`;
      element.style.top = `${clamp(top + clientY - event.clientY, 0, innerHeight - 30)}px`;
    };
    title.setPointerCapture(event.pointerId);
    title.addEventListener('pointermove', move);
    // Losing the capture covers both a release and a cancelled pointer.
    title.addEventListener('lostpointercapture', () => title.removeEventListener('pointermove', move), { once: true });
  });
}

interface Keyed {
  element: HTMLElement;
  specs: DialogButton[];
  buttons: HTMLButtonElement[];
  close: (result?: unknown) => void;
}

function handleKey(event: KeyboardEvent, { element, specs, buttons, close }: Keyed): void {
  // The Enter or Escape that ends a composition belongs to the input method.
  if (isComposing(event)) return;
  if (event.key === 'Escape') {
    event.preventDefault();
    const at = specs.findIndex(({ cancel, label }) => cancel || /^(?:cancel|close)$/i.test(bareLabel(label)));
    // Clicking the button runs its `onClick`, which may keep the dialog open. Without such a
    // button the result is null.
    if (at >= 0) buttons[at]?.click();
    else close();
  } else if (event.key === 'Enter' && !event.shiftKey && !ownsEnter(event.target)) {
    const at = specs.findIndex((spec) => spec.primary);
    // With no primary button, Enter keeps its ordinary effect.
    if (at < 0) return;
    event.preventDefault();
    buttons[at]?.click();
  } else if (event.key === 'Tab') cycleFocus(event, element);
}

/** The English label: the translated one may have any form. */
function bareLabel(label: string): string {
  // Drops the access key mark and a suffix after a bar: '&Close|button' becomes 'Close'.
  return label.replace(/&(?=\S)/g, '').replace(/(\S)\|[A-Za-z][A-Za-z -]*$/, '$1');
}

/**
 * In these, Enter already has a meaning, such as a new line or a press of the focused button.
 */
function ownsEnter(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && (target.matches('textarea,button,select') || target.isContentEditable);
}

function cycleFocus(event: KeyboardEvent, element: HTMLElement): void {
  const stops = [...element.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (stop) => stop.tabIndex >= 0 && !(stop as HTMLButtonElement).disabled && stop.getClientRects().length > 0,
  );
  const at = stops.indexOf(document.activeElement as HTMLElement);
  // Steps in at the ends alone and leaves the rest to the browser. Shift+Tab also wraps to the
  // last stop when the focus is on none of them, where the index is -1.
  const next = event.shiftKey ? (at <= 0 ? stops.at(-1) : undefined) : at === stops.length - 1 ? stops[0] : undefined;
  if (!next) return;
  event.preventDefault();
  next.focus();
}
