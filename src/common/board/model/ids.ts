const ALPHABET = '0123456789abcdefghijklmnopqrstuvwxyz';

/** A new id: "n" for a card, "g" a group, "e" a connector, "d" a drawing element, "u" a card of unknown type. */
export function canvasId(prefix: 'n' | 'g' | 'e' | 'd' | 'u' = 'n'): string {
  const random = Array.from({ length: 8 }, () => ALPHABET.charAt(Math.random() * ALPHABET.length)).join('');
  return `${prefix}_${random}${Date.now().toString(36).slice(-4)}`;
}

let lastLayer = 0;

/** A layer above every one handed out so far; being a time, it is above those of stored boards too. */
export function nextLayer(): number {
  lastLayer = Math.max(lastLayer + 1, Date.now());
  return lastLayer;
}
