import type { Modality } from './entry.ts';

export const SEARCH_MODES = ['keyword', 'semantic', 'hybrid'] as const;
export type SearchMode = (typeof SEARCH_MODES)[number];

export const SEARCH_MAX_TOP_N = 200;

/** An entry must meet every condition. */
export interface SearchFilter {
  /** Each of these or, unless `tagsExact`, a tag below it. */
  tags?: string[];
  tagsExact?: true;
  modality?: string;
  /** Text within the entry's source. */
  source?: string;
  /** Bounds on `updatedAt`, compared as text. */
  since?: string;
  until?: string;
  pinned?: true;
  /** The month of creation, as `YYYY-MM`. */
  month?: string;
  /** A document, by id or path, and all below it. */
  under?: string;
}

/** Counted from 1, both inclusive. */
export type LineSpan = { whole: true } | { lineStart: number; lineEnd: number };

/** The lines of a passage, which is placed by its position and length in the body. */
export function citeLineSpan(body: string, offset: number, length: number): LineSpan | null {
  if (!body || !Number.isFinite(offset + length) || offset < 0 || length <= 0) return null;
  const end = offset + length;
  if (offset === 0 && end >= body.length) return { whole: true };
  const lineAt = (position: number) => body.slice(0, position).split('\n').length;
  return { lineStart: lineAt(offset), lineEnd: lineAt(end) };
}

export interface Cite {
  kb: string;
  id: string;
  heading: string;
  /** These three place a passage in the body. */
  chunkIdx?: number;
  offset?: number;
  length?: number;
  lineStart?: number;
  lineEnd?: number;
  whole?: true;
}

export interface SearchHit {
  kb: string;
  id: string;
  /** `<kb>/<id>`, and `#<chunk>` for a passage. */
  ref: string;
  title: string;
  path: string;
  tags: string[];
  modality: Modality;
  source: string;
  heading: string;
  score: number;
  snippet: string;
  attachments: string[];
  cite: Cite;
}

export interface SearchResult {
  hits: SearchHit[];
  /** The mode that really served. */
  mode: SearchMode;
  /** Meaning was asked for, and only keywords could be had. */
  degraded: boolean;
  /** How many documents are still being read or indexed, and so could not all be found. */
  waiting?: number;
}
