/** A passage, or a whole entry, of a knowledge base that an answer drew on. */
export interface KnowledgeCitation {
  /** `<kb>/<id>`, and `#<chunk>` for a passage. */
  ref: string;
  kb: string;
  id: string;
  title: string;
  path: string;
  heading?: string;
  chunkIdx?: number;
  /** Position and length in the entry's body, in characters. */
  offset?: number;
  length?: number;
  /** Counted from 1, both inclusive. */
  lineStart?: number;
  lineEnd?: number;
  whole?: boolean;
  modality: string;
  source: string;
  attachments: string[];
}
