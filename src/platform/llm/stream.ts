import { join } from 'node:path';
import { sleep } from '../../common/time.ts';
import { errorMessage, isAbortError } from '../../common/errors.ts';
import { isUiOnly } from '../../common/message/record.ts';
import { sanitizeToolSequence } from '../../common/message/tool-sequence.ts';
import type { Translate } from '../foundation/i18n/i18n.ts';
import { EVENTS } from '../foundation/log/events.ts';
import { modelApiMap, modelReasoningMap } from './catalog/lookups.ts';
import { LLMError } from './errors/llm-error.ts';
import { downgradeImageMessages, isImageModalityError, messagesHaveImages } from './image-downgrade.ts';
import type { ModelMessage } from './providers/adapter.ts';
import { pickEffort } from './reasoning.ts';
import { candidateModels, resolveModel, type ResolvedModel } from './resolve-model.ts';
import { createTracer } from './tracer.ts';
import type { LLMChunk, LLMConfig, LLMLogger, LLMRequest } from './types.ts';

const MAX_RETRIES = 2;

const backoffMs = (failedAttempt: number) => Math.min(8000, 300 * 2 ** failedAttempt) + Math.floor(Math.random() * 200);

const isRetriable = (error: unknown) => error instanceof LLMError && error.retriable;

interface Attempt {
  model: string;
  attempt: number;
}

interface BegunAnswer extends Attempt {
  first: IteratorResult<LLMChunk, void>;
  /** The chunks after the first. */
  chunks: AsyncGenerator<LLMChunk, void>;
}

interface StreamSettings {
  config: LLMConfig;
  logger: LLMLogger;
  t: Translate;
  cacheRoot?: string;
}

/** Builds the client's `stream`. The `llm` and `agent` settings and the catalogue are read anew for every attempt. */
export function createStream({ config, logger, t, cacheRoot }: StreamSettings) {
  const trace = createTracer(config, logger);
  const downgradeDir = join(config.security?.workspaceRoot || process.cwd(), 'uploads', 'downgraded');
  const imageUnsupported = new Set<string>();

  const withoutImages = (messages: ModelMessage[]) =>
    downgradeImageMessages(messages, { dir: downgradeDir, t, logger });

  function callAdapter(model: string, resolved: ResolvedModel, messages: ModelMessage[], request: LLMRequest) {
    const { providerName, modelId, conf, fn } = resolved;
    const { tools, signal, sessionId } = request;
    const effort = pickEffort(model, request.effort, {
      thinkingEffort: config.agent?.thinkingEffort,
      reasoningMap: modelReasoningMap(cacheRoot),
    });
    const thinking = config.agent?.thinking === 'on';
    const endpoint = { providerName, baseURL: conf.baseURL, apiKey: conf.apiKey, model: modelId };
    return fn({ ...endpoint, messages, tools, signal, sessionId, thinking, effort, trace, t });
  }

  /** Logs a failed attempt. An abort is no failure, whatever its reason, and is thrown on instead. */
  function noteFailure(error: unknown, attempt: Attempt, produced: boolean, signal?: AbortSignal): void {
    if (isAbortError(error)) throw error;
    signal?.throwIfAborted();
    logger.warn(EVENTS.llm.error, { ...attempt, retriable: isRetriable(error), produced, error: errorMessage(error) });
  }

  /** Tries the candidates until one begins to answer. Later there is no retry: it would not continue what was said. */
  async function beginAnswer(request: LLMRequest): Promise<BegunAnswer> {
    const candidates = candidateModels(config, request);
    let messages = sanitizeToolSequence(request.messages)
      .filter((message) => !isUiOnly(message))
      .map(wellFormed);
    if (imageUnsupported.has(candidates[0] ?? '')) messages = withoutImages(messages);

    let lastError: unknown = new Error('LLM 调用失败');
    for (const model of candidates) {
      let resolved: ResolvedModel;
      try {
        resolved = resolveModel(config, model, modelApiMap(cacheRoot));
      } catch (error) {
        lastError = error;
        continue;
      }

      for (let attempt = 0; attempt <= MAX_RETRIES; attempt++) {
        logger.info(EVENTS.llm.request, { model, attempt });
        try {
          const chunks = callAdapter(model, resolved, messages, request);
          return { model, attempt, first: await chunks.next(), chunks };
        } catch (error) {
          noteFailure(error, { model, attempt }, false, request.signal);
          lastError = error;
          if (isImageModalityError(error) && messagesHaveImages(messages)) {
            imageUnsupported.add(model);
            messages = withoutImages(messages);
            logger.info(EVENTS.llm.imageDowngrade, { model });
            continue;
          }
          if (!isRetriable(error) || attempt === MAX_RETRIES) break;
          logger.info(EVENTS.llm.retry, { model, attempt });
          await sleep(backoffMs(attempt));
        }
      }
    }
    throw lastError;
  }

  return async function* stream(request: LLMRequest): AsyncGenerator<LLMChunk, void> {
    const { first, chunks, ...attempt } = await beginAnswer(request);
    try {
      if (!first.done) yield first.value;
      yield* chunks;
      logger.info(EVENTS.llm.response, { model: attempt.model });
    } catch (error) {
      noteFailure(error, attempt, true, request.signal);
      throw error;
    } finally {
      // Closes the connection of a consumer that left after the first chunk.
      await chunks.return();
    }
  };
}

/** Clipping a text can halve a surrogate pair, and providers reject a request that carries the half. */
function wellFormed<M extends { content: unknown }>(message: M): M {
  const { content } = message;
  return typeof content !== 'string' || content.isWellFormed()
    ? message
    : { ...message, content: content.toWellFormed() };
}
