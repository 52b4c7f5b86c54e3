import { errorMessage, isAbortError } from '../../common/errors.ts';
import { createI18n } from '../foundation/i18n/i18n.ts';
import { EVENTS } from '../foundation/log/events.ts';
import { transcribeAudio, type Transcription, type TranscriptionRequest } from './audio/transcription.ts';
import { embedTexts, type EmbeddingRequest, type EmbeddingResult } from './embeddings.ts';
import type { ProviderEndpoint } from './http.ts';
import { resolveModel, type ResolvedModel } from './resolve-model.ts';
import { createStream } from './stream.ts';
import type { LLMAnswer, LLMChunk, LLMConfig, LLMLogger, LLMRequest } from './types.ts';

/** The one door to language models. Its owner builds a new one whenever the configuration is reloaded. */
export interface LLMClient {
  /** Retries and fails over only until the first chunk. An abort passes through as it is. */
  stream(request: LLMRequest): AsyncGenerator<LLMChunk, void>;
  /** The whole answer; `onChunk` sees it arrive. */
  gather(request: LLMRequest, onChunk?: (chunk: LLMChunk) => void): Promise<LLMAnswer>;
  embed(request: EmbeddingRequest): Promise<EmbeddingResult>;
  transcribe(request: TranscriptionRequest): Promise<Transcription>;
  /** Throws, with a message fit to be shown, when the configuration cannot serve the model. */
  resolveModel(model?: string): ResolvedModel;
}

interface DirectCall<Result> {
  api: 'embeddings' | 'transcriptions';
  /** Log details of the request and of its result. */
  sent: object;
  received(result: Result): object;
  send(target: { conf: ProviderEndpoint; model: string }): Promise<Result>;
}

/** Without `paths`, no model catalogue is consulted. */
export function createLLM(
  config: LLMConfig,
  logger: LLMLogger,
  { paths }: { paths?: { cache: string } } = {},
): LLMClient {
  const { t } = createI18n(config);
  const stream = createStream({ config, logger, t, cacheRoot: paths?.cache });

  /** No retry and no failover: vectors are comparable only when one model made them. */
  async function callOnce<Result>(model: string, call: DirectCall<Result>): Promise<Result> {
    const { api } = call;
    const { type, providerName, conf, modelId } = resolveModel(config, model);
    if (type !== 'openai') throw new Error(t('llm.embeddingsUnsupported', { provider: providerName }));
    logger.info(EVENTS.llm.request, { model, api, ...call.sent });
    try {
      const result = await call.send({ conf, model: modelId });
      logger.info(EVENTS.llm.response, { model, api, ...call.received(result) });
      return result;
    } catch (error) {
      if (!isAbortError(error)) logger.warn(EVENTS.llm.error, { model, api, error: errorMessage(error) });
      throw error;
    }
  }

  return {
    stream,
    gather: (request, onChunk) => gather(stream(request), onChunk),
    embed: (request) =>
      callOnce<EmbeddingResult>(request.model, {
        api: 'embeddings',
        sent: { count: [request.inputs].flat().length },
        received: ({ dims }) => ({ dims }),
        send: (target) => embedTexts({ ...request, ...target }),
      }),
    transcribe: (request) =>
      callOnce<Transcription>(request.model, {
        api: 'transcriptions',
        sent: { bytes: request.data.length },
        received: ({ text }) => ({ chars: text.length }),
        send: (target) => transcribeAudio({ ...request, ...target }),
      }),
    resolveModel: (model) => resolveModel(config, model),
  };
}

async function gather(chunks: AsyncIterable<LLMChunk>, onChunk?: (chunk: LLMChunk) => void): Promise<LLMAnswer> {
  const answer: LLMAnswer = { text: '', thinking: '', toolCalls: [], usage: null, finishReason: 'stop' };
  for await (const chunk of chunks) {
    onChunk?.(chunk);
    if (chunk.type === 'text' || chunk.type === 'thinking') answer[chunk.type] += chunk.delta;
    else if (chunk.type === 'thought') Object.assign(answer, { thinking: answer.thinking + answer.text, text: '' });
    else if (chunk.type === 'tool_call') answer.toolCalls.push(chunk.call);
    else if (chunk.type === 'usage') answer.usage = chunk.usage;
    else if (chunk.type === 'done') answer.finishReason = chunk.finishReason;
  }
  return answer;
}
