const SEPARATORS = /[^\p{L}\p{N}%$&+]+/u;

const split = (text: string): string[] => text.toLowerCase().split(SEPARATORS).filter(Boolean);

/** The words of a text, and those that capitals join: "AutoSum" gives autosum, auto and sum. */
export function searchWords(text: string): string[] {
  const whole = split(text);
  const parts = split(text.replaceAll(/([a-z])([A-Z])/g, '$1 $2'));
  return [...whole, ...parts.filter((part) => !whole.includes(part))];
}

/** Whether one letter too many, too few or wrong, or two that changed places, is all that tells the words apart. */
export function withinOneEdit(a: string, b: string): boolean {
  if (Math.abs(a.length - b.length) > 1) return false;
  let k = 0;
  while (k < a.length && a[k] === b[k]) k += 1;
  if (a.length > b.length) return a.slice(k + 1) === b.slice(k);
  if (a.length < b.length) return a.slice(k) === b.slice(k + 1);
  const isSwap = a[k] === b[k + 1] && a[k + 1] === b[k] && a.slice(k + 2) === b.slice(k + 2);
  return isSwap || a.slice(k + 1) === b.slice(k + 1);
}

const EAST_ASIAN = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/;

/** How well a word of the query meets any of the words, before synonyms. */
function closeness(word: string, words: readonly string[]): number {
  let best = 0;
  for (const other of words) {
    if (other === word) return 5;
    if (other.startsWith(word)) best = Math.max(best, 4);
    else if (word.length >= 4 && other.length >= 4 && withinOneEdit(word, other)) best = Math.max(best, 2.5);
    else if (EAST_ASIAN.test(word) && other.includes(word)) best = Math.max(best, 3.5);
  }
  return best;
}

/** The same, where other words for the thing count too. */
export function bestMatch(word: string, words: readonly string[], synonyms: readonly string[]): number {
  const best = closeness(word, words);
  if (best >= 3.5 || synonyms.length === 0) return best;
  const line = ` ${words.join(' ')} `;
  return synonyms.some((other) => line.includes(` ${other} `) || line.includes(` ${other}s `)) ? 3.5 : best;
}
