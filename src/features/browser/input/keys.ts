export interface KeyDefinition {
  /** The value that the page sees. */
  key: string;
  /** The physical key. */
  code?: string;
  /** The Windows virtual-key code, by which the browser picks a key's default action. */
  keyCode?: number;
  /** What the key types. */
  text?: string;
}

const [ALT, CTRL, META] = [1, 2, 4];
export const SHIFT = 8;

const MODIFIER_BITS = new Map(
  Object.entries({
    alt: ALT,
    option: ALT,
    ctrl: CTRL,
    control: CTRL,
    meta: META,
    cmd: META,
    command: META,
    win: META,
    super: META,
    shift: SHIFT,
  }),
);

const NAMED_KEY_CODES = {
  Backspace: 8,
  Tab: 9,
  Escape: 27,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Insert: 45,
  Delete: 46,
};

const named = (key: string, keyCode: number): [string, KeyDefinition] => [
  key.toLowerCase(),
  { key, code: key, keyCode },
];

const KEY_DEFS = new Map<string, KeyDefinition>([
  ...Object.entries(NAMED_KEY_CODES).map(([key, keyCode]) => named(key, keyCode)),
  ...Array.from({ length: 12 }, (_, index) => named(`F${index + 1}`, 112 + index)),
  ['enter', { key: 'Enter', code: 'Enter', keyCode: 13, text: '\r' }],
  ['space', { key: ' ', code: 'Space', keyCode: 32, text: ' ' }],
  ['esc', { key: 'Escape', code: 'Escape', keyCode: 27 }],
]);

/** Reads a combination such as "Control+Shift+A". A modifier that is not known adds nothing. */
export function parseKeyCombo(combo: string): KeyDefinition & { modifiers: number } {
  const pieces = combo.split('+').flatMap((piece) => piece.trim() || []);
  const main = pieces.pop() ?? combo;
  const modifiers = pieces.reduce((bits, name) => bits | (MODIFIER_BITS.get(name.toLowerCase()) ?? 0), 0);
  return { modifiers, ...keyDef(main) };
}

function keyDef(key: string): KeyDefinition {
  const known = KEY_DEFS.get(key.toLowerCase());
  if (known) return known;
  if (key.length !== 1) return { key };
  // Only for letters and digits is the character's code the key's. That of a full stop is the Delete key's.
  if (!/[a-z\d]/i.test(key)) return { key, text: key };
  const upper = key.toUpperCase();
  return { key, text: key, code: /\d/.test(key) ? `Digit${key}` : `Key${upper}`, keyCode: upper.charCodeAt(0) };
}
