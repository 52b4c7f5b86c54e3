/** How long related words may take to come. */
export const SEARCH_AI_EXPAND_MS = 60_000;
/** Hits that are asked for by each related word, and the most that all of them add. */
export const SEARCH_EXTRA_TOP_N = 30;
export const SEARCH_EXTRA_MAX = 150;

const MAX_TERMS = 6;

/** The query, and after it the related words that stand on the answer's first line, separated by "|". */
export function parseExpandTerms(text: string, query: string): string[] {
  const [line = ''] = text.trim().split('\n');
  const words = line.split('|').map((word) => word.replace(/^[\s"'`]+|[\s"'`]+$/g, ''));
  const terms = new Map<string, string>();
  for (const word of [query.trim(), ...words]) {
    const key = word.toLowerCase();
    if (word && !terms.has(key)) terms.set(key, word);
  }
  return [...terms.values()].slice(0, MAX_TERMS);
}

/** The promise's value, or else `fallback` once the time is up. */
export function firstOrTimeout<Value>(promise: Promise<Value>, ms: number, fallback: Value): Promise<Value> {
  const { promise: late, resolve } = Promise.withResolvers<Value>();
  const timer = setTimeout(() => resolve(fallback), ms);
  return Promise.race([promise, late]).finally(() => clearTimeout(timer));
}
