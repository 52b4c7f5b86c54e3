// The entries that a query may be after: those whose chunks were recalled, and those that it names.
import type { EntryMeta } from '../../../common/knowledge/entry.ts';
import { queryTokens } from '../../../common/knowledge/name-match.ts';
import type { Hit } from '../../../common/knowledge/records.ts';
import { CJK_CHAR } from '../text/tokenize.ts';
import { namesOf } from './names.ts';
import type { RankedList, ScopedBase } from './recall.ts';

const RRF_K = 60;
const OTHER_CHUNK_SHARE = 0.1;
const NAME_HIT_LIMIT = 200;
/** For an entry that is called just what was typed: "Minutes 7" comes before "Minutes 17". */
const TITLE_SCORE = 2;
/** Of an entry that no retriever found. */
const SCAN_SCORE = 0.02;

/** An entry, with the place of its best chunk; a length of 0 stands for the whole entry. */
export interface Candidate extends Hit {
  base: ScopedBase;
  /** What its other chunks add to the score. */
  extra: number;
  pyTerms: string[];
  /** Up to 1 when the query matches its name, and 2 when that is its title. */
  nameScore?: number;
}

type ByEntry = Map<string, Candidate>;

/** Reciprocal-rank fusion: only a chunk's places count, as the scores of two retrievers cannot be compared. */
function fuseChunks(lists: RankedList[]): Iterable<Candidate> {
  const chunks = new Map<string, Candidate>();
  for (const { base, hits, weight, terms } of lists) {
    for (const [rank, { id, chunkIdx = 0, heading = '', offset = 0, length = 0 }] of hits.entries()) {
      const key = `${base.id}/${id}#${chunkIdx}`;
      const chunk = chunks.get(key) ?? { base, id, chunkIdx, heading, offset, length, score: 0, extra: 0, pyTerms: [] };
      chunk.score += weight / (RRF_K + rank + 1);
      chunk.pyTerms = [...new Set([...chunk.pyTerms, ...terms])];
      chunks.set(key, chunk);
    }
  }
  return chunks.values();
}

function foldIntoEntries(chunks: Iterable<Candidate>): ByEntry {
  const entries: ByEntry = new Map();
  for (const chunk of chunks) {
    const key = `${chunk.base.id}/${chunk.id}`;
    const best = entries.get(key);
    if (best && chunk.score <= best.score) {
      best.extra += OTHER_CHUNK_SHARE * chunk.score;
    } else {
      const extra = best ? best.extra + OTHER_CHUNK_SHARE * best.score : 0;
      entries.set(key, { ...chunk, extra, pyTerms: best && chunk.pyTerms.length === 0 ? best.pyTerms : chunk.pyTerms });
    }
  }
  return entries;
}

/** Whether a Chinese, Japanese or Korean query stands as it is in the title or the summary. */
export function holdsPhrase({ title, summary }: EntryMeta, query: string): boolean {
  return CJK_CHAR.test(query) && `${title}\n${summary}`.toLowerCase().includes(query.toLowerCase());
}

function wholeEntry(base: ScopedBase, id: string): Candidate {
  return { base, id, chunkIdx: 0, heading: '', offset: 0, length: 0, score: SCAN_SCORE, extra: 0, pyTerms: [] };
}

/** Finds entries by title, summary and file name, which needs no index and reads no body. */
export function scanNames(bases: ScopedBase[], query: string): Candidate[] {
  const words = queryTokens(query);
  const mayBePhrase = query.length >= 2 && CJK_CHAR.test(query);
  const byPhrase: Candidate[] = [];
  const byName: (Candidate & { nameScore: number })[] = [];
  const byTitle: Candidate[] = [];
  for (const base of bases) {
    const { allow } = base;
    const names = namesOf(base.store);
    for (const id of mayBePhrase ? names.holding(query) : []) {
      if (!allow || allow.has(id)) byPhrase.push(wholeEntry(base, id));
    }
    for (const { id, score } of names.matching(words, NAME_HIT_LIMIT, allow)) {
      if (score > 0) byName.push({ ...wholeEntry(base, id), nameScore: score });
    }
    for (const id of names.titled(query)) {
      if (!allow || allow.has(id)) byTitle.push({ ...wholeEntry(base, id), nameScore: TITLE_SCORE });
    }
  }
  const best = byName.sort((a, b) => b.nameScore - a.nameScore).slice(0, NAME_HIT_LIMIT);
  return [...byPhrase, ...best, ...byTitle];
}

export function gatherCandidates(lists: RankedList[], scanned: Candidate[]): Candidate[] {
  const entries = foldIntoEntries(fuseChunks(lists));
  for (const found of scanned) {
    const key = `${found.base.id}/${found.id}`;
    entries.set(key, { ...(entries.get(key) ?? found), nameScore: found.nameScore });
  }
  return [...entries.values()];
}
