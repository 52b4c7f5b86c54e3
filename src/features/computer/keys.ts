/**
 * Reads the text of a key chord into one key and its modifiers, or null where it makes no sense.
 * Alias tables bring different spellings to one word, so that whoever receives a chord meets a
 * single vocabulary.
 */
export type Modifier = 'cmdorctrl' | 'ctrl' | 'cmd' | 'super' | 'alt' | 'shift';

export interface KeyChord {
  /** A key word, or one lower-case character. */
  key: string;
  mods: Modifier[];
}

const KEY_WORDS = [
  ...'enter escape tab backspace delete space up down left right home end pageup pagedown'.split(' '),
  ...Array.from({ length: 12 }, (_, index) => `f${index + 1}`),
];

const KEY_ALIASES = new Map([
  ...KEY_WORDS.map((word) => [word, word] as const),
  ['return', 'enter'],
  ['esc', 'escape'],
]);

const MOD_ALIASES = new Map<string, Modifier>([
  ['cmdorctrl', 'cmdorctrl'],
  ['control', 'ctrl'],
  ['ctrl', 'ctrl'],
  ['cmd', 'cmd'],
  ['command', 'cmd'],
  ['meta', 'cmd'],
  ['win', 'super'],
  ['super', 'super'],
  ['alt', 'alt'],
  ['option', 'alt'],
  ['shift', 'shift'],
]);

/** Reads a chord such as "CmdOrCtrl+Shift+A": any modifiers and exactly one other key. */
export function parseKey(input: string): KeyChord | null {
  // An empty piece turns into an empty list and vanishes: 'Ctrl++A' leaves 'ctrl' and 'a'.
  const pieces = input.split('+').flatMap((piece) => piece.trim().toLowerCase() || []);
  const [main, another] = pieces.filter((piece) => !MOD_ALIASES.has(piece));
  if (!main || another) return null;
  // A longer word must be known: 'esc' becomes 'escape', while 'foo' makes the whole chord null.
  const key = main.length === 1 ? main : KEY_ALIASES.get(main);
  return key ? { key, mods: [...new Set(pieces.flatMap((piece) => MOD_ALIASES.get(piece) ?? []))] } : null;
}
