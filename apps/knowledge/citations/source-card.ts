import type { KnowledgeCitation } from '../../../src/common/citation.ts';
import type { InlineCite } from '../../../web/chat/bubbles/citations.ts';
import type { CitationsItem } from '../../../web/chat/turn/items.ts';

/** Where a citation stands in a text, in UTF-16 units, brackets included. */
export interface CiteSpan extends InlineCite {
  index: number;
  length: number;
}

/** A source of an answer: a passage, or a whole entry. */
export interface SourceCard extends Omit<KnowledgeCitation, 'chunkIdx'> {
  /** Null for a whole entry. The server's own cards have only `chunkIdx`. */
  chunk?: number | null;
  chunkIdx?: number | null;
}

/** The sources of one turn. */
export interface SourceCards extends Omit<CitationsItem, 'items'> {
  items: SourceCard[];
  /** Gathered here while the answer came in. The server's own list takes its place. */
  synthetic?: true;
}
