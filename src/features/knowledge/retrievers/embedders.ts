/*
 * Builds embedders that turn texts into vectors by one of three routes: a configured provider, an
 * HTTP endpoint or a local program. Each factory checks its settings at once and throws if a
 * required one is missing, then hands a route-specific function to `embedder`, which adds the
 * common shape and keeps track of the dimension.
 */
import type { KnowledgeConfig } from '../../../common/config.ts';
import { asNumber, asText, type DeepPartial, type JsonObject } from '../../../common/json.ts';
import { isWebUrl } from '../../../common/urls.ts';
import type { LLMClient } from '../../../platform/llm/client.ts';
import { embedTexts } from '../../../platform/llm/embeddings.ts';
import type { Embedder } from '../contracts.ts';
import { declaredArgv, declaredOptions, textValues } from '../extractors/run-command.ts';
import { embedWithProgram } from './embedding-program.ts';

/** What the embedders read of the provider context. */
export interface EmbedderContext {
  config?: { knowledge?: DeepPartial<KnowledgeConfig> };
  /**
   * May be absent when the embedder is created; it is checked at each call.
   */
  llm?: Partial<Pick<LLMClient, 'embed'>> | null;
  fetchImpl?: typeof fetch;
}

const DEFAULT_TIMEOUT_MS = 60_000;

/** `model` is stored with every vector. Unless the settings name the dimension, the first vector tells it. */
function embedder(type: string, model: string, spec: JsonObject, embed: Embedder['embed']): Embedder {
  // Kept per embedder and read by `info` at call time, so `info` reports the learned value after
  // the first vectors arrive.
  let dims = asNumber(spec.dims);
  return {
    kind: 'embedder',
    type,
    info: () => ({ model, dims }),
    async embed(texts) {
      const vectors = await embed(texts);
      // An empty answer leaves it at 0, and the next call tries again.
      dims ||= vectors[0]?.length ?? 0;
      return vectors;
    },
  };
}

/** Embeds with a model of one of the configured providers. */
export function createOpenAIEmbedder(spec: JsonObject, { config, llm }: EmbedderContext = {}): Embedder {
  const model = asText(spec.model) || config?.knowledge?.embeddingModel;
  if (!model) throw new Error('embedder.openai: model is required');
  return embedder('openai', model, spec, async (inputs) => {
    if (!llm?.embed) throw new Error('embedder.openai: llm.embed unavailable');
    // `dimensions` is a request to the model, unlike `dims`, which is what `info` reports. Zero is
    // sent as undefined.
    return (await llm.embed({ model, inputs, dimensions: asNumber(spec.dimensions) || undefined })).vectors;
  });
}

function fetchWithHeaders(extra: Record<string, string>): typeof fetch {
  return (input, init) => {
    const headers = new Headers(init?.headers);
    // `set` replaces a header of the same name in any case, so a configured `authorization` wins
    // over the one made from the API key.
    for (const [name, value] of Object.entries(extra)) headers.set(name, value);
    return fetch(input, { ...init, headers });
  };
}

/** Embeds through any endpoint that speaks the same protocol, such as a local model server. */
export function createHttpEmbedder(spec: JsonObject, { fetchImpl }: EmbedderContext = {}): Embedder {
  const [url, model] = [asText(spec.url), asText(spec.model)];
  if (!isWebUrl(url)) throw new Error('embedder.http: url must be http(s)');
  if (!model) throw new Error('embedder.http: model is required');
  // The settings may give the full address: `/v1/embeddings/` is cut to `/v1`. With configured
  // headers, the global `fetch` is used and `fetchImpl` is not.
  const call = {
    conf: { baseURL: url.replace(/\/embeddings\/?$/, ''), apiKey: asText(spec.apiKey) },
    model,
    dimensions: asNumber(spec.dimensions),
    timeoutMs: asNumber(spec.timeoutMs) || DEFAULT_TIMEOUT_MS,
    fetchImpl: spec.headers ? fetchWithHeaders(textValues(spec.headers)) : fetchImpl,
  };
  // The URL is not part of the name, so vectors from another endpoint with the same model name
  // count as the same model's.
  return embedder('http', `http:${model}`, spec, async (inputs) => (await embedTexts({ ...call, inputs })).vectors);
}

/** Embeds with a local program. */
export function createCommandEmbedder(spec: JsonObject, { config }: EmbedderContext = {}): Embedder {
  const argv = declaredArgv(spec.argv);
  if (!argv[0]) throw new Error('embedder.command: argv is required');
  const program = { argv, ...declaredOptions(spec, config?.knowledge?.ingest?.commandTimeoutMs) };
  // Only the program names the model; its arguments do not.
  return embedder('command', `command:${argv[0]}`, spec, (texts) => embedWithProgram(program, texts));
}
