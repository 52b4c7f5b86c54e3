import { clip } from '../../common/shorten.ts';

/** How a memory file holds its entries. People edit these files too, so reading forgives and writing tidies. */
export interface EntryFormat {
  parse(text: string): string[];
  join(entries: readonly string[]): string;
}

const SEPARATOR = '\n§\n';
const TAG_LINE = /^\s*\[[^\]]+\]/;

/** The main files: entries between lines that hold only "§". */
export const SEPARATED: EntryFormat = {
  parse: (text) => tidy(text.trim().split(SEPARATOR)),
  join: (entries) => entries.join(SEPARATOR),
};

/** The secondary files: every line that begins with a `[tag]` begins an entry. */
export const TAGGED: EntryFormat = {
  parse(text) {
    const entries: string[][] = [[]];
    for (const line of text.split('\n')) {
      if (TAG_LINE.test(line)) entries.push([]);
      entries.at(-1)?.push(line);
    }
    return tidy(entries.map((lines) => lines.join('\n')));
  },
  join: (entries) => entries.join('\n\n'),
};

export function looksTagged(text: string): boolean {
  return text.split('\n').some((line) => TAG_LINE.test(line));
}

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

function tidy(entries: string[]): string[] {
  return entries.map((entry) => entry.trim()).filter(Boolean);
}
