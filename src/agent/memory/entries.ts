import { clip } from '../../common/shorten.ts';

export interface Hit {
  /** The entry's number in its file, from 1. */
  index: number;
  entry: string;
  score: number;
}

/** The entries that hold at least one word of the query, those with the most first. */
export function rankEntries(entries: readonly string[], query: string): Hit[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  return entries
    .map((entry, position) => {
      const text = entry.toLowerCase();
      return { index: position + 1, entry, score: words.filter((word) => text.includes(word)).length };
    })
    .filter(({ score }) => score > 0)
    .sort(byScore);
}

export function byScore(a: Hit, b: Hit): number {
  return b.score - a.score;
}

/** An entry on one line. */
export function shorten(entry: string, max = 200): string {
  const line = entry.replace(/\s+/g, (blank) => (blank.includes('\n') ? ' ' : blank));
  return clip(line, max);
}

export function percentOf(used: number, limit: number): number {
  return Math.round((used / limit) * 100);
}
