import type { LLMUsage } from '../../../common/llm-usage.ts';
import { asNumber, asRecord } from '../../../common/json.ts';

/** Brings the usage object of any of the three protocols into one form. */
export function fromProviderUsage(raw: unknown): LLMUsage {
  const usage = asRecord(raw);
  const details = asRecord(usage.prompt_tokens_details ?? usage.input_tokens_details);
  // `prompt_tokens` includes the cached input; the Messages API counts it apart.
  const promptTokens =
    usage.prompt_tokens == null
      ? asNumber(usage.input_tokens) +
        asNumber(usage.cache_read_input_tokens) +
        asNumber(usage.cache_creation_input_tokens)
      : asNumber(usage.prompt_tokens);
  const completionTokens = asNumber(usage.completion_tokens ?? usage.output_tokens);
  return {
    promptTokens,
    completionTokens,
    totalTokens: asNumber(usage.total_tokens ?? promptTokens + completionTokens),
    cachedTokens: asNumber(details.cached_tokens ?? usage.prompt_cache_hit_tokens ?? usage.cache_read_input_tokens),
  };
}
