import { clamp } from '../../../common/clamp.ts';
import { callOn, elementCenter, type ElementTarget, resolveTarget, scrollIntoView } from './elements.ts';
import { parseKeyCombo, SHIFT } from './keys.ts';
import type { Page } from './page.ts';

const DEFAULT_SCROLL = 400;

export interface Field extends ElementTarget {
  value: string;
  clear: boolean;
}

/** Brings the element into view and the pointer onto it. */
export async function hover(page: Page, target: ElementTarget): Promise<{ x: number; y: number }> {
  const point = await elementCenter(page, await scrollIntoView(page, target));
  await page.send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...point, modifiers: 0 });
  return point;
}

/** From rising click counts the browser makes its own double and triple clicks. */
export async function click(page: Page, target: ElementTarget, how: { button?: string; count?: number } = {}) {
  const button = how.button === 'right' || how.button === 'middle' ? how.button : 'left';
  const point = await hover(page, target);
  for (let clickCount = 1; clickCount <= clamp(how.count ?? 1, 1, 3); clickCount++) {
    for (const type of ['mousePressed', 'mouseReleased'] as const) {
      await page.send('Input.dispatchMouseEvent', { type, ...point, modifiers: 0, button, clickCount });
    }
  }
}

/** The text arrives as one piece of input, so the page sees no key presses for it. Dates and the like are set. */
export async function typeText(page: Page, field: Field): Promise<void> {
  if (await callOn(page, await scrollIntoView(page, field), 'set-value.js', field.value)) return;
  await click(page, field);
  if (field.clear) {
    // On macOS the shortcut belongs to the menu bar, which these events pass by; the command does its work.
    await pressKey(page, process.platform === 'darwin' ? 'Meta+a' : 'Control+a', ['selectAll']);
    await pressKey(page, 'Backspace');
  }
  if (field.value) await page.send('Input.insertText', { text: field.value });
}

/** Sends a key or a combination to whatever has the focus. */
export async function pressKey(page: Page, combo: string, commands?: string[]): Promise<void> {
  const { modifiers, key, code, keyCode, text } = parseKeyCombo(combo);
  const common = { modifiers, key, code, windowsVirtualKeyCode: keyCode, nativeVirtualKeyCode: keyCode };
  const typed = (modifiers & ~SHIFT) === 0 ? text : undefined;
  await page.send('Input.dispatchKeyEvent', { type: 'keyDown', ...common, text: typed, commands });
  await page.send('Input.dispatchKeyEvent', { type: 'keyUp', ...common });
}

/** By the option's value, never by its label. */
export async function selectOption(page: Page, target: ElementTarget, value: string): Promise<void> {
  await callOn(page, await resolveTarget(page, target), 'select-option.js', value);
}

export async function check(page: Page, target: ElementTarget, checked: boolean): Promise<void> {
  await callOn(page, await resolveTarget(page, target), 'set-checked.js', checked);
}

/** Scrolls to the element, or without one the window by so many CSS pixels. */
export async function scroll(page: Page, how: ElementTarget & { dx?: number; dy?: number }): Promise<void> {
  const { ref, selector, dx = 0, dy = DEFAULT_SCROLL } = how;
  await (ref || selector ? scrollIntoView(page, how) : page.evaluate(`window.scrollBy(${dx}, ${dy})`));
}
