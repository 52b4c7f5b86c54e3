// Rewrites a query word typed in pinyin into the Chinese words that really occur in a base.
import {
  type PinyinUnit,
  pinyinUnits,
  unitAccepts,
  unitChars,
  unitsQuality,
} from '../../../../common/knowledge/pinyin-units.ts';
import type { PinyinCandidate, PinyinExpansion } from '../../../../common/knowledge/records.ts';
import type { Connection } from '../../sqlite/connection.ts';
import type { IndexFile } from '../files.ts';
import { best } from '../ranking.ts';
import { ftsString } from './match.ts';
import type { PinyinGraph } from './pinyin-graph.ts';
import { ensurePyGraph } from './pinyin-graphs.ts';

/**
 * Bounds the paths carried from one middle step of `walk` to the next.
 */
const PY_BEAM = 64;
const PY_VERIFY = 32;
const PY_VERIFY_MS = 15;
const PY_PER_TOKEN = 3;
const PY_MAX_TOKENS = 2;
const PY_WHOLE_BONUS = 1.2;

interface Guess {
  text: string;
  quality: number;
  /** A term of the index, and not merely a path of pairs, whose count is far too hopeful. */
  exact: boolean;
  score: number;
}

/**
 * The logarithm keeps very common words from drowning a better reading. With quality 1 and 9
 * chunks the score is ln 10, about 2.30, or 2.76 for an indexed term of three characters.
 */
function scoreOf({ text, quality, exact }: Omit<Guess, 'score'>, chunks: number): number {
  return quality * Math.log(1 + chunks) * (exact && text.length > 2 ? PY_WHOLE_BONUS : 1);
}

/** The paths that can be read as the units, each with the count of its rarest edge as its score. */
function walk(graph: PinyinGraph, [first, ...rest]: PinyinUnit[]): { text: string; score: number }[] {
  const starts = first ? [...unitChars(first)].filter((char) => graph.next.has(char)) : [];
  // Infinity lets the first edge set the score: counts 12 and then 3 leave 3.
  let beam = starts.map((text) => ({ text, score: Infinity }));
  for (const [step, unit] of rest.entries()) {
    const extended: typeof beam = [];
    for (const { text, score } of beam) {
      for (const [char, count] of graph.next.get(text.slice(-1)) ?? []) {
        if (unitAccepts(unit, char)) extended.push({ text: text + char, score: Math.min(score, count) });
      }
    }
    // The last step is not cut, because `guesses` ranks its results by more than the path count.
    beam = step < rest.length - 1 ? best(extended, PY_BEAM) : extended;
  }
  return beam;
}

function guesses(graph: PinyinGraph, token: string): Guess[] {
  const byText = new Map<string, Guess>();
  for (const units of pinyinUnits(token)) {
    const quality = unitsQuality(units);
    for (const { text, score: pathCount } of walk(graph, units)) {
      // A text of two characters is itself an edge, and so a term; a longer one has to be in
      // `whole`.
      const guess = { text, quality, exact: text.length === 2 || graph.whole.has(text) };
      const score = scoreOf(guess, graph.whole.get(text) ?? pathCount);
      // Different splits of the token can lead to the same text, and the best-scoring one is kept.
      if (score > (byText.get(text)?.score ?? 0)) byText.set(text, { ...guess, score });
    }
  }
  return [...byText.values()]
    .sort((a, b) => Number(b.exact) - Number(a.exact) || b.score - a.score)
    .slice(0, PY_VERIFY);
}

const termRows = (db: Connection, term: string) =>
  db.value<number>('SELECT doc FROM fts_vocab WHERE term = ?', term) ?? 0;

/**
 * `ABC` is searched as the phrase `AB BC`, whose pairs must follow each other, whereas a path only
 * shows that both pairs occur somewhere.
 */
function phraseRows(db: Connection, text: string): number {
  const pairs = Array.from({ length: text.length - 1 }, (_, at) => text.slice(at, at + 2));
  return db.count('fts WHERE fts MATCH ?', ftsString(pairs.join(' ')));
}

function expandPinyinToken(db: Connection, graph: PinyinGraph, token: string): PinyinCandidate[] {
  // A word of the text itself, English perhaps.
  const isWord = () => db.count('(SELECT 1 FROM fts WHERE fts MATCH ? LIMIT 2)', ftsString(token)) === 2;
  // The limit stops the count at the second chunk, which is enough to call the token a word.
  // Shorter tokens skip the test.
  if (/^[a-z]{4,}$/.test(token) && isWord()) return [];

  const unverified = guesses(graph, token);
  const verified: (PinyinCandidate & { score: number })[] = [];
  const deadline = performance.now() + PY_VERIFY_MS;
  for (const guess of unverified) {
    // A graph never forgets, so the index has no more chunks for a guess than that.
    if (guess.score <= (best(verified, PY_PER_TOKEN)[PY_PER_TOKEN - 1]?.score ?? 0)) continue;
    const { text, quality } = guess;
    // An exact guess needs one vocabulary lookup, a path a full phrase search. Either may find 0,
    // as the graph can hold terms that the index has lost.
    const df = guess.exact ? termRows(db, text) : phraseRows(db, text);
    if (df > 0) verified.push({ text, quality, df, score: scoreOf(guess, df) });
    // Tested after a lookup, so at least one guess is verified however slow the file is.
    if (performance.now() > deadline) break;
  }
  const top = best(verified, PY_PER_TOKEN);
  // With a best score of 4.0, a candidate at 2.1 stays and one at 1.9 goes.
  return top.filter(({ score }) => score >= (top[0]?.score ?? 0) / 2).map(({ score, ...candidate }) => candidate);
}

export async function pinyinExpand(
  file: IndexFile,
  { tokens }: { tokens: readonly string[] },
): Promise<PinyinExpansion> {
  const graph = await ensurePyGraph(file);
  // No graph could be had, so `pending` tells the caller that this is not an empty result.
  if (!graph) return { pending: true, tokens: [] };
  // Lowercasing and removing duplicates come before the cut, so that a repeated token does not use
  // up a place.
  const distinct = [...new Set(tokens.map((token) => token.toLowerCase()).filter(Boolean))].slice(0, PY_MAX_TOKENS);
  return {
    pending: false,
    tokens: distinct.map((token) => ({ token, candidates: expandPinyinToken(file.db, graph, token) })),
  };
}
