// The one tokenizer of the keyword index and of its queries. A change to its rules calls for rebuilding every index.
import { STOPWORDS } from '../../../common/knowledge/stopwords.ts';

export interface TokenParts {
  /** The search terms. */
  tokens: string[];
  /** The dictionary words alone, unfiltered. */
  words: string[];
}

export const CJK_CHAR = /[\u3040-\u30ff\u3400-\u4dbf\u4e00-\u9fff\uf900-\ufaff\uac00-\ud7af]/;
const WORD_RUN = /[\p{L}\p{N}_]+/gu;
const WEB_ADDRESS = /\b(?:https?:\/\/|ftp:\/\/|www\.)[^\s<>"'`()[\]{}（）【】「」《》，。；！？、]*/g;
const ONLY_MARKS = /^[\p{P}\p{S}\s]+$/u;

/** A longer run is usually a whole sentence, which would fill the vocabulary and only ever match verbatim. */
export const CJK_RUN_MAX = 4;

let segmenter: Intl.Segmenter | null | undefined;

function wordSegmenter(): Intl.Segmenter | null {
  try {
    if (segmenter === undefined) segmenter = new Intl.Segmenter(undefined, { granularity: 'word' });
  } catch {
    // A runtime without ICU: plain word runs serve instead.
    segmenter = null;
  }
  return segmenter;
}

const wordRuns = (text: string): string[] => text.match(WORD_RUN) ?? [];

/** The dictionary leaves some Chinese words as single characters; pairing these keeps them findable. */
function dictionaryWords(text: string): string[] {
  const segments = wordSegmenter()?.segment(text);
  if (!segments) return wordRuns(text);

  const words: string[] = [];
  let singles = '';
  function flushSingles(): void {
    if (singles.length === 1) words.push(singles);
    for (let i = 1; i < singles.length; i++) words.push(singles.slice(i - 1, i + 1));
    singles = '';
  }
  for (const { segment, isWordLike } of segments) {
    const word = isWordLike ? segment.trim() : '';
    const cjk = word !== '' && CJK_CHAR.test(word);
    if (cjk && word.length === 1) {
      singles += word;
      continue;
    }
    flushSingles();
    if (cjk && /[a-z0-9]/.test(word)) words.push(...wordRuns(word));
    else if (word) words.push(word);
  }
  flushSingles();
  return words;
}

/** The terms of a word run with CJK characters: the run itself when it is short, and its neighbouring pairs. */
export function cjkExpand(run: string): string[] {
  const chars = [...run];
  const terms = run && chars.length <= CJK_RUN_MAX ? [run] : [];
  if (chars.length <= 2) return terms;
  let previous = '';
  for (const char of chars) {
    const cjk = CJK_CHAR.test(char);
    if (cjk && previous) terms.push(previous + char);
    previous = cjk ? char : '';
  }
  return terms;
}

/**
 * The segmenter takes figures with commas between them for one number. They may be the cells of a table, and an amount is
 * to be found whether or not it is written with them.
 */
function numberForms(word: string): string[] {
  return /^[\d.]+(?:,[\d.]+)+$/.test(word) ? [word.replaceAll(',', ''), ...word.split(',')] : [];
}

function isSearchTerm(term: string): boolean {
  return !STOPWORDS.has(term) && (term.length >= 2 || CJK_CHAR.test(term)) && !ONLY_MARKS.test(term);
}

export function tokenizeParts(text = ''): TokenParts {
  // Nearly every document links its sources, whose domains and paths would otherwise dominate the vocabulary.
  const prose = text.toLowerCase().replace(WEB_ADDRESS, ' ');
  const words = dictionaryWords(prose);
  const cjkRuns = CJK_CHAR.test(prose) ? wordRuns(prose).filter((run) => CJK_CHAR.test(run)) : [];
  const terms = [...words, ...words.flatMap(numberForms), ...cjkRuns.flatMap(cjkExpand)];
  return { tokens: terms.filter(isSearchTerm), words };
}

export function tokenize(text = ''): string[] {
  return tokenizeParts(text).tokens;
}

/** How often each term occurs, in order of first appearance. */
export function termFreq(tokens: Iterable<string>): Map<string, number> {
  const counts = new Map<string, number>();
  for (const token of tokens) counts.set(token, (counts.get(token) ?? 0) + 1);
  return counts;
}
