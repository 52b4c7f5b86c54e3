export const MEMORY_TARGETS = ['memory', 'user'] as const;

/** One of the two main memory files: the agent's notes, or what it knows about the user. */
export type MemoryTarget = (typeof MEMORY_TARGETS)[number];

/** A main memory file as the `memory` tool lists it for apps. Sizes are characters. */
export interface MemoryListing {
  label: string;
  entries: string[];
  /** The names of the secondary files of the same domain. */
  secondary: string[];
  used: number;
  limit: number;
  pct: number;
}

export interface MemoryHit {
  /** The main target, or for a secondary file a label such as "principles #2". */
  target: string;
  file?: string;
  index: number;
  entry: string;
  score: number;
}
