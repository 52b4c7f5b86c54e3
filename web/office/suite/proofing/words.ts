import { lex } from './lexicon.ts';
import { spell } from './spelling.ts';

export interface Misspelling {
  word: string;
  start: number;
  end: number;
  /** The word list that lacks it. */
  list: string;
}

const WORD = /[\p{Script=Latin}\p{M}\d]+(?:['’-][\p{Script=Latin}\p{M}\d]+)*/gu;
/** Addresses, paths and names of files are nobody's misspellings. */
const ADDRESS = /\S*(?:[@\\/]|\w\.\w{2})\S*/g;

/** The words of a text that their language's list doesn't have. A list that isn't there yet is asked for, and all pass. */
export function* misspellings(
  text: string,
  localeAt: (offset: number) => string | undefined = () => undefined,
): Generator<Misspelling, undefined> {
  const addresses = Array.from(text.matchAll(ADDRESS), ({ index, 0: { length } }) => [index, index + length] as const);
  for (const { 0: word, index: start } of text.matchAll(WORD)) {
    const list = lex.listFor(localeAt(start));
    if (!list || addresses.some(([from, to]) => start >= from && start < to)) continue;
    // Without its list no word is marked, and the page hears when it has come.
    if (!lex.ready(list)) lex.load(list).catch(() => {});
    else if (!spell.okWord(word, list)) yield { word, start, end: start + word.length, list };
  }
}
