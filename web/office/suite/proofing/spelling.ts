/*
 * Judges single words against a language's list and ranks likely replacements for wrong ones.
 * `okWord` settles the simple cases, then caches what `isRight` finds; `suggest` makes variants of
 * the word and keeps those the list knows, the lowest score first. The user's stored words and the
 * ignored ones overrule the lists, so whatever changes either set must also clear `verdicts`.
 */
import type { ProofingOptions } from '../contract.ts';
import type { AnyPage } from '../contract/frame.ts';
import { store } from '../core/store.ts';
import { defaultCorrections } from './corrections.ts';
import { distance } from './distance.ts';
import { lex, type Lexicon } from './lexicon.ts';

const CUSTOM = 'customDict';
const ALPHABET = "abcdefghijklmnopqrstuvwxyz'";
/** Words of more letters have too many neighbours to look at within a moment. */
const LONGEST_SEARCHED = 14;
const ENOUGH = 6;

const plain = (word: string) => word.replaceAll('’', "'");
/**
 * The first test rules out text without cased letters, such as `123`.
 */
const isCapitals = (word: string) => word !== word.toLowerCase() && word === word.toUpperCase();
const isCapitalised = (word: string) => {
  const rest = word.slice(1);
  return word.charAt(0) === word.charAt(0).toUpperCase() && rest === rest.toLowerCase();
};

const ignored = new Set<string>();
const verdicts = new Map<string, boolean>();
/**
 * Null means that the stored words must be read again, which `isRight` does at its next call.
 */
let custom: ReadonlySet<string> | null = null;

/** The page's own settings and corrections. They exist once the page has started. */
const page = (): Partial<AnyPage> => (globalThis as { L?: Partial<AnyPage> }).L ?? {};

function storedWords(): string[] {
  const words = store.get<unknown>(CUSTOM, []);
  return Array.isArray(words) ? words.map(String) : [];
}

function isRight(word: string, lexicon: Lexicon): boolean {
  const { map, lower } = lexicon;
  const small = word.toLowerCase();
  custom ??= new Set(storedWords().map((each) => each.toLowerCase()));
  if (custom.has(small) || ignored.has(small) || map.has(word)) return true;
  if ((isCapitalised(word) || isCapitals(word)) && map.has(small)) return true;
  const listed = lower.get(small)?.w;
  // `PARIS` passes by way of a listed `Paris`, but `paris` does not.
  if (listed !== undefined && (isCapitals(word) || (isCapitalised(word) && isCapitalised(listed)))) return true;
  // Takes `Anna` from `Anna's` and `dogs` from `dogs'`.
  const owner = /^(.{2,})'s?$/i.exec(word)?.[1];
  if (owner && (map.has(owner) || lower.has(owner.toLowerCase()))) return true;
  // Single letters pass as parts, so `x-ray` depends on `ray` alone.
  if (word.includes('-')) return word.split('-').every((part) => part.length < 2 || isRight(part, lexicon));
  // Splits accents off their letters and drops them, so `café` passes if `cafe` does. The bare
  // form has none left to drop, which ends the recursion.
  const bare = word.normalize('NFD').replaceAll(/[\u0300-\u036f]/g, '');
  return bare !== word && isRight(bare, lexicon);
}

/** Every text that one slip makes of another, in the order of the letters. Some come twice. */
function* slips(word: string): Generator<string, undefined> {
  // Runs one past the last letter, so that a letter can also be added at the end. For `teh`, the
  // swap at 1 gives `the`.
  for (let i = 0; i <= word.length; i += 1) {
    const [head, tail] = [word.slice(0, i), word.slice(i)];
    if (tail) yield head + tail.slice(1);
    if (tail.length > 1) yield head + tail.charAt(1) + tail.charAt(0) + tail.slice(2);
    for (const letter of ALPHABET) {
      if (tail) yield head + letter + tail.slice(1);
      yield head + letter + tail;
    }
  }
}

function* splits(word: string, { lower }: Lexicon): Generator<[text: string, score: number], undefined> {
  for (let i = 1; i < word.length; i += 1) {
    const [first, second] = [word.slice(0, i), word.slice(i)];
    const [left, right] = [lower.get(first), lower.get(second)];
    const mayStand = first.length > 1 || first === 'a' || first === 'i';
    if (!left || !right || !mayStand || second.length < 2 || left.lv > 4 || right.lv > 5) continue;
    // Lower is better: levels 1 and 2 give 11 + 3.6 = 14.6.
    yield [`${first === 'i' ? 'I' : left.w} ${right.w}`, 11 + 1.2 * (left.lv + right.lv)];
  }
}

function restoreCase(suggestion: string, typed: string): string {
  // A lone capital does not count as capitals throughout, or one typed letter would turn the whole
  // suggestion into them.
  if (typed.length > 1 && isCapitals(typed)) return suggestion.toUpperCase();
  const isUpper = (text: string) => text.charAt(0) !== text.charAt(0).toLowerCase();
  return isUpper(typed) && !isUpper(suggestion) ? suggestion.charAt(0).toUpperCase() + suggestion.slice(1) : suggestion;
}

/** `spell` of the page's `L`: checks single words against the list of a language. */
export const spell = {
  okWord(typed: string, name: string): boolean {
    const lexicon = lex.lists[name];
    const word = plain(typed);
    if (!lexicon || word.length < 2) return true;
    const { ignoreNum, ignoreUpper }: Partial<ProofingOptions> = page().app?.opts ?? {};
    // Words with digits never reach the list. With `ignoreNum` off, `4th` still passes but `h4llo`
    // does not.
    if (/\d/.test(word)) return ignoreNum !== false || /^\d/.test(word);
    if (ignoreUpper !== false && isCapitals(word)) return true;
    // The same word may be right in one language and wrong in another, so the list's name is part
    // of the key.
    const key = `${name}\0${word}`;
    const verdict = verdicts.get(key) ?? isRight(word, lexicon);
    verdicts.set(key, verdict);
    return verdict;
  },

  /** What was probably meant, the best first. */
  suggest(word: string, name: string, max = 8): string[] {
    const lexicon = lex.lists[name];
    if (!lexicon) return [];
    const typed = plain(word);
    const small = typed.toLowerCase();
    const scores = new Map<string, number>();
    const offer = (text: string, score: number) => {
      const old = scores.get(text);
      if (old === undefined || score < old) scores.set(text, score);
    };
    const offerWord = (variant: string, extra: number) => {
      const found = lexicon.lower.get(variant);
      if (!found || found.w === typed) return;
      offer(found.w, 10 * distance(small, variant) + 1.6 * found.lv + (found.w.length < 3 ? 4 : 0) + extra);
    };

    const correction = page().autocorrect?.list().get(small);
    if (correction) offer(correction, /\s/.test(correction) ? -50 : -100);
    const near = new Set(slips(small));
    // Replacing a letter by itself gives the typed word back.
    near.delete(small);
    for (const variant of near) offerWord(variant, 0);
    // A word of 14 letters has up to 810 slips, each with about as many of its own, so this second
    // round runs only when the first found too little. Its finds cost 6 more.
    if (scores.size < ENOUGH && small.length <= LONGEST_SEARCHED) {
      for (const variant of near) {
        if (lexicon.lower.has(variant)) continue;
        for (const further of slips(variant)) if (further.length > 1) offerWord(further, 6);
      }
    }
    for (const [text, score] of splits(small, lexicon)) offer(text, score);
    return [...scores]
      .sort(([, a], [, b]) => a - b)
      .slice(0, max)
      .map(([text]) => restoreCase(text, typed));
  },

  /** Keeps a word for good. */
  addWord(word: string): void {
    const words = storedWords();
    const isThere = words.some((other) => other.toLowerCase() === word.toLowerCase());
    store.set(CUSTOM, isThere ? words : [...words, word]);
    spell.reloadCustom();
  },

  /** Lets a word pass for as long as the page is open. */
  ignoreAll(word: string): void {
    ignored.add(word.toLowerCase());
    // A cached false would otherwise outlive the word's new standing.
    verdicts.clear();
  },

  reloadCustom(): void {
    custom = null;
    verdicts.clear();
    // Called through `spell`, so that a function put there later is the one that runs.
    spell.refreshSoon();
  },

  /** Put here by whoever marks words, to look at them again. */
  refreshSoon: (): void => {},
  restoreCase,
  autocorrectDefaults: defaultCorrections,
};
