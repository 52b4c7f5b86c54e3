// Chinese and Japanese set no spaces between words, so by the usual rules a "**" between a letter and a punctuation
// mark neither opens nor closes, and "**重点：**增长" keeps its asterisks. Beside their characters it does both.

import type { Tokenizer, Tokens } from 'marked';

const CJK = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\u3000-\u303f\uff00-\uffef]/u;
const PUNCTUATION = /[\p{P}\p{S}]/u;

/** Whether a delimiter that touches `inner` on its own side and `outer` on the other may open or close there. */
function mayStand(inner: string, outer: string): boolean {
  if (!inner.trim()) return false;
  return !PUNCTUATION.test(inner) || CJK.test(inner) || !outer.trim() || PUNCTUATION.test(outer) || CJK.test(outer);
}

/** The bold passages that touch such characters: from the place of each opening "**" to that of its closing one. */
export function findCjkBold(text: string): ReadonlyMap<number, number> {
  const pairs = new Map<number, number>();
  const open: number[] = [];
  for (const { index } of text.matchAll(/(?<!\*)\*\*(?!\*)/g)) {
    const [before, after] = [text.charAt(index - 1), text.charAt(index + 2)];
    const start = mayStand(before, after) ? open.pop() : undefined;
    if (start === undefined) {
      if (mayStand(after, before)) open.push(index);
      continue;
    }
    const beside = [start - 1, start + 2, index - 1, index + 2].map((at) => text.charAt(at));
    if (beside.some((character) => CJK.test(character))) pairs.set(start, index);
  }
  return pairs;
}

const passagesByLexer = new WeakMap<object, Map<string, ReadonlyMap<number, number>>>();

/** A tokenizer for Marked. In `masked`, code and links are blanked out; false leaves the text to the usual rules. */
export function cjkBold(this: Pick<Tokenizer, 'lexer'>, src: string, masked: string): Tokens.Strong | false {
  if (!src.startsWith('**')) return false;
  const known = passagesByLexer.get(this.lexer) ?? new Map<string, ReadonlyMap<number, number>>();
  const passages = known.get(masked) ?? findCjkBold(masked);
  passagesByLexer.set(this.lexer, known.set(masked, passages));

  const start = masked.length - src.length;
  const end = passages.get(start);
  if (end === undefined) return false;
  const raw = src.slice(0, end + 2 - start);
  const text = raw.slice(2, -2);
  return { type: 'strong', raw, text, tokens: this.lexer.inlineTokens(text) };
}
