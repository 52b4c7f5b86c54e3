import type { CallUsage } from '../../../src/common/llm-usage.ts';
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
export function roundUsageView(usage?: Partial<CallUsage & { totalTokens: number }>): UsageView | null {
  const [input, cached, output] = [usage?.promptTokens || 0, usage?.cachedTokens || 0, usage?.completionTokens || 0];
  if (input <= 0) return null;
  const hitPct = String(Math.min(100, Math.round((cached / input) * 1000) / 10));
  const total = usage?.totalTokens || input + output;
  return { steps: 1, total, uncached: Math.max(0, input - cached), cached, output, hitPct };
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
