import { isComposing } from '../../widgets/composing.ts';

export type ComposerCommand = 'dismiss' | 'next' | 'previous' | 'insert' | 'submit';

const MENU_KEYS = new Map<string, ComposerCommand>([
  ['Escape', 'dismiss'],
  ['ArrowDown', 'next'],
  ['ArrowUp', 'previous'],
  ['Enter', 'insert'],
  ['Tab', 'insert'],
]);

/** What a key asks of the composer; undefined leaves it to the editor. */
export function commandOf(event: KeyboardEvent, menuOpen: boolean): ComposerCommand | undefined {
  if (isComposing(event)) return undefined;
  if (menuOpen) return MENU_KEYS.get(event.key);
  return event.key === 'Enter' && !event.shiftKey ? 'submit' : undefined;
}

/** The key moved the caret, perhaps into an `@word` or out of one. */
export function shouldResyncMentionCaretKey(event: KeyboardEvent): boolean {
  return !isComposing(event) && ['ArrowLeft', 'ArrowRight', 'Home', 'End'].includes(event.key);
}
