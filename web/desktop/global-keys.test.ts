// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshCore, listedApp } from '../../test/support/browser/shell-core.ts';
import { store } from '../core/store.ts';
import { openWindow } from '../core/windows/open.ts';
import { onShellKeydown, onUnusedKeydown } from './global-keys.ts';

const field = document.createElement('input');
const handler = vi.fn();

beforeEach(() => {
  freshCore();
  handler.mockReset();
  store.apps = [listedApp('notes')];
  const win = openWindow('notes');
  // All four shortcuts share one mock, so a test needs to count only its calls.
  for (const signature of ['escape', 'mod+backspace', 'mod+shift+z', 'mod+y']) win?.shortcuts.set(signature, handler);
  // The two phases matter: the first handler sees a key before the field does, the second only
  // after the field's own listeners have had it.
  addEventListener('keydown', onShellKeydown, { capture: true });
  addEventListener('keydown', onUnusedKeydown);
  document.body.replaceChildren(field);
  field.focus();
});
afterEach(() => {
  // Removal must name the capture phase too, or the listener would stay and pile up from test to
  // test.
  removeEventListener('keydown', onShellKeydown, { capture: true });
  removeEventListener('keydown', onUnusedKeydown);
});

function press(key: string, held: KeyboardEventInit = {}): void {
  // Bubbling lets the key reach the window from the field, and without `cancelable` the
  // preventDefault in the tests would have no effect.
  field.dispatchEvent(new KeyboardEvent('keydown', { key, ...held, bubbles: true, cancelable: true }));
}

test('a window gets only the Escape that nothing inside it has used', () => {
  press('Escape');
  expect(handler).toHaveBeenCalledOnce();

  // Each listener lasts for one press, so the three ways of using up the key are tried separately.
  field.addEventListener('keydown', (event) => event.preventDefault(), { once: true });
  press('Escape');
  field.addEventListener('keydown', (event) => event.stopPropagation(), { once: true });
  press('Escape');
  // A dialog closes itself on the way, and the key was meant for that.
  store.dialogs = [{ type: 'alert', id: 1, value: '' }];
  // By the time the key bubbles up the list is empty again, so the outcome has to depend on what
  // was open when the key went down.
  field.addEventListener('keydown', () => (store.dialogs = []), { once: true });
  press('Escape');
  // Still the single call from the first press; none of the three later ones got through.
  expect(handler).toHaveBeenCalledOnce();
});

test('in a text field the keys that delete and redo are the field’s', () => {
  press('Backspace', { ctrlKey: true });
  press('Z', { ctrlKey: true, shiftKey: true });
  press('y', { ctrlKey: true });
  expect(handler).not.toHaveBeenCalled();
  // The next key is still dispatched from the field, so the different result comes from the lost
  // focus and not from the event's target.
  field.blur();
  press('y', { ctrlKey: true });
  expect(handler).toHaveBeenCalledOnce();
});

test('in a terminal Ctrl+K is a control character', () => {
  press('k', { ctrlKey: true });
  expect(store.spotlightOpen).toBe(true);
  // Reset by hand, so that the next expectation shows what the second press does.
  store.spotlightOpen = false;
  // The class goes on the body, which makes the field a descendant of a terminal.
  document.body.className = 'xterm';
  press('k', { ctrlKey: true });
  expect(store.spotlightOpen).toBe(false);
  press('k', { metaKey: true });
  expect(store.spotlightOpen).toBe(true);
});
