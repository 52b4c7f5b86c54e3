import { isMac } from '../core/platform.ts';
import { cmds } from './commands.ts';

const NAMES: Readonly<Record<string, string>> = {
  ' ': 'Space',
  Escape: 'Esc',
  Delete: 'Del',
  Insert: 'Ins',
  PageUp: 'PgUp',
  PageDown: 'PgDn',
  ArrowUp: 'Up',
  ArrowDown: 'Down',
  ArrowLeft: 'Left',
  ArrowRight: 'Right',
};

/** The key as commands name it, "Ctrl+Shift+L"; the command key of a Mac counts as Ctrl. */
function acceleratorOf(event: KeyboardEvent): string {
  const { key, code, altKey, shiftKey } = event;
  // With Ctrl or Alt held, some layouts give a letter of another script, or a sign.
  const letter = /^Key([A-Z])$/.exec(code)?.[1] ?? /^Digit(\d)$/.exec(code)?.[1];
  const isLatin = /^[\x20-\x7e]$/.test(key);
  const name =
    NAMES[key] ?? (letter && (!isLatin || shiftKey || altKey) ? letter : key.length === 1 ? key.toUpperCase() : key);
  const control = isMac ? event.metaKey : event.ctrlKey;
  return [control && 'Ctrl', altKey && 'Alt', shiftKey && 'Shift', name].filter(Boolean).join('+');
}

/** The command whose key was pressed. What a command shows as its key is what runs it. */
export function commandFor(event: KeyboardEvent): string | undefined {
  const accelerator = acceleratorOf(event);
  if (accelerator.length === 1) return undefined;
  return Object.values(cmds).find(({ key }) => key === accelerator)?.id;
}
