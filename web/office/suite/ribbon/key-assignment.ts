export interface Named {
  /** As the page shows it. */
  label: string;
  english: string;
  /** Taken as it is, unless somebody earlier has it. */
  key?: string;
}

const ALPHABET = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'];

/** Chinese labels have no letters, so theirs come from the English words. */
function wordsOf({ label, english }: Named): string[] {
  const text = /[A-Za-z]/.test(label) ? label : english;
  return text.toUpperCase().match(/[A-Z]+/g) ?? [];
}

/** Letters to type for each target: one where that is enough, else two, so that none begins another. */
export function assignKeys<Target extends Named>(targets: readonly Target[]): Map<string, Target> {
  const keys = new Map<string, Target>();
  const withoutKey = targets.filter((target) => {
    if (!target.key || keys.has(target.key)) return true;
    keys.set(target.key, target);
    return false;
  });

  const initials = withoutKey.map((target) => wordsOf(target)[0]?.[0]);
  const left = withoutKey.filter((target, i) => {
    const initial = initials[i];
    const isAlone = initial !== undefined && initials.indexOf(initial) === initials.lastIndexOf(initial);
    if (!isAlone || keys.has(initial)) return true;
    keys.set(initial, target);
    return false;
  });

  const closed = new Set(keys.keys());
  for (const target of left) {
    const words = wordsOf(target);
    const letters = [...words.join('')];
    const first = [...letters, ...ALPHABET].filter((letter) => !closed.has(letter));
    const second = [...words.slice(1).map(([initial = '']) => initial), ...letters.slice(1), ...ALPHABET];
    const pair = pairsOf(first, second).find((key) => !keys.has(key));
    if (pair) keys.set(pair, target);
  }
  return keys;
}

function* pairsOf(first: readonly string[], second: readonly string[]): Generator<string, undefined> {
  for (const a of first) for (const b of second) yield a + b;
}
