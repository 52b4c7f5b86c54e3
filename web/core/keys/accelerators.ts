// A key combination has one signature, such as "mod+shift+k": its modifiers in a fixed order, then the key.

/** Decides which physical key is `mod`, and how labels look. */
export const IS_MAC = /Mac|iPhone|iPad|iPod/i.test(navigator.platform || navigator.userAgent);

const MODIFIERS = ['mod', 'ctrl', 'alt', 'shift'] as const;

type Modifier = (typeof MODIFIERS)[number];
type Held = Partial<Record<Modifier, boolean>>;

const MODIFIER_NAMES = new Map<string, Modifier>([
  ...['mod', 'cmd', 'meta', 'command'].map((name) => [name, 'mod'] as const),
  ['ctrl', 'ctrl'],
  ['control', 'ctrl'],
  ['alt', 'alt'],
  ['option', 'alt'],
  ['shift', 'shift'],
]);

const KEY_NAME_ALIASES = new Map([
  ['spacebar', 'space'],
  ['esc', 'escape'],
  ['return', 'enter'],
  ['del', 'delete'],
  ['ins', 'insert'],
  ['up', 'arrowup'],
  ['down', 'arrowdown'],
  ['left', 'arrowleft'],
  ['right', 'arrowright'],
  ['pgup', 'pageup'],
  ['pgdn', 'pagedown'],
  ['plus', '+'],
]);

const BLOCKED_BARE_KEYS = new Set([...MODIFIER_NAMES.keys(), 'dead', 'unidentified', 'process']);

/** Any other named key, "home" and "f1" among them, shows as its name with a capital. */
const ACCEL_KEY_LABELS = new Map([
  ['escape', 'Esc'],
  ['enter', '↩'],
  ['backspace', '⌫'],
  ['delete', '⌦'],
  ['tab', '⇥'],
  ['arrowup', '↑'],
  ['arrowdown', '↓'],
  ['arrowleft', '←'],
  ['arrowright', '→'],
  ['pageup', 'PgUp'],
  ['pagedown', 'PgDn'],
]);

const MAC_SYMBOLS = { ctrl: '⌃', alt: '⌥', shift: '⇧', mod: '⌘' };
const OTHER_NAMES = { mod: 'Ctrl', ctrl: 'Ctrl', alt: 'Alt', shift: 'Shift' };

export function normalizeKeyName(key: unknown): string {
  if (typeof key !== 'string' || !key) return '';
  const name = key.trim().toLowerCase();
  if (!name) return 'space';
  const compact = name.replace(/[-_]/g, '');
  return KEY_NAME_ALIASES.get(compact) ?? (compact || name);
}

export function isBlockedBareKey(key: string): boolean {
  return !key || BLOCKED_BARE_KEYS.has(key);
}

export function isPrintableAccelKey(key: string): boolean {
  return key.length === 1;
}

/** Such keys are typing while a text field has the focus. */
export function isBareOrShiftOnlySig(signature: string): boolean {
  return signature !== '' && !/(?:mod|ctrl|alt)\+/.test(signature);
}

/** The signature of an accelerator as an app writes it; empty when it is none. */
export function normalizeAccel(accel: unknown): string {
  const segments = String(accel ?? '').split('+');
  const held: Held = {};
  let key = '';
  for (const [index, segment] of segments.entries()) {
    const modifier = MODIFIER_NAMES.get(segment.trim().toLowerCase());
    if (modifier) held[modifier] = true;
    else if (segment) key = normalizeKeyName(segment);
    else if (index > 0 && index === segments.length - 1) key = '+';
  }
  return signatureOf(held, key);
}

/** The signature of a key press; empty when it cannot be an accelerator. */
export function eventAccel(event: KeyboardEvent, mac = IS_MAC): string {
  const { metaKey, ctrlKey, altKey: alt, shiftKey: shift } = event;
  // Option turns a letter into a composed character or a dead key, so the physical key has to say which it was.
  const physical = mac && alt ? /^(?:Key|Digit)(\w)$/.exec(event.code)?.[1] : undefined;
  const held = { mod: mac ? metaKey : ctrlKey, ctrl: mac && ctrlKey, alt, shift };
  return signatureOf(held, normalizeKeyName(physical ?? event.key));
}

function signatureOf(held: Held, key: string): string {
  if (isBlockedBareKey(key)) return '';
  const chord = held.mod || held.ctrl || held.alt;
  // On a sign, Shift is only how the sign is typed.
  if (!chord && isPrintableAccelKey(key) && !/[a-z]/.test(key)) return key;
  return [...MODIFIERS.filter((modifier) => held[modifier]), key].join('+');
}

/** An accelerator as people read it on this platform; empty when it is none. */
export function accelLabel(accel: unknown, mac = IS_MAC): string {
  const signature = normalizeAccel(accel);
  if (!signature) return '';
  const pieces = signature.split('+');
  const key = pieces.pop() || '+';
  const label = ACCEL_KEY_LABELS.get(key) ?? key.charAt(0).toUpperCase() + key.slice(1);
  const shown = Object.entries(mac ? MAC_SYMBOLS : OTHER_NAMES).filter(([modifier]) => pieces.includes(modifier));
  return [...new Set(shown.map(([, name]) => name)), label].join(mac ? '' : '+');
}
