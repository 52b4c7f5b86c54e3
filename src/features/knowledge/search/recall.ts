// Asks every retriever of a base for its best chunks.
import type { RecallMode } from '../../../common/knowledge/base.ts';
import { queryTokens } from '../../../common/knowledge/name-match.ts';
import { pinyinUnits } from '../../../common/knowledge/pinyin-units.ts';
import type { Hit, PinyinCandidate } from '../../../common/knowledge/records.ts';
import type { SearchMode } from '../../../common/knowledge/search.ts';
import type { Retriever } from '../contracts.ts';
import { bestEffort } from '../kernel/best-effort.ts';
import { modesOf } from '../kernel/summary.ts';
import type { KbStore } from '../providers/complete-store.ts';

const PINYIN_WEIGHT = 0.6;
const PINYIN_MAX_TOKENS = 2;
const PINYIN_TOP_K = 100;

export interface SearchedBase {
  id: string;
  store: KbStore;
  retrievers: Retriever[];
}

export interface ScopedBase extends SearchedBase {
  /** The entries that pass the filter; null without one. */
  allow: Set<string> | null;
}

/** One retriever's answer, best first and never empty. */
export interface RankedList {
  base: ScopedBase;
  mode: RecallMode;
  hits: Hit[];
  weight: number;
  /** The Chinese words that a pinyin token was rewritten to. */
  terms: string[];
}

/** A retriever that fails has found nothing: the search goes on with the others. */
async function ask(
  retriever: Retriever,
  query: string,
  topK: number,
  list: Omit<RankedList, 'hits'>,
): Promise<RankedList[]> {
  const hits = await bestEffort(() => retriever.search({ query, topK, allow: list.base.allow, mode: list.mode }));
  return hits?.length ? [{ ...list, hits }] : [];
}

async function askByPinyin(retriever: Retriever, base: ScopedBase, tokens: string[]): Promise<RankedList[]> {
  function askFor(candidates: PinyinCandidate[]) {
    const terms = candidates.map(({ text }) => text).filter(Boolean);
    if (terms.length === 0) return Promise.resolve([]);
    const weight =
      (PINYIN_WEIGHT * candidates.reduce((sum, { quality }) => sum + (quality || 0), 0)) / candidates.length;
    return ask(retriever, terms.join(' '), PINYIN_TOP_K, { base, mode: 'keyword', weight, terms });
  }
  const expansion = await bestEffort(() => retriever.pinyinExpand?.(tokens));
  return (await Promise.all((expansion?.tokens ?? []).map(({ candidates }) => askFor(candidates)))).flat();
}

/** All are asked at once. The lists come in the order of bases, modes and retrievers, whichever answers first. */
export async function recall(
  bases: ScopedBase[],
  query: string,
  wanted: SearchMode,
  topK: number,
): Promise<RankedList[]> {
  const modes: RecallMode[] = wanted === 'hybrid' ? ['keyword', 'semantic'] : [wanted];
  const pinyin = queryTokens(query)
    .filter((token) => pinyinUnits(token).length > 0)
    .slice(0, PINYIN_MAX_TOKENS);

  const asked: Promise<RankedList[]>[] = [];
  for (const base of bases) {
    for (const mode of modes) {
      for (const retriever of base.retrievers.filter((candidate) => modesOf(candidate).includes(mode))) {
        asked.push(ask(retriever, query, topK, { base, mode, weight: 1, terms: [] }));
        const rewrites = mode === 'keyword' && pinyin.length > 0 && retriever.capabilities()?.pinyin;
        if (rewrites) asked.push(askByPinyin(retriever, base, pinyin));
      }
    }
  }
  return (await Promise.all(asked)).flat();
}
