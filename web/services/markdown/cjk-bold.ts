import type { Tokenizer, Tokens } from 'marked';
import { findCjkBold } from '../../widgets/markdown/cjk-bold.ts';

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
