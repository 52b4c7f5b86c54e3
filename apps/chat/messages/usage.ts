import { cacheHitPctLabel, type CallUsage } from '../../../src/common/llm-usage.ts';
import type { ChatItem } from '../../../web/chat/turn/items.ts';

export interface UsageView {
  /** The number of model calls. */
  steps: number;
  total: number;
  uncached: number;
  cached: number;
  output: number;
  /** The share of the input that came from the cache. */
  hitPct: string;
}

/** Null for a call that reported no input. */
export function roundUsageView(usage?: CallUsage): UsageView | null {
  if (!usage?.promptTokens) return null;
  const { promptTokens: input, cachedTokens: cached, completionTokens: output } = usage;
  const uncached = Math.max(0, input - cached);
  return { steps: 1, total: input + output, uncached, cached, output, hitPct: cacheHitPctLabel(usage) };
}

/** All the model calls of the question that holds the item at `index`. Context counts as often as it was sent. */
export function turnUsageStats(items: readonly ChatItem[], index: number): UsageView | null {
  const inQuestion = (at: number) => items[at] && items[at].kind !== 'user';
  let [from, to] = [index + 1, index + 1];
  while (inQuestion(from - 1)) from--;
  while (inQuestion(to)) to++;

  const calls = items
    .slice(from, to)
    .flatMap((item) => (item.kind === 'assistant' && roundUsageView(item.usage)) || []);
  const sum = (field: 'uncached' | 'cached' | 'output') => calls.reduce((total, call) => total + call[field], 0);
  const promptTokens = sum('uncached') + sum('cached');
  const view = roundUsageView({ promptTokens, cachedTokens: sum('cached'), completionTokens: sum('output') });
  return view && { ...view, steps: calls.length };
}
