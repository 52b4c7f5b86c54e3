/*
 * Ranks scored items and cuts the list to a count; scores kept by id become a list first.
 */
import type { SimilarEntry } from '../../../common/knowledge/records.ts';

/** The highest scores first; equals keep their order. */
export function best<T extends { score: number }>(items: readonly T[], count: number): T[] {
  // Sorts a copy, so the caller's list keeps its order.
  return items.toSorted((a, b) => b.score - a.score).slice(0, count);
}

export function bestEntries(scoreById: ReadonlyMap<string, number>, count: number): SimilarEntry[] {
  const entries = Array.from(scoreById, ([id, score]) => ({ id, score }));
  return best(entries, count);
}
