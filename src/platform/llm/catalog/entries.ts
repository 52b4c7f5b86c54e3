import { isChatListEntry, type ModelCatalogEntry } from '../../../common/model-catalog.ts';
import { asList, asNumber, asRecord, asText, asTexts, type JsonObject } from '../../../common/json.ts';
import { toReasoning } from '../reasoning.ts';

/** Ids that give a model away as something other than a chat model. */
export const NON_CHAT_RE =
  /embed|whisper|tts|dall|audio|image|moderation|realtime|transcribe|babbage|davinci|curie|asr|\bada\b/i;

const newestFirst = (a: ModelCatalogEntry, b: ModelCatalogEntry) => b.created - a.created;

function toEntry(fields: JsonObject): ModelCatalogEntry {
  const { preferredApi } = fields;
  const reasoning = toReasoning(fields.reasoning);
  return {
    id: asText(fields.id),
    created: asNumber(fields.created),
    input: asTexts(fields.input),
    output: asTexts(fields.output),
    contextLength: asNumber(fields.contextLength),
    ...(asNumber(fields.maxOutput) > 0 && { maxOutput: asNumber(fields.maxOutput) }),
    ...(reasoning && { reasoning }),
    ...((preferredApi === 'openai' || preferredApi === 'openai-responses') && { preferredApi }),
  };
}

/** Well-formed entries from a stored list, whose items may also be bare ids. */
export function normalizeCatalogEntries(list: unknown): ModelCatalogEntry[] {
  return asList(list)
    .map((item) => toEntry(typeof item === 'string' ? { id: item } : asRecord(item)))
    .filter(({ id }) => id);
}

function listedEntries(listing: unknown): ModelCatalogEntry[] {
  const items = asList(asRecord(listing).data).map(asRecord);
  return normalizeCatalogEntries(
    items.map((item) => ({
      id: item.id,
      created: item.created,
      input: asRecord(item.architecture).input_modalities,
      output: asRecord(item.architecture).output_modalities,
      contextLength: [item.context_length, asRecord(item.top_provider).context_length, item.max_input_tokens].find(
        asNumber,
      ),
      maxOutput: [asRecord(item.top_provider).max_completion_tokens, item.max_output_tokens, item.max_tokens].find(
        asNumber,
      ),
      reasoning: item.reasoning,
      preferredApi: item.preferred_api,
    })),
  );
}

/** The models of a provider's listing, newest first. */
export function parseModelEntries(listing: unknown): ModelCatalogEntry[] {
  return listedEntries(listing).toSorted(newestFirst);
}

export function parseOpenAIModels(listing: unknown): string[] {
  return parseModelEntries(listing).map(({ id }) => id);
}

/** This listing comes newest first as it is. */
export function parseAnthropicModels(listing: unknown): string[] {
  return listedEntries(listing).map(({ id }) => id);
}

/** Drops what looks like no chat model, unless that would leave nothing to choose from. */
export function filterChatModels(ids: string[]): string[] {
  const chatIds = ids.filter((id) => !NON_CHAT_RE.test(id));
  return chatIds.length > 0 ? chatIds : ids;
}

/** The ids of the chat models, judged by their modalities, newest first. */
export function chatIdsFromEntries(entries: unknown): string[] {
  return normalizeCatalogEntries(entries)
    .filter(isChatListEntry)
    .toSorted(newestFirst)
    .map(({ id }) => id);
}

/** The chat ids cached in a provider's configuration entry. */
export function normalizeCachedModels(provider: { models?: unknown } | undefined): string[] {
  return asList(provider?.models)
    .map((model) => asText(model) || asText(asRecord(model).id) || asText(asRecord(model).name))
    .filter(Boolean);
}
