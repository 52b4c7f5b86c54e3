// Each protocol, and many a server, has its own names for how an answer ended.

const CUT = new Set(['length', 'max_tokens', 'max_output_tokens', 'model_context_window_exceeded']);
const WITHHELD = /filter|refusal|safety|blocked|sensitive|prohibited|recitation/i;

/** Whether the answer stopped at a limit on its length, and not where the model meant to stop. */
export function isCut(finishReason: string): boolean {
  return CUT.has(finishReason.toLowerCase());
}

/** Whether the provider kept the answer back. */
export function isWithheld(finishReason: string): boolean {
  return WITHHELD.test(finishReason);
}
