/** Token counts of one model call; 0 where the provider does not say. */
export interface LLMUsage {
  /** Input tokens, cached ones included. */
  promptTokens: number;
  completionTokens: number;
  totalTokens: number;
  /** Input tokens served from the provider's prompt cache. */
  cachedTokens: number;
}

/** The counts from which a cache hit rate can be worked out. */
export type CallUsage = Omit<LLMUsage, 'totalTokens'>;

/** Null for a call without prompt tokens, which has no hit rate. */
export function callUsage(usage: CallUsage | null | undefined): CallUsage | null {
  if (!usage || !(usage.promptTokens > 0)) return null;
  const { promptTokens, cachedTokens, completionTokens } = usage;
  return { promptTokens, cachedTokens, completionTokens };
}

/** The cached share of the prompt in percent ("50", "33.3"), or "" when there is none to show. */
export function cacheHitPctLabel(usage: CallUsage | null | undefined): string {
  const call = callUsage(usage);
  if (!call) return '';
  const percent = (call.cachedTokens / call.promptTokens) * 100;
  return String(Math.min(100, Math.round(percent * 10) / 10));
}
