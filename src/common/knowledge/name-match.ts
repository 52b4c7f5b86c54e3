// Matches typed words against names, literally or by pinyin: `zhishiku`, `zsk` and `知shik` all find 知识库.
// Positions count UTF-16 units of the lower-cased text.
import { CJK_RE, initialOf, loadPinyin, UNIT_QUALITY } from './pinyin.ts';

export interface Span {
  at: number;
  len: number;
}

export interface NameMatch extends Span {
  quality: number;
}

const PINYIN_TOKEN_RE = /^(?=.*[a-z])[a-z0-9\u4e00-\u9fff]{2,64}$/;

export function queryTokens(query: string): string[] {
  const words = query
    .normalize()
    .toLowerCase()
    .split(/[\s,，。;；]+/);
  return [...new Set(words.filter(Boolean))];
}

/**
 * What an entry may be called: its title first, then the file names in its path and source, with and without extension.
 * Some file systems decompose names, which nobody types.
 */
export function entryNameTexts(entry: { title?: string; path?: string; source?: string }): string[] {
  const texts = [entry.title?.trim() ?? ''];
  for (const location of [entry.path, entry.source]) {
    const leaf = location?.split(/[\\/]/).findLast(Boolean) ?? '';
    texts.push(leaf, leaf.slice(0, Math.max(0, leaf.lastIndexOf('.'))));
  }
  return [...new Set(texts.filter(Boolean).map((text) => text.normalize()))];
}

function readingScore(reading: string, letters: number): number {
  if (letters === reading.length) return UNIT_QUALITY.full;
  return letters === initialOf(reading).length ? UNIT_QUALITY.initial : UNIT_QUALITY.partial;
}

/** The first place from `from` on where the word can be read. Both texts are in lower case. */
function pinyinFrom(text: string, word: string, from: number): NameMatch | null {
  if (!PINYIN_TOKEN_RE.test(word) || !CJK_RE.test(text)) return null;
  const { readingsOf } = loadPinyin();
  // Whether the rest of the word can be read from a position does not depend on where the walk began.
  const deadEnds = new Set<number>();

  /** The score of each character that is read on the way from text position `i` and word position `j` to the end. */
  function pinyinWalk(i: number, j: number): number[] | null {
    if (j === word.length) return [];
    const state = i * word.length + j;
    if (i >= text.length || deadEnds.has(state)) return null;

    const readings = readingsOf.get(text.charAt(i));
    if (!readings || CJK_RE.test(word.charAt(j))) {
      const rest = text[i] === word[j] && pinyinWalk(i + 1, j + 1);
      if (rest) return [UNIT_QUALITY.lit, ...rest];
    } else {
      for (const reading of readings) {
        let letters = 0;
        while (letters < reading.length && reading[letters] === word[j + letters]) letters++;
        for (; letters > 0; letters--) {
          const rest = pinyinWalk(i + 1, j + letters);
          if (rest) return [readingScore(reading, letters), ...rest];
        }
      }
    }
    deadEnds.add(state);
    return null;
  }

  for (let at = from; at < text.length; at++) {
    const scores = readingsOf.has(text.charAt(at)) && pinyinWalk(at, 0);
    if (scores) return { at, len: scores.length, quality: scores.reduce((a, b) => a + b) / scores.length };
  }
  return null;
}

/** The first literal occurrence of the word, else its first match by pinyin. */
export function pinyinMatch(text: string, word: string): NameMatch | null {
  if (!word) return null;
  const [lowerText, lowerWord] = [text.toLowerCase(), word.toLowerCase()];
  const at = lowerText.indexOf(lowerWord);
  return at >= 0 ? { at, len: lowerWord.length, quality: 1 } : pinyinFrom(lowerText, lowerWord, 0);
}

export function pinyinSpan(text: string, word: string, from = 0): Span | null {
  const match = pinyinFrom(text.toLowerCase(), word.toLowerCase(), from);
  return match && { at: match.at, len: match.len };
}

export function tokenHit(text: string, word: string): boolean {
  return pinyinMatch(text, word) !== null;
}

export function nameMatchesAll(texts: readonly string[], words: readonly string[]): boolean {
  return words.every((word) => texts.some((text) => tokenHit(text, word)));
}

/** From 0 to 1, and 0 unless every word hits. The first text counts most, and so does a match at the start. */
export function nameMatchScore(texts: readonly string[], words: readonly string[]): number {
  let sum = 0;
  for (const word of words) {
    const scores = texts.map((text, position) => {
      const match = pinyinMatch(text, word);
      return match ? Math.min(1, match.quality * (position === 0 ? 1 : 0.9) + (match.at === 0 ? 0.1 : 0)) : 0;
    });
    const best = Math.max(0, ...scores);
    if (best === 0) return 0;
    sum += best;
  }
  return sum && sum / words.length;
}

/** The stretches of the text to highlight, in order, with those that touch merged. */
export function matchSpans(text: string, words: readonly string[]): Span[] {
  const lower = text.toLowerCase();
  const found: Span[] = [];
  for (const word of words.filter(Boolean)) {
    for (let at = lower.indexOf(word); at >= 0; at = lower.indexOf(word, at + word.length)) {
      found.push({ at, len: word.length });
    }
    for (let span = pinyinSpan(lower, word); span; span = pinyinSpan(lower, word, span.at + span.len)) found.push(span);
  }

  const merged: Span[] = [];
  for (const span of found.sort((a, b) => a.at - b.at || b.len - a.len)) {
    const last = merged.at(-1);
    if (last && span.at <= last.at + last.len) last.len = Math.max(last.len, span.at + span.len - last.at);
    else merged.push(span);
  }
  return merged;
}
