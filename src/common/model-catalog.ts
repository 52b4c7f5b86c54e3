/** From lowest to highest. "auto", the model's own choice, has no place in it. */
export const EFFORT_ORDER: readonly string[] = ['none', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max'];

/** From least to most thinking; efforts we do not know come last, in the order given. */
export function sortEfforts(values: readonly string[]): string[] {
  const rank = (value: string) => (EFFORT_ORDER.includes(value) ? EFFORT_ORDER.indexOf(value) : EFFORT_ORDER.length);
  return values.toSorted((a, b) => rank(a) - rank(b));
}

/** The reasoning levels ("efforts") that a model accepts. */
export interface ReasoningCapability {
  /** From lowest to highest; empty when the model offers no level. */
  supportedEfforts: string[];
  /** The level used when the user chose none. It may be empty, or missing from the list. */
  defaultEffort: string;
  /** Reasoning can only be switched on ("auto") or off ("none"). */
  toggleOnly?: true;
}

/** What a model takes and gives, such as "text", "image" or "audio"; empty when not known. */
export interface ModelModalities {
  input: string[];
  output: string[];
}

export type PreferredApi = 'openai' | 'openai-responses';

/** One model of one provider's listing. */
export interface ModelCatalogEntry extends ModelModalities {
  /** The provider's own id, without the provider prefix; it may contain slashes. */
  id: string;
  /** 0 when not known. */
  created: number;
  /** The context window in tokens; 0 when not known. */
  contextLength: number;
  /** The most tokens that an answer may have, where the listing says. */
  maxOutput?: number;
  reasoning?: ReasoningCapability;
  preferredApi?: PreferredApi;
}

export interface ModelCatalog {
  /** When the newest provider file was written. */
  updatedAt: string;
  /** Only providers with at least one model. */
  providers: Record<string, ModelCatalogEntry[]>;
}

/** A model that writes text, or does not say; speech recognition is left out. */
export function isChatListEntry(entry?: Partial<ModelModalities> | null): boolean {
  const { input = [], output = [] } = entry ?? {};
  if (input.length === 1 && input[0] === 'audio') return false;
  return output.length === 0 || output.includes('text');
}
