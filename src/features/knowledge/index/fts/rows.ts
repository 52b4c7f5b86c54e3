import { isDisplayTerm } from '../../../../common/knowledge/stopwords.ts';
import type { Chunk } from '../../text/chunk.ts';
import { termFreq, tokenizeParts } from '../../text/tokenize.ts';

/** A chunk, tokenised. */
export interface FtsRow extends Omit<Chunk, 'text'> {
  /** The number of tokens. */
  len: number;
  /** The tokens, joined by spaces. */
  terms: string;
  /** How often each token occurs, and each word that may become a keyword. */
  tf: Map<string, number>;
  kw: Map<string, number>;
}

/** Some or all of one entry's chunks, and the head that belongs to its first. */
export interface TokenizerJob {
  chunks: Chunk[];
  head: string;
}

export function rowsFromChunks({ chunks, head }: TokenizerJob): FtsRow[] {
  return chunks.map(({ text, ...position }) => {
    const parts = (position.idx === 0 ? [head, text] : [text]).map((piece) => tokenizeParts(piece));
    const tokens = parts.flatMap((part) => part.tokens);
    const kw = termFreq(parts.flatMap((part) => part.words));
    for (const word of kw.keys()) if (!isDisplayTerm(word)) kw.delete(word);
    return { ...position, len: tokens.length, terms: tokens.join(' '), tf: termFreq(tokens), kw };
  });
}
