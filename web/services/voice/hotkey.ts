import { store } from '../../core/store.ts';

const LABELS = new Map([
  ['Control', { macos: '⌃ Control', windows: 'Ctrl' }],
  ['Alt', { macos: '⌥ Option', windows: 'Alt' }],
  ['Shift', { macos: 'Shift', windows: 'Shift' }],
  ['Meta', { macos: '⌘ Command', windows: 'Win' }],
]);

/** The key that dictates while it is held; the empty text when that is switched off. */
export function voiceHotkeyName(): string {
  return LABELS.has(store.asr.hotkey) ? store.asr.hotkey : '';
}

/** The key as the keyboards of the shell's window style name it. */
export function voiceHotkeyLabel(name: string): string {
  return LABELS.get(name)?.[store.osStyle] ?? name;
}
