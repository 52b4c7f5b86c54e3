// The place in a document that an answer is about.

/** A passage as it stood when the agent was asked. */
export interface Passage {
  from: number;
  text: string;
}

/** Where the passage stands now; of several such texts, the one nearest to the old place. */
export function findPassage(document: string, { from, text }: Passage): number | undefined {
  // Nothing has a place in an empty document only.
  if (!text) return document ? undefined : 0;
  if (document.startsWith(text, from)) return from;
  const before = document.lastIndexOf(text, from);
  const after = document.indexOf(text, from);
  if (before < 0 || after < 0) return Math.max(before, after) < 0 ? undefined : Math.max(before, after);
  return from - before <= after - from ? before : after;
}
