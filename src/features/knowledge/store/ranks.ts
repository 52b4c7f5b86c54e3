// Order keys that compare as plain text, so that moving an entry among its siblings rewrites one row.

const RANK_DIGITS = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz';
const BASE = RANK_DIGITS.length;

/** Rather than store a longer key, the level is renumbered. */
export const RANK_MAX_LEN = 32;

const digitAt = (key: string, position: number) => Math.max(0, RANK_DIGITS.indexOf(key.charAt(position) || '0'));

/** A key of at most `maxLength` characters strictly between two keys, if there is one. An empty key is no bound. */
export function findRank(a: string, b: string, maxLength: number): string | undefined {
  if (b && a >= b) return undefined;
  let open = !b;
  let prefix = '';
  for (let position = 0; position < maxLength; position++) {
    const low = digitAt(a, position);
    const high = open ? BASE : digitAt(b, position);
    if (high - low > 1) return prefix + RANK_DIGITS.charAt((low + high) >> 1);
    prefix += RANK_DIGITS.charAt(low);
    if (high - low === 1) open = true;
  }
  return undefined;
}

export function rankBetween(a: string, b: string): string {
  const rank = findRank(a, b, 256);
  if (!rank) throw new Error(b && a >= b ? `rankBetween: ${a} >= ${b}` : 'rankBetween: no room');
  return rank;
}

/** Ascending keys of one length, spread evenly with room between them. */
export function evenRanks(count: number): string[] {
  let width = 1;
  while (BASE ** width < (count + 1) * BASE) width++;
  const step = Math.floor(BASE ** width / (count + 1));
  return Array.from({ length: count }, (_, index) => {
    let key = '';
    for (let rest = (index + 1) * step; key.length < width; rest = Math.floor(rest / BASE)) {
      key = RANK_DIGITS.charAt(rest % BASE) + key;
    }
    return key;
  });
}
