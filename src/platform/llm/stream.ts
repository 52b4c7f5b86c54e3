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

  return async function* stream(request: LLMRequest): AsyncGenerator<LLMChunk, void> {
    const candidates = candidateModels(config, request);
    let messages = sanitizeToolSequence(request.messages).filter((message) => !isUiOnly(message));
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
        let produced = false;
        try {
          for await (const chunk of callAdapter(model, resolved, messages, request)) {
            produced = true;
            yield chunk;
          }
          logger.info(EVENTS.llm.response, { model });
          return;
        } catch (error) {
          if (isAbortError(error)) throw error;
          // An abort with a reason of its own is no failure of the model either.
          request.signal?.throwIfAborted();

          lastError = error;
          const retriable = error instanceof LLMError && error.retriable;
          logger.warn(EVENTS.llm.error, { model, attempt, retriable, produced, error: errorMessage(error) });
          // The caller has seen part of an answer, and a second one would not continue it.
          if (produced) throw error;

          if (isImageModalityError(error) && messagesHaveImages(messages)) {
            imageUnsupported.add(model);
            messages = withoutImages(messages);
            logger.info(EVENTS.llm.imageDowngrade, { model });
            continue;
          }
          if (!retriable || attempt === MAX_RETRIES) break;
          logger.info(EVENTS.llm.retry, { model, attempt });
          await sleep(backoffMs(attempt));
        }
      }
    }
    throw lastError;
  };
}
